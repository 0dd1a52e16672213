// What only Windows has: access lists, windows in an order, and values of many types.
#include <windows.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <csetjmp>
#include <functional>
#include <thread>

#include "platform/platform.h"
#include "support/machine.h"
#include "support/part.h"
#include "support/system.h"

extern "C" BOOL WINAPI DllMain(HINSTANCE, DWORD reason, void* process_ends);

namespace kalep::test
{

TEST(Library, IsCleanedUpUnlessTheProcessEnds)
{
    Machine machine;
    u16 handle, path, paths;
    ASSERT_EQ(cnc_allclibhndl(&handle), RC_OK);
    DllMain(nullptr, DLL_PROCESS_DETACH, &machine);
    EXPECT_EQ(cnc_getpath(handle, &path, &paths), RC_OK);
    DllMain(nullptr, DLL_PROCESS_DETACH, nullptr);
    EXPECT_EQ(cnc_getpath(handle, &path, &paths), RC_BAD_HANDLE);
    EXPECT_EQ(OpenMutexA(SYNCHRONIZE, FALSE, "ZavorPmcLibWindowMutex_0_0"), nullptr);
    EXPECT_TRUE(DllMain(nullptr, DLL_PROCESS_ATTACH, nullptr));
}

TEST(NamedObjects, AreOpenToEveryUser)
{
    const auto memory = platform::SharedMemory::create("open memory", 10);
    const auto mutex = platform::NamedMutex::create("open mutex");
    const HANDLE objects[] = {OpenFileMappingA(READ_CONTROL, FALSE, "open memory"),
                              OpenMutexA(READ_CONTROL, FALSE, "open mutex")};
    for (const HANDLE object : objects) {
        struct {
            SECURITY_DESCRIPTOR descriptor;
            std::byte lists[1000];
        } security;
        DWORD size;
        ASSERT_TRUE(
            GetKernelObjectSecurity(object, DACL_SECURITY_INFORMATION, &security, sizeof security, &size));
        BOOL present, defaulted;
        ACL* list;
        ASSERT_TRUE(GetSecurityDescriptorDacl(&security, &present, &list, &defaulted));
        EXPECT_TRUE(present);
        EXPECT_EQ(list, nullptr);
        CloseHandle(object);
    }
}

// At the system's next tick it would be up to 16 ms.
TEST(Clock, SleepsAMillisecondWhenTold)
{
    using namespace std::chrono;
    auto shortest = steady_clock::duration::max(); // the others may have waited for a processor
    for (int i = 0; i < 20; ++i) {
        const auto began = steady_clock::now();
        platform::sleep(1);
        shortest = std::min(shortest, steady_clock::now() - began);
    }
    EXPECT_GE(shortest, microseconds(900));
    EXPECT_LT(shortest, milliseconds(8));
}

TEST(Process, IsFoundByTheTopmostWindow)
{
    constexpr std::string_view NAMES[] = {"KALEP_TESTS"};
    open_window();
    EXPECT_EQ(platform::find_process(NAMES), platform::process_id());
    {
        const Child child(own_program(), {"show", ""});
        EXPECT_TRUE(comes_true([&] { return platform::find_process(NAMES) == child.id(); }));
    }
    EXPECT_EQ(platform::find_process(NAMES), platform::process_id());
}

// A window whose thread does something else first.
class BusyWindow
{
public:
    explicit BusyWindow(std::function<void()> first)
        : thread_([this, first] {
              window_ = CreateWindowA("STATIC", "kalep", WS_OVERLAPPED, 0, 0, 1, 1, nullptr, nullptr, nullptr,
                                      nullptr);
              first();
              MSG message;
              while (GetMessageA(&message, nullptr, 0, 0) > 0) DispatchMessageA(&message);
          })
    {
        while (!window_) std::this_thread::yield();
    }
    ~BusyWindow()
    {
        PostThreadMessageA(GetWindowThreadProcessId(window_, nullptr), WM_QUIT, 0, 0);
        thread_.join();
    }

