#include <gtest/gtest.h>

#include <cstdlib>
#include <deque>
#include <filesystem>

#include "platform/platform.h"
#include "support/system.h"

namespace kalep::test
{

using platform::Module;

namespace
{

constexpr const char* NAME = "test_module.dll";

// Not beside the tests, where it would be found.
std::filesystem::path folder()
{
    return std::filesystem::path(own_program()).parent_path() / "modules";
}

int& number_in(const Module& module, const char* name)
{
    return *static_cast<int*>(module.find(name));
}

// While it lives, PATH is another one.
class SearchPath
{
public:
    explicit SearchPath(const std::string& path) { set(path); }
    ~SearchPath() { set(before_); }

private:
    static void set(const std::string& path)
    {
        static std::deque<std::string> variables; // stay a part of the environment
        putenv(variables.emplace_back("PATH=" + path).data());
    }
    std::string before_ = std::getenv("PATH");
};

} // namespace

TEST(Module, IsFoundInItsPlacesOnly)
{
    const std::filesystem::path here = std::filesystem::current_path();
    std::filesystem::current_path(folder());
    EXPECT_FALSE(Module::load(NAME));
    EXPECT_FALSE((SearchPath("."), Module::load(NAME)));
    {
        const SearchPath path(folder().string());
        std::filesystem::current_path(here);
        const Module module = Module::load(NAME);
        ASSERT_TRUE(module);
        EXPECT_EQ(number_in(module, "runs"), 1);
        EXPECT_EQ(reinterpret_cast<int (*)(int)>(module.find("twice"))(21), 42);
        EXPECT_EQ(module.find("thrice"), nullptr);
    }
    std::filesystem::current_path(here);
}

TEST(Module, SharesItsDataWithoutRunning)
{
    const std::filesystem::path copy = folder() / "copy.dll"; // its data may stay in it
    std::filesystem::remove(copy);
    std::filesystem::copy_file(folder() / NAME, copy);
    {
        const Module module = Module::map(copy.string()), same = Module::map(copy.string());
        ASSERT_TRUE(module && same);
        EXPECT_EQ(number_in(module, "runs"), 0);
        EXPECT_EQ(number_in(module, "number"), 5);
        number_in(module, "number") = 7;
        EXPECT_EQ(number_in(same, "number"), 7);
        for (const char* const outside : {"no number", "elsewhere", "other"})
            EXPECT_EQ(module.find(outside), nullptr) << outside;
    }
    std::filesystem::remove(copy);
    EXPECT_FALSE(Module::map(copy.string()));
    EXPECT_EQ(Module().find("number"), nullptr);
}

} // namespace kalep::test
