// Remote commands for the text of programs.
#include "cnc/programs/active_program.h"
#include "cnc/programs/mdi_program.h"
#include "cnc/programs/program_text.h"
#include "cnc/programs/word_search.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

constexpr auto PATH = data<BYTES, 256>;
constexpr auto OPEN_PATH = text<256>; // may end with the data

// Clients send this much, however short their text is.
template <u32 bytes, i16 (*command)(Call&)>
i16 with_data(Call& call)
{
    if (call.request.data_length < bytes) throw PacketError::no_data;
    return command(call);
}

// ---- Searches ----------------------------------------------------------------------------------------

WordSearch take_search(Call& call)
{
    return {.line = call.data<U32>(),
            .kind = call.data<U16>(),
            .direction = call.data<U16>(),
            .count = call.data<U32>(),
            .word = {}};
}

Text take_word(Call& call, u32 length)
{
    const std::span word = call.data_list<BYTES, char>(length);
    return std::string_view(word.data(), word.size());
}

i16 search_by_number(Call& call)
{
    const u32 number = call.data<U32>();
    WordSearch search = take_search(call);
    search.word = take_word(call, call.data<U32>());
    return search_program_word(call.record, number, search);
}

i16 search_by_path(Call& call)
{
    WordSearch search = take_search(call);
    const u32 length = call.data<U32>();
    const Text path = call.text(PROGRAM_FIELD);
    search.word = take_word(call, length);
    return search_program_word(call.record, path, search);
}

i16 search_data(Call& call)
{
    const auto& [line, kind, direction, count] = call.data<U32, u32[4]>();
    const Text path = call.data<BYTES, char[256]>();
    const Text word = call.data<BYTES, char[128]>();
    return search_program_data(call.record, path, {line, kind, static_cast<u16>(direction), count, word},
                               A1W.value(call));
}

i16 search_bgedt(Call& call)
{
    const Text path = call.text(256);
    return search_program_word_bgedt(
        call.record, path, {A1.value(call), A2W.value(call), A3W.value(call), A4.value(call), call.text()});
}

constexpr Command COMMANDS[] = {
    // Lines and characters
    {240, run<read_program_lines, PATH, A1, changed<A2>, list<BYTES, ROOM>, COUNT>},
    {241, run<write_program_lines, PATH, A1, data_list<BYTES>>},
    {242, run<delete_program_lines, PATH, A1, A2>},
    {694, run<read_program_lines2, OPEN_PATH, A1, changed<A2, U32>, list<BYTES, A3>, COUNT>},
    {766, run<cnc_pdf_delchar_impl, PATH, A1, A2, A3>},
    {774, with_data<512, run<cnc_pdf_replacechar_impl, PATH, A1, A2, A3, data_list<BYTES, A4>>>},
    {792, run<cnc_rdpdf_line_bgedt_impl, OPEN_PATH, A1, changed<A2, U32>, list<BYTES, A3>, COUNT32>},
    {813, run<cnc_wrpdf_char_impl, OPEN_PATH, A1, A2, data_list<BYTES, A3>>},

    // The active program
    {354, run<read_active_prog_number, answer<U32>, answer<U32>>},
    {355, run<cnc_pdf_wractpt_impl, A1, A2W, changed<A3, U32>>},
    {442, run<cnc_pdf_rdactpt_impl, answer<U32>, answer<BYTES, PROGRAM_FIELD>>},
    {443, run<cnc_pdf_wractpt_impl, OPEN_PATH, A1W, changed<A2, U32>>},
    {770, run<cnc_pdf_rdactpt_bg_impl, answer<U32>, answer<BYTES, 256>>},
    {771, run<cnc_pdf_rdactpt_bgedt_impl, OPEN_PATH, answer<U32>, answer<BYTES, PROGRAM_FIELD>>},
    {772, run<cnc_pdf_rdmainpt_impl, answer<U32>, answer<BYTES, 256>>},
    {778, run<cnc_pdf_wractpt_bg_impl, OPEN_PATH, A1W, changed<A2, U32>>},
    {779, run<cnc_pdf_wractpt_bgedt_impl, OPEN_PATH, A1W, changed<A2, U32>>},

    // The MDI program
    {54, run<cnc_rdmdiprog_impl, list<BYTES, 255>, COUNT>},
    {55, run<cnc_wrmdiprog_impl, data_list<BYTES>>},
    {56, run<cnc_rdmdipntro8_impl, answer<"4*u32">>},
    {57, run<cnc_wrmdipntr_impl, A1>},
    {672, run<cnc_rdmdiprgstat_impl, answer<U16>>},

    // Searching
    {461, search_by_number},
    {462, run<search_program_result, answer<U32>>},
    {463, search_by_path},
    {464, run<search_program_result, answer<U32>>},
    {769, search_data},
    {775, run<cnc_pdf_replaceword_all_impl, PATH, A1, A2, A3W, data<BYTES, 28>, data<BYTES, 28>>},
    {776, run<search_program_result_bgedt, answer<U32>>},
    {777, with_data<284, search_bgedt>},
};

} // namespace

std::span<const Command> program_text_commands()
{
    return COMMANDS;
}

} // namespace kalep
