#include "cnc/programs/transfer/memory_card_route.h"

#include <algorithm>
#include <atomic>
#include <memory>
#include <utility>

#include "cnc/programs/memory_card.h"
#include "cnc/programs/program_folders.h"
#include "cnc/programs/program_locks.h"
#include "cnc/programs/transfer/card_image.h"
#include "cnc/programs/transfer/data_sets.h"
#include "cnc/programs/transfer/program_scanner.h"
#include "cnc/programs/transfer/segments.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/link/gateway.h"
#include "core/link/taking.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

constinit std::atomic<bool> card_in_use;
struct CardLease {
    ~CardLease() { card_in_use = false; }
};

enum class Way { upload, download, verify };

} // namespace

struct CardTransfer {
    CardLease lease; // first: it ends last
    Way way;
    u16 path_index;
    CardImage image;
    bool at_head = false; // of the open program
    bool wants_stream = way == Way::upload;

    // Uploads
    bool whole_folder = false;
    std::string next = {}; // program that has not been opened
    bool begun = false, complete = false;
    u32 line_size = 0; // so far

    // Downloads and verifies
    ProgramScanner scanner = {};
    bool in_session = false; // of the controller
    std::string locked = {}; // path of the program that is written
    i16 failure = RC_OK;     // nothing is taken after one
    u16 failure_detail = 0;
};

