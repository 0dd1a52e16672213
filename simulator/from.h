// The stand-in's flash ROM, and the controller's side of the window to it:
//
//     controller.from().files = {{"CEX1", std::string(0x20000, 'A')}};
//     controller.from().publish();
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "cnc/programs/files/from_window.h"

namespace kalep::simulator
{

class Controller;

class From
{
public:
    explicit From(Controller& controller) : controller_(controller) {}

    struct File {
        std::string name; // empty: the entry is free
        std::string data; // blocks of 128 KB
        bool is_protected = false;
    };
    std::vector<File> files;
    std::optional<u32> status; // that all commands answer
    bool silent = false;
    std::vector<u32> posted; // every command so far

    void publish(); // the directory, and the window, closed
    void serve();   // called by the controller's

    bool is_open() const;

private:
    FromWindow& window() const;
    u32 work_on(u32 command);

    Controller& controller_;
    bool exists_ = false; // once it was published
    std::string written_;
};

} // namespace kalep::simulator
