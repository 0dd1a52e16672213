#include <algorithm>
#include <array>
#include <cmath>

#include "simulator/controller.h"

namespace kalep::simulator
{

namespace
{

// The library finds a parameter's values in three steps: its number's place in the index gives the
// descriptor, this an offset and the attribute, and a bank the memory where such offsets lie.
constexpr u32 INDEX = 45;
constexpr u32 DESCRIPTORS = 46;
constexpr u32 BANKS = 47;
constexpr u32 STATISTICS = 52;
constexpr u32 DIAGNOSES = 68;
constexpr u32 PATH_CONFIGURATION = 40;
constexpr u32 AXIS_MAP = 41;
constexpr u32 SPINDLE_MAP = 90;

constexpr u32 NUMBERS = 40000;
constexpr u16 NO_ROW = 0xFFFF;
constexpr u32 NO_ELEMENT = 0xFFFFFFFF;

constexpr u32 BANK_START = 0x200000; // the first offset
constexpr CncAddress BANK_MEMORY = cnc_address(0, 0x1000);

constexpr u16 NEEDED = 9968;

// The decimal places with which real values are stored.
constexpr int real_decimals(u32 attribute)
{
    constexpr u32 IN_UNITS = 1u << 21 | 1u << 26; // of an axis, of a path
    return attribute & IN_UNITS ? 8 : 9;
}

struct Statistics {
    u32 count = 0, lowest = 0, highest = 0;