    void show(i32 command) const { platform::desktop->show(reinterpret_cast<u32>(window_.load()), command); }
    bool is_visible() const { return IsWindowVisible(window_); }

private:
    std::atomic<HWND> window_ = nullptr;
    std::thread thread_;
};

TEST(Desktop, ShowsWindowsThatHangOnceTheyAnswer)
{
    std::atomic<bool> hangs = true;
    const BusyWindow window([&] {
        for (int i = 0; i < 2000 && hangs; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    });
    window.show(SW_SHOW);
    EXPECT_FALSE(window.is_visible());
    hangs = false;
    EXPECT_TRUE(comes_true([&] { return window.is_visible(); }));
    window.show(SW_HIDE);
    EXPECT_FALSE(window.is_visible()) << "all others have done it when the call returns";
}

TEST(Desktop, AnswersWindowsThatWaitForTheCaller)
{
    const HWND own =
        CreateWindowA("STATIC", "kalep", WS_OVERLAPPED, 0, 0, 1, 1, nullptr, nullptr, nullptr, nullptr);
    const BusyWindow window([=] {
        DWORD_PTR answer;
        SendMessageTimeoutA(own, WM_NULL, 0, 0, SMTO_BLOCK, 20'000, &answer);
    });
    window.show(SW_SHOW);
    EXPECT_TRUE(window.is_visible());
    DestroyWindow(own);
}

// Lets nobody open it, like a program of another user.
const Part hidden("hide", [](const std::string&) {
    ACL nobody;
    SECURITY_DESCRIPTOR descriptor;
    InitializeAcl(&nobody, sizeof nobody, ACL_REVISION);
    InitializeSecurityDescriptor(&descriptor, SECURITY_DESCRIPTOR_REVISION);
    SetSecurityDescriptorDacl(&descriptor, TRUE, &nobody, FALSE);
    SetKernelObjectSecurity(GetCurrentProcess(), DACL_SECURITY_INFORMATION, &descriptor);
    platform::sleep(300'000);
    return 0;
});

TEST(Process, MayLiveWhenItCannotBeOpened)
{
    Child child(own_program(), {"hide", ""});
    constexpr u64 UNKNOWN = 0;
    EXPECT_TRUE(comes_true([&] { return platform::may_live(child.id(), UNKNOWN); }));
    child.kill();
    child.wait();
    EXPECT_TRUE(comes_true([&] { return !platform::may_live(child.id(), UNKNOWN); }));
}

TEST(Settings, OfAnotherTypeOrSizeDoNotCount)
{
    struct Case {
        DWORD type, size;
        std::optional<u32> value;
    };
    constexpr Case CASES[] = {
        {REG_DWORD, 4, 7},   {REG_DWORD, 2, {}}, {REG_DWORD, 8, {}},
        {REG_BINARY, 4, {}}, {REG_QWORD, 8, {}}, {REG_DWORD_BIG_ENDIAN, 4, {}},
    };
    constexpr u32 DATA[] = {7, 0};
    for (const auto& [type, size, value] : CASES) {
        RegSetKeyValueA(HKEY_CURRENT_USER, "Software\\ZAVOR\\KALEP\\LIBOPT", "VALUE", type, DATA, size);
        EXPECT_EQ(platform::read_setting(platform::Settings::user, "VALUE"), value) << type << ' ' << size;
    }
    remove_setting(platform::Settings::user, "VALUE");
}

// As after an access violation that the program catches.
TEST(Guard, TellsOfCallsThatTheProgramLeaves)
{
    std::jmp_buf outside;
    static bool told;
    told = false;
    if (!setjmp(outside)) platform::guarded([&] { std::longjmp(outside, 1); }, [] { told = true; });
    EXPECT_TRUE(told);
}

} // namespace kalep::test
