// A moment as the controller keeps it: the year of the century, month, day, hour, minute and second.
#pragma once

#include <array>
#include <chrono>

#include "core/types.h"

namespace kalep::simulator
{

inline std::array<u16, 6> clock_values(std::chrono::sys_seconds moment)
{
    const auto day = std::chrono::floor<std::chrono::days>(moment);
    const std::chrono::year_month_day date(day);
    const std::chrono::hh_mm_ss time(moment - day);
    const auto value = [](auto number) { return static_cast<u16>(number); };
    return {value(int{date.year()} - 2000), value(unsigned{date.month()}), value(unsigned{date.day()}),
            value(time.hours().count()),    value(time.minutes().count()), value(time.seconds().count())};
}

} // namespace kalep::simulator
