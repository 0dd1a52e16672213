#include "pmc/data/parameter_text.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include <kalep/pmc_data.h>
#include <kalep/pmc_programs.h>

#include "pmc/data/groups.h"
#include "pmc/data/reals.h"
#include "pmc/guarded.h"
#include "pmc/information.h"
#include "pmc/signals/ranges.h"

namespace kalep
{

namespace
{

// ---- Sections ----------------------------------------------------------------------------------------

enum Section : u16 {
    START,
    PMC_LINE,
    TIMERS,
    COUNTERS,
    KEEP_RELAYS,
    DATA_CONTROL,
    RELAY_CONTROL,
    DATA,
    EXTRA_RELAYS,
    END,
    FINISHED
};

// Numbers of their first lines. A PMC with many data has all numbers ten times as large.
constexpr i32 FIRST_NUMBERS[] = {0, 0, 600000, 610000, 620000, 630000, 635000, 640000, 690000, 700000};

// Of the range functions; 0 for sections of other contents.
constexpr u16 AREAS[] = {0, 0, PMC_T, PMC_C, PMC_K, 0, 0, PMC_D, PMC_E, 0};

constexpr u16 BITS = 3; // a type of the groups only
constexpr u32 WIDTHS[] = {1, 2, 4, 1, 4, 8};

// Why a line was refused.
enum Fault : u16 {
    GOOD = 0,
    NO_START = 1,
    OTHER_PMC = 1,
    NO_LINE_END = 2,
    NO_PMC = 3,
    WRONG_NAME,
    NO_COMMA,
    NO_UNIT,
    WRONG_UNIT,
    NO_BRACKET,
    NO_NUMBER,
    OUT_OF_ALL_LIMITS,
    OUT_OF_LIMITS,
    IN_NO_SECTION,
    NO_SUCH_GROUP,
    NO_SUCH_FIELD,
    NO_VALUE,
    BAD_TEXT,
    NOT_EIGHT_DIGITS,
    VALUE_REFUSED,
    COUNT_REFUSED,
    GROUP_REFUSED,
    SPECIAL_WITHOUT_BRACKETS,
    SPECIAL_WITHOUT_CODE,
    NOT_A_REAL,
    REAL_OUT_OF_RANGE,
    SMALL_E,
    BAD_CODE,
    NOT_ANSWERED = 0xFFFF // not the line's fault: RC_SYSTEM
};

// The fields of the control sections. Their numbers are those of the bytes in the control area.
enum Field : u16 { COUNT, PARAMETER, TYPE, SIZE, ADDRESS, FIELDS };
constexpr i32 FIELD_OFFSETS[] = {0, 2, 3, 4, 6};
constexpr i32 GROUP_BYTES = 8;

struct Range {
    i32 first, last;
};

struct Item {
    u16 type;
    i32 first, last;
    u16 read_as; // the type that the range functions take
};

// ---- Groups ------------------------------------------------------------------------------------------

struct Groups {
    const PmcGroupTable* table;
    std::vector<PmcGroup> list = {};
    bool loaded = false;
    bool changed = false; // by lines that the PMC has perhaps not taken

    bool load(HandleRecord& record)
    {
        const PmcPath* path = pmc_path(record, -1);
        i32 count = path ? path->*table->most : 0;
        list.resize(count);
        loaded = pmc_read_groups(record, *table, 0, &count, list.data()) == RC_OK;
        if (loaded) list.resize(count);
        changed = false;
        return loaded;
    }
    const PmcGroup* at(i32 byte) const
    {
        const auto found = std::ranges::find_if(list, [=](const PmcGroup& group) {
            return byte >= group.address && byte < group.address + group.size;
        });
        return found != list.end() ? &*found : nullptr;
    }
    std::optional<i32> next(i32 byte) const // the first byte from here on that lies in a group
    {
        if (at(byte)) return byte;
        std::optional<i32> next;
        for (const PmcGroup& group : list)
            if (group.size > 0 && group.address > byte && group.address < next.value_or(INT32_MAX))
                next = group.address;
        return next;
    }
};

// ---- Sessions ----------------------------------------------------------------------------------------

enum class Relays : u8 { none, plain, in_groups }; // how the extra relays are divided

struct Place {
    Section section = START;
    i32 position = 0; // a byte, or in the control sections a group from 0 on
    Field field = COUNT;
};

struct Session : PmcParameterText, Place {
    explicit Session(bool writes) : writes(writes) {}

