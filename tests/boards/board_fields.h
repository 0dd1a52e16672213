// A machine whose boards answer, and where the bytes of records are when they have been exchanged:
//
//     fields.expect_read([&](FlnetEntryRecord* entry) { return flnt_rdentry2(fields.h, 3, entry); },
//                        "board 0303(3, path 0)", {{0, 1}, {4, 32}});
#pragma once

#include <algorithm>
#include <functional>
#include <source_location>
#include <vector>

#include "support/boards.h"
#include "support/machine.h"

namespace kalep::test
{

struct Place {
    u32 offset, bytes;
    i32 source = -1; // where they come from, if not from the same offset
};

struct BoardFields : testing::Test {
    Machine machine;
    const u16 h = machine.handle();
    Boards boards;

    BoardFields() { boards.answer = counting_answer(); }

    using Row = std::source_location;
    using Bytes = std::vector<u8>;

    void expect_refused(i16 result, i16 wanted, u16 detail, u16 detail2, Row row = Row::current())
    {
        machine.expect(result, "", wanted, row);
        EXPECT_EQ(machine.record().detail_error, detail) << row.line();
        EXPECT_EQ(machine.record().detail_error2, detail2) << row.line();
    }

    // ---- Reading -----------------------------------------------------------------------------------------
    // The answer's bytes are at their places, and all others are left alone.

    template <typename Call>
    void expect_answer(Call read, std::string_view asked, const std::vector<Place>& places,
                       Row row = Row::current())
    {
        expect_bytes(std::function(read), asked, RC_OK, places, row);
    }
    // Also when the board answers too little, or refuses.
    template <typename Call>
    void expect_read(Call read, std::string_view asked, const std::vector<Place>& places,
                     Row row = Row::current())
    {
        for (const u16 length : {0xFFFF, 5}) {
            boards.answer = counting_answer(std::min<u32>(length, BOARD_DATA_BYTES));
            boards.answer.length = length;
            expect_bytes(std::function(read), asked, RC_OK, places, row);
        }
        boards.answer = counting_answer();
        boards.answer.status = -3;
        expect_bytes(std::function(read), asked, RC_PROTECTED, {}, row);
        boards.answer.status = 0;
    }

    // ---- Writing -----------------------------------------------------------------------------------------
    // What is sent comes from a page that counts, too; all between is zero.

    alignas(8) u8 page[1024];
    template <typename T>
    const T* records(u32 offset = 64)
    {
        return reinterpret_cast<const T*>(page + offset);
    }
    void fill_page()
    {
        for (u32 i = 0; i < sizeof page; ++i) page[i] = i % 251 + 1;
    }
    void expect_sent(i16 result, u16 command, std::vector<u32> arguments, u32 length,
                     const std::vector<Place>& places, Row row = Row::current())
    {
        const testing::ScopedTrace trace(row.file_name(), row.line(), "");
        EXPECT_EQ(result, RC_OK);
        ASSERT_EQ(boards.posted.size(), 1u);
        const BoardMessage sent = boards.posted.back();
        boards.posted.clear();
        EXPECT_EQ(sent.command, command);
        EXPECT_EQ(sent.path, 0);
        arguments.resize(std::size(sent.arguments));
        EXPECT_EQ(std::vector(std::begin(sent.arguments), std::end(sent.arguments)), arguments);
        const auto* const data = reinterpret_cast<const u8*>(sent.data);
        EXPECT_EQ(Bytes(data, data + sent.length), placed(Bytes(length), page, places));
    }

private:
    static Bytes placed(Bytes bytes, const void* source, const std::vector<Place>& places)
    {
        for (const auto& [offset, count, from] : places)
            std::memcpy(&bytes[offset], static_cast<const u8*>(source) + (from < 0 ? offset : from), count);
        return bytes;
    }

    template <typename Record>
    void expect_bytes(const std::function<i16(Record*)>& read, std::string_view asked, i16 result,
                      const std::vector<Place>& places, Row row)
    {
        alignas(8) u8 memory[1024];
        std::ranges::fill(memory, 0xA5);
        machine.expect(read(reinterpret_cast<Record*>(memory)), asked, result, row);
        EXPECT_EQ(Bytes(memory, std::end(memory)),
                  placed(Bytes(sizeof memory, 0xA5), boards.answer.data, places))
            << row.line();
    }
};

} // namespace kalep::test
