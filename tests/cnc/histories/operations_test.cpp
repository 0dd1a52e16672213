#include <cstring>
#include <numeric>
#include <sstream>

#include <kalep/histories.h>

#include "cnc/histories/operations.h"
#include "core/node_work_area.h"
#include "support/machine.h"

using namespace kalep;
using simulator::Answer;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

namespace
{

using Words = std::vector<u32>;
using Bytes = std::vector<std::byte>;

constexpr u16 READ3 = 0x1044, READ_SAMPLE = 0x2220;
constexpr u16 READ4 = 0x21F9, READ4_OLDER = 0x21A4, READ4_OLDEST = 0x108E;

// "3 5..8 10..14/2" is 3 5 6 7 8 10 12 14.
Words numbers(const std::string& text)
{
    Words numbers;
    std::istringstream words(text);
    for (std::string word; words >> word;) {
        u32 first = 0, last = 0, step = 1;
        if (std::sscanf(word.c_str(), "%u..%u/%u", &first, &last, &step) == 1) last = first;
        for (; first <= last; first += step) numbers.push_back(first);
    }
    return numbers;
}

// Fields of a record as words, and back.
struct WordsLayout {
    explicit WordsLayout(u32 count) : run{static_cast<u16>(count), 4, 'u'} {}
    RecordLayout layout() const { return {{&run, 1}, run.count * 4u}; }
    FieldRun run;
};
Words fields_of(const RecordLayout& layout, const std::byte* record)
{
    Words fields(layout.field_count());
    convert_record(layout, record, WordsLayout(fields.size()).layout(),
                   reinterpret_cast<std::byte*>(fields.data()));
    return fields;
}
Bytes record_of(const RecordLayout& layout, const Words& fields)
{
    Bytes record(layout.size);
    convert_record(WordsLayout(fields.size()).layout(), reinterpret_cast<const std::byte*>(fields.data()),
                   layout, record.data());
    return record;
}

// What a type's records look like: callers' ones behind their length and type, and the controller's packed
// ones.
struct Type {
    u16 kind;
    RecordLayout callers, packed;
};
constexpr Type TYPES[] = {
    {0, "2*u8 5*u16"_record, "7*u16"_record},
    {4, "2*u16 2*u8 4*u16"_record, "u32 2*u16 2*u8 3*u16"_record},
    {5, "10*u16"_record, "u32 9*u16"_record},
    {6, "7*u16"_record, "7*u16"_record},
    {7, "5*u16 2*x8 2*u32 2*u16"_record, "5*u16 2*x8 2*u32 2*u16"_record},
    {8, "6*u16 3*u32 2*u16"_record, "6*u16 3*u32 2*u16"_record},
    {9, "8*u16"_record, "8*u16 256*x8"_record},
    {10, "6*u16 2*u32 2*u16"_record, "u32 5*u16 2*x8 2*u32 2*u16"_record},
    {11, "7*u16 2*x8 2*u32 2*u16"_record, "u32 6*u16 4*x8 2*u32 2*u16"_record},
    {12, "13*u16 2*x8 2*(10*u32 10*u8 2*x8) 2*(32*u32 32*u8)"_record,
     "u32 12*u16 2*(10*u32 10*u8 2*x8) 2*(32*u32 32*u8)"_record},
    {13, "13*u16 66*x8 2*(10*u32 10*u8 2*x8) 2*(32*u32 32*u8)"_record,
     "u32 12*u16 64*x8 2*(10*u32 10*u8 2*x8) 2*(32*u32 32*u8)"_record},
    {21, "u32 4*u16 2*u32 2*u16"_record, "u32 4*u16 2*u32 2*u16"_record},
    {25, "2*u16 2*x8 3*u16"_record, "2*u16 2*x8 3*u16"_record},
    {26, "2*u16 8*u8 6*u16"_record, "2*u16 2*u32 6*u16"_record},
    {27, "2*u8 5*u16 3*u32 u8"_record, "7*u16 3*u32 u8"_record},
    {28, "2*u16 2*x8 3*u16 2*(4*u32 u8)"_record, "2*u16 2*x8 3*u16 2*(4*u32 u8)"_record},
};

// As the controller packs it. Its fields are 1, 2, 3 and so on.
Bytes packed_record(u16 kind)
{
    const auto* type = std::ranges::find(TYPES, kind, &Type::kind);
    const RecordLayout layout = type == std::end(TYPES) ? "5*u16"_record : type->packed;
    Words fields(layout.field_count());
    std::iota(fields.begin(), fields.end(), 1);
    Bytes record = record_of("2*u16"_record, {layout.size + 4, u32{kind} << 2 | 3});
    const Bytes rest = record_of(layout, fields);
    record.insert(record.end(), rest.begin(), rest.end());
    return record;
}

// As older controllers have it: words 2, 3, 4 and so on behind a 40.
Words word_record(u32 kind, u32 length)
{
    Words words(length);
    std::iota(words.begin(), words.end(), 0);
    words[0] = kind << 2;
    words[1] = 40;
    return words;
}

Words short_records(u32 first, u32 last, u32 existing)
{
    Words words;
    for (u32 i = first; i <= last && i < existing; ++i) words.insert(words.end(), {0, 0, i + 1, 0});
    return words;
}

struct Operations : testing::Test {
    Operations()
    {
        record.history_path = 1;
        record.history_counts = {.operations3 = 1000, .operations = 1000};
        node.config.transfer_mode = 4;
    }

