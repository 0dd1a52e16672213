// Items of cutting conditions and of fine surfaces. The controller sends both as a stream of words:
//
//     number, units wanted, values of a unit, units, type, word of the item
//     and for each unit: a flag and, unless that is 0, its values, each with one more word behind it
#include <kalep/tuning.h>

#include <algorithm>
#include <cstring>

#include "core/function_ref.h"
#include "core/handle/frame.h"
#include "core/link/stream.h"

using namespace kalep;

namespace
{

constexpr u32 REQUEST_WORDS = QUEUE_DATA_BYTES / sizeof(u32);
constexpr u32 MOST_UNITS = std::extent_v<decltype(RctItem::units)>;
constexpr u8 ALL_UNITS = 0xFF;

constexpr u8 PAIRS = 4; // a type
constexpr u8 VALUE_BYTES[] = {1, 1, 2, 4, 8, 0, 0, 0};

// Of a value, with the one behind it.
constexpr u32 words_of(u8 type)
{
    return type == PAIRS ? 3 : 2;
}

// ---- Reading -----------------------------------------------------------------------------------------

struct WantedItem {
    u16 number;
    i16 units; // the caller's selection, which the controller repeats
    bool has_one_unit;
};

struct SentUnit {
    u32 item, unit; // from 0 on
    u32 item_word;
    u8 type, flag;
    u32 values;
    std::span<const u32> words; // of all values
};

// Takes a unit; false when the caller's record can't hold it.
using Store = FunctionRef<bool(const SentUnit&)>;

// Of the words behind the values, the last place takes all that find no other.
bool store_values(const SentUnit& sent, TuningValues& values, std::span<u32> words)
{
    const u32 bytes = VALUE_BYTES[sent.type], step = words_of(sent.type);
    if (sent.values * bytes > sizeof values) return false;
    for (u32 i = 0; i < sent.values && bytes > 0; ++i) {
        const std::span value = sent.words.subspan(i * step, step);
        std::memcpy(values.bytes + i * bytes, value.data(), bytes);
        words[std::min<u32>(i, words.size() - 1)] = value.back();
    }
    return true;
}

i16 read_units(Stream& stream, u32 item, bool has_one_unit, Store store)
{
    u32 head[4];
    if (i16 ended = stream.read(head)) return ended;
    const i8 values = head[0], units = head[1];
    if (values < 0 || units < 0 || units > i8{MOST_UNITS}) return RC_DATA;
    SentUnit sent{.item = item, .item_word = head[3], .type = static_cast<u8>(head[2] & 7)};

    do {
        u32 flag, words[3 * 0x7F];
        if (i16 ended = stream.read(flag)) return ended;
        sent.flag = static_cast<u8>(flag);
        sent.values = sent.flag ? std::max<i8>(values, 1) : 0;
        sent.words = {words, sent.values * words_of(sent.type)};
        if (i16 ended = stream.read(std::span(words, sent.words.size()))) return ended;
        if (!store(sent)) return RC_DATA;
    } while (!has_one_unit && ++sent.unit < static_cast<u32>(units));
    return RC_OK;
}

// Skips what was not asked for.
template <typename IsWanted>
i16 skip_to(Stream& stream, bool& skipped, IsWanted is_wanted)
{
    for (u32 word;; skipped = true) {
        if (i16 ended = stream.read(word)) return ended;
        if (is_wanted(word)) return RC_OK;
    }
}

i16 read_items(HandleRecord& record, const Question& question, std::span<const WantedItem> wanted,
               Store store)
{
    Stream stream(record, question);
    if (stream.result() != RC_OK) return stream.result();
    i16 result = RC_OK;
    bool skipped = false;
    for (u32 i = 0; i < wanted.size() && result == RC_OK; ++i) {
        const WantedItem& item = wanted[i];
        result = skip_to(stream, skipped, [&](u32 word) { return static_cast<u16>(word) == item.number; });
        if (result == SESSION_ENDED) {
            result = stream.end();
            break;
        }
        if (result == RC_OK)
            result = skip_to(stream, skipped, [&](u32 word) { return static_cast<i8>(word) == item.units; });
        if (result == RC_OK) result = read_units(stream, i, item.has_one_unit, store);
        if (result == SESSION_ENDED) result = RC_DATA;
    }
    return skipped ? i16{RC_DATA} : result;
}

// ---- Writing -----------------------------------------------------------------------------------------

struct Words {
    u32 words[REQUEST_WORDS];
    u32 count = 0;

