#include <functional>

#include <kalep/kalep.h>

#include "support/machine.h"

using namespace kalep;
using namespace simulator;

// Requests without data have a data type, too, and it need not be that of the answer.
TEST(RequestsWithoutData, HaveTheTypeThatTheControllerExpects)
{
    test::Machine machine;
    machine.controller.set_parameters({{9872, BYTE, {0x02}}, {11369, BYTE, {0x10}}});
    machine.controller.set<u8>(123, 0, 1, 0, 1);
    machine.controller.answer(0x108A, {}); // there are P-code macros
    const u16 h = machine.handle();

    union {
        u16 word;
        u32 point;
        f64 macro;
        char text[10];
        AuxInfoRecord info;
        AuxDataRecord data;
        ExAuxRecord extended;
        AuxOverRecord over;
        MgrpDataRecord group;
        MaintItemName name;
        MaintItemRecord item;
        PmacroRangeRecord pmacros;
    } read;
    i16 count = 1;
    u16 records = 1;
    u32 values = 1;
    const struct {
        u16 command, type;
        std::function<i16()> call;
    } cases[] = {
        {0x22A1, DATA_WORDS, [&] { return cnc_getstsaux(h, &read.word); }},
        {0x22A4, DATA_BYTES, [&] { return cnc_getinfoaux(h, &read.info); }},
        {0x22A5, DATA_BYTES, [&] { return cnc_getauxdatar(h, 0, 1, &records, &read.data); }},
        {0x22A6, DATA_NONE, [&] { return cnc_getauxoverdatar(h, &records, &read.over); }},
        {0x22AC, DATA_NONE, [&] { return cnc_getexauxr(h, 0, 1, &records, &read.extended); }},
        {0x21A8, DATA_BYTES_4, [&] { return cnc_rdsysalm(h, 1, 1, 10, read.text); }},
        {0x1069, DATA_NONE, [&] { return cnc_rdmgrpdata(h, 0, &count, &read.group); }},
        {0x105F, DATA_NONE, [&] { return cnc_rdpm_mcnitem(h, 1, &count, &read.name); }},
        {0x1061, DATA_NONE, [&] { return cnc_rdpm_item(h, 1, &count, &read.item); }},
        {0x10C5, DATA_NONE, [&] { return cnc_rdhipitchr(h, 1, &values, &read.point); }},
        {0x106C, DATA_NONE, [&] { return cnc_rdmacror2(h, 2000, &values, &read.macro); }},
        {0x108A, DATA_NONE, [&] { return cnc_rdpmacror2(h, 100, &values, 0, &read.macro); }},
        {0x105D, DATA_NONE, [&] { return cnc_rdpmacror(h, 100, 100, 18, &read.pmacros); }},
    };
    for (const auto& [command, type, call] : cases) {
        machine.controller.posted.clear();
        records = count = values = 1;
        call();
        ASSERT_FALSE(machine.controller.posted.empty()) << std::hex << command;
        const KernelQueueEntry& entry = machine.controller.posted.front().entry;
        EXPECT_EQ(entry.command, command);
        EXPECT_EQ(entry.data_type, type) << std::hex << command;
    }
}
