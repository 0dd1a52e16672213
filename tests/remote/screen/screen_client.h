// A remote client that keeps a copy of the controller's screen, on a controller that draws on it.
//
//     ScreenClient client;
//     client.machine.controller.screen().write(0, 2, "O0012");
//     client.collect();
//     EXPECT_EQ(client.row(2), "O0012");
#pragma once

#include "core/records.h"
#include "remote/client.h"
#include "remote/screen/calls.h"
#include "remote/screen/screen.h"
#include "support/machine.h"

namespace kalep::test
{

inline std::vector<std::byte> sent(const Bytes& bytes)
{
    const std::span raw = std::as_bytes(std::span(bytes));
    return {raw.begin(), raw.end()};
}

struct ScreenClient {
    Machine machine;
    Client client;
    simulator::Screen& screen = machine.controller.screen();
    Bytes copy = Bytes(ScreenMemory::SIZE); // big-endian words
    i16 error = 0;

    struct Record {
        u32 address;
        Bytes data;
        bool operator==(const Record&) const = default;
        friend void PrintTo(const Record& record, std::ostream* out)
        {
            *out << record.address << ": " << testing::PrintToString(record.data);
        }
    };

    explicit ScreenClient(bool starts = true)
    {
        machine.handle();
        EXPECT_GT(client.open(), 0);
        if (!starts) return;
        EXPECT_EQ(remote_screen_init(area(), &error), 0);
        EXPECT_EQ(remote_screen_start(area(), &error), 0);
        machine.posted();
    }

    void* area() { return client.area(); }

    // One packet.
    std::vector<Record> collect_once(u32 room = 6144)
    {
        std::vector<std::byte> packet(room);
        const i32 bytes = remote_screen_collect(area(), packet, 0, &error);
        EXPECT_EQ(error, RC_OK);
        std::vector<Record> records;
        if (bytes == 0) return records;
        const u8* const data = reinterpret_cast<const u8*>(packet.data());
        const Bytes sent(data, data + bytes);
        for (std::size_t at = 2; at < sent.size(); at += word_at(sent, at)) {
            const u32 address = word_at(sent, at + 2) << 16 | word_at(sent, at + 4);
            records.push_back({address, {sent.begin() + at + 6, sent.begin() + at + word_at(sent, at)}});
            EXPECT_LE(address + records.back().data.size(), copy.size());
            std::ranges::copy(records.back().data, copy.begin() + address);
        }
        EXPECT_EQ(word_at(sent, 0), records.size());
        return records;
    }
    // All that is new.
    std::vector<Record> collect()
    {
        std::vector<Record> all;
        for (int packet = 0; packet < 12; ++packet) // a window's text is looked at in two parts, with a pause
            for (Record& record : collect_once()) all.push_back(std::move(record));
        return all;
    }

    void write(u32 address, std::initializer_list<u32> values)
    {
        const Bytes item =
            words({6 + 2 * static_cast<u32>(values.size())}) + dwords({address}) + words(values);
        EXPECT_EQ(remote_screen_write(area(), sent(words({1}) + item), &error), 0);
    }

    u16 word(u32 address) const { return word_at(copy, address); }
    std::string row(u32 row) const
    {
        std::string text;
        for (u32 column = 0; column < MOST_COLUMNS; ++column)
            if (const u16 letter =
                    word(simulator::Screen::PLANE + PLANE_HEAD + 4 * (row * MOST_COLUMNS + column) + 2))
                text.push_back(static_cast<char>(letter));
        return text;
    }
};

} // namespace kalep::test