namespace
{

constexpr std::size_t LONGEST_PATH = 245;

// Left by a thread that ended, when nothing may be closed.
constinit std::atomic<CardTransfer*> left_behind;

// "O1234" or ":1234" at the beginning.
std::size_t number_size(std::string_view text)
{
    if (!text.starts_with('O') && !text.starts_with(':')) return 0;
    return std::min(text.find_first_not_of("0123456789", 1), text.size());
}

// ---- Starts ------------------------------------------------------------------------------------------

// What goes wrong with the card itself. Downloads tell it by a detail of its own, if the handle wants that.
enum CardFault : u16 {
    PATH_TOO_LONG = 100,
    NOT_MOUNTED,
    NOT_A_FOLDER,
    NO_IMAGE,
    IMAGE_NOT_OPENED,
    NO_SUCH_FOLDER,
    LINE_TOO_LONG,
    NOT_WRITTEN,
    NOT_WRITTEN_48, // the library's own number
};
i16 refuse_card(HandleRecord& record, Way way, CardFault fault)
{
    const bool in_text = fault >= LINE_TOO_LONG;
    const bool wanted = way == Way::download && record.options[OPTION_CARD_FAULTS];
    return refuse(record, in_text ? RC_SYSTEM : RC_DATA, wanted ? fault : 1);
}

// The place of the image; an empty text when nobody has told it. Nothing for controllers without one.
std::optional<std::string> image_location(HandleRecord& record)
{
    using platform::Settings;
    if (param_bit(record, 9968, 3) && param_bit(record, 301, 2))
        return platform::read_text_setting(Settings::pgdock, "ZbinLocation");
    if (!param_bit(record, 300, 0) && !param_bit(record, 300, 1)) return {};
    const std::string folder = platform::read_text_setting(Settings::visorel, "Folder");
    return folder.empty() ? folder : folder + "\\ZAVORPRG.bin";
}

// A program, or a folder with its last "/".
struct CardPath {
    std::string folder, program;
};

i16 find_path(HandleRecord& record, Way way, Text name, CardPath& found)
{
    const bool in_current_folder = name.empty() || (way == Way::upload && name.find('/') == name.npos);
    char folder[256] = {};
    if (in_current_folder) {
        const Reply reply = until_answered(record, [&] { return cnc_rdpdf_curdir_impl(record, 2, folder); });
        if (reply.is_unanswered()) return reply;
        if (reply != RC_OK) return RC_NOT_AVAILABLE;
    }
    const std::string path = folder + std::string(name);
    if (!path.starts_with(MEMORY_CARD)) return RC_NOT_AVAILABLE;
    const std::size_t end = path.rfind('/') + 1;
    found = {path.substr(0, end), path.substr(end)};
    return path.size() > LONGEST_PATH ? refuse_card(record, way, PATH_TOO_LONG) : i16{RC_OK};
}

i16 open_image(HandleRecord& record, CardTransfer& card, const std::string& location, const CardPath& path)
{
    const Pgdock::Mode mode = card.way == Way::download ? Pgdock::WRITE : Pgdock::READ;
    if (!card.image.open(location, mode)) return refuse_card(record, card.way, IMAGE_NOT_OPENED);
    if (!card.image.enter(path.folder)) return refuse_card(record, card.way, NO_SUCH_FOLDER);
    if (card.way != Way::upload) return RC_OK;
    card.whole_folder = path.program.empty();
    card.next = card.whole_folder ? card.image.next_name() : path.program;
    if (card.whole_folder) return RC_OK;
    const i16 missing = card.image.open_program(card.next);
    card.image.close_program();
    return missing == RC_DATA ? refuse(record, RC_DATA, 1) : missing;
}

void drop(HandleRecord& record)
{
    delete std::exchange(record.transfer.card, nullptr);
}

i16 begin_card_transfer(HandleRecord& record, Way way, Text name)
{
    if (record.transfer.card) return RC_BUSY;
    const bool may_be_on_card = name.starts_with(MEMORY_CARD) || name.find('/') == name.npos;
    const std::size_t name_size = name.size() - (name.rfind('/') + 1);
    if (way == Way::upload && may_be_on_card && name_size > ProgramScanner::LONGEST_NAME)
        return refuse(record, RC_DATA, 1);
    const auto location = image_location(record);
    if (!location) return RC_NOT_AVAILABLE;
    CardPath path;
    if (i16 failed = find_path(record, way, name, path)) return failed;
    u8 mounted;
    cnc_mcdp_mountchk_impl(record, &mounted);
    if (!mounted) return refuse_card(record, way, NOT_MOUNTED);
    const Pgdock* const pgdock = load_pgdock_entries();
    if (!pgdock) return RC_NOT_AVAILABLE;
    if (way != Way::upload && !path.program.empty()) return refuse_card(record, way, NOT_A_FOLDER);
    if (location->empty()) return refuse_card(record, way, NO_IMAGE);

    if (has_open_transfer(record)) return RC_BUSY; // the card would get its segments
    delete left_behind.exchange(nullptr);
    if (card_in_use.exchange(true)) return RC_BUSY;
    record.transfer.card = new CardTransfer{{}, way, record.path_index, CardImage(*pgdock)};
    const i16 failed = open_image(record, *record.transfer.card, *location, path);
    if (failed) drop(record);
    return failed;
}

// ---- The controller's side of a download ---------------------------------------------------------------
// It has a stream without data, for each program that is written or for a verify as a whole.

i16 start_download_session(HandleRecord& record, CardTransfer& card)
{
    const i16 type = card.way == Way::verify ? PROGRAM_VERIFY_BY_NAME : PROGRAMS;
    card.wants_stream = true;
    const i16 result = open_named_download(record, type, card.image.folder());
    card.in_session = result == RC_OK;
    return result;
}

i16 end_download_session(HandleRecord& record, CardTransfer& card)
{
    const i16 result = std::exchange(card.in_session, false) ? end_download_stream(record) : i16{RC_OK};
    return result == RC_NOT_AVAILABLE ? i16{RC_OK} : result; // it may have been lost with its thread
}

// "O0012" is "O12" for the controller.
std::string path_for_controller(const std::string& folder, const std::string& name)
{
    const std::size_t digits = name.find_first_not_of('0', 1);
    const bool is_number = number_size(name) == name.size() && digits != name.npos;
    return folder + (is_number ? 'O' + name.substr(digits) : name);
}

i16 refuse_main_program(HandleRecord& record, const std::string& path)
{
    char main[256];
    const i16 result = until_seen(record, [&] { return cnc_pdf_rdmain_impl(record, main); });
    if (is_unseen(result)) return result;
    if (result != RC_OK) return RC_OK; // there is none
    const std::string_view text(main);
    const std::size_t end = text.rfind('/') + 1;
    const std::string known =
        path_for_controller(std::string(text.substr(0, end)), std::string(text.substr(end)));
    return known == path ? refuse(record, RC_DATA, 5) : i16{RC_OK};
}

// A program that exists is replaced where a parameter allows it.
i16 add_program(HandleRecord& record, const std::string& path)
{
    const i16 result = cnc_pdf_add_bgedt_impl(record, path);
    const bool exists = result == RC_DATA && record.detail_error == 4;
    if (!exists || !param_bit(record, 3201, 2)) return result;
    if (i16 failed = cnc_pdf_del_impl(record, path)) return failed;
    platform::sleep(3);
    const i16 added = cnc_pdf_add_bgedt_impl(record, path);
    platform::sleep(3);
    return added;
}

// Some controllers call the notice busy because they don't know it.
void tell_of_change(HandleRecord& record, u32 entry)
{
    const Question notice = changed_entry(entry);
    if (!give_back(record, notice).is_unanswered()) cancel_debt(record, notice);
}

// Ends what belongs to the open program. What the controller doesn't see now is owed.
i16 leave_program(HandleRecord& record, CardTransfer& card)
{
    const bool has_changed = card.way == Way::download && card.image.has_program();
    const u32 entry = card.image.close_program();
    if (card.way != Way::download) return RC_OK;
    const i16 result = end_download_session(record, card);
    if (has_changed) tell_of_change(record, entry);
    if (card.locked.empty()) return result;
    const i16 unlocked = pglock_give_back(record, std::exchange(card.locked, {}));
    return result != RC_OK || is_unseen(unlocked) ? result : unlocked;
}

// Half a program must not pass for a whole one. It is deleted before others may transfer one of its name, or
// not at all: later is too late.
i16 discard_program(HandleRecord& record, CardTransfer& card)
{
    const std::string half = card.locked;
    if (half.empty()) return leave_program(record, card);
    const Question transfer{.command = 0x2011, .queue = transfer_queue(record)};
    const int lane = request_lane(record, request_of(transfer));
    const Channel own(record, lane, transfer.queue, false);
    const u32 entry = card.image.close_program();
    end_download_session(record, card);
    const Closing closing = record.closing;
    // If another thread has begun the session, its queue is free only now. The name is still locked.
    std::optional<Channel> channel;
    const auto take_channel = [&] { return channel.emplace(record, lane, transfer.queue, false).result(); };
    const i16 taken = until_seen(record, take_channel);
    leave_program(record, card);
    const auto erase = [&] { return cnc_pdf_del_impl(record, half); };
    const i16 deleted = taken == RC_OK ? until_seen(record, erase) : taken;
    if (deleted != RC_OK) tell_of_change(record, entry); // it is still there
    record.closing = closing; // when this was in vain, others may still be answered
    return deleted;
}

i16 open_program(HandleRecord& record, CardTransfer& card, const std::string& name)
{
    card.at_head = true;
    const i16 result = name.empty() ? i16{RC_DATA} : card.image.open_program(name);
    return result == RC_DATA ? refuse(record, RC_DATA, 2) : result;
}

i16 open_for_download(HandleRecord& record, CardTransfer& card, const std::string& name)
{
    if (i16 failed = leave_program(record, card)) return failed;
    const std::string path = path_for_controller(card.image.folder(), name);
    if (i16 refused = refuse_main_program(record, path)) return refused;
    std::optional<TransferQueue> queue; // nothing is replaced for a session that can't start
    if (i16 taken = until_seen(record, [&] { return queue.emplace(record).result(); })) return taken;
    if (i16 failed = until_seen(record, [&] { return add_program(record, path); })) return failed;
    if (i16 failed = until_seen(record, [&] { return pglock_set(record, path); })) return failed;
    card.locked = path;
    if (i16 failed = until_seen(record, [&] { return start_download_session(record, card); })) return failed;
    return open_program(record, card, name);
}

// Programs are stored with 8 digits.
bool has_superfluous_zeros(HandleRecord& record, std::string_view text)
{
    return !path_block(record).o8_programs && text.starts_with("O0000") && number_size(text) == 9;
}

// ---- The text of a download ----------------------------------------------------------------------------

i16 write_text(HandleRecord& record, CardTransfer& card, std::string_view text)
{
    switch (card.image.write(text)) {
    case 0:
        return RC_OK;
    case 34:
        return 8;
    case 35:
        return refuse(record, RC_DATA, 1);
    case 48:
        return refuse_card(record, card.way, NOT_WRITTEN_48);
    default:
        return refuse_card(record, card.way, NOT_WRITTEN);
    }
}

// Whether the text goes on as the stored program does. Program numbers may differ in their zeros: the program
// was found by its number.
bool is_stored(CardTransfer& card, std::string_view text)
{
    std::string_view stored;
    if (std::exchange(card.at_head, false)) {
        if (!card.image.read(stored)) return false;
        card.image.skip(number_size(stored));
        text.remove_prefix(number_size(text));
    }
    while (!text.empty()) {
        if (!card.image.read(stored)) return false;
        if (text.starts_with(" \n") && stored.starts_with('\n')) text.remove_prefix(1); // an upload's blank
        const std::size_t same = std::ranges::mismatch(text, stored).in1 - text.begin();
        if (same == 0) return false;
        card.image.skip(same);
        text.remove_prefix(same);
    }
    return true;
}

i16 compare_text(HandleRecord& record, CardTransfer& card, std::string_view text)
{
    const bool same = card.image.accepts(text, card.at_head) && is_stored(card, text);
    return same ? i16{RC_OK} : refuse(record, RC_DATA, 3);
}

// The stored program must have ended, too.
i16 end_compare(HandleRecord& record, CardTransfer& card)
{
    std::string_view more;
    const bool same = !card.image.has_program() || (card.image.read(more) && more.empty());
    card.image.close_program();
    return same ? i16{RC_OK} : refuse(record, RC_DATA, 3);
}

i16 open_for_verify(HandleRecord& record, CardTransfer& card, const std::string& name)
{
    if (i16 different = end_compare(record, card)) return different;
    return open_program(record, card, name);
}

i16 take(HandleRecord& record, CardTransfer& card, const ProgramScanner::Item& item)
{
    const bool verify = card.way == Way::verify;
    switch (item.found) {
    case ProgramScanner::Found::program:
        return (verify ? open_for_verify : open_for_download)(record, card, std::string(item.text));
    case ProgramScanner::Found::text:
        return (verify ? compare_text : write_text)(record, card, item.text);
    case ProgramScanner::Found::long_line:
        return refuse_card(record, card.way, LINE_TOO_LONG);
    default:
        return refuse(record, RC_DATA, 1);
    }
}

// All that has come. After a failure nothing more is taken, and the program that it broke off is not kept.
i16 scan_program_text(HandleRecord& record, CardTransfer& card)
{
    while (card.failure == RC_OK) {
        const ProgramScanner::Item item = card.scanner.next();
        if (!item) return RC_OK;
        card.failure = take(record, card, item);
        if (card.failure == RC_OK) continue;
        card.failure_detail = record.detail_error;
        const bool is_whole = item.found == ProgramScanner::Found::wrong_text; // stands between programs
        (is_whole ? leave_program : discard_program)(record, card);
    }
    return refuse(record, card.failure, card.failure_detail);
}

} // namespace

