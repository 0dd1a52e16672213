#include "core/text/controller_text.h"

#include <algorithm>
#include <array>
#include <string>

#include "platform/platform.h"

namespace kalep
{

namespace
{

enum Language : i32 { CYRILLIC = 8, TURKISH = 16, CHINESE = 32, CENTRAL_EUROPEAN = 64, NORDIC = 128 };

// The byte that names a code page in a text for cnc_text_to_wide. Such a text begins in 932.
enum Page : u8 { ANY_PAGE, CP932, CP54936, CP950, CP949, CP1250, CP1251, CP1252, CP1254 };
constexpr u16 CODE_PAGES[] = {0, 932, 54936, 950, 949, 1250, 1251, 1252, 1254};

// ---- Tables ------------------------------------------------------------------------------------------

// Consecutive codes of the controller that are consecutive codes on the PC too.
struct Range {
    u16 first, last, to;
};

using Letters = std::array<u8, 256>; // by controller byte; what has no counterpart is a blank

consteval Letters letters(std::initializer_list<Range> ranges)
{
    Letters table;
    table.fill(' ');
    for (const Range& range : ranges)
        for (int byte = range.first; byte <= range.last; ++byte)
            table[byte] = static_cast<u8>(range.to + byte - range.first);
    return table;
}

// Set 13, and 32 places higher set 14.
constexpr Letters WESTERN_LETTERS = letters({
    {160, 161, 192}, {162, 162, 195}, {163, 163, 194}, {164, 173, 198}, {174, 177, 210}, {178, 178, 140},
    {179, 182, 216}, {183, 183, 159}, {184, 191, 223}, {192, 192, 197}, {193, 193, 196}, {194, 194, 214},
    {195, 195, 220}, {196, 196, 209}, {197, 197, 191}, {198, 206, 231}, {207, 212, 241}, {213, 213, 156},
    {214, 218, 248}, {219, 219, 255}, {220, 220, 161},
});

// Set 14. 201 only where Western letters are not wanted.
constexpr Letters CYRILLIC_LETTERS = letters({
    {160, 160, 193},
    {161, 162, 195},
    {163, 169, 198},
    {170, 170, 207},
    {171, 172, 211},
    {173, 182, 214},
    {201, 201, 168},
});

// Set 5 without a PC code page, and with one.
constexpr Letters CYRILLIC_LETTERS_5 = letters({
    {208, 208, 193},
    {210, 210, 207},
    {211, 211, 212},
    {213, 213, 195},
    {215, 217, 199},
    {218, 218, 203},
    {220, 225, 214},
    {226, 228, 221},
});
constexpr Letters CYRILLIC_LETTERS_5_PC = letters({
    {200, 200, 129}, {201, 201, 170}, {202, 202, 138}, {203, 203, 140}, {204, 204, 142}, {205, 205, 141},
    {206, 206, 161}, {207, 207, 143}, {208, 208, 193}, {209, 209, 196}, {210, 210, 203}, {211, 211, 212},
    {212, 212, 225}, {213, 214, 227}, {215, 217, 231}, {218, 218, 235}, {219, 219, 244}, {220, 225, 246},
    {226, 228, 253}, {231, 231, 131}, {232, 232, 186}, {233, 233, 154}, {234, 234, 156}, {235, 235, 158},
    {236, 236, 157}, {237, 237, 167}, {238, 238, 162}, {239, 239, 159}, {240, 240, 226}, {241, 241, 230},
    {242, 242, 234}, {243, 244, 236}, {245, 245, 239}, {246, 247, 242},
});

// Set 5.
constexpr Letters TURKISH_LETTERS = letters({
    {107, 107, 208},
    {112, 112, 221},
    {131, 131, 138},
    {132, 132, 222},
    {159, 159, 240},
    {164, 164, 253},
    {183, 183, 154},
    {184, 184, 254},
    {190, 190, 181},
});
constexpr Letters CENTRAL_EUROPEAN_LETTERS = letters({
    {96, 96, 165},   {97, 97, 195},   {98, 98, 198},   {99, 99, 200},   {102, 102, 208}, {103, 103, 207},
    {104, 104, 202}, {105, 105, 204}, {118, 118, 163}, {119, 119, 188}, {120, 120, 197}, {122, 123, 209},
    {125, 125, 213}, {127, 127, 192}, {128, 128, 216}, {130, 130, 140}, {131, 131, 138}, {132, 132, 170},
    {134, 134, 141}, {135, 135, 222}, {137, 137, 217}, {138, 138, 219}, {143, 143, 221}, {144, 144, 143},
    {145, 145, 142}, {146, 146, 175}, {147, 147, 185}, {148, 148, 227}, {150, 150, 230}, {151, 151, 232},
    {155, 156, 239}, {157, 157, 234}, {158, 158, 236}, {169, 169, 190}, {170, 170, 229}, {171, 171, 179},
    {172, 173, 241}, {175, 175, 245}, {179, 179, 224}, {180, 180, 248}, {182, 182, 156}, {183, 183, 154},
    {184, 184, 186}, {186, 186, 157}, {187, 187, 254}, {188, 188, 249}, {189, 189, 251}, {190, 190, 181},
    {195, 195, 253}, {196, 196, 159}, {197, 197, 158}, {198, 198, 191}, {237, 237, 167},
});
constexpr Letters NORDIC_LETTERS = letters({
    {102, 102, 208},
    {131, 131, 138},
    {143, 143, 221},
    {145, 145, 142},
    {154, 154, 240},
    {177, 177, 222},
    {178, 178, 254},
    {183, 183, 154},
    {190, 190, 181},
    {195, 195, 253},
    {197, 197, 158},
    {237, 237, 167},
});

constexpr u16 TWO_BLANKS = 0x2020;

// Chinese texts are taken to have the codes of page 932, as those of other languages. The characters that it
// lacks have codes of the controller's own, and become blanks.
u16 convert_double_byte_code(u16 code)
{
    constexpr u16 FIRST = 0x8141;
    const char bytes[] = {static_cast<char>(code >> 8), static_cast<char>(code)};
    u16 character[2];
    if (code < FIRST || platform::to_utf16(932, {bytes, sizeof bytes}, character) != 1) return TWO_BLANKS;
    const u16 converted = platform::code_in_page_950(character[0]);
    return converted ? converted : TWO_BLANKS;
}

// ---- Characters --------------------------------------------------------------------------------------

struct Character {
    Page page;
    u16 code; // above 0xFF it has two bytes
};

bool within(u8 byte, int first, int last)
{
    return byte >= first && byte <= last;
}

// Whether the byte chooses the character set of its number.
bool is_shift_code(const HandleRecord& record, u8 byte)
{
    if (byte == 1 || byte == 2) return true;
    if (byte != 4 && byte != 5 && !within(byte, 13, 15)) return false;
    if (record.code_page != 0) return true;
    const i32 language = record.options[OPTION_LANGUAGE];
    return language == 1 || language == 8 || language == 16 || language == 64 || language == 128 ||
           language == 129;
}

bool is_lead_byte(const HandleRecord& record, u8 set, u8 byte)
{
    if (set == 15) return within(byte, 243, 248);
    if (record.code_page == 0) return false;
    if (set == 4) return byte >= 161;
    if (set != 1 && set != 2) return false;
    if (record.options[OPTION_LANGUAGE] == CHINESE) return within(byte, 129, 235);
    return byte >= 129 && !within(byte, 160, 223);
}

Character double_byte_character(const HandleRecord& record, u8 set, u8 lead, u8 second)
{
    const u16 code = static_cast<u16>(lead << 8 | second);
    if (set == 15) return {CP949, TWO_BLANKS}; // Korean, in an order of the controller's own
    if (set == 4) return {CP54936, code};
    if (record.options[OPTION_LANGUAGE] == CHINESE || lead == 235)
        return {CP950, convert_double_byte_code(code)};
    if (code == 0x818B && !(record.code_page >= 932 && record.code_page <= 950))
        return {CP1252, 176}; // degree
    return {CP932, code};
}

Character single_byte_character(const HandleRecord& record, u8 set, u8 byte)
{
    const i32 language = record.options[OPTION_LANGUAGE];
    const bool cyrillic_page = record.code_page == 1251;
    switch (set) {
    case 1:
        return {CP932, byte == 16 ? u8{'\n'} : byte};
    case 2:
    case 15:
        return {CP932, byte};
    case 4:
        return {CP54936, byte};
    case 5:
        if ((language == 0 || language == TURKISH) && within(byte, 96, 199))
            return {CP1254, TURKISH_LETTERS[byte]};
        if ((language == 0 || language == CYRILLIC) && within(byte, 200, 247))
            return {CP1251, CYRILLIC_LETTERS_5_PC[byte]};
        if (language == CENTRAL_EUROPEAN && within(byte, 96, 239))
            return {CP1250, CENTRAL_EUROPEAN_LETTERS[byte]};
        if (language == NORDIC && within(byte, 96, 239)) return {CP1252, NORDIC_LETTERS[byte]};
        break;
    case 13:
        if (cyrillic_page && byte == 169) return {CP1251, 168};
        if (within(byte, 160, 220)) return {CP1252, WESTERN_LETTERS[byte]};
        if (within(byte, 221, 223)) return {ANY_PAGE, ' '};
        break;
    case 14:
        if (within(byte, 160, 182) || (cyrillic_page && byte == 201)) return {CP1251, CYRILLIC_LETTERS[byte]};
        if (within(byte, 192, 252)) return {CP1252, WESTERN_LETTERS[byte - 32]};
        break;
    }
    return {ANY_PAGE, byte};
}

// Without a PC code page the language alone decides.
u8 character_by_language(i32 language, u8 set, u8 byte)
{
    const bool western = language == TURKISH || language == CENTRAL_EUROPEAN || language == NORDIC;
    if (set == 13 && within(byte, 160, 223)) {
        if (language == CYRILLIC) return byte == 169 ? 168 : ' ';
        if (western) return WESTERN_LETTERS[byte];
    }
    if (set == 14 && byte >= 160) {
        if (language == CYRILLIC) return CYRILLIC_LETTERS[byte];
        if (western) return WESTERN_LETTERS[byte - 32];
    }
    if (set == 5 && byte >= 96) {
        if (language == CYRILLIC) return CYRILLIC_LETTERS_5[byte];
        if (language == TURKISH) return TURKISH_LETTERS[byte];
        if (language == CENTRAL_EUROPEAN) return CENTRAL_EUROPEAN_LETTERS[byte];
        if (language == NORDIC) return NORDIC_LETTERS[byte];
    }
    return byte == 16 ? '\n' : byte;
}

// ---- Texts -------------------------------------------------------------------------------------------

struct Output {
    std::span<char> room;
    bool names_pages;
    Page page = CP932; // the last one named
    u32 count = 0;