    // Answers with records of four words, which are numbered.
    void keep_records(u32 existing)
    {
        machine.controller.on(READ3, [=](const KernelQueueEntry& entry) {
            return entry.arg1 < existing ? answer_of(short_records(entry.arg1, entry.arg2, existing))
                                         : refused(RC_NUMBER);
        });
    }

    // What was read, in the fields of its type.
    std::vector<Words> read_records()
    {
        std::vector<Words> records;
        for (u32 at = 0; at + 4 <= length;) {
            struct {
                u16 length, type;
            } head;
            std::memcpy(&head, buffer + at, sizeof head); // records may begin at any even address
            Words& fields = records.emplace_back(Words{head.length, head.type});
            if (head.type < std::size(TYPES)) {
                const Words more = fields_of(TYPES[head.type].callers, buffer + at + 4);
                fields.insert(fields.end(), more.begin(), more.end());
            }
            at += head.length;
        }
        return records;
    }

    const OperationRecord& first() const { return *reinterpret_cast<const OperationRecord*>(buffer); }

    Machine machine;
    const u16 h = machine.handle();
    HandleRecord& record = machine.record();
    NodeWorkArea& node = *record.node_work_area;
    u16 end = 0, length = 0;
    alignas(4) std::byte buffer[3000] = {};
};

std::vector<Words> all_numbers(const std::vector<std::string>& texts)
{
    std::vector<Words> all;
    for (const std::string& text : texts) all.push_back(numbers(text));
    return all;
}

// ---- Third version -----------------------------------------------------------------------------------

TEST_F(Operations, HaveSixTypesInTheThirdVersion)
{
    Words words;
    const std::pair<u32, u32> kinds[] = {{0, 4}, {4, 6}, {5, 11}, {6, 8}, {26, 17}, {27, 7}};
    for (const auto& [kind, count] : kinds) {
        const Words record = word_record(kind, count);
        words.insert(words.end(), record.begin(), record.end());
    }
    std::memcpy(&words[words.size() - 3], "EMERGENCY ST", 12);
    machine.controller.answer(READ3, answer_of(words));
    end = 6;
    length = sizeof buffer;
    std::ranges::fill(buffer, std::byte{99});
    machine.expect(cnc_rdophistry3(h, 1, &end, &length, buffer), "1044(0, 5)");
    EXPECT_EQ(end, 6);
    EXPECT_EQ(length, 8 + 12 + 24 + 20 + 28 + 24);
    EXPECT_EQ(buffer[length - 4], std::byte{0});
    EXPECT_EQ(buffer[length - 3], std::byte{99}) << "nothing is written there";

    const auto words16 = [&](u32 at, u32 count) {
        const auto* first = reinterpret_cast<const u16*>(buffer + at);
        return Words(first, first + count);
    };
    EXPECT_EQ(words16(0, 4), numbers("8 0 1282 3"));       // bytes 2 and 5
    EXPECT_EQ(words16(8, 6), numbers("12 1 11 2 1031 5")); // bytes 7 and 4
    EXPECT_EQ(words16(20, 12), numbers("24 2 40 2 4 2004 5..10"));
    EXPECT_EQ(words16(44, 9), numbers("20 3 20 2002 3..7"));
    EXPECT_EQ(words16(64, 4), numbers("28 13 40 2"));
    EXPECT_EQ(words16(80, 6), numbers("2011 12..16"));
    const auto& text = reinterpret_cast<const OperationRecord*>(buffer + 92)->data.operation_text;
    EXPECT_EQ(text.code, 2);
    EXPECT_EQ(text.field1, 5);
    EXPECT_EQ(text.field2, 3);
    EXPECT_STREQ(text.text, "EMERGENCY ST");
}

TEST_F(Operations, AreReadUpToTheLastOne)
{
    const struct {
        u32 recorded;
        u16 start, end;
        u16 last;
        u32 requests;
    } cases[] = {
        {1000, 1, 100, 100, 7 + 3}, // 69 and 31 records
        {69, 1, 80, 69, 7},
        {138, 1, 200, 138, 14},
        {75, 70, 75, 75, 1},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.recorded);
        record.history_counts.operations3 = expected.recorded;
        keep_records(expected.recorded);
        const int before = machine.controller.count(READ3);
        end = expected.end;
        length = sizeof buffer;
        EXPECT_EQ(cnc_rdophistry3(h, expected.start, &end, &length, buffer), RC_OK);
        EXPECT_EQ(end, expected.last);
        EXPECT_EQ(length, 8 * (expected.last - expected.start + 1));
        EXPECT_EQ(first().data.operation.code, expected.start);
        EXPECT_EQ(machine.controller.count(READ3) - before, static_cast<int>(expected.requests));
    }
}

