// Where the 3D interference check writes its findings: a ring of slots, one for each cycle, and a ring of
// events. All of it lies in the common memory. The controller writes at any time, and nothing locks it out.
#pragma once

#include <kalep/check3d.h>

#include "core/types.h"

namespace kalep
{

struct Check3dCounters {
    u32 written; // number of the newest slot; 0: none yet
    u32 reads;   // both are written by the library
    u32 taken;   // number of the newest slot that it has read
};

struct Check3dHeader {
    i16 version; // decides where the slots begin
    i16 level;   // 1: there are slots; 2: events, too
    u32 slots, slot_bytes;
    i16 paths, entries; // in each slot, which begins with them
    Check3dCounters counters;
};
static_assert(sizeof(Check3dHeader) == 28);

struct Check3dPath {
    u32 words[15];
};
struct Check3dEntry {
    i16 path, axis;
    Chk3dAxisData data;
};
static_assert(sizeof(Check3dEntry) == 28);

struct Check3dEvent {
    u32 path;
    u32 words[15];
};

struct Check3dEventState {
    u32 read; // where the library goes on
    u32 lost; // the controller has come round: set by it, cleared by the library
};

inline constexpr u32 CHECK3D_EVENTS = 256;
// This word of a slot's first path tells where the next event will be written.
inline constexpr u32 CHECK3D_EVENTS_END = 5;

// Offsets in the common memory.
inline constexpr u32 CHECK3D_HEADER = 0xC0000;
inline constexpr u32 CHECK3D_COUNTERS = CHECK3D_HEADER + offsetof(Check3dHeader, counters);
inline constexpr u32 CHECK3D_STOPS = 0xC8000; // two words for each path, written by the library
inline constexpr u32 CHECK3D_EVENT_STATE = 0xC8108;
inline constexpr u32 CHECK3D_EVENT_RING = 0xC8110;
constexpr u32 check3d_slots(i16 version)
{
    return version < 2 ? CHECK3D_HEADER + sizeof(Check3dHeader) : 0xE0000;
}

} // namespace kalep