// ---- Starts ------------------------------------------------------------------------------------------

i16 memcard_upload_setup(HandleRecord& record, Text name)
{
    return begin_card_transfer(record, Way::upload, name);
}

i16 memcard_download_start(HandleRecord& record, i16 type, Text folder)
{
    const Way way = type == PROGRAM_VERIFY_BY_NAME ? Way::verify : Way::download;
    if (i16 result = begin_card_transfer(record, way, folder)) return result;
    record.transfer.last = {.program = NO_PROGRAM}; // as the start of a stream does
    if (way != Way::verify) return RC_OK;           // each program has a session of its own
    const i16 failed = start_download_session(record, *record.transfer.card);
    if (failed) drop(record);
    return failed;
}

// ---- Segments ----------------------------------------------------------------------------------------

bool memcard_transfers(const HandleRecord& record)
{
    return record.transfer.card && record.transfer.card->path_index == record.path_index;
}

bool memcard_wants_stream(HandleRecord& record)
{
    return std::exchange(record.transfer.card->wants_stream, false);
}

i16 memcard_upload_read(HandleRecord& record, u32* count, char* buffer)
{
    CardTransfer& card = *record.transfer.card;
    if (card.way != Way::upload) return RC_NOT_AVAILABLE;
    if (*count < 36 || static_cast<i32>(*count) < 0) return RC_LENGTH;
    if (card.complete) return RC_END_OF_DATA;

    touch(buffer);
    char* to = buffer;
    const char* const end = buffer + *count;
    if (!std::exchange(card.begun, true)) to = std::copy_n("%\n", 2, to);
    while (end - to >= 2 && !card.complete) {
        if (!card.image.has_program())
            if (i16 failed = open_program(record, card, card.next)) return failed;
        std::string_view text;
        if (!card.image.read(text)) return refuse(record, RC_DATA, 3);

        if (std::exchange(card.at_head, false) && has_superfluous_zeros(record, text)) {
            *to++ = 'O';
            card.line_size = 1;
            card.image.skip(5);
        } else if (text.empty() && card.line_size == 0) { // the next program, or the end
            card.image.close_program();
            card.next = card.whole_folder ? card.image.next_name() : "";
            card.complete = card.next.empty();
            if (card.complete) *to++ = '%';
        } else if (text.empty() || text[0] == '\n') {
            // All lines have an even length, their end included.
            if (card.line_size % 2 == 0) *to++ = ' ';
            *to++ = '\n';
            card.line_size = 0;
            card.image.skip(std::min<std::size_t>(text.size(), 1));
        } else {
            const std::size_t room = end - to;
            const std::size_t size = std::min({text.find('\n'), text.size(), room});
            to = std::copy_n(text.data(), size, to);
            card.line_size += size;
            card.image.skip(size);
        }
    }
    *count = to - buffer;
    return RC_OK;
}