TEST_F(Operations, TakeTheRoomThatThereIs)
{
    keep_records(1000);
    const struct {
        u16 room, end, length;
        i16 result;
    } cases[] = {{7, 5, 0, RC_LENGTH}, {8, 1, 8, RC_OK}, {23, 2, 16, RC_OK}};
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.room);
        end = 5;
        length = expected.room;
        EXPECT_EQ(cnc_rdophistry3(h, 1, &end, &length, buffer), expected.result);
        EXPECT_EQ(end, expected.end);
        EXPECT_EQ(length, expected.length);
    }
}

TEST_F(Operations, AreRefusedOutsideOfTheHistory)
{
    for (const auto read : {cnc_rdophistry3, cnc_rdophistry4}) {
        const auto result = [&](u16 start, u16 last) {
            end = last;
            length = sizeof buffer;
            return read(h, start, &end, &length, buffer);
        };
        record.history_path = 1;
        machine.expect(result(0, 5), "", RC_NUMBER);
        machine.expect(result(3, 2), "", RC_NUMBER);
        machine.expect(result(1001, 1002), "", RC_NUMBER);
        EXPECT_EQ(end, 1002);
        record.history_path = 0;
        machine.expect(result(1, 1), "", RC_NOT_AVAILABLE);
    }
    EXPECT_EQ(cnc_rdophistry(h, 1, 2, 0, 0), RC_NOT_AVAILABLE);
    end = 2;
    EXPECT_EQ(cnc_rdophistry2(h, 3, &end, &length, buffer), RC_NUMBER);
    EXPECT_EQ(cnc_rdophistry2(h, 1, &end, &length, buffer), RC_NOT_AVAILABLE);
    EXPECT_EQ(length, 0);
}

