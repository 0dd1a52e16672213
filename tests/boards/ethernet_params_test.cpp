#include <gtest/gtest.h>

#include <kalep/ethernet_board.h>

#include "support/boards.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;

namespace
{

constexpr u16 DWORD = 0x8000, WORD = 0x8001, NARROWED = 0x8002; // a u32 that the board has as a u16

struct Field {
    u16 record, block; // its places there
    u16 form;          // or the length of a text
    u32 value = 0;     // 0: any
};
using Fields = std::vector<Field>;

Fields operator+(Fields first, const Fields& second)
{
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

Fields three_times(u16 record_step, u16 block_step, const Fields& first)
{
    Fields fields;
    for (u16 i = 0; i < 3; ++i)
        for (const Field& field : first)
            fields.push_back({static_cast<u16>(field.record + i * record_step),
                              static_cast<u16>(field.block + i * block_step), field.form, field.value});
    return fields;
}

Fields areas(u32 type, const Fields& first, const Fields& listed)
{
    const Fields types = {{96, 96, WORD, type}, {128, 128, WORD, type}, {144, 144, WORD, type}};
    const Fields others = {{12, 16, 64},   {76, 80, NARROWED}, {80, 82, WORD},        {82, 84, WORD},
                           {84, 86, WORD}, {112, 112, WORD},   {160, 160, WORD, type}};
    return types + others + first + three_times(16, 16, listed);
}

const Fields HOSTS =
    three_times(264, 272, {{12, 16, 64}, {76, 80, NARROWED}, {84, 96, 32}, {116, 128, 32}, {148, 160, 128}});

const struct {
    i16 kind;
    u32 size; // of the board's block
    Fields fields;
} LAYOUTS[] = {
    {661,
     301,
     {{12, 16, 13},
      {25, 30, 40},
      {65, 70, 16},
      {81, 86, 40},
      {121, 126, 40},
      {161, 166, 40},
      {201, 206, 32},
      {233, 238, 63}}},
    {2, 22, {{12, 16, NARROWED}, {16, 18, NARROWED}, {20, 20, NARROWED}}},
    {83, 832, HOSTS},
    {5, 512,
     Fields{{12, 16, 17}, {29, 48, 19}} +
         three_times(132, 144, {{48, 80, 64}, {112, 144, NARROWED}, {116, 160, 64}})},
    {6, 82, {{12, 16, 64}, {76, 80, NARROWED}}},
    {667, 82, {{12, 16, 64}, {76, 80, WORD}}},
    {9, 224,
     areas(2, {{100, 100, WORD}, {102, 102, WORD}, {104, 104, DWORD}},
           {{132, 132, WORD}, {134, 134, WORD}, {136, 136, DWORD}, {140, 140, DWORD}})},
    {29, 224,
     areas(4, {{100, 100, WORD}, {104, 104, DWORD}},
           {{132, 132, WORD}, {136, 136, DWORD}, {140, 140, DWORD}})},
    {49, 224, areas(5, {}, {{132, 132, WORD}, {136, 136, DWORD}, {140, 140, DWORD}})},
    {69, 224, areas(0xFFFF, {}, {})},
    {44, 1024, HOSTS + Fields{{804, 832, 32}, {836, 864, 32}, {868, 896, 128}}},
    {13,
     160,
     {{12, 16, NARROWED}, {16, 18, NARROWED}, {20, 32, 32}, {52, 64, 32}, {84, 96, 32}, {116, 128, 32}}},
    {50, 80,
     Fields{{12, 16, NARROWED},
            {16, 18, WORD},
            {18, 20, WORD},
            {20, 24, WORD},
            {22, 26, WORD},
            {24, 28, DWORD}} +
         three_times(16, 16,
                     {{28, 32, DWORD}, {32, 36, DWORD}, {36, 40, WORD}, {38, 42, WORD}, {40, 44, DWORD}})},
    {15, 96, {{12, 16, NARROWED}, {16, 18, NARROWED}, {20, 32, 32}, {52, 64, 32}}},
    {58, 232, three_times(72, 72, {{12, 16, 64}, {76, 80, WORD}, {78, 82, WORD}})},
    {46, 242, three_times(68, 80, {{12, 16, 64}, {76, 80, NARROWED}})},
    {48,
     208,
     {{12, 16, 64},
      {76, 80, NARROWED},
      {80, 82, NARROWED},
      {84, 84, NARROWED},
      {88, 112, 32},
      {120, 144, 32},
      {152, 176, 32}}},
};

struct EthernetParams : testing::Test {
    Machine machine;
    const u16 h = machine.handle();
    Boards boards;
};

} // namespace

TEST_F(EthernetParams, HaveEveryFieldInItsPlace)
{
    for (const auto& [kind, size, fields] : LAYOUTS) {
        u8 record[sizeof(EthParam)] = {};
        std::vector<u8> block(size);
        std::memcpy(&record[2], &kind, 2);
        std::memcpy(&block[2], &kind, 2);
        u32 next = 0x0101;
        for (const auto& [in_record, in_block, form, value] : fields) {
            next += 0x0101;
            const u32 number = value ? value : form == DWORD ? next << 16 | next : next;
            const u32 width = form == DWORD ? 4 : 2;
            if (form < DWORD) {
                std::memset(&record[in_record], next & 0x7F, form - 1);
                std::memset(&block[in_block], next & 0x7F, form - 1);
            } else {
                std::memcpy(&record[in_record], &number, width);
                std::memcpy(&block[in_block], &number, width);
            }
        }
        boards.answer = board_answer(block);
        EthParam read;
        std::memset(&read, 0xA5, sizeof read);
        ASSERT_EQ(eth_rdparam(h, kind, &read), RC_OK) << kind;
        EXPECT_EQ(std::memcmp(&read, record, sizeof read), 0) << kind;

        boards.posted.clear();
        u8 mask[44] = {};
        mask[31] = 9; // nothing that is checked
        ASSERT_EQ(eth_wrparam(h, kind, mask, &read), RC_OK);
        const BoardMessage& sent = boards.posted.at(0);
        EXPECT_EQ(sent.arguments[0], static_cast<u32>(kind));
        const u32 mask_size = kind % 20 == 9 ? 96 : 32;
        ASSERT_EQ(sent.length, mask_size + size) << kind;
        EXPECT_EQ(std::to_integer<u8>(sent.data[31]), 9);
        EXPECT_EQ(std::memcmp(&sent.data[mask_size], block.data(), size), 0) << kind;
    }
}

TEST_F(EthernetParams, KeepTheRecordAfterAFailure)
{
    EthParam param{.kind = 77};
    for (const i16 kind : {0, 4, 91, 660, 668, -1}) {
        machine.expect(eth_rdparam(h, kind, &param), "", RC_DATA);
        EXPECT_EQ(machine.record().detail_error2, 1);
        machine.expect(eth_wrparam(h, kind, reinterpret_cast<u8*>(&param), &param), "", RC_DATA);
    }
    boards.answer = board_answer<u16>({0, 3}); // another kind
    machine.expect(eth_rdparam(h, 2, &param), "board 0001(2)", RC_DATA);
    EXPECT_EQ(machine.record().detail_error2, 2);
    boards.answer = reject_board_message({});
    machine.expect(eth_rdparam(h, 2, &param), "board 0001(2)", RC_REJECTED);
    EXPECT_EQ(param.kind, 77);
}

// Texts that fill their fields, from callers and from the board.
TEST_F(EthernetParams, EndTheirTexts)
{
    EthParam param;
    std::memset(&param, 'A', sizeof param);
    const u8 mask[44] = {};
    EXPECT_EQ(eth_wrparam(h, 15, mask, &param), RC_OK);
    EXPECT_EQ(boards.posted.at(0).data[32 + 32 + 30], std::byte{'A'});
    EXPECT_EQ(boards.posted.at(0).data[32 + 32 + 31], std::byte{});

    std::vector<u8> block(301, 'B');
    block[2] = 1, block[3] = 0;
    boards.answer = board_answer(block);
    EXPECT_EQ(eth_rdparam(h, 1, &param), RC_OK);
    EXPECT_STREQ(param.of.kind1.text1, "BBBBBBBBBBBB");
    EXPECT_STREQ(param.of.kind1.text3, "BBBBBBBBBBBBBBB");
}

TEST_F(EthernetParams, RefuseNumbersThatAreToBeWritten)
{
    const struct {
        i16 kind;
        u8 mask;
        u16 offset;
        u32 good, bad;
        u16 code;
    } cases[] = {
        {2, 0, 12, 5001, 5000, 201},       {22, 1, 16, 0, 1, 202},           {2, 2, 20, 10, 9, 203},
        {3, 1, 76, 65535, 65536, 352},     {3, 7, 340, 65535, 65536, 362},   {3, 13, 604, 65535, 65536, 372},
        {5, 3, 112, 65535, 65536, 412},    {5, 6, 244, 5001, 5000, 422},     {5, 9, 376, 5001, 5000, 432},
        {6, 1, 76, 5001, 5000, 512},       {46, 3, 144, 5001, 5000, 522},    {46, 5, 212, 5001, 5000, 532},
        {667, 1, 76, 0xFFFF000A, 11, 602}, {9, 1, 76, 5001, 5000, 812},      {10, 1, 76, 65535, 65536, 312},
        {10, 7, 340, 65535, 65536, 322},   {10, 13, 604, 65535, 65536, 332}, {13, 0, 12, 65535, 65536, 1101},
        {13, 1, 16, 32767, 32768, 1102},   {14, 0, 12, 65535, 65536, 901},   {14, 4, 28, 65536, 65537, 911},
        {14, 8, 44, 65536, 65537, 921},    {14, 12, 60, 65536, 65537, 931},  {15, 0, 12, 65535, 65536, 1111},
        {15, 1, 16, 65535, 65536, 1112},   {48, 1, 76, 5001, 5000, 702},     {48, 2, 80, 100, 101, 703},
        {48, 2, 80, 10, 9, 703},           {48, 3, 84, 60, 61, 704},
    };
    for (const auto& [kind, place, offset, good, bad, code] : cases) {
        EthParam param{};
        u8 mask[44] = {};
        std::memcpy(reinterpret_cast<u8*>(&param) + offset, &bad, sizeof bad);
        EXPECT_EQ(eth_wrparam(h, kind, mask, &param), RC_OK) << "not to be written";
        mask[place] = 1;
        machine.posted();
        machine.expect(eth_wrparam(h, kind, mask, &param), "", RC_DATA);
        EXPECT_EQ(machine.record().detail_error, 2);
        EXPECT_EQ(machine.record().detail_error2, code);
        std::memcpy(reinterpret_cast<u8*>(&param) + offset, &good, sizeof good);
        EXPECT_EQ(eth_wrparam(h, kind, mask, &param), RC_OK) << code;
    }

    const u8 mask[32] = {1, 1, 1};
    const EthParam param{.of = {.kind2 = {{100, 100, 0}}}};
    EXPECT_EQ(eth_wrparam(h, 2, mask, &param), RC_DATA);
    EXPECT_EQ(machine.record().detail_error2, 202) << "the last one";
}
