#include <thread>

#include "cnc/programs/card.h"
#include "cnc/programs/memory_card.h"
#include "cnc/programs/transfer/moves.h"
#include "support/mortal_machine.h"
#include "support/system.h"

using namespace kalep;
using simulator::Answer;
using test::Card;
using test::download;
using test::Machine;
using test::upload;

namespace
{

const std::string FOLDER = "//MEMCARD/PARTS/";
constexpr i16 VERIFY = static_cast<i16>(0x8006);

// A machine with a card in it.
template <typename Base = Machine>
struct CardMachine : Base {
    CardMachine()
    {
        test::write_text_setting(platform::Settings::pgdock, "ZbinLocation", card.image.string());
        allow_to_replace(false);
        this->controller.template set<u8>(127, 0, 1); // mounted
        for (const u16 command : {0x207B, 0x211B, 0x211C, 0x212B, 0x226B})
            this->controller.answer(command, {});
        this->controller.answer(0x2076,
                                simulator::answer_of(std::vector<char>(FOLDER.begin(), FOLDER.end())));
        card.add("PARTS/O1", FIRST);
        card.add("PARTS/O12", SECOND);
        card.add("O7", "O00000007\nM30\n");
        std::filesystem::create_directory(card.image / "PARTS/OLD");
    }
    ~CardMachine() { test::remove_setting(platform::Settings::pgdock, "ZbinLocation"); }

    void allow_to_replace(bool allowed)
    {
        const double bits = allowed ? 0x04 : 0;
        this->controller.set_parameters(
            {{301, simulator::BIT, {0x04}}, {3201, simulator::BIT, {bits}}, {9968, simulator::BIT, {0x08}}});
    }

    const std::string FIRST = "O00000001(ONE)\nG0\nX12\n\nM30\n", SECOND = "O00000012\nM99\n";
    const Card card;
};

} // namespace

TEST(MemoryCardRoute, BringsAFolderThereAndBack)
{
    CardMachine machine;
    const u16 h = machine.handle();
    // Lines have an even length.
    const std::string text = "%\nO0001(ONE) \nG0 \nX12\n \nM30\nO0012\nM99\n%";
    for (const u32 segment : {36, 37, 100, 100000}) {
        ASSERT_EQ(cnc_upstart4(h, 0, FOLDER.c_str()), RC_OK);
        EXPECT_EQ(upload(machine, segment), text);
    }
    const auto old_programs = machine.card.programs();
    for (const u32 segment : {1, 7, 100000}) {
        for (const char* program : {"PARTS/O1", "PARTS/O12"})
            std::filesystem::remove(machine.card.image / program);
        ASSERT_EQ(cnc_dwnstart4(h, 0, FOLDER.c_str()), RC_OK);
        EXPECT_EQ(download(machine, text, segment), RC_OK);
        EXPECT_EQ(machine.card.programs()["O1"], "O00000001(ONE) \nG0 \nX12\n \nM30\n");
        EXPECT_EQ(machine.card.programs()["O12"], machine.SECOND);
    }
    ASSERT_EQ(cnc_upstart4(h, 0, FOLDER.c_str()), RC_OK);
    EXPECT_EQ(upload(machine, 50), text);
}