TEST_F(Operations, ThatMakeNoSenseEndTheRead)
{
    const Words damaged[] = {{}, {99 << 2, 0, 0, 0}, {0, 0, 0}, {0xFFFFFFFC, 0, 0, 0}};
    for (const Words& words : damaged) {
        machine.controller.answer(READ3, answer_of(words));
        end = 5;
        length = sizeof buffer;
        machine.expect(cnc_rdophistry3(h, 1, &end, &length, buffer), "1044(0, 4)", RC_SYSTEM);
        EXPECT_EQ(end, 5);
        EXPECT_EQ(length, 0);
    }
    // What came before the failure stays.
    int requests = 0;
    machine.controller.on(READ3, [&](const KernelQueueEntry& entry) {
        if (++requests == 8) return refused(RC_PROTECTED);
        return answer_of(Words(4 * (entry.arg2 - entry.arg1 + 1)));
    });
    end = 100;
    length = sizeof buffer;
    EXPECT_EQ(cnc_rdophistry3(h, 1, &end, &length, buffer), RC_PROTECTED);
    EXPECT_EQ(end, 69);
    EXPECT_EQ(length, 69 * 8);
}

TEST_F(Operations, BeyondThoseThatWereWantedAreLeftOut)
{
    machine.controller.answer(READ3, answer_of(Words(4 * 100)));
    end = 2;
    length = sizeof buffer;
    EXPECT_EQ(cnc_rdophistry3(h, 1, &end, &length, buffer), RC_OK);
    EXPECT_EQ(end, 2);
    EXPECT_EQ(length, 16);
}

TEST_F(Operations, OfASampleEndWithItsLastRecords)
{
    record.history_path = 0;
    record.options[LIBOPT_HISTORY_REQUEST_FLAG] = 1;
    const struct {
        u32 existing;
        u16 last, length;
    } cases[] = {{14, 14, 14 * 8}, {11, 11, 11 * 8}, {20, 20, 20 * 8}, {0, 20, 0}};
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.existing);
        machine.controller.on(READ_SAMPLE, [&](const KernelQueueEntry& entry) {
            Answer answer = answer_of(short_records(entry.arg2, entry.arg3, expected.existing));
            if (entry.arg3 >= expected.existing) answer.result = 16;
            return answer;
        });
        end = 20;
        length = sizeof buffer;
        machine.posted();
        machine.expect(cnc_msr_rdhis_ohisrec(h, 3, 1, &end, &length, buffer),
                       expected.existing < 11 ? "2220(2, 0, 10, flags 20)"
                                              : "2220(2, 0, 10, flags 20); 2220(2, 11, 19, flags 20)");
        EXPECT_EQ(end, expected.last);
        EXPECT_EQ(length, expected.length);
    }
}

// ---- Fourth version ----------------------------------------------------------------------------------

TEST_F(Operations, HaveSixteenTypesInTheFourthVersion)
{
    Bytes packed;
    for (const u16 kind : {0, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 21, 25, 26, 27, 28, 99}) {
        Bytes record = packed_record(kind);
        if (kind == 9) std::memcpy(&record[20], "DOOR OPEN", 9);
        if (kind == 13) std::memcpy(&record[32], "OVERHEAT", 8);
        packed.insert(packed.end(), record.begin(), record.end());
    }
    machine.controller.answer(READ4, answer_of(packed));
    end = 17;
    length = sizeof buffer;
    machine.expect(cnc_rdophistry4(h, 1, &end, &length, buffer), "21F9(0, 16, 1984)");
    EXPECT_EQ(end, 17);
    EXPECT_EQ(
        read_records(),
        all_numbers({"16 0 1..7", "20 1 2 1 4 5 3 6..8", "24 2 2 1 3 2004 5..10", "20 3 1 2002 3..7",
                     "28 4 1..9", "32 5 1..11", "276 6 1 2 2003 4..8", "28 7 2 1 3..10", "32 8 2 1 3..11",
                     "456 9 2 1 3 2004 5..181", "520 10 2 1 3 2004 5..181", "28 11 1..9", "16 12 1..5",
                     "28 13 1 2 3 0 0 0 4 0 0 0 2005 6..10", "32 14 1..11", "50 15 1..15", "4 65535"}));
    const auto at = [&](u32 offset) -> const auto& {
        return reinterpret_cast<const OperationRecord*>(buffer + offset)->data;
    };
    EXPECT_STREQ(at(140).message.text, "DOOR OPEN");
    EXPECT_STREQ(at(932).alarm_text_state.text, "OVERHEAT");
    EXPECT_EQ(at(932).alarm_text_state.bytes4[31], 181);
    EXPECT_EQ(at(36).alarm.time.year, 2004);
}

