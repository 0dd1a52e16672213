#include "cnc/tools/edges.h"

#include "core/handle/frame.h"
#include "core/link/pieces.h"
#include "core/tables/service_tables.h"

namespace kalep
{

namespace
{

constexpr RecordLayout EDGE = "3*u32 2*u8 2*x8 2*u16 2*u32 2*u16 4*u32"_record;
constexpr RecordLayout API_EDGE = "15*u32"_record;

// ---- Edge data ---------------------------------------------------------------------------------------

// The same fields as the controller, callers and bodies have them.
struct EdgeDataForms {
    RecordLayout controllers, callers, api;
};

constexpr EdgeDataForms EDGES{
    "2*u16 4*x8 3*u32 2*u8 2*x8 2*u16 2*u32 2*u16 4*u32"_record,
    "2*u16 3*u32 2*u8 2*x8 2*u16 2*u32 2*u16 4*u32"_record,
    "2*u16 15*u32"_record,
};
constexpr EdgeDataForms VALUES_2{
    "2*u16 4*x8 5*u32 u16 2*u8"_record,
    "2*u16 5*u32 u16 2*u8"_record,
    "2*u16 5*u32 u16 2*u8"_record,
};
constexpr EdgeDataForms VALUES_3{
    "2*u16 4*x8 2*u16 4*u32 2*u8 2*x8"_record,
    "4*u16 4*u32 2*u8"_record,
    "4*u16 4*u32 2*u8"_record,
};
constexpr const EdgeDataForms* BY_KIND[] = {&EDGES, &EDGES, &VALUES_2, &VALUES_3, &EDGES, &EDGES};

const RecordLayout& form_of(const EdgeDataForms& forms, const ToolEdgeData&)
{
    return forms.callers;
}
const RecordLayout& form_of(const EdgeDataForms& forms, const ToolEdgeDataApi&)
{
    return forms.api;
}

constexpr u32 WORK_AREA = 48; // entries, through which those of callers go

template <typename Entry>
i16 read_edge_data(HandleRecord& record, i16 kind, i16* number, i16* count, Entry* entries, Pieces pieces)
{
    if (*count < 1) return RC_LENGTH;
    if (kind < 0 || kind >= i16{std::size(BY_KIND)}) return RC_ATTRIBUTE;
    const EdgeDataForms& forms = *BY_KIND[kind];
    const u32 size = forms.controllers.size;
    std::byte answer[960];
    pieces.of = sizeof answer / size;
    pieces.until_empty = true;
    return in_pieces(count, pieces, [&](u32 done, u32 n) {
        // Never less than five are asked for, whatever the caller has room for.
        const u32 asked = std::max<i32>(n, 5 - done % WORK_AREA);
        Output wanted = std::span(answer).first(n * size);
        wanted.record = size;
        const Question question{
            .command = 0x10E6, .arg1 = *number, .arg2 = asked, .arg3 = kind, .type = DATA_BYTES};
        const Piece piece = ask_list(record, question, wanted);
        for (u32 i = 0; i < piece.count; ++i) {
            const std::byte* entry = answer + i * size;
            Entry& target = entries[done + i];
            convert_record(forms.controllers, entry, form_of(forms, target),
                           reinterpret_cast<std::byte*>(&target));
            if (kind == 3) target.data.kind3.reserved = 0;
            // Kind 1 tells by itself how it goes on.
            u16 last;
            std::memcpy(&last, entry + (kind == 1 ? 4 : 0), sizeof last);
            *number = static_cast<i16>(last + 1);
        }
        return piece;
    });
}

// RC_OK when tools have edges.
i16 check_edge_option(const HandleRecord& record)
{
    const NodeConfig& config = record.node_work_area->config;
    if (!config.tool_mng_flag) return RC_NO_OPTION;
    if (config.tool_edge_data_flag) return RC_OK;
    return config.tool_edge_option_flag ? RC_CNC_CODE_9 : RC_NO_OPTION; // as the controller would refuse
}

i16 write_edge(HandleRecord& record, i16 tool, i16 edge, const ToolEdgeRecord& data)
{
    return ask(record, {.command = 0x21D8, .arg1 = tool, .arg2 = edge, .data = data});
}

} // namespace

ToolEdgeRecord edge_to_controller(const ToolEdgeRecord& edge)
{
    ToolEdgeRecord sent{};
    copy_fields<EDGE>(edge, sent);
    return sent;
}

i16 cnc_rdedgedata_impl(HandleRecord& record, i16 kind, i16* number, i16* count, ToolEdgeDataApi* entries)
{
    return read_edge_data(record, kind, number, count, entries, {});
}

i16 cnc_wredgedata_impl(HandleRecord& record, i16 tool, i16 edge, const ToolEdgeRecordApi* data)
{
    ToolEdgeRecord sent{};
    convert_record<API_EDGE, EDGE>(*data, sent);
    return write_edge(record, tool, edge, sent);
}

i16 cnc_wredgedata2_impl(HandleRecord& record, i16 tool, i16 edge, const ToolItemValueApi* value)
{
    const ToolItemBlock sent = tool_item_block(value->item, ItemUse::write_edge, value->value);
    return ask(record, {.command = 0x21D9, .arg1 = tool, .arg2 = edge, .data = sent});
}

i16 cnc_rdedgeactive_impl(HandleRecord& record, u16 kind, u8* active)
{
    if (kind > 1) return RC_ATTRIBUTE;
    if (i16 without = check_edge_option(record)) return without;
    u8 bytes[5];
    if (read_edge_active(record, record.path_index, bytes[0]) != 0) return RC_NO_OPTION;
    if (kind == 0) {
        const std::span rest(bytes + 1, 4);
        if (i16 failure = ask(record, {.command = 0x10E8, .type = DATA_BYTES_4}, rest)) return failure;
    }
    std::copy_n(bytes, kind == 0 ? 5 : 1, active);
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdedgedata(u16 handle, i16 kind, u16 first, i16* count, ToolEdgeData* entries)
{
    return framed<Gate::capability>(handle, {count, entries}, [&](HandleRecord& record) {
        i16 number = static_cast<i16>(first);
        return read_edge_data(record, kind, &number, count, entries,
                              {.within = WORK_AREA, .end = RC_NUMBER, .keep_count = true});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wredgedata(u16 handle, i16 tool, i16 edge, const ToolEdgeRecord* data)
{
    return framed<Gate::capability>(handle, {data}, [&](HandleRecord& record) {
        return write_edge(record, tool, edge, edge_to_controller(*data));
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wredgedata2(u16 handle, i16 tool, i16 edge, const ToolItemValue* value)
{
    return framed<Gate::capability>(handle, {value}, [&](HandleRecord& record) {
        const ToolItemValueApi api{value->item, static_cast<u32>(value->value)};
        return cnc_wredgedata2_impl(record, tool, edge, &api);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdedgeactive(u16 handle, i16 kind, u8* active)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        return active ? cnc_rdedgeactive_impl(record, kind, active) : i16{RC_LENGTH};
    });
}
