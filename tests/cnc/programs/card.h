// A memory card as the stand-in for Pgdock.dll has it: a folder, and in it a file for each program.
#pragma once

#include <filesystem>
#include <fstream>
#include <map>
#include <string>

#include "platform/platform.h"
#include "support/machine.h"
#include "support/system.h"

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

inline const std::string CARD_FOLDER = "//MEMCARD/PARTS/";

// A machine with a card in it.
template <typename Base = Machine>
struct CardMachine : Base {
    CardMachine()
    {
        write_text_setting(platform::Settings::pgdock, "ZbinLocation", card.image.string());
        allow_to_replace(false);
        this->controller.template set<u8>(127, 0, 1); // mounted
        for (const u16 command : {0x207B, 0x211B, 0x211C, 0x212B, 0x226B})
            this->controller.answer(command, {});
        this->controller.answer(
            0x2076, simulator::answer_of(std::vector<char>(CARD_FOLDER.begin(), CARD_FOLDER.end())));
        card.add("PARTS/O1", FIRST);
        card.add("PARTS/O12", SECOND);
        card.add("O7", "O00000007\nM30\n");
        std::filesystem::create_directory(card.image / "PARTS/OLD");
        std::filesystem::create_directory(card.image / "OLD");
    }
    ~CardMachine() { remove_setting(platform::Settings::pgdock, "ZbinLocation"); }

    void allow_to_replace(bool allowed)
    {
        const double bits = allowed ? 0x04 : 0;
        this->controller.set_parameters(
            {{301, simulator::BIT, {0x04}}, {3201, simulator::BIT, {bits}}, {9968, simulator::BIT, {0x08}}});
    }

    const std::string FIRST = "O00000001(ONE)\nG0\nX12\n\nM30\n", SECOND = "O00000012\nM99\n";
    const Card card;
};

} // namespace kalep::test