TEST_F(Operations, ComeOneByOneFromOlderControllers)
{
    node.config.transfer_mode = 3;
    const std::pair<u32, u32> kinds[] = {{0, 8},  {4, 9},   {5, 11},  {6, 8},    {7, 10},   {8, 12},
                                         {9, 73}, {10, 11}, {11, 12}, {12, 182}, {13, 198}, {26, 17}};
    machine.controller.on(READ4_OLDEST, [&](const KernelQueueEntry& entry) {
        const auto [kind, count] = kinds[entry.arg1];
        Words words = word_record(kind, count);
        if (kind == 9) std::memcpy(&words[9], "DOOR", 5);
        if (kind == 13) std::memcpy(&words[14], "HOT", 4);
        return answer_of(words);
    });
    end = std::size(kinds);
    length = sizeof buffer;
    EXPECT_EQ(cnc_rdophistry4(h, 1, &end, &length, buffer), RC_OK);
    EXPECT_EQ(end, std::size(kinds));
    EXPECT_EQ(machine.controller.count(READ4_OLDEST), static_cast<int>(std::size(kinds)));
    EXPECT_EQ(machine.controller.count(READ4), 0);
    EXPECT_EQ(read_records(),
              all_numbers({"16 0 2 5 3..7", "20 1 11 2 7 4 5..8", "24 2 40 2 4 2004 5..10",
                           "20 3 20 2002 3..7", "28 4 40 2..9", "32 5 40 2..11", "276 6 40 2 2003 4..8",
                           "28 7 40 2..10", "32 8 40 2..11",
                           "456 9 40 2 4 2004 5..12 14 14..32/2 15..33/2 34..52/2 35..53/2 54..178/4 "
                           "55..179/4 56..180/4 57..181/4",
                           "520 10 40 2 4 2004 5..12 14 30..48/2 31..49/2 50..68/2 51..69/2 70..194/4 "
                           "71..195/4 72..196/4 73..197/4",
                           "28 13 40 2 3..10 2011 12..16"}));
    EXPECT_STREQ(reinterpret_cast<const OperationRecord*>(buffer + 140)->data.message.text, "DOOR");
    EXPECT_STREQ(reinterpret_cast<const OperationRecord*>(buffer + 932)->data.alarm_text_state.text, "HOT");
}

TEST_F(Operations, TellMissingNumbersAndSigns)
{
    Bytes packed;
    for (const u16 kind : {8, 10, 11, 27}) {
        Bytes record = packed_record(kind);
        if (kind == 27)
            record[10] = std::byte{0xFE};
        else
            record[record.size() - 2] = std::byte{0xFF};
        packed.insert(packed.end(), record.begin(), record.end());
    }
    machine.controller.answer(READ4, answer_of(packed));
    end = 4;
    length = sizeof buffer;
    EXPECT_EQ(cnc_rdophistry4(h, 1, &end, &length, buffer), RC_OK);
    EXPECT_EQ(read_records(), all_numbers({"32 5 1..10 65535", "28 7 2 1 3..9 65535", "32 8 2 1 3..10 65535",
                                           "32 14 1..3 65534 5..11"}));
}

TEST_F(Operations, AreAskedAsTheControllerKnowsIt)
{
    record.options[LIBOPT_HISTORY_REQUEST_FLAG] = 1;
    node.config.capability_bits = 0x10;
    record.history_counts = {.operations_extended = 3};
    machine.controller.answer(READ4, refused(RC_NOT_AVAILABLE));
    machine.controller.answer(READ4_OLDER, answer_of(packed_record(21)));
    end = 9;
    length = sizeof buffer;
    machine.expect(cnc_rdophistry4(h, 3, &end, &length, buffer),
                   "21F9(2, 2, 1984, flags 20); 21A4(2, 2, 1984, flags 20)");
    EXPECT_EQ(end, 3);
    EXPECT_EQ(length, 28);

    machine.controller.answer(READ4_OLDER, refused(RC_NOT_AVAILABLE));
    machine.controller.answer(READ4_OLDEST, answer_of(word_record(6, 8)));
    machine.expect(cnc_rdophistry4(h, 3, &end, &length, buffer),
                   "21F9(2, 2, 1984, flags 20); 21A4(2, 2, 1984, flags 20); 108E(2, 2)");
    EXPECT_EQ(length, 20);

    machine.controller.answer(READ4, refused(RC_PROTECTED));
    machine.expect(cnc_rdophistry4(h, 3, &end, &length, buffer), "21F9(2, 2, 1984, flags 20)", RC_PROTECTED);
}

