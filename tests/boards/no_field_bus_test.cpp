// Machines have no field-bus boards unless somebody puts one there.
#include <gtest/gtest.h>

#include <kalep/devicenet.h>
#include <kalep/ethercat.h>
#include <kalep/flnet.h>
#include <kalep/profibus.h>

#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;

TEST(FieldBuses, AreRejectedWithoutABoard)
{
    Machine machine;
    const u16 h = machine.handle();
    alignas(8) u8 record[1024] = {};
    const auto any = [&]<typename Record>(i16(KALEP_CALL * read)(u16, Record*)) {
        return read(h, reinterpret_cast<Record*>(record));
    };
    const auto expect_rejected = [&](i16 result) {
        EXPECT_EQ(result, RC_REJECTED);
        EXPECT_EQ(machine.record().detail_error, 5);
        EXPECT_EQ(machine.record().detail_error2, 347);
        machine.record().detail_error = machine.record().detail_error2 = 0;
    };
    expect_rejected(flnt_clrlog2(h, 0));
    expect_rejected(any(pbm_rd_errcode));
    expect_rejected(any(pbs_rd_param));
    expect_rejected(any(dnm_rdfirminfo));
    expect_rejected(any(dns_rdinfo));
    expect_rejected(ecatm_clrmntinfo(h, 1));
    EXPECT_EQ(std::ranges::count(record, 0), std::ssize(record));
}
