#include <kalep/ethercat.h>

#include "boards/board_fields.h"

using namespace kalep;
using namespace kalep::test;

namespace
{

struct EtherCat : BoardFields {
};

} // namespace

TEST_F(EtherCat, ReadsTheRecordsThatAreWanted)
{
    expect_read(
        [&](EcatMntRecord1* first) { return ecatm_rdmntinfo(h, -1, first, nullptr, nullptr, nullptr); },
        "board 0C01(-1, missing 14)", {{0, 20}});
    expect_read([&](u8* second) { return ecatm_rdmntinfo(h, 1, nullptr, second, nullptr, nullptr); },
                "board 0C01(1, missing 13)", {{0, 32, 20}});
    expect_read([&](u16* fourth) { return ecatm_rdmntinfo(h, 1, nullptr, nullptr, nullptr, fourth); },
                "board 0C01(1, missing 7)", {{0, 16, 180}});
    boards.answer.data[52 + 87] = {}; // where the text ends
    expect_answer(
        [&](EcatMntRecord3* third) { return ecatm_rdmntinfo(h, 1, nullptr, nullptr, third, nullptr); },
        "board 0C01(1, missing 11)", {{0, 2, 52}, {4, 117, 56}});

    boards.answer = counting_answer();
    EcatMntRecord1 first;
    u8 second[32];
    EcatMntRecord3 third;
    u16 fourth[8];
    ASSERT_EQ(cnc_setpath(h, 2), RC_OK);
    machine.posted();
    machine.expect(ecatm_rdmntinfo(h, 0, &first, second, &third, fourth), "board 0C01(path 2)");
    EXPECT_EQ(third.text[82], static_cast<char>(52 + 4 + 83));
    EXPECT_EQ(third.text[83], '\0');
    machine.expect(ecatm_clrmntinfo(h, 5), "board 0C02(5, path 2)");
}
