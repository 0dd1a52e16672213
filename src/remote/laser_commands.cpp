// Remote commands for the laser of a path.
#include <algorithm>
#include <array>
#include <bit>

#include "cnc/histories/alarm_histories.h"
#include "cnc/laser/power_conditions.h"
#include "cnc/laser/power_feedback.h"
#include "cnc/laser/processing_conditions.h"
#include "cnc/laser/settings.h"
#include "cnc/laser/trend.h"
#include "cnc/laser/unit_data.h"
#include "cnc/laser/unit_requests.h"
#include "remote/commands.h"
#include "remote/numbered_values.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

constexpr RecordType EDGE_CONDITION = "6*u16 5*u32 2*u16 6*x8 3*u16";
constexpr RecordType DISPLACEMENT = "u16 2*x8 u32 u16 2*x8 4*u16";
constexpr RecordType POWER_CONTROL = "7*u16 2*x8 u32 6*u16";
constexpr RecordType CUTTING_CONDITION = "2*u32 7*u16 2*x8 u32 3*u16 2*x8 u32 4*x8 9*u16 2*x8";
constexpr RecordType POWER_STEPS = "3*u32 18*u16 28*x8";

constexpr RecordType CONDITION = NUMBERED_VALUES<25>;

// ---- Power feedback ----------------------------------------------------------------------------------
// Clients send both ranges of a selector, whatever its tables are.

// All entries' words of one table follow each other, without those that aren't selected.
i16 read_power_feedback(Call& call)
{
    const auto asked = call.data<U16, LaserPpfbSelector>();
    LaserPpfbSelector& selector = call.answer<U16, LaserPpfbSelector>();
    i16& count = call.answer<U16, i16>();
    selector = asked;
    selector.tables &= PPFB_ALL;
    count = call.data<U16, i16>();
    if (i16 failed = check_ppfb_selector(call.record, selector, count, PPFB_ALL)) return failed;
    const u32 columns = selector.last_column - selector.first_column + 1;
    const u32 rows = selector.last_row - selector.first_row + 1;
    auto word = call.list<U16>(count * (1 + columns) * (1 + rows)).begin();

    LaserPpfbRecord entries[PPFB_ENTRIES] = {};
    if (i16 failed = cnc_rdlppfbdt_impl(call.record, &selector, &count, entries)) return failed;
    const std::span read(entries, count);
    for (const auto& entry : read) *word++ = entry.word;
    for (const auto& entry : read) word = std::copy_n(&entry.columns[selector.first_column], columns, word);
    for (const auto& entry : read) word = std::copy_n(&entry.rows[selector.first_row], rows, word);
    for (const auto& entry : read)
        for (i32 row = selector.first_row; row <= selector.last_row; ++row)
            word = std::copy_n(&entry.cells[row][selector.first_column], columns, word);
    return RC_OK;
}

// One entry. Its words stand at their places, but the second word, which clients don't have.
i16 write_power_feedback(HandleRecord& record, i16 entry, const i16 (&selected)[5], const u16 (&words)[121])
{
    LaserPpfbSelector selector{.first = entry,
                               .tables = static_cast<u16>(selected[0]),
                               .first_column = selected[1],
                               .last_column = selected[2],
                               .first_row = selected[3],
                               .last_row = selected[4]};
    i16 count = 1;
    if (i16 failed = check_ppfb_selector(record, selector, count, PPFB_ALL)) return failed;
    std::array<u16, 122> written{words[0]};
    std::copy(std::begin(words) + 1, std::end(words), written.begin() + 2);
    const auto data = std::bit_cast<LaserPpfbRecord>(written);
    return cnc_wrlppfbdt_impl(record, &selector, &count, &data);
}

// ---- What the unit does ------------------------------------------------------------------------------

constexpr RecordLayout COMMAND_DATA = "i16 2*x8 i32 7*i16 2*x8 2*i32 4*i8 i16 6*x8"_record;
constexpr RecordLayout POWER_DATA = "4*i16 i32 i8 7*x8"_record;

i16 read_error_z(HandleRecord& record, NumberedValues<8>& wire)
{
    u16 error;
    if (i16 failed = cnc_rdlerrz_impl(record, &error)) return failed;
    wire.values[4].value = error;
    return RC_OK;
}

i16 read_act_numbers(HandleRecord& record, u32 (&wire)[9])
{
    LaserActNumRecord numbers;
    if (i16 failed = cnc_rdlactnum_impl(record, &numbers)) return failed;
    wire[0] = numbers.mask;
    std::ranges::copy(numbers.words, wire + 1);
    return RC_OK;
}

// ----------------------------------------------------------------------------------------------------