// Work records can be longer than those of the controller: what finds no room is asked for again.
TEST_F(Operations, WaitForTheNextRequestWhereTheWorkAreaIsFull)
{
    const Bytes signal = packed_record(4);
    machine.controller.on(READ4, [&](const KernelQueueEntry& entry) {
        Bytes packed;
        for (u32 i = entry.arg1; i <= entry.arg2 && packed.size() + signal.size() <= entry.arg3; ++i)
            packed.insert(packed.end(), signal.begin(), signal.end());
        return answer_of(packed);
    });
    u32 last = 10, size = 100;
    std::byte work[100];
    work[80] = std::byte{99};
    EXPECT_EQ(read_ophis4_records(record, 1, &last, &size, work), RC_OK);
    EXPECT_EQ(last, 2u);
    EXPECT_EQ(size, 80u);
    EXPECT_EQ(work[80], std::byte{99});
    EXPECT_EQ(work[39], std::byte{0});

    last = 10, size = 39;
    EXPECT_EQ(read_ophis4_records(record, 1, &last, &size, work), RC_LENGTH);
    node.config.transfer_mode = 0;
    machine.controller.answer(READ4_OLDEST, answer_of(word_record(4, 9)));
    EXPECT_EQ(read_ophis4_records(record, 1, &last, &size, work), RC_LENGTH);

    node.config.transfer_mode = 4;
    machine.posted();
    end = 140;
    length = sizeof buffer;
    machine.expect(cnc_rdophistry4(h, 1, &end, &length, buffer), "21F9(0, 139, 1984); 21F9(76, 139, 1984)");
    EXPECT_EQ(end, 140);
    EXPECT_EQ(length, 140 * 20);

    end = 140;
    length = 59;
    EXPECT_EQ(cnc_rdophistry4(h, 5, &end, &length, buffer), RC_OK);
    EXPECT_EQ(end, 6);
    EXPECT_EQ(length, 40);
    length = 19;
    EXPECT_EQ(cnc_rdophistry4(h, 5, &end, &length, buffer), RC_LENGTH);
    EXPECT_EQ(end, 6);
    EXPECT_EQ(length, 19);
}

TEST_F(Operations, ThatMakeNoSenseInTheFourthVersionEndTheRead)
{
    const Bytes whole = packed_record(21);
    Bytes short_head(whole.begin(), whole.begin() + 3), cut(whole.begin(), whole.end() - 1), endless = whole;
    endless[0] = std::byte{3};
    Bytes second_cut = whole;
    second_cut.insert(second_cut.end(), cut.begin(), cut.end());
    const auto read = [&] {
        end = 5;
        length = 1000;
        const i16 result = cnc_rdophistry4(h, 1, &end, &length, buffer);
        EXPECT_EQ(end, 5);
        EXPECT_EQ(length, 1000);
        return result;
    };
    for (const Bytes& packed : {Bytes(), short_head, cut, endless, second_cut}) {
        machine.controller.answer(READ4, answer_of(packed));
        EXPECT_EQ(read(), RC_SYSTEM) << packed.size();
    }
    node.config.transfer_mode = 0;
    for (const Words& words : {Words(), word_record(4, 8), word_record(21, 50), word_record(27, 50)}) {
        machine.controller.answer(READ4_OLDEST, answer_of(words));
        EXPECT_EQ(read(), RC_SYSTEM) << words.size();
    }
}

} // namespace