    std::size_t left() const { return room.size() - count; }
    void put(u8 byte) { room[count++] = static_cast<char>(byte); }
};

// False when there is no room for the page and a character.
bool emit_code_switch(Page page, Output& output)
{
    if (page == output.page) return true;
    if (output.left() < 2) return false;
    output.put(page);
    output.page = page;
    return true;
}

bool write(Character character, Output& output)
{
    if (output.names_pages && character.page != ANY_PAGE && !emit_code_switch(character.page, output))
        return false;
    const bool two_bytes = character.code > 0xFF;
    if (output.left() < (two_bytes ? 2 : 1)) return false;
    if (two_bytes) output.put(character.code >> 8);
    output.put(character.code & 0xFF);
    return true;
}

// `set` is the character set in which the text begins, and then the one in which it ends. Returns the bytes
// converted: a zero byte ends the text, so does half a character at its end, and one that finds no room.
u32 convert(const HandleRecord& record, std::string_view source, Output& output, u8& set)
{
    const bool by_language = record.code_page == 0;
    if (by_language && !record.options[OPTION_CONVERT_TEXT]) {
        output.count = std::min(source.size(), output.room.size());
        std::char_traits<char>::move(output.room.data(), source.data(), output.count);
        return output.count;
    }
    u32 i = 0;
    for (; i < source.size() && output.left() > 0; ++i) {
        const u8 byte = source[i];
        if (byte == 0 && (!by_language || set == 1)) {
            output.room[output.count] = 0;
            break;
        }
        if (is_shift_code(record, byte)) {
            set = byte;
        } else if (is_lead_byte(record, set, byte)) {
            if (i + 1 == source.size()) break;
            if (source[i + 1] == 0) continue; // a shortened text: its last character lacks the second byte
            if (!write(double_byte_character(record, set, byte, source[i + 1]), output)) break;
            ++i;
        } else if (by_language) {
            output.put(character_by_language(record.options[OPTION_LANGUAGE], set, byte));
        } else if (!write(single_byte_character(record, set, byte), output)) {
            break;
        }
    }
    return i;
}

// Texts of a PC code page name their pages for cnc_text_to_wide.
bool names_pages(const HandleRecord& record)
{
    return record.options[LIBOPT_WIDE_TEXT] && record.code_page != 0;
}

} // namespace

u32 cnc_text_to_pc(const HandleRecord& record, std::span<const char> source, std::span<char> destination)
{
    u8 set = 1;
    const std::string_view text(source.begin(), source.end());
    Output output{destination, names_pages(record)};
    if (output.names_pages)
        convert(record, std::string(text), output, set); // may lie in the destination, and grows
    else
        convert(record, text, output, set);
    return output.count;
}

u32 text_field_to_pc(const HandleRecord& record, Text source, std::span<char> field)
{
    const u32 length = cnc_text_to_pc(record, source, field);
    std::ranges::fill(field.subspan(length), '\0');
    return length;
}

void upload_text_to_pc(const HandleRecord& record, UploadText& text, char byte)
{
    if (text.set == 0) text.set = text.page = 1;
    char character[] = {text.half, byte};
    const std::string_view source = text.half ? std::string_view(character, 2) : std::string_view(&byte, 1);

    Output output{text.bytes, names_pages(record), Page{text.page}};
    const u32 converted = convert(record, source, output, text.set);
    text.half = converted < source.size() ? byte : '\0'; // a zero byte itself is left out
    text.page = output.page;
    text.waiting = output.count;
}

u32 cnc_text_to_wide(std::span<const char> source, std::span<u16> wide)
{
    using namespace std::string_view_literals;
    constexpr std::string_view ENDS_OF_RUNS = "\0\1\2\3\4\5\6\7\10"sv;

    std::string_view text(source.begin(), source.end());
    std::ranges::fill(wide, 0);
    u32 count = 0;
    u8 page = CP932;
    while (count < wide.size()) {
        const std::string_view run = text.substr(0, text.find_first_of(ENDS_OF_RUNS));
        const u32 converted =
            run.empty() ? 0 : platform::to_utf16(CODE_PAGES[page], run, wide.subspan(count));
        count += converted;
        if (run.size() == text.size()) break;

        page = text[run.size()];
        if (page == 0) {
            if (count < wide.size()) wide[count++] = 0;
            break;
        }
        if (converted == 0 && !run.empty()) break;
        text.remove_prefix(run.size() + 1);
    }
    return count;
}

} // namespace kalep
