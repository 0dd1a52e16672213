// The mailbox in the controller's screen, through which its screen program moves files to and from a remote
// client. The program posts one command after the other; each is answered with a code.
#pragma once

#include <string_view>

#include "remote/session.h"

namespace kalep
{

enum MailboxCommand : u8 {
    OPEN_TO_WRITE = 3, // a file of the client, which reads the blocks
    OPEN_TO_READ = 4,  // one that the client has: it fills the blocks
    CLOSE_FILE = 5,
    WRITE_BLOCK = 6, // the client does
    READ_BLOCK = 7,
    FILE_REQUEST = 8, // is answered with a code alone
    OPEN_LIST = 36,
    NEXT_IN_LIST = 37,
};

// As it lies in shared memory.
struct DataMailbox {
    static constexpr u32 BLOCK = 32768;

    u16 requested;    // a command waits
    u16 acknowledged; // its answer is there
    u8 unused[17];
    u8 command;
    u8 unused2[2];
    u32 answer;
    u8 unused3[10];
    u16 block_size;
    u16 moved; // bytes of the block
    u8 unused4[12];
    std::byte value[4];
    u8 unused5[6];
    char path[192];
    std::byte block[BLOCK];
};
static_assert(offsetof(DataMailbox, command) == 21 && offsetof(DataMailbox, answer) == 24);
static_assert(offsetof(DataMailbox, block_size) == 38 && offsetof(DataMailbox, value) == 54);
static_assert(offsetof(DataMailbox, path) == 64 && offsetof(DataMailbox, block) == 256);

// Codes that the library answers by itself.
enum MailboxAnswer : u32 {
    ACCEPTED = 0,
    FULL_PICTURE = 30,
    LIST_CLOSED = 114,
    NOT_OPEN = 117,
    EMPTY_BLOCK = 121,
    UNKNOWN_COMMAND = 129,
    ALREADY_OPEN = 133,
    FILE_IS_WRITTEN = 201,
    OUT_OF_PLACE = 255,
};

// Results beside RC_OK. RC_NOT_AVAILABLE: mailboxes are turned off; RC_REJECTED: the screen session in which
// the mailbox was used has ended.
inline constexpr i16 NO_COMMAND = -1;      // nothing waits
inline constexpr i16 COMMAND_REFUSED = -2; // the library has answered it
inline constexpr i16 FILE_ENDS = 100;

void turn_mailboxes(bool on); // of all sessions

// What clients tell of a file: a u32, two u16, a u32 and a text of 13 bytes, all big-endian.
inline constexpr u32 INFORMATION_BYTES = 25;

class Mailbox
{
public:
    Mailbox(HandleRecord& record, MailboxUse& use);
    explicit operator bool() const { return shared_ != nullptr; }

    // The next command, once. A path that it brings is kept.
    i16 poll(u8& command);
    std::string_view path() const { return {path_, path_length_}; }
    i16 acknowledge(u32 code);

    void put_value(u32 value);
    void put_information(std::span<const std::byte, INFORMATION_BYTES> sent);

    // These wait for the command that they answer. Data are moved as far as the block reaches.
    i16 read(std::span<std::byte>& room);
    i16 write(std::span<const std::byte>& data);
    i16 answer_list(std::span<const std::byte, INFORMATION_BYTES> information);
    i16 close_file(u32 code);
    i16 close_list(u32 code);

private:
    i16 check();
    i16 refuse(u32 code);
    i16 wait(const bool& open, u8& command);
    std::span<std::byte> rest_of_block() const;
    i16 advance(u32 bytes);
    void keep_path();

    HandleRecord& record_;
    MailboxUse& use_;
    DataMailbox* shared_;
    char path_[sizeof DataMailbox::path];
    u32 path_length_ = 0;
};

} // namespace kalep
