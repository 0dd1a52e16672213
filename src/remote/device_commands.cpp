// Remote commands for what the controller sends to its devices and reads from them.
#include "cnc/programs/transfer/devices.h"
#include "cnc/programs/transfer/dnc.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// The answer is as long as the device's text, and empty.
template <auto exchange>
i16 exchange_program(Call& call)
{
    const Text device = call.text();
    call.list<BYTES>(device.size() + 1);
    return exchange(call.record, A1.value(call), device);
}

i16 read_one(HandleRecord& record, u32 number, Text device)
{
    return read_program(record, number, device, FOREGROUND, nullptr);
}
i16 punch_one(HandleRecord& record, u32 number, Text device)
{
    return punch_program(record, number, device, FOREGROUND);
}

// Two bytes follow the result.
using Unused = std::byte[2];

template <DeviceWay way, Step step>
i16 exchange_data(HandleRecord& record, i16 type, Text device)
{
    return transfer_data(record, way, type, device, step, nullptr);
}
template <DeviceWay way>
i16 end_data(HandleRecord& record, i16 type, i16& result)
{
    return transfer_data(record, way, type, "", Step::end, &result);
}

// Clients send an empty path for all programs.
Text or_all(Text path)
{
    return path.empty() ? Text() : path;
}

template <u16 background>
i16 start_punching(HandleRecord& record, Text programs, Text device)
{
    return punch_programs(record, or_all(programs), device, background, Step::start, nullptr);
}
template <u16 background>
i16 end_punching(HandleRecord& record, Text programs, i16& result, Unused&)
{
    return punch_programs(record, or_all(programs), "", background, Step::end, &result);
}

template <u16 background>
i16 start_reading(HandleRecord& record, Text folder, Text name)
{
    return start_reading_programs(record, or_all(folder), name, background);
}

i16 end_reading(HandleRecord& record, Text folder, i16& result, Unused&)
{
    return end_reading_programs(record, or_all(folder), FOREGROUND, &result, nullptr);
}
i16 end_reading_bg(HandleRecord& record, Text folder, char* name, i16& result, Unused&)
{
    return end_reading_programs(record, or_all(folder), BACKGROUND, &result, name);
}

i16 start_reading_folder(HandleRecord& record, Text folder, Text file)
{
    return read_folder(record, folder, file, FOREGROUND, Step::start, nullptr);
}
i16 end_reading_folder(HandleRecord& record, i16& result, Unused&)
{
    return read_folder(record, "", "", FOREGROUND, Step::end, &result);
}
i16 start_punching_folder(HandleRecord& record, i16 type, Text folder, Text name)
{
    return punch_folder(record, type, folder, name, FOREGROUND, Step::start, nullptr);
}
i16 end_punching_folder(HandleRecord& record, i16& result, Unused&)
{
    return punch_folder(record, 0, "", "", FOREGROUND, Step::end, &result);
}

constexpr Command COMMANDS[] = {
    // Data
    {430, run<exchange_data<DeviceWay::read, Step::whole>, A1W, TEXT>},
    {431, run<exchange_data<DeviceWay::punch, Step::whole>, A1W, TEXT>},
    {682, run<exchange_data<DeviceWay::read, Step::start>, A1W, TEXT>},
    {683, run<end_data<DeviceWay::read>, A1W, answer<U16>>},
    {684, run<exchange_data<DeviceWay::punch, Step::start>, A1W, TEXT>},
    {685, run<end_data<DeviceWay::punch>, A1W, answer<U16>>},
    {894, run<cnc_stop_async_read_punch_impl>},

    // Programs
    {412, exchange_program<read_one>},
    {413, exchange_program<punch_one>},
    {638, run<start_reading<FOREGROUND>, text<256>, TEXT>},
    {639, run<end_reading, text<256>, answer<U16>, answer<BYTES, 2>>},
    {640, run<start_punching<FOREGROUND>, text<256>, TEXT>},
    {641, run<end_punching<FOREGROUND>, text<256>, answer<U16>, answer<BYTES, 2>>},
    {642, run<start_reading<BACKGROUND>, text<256>, TEXT>},
    {643, run<end_reading_bg, text<256>, answer<BYTES, 256>, answer<U16>, answer<BYTES, 2>>},
    {644, run<start_punching<BACKGROUND>, text<256>, TEXT>},
    {645, run<end_punching<BACKGROUND>, text<256>, answer<U16>, answer<BYTES, 2>>},

    // Folders
    {646, run<start_reading_folder, text<256>, TEXT>},
    {647, run<end_reading_folder, answer<U16>, answer<BYTES, 2>>},
    {648, run<start_punching_folder, A1W, text<256>, TEXT>},
    {649, run<end_punching_folder, answer<U16>, answer<BYTES, 2>>},

    // DNC
    {58, run<read_dnc_diagnosis, answer<"2*u16 64*x8 4*u32">>},
};

} // namespace

std::span<const Command> device_commands()
{
    return COMMANDS;
}

} // namespace kalep