    template <typename... Values>
    void add(Values... values)
    {
        ((words[count++] = static_cast<u32>(values)), ...);
    }
    operator Input() const { return std::span(words, count); }
};

void add_first_value(Words& words, u8 type, const TuningValues& values)
{
    switch (type) {
    case 0:
    case 1:
        return words.add(static_cast<i8>(values.bytes[0]));
    case 2:
        return words.add(static_cast<i16>(values.words[0]));
    case 3:
        return words.add(values.two_words[0]);
    case PAIRS:
        return words.add(values.pairs[0][0], values.pairs[0][1]);
    }
}

} // namespace

// ---- Cutting conditions ------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_rct_rdItem(u16 handle, u16 num, RctItem* items)
{
    return framed(handle, {items}, [&](HandleRecord& record) -> i16 {
        constexpr u32 MOST_ITEMS = REQUEST_WORDS / 3;
        if (num > MOST_ITEMS) return RC_LENGTH;
        Words words;
        WantedItem wanted[MOST_ITEMS];
        for (u32 i = 0; i < num; ++i) {
            const i8 option = items[i].option, units = items[i].unit;
            words.add(items[i].number, option, units);
            wanted[i] = {items[i].number, units, items[i].unit != ALL_UNITS};
        }
        const auto store = [&](const SentUnit& sent) {
            RctItem& item = items[sent.item];
            const u32 place = item.unit == ALL_UNITS ? sent.unit : item.unit;
            if (place >= MOST_UNITS) return false;
            RctUnit& unit = item.units[place];
            if (!store_values(sent, unit.values, {&unit.word, 1})) return false;
            item.type = sent.type;
            item.word = static_cast<u16>(sent.item_word);
            unit.flag = sent.flag;
            return true;
        };
        const Question question = {.command = 0x2256, .arg1 = num, .data = words};
        return read_items(record, question, {wanted, num}, store);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rct_wrItem(u16 handle, u16 num, const RctItem* items)
{
    return framed(handle, {items}, [&](HandleRecord& record) -> i16 {
        const std::span all(items, num);
        const auto names_no_unit = [](const RctItem& item) { return item.unit >= MOST_UNITS; };
        if (std::ranges::any_of(all, names_no_unit)) return RC_DATA;
        for (const RctItem& item : all) {
            Words words;
            words.add(item.number, item.unit, static_cast<i8>(item.option), item.type);
            add_first_value(words, item.type, item.units[item.unit].values);
            if (i16 failed = ask(record, {.command = 0x2257, .arg1 = 1, .data = words})) return failed;
        }
        return RC_OK;
    });
}

// ---- Fine surfaces -----------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_fss_rditem(u16 handle, u16 num, const u16* items, i16 a, i16 b,
                                           FssItem* records)
{
    return framed(handle, {items, records}, [&](HandleRecord& record) -> i16 {
        constexpr u32 MOST_ITEMS = REQUEST_WORDS - 2;
        if (num < 1 || num > MOST_ITEMS) return RC_LENGTH;
        Words words;
        WantedItem wanted[MOST_ITEMS];
        for (u32 i = 0; i < num; ++i) {
            words.add(items[i]);
            wanted[i] = {items[i], a, false};
        }
        words.add(a, b);
        FssItem* next = records;
        const auto store = [&](const SentUnit& sent) {
            FssItem& unit = *next++;
            if (sent.values > std::size(unit.words)) return false;
            unit.item_word = sent.item_word;
            unit.type = sent.type;
            unit.flag = sent.flag;
            return store_values(sent, unit.values, unit.words);
        };
        const Question question = {.command = 0x22BD, .arg1 = num, .data = words};
        return read_items(record, question, {wanted, num}, store);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_fss_writem(u16 handle, u16 num, const u16* items, i16 a, i16 b,
                                           const FssItem* records)
{
    return framed(handle, {items, records}, [&](HandleRecord& record) -> i16 {
        constexpr u32 MOST_ITEMS = REQUEST_WORDS / 6;
        if (num < 1 || num > MOST_ITEMS) return RC_LENGTH;
        Words words;
        for (u32 i = 0; i < num; ++i) {
            const u8 type = records[i].type;
            words.add(items[i], a, b, type);
            add_first_value(words, type < 10 ? type : type - 10, records[i].values);
        }
        return ask(record, {.command = 0x22BE, .arg1 = items[0], .data = words});
    });
}
