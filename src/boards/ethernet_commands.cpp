#include "boards/ethernet_commands.h"

#include <cstring>
#include <utility>

#include "boards/board_records.h"
#include "boards/ethernet_requests.h"
#include "core/handle/frame.h"

namespace kalep
{

namespace
{

// Commands that name their device have codes of their own.
BoardRequest to_device(i16 device, BoardRequest request)
{
    if (device == USUAL_DEVICE) return request;
    request.command += 0x0F;
    request.arguments[3] = device;
    return request;
}

i16 read_framed(u16 handle, const BoardRequest& request, const RecordLayout& fields, void* answer)
{
    return framed<read_record, Gate::capability>(handle, request, fields, answer);
}

i16 refuse_missing(HandleRecord& record)
{
    return refuse(record, RC_DATA, 5, 0);
}

// ---- Optional records --------------------------------------------------------------------------------

// They are zeros from the call on.
i16 read_optional(HandleRecord& record, const BoardRequest& request,
                  std::initializer_list<AnsweredRecord> records)
{
    for (const AnsweredRecord& wanted : records)
        if (wanted.target) std::memset(wanted.target, 0, wanted.fields.size);
    return read_records(record, request, records);
}

// Records of other types have nothing but their type.
template <typename Typed>
void keep_known(Typed* record)
{
    if (!record) return;
    if (record->type != 1) *record = {.type = record->type};
    record->name[sizeof record->name - 1] = '\0';
}

// ---- Addresses ---------------------------------------------------------------------------------------

constexpr i16 MAX_ENTRIES = 16;

i16 check_count(HandleRecord& record, i32 count)
{
    return count < 1 || count > MAX_ENTRIES ? refuse(record, RC_DATA, 2, 1002) : i16{RC_OK};
}

i16 check_addresses(HandleRecord& record, std::span<EthernetAddress> addresses)
{
    for (EthernetAddress& address : addresses) {
        if (address.type > 2) return refuse(record, RC_DATA, 77, 1043);
        address.text[sizeof address.text - 1] = '\0';
    }
    return RC_OK;
}

} // namespace

// ---- States ------------------------------------------------------------------------------------------

i16 ethernet_0027(u16 handle, EthernetReport* report)
{
    return read_framed(handle, {.command = 0x0027}, "u32 2*u16 6*u32"_record, report);
}

i16 ethernet_0028(u16 handle, EthernetNames* names)
{
    return framed<read_names<EthernetNames>, Gate::capability>(handle, BoardRequest{.command = 0x0028},
                                                               names);
}

i16 ethernet_0028(u16 handle, i16 number, EthernetNames* names)
{
    return framed<Gate::capability>(handle, {names}, [&](HandleRecord& record) -> i16 {
        if (i16 refused = check_number(record, number)) return refused;
        return read_names(record, {.command = 0x0028, .arguments = {number}}, names);
    });
}

i16 ethernet_0029(u16 handle, EthernetState* state, i16 device)
{
    return read_framed(handle, to_device(device, {.command = 0x0029}), "10*u16 4*u8 u32"_record, state);
}

i16 ethernet_002D(u16 handle, EthernetBytes* bytes, i16 device)
{
    return read_framed(handle, to_device(device, {.command = 0x002D}), "2*u8"_record, bytes);
}

i16 ethernet_002E(u16 handle, EthernetProgress* progress, i16 device)
{
    return read_framed(handle, to_device(device, {.command = 0x002E}), "3*u16 2*u8 u32"_record, progress);
}

i16 ethernet_0048(u16 handle, EthernetDeviceState* state)
{
    return read_framed(handle, {.command = 0x0048}, "8*u16 4*u8 8*u32"_record, state);
}

i16 ethernet_004A(u16 handle, i16 kind, u32* values)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        if (!values) return refuse_missing(record);
        u32 answer[4];
        const i16 result = board_request(record, {.command = 0x004A, .arguments = {kind}}, answer);
        if (result != RC_OK) return result;
        if (kind < 1 || kind > 4) return refuse(record, RC_DATA, 2, 2);
        std::copy_n(answer, kind == 1 ? 4 : 2, values);
        return RC_OK;
    });
}

