#include "remote/screen/screen_client.h"

#include <numeric>

using namespace kalep;
using namespace kalep::test;
using simulator::Screen;

namespace
{

constexpr u32 WINDOW = Screen::DRAWING, RING = WINDOW + DRAWING_RING, RING_BYTES = drawing_ring_bytes(0);

struct DisplayLists : testing::Test, ScreenClient {
    DisplayLists()
    {
        screen.draw({172, 0});
        collect();
    }

    // The list begins at this place of the ring.
    void draw_at(u16 position, const std::vector<u16>& list)
    {
        screen.put(RING, position);
        screen.put(RING + 2, position);
        screen.draw(list);
    }
    u16 read_position() const { return screen.word(RING); }

    std::vector<u16> words_at(u32 address, u32 count) const
    {
        std::vector<u16> words;
        for (u32 i = 0; i < count; ++i) words.push_back(word(address + 2 * i));
        return words;
    }
};

} // namespace

TEST_F(DisplayLists, AreToldCommandByCommand)
{
    struct Case {
        std::vector<u16> codes;
        u32 ring_bytes, told_bytes;
        u32 data_parameter = 99; // 0: no data follow
    };
    const Case cases[] = {
        {{1, 8}, 20, 64},       {{2}, 18, 62},          {{4}, 26, 74},           {{9}, 14, 60},
        {{22, 150}, 20, 62, 7}, {{25, 153}, 14, 66, 4}, {{27, 155}, 26, 86, 10}, {{129, 136}, 22, 64},
        {{131}, 22, 64},        {{130}, 20, 62},        {{132, 134}, 28, 74},    {{133, 135}, 32, 74},
        {{137}, 16, 60},        {{138}, 6, 40},         {{139}, 12, 56},         {{141, 142}, 16, 50, 5},
        {{144}, 26, 72},        {{148}, 20, 66},        {{151}, 16, 62},         {{165}, 10, 46},
        {{166}, 4, 40},         {{172, 173}, 4, 32},    {{167}, 8, 42},          {{168}, 12, 52},
    };
    for (const auto& [codes, ring_bytes, told_bytes, data_parameter] : cases)
        for (const u16 code : codes) {
            std::vector<u16> list(ring_bytes / 2);
            std::iota(list.begin(), list.end(), 99);
            list[0] = code;
            if (data_parameter < list.size()) list[1 + data_parameter] = 0;
            const u16 begin = read_position();
            screen.draw(list);
            u32 told = 0;
            for (const Record& record : collect()) told += 6 + record.data.size();
            EXPECT_EQ(told, told_bytes) << code;
            EXPECT_EQ(read_position(), begin + ring_bytes) << code;
            EXPECT_EQ(word(RING), begin + ring_bytes) << code;
            EXPECT_EQ(word(WINDOW + DRAWING_COMMAND), code & 127);
        }

    screen.draw({144, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 150, 1, 2, 3, 4, 5, 6, 7, 0, 9});
    collect();
    using Words = std::vector<u16>;
    EXPECT_EQ(words_at(WINDOW + 128, 10), (Words{1, 2, 0, 3, 4, 5, 0, 0, 6, 7}));
    EXPECT_EQ(words_at(WINDOW + 160, 4), (Words{8, 9, 5, 6})) << "the second command's begin at 164";
    EXPECT_EQ(word(WINDOW + 252), 9);
}

TEST_F(DisplayLists, BringDataThatGoOnAtTheStartOfTheRing)
{
    // Nine points take two bytes, 17 take four.
    const std::vector<u16> bitmap = {22, 1, 2, 3, 4, 5, 6, 9, 3, 8, 0xAAAA, 0xBBBB, 0xCCCC};
    draw_at(RING_BYTES - 24, bitmap);
    collect();
    EXPECT_EQ(read_position(), 2);
    EXPECT_EQ(word(RING + 4 + RING_BYTES - 2), 0xBBBB);
    EXPECT_EQ(word(RING + 4), 0xCCCC);
    screen.draw({150, 1, 2, 3, 4, 5, 6, 17, 2, 8, 1, 2, 3, 4, 172, 7});
    collect();
    EXPECT_EQ(read_position(), 2 + 28 + 4);
    EXPECT_EQ(word(WINDOW + 252), 7);
}