constexpr Command COMMANDS[] = {
    // Conditions
    {258, run<read_numbered_list<cnc_rdpscdproc_impl, PSCD_PROC, PscdProcRecord, 25, i16>, A1W, COUNT,
              list<CONDITION, A2W>>},
    {259, run<write_numbered_list<cnc_wrpscdproc_impl, PSCD_PROC, PscdProcRecord, 25, i16>, A1W, COUNT16,
              data_list<CONDITION>>},
    {260, run<read_numbered_list<cnc_rdpscdpirc_impl, PSCD_PIRC, PscdPircRecord, 25, i16>, A1W, COUNT,
              list<CONDITION, A2W>>},
    {261, run<write_numbered_list<cnc_wrpscdpirc_impl, PSCD_PIRC, PscdPircRecord, 25, i16>, A1W, COUNT16,
              data_list<CONDITION>>},
    {583, run<cnc_rdpscdedge2_impl, A1W, COUNT, list<EDGE_CONDITION, A2W>>},
    {584, run<cnc_wrpscdedge2_impl, A1W, COUNT16, data_list<EDGE_CONDITION, A2W>>},
    {599, run<cnc_rdlpscdpwrctl_impl, A1W, COUNT, list<POWER_CONTROL, A2W>>},
    {600, run<cnc_wrlpscdpwrctl_impl, A1W, COUNT16, data_list<POWER_CONTROL, A2W>>},
    {719, run<cnc_rdpscdproc2_impl, A1W, COUNT, list<CUTTING_CONDITION, A2W>>},
    {720, run<cnc_wrpscdproc2_impl, A1W, COUNT16, data_list<CUTTING_CONDITION, A2W>>},
    {918, run<cnc_rdlpscdpwc4step_impl, A1W, COUNT, list<POWER_STEPS, A2W>>},
    {919, run<cnc_wrlpscdpwc4step_impl, A1W, COUNT16, data_list<POWER_STEPS, A2W>>},

    // Power feedback
    {254, read_power_feedback},
    {255, run<write_power_feedback, A1W, data<U16, 5>, data<U16, 121>>},

    // Settings
    {585, run<cnc_rdlpwrdty_impl, answer<"9*u16">>},
    {586, run<cnc_wrlpwrdty_impl, data<"9*u16">>},
    {587, run<cnc_rdlagslt_impl, answer<"9*u16">>},
    {588, run<cnc_wrlagslt_impl, data<"9*u16">>},
    {589, run<cnc_rdledgprc_impl, answer<"9*u16">>},
    {590, run<cnc_wrledgprc_impl, data<"9*u16">>},
    {591, run<cnc_rdlprcprc_impl, answer<"4*u16 u32 4*u16">>},
    {592, run<cnc_wrlprcprc_impl, data<"4*u16 u32 4*u16">>},
    {593, run<cnc_rdldsplc2_impl, answer<DISPLACEMENT>>},
    {594, run<cnc_wrldsplc2_impl, data<DISPLACEMENT>>},
    {595, run<cnc_rdlpwrslt_impl, answer<U16>>},
    {596, run<cnc_wrlpwrslt_impl, A1W>},
    {597, run<cnc_rdlpwrctrl_impl, answer<U16>>},
    {598, run<cnc_wrlpwrctrl_impl, A1W>},

    // What the unit is told and asked
    {350, run<cnc_wrmngtime_impl, A1, data<U32, 2>>},
    {602, run<cnc_wrlagingmode_impl, A1W>},
    {726, run<cnc_rdlfiberdata_impl, A1W, A2W, COUNT, list<U32, A3W>>},
    {903, run<cnc_rdlcstmname_impl, A1W, A2W, answer<BYTES, 7>, answer<BYTES, 7>>},
    {905, run<cnc_wrlswork_impl, data<U16, 2>>},

    // What the unit does
    {266,
     run<read_numbered<cnc_rdlpwrdat_impl, POWER_DATA, LaserPowerRecord, 8>, answer<NUMBERED_VALUES<8>>>},
    {267,
     run<read_numbered<cnc_rdlcmddat_impl, COMMAND_DATA, LaserCmdRecord, 25>, answer<NUMBERED_VALUES<25>>>},
    {268, run<read_error_z, answer<NUMBERED_VALUES<8>>>},
    {269, run<read_act_numbers, answer<U32, 9>>},
    {270, run<cnc_rdlcmmt_impl, answer<BYTES, 32>>},
    {601, run<cnc_rdlagingmode_impl, answer<U16>>},
    {603, run<cnc_rdlagingtime_impl, answer<U16>>},
    {624, run<cnc_rdlhsstate_impl, answer<"2*u32 3*u16 14*x8">>},
    {625, run<cnc_rdlpoweroffset_impl, answer<"6*u16 8*x8">>},
    {653, run<cnc_rdlnzlmcn_impl, A1W, list<VALUES>, COUNT>},

    // What it has recorded
    {348, run<cnc_rdpwofsthis_impl, A1, COUNT, list<"2*u32 6*u16", A2>>},
    {349, run<cnc_rdmngtime_impl, A1, COUNT, list<"2*u32", A2>>},
    {351, run<cnc_rddischarge_impl, answer<"11*u16 2*x8 41*u32">>},
    {352, run<cnc_rddischrgalm_impl, A1, COUNT, list<"6*u16 2*u32 4*u16 u32 4*u16 40*u32 8*u16", A2>>},
    {902, run<cnc_rdlalmhistry_impl, A1, changed<A2, U32>, COUNT32, list<"10*u16 64*x8 3*u16", A3>>},
    {915, run<cnc_rdltrendrec_impl, answer<"3*u16 22*x8">>},
    {916, run<cnc_rdltrendprcs_impl, A1W, COUNT,
              list<"2*u32 5*u16 26*x8 16*u16 6*x8 31*u16 6*x8 5*u16 4*x8 10*u16 28*u32 104*u16 8*x8", A2W>>},
    {917, run<cnc_rdltrendamsr_impl, A1W, COUNT, list<"2*u32 5*u16 26*x8 378*u16 36*x8 84*u16 20*x8", A2W>>},
};

} // namespace

std::span<const Command> laser_commands()
{
    return COMMANDS;
}

} // namespace kalep
