// Lengths and feeds of the laser's conditions. The kernel keeps them in units of 1e-8 mm; callers get a whole
// number with its decimal places, which depend on the path:
//
//     const LaserScale scale = laser_scale(record);
//     const LaserValue feed = scale.feed(kernel.feed);
//     condition.feed = feed.value;
//     condition.feed_decimals = feed.decimals;
#pragma once

#include "core/handle_record.h"

namespace kalep
{

struct LaserValue {
    i32 value;
    u8 decimals;
};
inline constexpr LaserValue NOT_REPRESENTABLE{0, 0xFF};

// How the values of a path are written.
struct LaserScale {
    bool inch;
    bool axis_flag;    // of the laser's axis: feeds have other decimals
    i8 unit_kind;      // 0 to 4, the step of lengths and feeds
    i8 increment_kind; // the same for increments; -1: none

    LaserValue length(f64 kernel) const;
    LaserValue feed(f64 kernel) const;
    LaserValue increment(f64 kernel) const;

    // Written in mm on every path. The limits remain those of the path.
    LaserValue metric_length(f64 kernel) const; // never negative
    LaserValue metric_feed(f64 kernel) const;

    // The length once more in 1/1000 mm or 1/10000 inch; 0 when 16 bits can't hold it.
    i16 short_length(f64 kernel) const;
};

LaserScale laser_scale(HandleRecord& record);

// The value of a whole number with its decimal places; without any when there are less than 1.
f64 fixed_to_double(i8 decimals, i32 value);

} // namespace kalep
