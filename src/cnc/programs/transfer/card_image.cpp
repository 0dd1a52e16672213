#include "cnc/programs/transfer/card_image.h"

#include <cstring>

#include "cnc/programs/memory_card.h"

namespace kalep
{

CardImage::~CardImage()
{
    close_program();
    if (listing_) pgdock_.findclose(*listing_);
    if (is_open_) pgdock_.close();
}

bool CardImage::open(const std::string& location, Pgdock::Mode mode)
{
    return is_open_ = pgdock_.open2(location.c_str(), mode) == 0;
}

bool CardImage::enter(const std::string& folder)
{
    char path[512] = {};
    if (pgdock_.set_current_folder(pgdock_path(folder).c_str()) != 0) return false;
    pgdock_.get_current_folder(1, path);
    if (std::strlen(path) < 2) return false;
    folder_ = std::string(MEMORY_CARD) + (path + 2); // after "//"
    return true;
}

std::string CardImage::next_name()
{
    PgdockEntry entry{};
    i16 result;
    if (listing_) {
        result = pgdock_.findnext(*listing_, &entry);
    } else {
        u32 listing = 0;
        result = pgdock_.findfirst((pgdock_path(folder_) + '*').c_str(), &entry, &listing);
        if (result == 0) listing_ = listing;
    }
    while (result == 0 && entry.word == 0) result = pgdock_.findnext(*listing_, &entry); // a folder
    return result == 0 ? std::string(Text(entry.name)) : "";
}

i16 CardImage::open_program(const std::string& name)
{
    u32 program = 0;
    if (pgdock_.open_program(name.c_str(), &program) != 0) return RC_DATA;
    program_ = program;
    unread_ = {};
    if (pgdock_.seek(program, 0, Pgdock::START) == 0) return RC_OK;
    close_program();
    return RC_SYSTEM;
}

u32 CardImage::close_program()
{
    if (!program_) return 0;
    PgdockEntry entry{};
    pgdock_.get_program_entry(*program_, &entry);
    pgdock_.close_program(*program_);
    program_.reset();
    return entry.word;
}

bool CardImage::read(std::string_view& unread)
{
    if (unread_.empty()) {
        u32 count = sizeof text_;
        if (pgdock_.read(*program_, text_, &count) != 0 || count > sizeof text_) return false;
        unread_ = {text_, count};
    }
    unread = unread_;
    return true;
}

i16 CardImage::write(std::string_view text)
{
    while (!text.empty()) {
        u32 count = text.size();
        if (i16 refused = pgdock_.write(*program_, text.data(), &count)) return refused;
        if (count == 0 || count > text.size()) return -1;
        text.remove_prefix(count);
    }
    return 0;
}

bool CardImage::accepts(std::string_view text, bool has_head)
{
    std::byte unused[8192]; // nothing tells how much is written there
    return pgdock_.verify(text.data(), text.size(), unused, has_head, 0) == 0;
}

} // namespace kalep
