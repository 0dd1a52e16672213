// Remote commands to the PMC. Their numbers begin at 0x8001.
#include "cnc/status/sysinfo.h"
#include "core/pmc/permissions.h"
#include "pmc/data/groups.h"
#include "pmc/data/parameter_text.h"
#include "pmc/information.h"
#include "pmc/io/chain.h"
#include "pmc/programs/control.h"
#include "pmc/signals/address_info.h"
#include "pmc/signals/address_text.h"
#include "pmc/signals/instructions.h"
#include "pmc/signals/ranges.h"
#include "pmc/signals/values.h"
#include "pmc/texts/texts.h"
#include "pmc/texts/titles.h"
#include "remote/byte_order.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// A length that the client tells. Below 0 it needs neither room nor data, and the body answers for it.
struct Size {
    SentArgument<u32> sent;

    u32 value(const Call& call) const { return std::max(static_cast<i32>(sent.value(call)), 0); }
};

// ---- Ranges ------------------------------------------------------------------------------------------

// Values travel as their type says, a part of one as it is.
void convert_values(u16 type, std::span<std::byte> bytes)
{
    if (type == PMC_WORDS) convert_records("u16"_record, bytes);
    if (type == PMC_LONGS || type == PMC_REALS) convert_records("u32"_record, bytes);
    if (type == PMC_DOUBLES) convert_records("f64"_record, bytes);
}

PmcRange range_of(const Call& call)
{
    return {A3W.value(call), A4W.value(call), static_cast<i32>(A1.value(call)),
            static_cast<i32>(A2.value(call))};
}

i16 read_range(Call& call)
{
    const PmcRange range = range_of(call);
    const std::span data = call.list<BYTES>(Range{A1, A2}.value(call));
    const i16 result = pmc_rdpmcrng_impl(call.record, range, data);
    convert_values(range.type, data);
    return result;
}

i16 write_range(Call& call)
{
    const PmcRange range = range_of(call);
    const std::span data = call.data_list<BYTES>();
    convert_values(range.type, data);
    return pmc_wrpmcrng_impl(call.record, range, data, PmcWriteClass::any);
}

// ---- Groups of data ----------------------------------------------------------------------------------
// From number 1 on.

i16 read_groups(HandleRecord& record, const PmcGroupTable& table, i32 first, std::span<PmcGroup> groups)
{
    i32 count = groups.size();
    return first < 1 || count < 1 ? i16{RC_NUMBER}
                                  : pmc_read_groups(record, table, first - 1, &count, groups.data());
}

i16 write_groups(HandleRecord& record, const PmcGroupTable& table, i32 first,
                 std::span<const PmcGroup> groups)
{
    pmc_enter(record);
    return first < 1 || groups.empty() ? i16{RC_NUMBER}
                                       : pmc_write_groups(record, table, {first - 1, groups, false, 1});
}

i16 read_group_count(HandleRecord& record, const PmcGroupTable& table, u32& count)
{
    u16 groups = 0;
    const i16 result = pmc_read_count(record, table, &groups);
    count = groups;
    return result;
}

// ---- The handle's state ------------------------------------------------------------------------------

// The PMC of these controllers has none of its own.
i16 read_default_language(HandleRecord& record, u32& language)
{
    language = 0;
    return pmc_enter(record) ? RC_OK : RC_NOT_AVAILABLE;
}

i16 read_language(HandleRecord& record, u32& language)
{
    language = record.pmc_handle_area->language;
    return pmc_enter(record) ? RC_OK : RC_NOT_AVAILABLE;
}

i16 check_permission(Call& call)
{
    pmc_enter(call.record);
    const Text password = call.text();
    const i16 result =
        pmc_check_object(call.record, A1.value(call), A2.value(call), password, A3.value(call));
    wipe({const_cast<char*>(password.data()), password.size()});
    return result;
}

// ---- Texts -------------------------------------------------------------------------------------------

template <auto body>
i16 print_address(Call& call)
{
    constexpr bool is_vio = std::is_same_v<decltype(body), decltype(&pmc_convert_vio_address_to_string_impl)>;
    const auto [a1, a2, a3, a4] = call.request.arguments;
    const i32 flags = is_vio ? call.data<U32>() : a4;
    char* const text = call.open_list<BYTES, char>(PMC_ADDRESS_TEXT).data();
    i16 result;
    if constexpr (is_vio)
        result = body(call.record, a1, a2, a3, a4, flags, text);
    else
        result = body(call.record, a1, a2, a3, flags, text);
    call.count() = std::strlen(text) + 1;
    return result;
}

