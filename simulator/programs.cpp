// The programs that the controller keeps, and how they come and go.
#include <charconv>
#include <string>

#include "core/tables/path_tables.h"
#include "core/text/program_names.h"
#include "simulator/controller.h"
#include "simulator/stream.h"

namespace kalep::simulator
{

namespace
{

constexpr u16 NO_SUCH_PROGRAM = 5; // as a status
constexpr u16 WRONG_DATA = 9;
constexpr u16 NO_SUCH_NAME = 22, NAME_IS_TAKEN = 26;

using Programs = Controller::Programs;

// The "%" that ends a text; others stand in comments, which end with their line.
std::size_t find_end(std::string_view text)
{
    std::size_t end = 0;
    for (u32 comments = 0; end < text.size() && (text[end] != '%' || comments > 0); ++end) {
        if (text[end] == '(') ++comments;
        if (text[end] == ')' && comments > 0) --comments;
        if (text[end] == '\n') comments = 0;
    }
    return end;
}

// "%" begins and ends a text, "O" with a number begins each of its programs.
Programs programs_of(std::string_view text)
{
    if (text.starts_with('%')) text.remove_prefix(1);
    text = text.substr(0, find_end(text));

    Programs programs;
    std::string* program = nullptr;
    while (!text.empty()) {
        const std::string_view line = text.substr(0, text.find('\n'));
        u32 number;
        if (line.starts_with('O') && std::from_chars(line.begin() + 1, line.end(), number).ec == std::errc())
            program = &programs[number];
        if (program) program->append(line) += '\n'; // also behind the last one, which may have none
        text.remove_prefix(std::min(line.size() + 1, text.size()));
    }
    return programs;
}

std::string text_of(Programs::const_iterator first, Programs::const_iterator last)
{
    std::string text = "%\n";
    for (; first != last; ++first) text += first->second;
    return text + "%";
}

// ---- The directory -----------------------------------------------------------------------------------

enum : u16 { NUMBER, COMMENT, SIZE, DATE, TIME }; // tags of its items

void add_item(std::string& items, u16 tag, std::string_view value)
{
    const u16 head[2] = {static_cast<u16>(sizeof head + value.size()), tag};
    items.append(reinterpret_cast<const char*>(head), sizeof head);
    items += value;
}

void add_number(std::string& items, u16 tag, u32 number)
{
    add_item(items, tag, {reinterpret_cast<const char*>(&number), sizeof number});
}

// A program as the directory tells it to those who ask in this way.
void add_program(std::string& items, u32 number, std::string_view text, u32 type)
{
    using namespace std::string_view_literals;
    add_number(items, NUMBER, number);
    if (type % 10 == 0) return;
    const std::string_view line = text.substr(0, text.find('\n'));
    if (const std::size_t comment = line.find('('); comment != line.npos)
        add_item(items, COMMENT, line.substr(comment + 1, line.find(')') - comment - 1).substr(0, 48));
    if (type == 4) return add_item(items, TIME, "1:02:03"); // it took so long
    if (type % 10 >= 2) add_number(items, SIZE, text.size());
    if (type % 10 == 3) add_item(items, DATE, "\xE8\x07\1\2\3\4\5"sv);
}

// ---- Lines -------------------------------------------------------------------------------------------
// They count from 0. The last one is "%" alone.

std::size_t start_of(std::string_view text, u32 line)
{
    std::size_t start = 0;
    while (line-- > 0 && start < text.size()) start = std::min(text.find('\n', start), text.size() - 1) + 1;
    return start;
}

std::string lines_of(std::string_view text, u32 first, u32 count)
{
    const std::size_t start = start_of(text, first);
    text.remove_prefix(start);
    return std::string(text.substr(0, start_of(text, count)));
}

// ---- Streams -----------------------------------------------------------------------------------------

// Collects what comes until its sender marks the end.
template <typename Take>
Handler receiver(Take take)
{
    return [take, name = std::string(),
            received = std::string()](KernelQueueEntry& entry) mutable -> std::optional<Answer> {
        const StreamState state = stream_state(entry);
        if (state == StreamState::not_yet) {
            name = text_sent(entry); // the stream may use its place
            received.clear();
            open_stream(entry);
        }
        std::byte piece[512];
        while (const u32 bytes = stream_ring_read(entry, piece))
            received.append(reinterpret_cast<const char*>(piece), bytes);
        if (state != StreamState::ended) return {};
        return take(entry.path_index, name, received);
    };
}

// Sends a text, or refuses when there is none.
template <typename Find>
Handler sender(Find find, const Answer& refusal = {.status = NO_SUCH_PROGRAM})
{
    return [find, refusal, rest = std::string()](KernelQueueEntry& entry) mutable -> std::optional<Answer> {
        if (stream_state(entry) == StreamState::not_yet) {
            rest = find(entry);
            if (rest.empty()) return refusal;
            open_stream(entry);
        }
        rest.erase(0, stream_ring_write(entry, std::as_bytes(std::span(rest))));
        if (!rest.empty()) return {};
        stream_mark_end(entry);
        return Answer{};
    };
}

// What has a name on the memory card is moved by others. The controller only looks on until they end.
Handler or_card(Handler handler)
{
    return [handler](KernelQueueEntry& entry) -> std::optional<Answer> {
        if (!text_sent(entry).starts_with("//MEMCARD/")) return handler(entry);
        if (stream_state(entry) == StreamState::not_yet) open_stream(entry);
        if (stream_state(entry) != StreamState::ended) return {};
        return Answer{};
    };
}

} // namespace

Handler stream_of(const std::string& data)
{
    return sender([data](const KernelQueueEntry&) { return data; });
}

void Controller::furnish_programs()
{
    const auto own = [this](const KernelQueueEntry& entry) -> Programs& {
        return folders[current_folders_[entry.path_index]];
    };

    const auto receive = receiver([this](u32 path, std::string_view name, std::string_view text) -> Answer {
        Programs* const folder = folder_of(path, name);
        const Programs received = programs_of(text);
        if (!folder || received.empty()) return {.status = WRONG_DATA};
        for (const auto& [number, program] : received) (*folder)[number] = program;
        return {};
    });
    for (const u16 command : {0x2011, 0x3004}) on(command, receive);
    for (const u16 command : {0x20EE, 0x3033}) on(command, or_card(receive));

    const auto compare = receiver([this](u32 path, std::string_view name, std::string_view text) -> Answer {
        Programs* const folder = folder_of(path, name);
        for (const auto& [number, program] : programs_of(text))
            if (!folder || !folder->contains(number) || folder->at(number) != program)
                return refused(RC_DATA);
        return {};
    });
    for (const u16 command : {0x2013, 0x3006}) on(command, compare);
    for (const u16 command : {0x20F6, 0x3036}) on(command, or_card(compare));

    const auto send_all =
        sender([=](const KernelQueueEntry& entry) { return text_of(own(entry).begin(), own(entry).end()); });
    for (const u16 command : {0x200F, 0x3002}) on(command, send_all);

    const auto send_range = sender([=](const KernelQueueEntry& entry) -> std::string {
        const auto first = own(entry).lower_bound(entry.arg1), last = own(entry).upper_bound(entry.arg2);
        return first == last ? "" : text_of(first, last);
    });
    for (const u16 command : {0x205D, 0x300F}) on(command, send_range);

    const auto send_named = sender([=, this](const KernelQueueEntry& entry) {
        const std::string* const program = find_program(entry.path_index, text_sent(entry));
        return program ? "%\n" + *program + "%" : "";
    });
    for (const u16 command : {0x20ED, 0x3032}) on(command, or_card(send_named));

    const auto list = [=](const KernelQueueEntry& entry) {
        const Programs& programs = own(entry);
        std::string items;
        u32 left = entry.arg2;
        for (auto at = programs.lower_bound(entry.arg1); at != programs.end() && left > 0; ++at, --left)
            add_program(items, at->first, at->second, entry.arg3);
        return items;
    };
    on(0x2071, sender(list, refused(RC_NUMBER)));

    const auto select = [this](u32 path, const std::string& name) {
        if (runs(path)) return refused(RC_REJECTED);
        if (!name.starts_with("//") || !find_program(path, name)) return refused(RC_DATA);
        select_program(path, name);
        return Answer{};
    };
    on(0x200B, [=, this](const KernelQueueEntry& entry) {
        return select(entry.path_index,
                      current_folders_[entry.path_index] + 'O' + std::to_string(entry.arg1));
    });
    on(0x2081, [=](const KernelQueueEntry& entry) {
        return select(entry.path_index, std::string(text_sent(entry)));
    });
    on(0x200C, [=](const KernelQueueEntry& entry) -> Answer {
        return own(entry).erase(entry.arg1) ? Answer{} : refused(RC_DATA);
    });
    on(0x200D, [=, this](const KernelQueueEntry& entry) -> Answer {
        const std::string_view name = text_sent(entry);
        const auto folder = folders.find(name.empty() ? current_folders_[entry.path_index] : name);
        if (folder == folders.end()) return refused(RC_DATA);
        folder->second.clear();
        return {};
    });

    // By names, which must end in numbers.
    on(0x207A, [this](const KernelQueueEntry& entry) -> Answer {
        const std::string_view name = text_sent(entry);
        const u32 number = parse_o_number(name);
        Programs* const folder = folder_of(entry.path_index, name);
        if (!folder || number == 0) return {.status = NO_SUCH_NAME};
        const bool is_new = folder->try_emplace(number, "O" + std::to_string(number) + "\n").second;
        return {.status = is_new ? u16{0} : NAME_IS_TAKEN};
    });
    on(0x207B, [this](const KernelQueueEntry& entry) -> Answer {
        const std::string_view name = text_sent(entry);
        Programs* const folder = folder_of(entry.path_index, name);
        const bool was_there = folder && folder->erase(parse_o_number(name));
        return {.status = was_there ? u16{0} : NO_SUCH_NAME};
    });
    constexpr u16 RENAME = 0x2080; // in its folder
    const auto name_anew = [=, this](u16 command, u32 old_name, bool keep) {
        on(command, [=, this](const KernelQueueEntry& entry) -> Answer {
            const std::string_view from = text_sent(entry, old_name), to = text_sent(entry);
            const std::string* const text = find_program(entry.path_index, from);
            Programs* const folder = folder_of(entry.path_index, command == RENAME ? from : to);
            const u32 number = parse_o_number(to);
            if (!text || !folder || number == 0) return {.status = NO_SUCH_NAME};
            if (folder->contains(number)) return {.status = NAME_IS_TAKEN};
            const std::size_t head = text->find_first_not_of("0123456789", 1);
            (*folder)[number] = "O" + std::to_string(number) + text->substr(head);
            if (!keep) folder_of(entry.path_index, from)->erase(parse_o_number(from));
            return {};
        });
    };
    name_anew(RENAME, 32, false);
    name_anew(0x2094, 256, true);
    name_anew(0x2095, 256, false);

    // Their lines. What is written stands in front of the line that is named.
    const auto send_lines = sender([=, this](const KernelQueueEntry& entry) -> std::string {
        const std::string* const program = find_program(entry.path_index, text_sent(entry));
        return program ? lines_of(*program + "%", entry.arg1, entry.arg2) : "";
    });
    for (const u16 command : {0x208F, 0x2238}) on(command, send_lines);
    const auto edit = [=, this](auto change) {
        return [=, this](const KernelQueueEntry& entry) -> Answer {
            std::string* const program = find_program(entry.path_index, text_sent(entry));
            if (!program) return {.status = NO_SUCH_PROGRAM};
            if (entry.arg1 == 0) return {.status = WRONG_DATA}; // the program's number stays
            change(*program, entry);
            return {};
        };
    };
    const auto write_lines = edit([](std::string& text, const KernelQueueEntry& entry) {
        std::string lines(text_sent(entry, 244));
        if (!lines.empty() && !lines.ends_with('\n')) lines += '\n';
        text.insert(start_of(text, entry.arg1), lines);
    });
    for (const u16 command : {0x208C, 0x2237}) on(command, write_lines);
    const auto delete_lines = edit([](std::string& text, const KernelQueueEntry& entry) {
        text.erase(start_of(text, entry.arg1), lines_of(text, entry.arg1, entry.arg2).size());
    });
    for (const u16 command : {0x2091, 0x2239}) on(command, delete_lines);

    // The next line with a word, or the last one before.
    const auto found = std::make_shared<u32>();
    on(0x20AE, [=, this](const KernelQueueEntry& entry) -> Answer {
        constexpr u32 FORWARD[] = {0, 1, 2, 11}, BACKWARD[] = {3, 4, 5, 12}; // modes of searching
        const std::string* const program = find_program(entry.path_index, text_sent(entry));
        if (!program) return {.status = NO_SUCH_PROGRAM};
        const std::string& text = *program;
        const std::string_view word = text_sent(entry, 256);
        std::size_t place = text.npos;
        if (std::ranges::count(FORWARD, entry.arg2)) place = text.find(word, start_of(text, entry.arg1));
        if (std::ranges::count(BACKWARD, entry.arg2))
            place = text.substr(0, start_of(text, entry.arg1 + 1)).rfind(word);
        if (place == text.npos) return {.status = WRONG_DATA};
        *found = std::count(text.begin(), text.begin() + place, '\n');
        return {};
    });
    on(0x20AF, [=](const KernelQueueEntry&) { return answer_of<u32>({*found}); });
}

} // namespace kalep::simulator