    bool writes;
    u32 unit_type = 0;
    i32 scale = 1; // of the numbers
    Relays relays = Relays::none;
    std::vector<Range> ranges[FINISHED];
    Groups data{&PMC_DATA_TABLE_GROUPS}, extra{&PMC_EXTRA_RELAY_GROUPS};
    u32 lines = 0; // so far

    // Of the last refusal, told again at the end.
    i16 kept = RC_OK;
    u16 fault = GOOD;
    u32 fault_line = 0;

    i32 first_number(int section) const { return FIRST_NUMBERS[section] * scale; }
    Groups& groups(Section section) { return section == DATA || section == DATA_CONTROL ? data : extra; }
    bool in_groups(Section section) const
    {
        return section == DATA || (section == EXTRA_RELAYS && relays == Relays::in_groups);
    }

    // What stands at a byte; none where no group is. Nothing goes beyond the range that it begins in.
    std::optional<Item> item(Section section, i32 byte)
    {
        u16 type = section == TIMERS || section == COUNTERS ? PMC_WORDS : PMC_BYTES;
        if (in_groups(section)) {
            const PmcGroup* group = groups(section).at(byte);
            if (!group || group->type >= std::size(WIDTHS)) return {};
            type = group->type;
        }
        Item item{type, byte, static_cast<i32>(byte + WIDTHS[type] - 1),
                  type == BITS ? u16{PMC_BYTES} : type};
        if (section != DATA && section != EXTRA_RELAYS) return item;
        for (const auto& [first, last] : ranges[section])
            if (byte >= first && byte <= last && item.last > last) {
                item.last = last;
                item.read_as = PMC_BYTES;
            }
        return item;
    }
};

// ---- Beginning and ending ----------------------------------------------------------------------------

const char* name_of_model(u32 model, u32 unit_type)
{
    switch (model) {
    case 10:
        return unit_type == 1 ? "KRC-A-L" : "KRA-A";
    case 11:
    case 12:
        return "KRA-A";
    case 13:
        return unit_type == 1 ? "LM-D-L" : "LM-D";
    case 14:
        return "LM-D";
    case 15:
    case 16:
    case 17:
    case 18:
    case 20:
        return "KRA-B";
    case 19:
        return "LM-F-L";
    default:
        return "";
    }
}

// Empty for a PMC that refuses to tell it.
i16 read_pmc_name(HandleRecord& record, u32 unit_type, std::string& name)
{
    PmcProgramType type;
    const PmcReply reply =
        pmc_ask_patiently(record, {.code = 0x14, .params = {pmc_current_scope(record)}}, type);
    if (reply.is_unanswered()) return reply;
    u32 model = 0;
    if (reply == RC_OK) std::memcpy(&model, &type, sizeof model);
    name = name_of_model(model, unit_type);
    return RC_OK;
}

// The PMC's refusal of the permission, as callers see it.
i16 permission_result(const PmcHandleWorkArea& area, bool writes, i16 result)
{
    if (result == RC_OK || (result == RC_PMC_CODE_18 && !writes)) return RC_OK;
    if (result != RC_PMC_CODE_18 || area.detail1 != 3) return RC_SYSTEM;
    switch (area.detail2) {
    case 4:
    case 5:
        return RC_CNC_CODE_9;
    case 6:
    case 7:
        return RC_REJECTED;
    default:
        return RC_SYSTEM;
    }
}

bool find_ranges(HandleRecord& record, Session& session)
{
    for (int section = TIMERS; section < END; ++section) {
        if (!AREAS[section] || (section == EXTRA_RELAYS && session.unit_type == SAFETY_PMC)) continue;
        PmcAreaList list;
        if (pmc_rdpmcinfo_impl(record, AREAS[section], list)) return false;
        for (u32 i = 0; i < list.count; ++i)
            session.ranges[section].push_back(
                {static_cast<i32>(list.areas[i].first), static_cast<i32>(list.areas[i].last)});
    }
    return true;
}

Relays divided_relays(HandleRecord& record, u32 unit_type)
{
    constexpr i32 SETTINGS = 906; // a keep relay
    std::byte settings{};
    if (unit_type != 1 || pmc_rdpmcrng_impl(record, {PMC_K, PMC_BYTES, SETTINGS, SETTINGS}, {&settings, 1}))
        return Relays::none;
    if ((settings & std::byte{8}) != std::byte{}) return Relays::none;
    return (settings & std::byte{0x80}) != std::byte{} ? Relays::in_groups : Relays::plain;
}

i16 begin(HandleRecord& record, bool writes)
{
    constexpr u32 PARAMETERS = 17; // an object of the PMC
    constexpr u32 TO_READ = 15, TO_WRITE = 11;
    constexpr i32 MANY_DATA = 20000;
    PmcHandleWorkArea& area = *record.pmc_handle_area;
    const PmcPath* path = pmc_enter(record);
    if (area.parameter_text) return RC_BUSY;
    if (!path) return RC_NOT_AVAILABLE;
    const i16 permission = pmc_check_object(record, PARAMETERS, writes ? TO_WRITE : TO_READ, {}, 0);
    if (i16 refused = permission_result(area, writes, permission)) return refused;

    auto session = std::make_unique<Session>(writes);
    session->unit_type = path->unit_type;
    if (!find_ranges(record, *session)) return RC_SYSTEM;
    const auto& data = session->ranges[DATA];
    if (!data.empty() && data.back().last >= MANY_DATA) session->scale = 10;
    session->relays = divided_relays(record, session->unit_type);
    area.parameter_text = session.release();
    return RC_OK;
}

// What a call begins with. `session`: the one that it goes on with.
i16 resume(HandleRecord& record, bool writes, i32 length, Session*& session)
{
    const PmcPath* path = pmc_enter(record);
    session = static_cast<Session*>(record.pmc_handle_area->parameter_text);
    if (!session || session->writes != writes) return RC_NOT_AVAILABLE;
    if (session->section == FINISHED) return RC_END_OF_DATA;
    if (length < 1) return RC_LENGTH;
    if (path && path->unit_type == session->unit_type) return RC_OK;
    session->fault = OTHER_PMC;
    session->kept = RC_PATH;
    return RC_PATH;
}

// ---- Reading -----------------------------------------------------------------------------------------

std::string binary(u8 value)
{
    std::string text;
    for (int bit = 7; bit >= 0; --bit) text += static_cast<char>('0' + (value >> bit & 1));
    return text;
}

template <typename T>
std::string hex(T value)
{
    char text[2 * sizeof value + 1];
    std::snprintf(text, sizeof text, "%0*llX", static_cast<int>(2 * sizeof value),
                  static_cast<unsigned long long>(value));
    return text;
}

std::string real(double value, int digits, const std::string& bits)
{
    const std::string text = real_to_text(value, digits);
    return (std::isfinite(value) ? text : "(" + text + ")") + " (" + bits + ")";
}

std::string value_text(Section section, u16 type, const std::byte (&bytes)[8])
{
    const auto as = [&]<typename T>(T value) {
        std::memcpy(&value, bytes, sizeof value);
        return value;
    };
    if (section == TIMERS || section == COUNTERS) return std::to_string(as(u16{}));
    if (section == KEEP_RELAYS) return binary(as(u8{}));
    switch (type) {
    case PMC_BYTES:
        return std::to_string(as(i8{}));
    case PMC_WORDS:
        return std::to_string(as(i16{}));
    case PMC_LONGS:
        return std::to_string(as(i32{}));
    case BITS:
        return binary(as(u8{}));
    case PMC_REALS:
        return real(as(float{}), 7, hex(as(u32{})));
    default:
        return real(as(double{}), 15, hex(as(std::uint64_t{})));
    }
}

// Lines have an even length.
std::string line_of(const std::string& text)
{
    return text + (text.size() % 2 == 0 ? " \n" : "\n");
}

std::string line_of(i32 number, const std::string& value)
{
    return line_of("N" + std::to_string(number) + " P" + value);
}

// Goes to the next thing to tell, from this byte of the section on. False when the PMC does not answer.
bool go_to(HandleRecord& record, Session& session, int section, i32 byte = 0)
{
    session.field = COUNT;
    for (;; ++section, byte = 0) {
        session.section = static_cast<Section>(section);
        session.position = byte;
        if (section < TIMERS || section >= END) return true;
        if (section == DATA_CONTROL || (section == RELAY_CONTROL && session.relays == Relays::in_groups))
            return session.groups(session.section).load(record);
        if (section == RELAY_CONTROL || (section == EXTRA_RELAYS && session.relays == Relays::none)) continue;

        std::optional<i32> next;
        if (session.in_groups(session.section)) {
            Groups& groups = session.groups(session.section);
            if (byte == 0 && !groups.load(record)) return false;
            next = groups.next(byte);
        } else {
            for (const auto& [first, last] : session.ranges[section])
                if (byte <= last) next = std::min(next.value_or(INT32_MAX), std::max(byte, first));
        }
        if (next) return session.position = *next, true;
    }
}

// The line for where the session stands; empty when the PMC does not tell its value.
std::string next_value_line(HandleRecord& record, Session& session, i32& last)
{
    const Section section = session.section;
    const i32 first = session.first_number(section);
    if (section == DATA_CONTROL || section == RELAY_CONTROL) {
        const auto& list = session.groups(section).list;
        if (session.field == COUNT) return line_of(first, std::to_string(list.size()));
        const auto& [address, size, type, parameter] = list[session.position];
        const std::string values[] = {"", binary(static_cast<u8>(parameter)), std::to_string(type),
                                      std::to_string(size), std::to_string(address)};
        return line_of(first + GROUP_BYTES * session.position + FIELD_OFFSETS[session.field],
                       values[session.field]);
    }
    const std::optional<Item> item = session.item(section, session.position);
    if (!item) return "";
    std::byte value[8] = {};
    last = item->last;
    if (pmc_rdpmcrng_impl(record, {AREAS[section], item->read_as, item->first, item->last}, value)) return "";
    return line_of(first + session.position, value_text(section, item->type, value));
}

i16 next_line(HandleRecord& record, Session& session, i32& last, std::string& line)
{
    const u32 unit_type = session.unit_type;
    std::string name;
    switch (session.section) {
    case START:
        line = "%\n";
        return RC_OK;
    case PMC_LINE:
        if (i16 failed = read_pmc_name(record, unit_type, name)) return failed;
        line = line_of("(PMC=" + name + ",MSID=" + std::to_string(unit_type) + ")");
        return RC_OK;
    case END:
        line = "%";
        return RC_OK;
    default:
        line = next_value_line(record, session, last);
        return line.empty() ? RC_SYSTEM : RC_OK;
    }
}

bool go_on(HandleRecord& record, Session& session, i32 last)
{
    if (session.section != DATA_CONTROL && session.section != RELAY_CONTROL)
        return last < 0 ? go_to(record, session, session.section + 1)
                        : go_to(record, session, session.section, last + 1);
    const i32 groups = session.groups(session.section).list.size();
    if (session.field != COUNT && session.field != ADDRESS) {
        session.field = static_cast<Field>(session.field + 1);
        return true;
    }
    if (session.field == ADDRESS) ++session.position;
    session.field = PARAMETER;
    return session.position < groups || go_to(record, session, session.section + 1);
}

// ---- Writing -----------------------------------------------------------------------------------------

std::string without_spaces(std::string_view text)
{
    std::string result(text);
    std::erase(result, ' ');
    return result;
}

// Takes the next line, without its end. A "%" ends a line, too, but not the first one.
u16 take_line(std::string_view text, bool first, std::string_view& line, i32& taken)
{
    constexpr std::size_t LONGEST = 65;
    const std::size_t end = text.substr(0, LONGEST).find_first_of(first ? "\n" : "\n%");
    if (end == text.npos) return NO_LINE_END;
    line = text.substr(0, end + (text[end] == '%'));
    taken = end + 1;
    return GOOD;
}

// RC_LENGTH for a line that ends too early, RC_DATA with the fault of another one.
i16 check_pmc_line(HandleRecord& record, const Session& session, std::string_view line, u16& fault)
{
    std::string name;
    if (i16 failed = read_pmc_name(record, session.unit_type, name)) return failed;
    const std::string unit = std::to_string(session.unit_type);
    const struct {
        std::string_view text;
        Fault fault;
    } parts[] = {{"(PMC=", NO_PMC},  {name, WRONG_NAME}, {",", NO_COMMA},
                 {"MSID=", NO_UNIT}, {unit, WRONG_UNIT}, {")", NO_BRACKET}};
    for (const auto& part : parts) {
        if (line.size() < part.text.size()) return RC_LENGTH;
        if (!line.starts_with(part.text)) return fault = part.fault, RC_DATA;
        line.remove_prefix(part.text.size());
    }
    return RC_OK;
}

struct Value {
    std::string_view text; // infinite reals and those that are no numbers have brackets
    std::string_view code; // a real number's bits, with their brackets
};

u16 split(std::string_view line, i32& number, Value& value)
{
    if (!line.starts_with('N')) return NO_NUMBER;
    const auto [end, error] = std::from_chars(line.data() + 1, line.data() + line.size(), number);
    if (error == std::errc::invalid_argument) return NO_NUMBER;
    if (error != std::errc()) return OUT_OF_ALL_LIMITS;
    std::string_view rest = line.substr(end - line.data());
    if (!rest.starts_with('P') || rest.size() < 2) return NO_VALUE;
    rest.remove_prefix(1);
    const std::size_t code = std::min(rest.find('(', 1), rest.size());
    value = {rest.substr(0, code), rest.substr(code)};
    if (value.text.starts_with('(') && !value.text.ends_with(')')) return BAD_TEXT;
    const bool good = value.code.empty() || (value.code.size() > 2 && value.code.ends_with(')'));
    return good ? GOOD : BAD_CODE;
}

using Bytes = std::byte[8];

template <typename T>
u16 put(T value, Bytes& bytes)
{
    std::memcpy(bytes, &value, sizeof value);
    return GOOD;
}

u16 read_binary(std::string_view text, Bytes& bytes)
{
    if (text.size() != 8) return NOT_EIGHT_DIGITS;
    if (text.find_first_not_of("01") != text.npos) return BAD_TEXT;
    u8 value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value, 2);
    return put(value, bytes);
}

// Of so many bytes, with a sign or without.
u16 read_integer(std::string_view text, u32 width, Bytes& bytes)
{
    std::int64_t value = 0;
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end != text.data() + text.size()) return BAD_TEXT;
    const std::int64_t values = std::int64_t{1} << 8 * width;
    return value >= -values / 2 && value < values ? put(value, bytes) : u16{BAD_TEXT};
}