    void add(u32 number)
    {
        if (count++ == 0) lowest = number;
        highest = number;
    }
};

// What a parameter has a value for each of.
u32 count_elements(const Controller& controller, u32 attribute)
{
    if (attribute & PER_AXIS) return controller.get<u32>(0, 8);
    if (attribute & PER_SPINDLE) return controller.get<u32>(0, 52);
    if (attribute & PER_PATH) return controller.get<u32>(0, 32);
    if (attribute & PER_GROUP) return controller.get<u32>(0, 36);
    return 1;
}

u32 value_size(u32 attribute)
{
    constexpr u32 SIZES[] = {1, 1, 2, 4, 8, 1, 1, 1}; // by type
    return SIZES[attribute & 7];
}

void write_value(Controller& controller, CncAddress address, u32 attribute, double value)
{
    const auto integer = static_cast<std::int64_t>(value);
    if ((attribute & 7) == REAL)
        controller.write<f64>(address, value);
    else
        std::memcpy(controller.memory(address, value_size(attribute)), &integer, value_size(attribute));
}

// ---- What the library writes -------------------------------------------------------------------------

// Which element a value is for: one of a path, or of the whole controller with path 0.
struct Selector {
    u8 element; // 0xFF: there is only one
    u8 type;
    u8 path; // from 1 on
    u8 unused;
};
struct WrittenPair {
    i32 value, decimals;
    u32 number;
    Selector selector;
};
struct WrittenDouble {
    f64 value;
    i32 decimals;
    u32 unused;
    u32 number;
    Selector selector;
};

// The element's number in the whole controller.
u32 find_element(const Controller& controller, u32 attribute, const Selector& selector)
{
    const auto& [element, type, path_no, unused] = selector;
    const u32 path = path_no - 1;
    const bool only_one = element == 0xFF;
    if (path_no == 0) return only_one ? 0 : element;
    if (attribute & PER_AXIS && !only_one)
        return controller.get<u32>(AXIS_MAP, 4 * (controller.get<u32>(0, 4) * path + element));
    if (attribute & PER_SPINDLE && !only_one)
        return controller.get<u32>(SPINDLE_MAP, 4 * (controller.get<u32>(166, 20) * path + element));
    if (!only_one || attribute & (PER_AXIS | PER_SPINDLE)) return NO_ELEMENT;
    if (attribute & PER_PATH) return path;
    return attribute & PER_GROUP ? controller.get<u32>(PATH_CONFIGURATION, 56 * path + 40) : 0;
}

template <typename Written>
Answer take_values(Controller& controller, const KernelQueueEntry& entry)
{
    for (i16 i = 0; i < entry.data_length; ++i) {
        Written written;
        std::memcpy(&written, entry.data + sizeof written * i, sizeof written);
        const u16 row = written.number < NUMBERS ? controller.get<u16>(INDEX, 2 * written.number) : NO_ROW;
        if (row == NO_ROW) return refused(RC_NUMBER);
        const auto attribute = controller.get<u32>(DESCRIPTORS, 8 * row + 4);
        const u32 element = find_element(controller, attribute, written.selector);
        if (element >= count_elements(controller, attribute)) return refused(RC_ATTRIBUTE);
        const int places = (attribute & 7) == REAL ? real_decimals(attribute) - written.decimals : 0;
        write_value(controller, controller.parameter(written.number) + value_size(attribute) * element,
                    attribute, written.value * std::pow(10.0, places));
    }
    return {};
}

} // namespace

void Controller::set_parameters(std::vector<Parameter> parameters)
{
    if (std::ranges::find(parameters, NEEDED, &Parameter::number) == parameters.end())
        parameters.push_back({NEEDED, BYTE, {}});
    std::ranges::sort(parameters, {}, &Parameter::number);

    // 0xFFFF: there is no such parameter.
    std::fill_n(memory(table(INDEX), 2 * NUMBERS), 2 * NUMBERS, std::byte{0xFF});
    std::array<Statistics, 2> statistics; // of all parameters and of the settings among them
    u32 size = 0;
    for (u16 row = 0; row < parameters.size(); ++row) {
        const auto& [number, attribute, values] = parameters[row];
        set<u16>(INDEX, 2 * number, row);
        set<u32>(DESCRIPTORS, 8 * row, BANK_START + size, attribute);
        for (u32 i = 0; i < count_elements(*this, attribute); ++i, size += value_size(attribute)) {
            const double value = values.empty() ? 0 : values[std::min<std::size_t>(i, values.size() - 1)];
            write_value(*this, BANK_MEMORY + size, attribute, value);
        }
        statistics[0].add(number);
        if (attribute & SETTING) statistics[1].add(number);
    }
    set<u32>(BANKS, 8, BANK_START, size);
    set<u32>(BANKS, 44, BANK_MEMORY);
    set<Statistics>(STATISTICS, 0, statistics[0], statistics[1]);
}

CncAddress Controller::parameter(u16 number) const
{
    const u16 row = get<u16>(INDEX, 2 * number);
    if (row == NO_ROW) throw std::out_of_range("no parameter " + std::to_string(number));
    return BANK_MEMORY + get<u32>(DESCRIPTORS, 8 * row) - BANK_START;
}

void Controller::furnish_parameters()
{
    on(0x2017, [this](const KernelQueueEntry& entry) {
        return entry.data_type == DATA_QUADS ? take_values<WrittenPair>(*this, entry)
                                             : take_values<WrittenDouble>(*this, entry);
    });
}

void Controller::set_diagnoses(const std::vector<Diagnosis>& diagnoses)
{
    struct Entry {
        i32 value, decimals;
        u32 number, element;
    };
    const u32 rows = diagnoses.size();
    if (rows) set<u32>(DIAGNOSES, 0, rows, rows, diagnoses.front().number, diagnoses.back().number);
    for (u32 row = 0; row < rows; ++row) {
        const u32 place = 28 + 72 * row;
        set<u32>(DIAGNOSES, place, diagnoses[row].number, diagnoses[(row + 1) % rows].number,
                 diagnoses[(row + rows - 1) % rows].number);
        set<u8>(DIAGNOSES, place + 50, diagnoses[row].type, diagnoses[row].kind);
    }

    on(0x1039, [=](const KernelQueueEntry& entry) -> Answer {
        std::vector<Entry> entries(entry.data_length);
        std::memcpy(entries.data(), entry.data, entries.size() * sizeof(Entry));
        for (Entry& wanted : entries) {
            const auto found = std::ranges::find(diagnoses, wanted.number, &Diagnosis::number);
            if (found == diagnoses.end()) return {.status = 3};
            const auto& values = found->values;
            if (!values.empty())
                wanted.value = values[std::min<std::size_t>(wanted.element, values.size() - 1)];
            wanted.decimals = found->type == 0 || found->type > 8 ? 3 : 0;
        }
        return answer_of(entries, DATA_QUADS);
    });
}

} // namespace kalep::simulator
