#include "core/tables/modal_blocks.h"

namespace kalep
{

i32 find_modal_block(HandleRecord& record, ModalSet set, u32 path, i32 block, ModalBlock& place)
{
    const ModalTables& tables = modal_tables(set);
    if (block < 0 || block > LAST_BLOCK) return INDEX_OUT_OF_RANGE;
    if (i32 absent = read_row(record, tables.layout, path, 0, place.layout)) return absent;
    const ModalLayout& layout = place.layout;
    u32 arrays[2];
    if (block == LAST_BLOCK) {
        if (i32 absent = read_row(record, tables.last_layout, path, 0, arrays)) return absent;
    } else {
        arrays[0] = layout.gcodes[block];
        arrays[1] = layout.values[block];
    }
    place.gcodes = layout.start + arrays[0];
    place.values = layout.start + arrays[1];
    return 0;
}

ModalMarks read_modal_marks(HandleRecord& record, ModalSet set, u32 path, i32 block)
{
    ModalMarks marks{};
    if (block == CURRENT_BLOCK) read_row(record, modal_tables(set).marks, path, 0, marks);
    return marks;
}

} // namespace kalep
