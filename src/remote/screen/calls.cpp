#include "remote/screen/calls.h"

#include <utility>

#include "cnc/screens/current_screen.h"
#include "cnc/status/alarms.h"
#include "cnc/status/sysinfo.h"
#include "cnc/status/timers.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/handle/remote_lock.h"
#include "core/link/gateway.h"
#include "core/link/sessions.h"
#include "core/records.h"
#include "core/text/text.h"
#include "pmc/information.h"
#include "pmc/signals/ranges.h"
#include "remote/screen/collect.h"

namespace kalep
{

namespace
{

// ---- Calls -------------------------------------------------------------------------------------------

using ClientSession = EthWorkArea::Session;

i32 run(void* work_area, i16* error, FunctionRef<i16(ClientSession&)> body)
{
    const ErrorWords errors{error, nullptr, nullptr};
    return run_in_session(work_area, errors, [&](HandleRecord& record) {
        select_path(record);
        const i16 locked = remote_lock_check(record);
        return errors.report(locked ? locked : body(static_cast<EthWorkArea*>(work_area)->session));
    });
}

i16 with_screen(FunctionRef<void(ScreenMirror&)> action)
{
    const LockedScreen screen;
    if (!screen) return RC_NOT_AVAILABLE;
    action(*screen);
    return RC_OK;
}

i32 run_on_screen(void* work_area, i16* error, FunctionRef<void(ScreenMirror&)> body)
{
    return run(work_area, error, [&](ClientSession&) { return with_screen(body); });
}

i32 run_on_mailbox(void* work_area, i16* error, FunctionRef<i16(Mailbox&)> body)
{
    return run(work_area, error, [&](ClientSession& session) -> i16 {
        Mailbox mailbox(session.record, session.mailbox);
        return mailbox ? body(mailbox) : i16{RC_NOT_AVAILABLE};
    });
}

// ---- What was sent -----------------------------------------------------------------------------------

u16 word_at(Sent sent, u32 place)
{
    return bswap16(load_u16(&sent[place]));
}
u32 long_at(Sent sent, u32 place)
{
    return word_at(sent, place) << 16 | word_at(sent, place + 2);
}

void to_wire(std::span<std::byte> words)
{
    swap_records("u16"_record, words.data(), words.size() / sizeof(u16));
}

void attach(ClientSession& session, const ScreenMirror& screen)
{
    session.mailbox = {.place = screen.place + SCREEN_MAILBOX};
}

// ---- The controller's screen session -----------------------------------------------------------------

constexpr u16 SCREEN_SESSION = 0x104B;
constexpr Argument REMOTE = 2;

void clear_keys(const ScreenMemory& memory)
{
    memory.put(KEY_FLAG, 0);
    memory.put_long(KEY_CODES, 0);
}

i16 start_session(HandleRecord& record, u32 value)
{
    constexpr u16 RUNS_ALREADY = 5; // as a status
    const i16 prepared = with_screen([](ScreenMirror& screen) {
        constexpr u16 KNOWN_FLAGS = 0x3AC7, LAST_CHOICE = 3;
        for (const u32 word : {316, 318}) write_screen_word(screen, word, 0);
        screen.memory.put(CONTROLLER_STATUS, 0);
        screen.memory.put(CLIENT_STATUS, 0);
        screen.memory.put(CLIENT_CHOICE, std::clamp<u16>(screen.client_choice, 1, LAST_CHOICE));
        screen.memory.put(CLIENT_FLAGS, screen.client_flags & KNOWN_FLAGS);
        set_screen_mode(screen, 0);
    });
    if (prepared != RC_OK) return prepared;
    const Reply reply = ask(
        record, {.command = SCREEN_SESSION, .arg1 = 1, .arg2 = REMOTE, .arg3 = value, .type = DATA_WORDS});
    if (reply != RC_OK && reply.status != RUNS_ALREADY) return reply;
    return with_screen([](ScreenMirror& screen) {
        screen.sessions = 2;
        screen.session_runs = true;
        screen.memory.put(SESSION_COUNTER, screen.memory.word(SESSION_COUNTER) + 2);
        clear_keys(screen.memory);
    });
}

// The request to end it is left alone until somebody asks for its answer. Meanwhile it holds its queue like a
// stream, which is given back when the client's session closes.
struct EndRequest {
    PathVisit first_path;
    KernelRequest request = request_of({.command = SCREEN_SESSION, .arg2 = REMOTE, .type = DATA_WORDS});
    int lane;
    Session& holder;

