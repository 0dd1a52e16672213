// Further commands of the Ethernet board, which no export uses yet. Their functions bear the commands' codes,
// for only the board knows what they mean.
//
//     EthernetReport report;
//     result = ethernet_0027(handle, &report);
//
// Most of them are for one of several devices: that of `device` 3 unless the caller names another one.
// Optional pointers may be null. Records that the caller leaves out are told to the board; the others are
// zeros from the call on.
#pragma once

#include "core/types.h"

namespace kalep
{

inline constexpr i16 USUAL_DEVICE = 3;

// ---- States ------------------------------------------------------------------------------------------

struct EthernetReport {
    u32 value;
    u16 words[2];
    u32 values[6];
};
i16 ethernet_0027(u16 handle, EthernetReport* report);

struct EthernetNames {
    i16 count;
    u16 reserved;
    struct {
        char name[64];
        u32 value;
    } entries[10];
};
i16 ethernet_0028(u16 handle, EthernetNames* names);
i16 ethernet_0028(u16 handle, i16 number, EthernetNames* names); // from 1 to 5

struct EthernetState {
    u16 words[10];
    u8 bytes[4];
    u32 value;
};
i16 ethernet_0029(u16 handle, EthernetState* state, i16 device = USUAL_DEVICE);

struct EthernetBytes {
    u8 bytes[2];
};
i16 ethernet_002D(u16 handle, EthernetBytes* bytes, i16 device = USUAL_DEVICE);

struct EthernetProgress {
    u16 words[3];
    u8 bytes[2];
    u32 value;
};
i16 ethernet_002E(u16 handle, EthernetProgress* progress, i16 device = USUAL_DEVICE);

struct EthernetDeviceState {
    u16 words[8];
    u8 bytes[4];
    u32 values[8];
};
i16 ethernet_0048(u16 handle, EthernetDeviceState* state);

// Kind 1 fills four values, kinds 2 to 4 two.
i16 ethernet_004A(u16 handle, i16 kind, u32* values);

i16 ethernet_0051(u16 handle, i16 number, u16* value); // 0xFFFF after a failure
i16 ethernet_0052(u16 handle, i16 number, u16 value);  // from 1 to 5

// ---- Addresses ---------------------------------------------------------------------------------------

struct EthernetAddress {
    u16 type; // 0: none, 1: number, 2: words
    u16 reserved;
    union {
        u32 number;
        u16 words[8];
    };
    char text[28];
};
struct EthernetAddresses {
    u8 bytes[2];
    EthernetAddress addresses[2];
};
struct EthernetValues {
    u32 values[5];
};
// Up to 16 entries.
i16 ethernet_002B(u16 handle, i16 number, i16 count, EthernetAddresses* entries, i16 device = USUAL_DEVICE);
i16 ethernet_002C(u16 handle, i16 number, i16 count, const EthernetValues* values,
                  const EthernetAddresses* entries, i16 device = USUAL_DEVICE);

struct EthernetConnection {
    u8 byte;
    EthernetAddress addresses[2];
    u32 values[4];
};
i16 ethernet_004F(u16 handle, i16 number, EthernetConnection* connection);

struct EthernetTarget {
    u8 byte;
    EthernetAddress address;
    u32 values[3];
};
i16 ethernet_0050(u16 handle, i16 number, const EthernetTarget* target, const u32* value);

// ---- Settings ----------------------------------------------------------------------------------------

struct EthernetKey {
    u8 bytes[16];
};
struct EthernetSetting {
    u8 group[6];
    u8 byte;
    u16 words[2];
    u32 values[2];
};
i16 ethernet_002A(u16 handle, const EthernetKey* key, const EthernetSetting* setting,
                  i16 device = USUAL_DEVICE);

// The board keeps these side by side, and takes the last two.
struct EthernetBlock {
    u8 state[32];
    u8 setting[64];
    u8 details[216];
};
i16 ethernet_0032(u16 handle, i16 number, u8* state, u8* setting, u8* details, i16 device = USUAL_DEVICE);
i16 ethernet_0033(u16 handle, i16 number, i16 number2, i16 number3, const u8* setting, const u8* details,
                  i16 device = USUAL_DEVICE);

struct EthernetCounters {
    u32 values[8];
    u32 reserved[8];
};
struct EthernetPartner {
    u16 type; // all that follows is there for type 1
    u16 reserved;
    char name[40];
    u16 words[12];
};
i16 ethernet_0034(u16 handle, i16 number, EthernetCounters* counters, EthernetPartner* partner,
                  i16 device = USUAL_DEVICE);

struct EthernetUser {
    u16 type; // all that follows is there for type 1
    u16 words[9];
    char name[32];
};
i16 ethernet_0036(u16 handle, EthernetUser* user, i16 device = USUAL_DEVICE);

i16 ethernet_0047(u16 handle, i16 number);

// ---- Files and names ---------------------------------------------------------------------------------

struct EthernetFile {
    u32 values[2];
    char name[40];
};
// `count` is the room for files, up to 16, and becomes their number; 0 after a failure.
i16 ethernet_002F(u16 handle, i16 number, i16 number2, u16* count, EthernetFile* files,
                  i16 device = USUAL_DEVICE);

struct EthernetFileState {
    char name[40];
    u32 value;
    u8 byte;
    u16 words[8];
};
i16 ethernet_0030(u16 handle, u32 value, EthernetFileState* state, i16 device = USUAL_DEVICE);

// Names of at most 511 characters.
i16 ethernet_0031(u16 handle, const char* name, i16 device = USUAL_DEVICE);
i16 ethernet_0037(u16 handle, const char* name, i16 device = USUAL_DEVICE);

i16 ethernet_0035(u16 handle, const char* name, i16 device = USUAL_DEVICE); // its first 39 characters
i16 ethernet_0049(u16 handle, const char* name);
i16 ethernet_004E(u16 handle, i16 number, const char* name); // at most 512 characters

} // namespace kalep
