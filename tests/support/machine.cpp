#include "support/machine.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <sstream>

#include "core/link/gateway.h"
#include "support/boards.h"

namespace kalep::test
{

namespace
{

using Words = std::vector<std::string>;

std::string hex(u32 value, int digits)
{
    char text[12];
    std::snprintf(text, sizeof text, "%0*X", digits, value);
    return text;
}

std::string join(const Words& words, const char* between)
{
    std::string text;
    for (const std::string& word : words) text += (text.empty() ? "" : between) + word;
    return text;
}

// ---- Data --------------------------------------------------------------------------------------------

template <typename T>
std::string number(const std::byte* field)
{
    T value;
    std::memcpy(&value, field, sizeof value);
    std::ostringstream text;
    text.precision(15);
    text << +value;
    return text.str();
}

std::string field_text(const FieldRun& run, const std::byte* field)
{
    const auto* text = reinterpret_cast<const char*>(field);
    if (run.kind == 't') return {text, strnlen(text, run.width)};
    if (run.kind == 'f') return number<f64>(field);
    const bool sign = run.kind == 'i';
    if (run.width == 1) return sign ? number<i8>(field) : number<u8>(field);
    if (run.width == 2) return sign ? number<i16>(field) : number<u16>(field);
    return sign ? number<i32>(field) : number<u32>(field);
}

// Takes whole records from the data.
void add_records(Words& words, std::span<const std::byte>& data, const RecordLayout& layout)
{
    while (layout.size && data.size() >= layout.size)
        for (const FieldRun& run : layout.runs)
            for (u32 i = 0; i < run.count; ++i, data = data.subspan(run.width))
                if (run.kind != 'x') words.push_back(field_text(run, data.data()));
}

constexpr auto is_zero = [](std::byte byte) { return byte == std::byte{}; };
constexpr auto is_letter = [](std::byte byte) { return std::isprint(std::to_integer<u8>(byte)) != 0; };

// Texts in fields that are filled with zeros.
bool add_fields(Words& words, std::span<const std::byte> data)
{
    Words fields;
    bool filled = false;
    for (auto at = data.begin(); at != data.end();) {
        const auto zeros = std::find_if_not(at, data.end(), is_letter);
        const auto end = std::find_if_not(zeros, data.end(), is_zero);
        if (zeros == at) return false;
        fields.push_back({reinterpret_cast<const char*>(&*at), static_cast<std::size_t>(zeros - at)});
        if (end - zeros > 4) fields.back() += '[' + std::to_string(end - at) + ']';
        filled |= end - zeros > 4;
        at = end;
    }
    if (filled) words.insert(words.end(), fields.begin(), fields.end());
    return filled;
}

void add_bytes(Words& words, std::span<const std::byte> data)
{
    if (add_fields(words, data)) return;
    const auto end = std::find_if_not(data.rbegin(), data.rend(), is_zero).base();
    const std::string text(reinterpret_cast<const char*>(data.data()), end - data.begin());
    if (!text.empty() && std::ranges::all_of(data.first(text.size()), is_letter)) {
        words.push_back(text);
        data = data.subspan(text.size());
    }
    for (const std::byte byte : data) words.push_back(hex(std::to_integer<u32>(byte), 2));
}

Words count_equal(const Words& words)
{
    Words counted;
    for (auto at = words.begin(); at != words.end();) {
        const auto end = std::find_if(at, words.end(), [&](const std::string& word) { return word != *at; });
        if (end - at > 4)
            counted.push_back(*at + '*' + std::to_string(end - at));
        else
            counted.insert(counted.end(), at, end);
        at = end;
    }
    return counted;
}

RecordLayout layout_of(u16 type, const RecordLayout& bytes)
{
    switch (type) {
    case DATA_WORDS:
    case DATA_PAIRS:
    case DATA_QUADS:
        return "i32"_record;
    case DATA_DOUBLES:
        return "f64"_record;
    case DATA_MONITORS:
        return "f64 4*i32"_record;
    default:
        return bytes;
    }
}

// ---- Requests ----------------------------------------------------------------------------------------

std::string line(const std::string& command, std::span<const u32> arguments, const Words& named,
                 std::span<const std::byte> data, const RecordLayout& layout)
{
    while (!arguments.empty() && arguments.back() == 0) arguments = arguments.first(arguments.size() - 1);
    Words in_parentheses;
    for (const u32 argument : arguments) in_parentheses.push_back(std::to_string(static_cast<i32>(argument)));
    in_parentheses.insert(in_parentheses.end(), named.begin(), named.end());

    Words words = {command + '(' + join(in_parentheses, ", ") + ')'};
    add_records(words, data, layout);
    add_bytes(words, data);
    return join(count_equal(words), " ");
}

std::string line(const simulator::Posted& posted, const RecordLayout& layout)
{
    const KernelQueueEntry& entry = posted.entry;
    const int flags = entry.flags & ~(writes_or_acts(entry.command) ? TRIES_CHANNEL | CLASS_FLAG : 0);
    const auto data = posted.data<std::byte>();

    Words named;
    if (entry.path_index != 0) named.push_back("path " + std::to_string(entry.path_index + 1));
    if (posted.kind != usual_queue(entry.command)) named.push_back("queue " + std::to_string(posted.kind));
    if (flags != 0) named.push_back("flags " + hex(flags, 2));
    if (!data.empty() && entry.data_type != DATA_WORDS && entry.data_type != DATA_BYTES)
        named.push_back("type " + std::to_string(entry.data_type));
    return line(hex(entry.command, 4), std::vector{entry.arg1, entry.arg2, entry.arg3}, named, data,
                layout_of(entry.data_type, layout));
}

std::string line(const simulator::Pmc::Posted& posted, const RecordLayout& layout)
{
    return line("PMC " + hex(posted.command.code, 2), posted.command.params, {}, posted.input, layout);
}

std::string line(const BoardMessage& message, const RecordLayout& layout)
{
    Words named;
    if (message.path != 1) named.push_back("path " + std::to_string(message.path));
    if (message.value != 0) named.push_back("value " + std::to_string(message.value));
    if (message.missing_outputs != 0) named.push_back("missing " + std::to_string(message.missing_outputs));
    return line("board " + hex(message.command, 4), message.arguments, named,
                std::span(message.data).first(message.length), layout);
}

} // namespace

std::string Machine::posted(const RecordLayout& data)
{
    Words lines;
    for (const simulator::Posted& posted : controller.posted) lines.push_back(line(posted, data));
    for (const simulator::Pmc::Posted& posted : controller.pmc().posted) lines.push_back(line(posted, data));
    if (Boards* const boards = Boards::current)
        for (const BoardMessage& posted : std::exchange(boards->posted, {}))
            lines.push_back(line(posted, data));
    controller.posted.clear();
    controller.pmc().posted.clear();
    return join(lines, "; ");
}

void Machine::expect(i16 result, std::string_view requests, const RecordLayout& data, i16 wanted, Row row)
{
    const testing::ScopedTrace trace(row.file_name(), row.line(), "");
    EXPECT_EQ(result, wanted);
    EXPECT_EQ(posted(data), requests);
}

} // namespace kalep::test
