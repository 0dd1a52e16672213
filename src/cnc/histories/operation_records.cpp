#include "cnc/histories/operation_records.h"

#include <algorithm>
#include <cstring>

#include "core/text/controller_text.h"

namespace kalep
{

namespace
{

template <LayoutItem... items>
constexpr LayoutItem LAYOUT[] = {items...};

// ---- Types -------------------------------------------------------------------------------------------

// Two words that are 255 where the controller has no number.
template <u16 at>
void mark_missing(std::byte* callers)
{
    u16 numbers[2];
    std::memcpy(numbers, callers + at, sizeof numbers);
    std::ranges::replace(numbers, u16{0x00FF}, u16{0xFFFF});
    std::memcpy(callers + at, numbers, sizeof numbers);
}

template <u16 at>
void extend_sign(std::byte* callers)
{
    const i16 number = static_cast<i8>(callers[at]);
    std::memcpy(callers + at, &number, sizeof number);
}

constexpr TextPlace NO_TEXT{}, MESSAGE{20, 256}, ALARM_TEXT{32, 64};

// number, kind, size, callers_size, callers_size3, year, text, finish, fields, callers
constexpr OperationType TYPES[] = {
    {0, 0, 20, 16, 8, 0, NO_TEXT, nullptr, LAYOUT<copied<u16>(4, 7)>,
     LAYOUT<moved<u8>(4, 4), moved<u8>(5, 6), moved<u16>(6, 8, 5)>},
    {1, 4, 40, 20, 12, 0, NO_TEXT, nullptr,
     LAYOUT<copied<u32>(4), copied<u16>(8, 2), copied<u8>(12, 2), copied<u16>(14, 3)>,
     LAYOUT<moved<u16>(4, 8), moved<u16>(6, 4), moved<u8>(8, 12, 2), copied<u16>(10), moved<u16>(12, 14, 3)>},
    {2, 5, 36, 24, 24, 12, NO_TEXT, nullptr, LAYOUT<copied<u32>(4), copied<u16>(8, 9)>,
     LAYOUT<moved<u16>(4, 8), moved<u16>(6, 4), moved<u16>(8, 10, 8)>},
    {3, 6, 32, 20, 20, 6, NO_TEXT, nullptr, LAYOUT<copied<u16>(4, 7)>},
    {4, 7, 28, 28, 0, 0, NO_TEXT, nullptr, LAYOUT<copied<u16>(4, 5), copied<u32>(16, 2), copied<u16>(24, 2)>},
    {5, 8, 32, 32, 0, 0, NO_TEXT, mark_missing<28>,
     LAYOUT<copied<u16>(4, 6), copied<u32>(16, 3), copied<u16>(28, 2)>},
    {6, 9, 276, 276, 0, 8, MESSAGE, nullptr, LAYOUT<copied<u16>(4, 8), copied<u8>(20, 256)>},
    {7, 10, 40, 28, 0, 0, NO_TEXT, mark_missing<24>,
     LAYOUT<copied<u32>(4), copied<u16>(8, 5), copied<u32>(20, 2), copied<u16>(28, 2)>,
     LAYOUT<moved<u16>(4, 8), moved<u16>(6, 4), moved<u16>(8, 10, 4), moved<u32>(16, 20, 2),
            moved<u16>(24, 28, 2)>},
    {8, 11, 36, 32, 0, 0, NO_TEXT, mark_missing<28>,
     LAYOUT<copied<u32>(4), copied<u16>(8, 6), copied<u32>(24, 2), copied<u16>(32, 2)>,
     LAYOUT<moved<u16>(4, 8), moved<u16>(6, 4), moved<u16>(8, 10, 5), moved<u32>(20, 24, 2),
            moved<u16>(28, 32, 2)>},
    {9, 12, 456, 456, 0, 12, NO_TEXT, nullptr,
     LAYOUT<copied<u32>(4), copied<u16>(8, 12), copied<u32>(32, 10), copied<u8>(72, 10), copied<u32>(84, 10),
            copied<u8>(124, 10), copied<u32>(136, 32), copied<u8>(264, 32), copied<u32>(296, 32),
            copied<u8>(424, 32)>,
     LAYOUT<moved<u16>(4, 8), moved<u16>(6, 4), moved<u16>(8, 10, 11), copied<u8>(32, 424)>},
    {10, 13, 520, 520, 0, 12, ALARM_TEXT, nullptr,
     LAYOUT<copied<u32>(4), copied<u16>(8, 12), copied<u8>(32, 64), copied<u32>(96, 10), copied<u8>(136, 10),
            copied<u32>(148, 10), copied<u8>(188, 10), copied<u32>(200, 32), copied<u8>(328, 32),
            copied<u32>(360, 32), copied<u8>(488, 32)>,
     LAYOUT<moved<u16>(4, 8), moved<u16>(6, 4), moved<u16>(8, 10, 11), moved<u8>(30, 32, 64),
            copied<u8>(96, 424)>},
    {11, 21, 28, 28, 0, 0, NO_TEXT, nullptr,
     LAYOUT<copied<u32>(4), copied<u16>(8, 4), copied<u32>(16, 2), copied<u16>(24, 2)>},
    {12, 25, 16, 16, 0, 0, NO_TEXT, nullptr, LAYOUT<copied<u16>(4, 2), copied<u16>(10, 3)>},
    {13, 26, 28, 28, 28, 16, NO_TEXT, nullptr,
     LAYOUT<copied<u16>(4, 2), copied<u32>(8, 2), copied<u16>(16, 6)>},
    {14, 27, 34, 32, 0, 0, NO_TEXT, extend_sign<8>,
     LAYOUT<copied<u16>(4, 7), copied<u32>(18, 3), copied<u8>(30)>,
     LAYOUT<moved<u8>(4, 4), moved<u8>(5, 6), moved<u16>(6, 8), moved<u8>(8, 10), moved<u16>(10, 12, 3),
            moved<u32>(16, 18, 3), moved<u8>(28, 30)>},
    {15, 28, 50, 50, 0, 0, NO_TEXT, nullptr,
     LAYOUT<copied<u16>(4, 2), copied<u16>(10, 3), copied<u32>(16, 4), copied<u8>(32), copied<u32>(33, 4),
            copied<u8>(49)>},
};
constexpr OperationType OTHER_TYPE{.number = 0xFFFFFFFF, .kind = -1, .size = 4, .callers_size = 4};

// The third version has another type 14.
constexpr OperationType TEXT_TYPE_3{
    .number = 14,
    .kind = 27,
    .size = sizeof(OphisWorkRecord),
    .callers_size3 = 24,
    .callers = LAYOUT<moved<u8>(4, 4), moved<u8>(5, 6), moved<u16>(6, 8), moved<u8>(8, 10, 13)>};

const OperationType& type_in(Version version, u32 number)
{
    return version == Version::third && number == TEXT_TYPE_3.number ? TEXT_TYPE_3 : operation_type(number);
}

// ---- Records of words --------------------------------------------------------------------------------

// Items of the work record from every word, or every nth one, from `first` on.
template <typename T>
constexpr LayoutItem words(u16 to, u8 first, u16 count = 1, u8 nth = 1)
{
    return gathered<T>(to, 4 * first, 4 * nth, count);
}

void shift(u32& word, int bits)
{
    word = static_cast<i32>(word) >> bits;
}

void extend_last_bytes(u32* two_words)
{
    for (int i = 0; i < 2; ++i) two_words[i] = static_cast<i8>(two_words[i]);
}

struct WordRecord {
    i32 kind;
    u8 length, length3; // words, in either version; 0: there is no such record
    const OperationType& type;
    void (*prepare)(u32* words);
    std::span<const LayoutItem> fields; // of the work record
};

constexpr WordRecord WORD_RECORDS[] = {
    {0, 8, 0, TYPES[0], [](u32* w) { shift(w[1], 3); },
     LAYOUT<words<u16>(4, 2), words<u16>(6, 1), words<u16>(8, 3, 5)>},
    {0, 0, 4, TYPES[0], [](u32* w) { w[1] = static_cast<u16>(w[1]) >> 3; },
     LAYOUT<words<u16>(4, 2), words<u16>(6, 1), words<u16>(8, 3)>},
    {4, 9, 6, TYPES[1],
     [](u32* w) {
         shift(w[1], 2);
         ++w[1];
         w[3] ^= w[4]; // what has changed
     },
     LAYOUT<words<u32>(4, 2), words<u16>(8, 1), words<u16>(10, 5), words<u8>(12, 3, 2),
            words<u16>(14, 6, 3)>},
    {5, 11, 11, TYPES[2], [](u32* w) { ++w[3]; },
     LAYOUT<words<u32>(4, 2), words<u16>(8, 1), words<u16>(10, 3, 8)>},
    {6, 8, 8, TYPES[3], [](u32* w) { w[1] = static_cast<u16>(w[1]) >> 1; }, LAYOUT<words<u16>(4, 1, 7)>},
    {7, 10, 0, TYPES[4], [](u32* w) { extend_last_bytes(w + 8); },
     LAYOUT<words<u16>(4, 1, 5), words<u32>(16, 6, 2), words<u16>(24, 8, 2)>},
    {8, 12, 0, TYPES[5], nullptr,
     LAYOUT<words<u16>(4, 1, 6), words<u16>(16, 7), words<u32>(20, 8, 2), words<u16>(28, 10, 2)>},
    {9, 73, 0, TYPES[6], nullptr, LAYOUT<words<u16>(4, 1, 8), moved<u8>(20, 4 * 9, 256)>},
    {10, 11, 0, TYPES[7], [](u32* w) { extend_last_bytes(w + 9); },
     LAYOUT<words<u16>(4, 2), words<u16>(8, 1), words<u16>(10, 3, 4), words<u32>(20, 7, 2),
            words<u16>(28, 9, 2)>},
    {11, 12, 0, TYPES[8], [](u32* w) { extend_last_bytes(w + 10); },
     LAYOUT<words<u16>(4, 2), words<u16>(8, 1), words<u16>(10, 3, 5), words<u32>(24, 8, 2),
            words<u16>(32, 10, 2)>},
    {12, 182, 0, TYPES[9],
     [](u32* w) {
         ++w[3];
         ++w[13];
     },
     LAYOUT<words<u32>(4, 2), words<u16>(8, 1), words<u16>(10, 3, 11), words<u32>(32, 14, 10, 2),
            words<u8>(72, 15, 10, 2), words<u32>(84, 34, 10, 2), words<u8>(124, 35, 10, 2),
            words<u32>(136, 54, 32, 4), words<u8>(264, 55, 32, 4), words<u32>(296, 56, 32, 4),
            words<u8>(424, 57, 32, 4)>},
    {13, 198, 0, TYPES[10],
     [](u32* w) {
         ++w[3];
         ++w[13];
     },
     LAYOUT<words<u32>(4, 2), words<u16>(8, 1), words<u16>(10, 3, 11), moved<u8>(32, 4 * 14, 64),
            words<u32>(96, 30, 10, 2), words<u8>(136, 31, 10, 2), words<u32>(148, 50, 10, 2),
            words<u8>(188, 51, 10, 2), words<u32>(200, 70, 32, 4), words<u8>(328, 71, 32, 4),
            words<u32>(360, 72, 32, 4), words<u8>(488, 73, 32, 4)>},
    {26, 17, 17, TYPES[13], nullptr, LAYOUT<words<u16>(4, 1, 2), words<u8>(8, 3, 8), words<u16>(16, 11, 6)>},
    {27, 0, 7, TEXT_TYPE_3, [](u32* w) { w[1] = static_cast<u16>(w[1]) >> 3; },
     LAYOUT<words<u16>(4, 2), words<u16>(6, 1), words<u16>(8, 3), moved<u8>(10, 4 * 4, 12)>},
};

// ---- Both forms --------------------------------------------------------------------------------------

void fill_work_record(HandleRecord& record, const OperationType& type, std::span<const LayoutItem> fields,
                      std::span<const std::byte> source, WorkRecord& work)
{
    work = {.type = &type, .bytes = {}};
    std::memcpy(work.bytes, &type.number, sizeof type.number);
    copy_by_layout(fields, source, work.bytes);
    if (type.year && source.size() >= type.year + sizeof(u16)) {
        u16 year;
        std::memcpy(&year, work.bytes + type.year, sizeof year);
        year += 2000;
        std::memcpy(work.bytes + type.year, &year, sizeof year);
    }
    if (type.text.size) {
        char text[MESSAGE.size];
        const std::span field(reinterpret_cast<char*>(work.bytes) + type.text.at, type.text.size);
        std::ranges::copy(field, text);
        text_field_to_pc(record, std::string_view(text, strnlen(text, field.size())), field);
    }
}

} // namespace

const OperationType& operation_type(u32 number)
{
    return number < std::size(TYPES) ? TYPES[number] : OTHER_TYPE;
}

u32 read_operation_words(HandleRecord& record, Version version, std::span<u32> words, WorkRecord& work)
{
    if (words.empty()) return 0;
    const i32 kind = static_cast<i32>(words[0]) >> 2;
    const auto length_of = [&](const WordRecord& row) {
        return version == Version::third ? row.length3 : row.length;
    };
    for (const WordRecord& row : WORD_RECORDS) {
        const u32 length = length_of(row);
        if (row.kind != kind || length == 0) continue;
        if (length > words.size()) return 0;
        if (row.prepare) row.prepare(words.data());
        fill_work_record(record, row.type, row.fields, std::as_bytes(words.first(length)), work);
        return length;
    }
    return 0;
}

u32 read_packed_operation(HandleRecord& record, std::span<const std::byte> bytes, WorkRecord& work)
{
    struct {
        u16 length, code;
    } head;
    if (bytes.size() < sizeof head) return 0;
    std::memcpy(&head, bytes.data(), sizeof head);
    if (head.length < sizeof head || head.length > bytes.size()) return 0;
    const auto* type = std::ranges::find(TYPES, head.code >> 2, &OperationType::kind);
    if (type == std::end(TYPES)) type = &OTHER_TYPE;
    fill_work_record(record, *type, type->fields, bytes.first(head.length), work);
    return head.length;
}

bool CallersOperations::add(Version version, const std::byte* work)
{
    u32 number;
    std::memcpy(&number, work, sizeof number);
    const OperationType& type = type_in(version, number);
    const u16 size = version == Version::third ? type.callers_size3 : type.callers_size;
    if (room_.size() - bytes_ < size) return false;
    const std::span callers = room_.subspan(bytes_, size);
    const u16 head[] = {size, static_cast<u16>(number)};
    std::memcpy(callers.data(), head, sizeof head);
    copy_by_layout(type.callers.empty() ? type.fields : type.callers, {work, type.size}, callers);
    if (type.finish) type.finish(callers.data());
    bytes_ += size;
    return true;
}

} // namespace kalep