i16 ethernet_0051(u16 handle, i16 number, u16* value)
{
    const BoardRequest request{.command = 0x0051, .arguments = {number}};
    return framed<read_word, Gate::capability>(handle, request, value);
}

i16 ethernet_0052(u16 handle, i16 number, u16 value)
{
    const BoardRequest request{.command = 0x0052, .arguments = {number}, .data = value};
    return framed<write_numbered, Gate::capability>(handle, number, request);
}

// ---- Addresses ---------------------------------------------------------------------------------------

i16 ethernet_002B(u16 handle, i16 number, i16 count, EthernetAddresses* entries, i16 device)
{
    return framed<Gate::capability>(handle, {entries}, [&](HandleRecord& record) -> i16 {
        if (i16 refused = check_count(record, count)) return refused;
        EthernetAddresses answer[MAX_ENTRIES];
        const std::span answered(answer, count);
        const BoardRequest request{.command = 0x002B, .arguments = {number, count}};
        if (i16 failed = board_request(record, to_device(device, request), answered)) return failed;
        for (EthernetAddresses& entry : answered)
            if (i16 refused = check_addresses(record, entry.addresses)) return refused;
        std::ranges::copy(answered, entries);
        return RC_OK;
    });
}

i16 ethernet_002C(u16 handle, i16 number, i16 count, const EthernetValues* values,
                  const EthernetAddresses* entries, i16 device)
{
    return framed<Gate::capability>(handle, {values, entries}, [&](HandleRecord& record) -> i16 {
        if (i16 refused = check_count(record, count)) return refused;
        struct {
            EthernetValues values;
            EthernetAddresses addresses;
        } sent[MAX_ENTRIES];
        static_assert(sizeof sent == MAX_ENTRIES * 120);
        for (i16 i = 0; i < count; ++i) sent[i] = {values[i], entries[i]};
        return board_request(record, to_device(device, {.command = 0x002C,
                                                        .arguments = {number, count},
                                                        .data = std::span(sent, count)}));
    });
}

i16 ethernet_004F(u16 handle, i16 number, EthernetConnection* connection)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        if (!connection) return refuse_missing(record);
        EthernetConnection answer;
        const BoardRequest request{.command = 0x004F, .arguments = {0, 0, 0, number}};
        if (i16 failed = board_request(record, request, answer)) return failed;
        if (i16 refused = check_addresses(record, answer.addresses)) return refused;
        *connection = answer;
        return RC_OK;
    });
}

i16 ethernet_0050(u16 handle, i16 number, const EthernetTarget* target, const u32* value)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        if (!target || !value) return refuse_missing(record);
        const struct {
            EthernetTarget target;
            u32 value;
        } sent = {*target, *value};
        static_assert(sizeof sent == 68);
        return board_request(record, {.command = 0x0050, .arguments = {0, 0, 0, number}, .data = sent});
    });
}

// ---- Settings ----------------------------------------------------------------------------------------

i16 ethernet_002A(u16 handle, const EthernetKey* key, const EthernetSetting* setting, i16 device)
{
    return framed<Gate::capability>(handle, {key, setting}, [&](HandleRecord& record) {
        return write_records(record, to_device(device, {.command = 0x002A}), 44,
                             {{0, "16*u8"_record, key}, {16, "7*u8 x8 2*u16 2*u32"_record, setting}});
    });
}

i16 ethernet_0032(u16 handle, i16 number, u8* state, u8* setting, u8* details, i16 device)
{
    const BoardRequest request = to_device(device, {.command = 0x0032, .arguments = {number}});
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) {
        return read_optional(record, request,
                             {{offsetof(EthernetBlock, state), "32*u8"_record, state},
                              {offsetof(EthernetBlock, setting), "64*u8"_record, setting},
                              {offsetof(EthernetBlock, details), "216*u8"_record, details}});
    });
}