TEST_F(DisplayLists, WaitForTheirRestAndForRoom)
{
    struct Case {
        std::vector<u16> begun;
        u16 words; // of which it would have so many
    };
    for (const auto& [begun, words] :
         {Case{{165, 1, 2}, 5}, Case{{80, 1}, 4}, Case{{141, 1, 2, 3, 4, 5, 2, 7, 8}, 10}}) {
        draw_at(0, begun);
        EXPECT_TRUE(collect().empty());
        EXPECT_EQ(read_position(), 0) << begun[0];
        screen.draw(std::vector<u16>(words - begun.size()));
        collect();
        EXPECT_EQ(read_position(), 2 * words) << begun[0];
    }

    draw_at(0, {165, 1, 2, 3, 4});
    for (int i = 0; i < 5; ++i) EXPECT_TRUE(collect_once(47).empty());
    EXPECT_EQ(read_position(), 0);
    EXPECT_FALSE(collect_once(48).empty());
    EXPECT_EQ(read_position(), 10);

    for (const std::vector<u16>& senseless :
         {std::vector<u16>{0, 1, 2, 172, 1}, {174, 172, 1}, {25, 1, 2, 3, 4, 2017, 6, 172, 1}}) {
        draw_at(0, senseless);
        EXPECT_TRUE(collect().empty());
        EXPECT_EQ(read_position(), 2 * senseless.size());
    }
    screen.put(RING, RING_BYTES); // outside
    EXPECT_TRUE(collect().empty());
}

TEST_F(DisplayLists, EndWhateverIsLeftOfThem)
{
    for (const std::vector<u16>& list : {std::vector<u16>{172, 5, 89}, {165, 1, 2}}) {
        screen.draw(list);
        screen.put(WINDOW + LIST_WORD, list[0]);
        screen.put(WINDOW + DRAWING_COMMAND, ENDS_LISTS);
        collect();
        EXPECT_EQ(word(WINDOW + LIST_WORD), list[0]);
        EXPECT_EQ(word(WINDOW + DRAWING_COMMAND), ENDS_LISTS);
        EXPECT_EQ(screen.word(WINDOW + DRAWING_COMMAND), 0);
    }
}

TEST_F(DisplayLists, GoAsTheyAreToClientsThatWantIt)
{
    constexpr u32 TEXT = Screen::LAST_WINDOW, DRAWING = Screen::LAST_DRAWING,
                  RING = DRAWING + drawing_ring(LAST_WINDOW);
    screen.put(TEXT + WINDOW_STATUS, WINDOW_OPENS_AS_IT_IS);
    collect();
    write(TEXT + WINDOW_STATUS, {0});
    const auto put = [&](u32 words) {
        u32 position = screen.word(RING + 2);
        for (u32 i = 0; i < words; ++i, position = (position + 2) % drawing_ring_bytes(LAST_WINDOW))
            screen.put(RING + 4 + position, position);
        screen.put(RING + 2, position);
    };
    put(447);
    screen.put(DRAWING + DRAWING_COMMAND, DRAWS_LISTS);
    collect();
    EXPECT_EQ(word(RING + 2), 894);
    EXPECT_EQ(screen.word(RING), 894);
    EXPECT_EQ(word(RING + 4 + 892), 892);

    put(10); // for which the client has no room yet
    EXPECT_TRUE(collect().empty());
    write(RING, {12});
    EXPECT_EQ(screen.word(RING), 894) << "that is the client's own position";
    screen.put(DRAWING + DRAWING_COMMAND, ENDS_LISTS);
    collect();
    EXPECT_EQ(word(RING + 2), 10);
    EXPECT_EQ(word(DRAWING + DRAWING_COMMAND), DRAWS_LISTS) << "there is more";
    write(RING, {10});
    collect();
    EXPECT_EQ(word(RING + 2), 18);
    EXPECT_EQ(word(DRAWING + DRAWING_COMMAND), ENDS_LISTS);
    EXPECT_EQ(screen.word(DRAWING + DRAWING_COMMAND), 0);

    write(RING, {14}); // the client still reads when the next list begins
    put(1);
    screen.put(DRAWING + DRAWING_COMMAND, DRAWS_LISTS);
    std::vector<Record> told = collect();
    std::erase_if(told, [&](const Record& record) { return record.address <= RING + 2; });
    EXPECT_EQ(told, (std::vector{Record{RING + 4 + 18, words({18})}}));
}
