#include "cnc/laser/laser_unit.h"

#include <array>

namespace kalep
{

i16 check_laser_option(const HandleRecord& record)
{
    const NodeWorkArea& node = *record.node_work_area;
    return node.config.opens_laser || node.system.mt_letters[1] == 'L' ? RC_OK : RC_NOT_AVAILABLE;
}

i16 check_laser_unit(HandleRecord& record)
{
    if (i16 failed = check_laser_option(record)) return failed;
    return laser_unit(record) == LASER_UNIT_NONE ? RC_CNC_CODE_9 : RC_OK;
}

u16 pscd_generation(HandleRecord& record)
{
    const PathBlock& path = path_block(record);
    if (check_laser_option(record) != RC_OK || !path.laser_pscd_enabled) return 0xFFFF;
    return path.laser_pscd_gen2 ? 2 : 1;
}

CncAddress laser_table(HandleRecord& record, LaserTable table)
{
    CncAddress address = 0;
    const RowField<CncAddress> entry{{.symbol = 200, .row = 112}, static_cast<u16>(table)};
    entry(record, laser_unit(record), address);
    return address;
}

Piece write_laser_records(HandleRecord& record, Question question, const RecordLayout& layout,
                          std::span<const std::byte> records)
{
    std::array<std::byte, 960> sent{};
    const u32 count = std::min(records.size(), sent.size()) / layout.size;
    for (u32 i = 0; i < count; ++i) copy_fields(layout, &records[i * layout.size], &sent[i * layout.size]);
    question.data = std::span(sent).first(count * layout.size);
    question.flags = MARKED_WRITE;
    const Reply reply = ask(record, question);
    if (reply != RC_OK) return {refuse(record, reply, reply.detail), 0};
    return {RC_OK, count};
}

} // namespace kalep
