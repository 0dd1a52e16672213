#include <map>

#include <kalep/screens.h>

#include "support/mortal_machine.h"

using namespace kalep;
using test::Machine;

namespace
{

// A desktop whose windows write down what happens to them.
class StandInDesktop
{
public:
    StandInDesktop()
    {
        happened.clear();
        answer = 0;
        dock_runs = false;
        platform::desktop = &DESKTOP;
    }
    ~StandInDesktop() { platform::desktop = &platform::SYSTEM_DESKTOP; }

    // What the programs share with others.
    void publish(const std::string& name, const auto& content)
    {
        platform::SharedMemory memory = platform::SharedMemory::create(name, 4096);
        std::memcpy(memory.data(), &content, sizeof content);
        published_[name] = std::move(memory);
    }

    static inline std::vector<std::string> happened;
    static inline std::optional<u32> answer;
    static inline bool dock_runs;

private:
    static u32 find(const char* window_class)
    {
        return dock_runs && window_class == std::string("AfxZavorPgDockCtrlClass") ? 1 : 0;
    }
    static std::optional<u32> send(u32 window, u32 message, u32 first, u32 second, u32 milliseconds)
    {
        char text[80];
        std::snprintf(text, sizeof text, "%u gets %X(%u, %u) in %u", window, message, first, second,
                      milliseconds);
        happened.push_back(text);
        return answer;
    }
    static void show(u32 window, i32 command)
    {
        happened.push_back(std::to_string(window) + " shown " + std::to_string(command));
    }
    static constexpr platform::Desktop DESKTOP{find, send, show};

    std::map<std::string, platform::SharedMemory> published_;
};

using Happened = std::vector<std::string>;
constexpr const char* FRAME = "Zavor Visorel Display Function HWND - Node 0";
constexpr const char* DISPLAY = "Zavor Visorel Display Function - Node 0";
constexpr const char* DOCK = "ZAVOR Pgdock Control Service HWND - Node 0";

} // namespace

TEST(DisplayWindow, IsFoundShownAndClosed)
{
    Machine machine;
    machine.controller.answer(0x2142, {});
    const u16 h = machine.handle();
    StandInDesktop desktop;
    const u32 start = platform::ticks();
    machine.expect(cnc_vdfstatchg(h, DISPLAY_CLOSE, 0, 0, 0), "", RC_NOT_AVAILABLE);
    EXPECT_EQ(platform::ticks(), start) << "one look takes no time";

    desktop.publish(DISPLAY, u32{70});
    machine.expect(cnc_vdfstatchg(h, DISPLAY_SHOW, -5, 3, 0), "2142(-5)");
    machine.expect(cnc_vdfstatchg(h, DISPLAY_STATE, 0, 9, 0), "");
    machine.expect(cnc_vdfstatchg(h, DISPLAY_CLOSE, 0, 0, 0), "");
    machine.expect(cnc_vdfstatchg(h, 3, 0, 0, 0), "", RC_ATTRIBUTE);
    EXPECT_EQ(desktop.happened,
              (Happened{"70 shown 3", "70 gets 80C8(9, 0) in 5000", "70 gets 10(0, 0) in 5000"}));

    for (const std::optional<u32> refusal : {std::optional<u32>(1), std::optional<u32>()}) {
        desktop.answer = refusal;
        EXPECT_EQ(cnc_vdfstatchg(h, DISPLAY_CLOSE, 0, 0, 0), RC_NOT_AVAILABLE);
    }
}

TEST(DisplayWindow, IsWaitedFor)
{
    Machine machine;
    machine.controller.answer(0x2142, {});
    const u16 h = machine.handle();
    StandInDesktop desktop;
    u32 start = platform::ticks();
    EXPECT_EQ(cnc_vdfstatchg(h, DISPLAY_SHOW, 1, 1, 2), RC_NOT_AVAILABLE);
    EXPECT_NEAR(platform::ticks() - start, 2000, 32);

    // It needs a moment before it can be shown.
    start = platform::ticks();
    u32 selected = 0;
    machine.at_next_sleep([&] { desktop.publish(FRAME, u32{71}); });
    machine.controller.on(0x2142, [&](auto&) {
        selected = platform::ticks();
        return simulator::Answer{};
    });
    EXPECT_EQ(cnc_vdfstatchg(h, DISPLAY_SHOW, 1, 1, 0xFFFFFFFF), RC_OK);
    EXPECT_GE(selected - start, 32u + 500);
    EXPECT_EQ(desktop.happened, Happened{"71 shown 1"});
}