i16 memcard_write(HandleRecord& record, u32 count, const char* text)
{
    constexpr std::size_t AT_ONCE = 0x20000; // what is less waits for more
    CardTransfer& card = *record.transfer.card;
    if (card.way == Way::upload) return RC_NOT_AVAILABLE;
    if (static_cast<i32>(count) <= 0) return RC_LENGTH;
    if (card.scanner.at_end()) return RC_END_OF_DATA;
    if (card.failure || card.scanner.waiting() + count > AT_ONCE)
        if (i16 failed = scan_program_text(record, card)) return failed;
    card.scanner.add({text, count});
    return count > AT_ONCE ? scan_program_text(record, card) : i16{RC_OK};
}

// ---- Ends --------------------------------------------------------------------------------------------

i16 memcard_end(HandleRecord& record)
{
    CardTransfer& card = *record.transfer.card;
    const Way way = card.way;
    i16 result = RC_OK;
    if (way != Way::upload) {
        card.scanner.finish();
        result = scan_program_text(record, card);
        if (result == RC_OK && way == Way::verify) result = end_compare(record, card);
    }
    const u16 detail = record.detail_error;
    i16 ended = leave_program(record, card);
    if (way == Way::verify) ended = end_download_session(record, card);
    drop(record);
    if (result != RC_OK) return refuse(record, result, detail);
    return ended == RC_OK && way == Way::download ? end_when_paid(record) : ended;
}

i16 memcard_cancel(HandleRecord& record)
{
    const i16 result = discard_program(record, *record.transfer.card);
    drop(record);
    return result;
}

void memcard_leave(HandleRecord& record)
{
    CardTransfer* const card = record.transfer.card;
    if (!card) return;
    const PathVisit visit(record, card->path_index);
    discard_program(record, *card);
}

void memcard_forget(HandleRecord& record, Drain drain)
{
    CardTransfer* const card = record.transfer.card;
    if (!card) return;
    if (!card->locked.empty() && record.call.pending_error == RC_OK) {
        const PathVisit visit(record, card->path_index);
        pglock_owe(record, card->locked);
    }
    if (drain == Drain::no) left_behind = std::exchange(record.transfer.card, nullptr);
    drop(record);
}

} // namespace kalep
