#include "cnc/screens/ladder_screen.h"

#include <cstring>
#include <string>

#include <kalep/pmc_signals.h>
#include <kalep/screens.h>

#include "cnc/screens/current_screen.h"
#include "core/handle/frame.h"
#include "core/link/ask.h"
#include "core/text/text.h"
#include "pmc/signals/addresses.h"

namespace kalep
{

namespace
{

constexpr std::string_view HEAD("PCLD\0\0\0\0", 8);

// What the detail error says of a command that can't be.
enum : u16 {
    GOOD = 0,
    BAD_MODE,
    NO_TARGET,
    BAD_PMC,
    BAD_PROGRAM,
    BAD_AREA,
    BAD_BYTE,
    BAD_TEXT,
    BAD_LN,
    BAD_CL_OR_BG,
};

// ---- What is looked for ------------------------------------------------------------------------------

u16 format_address(const PmcladTarget& target, std::string& text)
{
    const auto& [area, byte_number, bit] = target.search.address;
    if (area < PMC_G || area > PMC_Z) return BAD_AREA;
    if (byte_number < 0) return BAD_BYTE;
    text = pmc_legacy_code_to_letter(area) + std::to_string(byte_number);
    if (bit >= 0 && bit <= 7) text += '.' + std::to_string(bit);
    return GOOD;
}

u16 find_search_text(i32 mode, const PmcladTarget* target, std::string& text)
{
    constexpr u32 LONGEST = 128;
    if (mode == PMCLAD_MESSAGE) return GOOD;
    if (mode != PMCLAD_ADDRESS && mode != PMCLAD_TEXT) return BAD_MODE;
    if (!target) return NO_TARGET;
    if (mode == PMCLAD_ADDRESS) return format_address(*target, text);
    if (!target->search.text) return NO_TARGET;
    text.assign(target->search.text, strnlen(target->search.text, LONGEST));
    return GOOD;
}

// A character that doesn't occur in the text.
char find_delimiter(std::string_view text)
{
    if (text.find('/') == text.npos) return '/';
    for (char delimiter = '!'; delimiter <= '~'; ++delimiter)
        if (text.find(delimiter) == text.npos) return delimiter;
    return '\n';
}

// ---- The parts of a command --------------------------------------------------------------------------

u16 add_message(const PmcladMessage& message, std::string& command)
{
    constexpr u32 LONGEST = 255;
    if (message.ln < 1 || message.ln > 8) return BAD_LN;
    if (message.cl < 0 || message.cl > 15 || message.bg < 0 || message.bg > 15) return BAD_CL_OR_BG;
    char part[LONGEST + 1];
    std::snprintf(part, sizeof part, "MLN=%d;CL=%d;BG=%d\n%s", message.ln, message.cl, message.bg,
                  message.text ? message.text : "");
    command += part;
    return GOOD;
}

u16 add_target(const PmcladTarget& target, const std::string& text, std::string& command)
{
    constexpr const char* PROGRAMS[] = {"G", "L1", "L2", "L3", "C"}; // 0 to -4
    constexpr i32 LAST_PROGRAM = -4, SAFETY_PMC = 9;
    const auto is_ascii = [](char letter) { return letter >= ' '; }; // the others are negative
    if ((target.pmc < 1 || target.pmc > 5) && target.pmc != SAFETY_PMC) return BAD_PMC;
    if (target.program < LAST_PROGRAM) return BAD_PROGRAM;
    if (!std::ranges::all_of(text, is_ascii)) return BAD_TEXT;

    const char pmc = target.pmc == SAFETY_PMC ? 'S' : static_cast<char>('0' + target.pmc);
    const std::string program =
        target.program > 0 ? std::to_string(target.program) : PROGRAMS[-target.program];
    const bool in_last = target.program == LAST_PROGRAM;
    const char delimiter = find_delimiter(text);
    char part[200];
    std::snprintf(part, sizeof part, "\fU%c\fP%s\f%c%c%s%c%s", pmc, program.c_str(), in_last ? 'C' : 'S',
                  delimiter, text.c_str(), delimiter, in_last ? "" : "GWT");
    command += part;
    return GOOD;
}

u16 build_pmclad_command(i32 mode, const PmcladTarget* target, const PmcladMessage* message,
                         std::string& command)
{
    std::string text;
    if (u16 wrong = find_search_text(mode, target, text)) return wrong;
    command = HEAD;
    if (message)
        if (u16 wrong = add_message(*message, command)) return wrong;
    return mode == PMCLAD_MESSAGE ? u16{GOOD} : add_target(*target, text, command);
}

} // namespace

i16 send_pmclad_command(HandleRecord& record, std::span<const char> command)
{
    if (command.size() < HEAD.size()) return RC_LENGTH;
    const auto end = std::find(command.begin() + HEAD.size(), command.end(), '\0');
    std::string sent(command.begin(), end);
    return ask(record, {.command = 0x226C,
                        .data = std::span<const char>(sent.c_str(), sent.size() + 1),
                        .type = DATA_BYTES_4});
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_pmclad_screen(u16 handle, i32 mode, const PmcladTarget* target,
                                              const PmcladMessage* message)
{
    constexpr i16 LADDER_SCREEN = 3075;
    return framed(handle, {}, [=](HandleRecord& record) -> i16 {
        std::string command;
        if (u16 wrong = build_pmclad_command(mode, target, message, command))
            return refuse(record, RC_DATA, wrong, 0);
        if (i16 failed = send_pmclad_command(record, command)) return failed;
        return set_current_screen(record, LADDER_SCREEN);
    });
}
