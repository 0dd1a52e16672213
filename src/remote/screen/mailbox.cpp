#include "remote/screen/mailbox.h"

#include <atomic>
#include <cstring>
#include <utility>

#include "core/handle/path.h"
#include "core/link/channels.h"
#include "core/records.h"
#include "core/text/text.h"
#include "remote/screen/screen.h"

namespace kalep
{

namespace
{

static_assert(SCREEN_MAILBOX + sizeof(DataMailbox) == ScreenMemory::SIZE);

std::atomic<bool> turned_off;

} // namespace

void turn_mailboxes(bool on)
{
    turned_off = !on;
}

Mailbox::Mailbox(HandleRecord& record, MailboxUse& use)
    : record_(record), use_(use),
      shared_(use.place ? reinterpret_cast<DataMailbox*>(view_address(use.place, sizeof(DataMailbox)))
                        : nullptr)
{
}

i16 Mailbox::check()
{
    if (turned_off) return RC_NOT_AVAILABLE;
    const u16 sessions = LockedScreen()->sessions;
    if (sessions < use_.screen_sessions) return RC_REJECTED;
    use_.screen_sessions = sessions;
    return RC_OK;
}

// ---- Commands and answers ----------------------------------------------------------------------------

i16 Mailbox::refuse(u32 code)
{
    const i16 failed = acknowledge(code);
    return failed ? failed : COMMAND_REFUSED;
}

// The file's name, or the whole path of a drive Z.
void Mailbox::keep_path()
{
    std::string_view path = Text(shared_->path);
    path_length_ = path.copy(path_, sizeof path_); // from now on it stays as it is
    path = {path_, path_length_};
    if (path.starts_with("Z:")) return;
    const std::size_t name = path.find_last_of("\\/:") + 1;
    path_length_ -= name;
    std::memmove(path_, path_ + name, path_length_);
}

i16 Mailbox::poll(u8& command)
{
    if (i16 failed = check()) return failed;
    if (!watched(shared_->requested)) return NO_COMMAND;
    bool &file_open = use_.file_open, &list_open = use_.list_open;
    command = shared_->command;
    switch (command) {
    case 1:
    case 38:
    case 44:
        return refuse(ACCEPTED);
    case 2: // ends everything
    case 45:
        file_open = list_open = false;
        return refuse(ACCEPTED);
    case OPEN_TO_WRITE:
    case OPEN_TO_READ:
    case FILE_REQUEST:
        if (list_open) {
            list_open = false;
            return COMMAND_REFUSED; // for now: it still waits
        }
        if (command != FILE_REQUEST) {
            if (file_open) return refuse(ALREADY_OPEN);
            file_open = true;
            use_.position = 0;
        }
        keep_path();
        return RC_OK;
    case CLOSE_FILE:
    case WRITE_BLOCK:
    case READ_BLOCK:
        return file_open ? i16{RC_OK} : refuse(NOT_OPEN);
    case OPEN_LIST:
        if (list_open) return refuse(ALREADY_OPEN);
        list_open = true;
        keep_path();
        return RC_OK;
    case NEXT_IN_LIST:
        return list_open ? i16{RC_OK} : refuse(NOT_OPEN);
    default:
        return refuse(UNKNOWN_COMMAND);
    }
}

i16 Mailbox::acknowledge(u32 code)
{
    const u8 command = shared_->command;
    if (!watched(shared_->requested)) return RC_OK;
    shared_->answer = code;
    publish(shared_->acknowledged, u16{1});
    bool ended = false;
    const i16 in_vain = wait_for_answer(Patience(record_), [&] {
        ended = check() != RC_OK;
        return ended || !watched(shared_->requested);
    });
    publish(shared_->acknowledged, u16{0}); // the next command must not find an answer that nobody took
    if (in_vain) return in_vain;
    if (ended) return RC_REJECTED;
    use_.position = 0;
    const bool opens = command == OPEN_TO_WRITE || command == OPEN_TO_READ || command == OPEN_LIST;
    if (opens && code) use_.file_open = use_.list_open = false;
    return RC_OK;
}

// Until there is a command for the caller, or the controller has ended what was open.
i16 Mailbox::wait(const bool& open, u8& command)
{
    const bool was_open = open;
    i16 result;
    const i16 in_vain = wait_for_answer(Patience(record_), [&] {
        result = poll(command);
        return result != NO_COMMAND && (result != COMMAND_REFUSED || (was_open && !open));
    });
    return in_vain ? in_vain : result;
}

void Mailbox::put_value(u32 value)
{
    std::memcpy(shared_->value, &value, sizeof value);
}

void Mailbox::put_information(std::span<const std::byte, INFORMATION_BYTES> sent)
{
    constexpr RecordLayout SENT = "u32 2*u16 u32 t13"_record, KEPT = "u8 2*u16 u32 t13"_record;
    constexpr u32 PLACE = 21; // in the block
    static_assert(SENT.size == INFORMATION_BYTES);
    std::byte record[INFORMATION_BYTES];
    std::ranges::copy(sent, record);
    swap_record(SENT, record);
    convert_record(SENT, record, KEPT, shared_->block + PLACE);
    shared_->block[PLACE + KEPT.size - 1] = {}; // its text always ends
}

// ---- Files -------------------------------------------------------------------------------------------

// The controller tells the size, and may change it at any time.
std::span<std::byte> Mailbox::rest_of_block() const
{
    const u32 size = std::min<u32>(watched(shared_->block_size), sizeof shared_->block);
    return std::span(shared_->block).first(size).subspan(std::min<u32>(use_.position, size));
}

i16 Mailbox::advance(u32 bytes)
{
    use_.position += bytes;
    if (!rest_of_block().empty()) return RC_OK;
    shared_->moved = use_.position;
    return acknowledge(ACCEPTED);
}

i16 Mailbox::read(std::span<std::byte>& room)
{
    u8 command;
    if (!use_.file_open) return RC_NOT_AVAILABLE;
    if (i16 failed = wait(use_.file_open, command)) return failed;
    if (command == CLOSE_FILE) return FILE_ENDS;
    if (command != READ_BLOCK) return refuse(OUT_OF_PLACE);
    std::span<std::byte> block = rest_of_block();
    block = block.first(std::min(block.size(), room.size()));
    std::ranges::copy(block, room.begin());
    room = room.subspan(block.size());
    return advance(block.size());
}

i16 Mailbox::write(std::span<const std::byte>& data)
{
    u8 command;
    if (!use_.file_open) return RC_NOT_AVAILABLE;
    if (i16 failed = wait(use_.file_open, command)) return failed;
    if (command == CLOSE_FILE && path_block(record_).screen_may_close_files_early)
        return COMMAND_REFUSED; // close_file() answers it
    if (command == READ_BLOCK) return refuse(FILE_IS_WRITTEN);
    if (command != WRITE_BLOCK) return refuse(OUT_OF_PLACE);
    const std::span<std::byte> block = rest_of_block();
    const std::span piece = data.first(std::min(block.size(), data.size()));
    std::ranges::copy(piece, block.begin());
    data = data.subspan(piece.size());
    return advance(piece.size());
}

i16 Mailbox::close_file(u32 code)
{
    while (use_.file_open) {
        u8 command = 0;
        i16 failed = wait(use_.file_open, command);
        if (!use_.file_open) return RC_OK; // the controller has closed it
        if (failed == RC_OK) {
            u32 answer = OUT_OF_PLACE;
            if (command == CLOSE_FILE) answer = code;
            if (command == WRITE_BLOCK || command == READ_BLOCK) {
                answer = command == WRITE_BLOCK && use_.position == 0 ? EMPTY_BLOCK : code;
                code = ACCEPTED;
                shared_->moved = use_.position;
            }
            failed = acknowledge(answer);
        }
        if (failed || command == CLOSE_FILE) use_.file_open = false; // what comes late finds nothing open
        if (failed) return failed;
    }
    return RC_OK;
}

// ---- Lists of files ----------------------------------------------------------------------------------

i16 Mailbox::answer_list(std::span<const std::byte, INFORMATION_BYTES> information)
{
    u8 command;
    if (i16 failed = wait(use_.list_open, command)) return failed;
    if (command != OPEN_LIST && command != NEXT_IN_LIST) return refuse(OUT_OF_PLACE);
    put_information(information);
    return acknowledge(ACCEPTED);
}

i16 Mailbox::close_list(u32 code)
{
    u8 command;
    if (!use_.list_open) return RC_OK;
    const i16 failed = wait(use_.list_open, command);
    if (!std::exchange(use_.list_open, false)) return RC_OK; // the controller has closed it
    if (failed) return failed;
    const bool of_list = command == OPEN_LIST || command == NEXT_IN_LIST;
    return acknowledge(of_list ? code ? code : LIST_CLOSED : OUT_OF_PLACE);
}

} // namespace kalep