// A real number is that of its code, unless the text beside it tells another one.
template <typename T, typename Bits>
u16 read_real(const Value& written, int digits, Bytes& bytes)
{
    std::string_view text = written.text;
    const bool special = text.starts_with('(');
    if (special) text = text.substr(1, text.size() - 2);
    if (text.find('e') != text.npos) return SMALL_E;
    const bool has_mark = text.find('#') != text.npos;
    if (has_mark && !special) return SPECIAL_WITHOUT_BRACKETS;
    if (special && !has_mark) return NO_VALUE;
    if (special && written.code.empty()) return SPECIAL_WITHOUT_CODE;
    if (!written.code.empty()) {
        const std::string_view code = written.code.substr(1, written.code.size() - 2);
        Bits bits = 0;
        if (code.size() != 2 * sizeof bits) return BAD_CODE;
        const auto end = std::from_chars(code.data(), code.data() + code.size(), bits, 16).ptr;
        if (end != code.data() + code.size()) return sizeof bits == 4 ? BAD_TEXT : BAD_CODE;
        if (real_to_text(std::bit_cast<T>(bits), digits) == text) return put(bits, bytes);
    }
    const std::optional<double> value = text_to_real(text);
    if (!value) return has_mark ? NOT_A_REAL : BAD_TEXT;
    if (!(std::abs(*value) <= std::numeric_limits<T>::max())) return REAL_OUT_OF_RANGE;
    return put(static_cast<T>(*value), bytes);
}

