#include "cnc/programs/program.h"

#include "core/handle/path.h"

namespace kalep
{

Program::Program(u32 number) : by_number_(true), number_(number)
{
    format_o_number(number, name_);
}

bool Program::is_possible(HandleRecord& record) const
{
    const u32 limit = path_block(record).o8_programs ? 100'000'000 : 10'000;
    return !by_number_ || (number_ > 0 && number_ < limit);
}

Reply ask_by_name(HandleRecord& record, const Question& question, std::initializer_list<NameField> fields,
                  Output answer)
{
    return send_by_name(record, question, fields,
                        [&](const Question& named) { return ask(record, named, answer); });
}

Reply send_by_name(HandleRecord& record, const Question& question, std::initializer_list<NameField> fields,
                   FunctionRef<Reply(const Question& named)> send)
{
    char data[QUEUE_DATA_BYTES];
    u32 length = 0;
    for (const auto& [name, size, fault] : fields) {
        if (fault && name.size() > size) return {refuse(record, RC_DATA, fault)};
        if (size > sizeof data - length) return {RC_LENGTH};
        copy_text(name, {data + length, size});
        length += size;
    }
    Question named = question;
    named.data = std::span<const char>(data, length);
    if (named.type == DATA_NONE) named.type = DATA_BYTES_4;
    const Reply reply = send(named);
    wipe({data, length}); // some names are passwords
    return reply;
}

bool has_quick_commands(HandleRecord& record)
{
    if (!(record.node_work_area->config.capability_bits & 0x20)) record.ledt_speedup = 0;
    return record.ledt_speedup;
}

} // namespace kalep
