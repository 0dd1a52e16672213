#include "cnc/programs/memory_card.h"

#include <set>

#include "cnc/programs/card.h"
#include "cnc/programs/transfer/pgdock.h"
#include "support/machine.h"

using namespace kalep;
using test::Card;
using test::Machine;

TEST(MemoryCard, KeepsWhatIsInUseFromBeingChanged)
{
    Machine machine;
    HandleRecord& record = machine.record();
    const Card card;
    card.add("PARTS/O12", "O00000012\n");
    constexpr const char* PATH = "//MEMCARD/PARTS/O12";
    EXPECT_EQ(memcard_check_path(record, PATH), RC_OK);

    const Pgdock* pgdock = load_pgdock_entries();
    ASSERT_TRUE(pgdock);
    u32 program;
    ASSERT_EQ(pgdock->open2(card.image.string().c_str(), Pgdock::READ), 0);
    ASSERT_EQ(pgdock->set_current_folder(pgdock_path("//MEMCARD/PARTS/").c_str()), 0);
    ASSERT_EQ(pgdock->open_program("O12", &program), 0);
    EXPECT_EQ(memcard_check_path(record, PATH), RC_REJECTED);
    EXPECT_EQ(memcard_check_path(record, "//MEMCARD/PARTS/O13"), RC_OK);
    EXPECT_EQ(memcard_check_path(record, "//CARD/PARTS/O12"), RC_OK);
    EXPECT_EQ(memcard_check_path(record, {}), RC_OK);
    record.options[LIBOPT_NO_MEMCARD] = 1;
    EXPECT_EQ(memcard_check_path(record, PATH), RC_OK);
    EXPECT_EQ(pgdock->close(), 0);
}

TEST(Pgdock, IsTakenWithAllItsFunctions)
{
    const struct {
        std::string missing;
        bool newer, complete;
    } cases[] = {
        {"", false, true},
        {"zbin_open_program_check", false, true},
        {"zbin_open2", false, false},
        {"zbin_verify", false, false},
        {"", true, true},
        {"zbin_open2", true, true}, // the older ones don't matter
        {"zbin_open_program_check_qav2", true, false},
        {"zbin_read_qav2", true, false},
    };
    for (const auto& c : cases) {
        std::set<std::string> found;
        const auto find = [&](const std::string& name) -> void* {
            if (name == c.missing || (name.ends_with("_qav2") && !c.newer)) return nullptr;
            return const_cast<char*>(found.insert(name).first->c_str());
        };
        Pgdock entries{};
        EXPECT_EQ(find_pgdock_entries(find, entries), c.complete) << c.missing << c.newer;
        if (!c.complete) continue;
        EXPECT_STREQ(reinterpret_cast<char*>(entries.read), c.newer ? "zbin_read_qav2" : "zbin_read");
        EXPECT_EQ(entries.open_program_check != nullptr, c.missing != "zbin_open_program_check");
    }
}
