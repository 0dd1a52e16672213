// Remote commands for parameters, settings and diagnoses.
#include <algorithm>
#include <cstring>

#include "cnc/params/param_info.h"
#include "cnc/params/param_values.h"
#include "cnc/params/param_writer.h"
#include "remote/byte_order.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// LIBOPT_PARAM_COMMON as the client wants it, for one command.
template <i16 (*command)(Call&)>
i16 with_common_params(Call& call)
{
    struct Option {
        i32& value;
        ~Option() { value = 0; }
    } option{call.record.options[LIBOPT_PARAM_COMMON]};
    option.value = call.request.flags & 1;
    return command(call);
}

// A number with its values; there is one for each axis that the node can have.
struct ValueGroup {
    u32 number;
    i16 axis, type;
};

template <const ParamSource& source>
i16 read_range(Call& call)
{
    const u32 axes = call.max_axes(), size = sizeof(ValueGroup) + sizeof(ValuePair) * axes;
    const u32 room = std::min<std::uint64_t>(Range{A1, A2}.value(call), call.room() / size);
    const std::span groups = call.list<BYTES>(room * size);
    u32& used = call.count();
    used = 0;
    const auto put = [&](const ParamReadRecord& item) -> i16 {
        const std::span group = groups.subspan(used, size);
        const ValueGroup head{item.number, static_cast<i16>(item.axis), type_code(source, item.type)};
        std::memcpy(group.data(), &head, sizeof head);
        std::memcpy(group.data() + sizeof head, item.values, sizeof(ValuePair) * std::min(item.count, axes));
        convert_records("u32 2*u16"_record, group, 1);
        value_entries_to_wire(group.subspan(sizeof head), axes);
        used += size;
        return RC_OK;
    };
    const ItemRange range{A1.get<i32>(call), A2.get<i32>(call), A3W.get<i16>(call), room};
    const i16 result = source.read(call.record, range, put);
    return result == RC_LENGTH ? call.with_answer(result) : result; // the client asks for the rest
}

template <const ParamSink& sink>
i16 write_records(Call& call)
{
    ParamWriter<ValuePair> writer(call.record, sink);
    const u32 records = call.request.data_length / (sizeof(ValueGroup) + sizeof(ValuePair) * call.max_axes());
    for (u32 i = 0; i < records; ++i) {
        const auto& [number, axis, type] = call.data<"u32 2*u16", ValueGroup>();
        const std::span values = call.data_list<VALUES>(call.max_axes());
        if (i16 failed = writer.write({static_cast<i32>(number), axis, values, type})) return failed;
    }
    return writer.finish();
}

// What numbers are; first come the numbers around the list.
template <const ParamSource& source, typename Record, RecordType type>
constexpr auto list_infos =
    run<read_infos<Record, u32>, &source, A1, COUNT, answer<U32>, answer<U32>, list<type, A2>>;

constexpr Command COMMANDS[] = {
    // Which numbers there are
    {16, list_infos<PARAM_ITEMS, ParamWord32, "2*u32">},
    {17, run<read_numbers<ParamNum32>, &PARAM_ITEMS, answer<"3*u32">>},
    {43, list_infos<SETTING_ITEMS, ParamWord32, "2*u32">},
    {44, run<read_numbers<ParamNum32>, &SETTING_ITEMS, answer<"3*u32">>},
    {49, list_infos<DIAG_ITEMS, ParamWord32, "2*u32">},
    {50, run<read_numbers<ParamNum32>, &DIAG_ITEMS, answer<"3*u32">>},
    {143, list_infos<PARAM_ITEMS, ParamInfo32, "u32 7*u16 2*x8">},
    {146, list_infos<SETTING_ITEMS, ParamInfo32, "u32 7*u16 2*x8">},
    {148, list_infos<DIAG_ITEMS, ParamInfo32, "u32 7*u16 2*x8">},
    {160, with_common_params<list_infos<PARAM_ITEMS, ParamInfo32, "u32 7*u16 2*x8">>},
    {161, list_infos<SETTING_ITEMS, ParamInfo32, "u32 7*u16 2*x8">},
    {162, list_infos<DIAG_ITEMS, ParamInfo32, "u32 7*u16 2*x8">},

    // Values
    {141, with_common_params<read_range<PARAM_ITEMS>>},
    {144, read_range<SETTING_ITEMS>},
    {147, read_range<DIAG_ITEMS>},
    {142, with_common_params<write_records<PARAM_SINK>>},
    {145, write_records<SETTING_SINK>},
};

} // namespace

std::span<const Command> param_commands()
{
    return COMMANDS;
}

} // namespace kalep