TEST(DisplayWindow, SearchEndsWithTheSimulator)
{
    test::MortalMachine machine;
    const u16 h = machine.handle();
    StandInDesktop desktop;
    machine.at_next_sleep([&] { machine.kill(); });
    EXPECT_EQ(cnc_vdfstatchg(h, DISPLAY_CLOSE, 0, 0, 100), RC_SIMULATOR_GONE);
}

TEST(DisplayWindow, MessagesGoToTheWindowThatTakesThem)
{
    Machine machine;
    const u16 h = machine.handle();
    const struct {
        const char* what;
        std::vector<std::pair<const char*, u32>> published;
        bool dock_runs;
        i16 mode;
        u32 value;
        i16 result;
        Happened happened;
    } cases[] = {
        {"nothing runs", {}, false, 0, 0, RC_NOT_AVAILABLE, {}},
        {"only the display", {{DISPLAY, 5}}, false, 1, 16383, RC_OK, {"5 gets 8065(8, 16383) in 5000"}},
        {"which takes no more", {{DISPLAY, 5}}, false, 2, 0, RC_ATTRIBUTE, {}},
        {"with a frame", {{DISPLAY, 5}, {FRAME, 6}}, false, 2, 1, RC_OK, {"6 gets 8066(8, 1) in 5000"}},
        {"a dock", {{DOCK, 7}, {FRAME, 6}}, true, 1, 1, RC_OK, {"7 gets 8065(8, 1) in 5000"}},
        {"mode 0 passes it by",
         {{DOCK, 7}, {FRAME, 6}, {DISPLAY, 5}},
         true,
         0,
         1,
         RC_OK,
         {"6 gets 8064(8, 1) in 5000"}},
        {"a dock that tells nothing",
         {{FRAME, 6}, {DISPLAY, 5}},
         true,
         1,
         1,
         RC_OK,
         {"5 gets 8065(8, 1) in 5000"}},
        {"a left-over of a dock", {{DOCK, 7}, {FRAME, 6}}, false, 1, 1, RC_OK, {"6 gets 8065(8, 1) in 5000"}},
        {"a high value", {{FRAME, 6}}, false, 0, 16384, RC_NUMBER, {}},
        {"a wrong mode comes first", {{FRAME, 6}}, false, 3, 16384, RC_ATTRIBUTE, {}},
        {"a negative mode", {{FRAME, 6}}, false, -1, 0, RC_ATTRIBUTE, {}},
    };
    for (const auto& expected : cases) {
        StandInDesktop desktop;
        desktop.dock_runs = expected.dock_runs;
        for (const auto& [name, window] : expected.published) desktop.publish(name, window);
        EXPECT_EQ(cnc_vdfmnghwnd(h, expected.mode, 8, expected.value), expected.result) << expected.what;
        EXPECT_EQ(desktop.happened, expected.happened) << expected.what;
    }
}

TEST(PrintFile, NameEndsWithinItsRoom)
{
    Machine machine;
    const u16 h = machine.handle();
    StandInDesktop desktop;
    std::string name(261, '#');
    EXPECT_EQ(cnc_getprntname(h, name.data()), RC_NOT_AVAILABLE);
    constexpr const char* PUBLISHED = "File Name for BPRNT/DPRNT - node 0";
    desktop.publish(PUBLISHED, "A.TXT");
    EXPECT_EQ(cnc_getprntname(h, name.data()), RC_OK);
    EXPECT_EQ(name.substr(0, 8), std::string("A.TXT\0##", 8)) << "only the name is written";

    char endless[4096];
    std::ranges::fill(endless, 'x');
    desktop.publish(PUBLISHED, endless);
    EXPECT_EQ(cnc_getprntname(h, name.data()), RC_OK);
    EXPECT_EQ(name.substr(258), std::string("x\0#", 3));
}