u16 read_value(const Value& value, bool is_binary, u16 type, Bytes& bytes)
{
    if (is_binary || type == BITS)
        return value.code.empty() ? read_binary(value.text, bytes) : u16{NOT_EIGHT_DIGITS};
    if (type == PMC_REALS) return read_real<float, u32>(value, 7, bytes);
    if (type == PMC_DOUBLES) return read_real<double, std::uint64_t>(value, 15, bytes);
    return read_integer(value.text, WIDTHS[type], bytes);
}

// Fields of a group are gathered; its address, the last one, hands it to the PMC.
u16 write_control(HandleRecord& record, Groups& groups, i32 position, const Value& value)
{
    if (!groups.loaded && !groups.load(record)) return NOT_ANSWERED;
    Bytes bytes{};
    const auto number = [&] {
        u16 number;
        std::memcpy(&number, bytes, sizeof number);
        return number;
    };
    if (position == 0) {
        if (u16 fault = read_integer(value.text, 2, bytes)) return fault;
        if (number() == groups.list.size()) return GOOD;
        if (pmc_set_group_count(record, *groups.table, number())) return COUNT_REFUSED;
        return groups.load(record) ? GOOD : NOT_ANSWERED;
    }
    const i32 group = position / GROUP_BYTES;
    const auto* const field =
        std::ranges::find(FIELD_OFFSETS + 1, std::end(FIELD_OFFSETS), position % GROUP_BYTES);
    if (group >= static_cast<i32>(groups.list.size())) return NO_SUCH_GROUP;
    if (field == std::end(FIELD_OFFSETS)) return NO_SUCH_FIELD;
    const bool is_parameter = field == FIELD_OFFSETS + PARAMETER;
    if (u16 fault = read_value(value, is_parameter, PMC_WORDS, bytes)) return fault;
    PmcGroup& written = groups.list[group];
    u16* const fields[] = {nullptr, &written.parameter, &written.type, &written.size, &written.address};
    *fields[field - FIELD_OFFSETS] = number();
    if (field != FIELD_OFFSETS + ADDRESS) return GOOD;
    switch (pmc_write_groups(record, *groups.table, {group, {&written, 1}})) {
    case RC_OK:
        return GOOD;
    case RC_DATA:
    case RC_NUMBER:
    case RC_UNKNOWN:
        return GROUP_REFUSED;
    default:
        return NOT_ANSWERED;
    }
}

