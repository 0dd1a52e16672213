#include "cnc/laser/processing_conditions.h"

#include "cnc/laser/conditions.h"
#include "cnc/laser/laser_values.h"
#include "core/handle/frame.h"

namespace kalep
{

namespace
{

// ---- As the kernel keeps them ------------------------------------------------------------------------

struct KernelCutting {
    f64 feed, increment, length;
    i16 words[9];
    i16 extension;
    u8 reserved[28];
};
static_assert(sizeof(KernelCutting) == 72);

struct KernelPiercing {
    f64 length;
    i32 value;
    i16 words[10];
    u8 reserved[8];
    i16 extension;
    u8 reserved2[22];
};
static_assert(sizeof(KernelPiercing) == 64);

struct KernelEdge {
    f64 metric_length, lengths[2], feed;
    i32 value;
    i16 words[7];
    i16 reserved;
    i16 extension;
    u8 reserved2[26];
};
static_assert(sizeof(KernelEdge) == 80);

constexpr ConditionTable CUTTING{
    .first = 1, .last = {10, 30}, .table = LaserTable::cutting, .stride = sizeof(KernelCutting)};
constexpr ConditionTable CUTTING2{
    .first = 1, .last = {10, 30}, .table = LaserTable::cutting, .stride = sizeof(KernelCutting), .cut = true};
constexpr ConditionTable PIERCING{.first = 101,
                                  .last = {103, 110},
                                  .table = LaserTable::piercing,
                                  .stride = sizeof(KernelPiercing),
                                  .keep_count = true};
constexpr ConditionTable EDGES{.first = 201,
                               .last = {205, 220},
                               .table = LaserTable::edge,
                               .stride = sizeof(KernelEdge),
                               .option = &PathBlock::laser_edge2_enabled};

// ---- As callers see them -----------------------------------------------------------------------------

struct Unit {
    LaserScale scale;
    u8 byte;
    bool extended;
};

Unit unit_of(HandleRecord& record)
{
    LaserUnitRow row{};
    read_laser_unit_row(record, laser_unit(record), row);
    return {laser_scale(record), row.unit_byte, path_block(record).laser_unit_ext2 != 0};
}

// Sets the value and, behind it, its decimals.
void set(i32& value, u8& decimals, const LaserValue& seen)
{
    value = seen.value;
    decimals = seen.decimals;
}

template <typename Record>
void set_extension(const Unit& unit, i16 extension, u16 bit, Record& condition)
{
    if (!unit.extended) return;
    condition.extension = extension;
    condition.mask |= bit;
}

// Both records of cutting conditions.
template <typename Record>
void show_cutting(const Unit& unit, const KernelCutting& kernel, Record& condition)
{
    condition.mask = 0x3FFF;
    set(condition.feed, condition.feed_decimals, unit.scale.feed(kernel.feed));
    set(condition.increment, condition.increment_decimals, unit.scale.increment(kernel.increment));
    set(condition.length, condition.length_decimals, unit.scale.length(kernel.length));
    condition.short_length = unit.scale.short_length(kernel.length);
    std::copy_n(kernel.words, 6, condition.words);
    std::copy_n(kernel.words + 6, 3, condition.words2);
    condition.unit_byte = unit.byte;
}

void show(const Unit& unit, const KernelCutting& kernel, PscdProcRecord& condition)
{
    show_cutting(unit, kernel, condition);
}

void show(const Unit& unit, const KernelCutting& kernel, PscdProc2Record& condition)
{
    show_cutting(unit, kernel, condition);
    set_extension(unit, kernel.extension, 0x4000, condition);
}

void show(const Unit& unit, const KernelPiercing& kernel, PscdPircRecord& condition)
{
    condition.mask = 0x3FFF;
    set(condition.length, condition.length_decimals, unit.scale.length(kernel.length));
    condition.short_length = unit.scale.short_length(kernel.length);
    condition.value = kernel.value;
    std::copy_n(kernel.words, 7, condition.words);
    std::copy_n(kernel.words + 7, 3, condition.words2);
    condition.unit_byte = unit.byte;
    set_extension(unit, kernel.extension, 0x4000, condition);
}

void show(const Unit& unit, const KernelEdge& kernel, PscdEdge2Record& condition)
{
    condition.mask = 0x1FFF;
    set(condition.metric_length, condition.metric_length_decimals,
        unit.scale.metric_length(kernel.metric_length));
    for (i32 i = 0; i < 2; ++i)
        set(condition.lengths[i], condition.length_decimals[i], unit.scale.length(kernel.lengths[i]));
    set(condition.feed, condition.feed_decimals, unit.scale.feed(kernel.feed));
    condition.value = kernel.value;
    std::copy_n(kernel.words, 5, condition.words);
    std::copy_n(kernel.words + 5, 2, condition.words2);
    condition.unit_byte = unit.byte;
    set_extension(unit, kernel.extension, 0x2000, condition);
}

template <typename Kernel, typename Record>
i16 read_conditions(HandleRecord& record, const ConditionTable& table, i16 first, i16* count,
                    Record* conditions)
{
    CncAddress found;
    if (i16 failed = find_conditions(record, table, first, count, found)) return failed;
    const Unit unit = unit_of(record);
    for (i32 i = 0; i < *count; ++i) {
        conditions[i] = {};
        show(unit, kread<Kernel>(record, found + i * sizeof(Kernel)), conditions[i]);
    }
    return RC_OK;
}

// ---- Writing -----------------------------------------------------------------------------------------

constexpr ConditionWrite WRITE_CUTTING{.question = {.command = 0x21B7}, .of = 21, .fields = PSCD_PROC};
constexpr ConditionWrite WRITE_CUTTING2{.question = {.command = 0x2278},
                                        .of = 15,
                                        .fields =
                                            "u32 i32 7*i16 2*x8 i32 3*i16 2*x8 i32 4*u8 i16 18*x8"_record,
                                        .extension2 = 0x4000};
constexpr ConditionWrite WRITE_PIERCING{
    .question = {.command = 0x21B8, .arg3 = 2}, .of = 10, .fields = PSCD_PIRC, .extension2 = 0x4000};
constexpr ConditionWrite WRITE_EDGES{.question = {.command = 0x21B9, .arg3 = 2},
                                     .of = 20,
                                     .fields = "6*u16 5*i32 2*i16 6*u8 i16 u32"_record,
                                     .extension2 = 0x2000};

i16 not_available(HandleRecord&)
{
    return RC_NOT_AVAILABLE;
}

} // namespace

// ---- The functions -----------------------------------------------------------------------------------

i16 cnc_rdpscdproc_impl(HandleRecord& record, i16 first, i16* count, PscdProcRecord* conditions)
{
    return read_conditions<KernelCutting>(record, CUTTING, first, count, conditions);
}

i16 cnc_wrpscdproc_impl(HandleRecord& record, i16 first, i16* count, const PscdProcRecord* conditions)
{
    return write_conditions<WRITE_CUTTING>(record, CUTTING, first, count, conditions);
}

i16 cnc_rdpscdproc2_impl(HandleRecord& record, i16 first, i16* count, PscdProc2Record* conditions)
{
    return read_conditions<KernelCutting>(record, CUTTING2, first, count, conditions);
}

i16 cnc_wrpscdproc2_impl(HandleRecord& record, i16 first, i16* count, const PscdProc2Record* conditions)
{
    return write_conditions<WRITE_CUTTING2>(record, CUTTING2, first, count, conditions);
}

i16 cnc_rdpscdpirc_impl(HandleRecord& record, i16 first, i16* count, PscdPircRecord* conditions)
{
    return read_conditions<KernelPiercing>(record, PIERCING, first, count, conditions);
}

i16 cnc_wrpscdpirc_impl(HandleRecord& record, i16 first, i16* count, const PscdPircRecord* conditions)
{
    return write_conditions<WRITE_PIERCING>(record, PIERCING, first, count, conditions);
}

i16 cnc_rdpscdedge2_impl(HandleRecord& record, i16 first, i16* count, PscdEdge2Record* conditions)
{
    return read_conditions<KernelEdge>(record, EDGES, first, count, conditions);
}

i16 cnc_wrpscdedge2_impl(HandleRecord& record, i16 first, i16* count, const PscdEdge2Record* conditions)
{
    return write_conditions<WRITE_EDGES>(record, EDGES, first, count, conditions);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdpscdproc(u16 handle, i16 first, i16* count, PscdProcRecord* conditions)
{
    return framed<cnc_rdpscdproc_impl, Gate::capability>(handle, first, count, conditions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrpscdproc(u16 handle, i16 first, i16* count,
                                           const PscdProcRecord* conditions)
{
    return framed<cnc_wrpscdproc_impl, Gate::capability>(handle, first, count, conditions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpscdproc2(u16 handle, i16 first, i16* count, PscdProc2Record* conditions)
{
    return framed<cnc_rdpscdproc2_impl, Gate::capability>(handle, first, count, conditions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrpscdproc2(u16 handle, i16 first, i16* count,
                                            const PscdProc2Record* conditions)
{
    return framed<cnc_wrpscdproc2_impl, Gate::capability>(handle, first, count, conditions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpscdpirc(u16 handle, i16 first, i16* count, PscdPircRecord* conditions)
{
    return framed<cnc_rdpscdpirc_impl, Gate::capability>(handle, first, count, conditions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrpscdpirc(u16 handle, i16 first, i16* count,
                                           const PscdPircRecord* conditions)
{
    return framed<cnc_wrpscdpirc_impl, Gate::capability>(handle, first, count, conditions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpscdedge2(u16 handle, i16 first, i16* count, PscdEdge2Record* conditions)
{
    return framed<cnc_rdpscdedge2_impl, Gate::capability>(handle, first, count, conditions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrpscdedge2(u16 handle, i16 first, i16* count,
                                            const PscdEdge2Record* conditions)
{
    return framed<cnc_wrpscdedge2_impl, Gate::capability>(handle, first, count, conditions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpscdedge(u16 handle, i16, i16*, void*)
{
    return framed<not_available, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrpscdedge(u16 handle, i16, i16*, const void*)
{
    return framed<not_available, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpscdslop(u16 handle, i16, i16*, void*)
{
    return framed<not_available, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrpscdslop(u16 handle, i16, i16*, const void*)
{
    return framed<not_available, Gate::capability>(handle);
}
