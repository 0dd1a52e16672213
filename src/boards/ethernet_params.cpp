#include "boards/ethernet_params.h"

#include <algorithm>
#include <cstring>

#include "boards/board_records.h"
#include "core/handle/frame.h"

namespace kalep
{

namespace
{

// ---- Groups of kinds ---------------------------------------------------------------------------------

// A number that is refused when it is to be written: it is 0 or lies in a range.
struct Check {
    u8 mask;    // its place there
    u16 offset; // in the caller's record
    u16 code;   // the detail word
    u32 first, last;
    u8 width = 4;
};

constexpr u32 PORT = 5001, MAX = 0xFFFF;
constexpr Check CHECKS_2[] = {{0, 12, 201, PORT, MAX}, {1, 16, 202, PORT, MAX}, {2, 20, 203, 10, MAX}};
constexpr Check CHECKS_3[] = {{1, 76, 352, 0, MAX}, {7, 340, 362, 0, MAX}, {13, 604, 372, 0, MAX}};
constexpr Check CHECKS_5[] = {{3, 112, 412, PORT, MAX}, {6, 244, 422, PORT, MAX}, {9, 376, 432, PORT, MAX}};
constexpr Check CHECKS_6[] = {{1, 76, 512, PORT, MAX}, {3, 144, 522, PORT, MAX}, {5, 212, 532, PORT, MAX}};
constexpr Check CHECKS_7[] = {{1, 76, 602, 0, 10, 2}};
constexpr Check CHECKS_9[] = {{1, 76, 812, PORT, MAX}};
constexpr Check CHECKS_10[] = {{1, 76, 312, 0, MAX}, {7, 340, 322, 0, MAX}, {13, 604, 332, 0, MAX}};
constexpr Check CHECKS_13[] = {{0, 12, 1101, 0, MAX}, {1, 16, 1102, 0, 0x7FFF}};
constexpr Check CHECKS_14[] = {
    {0, 12, 901, 0, MAX}, {4, 28, 911, 0, 0x10000}, {8, 44, 921, 0, 0x10000}, {12, 60, 931, 0, 0x10000}};
constexpr Check CHECKS_15[] = {{0, 12, 1111, 0, MAX}, {1, 16, 1112, 0, MAX}};
constexpr Check CHECKS_48[] = {{1, 76, 702, PORT, MAX}, {2, 80, 703, 10, 100}, {3, 84, 704, 0, 60}};

constexpr u32 RECORD_HEAD = 12, BLOCK_HEAD = 16, MAX_BLOCK = 1024;

struct Group {
    i16 kinds[6];
    RecordLayout record, block; // behind their heads
    std::span<const Check> checks = {};
    bool has_areas = false;
};

constexpr Group GROUPS[] = {
    {{1, 21, 41, 61, 81, 661}, "t13 t40 t16 3*t40 t32 t63"_record, "t14 t40 t16 3*t40 t32 t63"_record},
    {{2, 22, 42, 62, 82}, "3*u32"_record, "3*u16"_record, CHECKS_2},
    {{3, 23, 43, 63, 83},
     "3*(t64 u32 4*x8 2*t32 t128)"_record,
     "3*(t64 u16 14*x8 2*t32 t128)"_record,
     CHECKS_3},
    {{5, 25, 45, 65, 85}, "t17 t19 3*(t64 u32 t64)"_record, "2*t32 3*(t64 u16 14*x8 t64)"_record, CHECKS_5},
    {{6, 26, 66, 86}, "t64 u32"_record, "t64 u16"_record, CHECKS_6},
    {{7, 27, 47, 67, 87, 667}, "t64 u16"_record, "t64 u16"_record, CHECKS_7},
    {{9, 29, 49, 69, 89},
     "t64 u32 3*u16 26*x8 u16"_record,
     "t64 4*u16 24*x8 u16 110*x8"_record,
     CHECKS_9,
     true},
    {{10, 30, 44, 70, 90},
     "3*(t64 u32 4*x8 2*t32 t128) 2*t32 t128"_record,
     "3*(t64 u16 14*x8 2*t32 t128) 2*t32 t128"_record,
     CHECKS_10},
    {{13, 73}, "2*u32 4*t32"_record, "2*u16 12*x8 4*t32"_record, CHECKS_13},
    {{14, 50, 74},
     "u32 4*u16 u32 3*(2*u32 2*u16 u32)"_record,
     "3*u16 2*x8 2*u16 u32 3*(2*u32 2*u16 u32)"_record,
     CHECKS_14},
    {{15, 75}, "2*u32 2*t32"_record, "2*u16 12*x8 2*t32"_record, CHECKS_15},
    {{18, 58, 78}, "3*(t64 2*u16 4*x8)"_record, "3*(t64 2*u16 4*x8)"_record},
    {{46}, "3*(t64 u32)"_record, "2*(t64 u16 14*x8) t64 u16"_record, CHECKS_6},
    {{48}, "t64 3*u32 3*t32"_record, "t64 3*u16 26*x8 3*t32"_record, CHECKS_48},
};
static_assert(std::ranges::all_of(GROUPS, [](const Group& group) {
    return have_same_fields(group.record, group.block) &&
           RECORD_HEAD + group.record.size <= sizeof(EthParam) && BLOCK_HEAD + group.block.size <= MAX_BLOCK;
}));
static_assert(sizeof(EthParam) == 996);

const Group* find_group(i16 kind)
{
    const auto serves = [&](const Group& group) {
        return kind != 0 && std::ranges::count(group.kinds, kind) > 0;
    };
    const auto group = std::ranges::find_if(GROUPS, serves);
    return group == std::end(GROUPS) ? nullptr : &*group;
}

// ---- Between record and block ------------------------------------------------------------------------

void convert_texts(const RecordLayout& from, const std::byte* source, const RecordLayout& to,
                   std::byte* target)
{
    convert_record(from, source, to, target);
    for (const FieldRun& run : to.runs)
        for (u16 i = 0; i < run.count; ++i, target += run.width)
            if (run.kind == 't') target[run.width - 1] = std::byte{}; // also that of a text that was cut
}

// What an area consists of depends on its type. Areas lie at the same places in record and block.
constexpr RecordLayout AREA_TYPES[] = {
    "u16"_record, // 0
    "u16 2*x8 2*u16 u32"_record,
    "u16 2*x8 2*u16 u32"_record,
    "u16 2*x8 u16 2*x8 u32"_record,
    "u16 2*x8 u16 2*x8 u32"_record,
};
constexpr RecordLayout LISTED_AREA_TYPES[] = {
    "u16"_record, // 0
    "u16 2*x8 2*u16 2*u32"_record,
    "u16 2*x8 2*u16 2*u32"_record,
    "u16 2*x8 u16 2*x8 2*u32"_record,
    "u16 2*x8 u16 2*x8 2*u32"_record,
    "u16 2*x8 u16 2*x8 2*u32"_record, // 5
};

void copy_area(std::span<const RecordLayout> types, const std::byte* source, std::byte* target)
{
    u16 type;
    std::memcpy(&type, source, sizeof type);
    copy_fields(types[type < types.size() ? type : 0], source, target);
}

void copy_areas(const std::byte* source, std::byte* target)
{
    copy_area(AREA_TYPES, source + 96, target + 96);
    for (u32 at = 128; at < 176; at += sizeof(EthParamArea))
        copy_area(LISTED_AREA_TYPES, source + at, target + at);
}

// The code of the last number that is refused, or 0.
u16 find_refused(std::span<const Check> checks, const u8* mask, const std::byte* record)
{
    u16 code = 0;
    for (const Check& check : checks) {
        u32 number = 0;
        std::memcpy(&number, record + check.offset, check.width);
        const bool good = number == 0 || (number >= check.first && number <= check.last);
        if (mask[check.mask] && !good) code = check.code;
    }
    return code;
}

} // namespace

bool has_ethernet_params(i16 kind)
{
    return find_group(kind) != nullptr;
}

i16 eth_rdparam_impl(HandleRecord& record, i16 kind, EthParam* param)
{
    const Group* const group = find_group(kind);
    if (!group) return refuse(record, RC_DATA, 2, 1);
    std::byte block[MAX_BLOCK];
    const i16 result = board_request(record, {.command = 0x0001, .arguments = {kind}}, block);
    if (result != RC_OK) return result;

    EthParam answer;
    std::memset(&answer, 0, sizeof answer); // {} would only clear the first kind
    std::memcpy(&answer, block, RECORD_HEAD);
    if (static_cast<i16>(answer.kind) != kind) return refuse(record, RC_DATA, 2, 2);
    auto* const fields = reinterpret_cast<std::byte*>(&answer);
    convert_texts(group->block, block + BLOCK_HEAD, group->record, fields + RECORD_HEAD);
    if (group->has_areas) copy_areas(block, fields);
    *param = answer;
    return RC_OK;
}

i16 eth_wrparam_impl(HandleRecord& record, i16 kind, const u8* mask, const EthParam* param)
{
    const Group* const group = find_group(kind);
    if (!group) return refuse(record, RC_DATA, 2, 1);
    const auto* const fields = reinterpret_cast<const std::byte*>(param);
    if (const u16 code = find_refused(group->checks, mask, fields)) return refuse(record, RC_DATA, 2, code);

    const u32 given = group->has_areas ? 44 : 32, sent = group->has_areas ? 96 : 32;
    std::byte data[96 + MAX_BLOCK] = {};
    std::memcpy(data, mask, given);
    std::byte* const block = data + sent;
    std::memcpy(block + offsetof(EthParam, kind), &kind, sizeof kind);
    convert_texts(group->record, fields + RECORD_HEAD, group->block, block + BLOCK_HEAD);
    if (group->has_areas) copy_areas(fields, block);
    const std::span all(data, sent + BLOCK_HEAD + group->block.size);
    return board_request(record, {.command = 0x0002, .arguments = {kind}, .data = all});
}

} // namespace kalep

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL eth_rdparam(u16 handle, i16 kind, EthParam* param)
{
    return framed<eth_rdparam_impl, Gate::capability>(handle, kind, param);
}

KALEP_EXPORT i16 KALEP_CALL eth_wrparam(u16 handle, i16 kind, const u8* mask, const EthParam* param)
{
    return framed<eth_wrparam_impl, Gate::capability>(handle, kind, mask, param);
}