u16 write_value(HandleRecord& record, Session& session, std::string_view line)
{
    i32 number;
    Value value;
    if (u16 fault = split(line, number, value)) return fault;
    if (number < 100000 * session.scale || number >= 1000000 * session.scale) return OUT_OF_ALL_LIMITS;
    if (number < session.first_number(TIMERS) || number >= session.first_number(END)) return OUT_OF_LIMITS;
    int in = TIMERS;
    while (number >= session.first_number(in + 1)) ++in;
    const Section section = static_cast<Section>(in);
    const i32 position = number - session.first_number(in);
    Groups& groups = session.groups(section);
    if (section == DATA_CONTROL || section == RELAY_CONTROL) {
        const u16 fault = write_control(record, groups, position, value);
        groups.changed = true;
        return fault;
    }
    if (session.in_groups(section) && (!groups.loaded || groups.changed) && !groups.load(record))
        return NOT_ANSWERED;
    const std::optional<Item> item = session.item(section, position);
    if (!item) return GOOD; // the PMC has nothing there
    Bytes bytes{};
    if (u16 fault = read_value(value, section == KEEP_RELAYS, item->type, bytes)) return fault;
    const std::span data(bytes, item->last - item->first + 1);
    const PmcRange range{AREAS[section], item->read_as, item->first, item->last};
    if (pmc_wrpmcrng_impl(record, range, data, PmcWriteClass::usual)) return VALUE_REFUSED;
    // One of the keep relays tells how the extra relays are divided, whose lines follow.
    if (section == KEEP_RELAYS) session.relays = divided_relays(record, session.unit_type);
    return GOOD;
}

