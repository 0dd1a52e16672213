#include <algorithm>
#include <array>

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

constexpr u32 NUMBERS = 40000;

constexpr u32 BANK_START = 0x200000; // the first offset
constexpr CncAddress BANK_MEMORY = cnc_address(0, 0x1000);

constexpr u16 NEEDED = 9968;

struct Statistics {
    u32 count = 0, lowest = 0, highest = 0;

    void add(u32 number)
    {
        if (count++ == 0) lowest = number;
        highest = number;
    }
};

} // namespace

void Controller::set_parameters(std::vector<Parameter> parameters)
{
    if (std::ranges::find(parameters, NEEDED, &Parameter::number) == parameters.end())
        parameters.push_back({NEEDED, BYTE, {}});
    std::ranges::sort(parameters, {}, &Parameter::number);

    const auto elements = [&](u32 attribute) -> u32 {
        if (attribute & PER_AXIS) return get<u32>(0, 8);
        if (attribute & PER_SPINDLE) return get<u32>(0, 52);
        if (attribute & PER_PATH) return get<u32>(0, 32);
        if (attribute & PER_GROUP) return get<u32>(0, 36);
        return 1;
    };
    const auto write_value = [&](CncAddress address, u32 type, double value) -> u32 {
        const auto integer = static_cast<std::int64_t>(value);
        switch (type) {
        case WORD:
            write<u16>(address, integer);
            return 2;
        case TWO_WORD:
            write<u32>(address, integer);
            return 4;
        case REAL:
            write<f64>(address, value);
            return 8;
        default:
            write<u8>(address, integer);
            return 1;
        }
    };

    // 0xFFFF: there is no such parameter.
    std::fill_n(memory(table(INDEX), 2 * NUMBERS), 2 * NUMBERS, std::byte{0xFF});
    std::array<Statistics, 2> statistics; // of all parameters and of the settings among them
    u32 size = 0;
    for (u16 row = 0; row < parameters.size(); ++row) {
        const auto& [number, attribute, values] = parameters[row];
        set<u16>(INDEX, 2 * number, row);
        set<u32>(DESCRIPTORS, 8 * row, BANK_START + size, attribute);
        for (u32 i = 0; i < elements(attribute); ++i) {
            const double value = values.empty() ? 0 : values[std::min<std::size_t>(i, values.size() - 1)];
            size += write_value(BANK_MEMORY + size, attribute & 7, value);
        }
        statistics[0].add(number);
        if (attribute & SETTING) statistics[1].add(number);
    }
    set<u32>(BANKS, 8, BANK_START, size);
    set<u32>(BANKS, 44, BANK_MEMORY);
    set<Statistics>(STATISTICS, 0, statistics[0], statistics[1]);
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
