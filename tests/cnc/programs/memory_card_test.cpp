#include "cnc/programs/memory_card.h"

#include <cstring>
#include <set>

#include <kalep/program_folders.h>

#include "cnc/programs/card.h"
#include "cnc/programs/transfer/card_image.h"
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
        EXPECT_STREQ(reinterpret_cast<char*>(entries.read.function),
                     c.newer ? "zbin_read_qav2" : "zbin_read");
        EXPECT_EQ(bool{entries.open_program_check}, c.missing != "zbin_open_program_check");
    }
}

[[gnu::stdcall]] i16 take_arguments(u32 a, u32 b, u32 c, u32 d, u32 e)
{
    return static_cast<i16>(a * 10000 + b * 1000 + c * 100 + d * 10 + e);
}
[[gnu::cdecl]] i16 leave_arguments(u32 a, u32 b, u32 c, u32 d, u32 e)
{
    return take_arguments(a, b, c, d, e);
}

TEST(Pgdock, MayTakeItsArgumentsOffTheStack)
{
    for (void* function :
         {reinterpret_cast<void*>(take_arguments), reinterpret_cast<void*>(leave_arguments)}) {
        Pgdock::Entry<u32, u32, u32, u32, u32> entry;
        std::memcpy(&entry, &function, sizeof entry);
        for (u32 e = 0; e < 10; ++e) EXPECT_EQ(entry(1, 2, 3, 4, e), 12340 + static_cast<i16>(e));
    }
}

TEST(CardImage, TakesTheFolderThatItIsTold)
{
    static const char* told;
    Pgdock pgdock{};
    pgdock.set_current_folder.function = [](const char*) KALEP_CALL -> i16 { return 0; };
    pgdock.get_current_folder.function = [](u32, char* path) KALEP_CALL -> i16 {
        std::strcpy(path, told);
        return static_cast<i16>(std::strlen(told));
    };
    CardImage image(pgdock);
    told = "//PARTS/";
    EXPECT_TRUE(image.enter("//MEMCARD/parts/"));
    EXPECT_EQ(image.folder(), "//MEMCARD/PARTS/");
    told = "";
    EXPECT_FALSE(image.enter("//MEMCARD/parts/"));
}

TEST(MemoryCard, IsMountedAsAProgramFolder)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer_unknown({});
    machine.record().node_work_area->config.has_program_queue = 1;
    machine.expect(cnc_mcdp_mount(h), "2104()");
    machine.expect(cnc_mcdp_unmount(h), "2103(queue 4)");
    machine.expect(cnc_mcdp_update_entry(h, 7), "226B(7)");
    u8 mounted = 5;
    EXPECT_EQ(cnc_mcdp_mountchk(h, &mounted), RC_OK);
    EXPECT_EQ(mounted, 0);
    machine.controller.set<u8>(127, 0, 3);
    EXPECT_EQ(cnc_mcdp_mountchk(h, &mounted), RC_OK);
    EXPECT_EQ(mounted, 3);

    const struct {
        i32 size, count;
        u16 fault;
    } cards[] = {{63, 2, 0}, {1000, 2048, 0}, {62, 2, 1}, {1001, 2, 1}, {63, 1, 2}, {63, 2049, 2}};
    for (const auto& [size, count, fault] : cards) {
        machine.record().detail_error = 0;
        EXPECT_EQ(cnc_mcdp_create(h, size, count), fault ? RC_DATA : RC_OK) << size << ' ' << count;
        EXPECT_EQ(machine.record().detail_error, fault);
    }
    EXPECT_EQ(machine.posted(), "3087(63, 2); 3087(1000, 2048)");
}

TEST(MemoryCard, GoesOnAtABlockOfAProgram)
{
    Machine machine;
    const u16 h = machine.handle();
    constexpr const char* PATH = "//MEMCARD/PARTS/O12";
    constexpr u32 VALUES[4] = {1, 2, 3, 4};
    machine.controller.answer(0x226D, {});
    EXPECT_EQ(cnc_mcdp_wractpt(h, PATH, 9, VALUES), RC_OK);
    ASSERT_FALSE(machine.controller.posted.empty());
    const simulator::Posted& request = machine.controller.posted.back();
    EXPECT_EQ(request.entry.arg1, 9u);
    EXPECT_EQ(request.entry.flags & 0xE0, 0x80);
    EXPECT_EQ(request.data<char>().size(), 260u);
    EXPECT_STREQ(request.data<char>().data(), PATH);
    EXPECT_EQ(request.data<u32>().back(), 4u);

    machine.posted();
    machine.expect(cnc_mcdp_wractpt(h, PATH, -1, VALUES), "", RC_NUMBER);
    for (const std::string& path : {std::string("//CARD/O12"), "//MEMCARD/" + std::string(235, 'A')}) {
        machine.record().detail_error = 0;
        machine.expect(cnc_mcdp_wractpt(h, path.c_str(), 9, VALUES), "", RC_DATA);
        EXPECT_EQ(machine.record().detail_error, 1);
    }
}
