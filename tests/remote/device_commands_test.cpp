#include "remote/client.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;

TEST(DeviceCommands, TellHowDncOperationGoes)
{
    Machine machine;
    simulator::Dnc& dnc = machine.controller.dnc();
    dnc.wait_for("//STORAGE/O12");
    Client client;
    ASSERT_GT(client.open(), 0);
    dnc.indices() = {2, 3};
    dnc.header().times_empty = 4;
    dnc.header().bytes_written = 70000;
    client.expect(
        {{{.command = 58}, 0, words({1, 0}) + text("//STORAGE/O12", 64) + dwords({2, 3, 4, 70000})}});
}