// Both texts have a field; a size tells how much of it is used.
i16 read_symbol(HandleRecord& record, PmcAddress address, u32 whole_byte, i32 symbol_size, i32 comment_size,
                std::span<char> symbol, std::span<char> comment)
{
    const auto within = [](i32 size, std::span<char> field) {
        const i32 most = field.size();
        return size == 0 || size > most ? most : size;
    };
    return pmc_read_symbol(record, address, whole_byte, symbol.data(), within(symbol_size, symbol),
                           comment.data(), within(comment_size, comment));
}

i16 read_symbol_comment(HandleRecord& record, const PmcSymbolCommentQuery& query, i32 symbol_size,
                        i32 comment_size, char* symbol, char* comment)
{
    PmcSymbolCommentQuery of_first_program = query;
    of_first_program.program = 0;
    return pmc_read_symbol_comment(record, of_first_program, symbol_size, comment_size, symbol, comment);
}

i16 read_title(HandleRecord& record, RawPmcTitle& title)
{
    return pmc_read_raw_title(record, 0, title);
}

i16 read_alarms(Call& call)
{
    u32(&counts)[2] = call.answer<U32, u32[2]>();
    const std::span messages = call.list<BYTES, char[128]>(Size{A2}.value(call));
    u16 count = static_cast<u16>(messages.size()), next = 0;
    const i16 result =
        pmc_rdalmmsg_impl(call.record, static_cast<i32>(A1.value(call)), &count, &next, messages.data());
    counts[0] = count;
    counts[1] = next;
    return result;
}

// A client isn't told how much was taken.
i16 write_parameters(HandleRecord& record, std::span<const char> text)
{
    i32 taken = text.size();
    const i16 result = pmc_wrpmcparam_impl(record, &taken, text.data());
    return result == RC_OK && taken < static_cast<i32>(text.size()) ? i16{RC_LENGTH} : result;
}

// ---- Instructions ------------------------------------------------------------------------------------

// Items have one to three numbers each way. What else the PMC knows travels as it is.
i16 read_instruction_status(Call& call)
{
    const u32 item = A1.value(call);
    u32 question[3] = {};
    const u32 sent = item == 3 || item == 5 ? 1 : item == 24 || item == 56 ? 2 : item == 54 ? 3 : 0;
    if (sent == 0) {
        const std::span bytes = call.data_list<BYTES>();
        std::memcpy(question, bytes.data(), std::min(bytes.size(), sizeof question));
        auto& answer = call.answer<BYTES, std::byte[12]>();
        return pmc_read_instruction_monitor_status_impl(call.record, item, question,
                                                        reinterpret_cast<u32*>(answer));
    }
    std::ranges::copy(call.data_list<U32>(sent), question);
    u32 answer[3] = {};
    const std::span<u32> wanted = call.list<U32>(item == 5 || item == 56 ? 2 : 3);
    const i16 result = pmc_read_instruction_monitor_status_impl(call.record, item, question, answer);
    std::copy_n(answer, wanted.size(), wanted.data());
    return result;
}

// ---- The commands ------------------------------------------------------------------------------------

i16 no_keep_memory(HandleRecord&)
{
    return RC_NO_OPTION;
}

constexpr auto PMC = pmc_resolve_pmc_address, VIO = pmc_resolve_vio_address;
constexpr auto DATA = &PMC_DATA_TABLE_GROUPS, RELAYS = &PMC_EXTRA_RELAY_GROUPS;

