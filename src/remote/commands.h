// The commands of remote clients, in a table for each family.
#pragma once

#include <span>

#include "core/types.h"

namespace kalep
{

class Call;

// Commands count from the first to the last number of their table. The compiler refuses others.
template <u16 first, u16 last>
struct CommandOf {
    // The range is part of the type, so Command and CommandToPmc are different types, and a
    // command of one can't get into a table of the other. Their numbers don't overlap: 1 to 961,
    // and 32769 to 32870.
    static constexpr u16 FIRST = first, LAST = last;
    struct Number {
        u16 value;
        // Runs only while compiling, where reaching the `throw` is an error: a Command with number
        // 962 doesn't build. It isn't explicit, so a table can give the plain number. Two commands
        // with the same number are not noticed here.
        consteval Number(u16 value) : value(value)
        {
            if (value < FIRST || value > LAST) throw "its table has no such number (commands.h)";
        }
    } number;
    // A plain pointer, so an entry can't carry values of its own. Whatever sets one command apart
    // from another must be in the function, for instance as a template argument.
    i16 (*run)(Call& call); // its result goes into the answer
};
using Command = CommandOf<1, 961>;
using CommandToPmc = CommandOf<0x8001, 0x8066>;

// These return views, so the table behind each must outlive the call, as a constexpr array at
// namespace scope does.
std::span<const Command> alarm_commands();
std::span<const Command> axis_commands();
std::span<const Command> board_commands();
std::span<const Command> check3d_commands();
std::span<const Command> compensation_commands();
std::span<const Command> data_server_commands();
std::span<const Command> device_commands();
std::span<const Command> field_bus_commands();
std::span<const Command> file_commands();
std::span<const Command> five_axis_commands();
std::span<const Command> folder_commands();
std::span<const Command> guidance_commands();
std::span<const Command> history_commands();
std::span<const Command> laser_commands();
std::span<const Command> machine_commands();
std::span<const Command> macro_commands();
std::span<const Command> maintenance_commands();
std::span<const Command> modal_commands();
std::span<const Command> operator_commands();
std::span<const Command> param_commands();
std::span<const Command> path_table_commands();
std::span<const Command> program_commands();
std::span<const Command> program_text_commands();
std::span<const Command> punch_tool_commands();
std::span<const Command> restart_commands();
std::span<const Command> robot_commands();
std::span<const Command> sampling_commands();
std::span<const Command> servo_bus_commands();
std::span<const Command> servo_commands();
std::span<const Command> simulation_commands();
std::span<const Command> status_commands();
std::span<const Command> tool_commands();
std::span<const Command> tool_life_commands();
std::span<const Command> tool_offset_commands();
std::span<const Command> tuning_commands();
std::span<const Command> wave_commands();
std::span<const Command> work_offset_commands();

// Not among COMMAND_FAMILIES, whose functions return tables of Command.
std::span<const CommandToPmc> pmc_commands();

// A new family needs its declaration above and a line here, or nobody who goes through this array
// finds its commands. It holds functions and not their tables, so it can be constexpr in a header
// that doesn't see the tables. Numbers needn't ascend within a table: in check3d_commands 872
// comes before 481, so a search by halves would miss commands.
inline constexpr std::span<const Command> (*COMMAND_FAMILIES[])() = {
    alarm_commands,        //
    axis_commands,         //
    board_commands,        //
    check3d_commands,      //
    compensation_commands, //
    data_server_commands,  //
    device_commands,       //
    field_bus_commands,    //
    file_commands,         //
    five_axis_commands,    //
    folder_commands,       //
    guidance_commands,     //
    history_commands,      //
    laser_commands,        //
    machine_commands,      //
    macro_commands,        //
    maintenance_commands,  //
    modal_commands,        //
    operator_commands,     //
    param_commands,        //
    path_table_commands,   //
    program_commands,      //
    program_text_commands, //
    punch_tool_commands,   //
    restart_commands,      //
    robot_commands,        //
    sampling_commands,     //
    servo_bus_commands,    //
    servo_commands,        //
    simulation_commands,   //
    status_commands,       //
    tool_commands,         //
    tool_life_commands,    //
    tool_offset_commands,  //
    tuning_commands,       //
    wave_commands,         //
    work_offset_commands,  //
};

} // namespace kalep