// RC_DATA with a fault for a line that was refused.
i16 write_line(HandleRecord& record, Session& session, std::string_view text, i32& taken)
{
    const u32 lines = session.lines;
    if (lines == 0 && text.size() < 2) return RC_LENGTH;
    std::string_view line;
    u16 fault = take_line(text, lines == 0, line, taken);
    if (fault == GOOD) {
        const std::string content = without_spaces(line);
        if (lines == 0) {
            fault = content == "%" ? GOOD : NO_START;
        } else if (lines == 1) {
            if (i16 failed = check_pmc_line(record, session, content, fault); failed && !fault) return failed;
        } else if (content.starts_with('%')) {
            session.section = FINISHED;
        } else if (session.section != FINISHED) {
            fault = write_value(record, session, content);
        }
    }
    if (fault == GOOD) return RC_OK;
    if (fault == NOT_ANSWERED) return RC_SYSTEM;
    session.fault = fault;
    return RC_DATA;
}

} // namespace

// ---- Calls -------------------------------------------------------------------------------------------

i16 pmc_rdprmstart_impl(HandleRecord& record)
{
    return begin(record, false);
}

i16 pmc_wrprmstart_impl(HandleRecord& record)
{
    return begin(record, true);
}

i16 pmc_rdpmcparam_impl(HandleRecord& record, i32* length, char* text)
{
    Session* session;
    if (i16 refused = resume(record, false, *length, session)) return refused;
    const i32 room = *length;
    *text = '\0';
    *length = 0;
    while (session->section != FINISHED) {
        i32 last = -1;
        std::string line;
        if (i16 failed = next_line(record, *session, last, line)) return failed;
        const i32 bytes = line.size();
        if (bytes > room - *length) return *length > 0 ? RC_OK : RC_LENGTH;
        const Place place = *session;
        if (!go_on(record, *session, last)) {
            static_cast<Place&>(*session) = place; // the line is read again
            return RC_SYSTEM;
        }
        *length += line.copy(text + *length, bytes);
        ++session->lines;
    }
    return RC_OK;
}

