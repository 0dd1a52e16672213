#include "cnc/tools/movements.h"

#include "cnc/tools/edges.h"
#include "cnc/tools/tool_records.h"
#include "core/handle/frame.h"
#include "core/link/pieces.h"
#include "core/text/text.h"

namespace kalep
{

// ---- In ----------------------------------------------------------------------------------------------

i16 cnc_tool_in3_impl(HandleRecord& record, u16* number, const ToolMngExtRecord* tool,
                      const ToolEdgeRecord* edges)
{
    struct {
        ToolMngExtRecord tool;
        ToolEdgeRecord edges[MAX_TOOL_EDGES];
    } sent{};
    const u32 count = has_edge_data(record) ? tool->fields.edges : 0;
    if (count > MAX_TOOL_EDGES) return refuse(record, RC_DATA, 19);
    if (count > 0 && !edges) return RC_DATA;
    to_controller(*tool, sent.tool, has_edge_data(record));
    for (u32 i = 0; i < count; ++i) sent.edges[i] = edge_to_controller(edges[i]);
    const u32 bytes = sizeof sent.tool + count * sizeof(ToolEdgeRecord);
    return ask(record, {.command = 0x21DA, .data = std::as_bytes(std::span(&sent, 1)).first(bytes)}, *number);
}

i16 cnc_tool_in2_impl(HandleRecord& record, u16 word1, u16 word2, u16 word3)
{
    const u16 words[] = {word1, word2, word3};
    return ask(record, {.command = 0x21BC, .data = std::span(words)});
}

i16 cnc_tool_temp_in_impl(HandleRecord& record, u16 word1, u16 word2)
{
    const u16 words[] = {word1, word2};
    return ask(record, {.command = 0x2171, .data = std::span(words)});
}

i16 cnc_reg_toolstrage_impl(HandleRecord& record, u8 kind, const u32* words)
{
    const bool extended = record.options[LIBOPT_TOOLSTRAGE_EXT];
    const u32 third = extended ? words[2] : kind ? 0xFFFF : 0;
    const u16 sent[] = {static_cast<u16>(words[0]), static_cast<u16>(words[1]), static_cast<u16>(third)};
    const u8 flags = extended ? 0x20 : 0;
    return ask(record, {.command = 0x10D2, .arg1 = kind, .data = std::span(sent), .flags = flags});
}

// ---- Out and elsewhere -------------------------------------------------------------------------------

namespace
{

i16 take_out(HandleRecord& record, i32 cause, u16 word1, u16 word2)
{
    const u16 words[] = {word1, word2};
    return ask(record, {.command = 0x2126, .arg1 = cause, .data = std::span(words)});
}

} // namespace

i16 cnc_tool_out_impl(HandleRecord& record, i8 cause, u16 word1, u16 word2)
{
    if ((cause < 1 || cause > 5) && cause != 102) return refuse(record, RC_DATA, 24);
    return take_out(record, cause, word1, word2);
}

i16 cnc_tool_temp_out_impl(HandleRecord& record, u16 word1, u16 word2)
{
    return take_out(record, 101, word1, word2);
}

i16 cnc_tool_move_impl(HandleRecord& record, const i16* from, const i16* to)
{
    const i16 ends[] = {from[0], from[1], to[0], to[1]};
    return ask(record, {.command = 0x2193, .data = std::span(ends)});
}

// ---- Histories ---------------------------------------------------------------------------------------

namespace
{

// Both histories come in the form of the second one.
constexpr RecordLayout IN_HEADER = "u16 2*x8 3*u32 220*x8"_record;
constexpr RecordLayout OUT_HEADER = "2*u16 3*u32 220*x8"_record;

template <const RecordLayout& header, typename Entry>
i16 read_history(HandleRecord& record, u16 command, i16 first, i16* count, Entry* entries)
{
    constexpr u32 IN_REQUEST = 4;
    constexpr i16 ROOM = IN_REQUEST * sizeof(Entry);
    if (*count >= 1 && first < 1) return RC_NUMBER;
    const Pieces pieces{.of = IN_REQUEST, .within = 13, .end = RC_NUMBER, .keep_count = true};
    return in_pieces(count, pieces, [&](u32 done, u32 n) {
        Entry answer[IN_REQUEST];
        const Question question{.command = command, .arg1 = first + done, .arg2 = n, .length = ROOM};
        const Piece piece = ask_list(record, question, std::span(answer, n));
        for (u32 i = 0; i < piece.count; ++i) {
            copy_fields<header>(answer[i], entries[done + i]);
            from_controller(answer[i].tool, entries[done + i].tool, has_edge_data(record));
        }
        return piece;
    });
}

} // namespace

i16 cnc_rdtool_inhis_impl(HandleRecord& record, i16 first, i16* count, ToolInHisEntry* entries)
{
    return read_history<IN_HEADER>(record, 0x10B1, first, count, entries);
}

i16 cnc_rdtool_outhis_impl(HandleRecord& record, i16 first, i16* count, ToolOutHisEntry* entries)
{
    return read_history<OUT_HEADER>(record, 0x10B2, first, count, entries);
}

i16 cnc_rdtool_cause_impl(HandleRecord& record, ToolCauseNames* causes)
{
    ToolCauseNames answer;
    const i16 result = ask(record, {.command = 0x10B3, .type = DATA_BYTES_4}, answer);
    if (result != RC_OK) return result;
    for (u32 i = 0; i < std::size(causes->names); ++i) copy_string(answer.names[i], causes->names[i]);
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_tool_in(u16 handle, u16* number, const ToolMngExtRecord* tool)
{
    return framed<Gate::capability>(handle, {number, tool}, [&](HandleRecord& record) -> i16 {
        ToolMngExtRecord sent{};
        to_controller(*tool, sent, false); // field 18 is never the number of edges here
        return ask(record, {.command = 0x2125, .data = sent}, *number);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_tool_in2(u16 handle, const ToolWordBlock3* tool)
{
    return framed<Gate::capability>(handle, {tool}, [&](HandleRecord& record) {
        return cnc_tool_in2_impl(record, tool->words[0], tool->words[1], tool->words[2]);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_tool_in3(u16 handle, u16* number, const ToolMngExtRecord* tool,
                                         const ToolEdgeRecord* edges)
{
    return framed<cnc_tool_in3_impl, Gate::capability>(handle, number, tool, Optional{edges});
}

KALEP_EXPORT i16 KALEP_CALL cnc_tool_out(u16 handle, i16 cause, const ToolWordBlock2* tool)
{
    return framed<Gate::capability>(handle, {tool}, [&](HandleRecord& record) {
        return cnc_tool_out_impl(record, static_cast<i8>(cause), tool->words[0], tool->words[1]);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_tool_temp_in(u16 handle, const ToolWordBlock2* tool)
{
    return framed<Gate::capability>(handle, {tool}, [&](HandleRecord& record) {
        return cnc_tool_temp_in_impl(record, tool->words[0], tool->words[1]);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_tool_temp_out(u16 handle, const ToolWordBlock2* tool)
{
    return framed<Gate::capability>(handle, {tool}, [&](HandleRecord& record) {
        return cnc_tool_temp_out_impl(record, tool->words[0], tool->words[1]);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_tool_move(u16 handle, const i16* from, const i16* to)
{
    return framed<cnc_tool_move_impl, Gate::capability>(handle, from, to);
}

KALEP_EXPORT i16 KALEP_CALL cnc_reg_toolstrage(u16 handle, i16 kind, const ToolWordBlock3* tool)
{
    constexpr u32 KNOWS_EXTENDED_FORM = 0x400;
    return framed<Gate::capability>(handle, {tool}, [&](HandleRecord& record) -> i16 {
        const bool known = record.node_work_area->config.capability_bits & KNOWS_EXTENDED_FORM;
        if (record.options[LIBOPT_TOOLSTRAGE_EXT] && !known) return RC_NOT_AVAILABLE;
        u32 words[3];
        std::ranges::copy(tool->words, words);
        return cnc_reg_toolstrage_impl(record, static_cast<u8>(kind), words);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtool_inhis(u16 handle, i16 first, i16* count, ToolInHisEntry* entries)
{
    return framed<cnc_rdtool_inhis_impl, Gate::capability>(handle, first, count, entries);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtool_outhis(u16 handle, i16 first, i16* count, ToolOutHisEntry* entries)
{
    return framed<cnc_rdtool_outhis_impl, Gate::capability>(handle, first, count, entries);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtool_cause(u16 handle, ToolCauseNames* causes)
{
    return framed<cnc_rdtool_cause_impl, Gate::capability>(handle, causes);
}
