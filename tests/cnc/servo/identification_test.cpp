#include "cnc/servo/identification.h"

#include <cstring>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

// A text that fills its field, one that ends early, and what a controller may leave behind it.
simulator::Answer drive_of(std::size_t bytes)
{
    std::vector<char> drive(bytes, '#');
    std::memcpy(drive.data(), "THE MOTOR OF AXIS X, NEW", 25);
    return simulator::answer_of(drive);
}

template <typename Record>
void expect_texts(const Record& drive)
{
    EXPECT_EQ(std::string(drive.text1, sizeof drive.text1), "THE MOTOR OF AXIS X,");
    EXPECT_EQ(std::string(drive.text2, sizeof drive.text2), std::string(" NEW\0\0\0\0\0\0", 10));
    EXPECT_EQ(std::string(drive.text8, sizeof drive.text8), "############");
}

} // namespace

TEST(DriveIdentification, IsReadOfConnectedAndSavedDrives)
{
    Machine machine;
    const u16 h = machine.handle();
    ServoIdRecord servo;
    SpindleIdRecord spindle;
    ServoIdRecord2 servo2;
    SpindleIdRecord2 spindle2;
    for (const u16 command : {0x1098, 0x109A}) machine.controller.answer(command, drive_of(129));
    for (const u16 command : {0x1099, 0x109B}) machine.controller.answer(command, drive_of(128));
    machine.expect(cnc_rdservoid(h, 1, -2, &servo), "1098(1, -2) 00*129");
    expect_texts(servo);
    machine.expect(cnc_rdspindleid(h, 1, 2, &spindle), "1099(1, 2) 00*128");
    expect_texts(spindle);
    machine.expect(cnc_rdfromservoid(h, 3, &servo), "109A(3) 00*129");
    machine.expect(cnc_rdfromspindleid(h, 4, &spindle), "109B(4) 00*128");

    for (const u16 command : {0x1098, 0x109A}) machine.controller.answer(command, drive_of(209));
    for (const u16 command : {0x1099, 0x109B}) machine.controller.answer(command, drive_of(137));
    machine.expect(cnc_rdservoid2(h, 1, 2, &servo2), "1098(1, 2, 1) 00*209");
    expect_texts(servo2);
    machine.expect(cnc_rdspindleid2(h, 1, 2, &spindle2), "1099(1, 2, 1) 00*137");
    expect_texts(spindle2);
    machine.expect(cnc_rdfromservoid2(h, 3, &servo2), "109A(3, 0, 1) 00*209");
    machine.expect(cnc_rdfromspindleid2(h, 4, &spindle2), "109B(4, 0, 1) 00*137");

    EXPECT_EQ(cnc_rdservoid2_impl(machine.record(), 1, 2, &servo2), RC_OK);
    EXPECT_EQ(servo2.text2[5], '#') << "remote clients get what the controller sent";

    machine.controller.answer(0x1098, simulator::refused(RC_NUMBER));
    servo.text1[0] = 'x';
    EXPECT_EQ(cnc_rdservoid(h, 1, 2, &servo), RC_NUMBER);
    EXPECT_EQ(servo.text1[0], 'x');
}

TEST(DriveIdentification, IsSavedWithZerosBehindItsTexts)
{
    Machine machine;
    const u16 h = machine.handle();
    ServoIdRecord2 servo;
    SpindleIdRecord2 spindle;
    std::memset(&servo, '#', sizeof servo);
    std::memset(&spindle, '#', sizeof spindle);
    std::strcpy(servo.text2, "SV");
    std::strcpy(spindle.text2, "SP");
    ServoIdRecord short_servo;
    SpindleIdRecord short_spindle;
    std::memcpy(&short_servo, &servo, sizeof short_servo);
    std::memcpy(&short_spindle, &spindle, sizeof short_spindle);

    const auto expect_saved = [&](i16 result, u16 command, u32 form, std::size_t bytes, const char* name) {
        EXPECT_EQ(result, RC_OK);
        const simulator::Posted& posted = machine.controller.posted.back();
        EXPECT_EQ(posted.entry.command, command);
        EXPECT_EQ(std::vector({posted.entry.arg1, posted.entry.arg2, posted.entry.arg3}),
                  (std::vector<u32>{5, 0, form}));
        std::string wanted(bytes, '#');
        wanted.replace(20, 10, std::string(name) + std::string(8, '\0'));
        const std::vector<char> sent = posted.data<char>();
        EXPECT_EQ(std::string(sent.begin(), sent.end()), wanted);
    };
    for (const u16 command : {0x20F9, 0x20FA, 0x219E}) machine.controller.answer(command, {});
    expect_saved(cnc_wrfromservoid(h, 5, &short_servo), 0x20F9, 0, 129, "SV");
    expect_saved(cnc_wrfromservoid2(h, 5, &servo), 0x20F9, 1, 209, "SV");
    expect_saved(cnc_wrfromspindleid(h, 5, &short_spindle), 0x20FA, 0, 128, "SP");
    expect_saved(cnc_wrfromspindleid2(h, 5, &spindle), 0x20FA, 1, 137, "SP");
    machine.posted();
    machine.expect(cnc_clrfromsvspid(h), "219E()");
}