i16 pmc_wrpmcparam_impl(HandleRecord& record, i32* length, const char* text)
{
    Session* session;
    PmcHandleWorkArea& area = *record.pmc_handle_area;
    i16 result = resume(record, true, *length, session);
    const std::string_view offered(text, std::max(*length, 0));
    i32 done = 0;
    while (result == RC_OK && done < static_cast<i32>(offered.size())) {
        i32 taken = 0;
        result = write_line(record, *session, offered.substr(done), taken);
        if (result != RC_OK) break;
        ++session->lines;
        done += taken;
    }
    if (session) *length = done;
    if (result == RC_LENGTH && done > 0) return RC_OK;
    if (result != RC_DATA && result != RC_PATH) return result;
    session->kept = result;
    session->fault_line = result == RC_DATA ? session->lines : 0;
    area.detail1 = session->fault;
    area.detail2 = static_cast<u16>(session->fault_line);
    return result;
}

i16 pmc_end_parameter_text(HandleRecord& record)
{
    pmc_enter(record);
    PmcHandleWorkArea& area = *record.pmc_handle_area;
    const std::unique_ptr<Session> session(
        static_cast<Session*>(std::exchange(area.parameter_text, nullptr)));
    if (!session) return RC_NOT_AVAILABLE;
    if (session->kept) {
        area.detail1 = session->fault;
        area.detail2 = static_cast<u16>(session->fault_line);
    }
    return session->kept;
}

} // namespace kalep

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL pmc_rdprmstart(u16 handle)
{
    return framed<pmc_rdprmstart_impl>(handle);
}

KALEP_EXPORT i16 KALEP_CALL pmc_rdpmcparam(u16 handle, i32* length, char* text)
{
    return framed<pmc_rdpmcparam_impl>(handle, length, text);
}

KALEP_EXPORT i16 KALEP_CALL pmc_rdprmend(u16 handle)
{
    return framed<pmc_end_parameter_text>(handle);
}

KALEP_EXPORT i16 KALEP_CALL pmc_wrprmstart(u16 handle)
{
    return framed<pmc_wrprmstart_impl>(handle);
}

KALEP_EXPORT i16 KALEP_CALL pmc_wrpmcparam(u16 handle, i32* length, const char* text)
{
    return framed<pmc_wrpmcparam_impl>(handle, length, text);
}

KALEP_EXPORT i16 KALEP_CALL pmc_wrprmend(u16 handle)
{
    return framed<pmc_end_parameter_text>(handle);
}
