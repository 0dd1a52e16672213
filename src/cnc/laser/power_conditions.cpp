#include "cnc/laser/power_conditions.h"

#include "cnc/laser/conditions.h"
#include "cnc/laser/laser_values.h"
#include "cnc/params/path_params.h"
#include "core/handle/frame.h"

namespace kalep
{

namespace
{

struct KernelPower {
    f64 feed;
    i16 words[6];
    i16 extension1[2], extension2[2];
    u8 reserved[20];
};
static_assert(sizeof(KernelPower) == 48);

// What the conditions in steps have besides, in a table of their own.
struct KernelSteps {
    i16 steps[2][3];
    i16 words[6];
    i16 steps2[2]; // the second and third
    u8 byte_steps[8][3];
};
static_assert(sizeof(KernelSteps) == 52);
constexpr RowField<CncAddress> read_steps_address{{.symbol = 331, .row = 8}, 4};

constexpr ConditionTable POWER_CONTROL{.first = 901,
                                       .last = {910, 910},
                                       .table = LaserTable::power_control,
                                       .stride = sizeof(KernelPower),
                                       .keep_count = true};

constexpr ConditionWrite WRITE_POWER{.question = {.command = 0x21BA, .arg3 = 3},
                                     .of = 10,
                                     .fields = "u16 6*i16 2*u8 i32 4*i16 4*x8"_record,
                                     .extension1 = 0x180,
                                     .extension2 = 0x600};
constexpr ConditionWrite WRITE_STEPS{
    .question = {.command = 0x22C9}, .of = 10, .fields = "2*u32 i32 18*i16 25*u8 3*x8"_record};

// Parameters can have the feeds of an inch path written in mm.
struct FeedScale {
    LaserScale scale;
    bool metric;

    LaserValue operator()(f64 kernel) const
    {
        return metric ? scale.metric_feed(kernel) : scale.feed(kernel);
    }
};

i16 find_feed_scale(HandleRecord& record, FeedScale& found)
{
    constexpr i32 METRIC = 15096, INVERTED = 15454, BIT = 1 << 6;
    PathParams params(record);
    ValuePair metric, inverted;
    if (params.read(METRIC, metric) != RC_OK || params.read(INVERTED, inverted) != RC_OK) return RC_DATA;
    found.scale = laser_scale(record);
    const bool same = ((inverted.value & BIT) != 0) == (path_block(record).laser_inch_power_flag != 0);
    found.metric = found.scale.inch && (metric.value & BIT) && same;
    return RC_OK;
}

} // namespace

i16 cnc_rdlpscdpwrctl_impl(HandleRecord& record, i16 first, i16* count, PscdPwrCtlRecord* conditions)
{
    CncAddress found;
    FeedScale scale;
    if (i16 failed = find_conditions(record, POWER_CONTROL, first, count, found)) return failed;
    if (i16 failed = find_feed_scale(record, scale)) return failed;
    const PathBlock& path = path_block(record);
    for (i32 i = 0; i < *count; ++i) {
        const auto kernel = kread<KernelPower>(record, found + i * sizeof(KernelPower));
        const LaserValue feed = scale(kernel.feed);
        PscdPwrCtlRecord& condition = conditions[i];
        condition = {.mask = 0x7F, .feed_decimals = feed.decimals, .feed = feed.value};
        std::ranges::copy(kernel.words, condition.words);
        if (path.laser_unit_ext1) {
            condition.mask |= WRITE_POWER.extension1;
            std::ranges::copy(kernel.extension1, condition.extension1);
        }
        if (path.laser_unit_ext2) {
            condition.mask |= WRITE_POWER.extension2;
            std::ranges::copy(kernel.extension2, condition.extension2);
        }
    }
    return RC_OK;
}

i16 cnc_wrlpscdpwrctl_impl(HandleRecord& record, i16 first, i16* count, const PscdPwrCtlRecord* conditions)
{
    return write_conditions<WRITE_POWER>(record, POWER_CONTROL, first, count, conditions);
}

i16 cnc_rdlpscdpwc4step_impl(HandleRecord& record, i16 first, i16* count, PscdPwc4StepRecord* conditions)
{
    CncAddress found, steps = 0;
    FeedScale scale;
    if (i16 failed = find_conditions(record, POWER_CONTROL, first, count, found)) return failed;
    if (i16 failed = find_feed_scale(record, scale)) return failed;
    read_steps_address(record, laser_unit(record), steps);
    if (!steps) return RC_NO_OPTION;
    steps += (first - POWER_CONTROL.first) * sizeof(KernelSteps);
    for (i32 i = 0; i < *count; ++i) {
        const auto kernel = kread<KernelPower>(record, found + i * sizeof(KernelPower));
        const auto more = kread<KernelSteps>(record, steps + i * sizeof(KernelSteps));
        const LaserValue feed = scale(kernel.feed);
        PscdPwc4StepRecord& condition = conditions[i];
        condition = {.mask = 0xFFFFFFFF,
                     .mask2 = 0x7FF,
                     .feed = feed.value,
                     .words = {kernel.words[0], kernel.words[2], kernel.words[4]},
                     .steps2 = {kernel.extension1[0], more.steps2[0], more.steps2[1]},
                     .feed_decimals = feed.decimals};
        std::memcpy(condition.steps, more.steps, sizeof more.steps);
        std::ranges::copy(more.words, condition.words2);
        std::memcpy(condition.byte_steps, more.byte_steps, sizeof more.byte_steps);
    }
    return RC_OK;
}

i16 cnc_wrlpscdpwc4step_impl(HandleRecord& record, i16 first, i16* count,
                             const PscdPwc4StepRecord* conditions)
{
    return write_conditions<WRITE_STEPS>(record, POWER_CONTROL, first, count, conditions);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdlpscdpwrctl(u16 handle, i16 first, i16* count, PscdPwrCtlRecord* conditions)
{
    return framed<cnc_rdlpscdpwrctl_impl, Gate::capability>(handle, first, count, conditions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrlpscdpwrctl(u16 handle, i16 first, i16* count,
                                              const PscdPwrCtlRecord* conditions)
{
    return framed<cnc_wrlpscdpwrctl_impl, Gate::capability>(handle, first, count, conditions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdlpscdpwc4step(u16 handle, i16 first, i16* count,
                                                PscdPwc4StepRecord* conditions)
{
    return framed<cnc_rdlpscdpwc4step_impl, Gate::capability>(handle, first, count, conditions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrlpscdpwc4step(u16 handle, i16 first, i16* count,
                                                const PscdPwc4StepRecord* conditions)
{
    return framed<cnc_wrlpscdpwc4step_impl, Gate::capability>(handle, first, count, conditions);
}