    explicit EndRequest(HandleRecord& record)
        : first_path(record, 0), lane(request_lane(record, request)),
          holder(record.node_work_area->sessions[lane][request.kind])
    {
    }
    bool is_posted() const { return holder.owner && holder.command == SCREEN_SESSION; }
};

i16 post_end(HandleRecord& record)
{
    EndRequest end(record);
    if (end.is_posted()) return RC_BUSY;
    Posting posting(record, end.request, {}, true);
    if (posting.result != RC_OK) return RC_SYSTEM;
    end.holder = {&record, SCREEN_SESSION, record.path_index, SESSION_STREAM};
    posting.channel.keep();
    return RC_OK;
}

i16 poll_end(HandleRecord& record)
{
    constexpr u16 NONE_RUNS = 4; // as a status
    EndRequest end(record);
    if (!end.is_posted() || end.holder.owner != &record) return RC_NOT_AVAILABLE;
    const KernelQueueEntry* const entry = queue_entry(record, record.path_index, end.lane, end.request.kind);
    if (!entry) return RC_SYSTEM;
    if (!poll_request(*entry, end.request)) return RC_NOT_READY;
    end.holder = {};
    give_back_channel(record, end.lane, end.request.kind);
    with_screen([](ScreenMirror& screen) {
        if (std::exchange(screen.session_runs, false)) clear_keys(screen.memory);
        screen.sessions = 1;
    });
    const u16 status = end.request.status;
    return status == 0 ? RC_OK : status == NONE_RUNS ? RC_NOT_AVAILABLE : RC_REJECTED;
}

// ---- Keys --------------------------------------------------------------------------------------------

void clear_all_alarms(HandleRecord& record)
{
    for (u16 path = 0; path < visible_path_count(record); ++path) {
        const PathVisit visit(record, path);
        cnc_clralm_impl(record, 0);
    }
}

// ---- What the controller is --------------------------------------------------------------------------

struct ControllerInfo {
    u16 flags, display_mode;
    SysInfoRecord system;
};
static_assert(sizeof(ControllerInfo) == 22);

i16 read_info_flags(HandleRecord& record, u16& flags)
{
    constexpr u16 ALWAYS = 0x10F1;
    struct Flag {
        u16 parameter;
        u8 mask;
        u16 flag;
        bool when_set = true;
    };
    constexpr Flag FLAGS[] = {{9968, 0x10, 1 << 1},
                              {9950, 0x40, 1 << 10},
                              {9950, 0x20, 1 << 11},
                              {3100, 0x08, 1 << 3, false},
                              {9975, 0x20, 1 << 8}};
    flags = ALWAYS;
    for (const auto& [parameter, mask, flag, when_set] : FLAGS) {
        u8 set;
        if (i16 failed = read_param_bit(record, parameter, mask, set)) return failed;
        if (set == when_set) flags |= flag;
    }
    return RC_OK;
}

i16 read_pmc_byte(HandleRecord& record, u16 area, u16 byte, u8& value)
{
    return pmc_rdpmcrng_impl(record, {area, PMC_BYTES, byte, byte},
                             std::as_writable_bytes(std::span(&value, 1)));
}

} // namespace

// ---- The screen --------------------------------------------------------------------------------------

i32 remote_screen_init(void* session, i16* error)
{
    return run(session, error, [](ClientSession& session) -> i16 {
        const LockedScreen screen;
        if (!find_screen(*screen)) return RC_NOT_AVAILABLE;
        attach(session, *screen);
        return RC_OK;
    });
}

i32 remote_screen_finish(void* session, i16* error)
{
    return run(session, error, [](ClientSession&) {
        LockedScreen()->sessions = 0;
        turn_mailboxes(false);
        return RC_OK;
    });
}

i32 remote_screen_start(void* session, i16* error)
{
    return remote_screen_start_value(session, {}, error);
}

i32 remote_screen_start_value(void* session, Sent value, i16* error)
{
    return run(session, error, [&](ClientSession& session) -> i16 {
        if (!value.empty() && value.size() < sizeof(u32)) return RC_LENGTH;
        return start_session(session.record, value.empty() ? 0 : long_at(value, 0));
    });
}

i32 remote_screen_stop_post(void* session, i16* error)
{
    return run(session, error, [](ClientSession& session) {
        const i16 missing = with_screen([](ScreenMirror&) {});
        return missing ? missing : post_end(session.record);
    });
}

i32 remote_screen_stop_poll(void* session, i16* error)
{
    return run(session, error, [](ClientSession& session) { return poll_end(session.record); });
}

i32 remote_screen_collect(void* session, std::span<std::byte> packet, u32 used, i16* error)
{
    constexpr u32 LONGEST = 6144, COUNT = sizeof(u16);
    i32 added = 0;
    const i32 failed = run(session, error, [&](ClientSession&) -> i16 {
        const u32 size = std::min<u32>(packet.size(), LONGEST);
        if (size < COUNT || used > size || (used > 0 && used < COUNT)) return RC_LENGTH;
        if (used == 0) store_u16(packet.data(), 0);
        const u32 begin = std::max(used, COUNT);
        Updates updates(packet.first(size).subspan(begin));
        if (!collect_updates(updates)) return RC_NOT_AVAILABLE;
        if (updates.records() == 0) return RC_OK;
        store_u16(packet.data(), bswap16(word_at(packet, 0) + updates.records()));
        added = begin + updates.bytes() - used;
        return RC_OK;
    });
    return failed ? failed : added;
}

i32 remote_screen_refresh(void* session, i16* error)
{
    return run(session, error, [](ClientSession& session) -> i16 {
        if (i16 missing = with_screen([](ScreenMirror& screen) { prepare_full_picture(screen); }))
            return missing;
        if (Mailbox mailbox(session.record, session.mailbox); mailbox) mailbox.acknowledge(FULL_PICTURE);
        return RC_OK;
    });
}

i32 remote_screen_bump(void* session, i16* error)
{
    return run_on_screen(session, error, [](ScreenMirror& screen) {
        screen.memory.put(SESSION_COUNTER, screen.memory.word(SESSION_COUNTER) + 1);
    });
}

i32 remote_screen_write(void* session, Sent list, i16* error)
{
    return run_on_screen(session, error, [&](ScreenMirror& screen) {
        constexpr u32 HEAD = 6;
        if (list.size() < sizeof(u16)) return;
        Sent rest = list.subspan(sizeof(u16));
        for (u16 items = word_at(list, 0); items > 0 && rest.size() >= HEAD; --items) {
            const u32 length = std::min<u32>(word_at(rest, 0), rest.size());
            if (length < HEAD) return;
            const u32 address = long_at(rest, 2);
            for (u32 at = HEAD; at + sizeof(u16) <= length; at += sizeof(u16))
                write_for_client(screen, address + at - HEAD, word_at(rest, at));
            rest = rest.subspan(length);
        }
    });
}

i32 remote_screen_key(void* session, std::span<const std::byte, 6> code_and_keys, i16* error)
{
    const u16 code = word_at(code_and_keys, 0);
    const u16 keys[] = {word_at(code_and_keys, 2), word_at(code_and_keys, 4)};
    return run(session, error, [&](ClientSession& session) -> i16 {
        constexpr u16 BOTH = 3, CLEAR_ALARMS[] = {134, 144};
        bool clears_alarms = false;
        const i16 missing = with_screen([&](ScreenMirror& screen) {
            if (!screen.session_runs) return;
            clears_alarms = code == BOTH && std::ranges::is_permutation(keys, CLEAR_ALARMS);
            if (clears_alarms) return;
            for (u32 i = 0; i < std::size(keys); ++i)
                if (code >> i & 1) screen.memory.put(KEY_CODES + 2 * i, keys[i]);
            screen.memory.put(KEY_FLAG, 128);
        });
        if (clears_alarms) clear_all_alarms(session.record);
        return missing;
    });
}

i32 remote_screen_control(void* session, std::span<const std::byte, 6> words, i16* error)
{
    return run_on_screen(session, error, [&](ScreenMirror& screen) {
        for (u32 at = 0; at < words.size(); at += sizeof(u16))
            screen.memory.put(CONTROL_WORDS + at, word_at(words, at));
    });
}

i32 remote_screen_read_status(void* session, u16& status, i16* error)
{
    return run_on_screen(session, error,
                         [&](ScreenMirror& screen) { status = screen.memory.word(CONTROLLER_STATUS); });
}

i32 remote_screen_write_status(void* session, u16 status, i16* error)
{
    return run_on_screen(session, error,
                         [&](ScreenMirror& screen) { screen.memory.put(CLIENT_STATUS, status); });
}

// ---- The controller ----------------------------------------------------------------------------------

i32 remote_screen_info(void* session, std::byte (&info)[22], i16* error)
{
    const i32 failed = run(session, error, [&](ClientSession& session) -> i16 {
        ControllerInfo read;
        HandleRecord& record = session.record;
        if (i16 failed = read_info_flags(record, read.flags)) return failed;
        if (i16 failed = read_display_mode(record, &read.display_mode)) return failed;
        if (i16 failed = cnc_sysinfo_impl(record, &read.system)) return failed;
        std::memcpy(info, &read, sizeof read);
        constexpr u32 NUMBERS = 8; // the rest are characters
        to_wire(std::span(info).first(NUMBERS));
        return RC_OK;
    });
    return failed ? failed : sizeof info;
}

i32 remote_screen_date_time(void* session, std::byte (&clock)[12], i16* error)
{
    const i32 failed = run(session, error, [&](ClientSession& session) -> i16 {
        u16 read[6];
        if (i16 failed = read_date_time(session.record, DATE_AND_TIME, read)) return failed;
        std::memcpy(clock, read, sizeof read);
        to_wire(clock);
        return RC_OK;
    });
    return failed ? failed : sizeof clock;
}

i32 remote_screen_pmc_bit(void* session, u16 area, u16 byte, u16 bit, u8& value, i16* error)
{
    return run(session, error, [&](ClientSession& session) -> i16 {
        u8 bits;
        if (bit > 7) return RC_NUMBER;
        if (i16 failed = read_pmc_byte(session.record, area, byte, bits)) return failed;
        value = bits >> bit & 1;
        return RC_OK;
    });
}

i32 remote_screen_pmc_bit_unit(void* session, u32 unit, u16 area, u16 byte, u8& value, i16* error)
{
    constexpr u32 USUAL_UNIT = 1;
    return run(session, error, [&](ClientSession& session) {
        if (pmc_select_pmc_unit_impl(session.record, unit) != RC_OK)
            pmc_select_pmc_unit_impl(session.record, USUAL_UNIT);
        return read_pmc_byte(session.record, area, byte, value);
    });
}

// ---- The mailbox -------------------------------------------------------------------------------------

i32 remote_mailbox_attach(void* session, i16* error)
{
    return run(session, error, [](ClientSession& session) {
        return with_screen([&](ScreenMirror& screen) {
            attach(session, screen);
            turn_mailboxes(true);
        });
    });
}

i32 remote_mailbox_ack_30(void* session, i16* error)
{
    return run_on_mailbox(session, error, [](Mailbox& mailbox) -> i16 {
        mailbox.acknowledge(FULL_PICTURE);
        return RC_OK;
    });
}

i32 remote_mailbox_wait_request(void* session, u16& request, char (&file)[200], i16* error)
{
    return run_on_mailbox(session, error, [&](Mailbox& mailbox) -> i16 {
        u8 command;
        const i16 result = mailbox.poll(command);
        if (result == RC_NOT_AVAILABLE) {
            request = MAILBOX_IS_OFF;
            return RC_OK;
        }
        if (result != RC_OK) return result;
        switch (command) {
        case OPEN_TO_WRITE:
            request = WRITE_FILE;
            break;
        case OPEN_TO_READ:
            request = READ_FILE;
            break;
        case FILE_REQUEST:
            request = OTHER_REQUEST;
            break;
        case OPEN_LIST:
            request = LIST_FILES;
            break;
        default:
            mailbox.acknowledge(UNKNOWN_COMMAND);
            return COMMAND_REFUSED;
        }
        constexpr std::string_view HEAD("\0\1\0\1", 4);
        const bool has_head = request == WRITE_FILE || request == READ_FILE;
        std::span<char> text(file);
        if (has_head) {
            HEAD.copy(file, HEAD.size());
            text = text.subspan(HEAD.size());
        }
        copy_string(mailbox.path(), text);
        return RC_OK;
    });
}

i32 remote_mailbox_answer(void* session, u16 request, u32 code, Sent data, i16* error)
{
    return run_on_mailbox(session, error, [&](Mailbox& mailbox) -> i16 {
        if (code == ACCEPTED && request == LIST_FILES) {
            if (data.size() < INFORMATION_BYTES) return RC_LENGTH;
            mailbox.put_information(data.first<INFORMATION_BYTES>());
        }
        if (code == ACCEPTED && request == READ_FILE) {
            if (data.size() < sizeof(u32)) return RC_LENGTH;
            mailbox.put_value(long_at(data, 0));
        }
        return mailbox.acknowledge(code);
    });
}

i32 remote_mailbox_answer_list(void* session, Sent list, i16* error)
{
    return run_on_mailbox(session, error, [&](Mailbox& mailbox) -> i16 {
        constexpr u32 ENTRY = 268;
        if (list.size() < sizeof(u16)) return RC_LENGTH;
        Sent rest = list.subspan(sizeof(u16));
        for (u16 entries = word_at(list, 0); entries > 0 && rest.size() >= ENTRY; --entries) {
            if (i16 failed = mailbox.answer_list(rest.first<INFORMATION_BYTES>())) return failed;
            rest = rest.subspan(ENTRY);
        }
        return RC_OK;
    });
}

i32 remote_mailbox_close_second(void* session, u32 code, i16* error)
{
    return run_on_mailbox(session, error, [&](Mailbox& mailbox) { return mailbox.close_list(code); });
}

i32 remote_mailbox_write(void* session, Sent data, i16* error)
{
    return run_on_mailbox(session, error, [&](Mailbox& mailbox) -> i16 {
        while (!data.empty()) {
            if (i16 failed = mailbox.write(data)) {
                mailbox.close_file(ACCEPTED);
                return failed;
            }
        }
        return RC_OK;
    });
}

i32 remote_mailbox_read(void* session, std::span<std::byte, 1450> buffer, i32& more, i16* error)
{
    std::span<std::byte> room = buffer;
    const i32 failed = run_on_mailbox(session, error, [&](Mailbox& mailbox) -> i16 {
        i16 result = RC_OK;
        while (result == RC_OK && !room.empty()) result = mailbox.read(room);
        more = room.empty();
        if (result == RC_OK) return RC_OK;
        mailbox.close_file(ACCEPTED);
        return result == FILE_ENDS ? i16{RC_OK} : result;
    });
    return failed ? failed : static_cast<i32>(buffer.size() - room.size());
}

i32 remote_mailbox_close(void* session, u32 code, i16* error)
{
    remote_mailbox_end(session, code, error);
    return 0;
}

i32 remote_mailbox_end(void* session, u32 code, i16* error)
{
    return run_on_mailbox(session, error, [&](Mailbox& mailbox) { return mailbox.close_file(code); });
}

} // namespace kalep
