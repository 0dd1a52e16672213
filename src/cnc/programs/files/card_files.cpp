#include "cnc/programs/files/card_files.h"

#include <string>

#include "core/function_ref.h"
#include "core/handle/frame.h"
#include "core/link/card_buffer.h"
#include "core/link/channels.h"
#include "core/tables/file_tables.h"

namespace kalep
{

namespace
{

constexpr u16 WINDOWS_OF_FILES = 0x8003;                             // lock code
constexpr u32 HANDSHAKE = 3000, LISTING = 60'000, REMOVAL = 600'000; // milliseconds
constexpr u32 LONGEST_NAME = 19;
constexpr u32 COMMENT_SIZE = 52;

// ---- The mailbox -------------------------------------------------------------------------------------

struct Card {
    HandleRecord& record;
    CardMailbox& mailbox;
    CncAddress name;
};

// The mailbox is not free, or the controller does something else than it was asked for.
i16 out_of_step(HandleRecord& record)
{
    return refuse(record, RC_REJECTED, 0xFFFF);
}

template <typename Answered>
i16 wait_for_card(HandleRecord& record, u32 milliseconds, Answered answered)
{
    const i16 in_vain = wait_for_answer(Patience::up_to(record, milliseconds), answered);
    if (in_vain == RC_TIMEOUT) return refuse(record, RC_REJECTED, 0xFFFE);
    return if_simulator_lives(record, in_vain);
}

i16 open_mailbox(const Card& card, bool open)
{
    constexpr u16 TURN = 1, OPEN = 2;
    CardMailbox& mailbox = card.mailbox;
    const auto answered = [&] { return ((watched(mailbox.open_answer) ^ mailbox.open_request) & TURN) == 0; };
    const auto is_open = [&] { return (mailbox.open_answer & OPEN) != 0; };
    if (!answered()) return out_of_step(card.record);
    if (open && is_open()) return RC_OK;
    const int request = (mailbox.open_request ^ TURN) & ~OPEN;
    publish(mailbox.open_request, static_cast<u16>(request | (open ? OPEN : 0)));
    if (i16 in_vain = wait_for_card(card.record, HANDSHAKE, answered)) return in_vain;
    return is_open() == open ? i16{RC_OK} : out_of_step(card.record);
}

constexpr u16 COMMAND_TURN = 0x8000;

bool has_answered(const CardMailbox& mailbox)
{
    return ((watched(mailbox.command_answer) ^ mailbox.command) & COMMAND_TURN) == 0;
}

i16 status_to_result(u16 status)
{
    switch (status) {
    case 0:
    case 8:
        return RC_OK;
    case 2:
    case 5:
        return RC_NOT_READY;
    case 3:
    case 7:
        return RC_PROTECTED;
    case 6:
    case 9:
    case 14:
    case 19:
        return RC_DATA;
    default:
        return RC_REJECTED;
    }
}

i16 take_status(const Card& card)
{
    CardMailbox& mailbox = card.mailbox;
    const u16 status = mailbox.status;
    if (status >= 1 && status <= 15 && status != 8) {
        const auto answered = [&] { return watched(mailbox.status_answer) == mailbox.status_taken; };
        if (answered()) publish(mailbox.status_taken, static_cast<u16>(mailbox.status_answer == 0));
        if (wait_for_card(card.record, HANDSHAKE, answered) == RC_SIMULATOR_GONE) return RC_SIMULATOR_GONE;
    }
    return refuse(card.record, status_to_result(status), status);
}

i16 send_command(const Card& card, u16 command, u32 milliseconds = HANDSHAKE)
{
    CardMailbox& mailbox = card.mailbox;
    if (!has_answered(mailbox)) return out_of_step(card.record);
    publish(mailbox.command, static_cast<u16>((~mailbox.command & COMMAND_TURN) | command));
    if (i16 in_vain = wait_for_card(card.record, milliseconds, [&] { return has_answered(mailbox); }))
        return in_vain;
    switch (mailbox.result) {
    case 0:
        return RC_OK;
    case 1:
        return out_of_step(card.record);
    case -1:
        return take_status(card);
    default:
        return RC_SYSTEM;
    }
}

// Names the file that the next command is for.
i16 name_file(const Card& card, Text name)
{
    if (name.empty() || name.size() > LONGEST_NAME) return RC_DATA;
    const std::string terminated(name);
    card.mailbox.value2 = 0;
    card.mailbox.name_size = terminated.size() + 1;
    return kwrite(card.name, terminated.c_str(), terminated.size() + 1) ? RC_OK : RC_NOT_AVAILABLE;
}

// ---- The data ----------------------------------------------------------------------------------------
// While a file is read, the word with their address holds how many bytes are wanted.

constexpr u32 WANTED = 256;

// Not before the controller has read the word. Whoever changed it may have been killed, or have given up.
void put_back_buffer(CardMailbox& mailbox)
{
    const CncAddress buffer = known_card_buffer();
    if (mailbox.buffer == WANTED && buffer != 0 && has_answered(mailbox)) publish(mailbox.buffer, buffer);
}

// Refused when nobody is left who knows it.
i16 find_buffer(const Card& card, CncAddress& buffer)
{
    buffer = card.mailbox.buffer;
    return buffer == WANTED ? out_of_step(card.record) : i16{RC_OK};
}

// The first bytes of the selected file.
i16 read_beginning(const Card& card, std::string& text)
{
    CardMailbox& mailbox = card.mailbox;
    CncAddress buffer;
    if (i16 lost = find_buffer(card, buffer)) return lost;
    publish(known_card_buffer(), buffer);
    publish(mailbox.buffer, WANTED);
    mailbox.last_byte = mailbox.value1 = 0;
    const i16 result = send_command(card, card_command::READ);
    put_back_buffer(mailbox);
    if (result != RC_OK) return result;
    text.resize(std::min(mailbox.last_byte + 1, WANTED));
    kread_direct(buffer, text.data(), text.size());
    return RC_OK;
}

// ---- Calls -------------------------------------------------------------------------------------------

// Numbers are from 1 on, in a word.
bool is_file_number(u32 number)
{
    return number >= 1 && number <= 0xFFFF;
}

// A listing leaves the mailbox open, so that it can go on.
enum class Afterwards { closed, open };

i16 with_card(HandleRecord& record, FunctionRef<i16(const Card& card)> work,
              Afterwards afterwards = Afterwards::closed)
{
    CncAddress address, name;
    if (read_mcd_mgmt_address(record, 0, address) != 0 || read_mcd_mgmt_address(record, 1, name) != 0)
        return RC_NOT_AVAILABLE;
    std::byte* const memory = view_address(address, sizeof(CardMailbox));
    if (!memory) return RC_NOT_AVAILABLE;
    const Card card{record, *reinterpret_cast<CardMailbox*>(memory), name};

    const Channel channel(record, WINDOWS_OF_FILES, record.lock_wait);
    if (i16 gone = if_simulator_lives(record, RC_OK)) return gone; // a successor is not to be asked
    if (channel.result() != RC_OK) return out_of_step(record);
    if (i16 failed = open_mailbox(card, true)) return failed;
    if (!has_answered(card.mailbox)) return out_of_step(record);
    put_back_buffer(card.mailbox);
    card.mailbox.mode = 10;
    const i16 result = work(card);
    const u16 detail = record.detail_error;
    if (afterwards == Afterwards::closed) open_mailbox(card, false);
    record.detail_error = detail;
    return result;
}

// ---- Comments ----------------------------------------------------------------------------------------

// A program begins with "%" in a line of its own. Its head, the next line, may have a comment in parentheses.
std::string find_comment(std::string_view text, CardComment form)
{
    enum { START, HEAD, IN_COMMENT, IN_LINES } place = START;
    std::string comment;
    for (const char letter : text) {
        const bool line_ends = letter == '\n';
        if (letter == '\0' || comment.size() == COMMENT_SIZE - 1) break;
        if (letter == '\r') continue;
        if (place == START) {
            if (line_ends) place = HEAD;
        } else if (place == HEAD) {
            if (letter == '(') place = IN_COMMENT;
            if (line_ends && form == CardComment::of_head) break;
            if (line_ends) place = IN_LINES;
        } else if (place == IN_COMMENT) {
            if (letter == ')' || line_ends) break;
            comment += letter;
        } else {
            if (letter == '%') break;
            if (!line_ends || !comment.ends_with(';')) comment += line_ends ? ';' : letter;
        }
    }
    return comment;
}

CardFileRecord file_record(const CardFileEntry& entry)
{
    CardFileRecord file{};
    if (!entry.present) return file;
    const u16 time = __builtin_bswap16(entry.time), date = __builtin_bswap16(entry.date);
    file.size = entry.size;
    file.minute = time >> 5 & 63;
    file.hour = time >> 11;
    file.day = date & 31;
    file.month = date >> 5 & 15;
    file.year = 1980 + (date >> 9);
    copy_text(entry.name, file.name);
    return file;
}

} // namespace

i16 cnc_rdmcdfinfo_impl(HandleRecord& record, u32 number, CardFileRecord* file)
{
    constexpr u32 FIRST = 0xFFFFFFFF;
    const auto list = [&](const Card& card) -> i16 {
        if (number != FIRST && !is_file_number(number)) return RC_NUMBER;
        CncAddress buffer;
        if (i16 lost = find_buffer(card, buffer)) return lost;
        const bool begins = number == FIRST || number == 1;
        card.mailbox.last_byte = card.mailbox.value1 = 0;
        if (!begins) card.mailbox.file_number = static_cast<u16>(number);
        const u16 command = begins ? card_command::LIST_FIRST : card_command::LIST_NUMBER;
        if (i16 failed = send_command(card, command, LISTING)) return failed;
        *file = file_record(kread_direct<CardFileEntry>(buffer));
        return RC_OK;
    };
    return with_card(record, list, Afterwards::open);
}

i16 cnc_canmcdfinfo_impl(HandleRecord& record)
{
    return with_card(record, [](const Card& card) { return send_command(card, card_command::END_LISTING); });
}

i16 cnc_chkmcdfile_impl(HandleRecord& record, Text name, u8* found)
{
    return with_card(record, [&](const Card& card) -> i16 {
        *found = 0;
        if (i16 wrong = name_file(card, name)) return wrong;
        const i16 selected = send_command(card, card_command::SELECT);
        const u16 detail = record.detail_error;
        *found = selected == RC_OK;
        const i16 left = send_command(card, card_command::LEAVE);
        const bool is_known = selected == RC_OK || selected == RC_DATA; // there is one, or none
        return is_known ? left : refuse(record, selected, detail);
    });
}

i16 cnc_delmcdfile_impl(HandleRecord& record, Text name)
{
    return with_card(record, [&](const Card& card) -> i16 {
        if (i16 wrong = name_file(card, name)) return wrong;
        return send_command(card, card_command::REMOVE, REMOVAL);
    });
}

i16 read_card_comment(HandleRecord& record, Text name, CardComment form, char* comment)
{
    return with_card(record, [&](const Card& card) -> i16 {
        if (i16 wrong = name_file(card, name)) return wrong;
        if (i16 failed = send_command(card, card_command::SELECT)) return failed;
        std::string text;
        const i16 result = read_beginning(card, text);
        const u16 detail = record.detail_error;
        if (result == RC_OK) copy_string(find_comment(text, form), {comment, COMMENT_SIZE});
        send_command(card, card_command::LEAVE);
        return refuse(record, result, detail);
    });
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdmcdfinfo(u16 handle, u32 number, CardFileRecord* file)
{
    return framed<cnc_rdmcdfinfo_impl, Gate::capability>(handle, number, file);
}

KALEP_EXPORT i16 KALEP_CALL cnc_canmcdfinfo(u16 handle)
{
    return framed<cnc_canmcdfinfo_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_chkmcdfile(u16 handle, const char* name, u8* found)
{
    return framed<cnc_chkmcdfile_impl, Gate::capability>(handle, name, found);
}

KALEP_EXPORT i16 KALEP_CALL cnc_delmcdfile(u16 handle, const char* name)
{
    return framed<cnc_delmcdfile_impl, Gate::capability>(handle, name);
}

KALEP_EXPORT i16 KALEP_CALL cnc_delmcdfilebynum(u16 handle, u32 number)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) {
        return with_card(record, [&](const Card& card) -> i16 {
            if (!is_file_number(number)) return refuse(record, RC_NUMBER, 6);
            card.mailbox.file_number = static_cast<u16>(number);
            card.mailbox.name_size = card.mailbox.value2 = 0;
            return send_command(card, card_command::REMOVE_NUMBER, REMOVAL);
        });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmcdprgcmnt(u16 handle, const char* name, char* comment)
{
    return framed<read_card_comment, Gate::capability>(handle, name, CardComment::of_head, comment);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmcdprgcmnt3(u16 handle, const char* name, char* comment)
{
    return framed<read_card_comment, Gate::capability>(handle, name, CardComment::or_lines, comment);
}
