// A C executor: a copy of the stand-in's module, as what is written there stays in its file.
#pragma once

#include <filesystem>

#include "support/machine.h"
#include "support/system.h"

namespace kalep::test
{

class Executor
{
public:
    explicit Executor(Machine& machine)
    {
        static int copies = 0;
        file_ =
            std::filesystem::temp_directory_path() / ("kalep-cexe-" + std::to_string(platform::process_id()) +
                                                      "-" + std::to_string(++copies) + ".dll");
        std::filesystem::remove(file_); // of an earlier run
        std::filesystem::copy_file(std::filesystem::path(own_program()).parent_path() / "cexe.dll", file_);
        module_ = platform::Module::map(file_.string());
        machine.controller.run_executor(file_.string());
    }
    ~Executor()
    {
        std::error_code in_use; // on Windows the library may still have it
        module_ = {};
        std::filesystem::remove(file_, in_use);
    }
    Executor(const Executor&) = delete;

    char* sram(u32 offset) const { return static_cast<char*>(module_.find("sram_var_top")) + 8 + offset; }

private:
    std::filesystem::path file_;
    platform::Module module_;
};

} // namespace kalep::test
