// The stand-in's memory card with data files, and the controller's side of the mailbox that leads to them:
//
//     controller.card().files = {{"A.NC", "%\nO1(PART)\n"}};
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "cnc/programs/files/card_files.h"

namespace kalep::simulator
{

class Controller;

class MemoryCard
{
public:
    explicit MemoryCard(Controller& controller) : controller_(controller) {}

    struct File {
        std::string name;
        std::string text;
        u16 date = 0x5A21, time = 0x4BC0; // 1 January 2025, 9:30
    };
    std::vector<File> files;
    std::optional<u16> fault; // with which status all commands fail,
    u16 failing = 0;          // or only this one
    bool silent = false;      // answers nothing
    std::vector<u16> posted;  // every command so far

    void publish(); // the mailbox, closed
    void serve();   // called by the controller's

    bool is_open() const;
    CardMailbox& mailbox() const;

private:
    u16 work_on(u16 command);

    Controller& controller_;
    u32 selected_ = 0; // place of a file
};

} // namespace kalep::simulator
