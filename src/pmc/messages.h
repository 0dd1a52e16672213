// Messages to the PMC that are made of records and texts, and answers of the same kind:
//
//     PmcMessage message;
//     message << position << text;
//     return pmc_framed(handle, {.code = 0x48, ..., .data = message, .wrong = message.fault()});
#pragma once

#include <algorithm>
#include <cstring>
#include <iterator>
#include <vector>

#include "core/pmc/mailbox.h"
#include "core/text/text.h"

namespace kalep
{

class PmcMessage
{
public:
    template <PlainData T>
    PmcMessage& operator<<(const T& record)
    {
        return add(std::as_bytes(std::span(&record, 1)));
    }
    PmcMessage& operator<<(Text text) // with its terminator
    {
        add(std::as_bytes(std::span<const char>(text)));
        return *this << '\0';
    }
    PmcMessage& operator<<(const PmcMessage& message) { return add(message.bytes_); }

    std::size_t length() const { return bytes_.size(); }
    // RC_SYSTEM when it became too long: then it isn't sent.
    i16 fault() const { return length() > PMC_SCRATCH_SIZE ? RC_SYSTEM : RC_OK; }
    operator Input() const { return std::span(bytes_); }

private:
    PmcMessage& add(std::span<const std::byte> bytes)
    {
        std::ranges::copy(bytes, std::back_inserter(bytes_));
        return *this;
    }

    std::vector<std::byte> bytes_;
};

// Takes an answer apart. What it doesn't have is zero.
class PmcAnswered
{
public:
    PmcAnswered(std::span<const std::byte> bytes) : rest_(bytes) {}

    std::size_t left() const { return rest_.size(); }

    template <PlainData T>
    T take()
    {
        T record{};
        const std::size_t bytes = std::min(rest_.size(), sizeof record);
        std::memcpy(&record, rest_.data(), bytes);
        rest_ = rest_.subspan(bytes);
        return record;
    }

    // As many of the next bytes as there are.
    std::span<const std::byte> take_bytes(std::size_t count)
    {
        const auto bytes = rest_.first(std::min(rest_.size(), count));
        rest_ = rest_.subspan(bytes.size());
        return bytes;
    }

    // The next text into a caller's buffer of this size, cut to it and with a terminator. Without a size the
    // buffer is long enough, without a buffer the text is passed over.
    void take_text(char* buffer, i32 size = 0)
    {
        const char* const first = reinterpret_cast<const char*>(rest_.data());
        const std::string_view text(first, strnlen(first, rest_.size()));
        rest_ = rest_.subspan(std::min(rest_.size(), text.size() + 1));
        if (!buffer) return;
        const std::size_t length = text.copy(buffer, size > 0 ? size - 1 : text.size());
        buffer[length] = '\0';
    }

private:
    std::span<const std::byte> rest_;
};

} // namespace kalep
