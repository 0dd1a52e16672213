#include <gtest/gtest.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>

#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/time.h>
#include <unistd.h>

#include "platform/platform.h"
#include "support/system.h"

namespace kalep::test
{

using platform::Process;

TEST(NamedObjects, AreOpenToEveryUser)
{
    const mode_t usual = umask(0777);
    const auto memory = platform::SharedMemory::create("open to all", 10);
    umask(usual);
    ASSERT_TRUE(memory);
    struct stat file;
    ASSERT_EQ(stat((std::getenv("KALEP_SHARED_DIR") + std::string("/kalep:open to all")).c_str(), &file), 0);
    EXPECT_EQ(file.st_mode & 0777, 0666u);
}

TEST(NamedObjects, StayInTheirDirectory)
{
    const std::filesystem::path directory = std::getenv("KALEP_SHARED_DIR") + std::string("/kalep:a");
    std::filesystem::create_directory(directory);
    const auto memory = platform::SharedMemory::create("a/b", 10);
    EXPECT_TRUE(platform::SharedMemory::open("a/b", platform::Access::read));
    EXPECT_TRUE(std::filesystem::is_empty(directory));
}

TEST(Process, LivesWhateverSignalsArrive)
{
    const Process process(platform::process_id());
    const auto previous = std::signal(SIGALRM, [](int) {});
    const itimerval often = {{0, 50}, {0, 50}};
    setitimer(ITIMER_REAL, &often, nullptr);
    int dead = 0;
    for (int i = 0; i < 200'000; ++i) dead += !process.lives();
    const itimerval never = {};
    setitimer(ITIMER_REAL, &never, nullptr);
    std::signal(SIGALRM, previous);
    EXPECT_EQ(dead, 0);
}

// Kernels before 5.3 have no descriptors of processes.
TEST(Process, IsWatchedOnOldKernelsToo)
{
    const auto watch_on_old_kernel = [] {
        sock_filter steps[] = {BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
                               BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_pidfd_open, 0, 1),
                               BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | ENOSYS),
                               BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW)};
        const sock_fprog program = {std::size(steps), steps};
        prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0);
        if (prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program) != 0) _exit(1);

        Child child("/bin/sleep", {"10"});
        const Process process(child.id());
        if (!process.lives()) _exit(2);
        child.kill();
        if (process.lives()) _exit(3);
        child.wait();
        _exit(process.lives() ? 4 : 0);
    };
    EXPECT_EXIT(watch_on_old_kernel(), testing::ExitedWithCode(0), "");
}

TEST(Process, TellsItsStartWhateverItsName)
{
    char name[16];
    prctl(PR_GET_NAME, name);
    const u64 start = platform::process_start();
    for (const char* other : {"a b", "1) S 2 (3", "\n) 4"}) {
        prctl(PR_SET_NAME, other);
        EXPECT_EQ(platform::process_start(), start) << other;
    }
    prctl(PR_SET_NAME, name);
}

TEST(Settings, AreReadFromTextAsPeopleWriteIt)
{
    struct Case {
        const char* text;
        std::optional<u32> value;
    };
    constexpr Case CASES[] = {
        {" 7 ", 7},
        {"0x1F # a comment", 31},
        {"4294967295", 4294967295},
        {"4294967296", {}},
        {"", {}},
        {"# 7", {}},
        {"7 8", {}},
        {"-1", {}},
        {"0x", {}},
        {"7x", {}},
    };
    for (const Case& c : CASES) {
        write_text_setting(platform::Settings::user, "WRITTEN", c.text);
        EXPECT_EQ(platform::read_setting(platform::Settings::user, "WRITTEN"), c.value) << c.text;
    }
    remove_setting(platform::Settings::user, "WRITTEN");
}

} // namespace kalep::test
