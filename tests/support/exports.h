// The functions that the public headers declare and that take a handle, to be called by their names. For
// POSIX.
#pragma once

#include <array>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <vector>

#include <dlfcn.h>

#include "simulator/laser.h"

namespace kalep::test
{

// Arguments lie on the stack, each in a place of 4 bytes; superfluous ones do no harm.
using Places = std::array<u32, 16>;
enum class Argument { pointer, number, unsigned_number };

struct Export {
    std::string name;
    i16 (*function)(u32 handle, Places);
    std::vector<Argument> places; // after the handle
    bool tells = false;           // writes what a pointer leads to
};

inline std::vector<Export> exports_with_a_handle()
{
    std::vector<Export> exports;
    for (const auto& header : std::filesystem::directory_iterator(PUBLIC_HEADERS)) {
        std::ifstream file(header.path());
        const std::string text(std::istreambuf_iterator<char>(file), {});
        for (std::size_t name = 0; (name = text.find("KALEP_CALL ", name)) != text.npos; ++name) {
            const std::size_t start = name + 11, arguments = text.find('(', start);
            std::string list = text.substr(arguments, text.find(';', arguments) - arguments);
            if (!list.starts_with("(uint16_t handle")) continue;
            Export& found = exports.emplace_back(text.substr(start, arguments - start));
            found.function =
                reinterpret_cast<decltype(found.function)>(dlsym(RTLD_DEFAULT, found.name.c_str()));
            std::istringstream declarations(list);
            std::getline(declarations, list, ',');
            while (std::getline(declarations, list, ',')) {
                const auto has = [&](const char* text) { return list.find(text) != list.npos; };
                const bool pointer = has("*") || has("[");
                found.tells |= pointer && !has("const");
                found.places.push_back(pointer       ? Argument::pointer
                                       : has("uint") ? Argument::unsigned_number
                                                     : Argument::number);
                if (!pointer && has("double")) found.places.push_back(Argument::number);
            }
        }
    }
    return exports;
}

// All that a controller can have, as many of them need it, and a laser.
inline void give_options(simulator::Controller& controller)
{
    std::vector<simulator::Parameter> options;
    for (u16 number = 9800; number < 10000; ++number) options.push_back({number, simulator::BYTE, {0xFF}});
    controller.set_parameters(options);
    simulator::add_laser_unit(controller);
    simulator::add_laser_tables(controller);
}

} // namespace kalep::test
