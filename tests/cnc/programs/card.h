// A memory card as the stand-in for Pgdock.dll has it: a folder, and in it a file for each program.
#pragma once

#include <filesystem>
#include <fstream>
#include <map>
#include <string>

#include "platform/platform.h"

namespace kalep::test
{

class Card
{
public:
    Card()
    {
        std::filesystem::remove_all(image);
        std::filesystem::create_directories(image / "PARTS");
    }
    ~Card() { std::filesystem::remove_all(image); }
    Card(const Card&) = delete;

    const std::filesystem::path image =
        std::filesystem::temp_directory_path() / ("kalep-card-" + std::to_string(platform::process_id()));

    void add(const std::string& path, const std::string& text) const
    {
        std::ofstream(image / path, std::ios::binary) << text;
    }

    // The programs of a folder by their names.
    std::map<std::string, std::string> programs(const std::string& folder = "PARTS") const
    {
        std::map<std::string, std::string> programs;
        for (const auto& file : std::filesystem::directory_iterator(image / folder)) {
            if (file.is_directory()) continue;
            std::ifstream text(file.path(), std::ios::binary);
            programs[file.path().filename().string()].assign(std::istreambuf_iterator<char>(text), {});
        }
        return programs;
    }
};

} // namespace kalep::test
