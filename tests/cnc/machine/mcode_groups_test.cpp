#include <kalep/machine.h>

#include "core/text/text.h"
#include "support/machine.h"

using namespace kalep;
using simulator::Answer;
using simulator::answer_of;
using test::Machine;

namespace
{

struct Entry {
    u32 group, mcode, length;
    char name[72];
};

} // namespace

TEST(McodeGroups, AreReadToTheLastEntry)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.on(0x1069, [](KernelQueueEntry& entry) -> std::optional<Answer> {
        std::vector<Entry> entries(entry.arg2);
        for (u32 i = 0; i < entry.arg2; ++i) {
            entries[i] = {i + 1, entry.arg1 + i, 100}; // a length that can't be
            copy_text("COOLANT AND MUCH MORE", entries[i].name);
        }
        entries[0].length = 7;
        return answer_of(entries);
    });
    MgrpDataRecord read[100];
    i16 count;
    for (const i16 left : {100, 96}) { // two pieces; exactly one
        count = 100;
        EXPECT_EQ(cnc_rdmgrpdata(h, 500 - left, &count, read), RC_OK);
        EXPECT_EQ(count, left);
        EXPECT_STREQ(read[0].name, "COOLANT");
        EXPECT_EQ(read[left - 1].mcode, 499);
        EXPECT_EQ(std::string(read[left - 1].name, 20), "COOLANT AND MUCH MOR");
    }
    count = 10;
    machine.posted();
    machine.expect(cnc_rdmgrpdata(h, 495, &count, read), "1069(495, 5)");
    EXPECT_EQ(count, 5);
    machine.expect(cnc_rdmgrpdata(h, 500, &count, read), "", RC_NUMBER);
    count = 0;
    machine.expect(cnc_rdmgrpdata(h, 0, &count, read), "", RC_LENGTH);
}

TEST(McodeGroups, AreWrittenWithTheirSign)
{
    Machine machine;
    machine.controller.answer(0x2089, {});
    struct {
        i16 first, reserved, count, groups[40];
    } groups{480, 0, 40, {-1, 2}};
    machine.expect(cnc_wrmgrpdata(machine.handle(), reinterpret_cast<MgrpWriteRecord*>(&groups)),
                   "2089(480, 20) -1 2 0*18");
}