i16 ethernet_0033(u16 handle, i16 number, i16 number2, i16 number3, const u8* setting, const u8* details,
                  i16 device)
{
    EthernetBlock block{};
    static_assert(sizeof block == 312);
    if (setting) std::ranges::copy_n(setting, sizeof block.setting, block.setting);
    if (details) std::ranges::copy_n(details, sizeof block.details, block.details);
    const BoardRequest request{.command = 0x0033,
                               .arguments = {number, number2, number3},
                               .data = block,
                               .missing_outputs = static_cast<u16>((setting ? 0 : 1) | (details ? 0 : 2))};
    return framed<tell_board, Gate::capability>(handle, to_device(device, request));
}

i16 ethernet_0034(u16 handle, i16 number, EthernetCounters* counters, EthernetPartner* partner, i16 device)
{
    const BoardRequest request = to_device(device, {.command = 0x0034, .arguments = {number}});
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) {
        const i16 result = read_optional(
            record, request,
            {{0, "8*u32 32*x8"_record, counters}, {sizeof *counters, "u16 2*x8 t40 12*u16"_record, partner}});
        keep_known(partner);
        return result;
    });
}

i16 ethernet_0036(u16 handle, EthernetUser* user, i16 device)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) {
        const i16 result =
            read_optional(record, to_device(device, {.command = 0x0036}), {{0, "10*u16 t32"_record, user}});
        keep_known(user);
        return result;
    });
}

i16 ethernet_0047(u16 handle, i16 number)
{
    const BoardRequest request{.command = 0x0047, .arguments = {0, 0, 0, number}};
    return framed<tell_board, Gate::capability>(handle, request);
}

// ---- Files and names ---------------------------------------------------------------------------------

i16 ethernet_002F(u16 handle, i16 number, i16 number2, u16* count, EthernetFile* files, i16 device)
{
    return framed<Gate::capability>(handle, {count, files}, [&](HandleRecord& record) -> i16 {
        const u16 room = std::exchange(*count, u16{0});
        if (i16 refused = check_count(record, room)) return refused;
        struct {
            u16 count, reserved;
            EthernetFile files[MAX_ENTRIES];
        } answer;
        const BoardRequest request{.command = 0x002F, .arguments = {number, number2, room}};
        if (i16 failed = board_request(record, to_device(device, request), answer)) return failed;
        if (answer.count > MAX_ENTRIES) return refuse(record, RC_NOT_AVAILABLE, 0, 0);
        *count = std::min(answer.count, room);
        for (u16 i = 0; i < *count; ++i) {
            files[i] = answer.files[i];
            copy_string(answer.files[i].name, files[i].name);
        }
        return RC_OK;
    });
}

i16 ethernet_0030(u16 handle, u32 value, EthernetFileState* state, i16 device)
{
    const BoardRequest request = to_device(device, {.command = 0x0030, .arguments = {value}});
    const i16 result = read_framed(handle, request, "t40 u32 u8 x8 8*u16"_record, state);
    if (result == RC_OK) state->name[sizeof state->name - 1] = '\0';
    return result;
}

i16 ethernet_0031(u16 handle, const char* name, i16 device)
{
    const BoardRequest request = to_device(device, {.command = 0x0031});
    return framed<tell_name, Gate::capability>(handle, request, Optional{name});
}

i16 ethernet_0037(u16 handle, const char* name, i16 device)
{
    const BoardRequest request = to_device(device, {.command = 0x0037});
    return framed<tell_name, Gate::capability>(handle, request, Optional{name});
}

i16 ethernet_0035(u16 handle, const char* name, i16 device)
{
    char sent[40];
    copy_string(name, sent);
    const BoardRequest request{.command = 0x0035, .data = std::span(sent)};
    return framed<tell_board, Gate::capability>(handle, to_device(device, request));
}

i16 ethernet_0049(u16 handle, const char* name)
{
    const BoardRequest request{.command = 0x0049, .data = std::span(Text(name))};
    return framed<tell_board, Gate::capability>(handle, request);
}

i16 ethernet_004E(u16 handle, i16 number, const char* name)
{
    return framed<Gate::capability>(handle, {}, [&](HandleRecord& record) -> i16 {
        const Text sent = name;
        if (sent.size() > 512) return refuse(record, RC_LENGTH, 0, 0);
        return board_request(record,
                             {.command = 0x004E, .arguments = {0, 0, 0, number}, .data = std::span(sent)});
    });
}

} // namespace kalep