constexpr CommandToPmc COMMANDS[] = {
    // Signals
    {0x8001, read_range},
    {0x8002, write_range},
    {0x8061, write_range},
    {0x8003, run<pmc_rdpmcinfo_impl, A1W, answer<"u32 64*(2*u16 2*u32)">>},
    {0x801A, run<pmc_get_number_of_address_entries_impl, answer<U32>>},
    {0x801B, run<pmc_get_address_entry_impl, A1, A2, list<"2*u16 2*u32", Size{A2}>>},
    {0x801C, run<pmc_read_cnc_dido_impl, A1W, A2W, A3, A4, list<BYTES, Size{A4}>>},
    {0x801D, run<pmc_write_cnc_dido_impl, A1W, A2W, A3, A4, data_list<BYTES, Size{A4}>>},

    // Single signals
    {0x801E, run<pmc_check_area, u16{0}, A1>},
    {0x801F, run<pmc_check_area, u16{PMC_PROTECTED}, A1>},
    {0x8020, run<pmc_check_area, u16{PMC_WHOLE_BYTES}, A1>},
    {0x8021, run<pmc_check_area, u16{PMC_HIDDEN}, A1>},
    {0x8022, run<pmc_convert_address_pmc_to_vio_impl, A1, answer<U32>, answer<U32>>},
    {0x8023, run<pmc_convret_address_vio_to_pmc_impl, A1, A2, answer<U32>>},
    {0x8024, run<pmc_read_value<u32>, PMC, A1, answer<U32>>},
    {0x8025, run<pmc_read_value<u16>, PMC, A1, answer<U16>>},
    {0x8026, run<pmc_read_value<u8>, PMC, A1, answer<BYTES>>},
    {0x8027, run<pmc_read_bit, PMC, A1, answer<BYTES>>},
    {0x8029, run<pmc_write_value<u32>, PMC, A1, A2>},
    {0x802A, run<pmc_write_value<u16>, PMC, A1, A2W>},
    {0x802B, run<pmc_write_value<u8>, PMC, A1, A2B>},
    {0x802C, run<pmc_write_bit, PMC, A1, A2B>},
    {0x802D, run<pmc_combine_byte<std::bit_or<u8>>, PMC, A1, A2B, answer<BYTES>>},
    {0x802E, run<pmc_combine_byte<std::bit_and<u8>>, PMC, A1, A2B, answer<BYTES>>},
    {0x802F, run<pmc_combine_byte<std::bit_xor<u8>>, PMC, A1, A2B, answer<BYTES>>},
    {0x8030, run<pmc_read_value<u32>, VIO, A1, answer<U32>>},
    {0x8031, run<pmc_read_value<u16>, VIO, A1, answer<U16>>},
    {0x8032, run<pmc_read_value<u8>, VIO, A1, answer<BYTES>>},
    {0x8033, run<pmc_read_bit, VIO, A1, answer<BYTES>>},
    {0x8034, run<pmc_write_value<u32>, VIO, A1, A2>},
    {0x8035, run<pmc_write_value<u16>, VIO, A1, A2W>},
    {0x8036, run<pmc_write_value<u8>, VIO, A1, A2B>},
    {0x8037, run<pmc_write_bit, VIO, A1, A2B>},
    {0x8038, run<pmc_combine_byte<std::bit_or<u8>>, VIO, A1, A2B, answer<BYTES>>},
    {0x8039, run<pmc_combine_byte<std::bit_and<u8>>, VIO, A1, A2B, answer<BYTES>>},
    {0x803A, run<pmc_combine_byte<std::bit_xor<u8>>, VIO, A1, A2B, answer<BYTES>>},
    {0x803B, run<pmc_parse_string_into_pmc_address_impl, TEXT, answer<U32>, answer<BYTES>>},
    {0x803C, print_address<pmc_convert_pmc_address_to_string_impl>},
    {0x803D, print_address<pmc_convert_vio_address_to_string_impl>},
    {0x803E, run<pmc_find_twin, pmc_address_to_sync, A1, answer<U32>>},
    {0x803F, run<pmc_find_twin, pmc_address_from_sync, A1, answer<U32>>},
    {0x8040, run<pmc_find_vio_twin, pmc_address_to_sync, A1, answer<U32>>},
    {0x8041, run<pmc_find_vio_twin, pmc_address_from_sync, A1, answer<U32>>},
    {0x805B, run<pmc_convert_from_string_to_address_impl, TEXT, answer<"2*u16 u32 2*u16">>},

    // Paths, programs and languages
    {0x800C, run<pmc_select_pmc_unit_impl, A1>},
    {0x800D, run<pmc_get_current_pmc_unit_impl, answer<U32>>},
    {0x800E, run<pmc_get_number_of_pmc_impl, answer<U32>>},
    {0x800F, run<pmc_get_pmc_unit_types_impl, list<U32, Size{A1}>, COUNT>},
    {0x8011, run<pmc_select_pmc_impl, A1>},
    {0x8012, run<pmc_get_current_pmc_impl, answer<U32>>},
    {0x8013, run<read_default_language, answer<U32>>},
    {0x8014, run<pmc_set_language_impl, A1>},
    {0x8015, run<read_language, answer<U32>>},
    {0x8016, run<pmc_read_pmc_software_version_impl, answer<BYTES, 12>>},
    {0x8017, run<pmc_get_unit_type_impl, A1, answer<U32>>},
    {0x8018, run<pmc_search_unit_type_impl, A1, answer<U32>>},
    {0x8019, run<pmc_get_alarm_status_impl, A1, answer<U32>>},
    {0x8028, run<pmc_read_seq_program_status_impl, answer<BYTES>>},
    {0x804C, run<pmc_read_seq_program_and_memory_type_impl, answer<"4*u32 64*x8">>},
    {0x805C, run<pmc_select_divided_ladder_impl, A1>},
    {0x805D, run<pmc_get_current_divided_ladder_impl, answer<U32>>},
    {0x805E, run<pmc_get_number_of_ladder_impl, answer<U32>>},
    {0x805F, run<pmc_get_divided_ladders_impl, list<U32, Size{A1}>, COUNT>},

    // Data tables and extra relays
    {0x8004, run<read_groups, DATA, A1, list<"4*u16", Range{A1, A2}>>},
    {0x8005, run<write_groups, DATA, A1, data_list<"4*u16", Range{A1, A2}>>},
    {0x8006, run<read_group_count, DATA, answer<U32>>},
    {0x8007, run<pmc_write_count, DATA, A1W>},
    {0x8043, run<pmc_read_most_groups, DATA, answer<U32>>},
    {0x8044, run<pmc_read_count_of, DATA, A1, answer<U32>>},
    {0x8045, run<pmc_read_group_records, DATA, A1, A2, A3, list<"2*x8 2*u16 2*x8", Size{A3}>>},
    {0x8046, run<pmc_set_count_of, DATA, A1, A2>},
    {0x8047, run<pmc_write_group_records, DATA, A1, A2, A3, data_list<"2*x8 2*u16 2*x8", Size{A3}>, A4>},
    {0x8048, run<pmc_delete_groups, DATA, A1, A2, A3>},
    {0x8049, run<pmc_initialize_groups, DATA, A1>},
    {0x8057, run<read_groups, RELAYS, A1, list<"4*u16", Range{A1, A2}>>},
    {0x8058, run<write_groups, RELAYS, A1, data_list<"4*u16", Range{A1, A2}>>},
    {0x8059, run<read_group_count, RELAYS, answer<U32>>},
    {0x805A, run<pmc_write_count, RELAYS, A1W>},

    // Timers, parameters and other data
    {0x8008, run<no_keep_memory>},
    {0x8009, run<no_keep_memory>},
    {0x800A, run<no_keep_memory>},
    {0x8042, read_instruction_status},
    {0x804A, run<pmc_get_timer_type_impl, A1W, A2W, list<U16, Range{A1W, A2W}>>},
    {0x804B, run<pmc_set_timer_type_impl, A1W, A2W, data_list<U16, Range{A1W, A2W}>>},
    {0x8050, check_permission},
    {0x8051, run<pmc_rdprmstart_impl>},
    {0x8052, run<pmc_rdpmcparam_impl, COUNT, list<BYTES, Size{A1}>>},
    {0x8053, run<pmc_end_parameter_text>},
    {0x8054, run<pmc_wrprmstart_impl>},
    {0x8055, run<write_parameters, data_list<BYTES, Size{A1}>>},
    {0x8056, run<pmc_end_parameter_text>},

    // Texts
    {0x800B, run<read_title, answer<BYTES, 256>>},
    {0x8060, run<read_title, answer<BYTES, 256>>},
    {0x8010, read_alarms},
    {0x8062, run<pmc_read_iochain_title, 0u, A1, list<BYTES, Size{A1}>>},
    {0x8063, run<pmc_read_title_of_messages, 0u, list<BYTES, Size{A1}>, A1, nullptr, nullptr, 0x80000000>},
    {0x8064, run<read_symbol, A1, 0u, A2, A3, answer<BYTES, 255>, answer<BYTES, 257>>},
    {0x8065, run<read_symbol, A1, 1u, A2, A3, answer<BYTES, 255>, answer<BYTES, 257>>},
    {0x8066, run<read_symbol_comment, data<"2*x8 u16 u32 4*x8 u32 4*x8 u32">, A1, A2, list<BYTES, Size{A1}>,
                 list<BYTES, Size{A2}>>},
};

} // namespace

std::span<const CommandToPmc> pmc_commands()
{
    return COMMANDS;
}

} // namespace kalep
