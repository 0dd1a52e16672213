#include "cnc/programs/transfer/devices.h"

#include <algorithm>

#include <kalep/devices.h>

#include "cnc/programs/transfer/segments.h"
#include "core/handle/frame.h"
#include "core/link/sessions.h"
#include "core/node_work_area.h"

namespace kalep
{

i16 device_transfer(HandleRecord& record, const Question& question, Step step, i16* status, Output answer)
{
    if (step == Step::whole) return ask(record, question, answer);
    if (step == Step::start) return kernel_request_async_start(record, question, answer);
    touch(answer.bytes);
    touch(status);
    Reply reply{};
    const i16 result = kernel_request_async_end(record, question, answer, reply);
    if (result == RC_OK) *status = reply;
    return result;
}

Question device_question(HandleRecord& record, const DeviceCommands& commands)
{
    const i16 queue = transfer_queue(record);
    return {.command = queue == EXTENDED_COMMANDS ? commands.extended : commands.older,
            .queue = queue,
            .arg3 = 1,
            .type = DATA_BYTES_4,
            .flags = 4};
}

i16 put_target(HandleRecord& record, Text folder, Text name, FolderArgument& target)
{
    const u32 length = build_folder_name_arg(folder, name, target);
    if (length == FOLDER_TOO_LONG) return refuse(record, RC_DATA, 1);
    if (length == NAME_TOO_LONG) return refuse(record, RC_DATA, 2);
    return RC_OK;
}

// ---- Data, by their type -----------------------------------------------------------------------------

namespace
{

constexpr u16 NO = 0;       // the controller has no such transfer
constexpr u16 ANY = 1;      // the extended command for all other types
constexpr i16 BY_TYPE = -1; // an argument

struct DeviceData {
    i16 first, last;
    DeviceCommands punch, read;
    i16 argument = 0;
};

constexpr DeviceCommands PUNCH_OFFSETS{0x20A5, 0x3020}, READ_OFFSETS{0x20A4, 0x301F};
constexpr DeviceCommands PUNCH_OTHERS{0x20C2, 0x302A}, READ_OTHERS{0x20C1, 0x3029};

constexpr DeviceData DEVICE_DATA[] = {
    {1, 1, PUNCH_OFFSETS, READ_OFFSETS, BY_TYPE},
    {2, 2, {0x20A3, 0x301E}, {0x20A2, 0x301D}},
    {3, 3, {0x20A9, 0x3024}, {0x20A8, 0x3023}},
    {4, 4, {0x20A7, 0x3022}, {0x20A6, 0x3021}},
    {5, 5, {0x20AB, 0x3026}, {0x20AA, 0x3025}},
    {7, 7, {0x20AC, 0x3027}, {NO, ANY}}, // 1 as the argument of 0x3027
    {8, 8, {0x20AD, 0x3028}, {0x2133, 0x3042}},
    {10, 10, {0x2139, 0x3046}, {0x2138, 0x3045}},
    {11, 11, PUNCH_OFFSETS, READ_OFFSETS, BY_TYPE},
    {12, 15, PUNCH_OTHERS, READ_OTHERS, BY_TYPE},
    {16, 16, PUNCH_OFFSETS, READ_OFFSETS, BY_TYPE},
    {17, 17, {0x20E1, 0x302E}, {0x20E0, 0x302D}},
    {18, 18, {0x20EA, 0x3030}, {0x20E9, ANY}},
    {19, 21, PUNCH_OTHERS, READ_OTHERS, BY_TYPE},
    {22, 22, {0x2102, 0x303A}, {0x2101, 0x3039}},
    {23, 23, {0x20EC, 0x3031}, {NO, ANY}},
    {24, 24, {0x210E, 0x303E}, {0x210D, 0x303D}},
    {25, 26, PUNCH_OTHERS, READ_OTHERS, BY_TYPE},
    {27, 28, PUNCH_OTHERS, {NO, ANY}, BY_TYPE},
    {29, 29, {0x2127, 0x303F}, {NO, ANY}},
    {30, 30, {0x2131, 0x3040}, {NO, ANY}},
    {31, 31, PUNCH_OFFSETS, READ_OFFSETS, BY_TYPE},
    {32, 32, {0x2137, 0x3044}, {NO, ANY}},
    {33, 33, {0x213B, 0x3048}, {0x213A, 0x3047}},
    {34, 34, {0x2151, 0x304A}, {0x2150, 0x3049}},
    {35, 35, {0x213E, 0x304B}, {0x213F, 0x304C}},
    {36, 36, {0x215C, 0x3052}, {0x215B, 0x3051}},
    {37, 42, PUNCH_OTHERS, READ_OTHERS, BY_TYPE},
    {43, 43, {NO, 0x3055}, {NO, 0x3054}},
    {44, 44, {NO, 0x3059}, {NO, ANY}},
    {45, 45, {NO, ANY}, {NO, 0x3058}},
    {46, 46, {NO, 0x305D}, {NO, 0x305E}},
    {47, 47, {NO, 0x305F}, {NO, 0x3060}},
    {48, 48, {NO, 0x3064}, {NO, 0x3065}},
    {49, 49, {NO, 0x3062}, {NO, 0x3063}},
    {53, 53, {NO, 0x3070}, {NO, ANY}, 0},
    {54, 54, {NO, 0x3070}, {NO, ANY}, 1},
    {55, 55, {NO, 0x3070}, {NO, ANY}, 2},
    {56, 56, {NO, 0x306E}, {NO, ANY}},
    {59, 62, PUNCH_OTHERS, READ_OTHERS, BY_TYPE},
    {69, 69, {NO, 0x3079}, {NO, 0x307A}},
    {72, 72, {NO, 0x307D}, {NO, ANY}},
    {73, 73, {NO, 0x3075}, {NO, ANY}},
    {99, 99, {NO, 0x3093}, {NO, ANY}, 2},
};
constexpr DeviceData ANY_OTHER{0, 0, {NO, ANY}, {NO, ANY}};

constexpr u16 PUNCH_ANY = 0x3073, READ_ANY = 0x3074;

// These reads have an option of their own.
constexpr u16 READS_WITH_OPTION[] = {0x301F, 0x301D, 0x3021, 0x3039, 0x3049};

constexpr u16 PUNCH_BLOCK = 0x3066;

// A block of data that has a name.
struct NamedBlock {
    u32 value1, value2;
    char name[234];
    char terminator;
    u8 unused[5];
};
static_assert(sizeof(NamedBlock) == 248);

} // namespace

i16 transfer_data(HandleRecord& record, DeviceWay way, i16 type, Text device, Step step, i16* status)
{
    const bool punches = way == DeviceWay::punch;
    const auto* const found = std::ranges::find_if(
        DEVICE_DATA, [=](const DeviceData& row) { return type >= row.first && type <= row.last; });
    const DeviceData& row = found != std::end(DEVICE_DATA) ? *found : ANY_OTHER;
    Question question = device_question(record, punches ? row.punch : row.read);
    if (question.command == NO) return RC_ATTRIBUTE;
    question.arg1 = row.argument == BY_TYPE ? type : row.argument;
    if (question.command == 0x3027) question.arg1 = 1;
    if (question.command == ANY) {
        question.command = punches ? PUNCH_ANY : READ_ANY;
        question.arg1 = type;
    }
    if (punches && type == 78) question.arg2 = 1;
    if (std::ranges::count(READS_WITH_OPTION, question.command) && record.options[OPTION_WRITE_FLAG])
        question.flags = 0x44;
    const std::string text(device);
    question.data = text.c_str();
    return device_transfer(record, question, step, status);
}

// The program transfers that the controller can stop.
i16 cnc_stop_async_read_punch_impl(HandleRecord& record)
{
    constexpr u16 STOPPABLE[] = {0x3019, 0x301A, 0x301C, 0x3034, 0x3035, 0x305B, 0x305C, 0x307C};
    const u16 command = record.node_work_area->sessions[0][EXTENDED_COMMANDS].command;
    const bool runs = is_outstanding(record, {.command = command, .queue = EXTENDED_COMMANDS});
    if (!runs || !std::ranges::count(STOPPABLE, command)) return RC_NOT_AVAILABLE;
    return ask(record, {.command = 0x0072, .type = DATA_WORDS});
}

} // namespace kalep

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_punch_data(u16 handle, i16 type, const char* device)
{
    return framed<transfer_data>(handle, DeviceWay::punch, type, device, Step::whole, NO_STATUS);
}

KALEP_EXPORT i16 KALEP_CALL cnc_start_async_data_punch(u16 handle, i16 type, const char* device)
{
    return framed<transfer_data>(handle, DeviceWay::punch, type, device, Step::start, NO_STATUS);
}

KALEP_EXPORT i16 KALEP_CALL cnc_end_async_data_punch(u16 handle, i16 type, i16* result)
{
    return framed<transfer_data>(handle, DeviceWay::punch, type, "", Step::end, result);
}

KALEP_EXPORT i16 KALEP_CALL cnc_read_data(u16 handle, i16 type, const char* device)
{
    return framed<transfer_data>(handle, DeviceWay::read, type, device, Step::whole, NO_STATUS);
}

KALEP_EXPORT i16 KALEP_CALL cnc_start_async_data_read(u16 handle, i16 type, const char* device)
{
    return framed<transfer_data>(handle, DeviceWay::read, type, device, Step::start, NO_STATUS);
}

KALEP_EXPORT i16 KALEP_CALL cnc_end_async_data_read(u16 handle, i16 type, i16* result)
{
    return framed<transfer_data>(handle, DeviceWay::read, type, "", Step::end, result);
}

KALEP_EXPORT i16 KALEP_CALL cnc_punch_data_start(u16 handle, i16 type, u32 value1, u32 value2,
                                                 const char* name)
{
    return framed<Gate::capability>(handle, {name}, [&](HandleRecord& record) -> i16 {
        NamedBlock block{value1, value2};
        if (Text(name).size() > sizeof block.name) return refuse(record, RC_DATA, 1);
        copy_text(name, block.name);
        return kernel_request_async_start(
            record, {.command = PUNCH_BLOCK, .arg1 = type, .arg3 = 1, .data = block, .flags = 4});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_punch_data_end(u16 handle, u32* value1, u32* value2, i16* result)
{
    return framed<Gate::capability>(handle, {value1, value2, result}, [&](HandleRecord& record) {
        for (const u32* value : {value1, value2}) touch(value);
        NamedBlock block{};
        const Question question{
            .command = PUNCH_BLOCK, .arg3 = 1, .type = DATA_BYTES, .length = sizeof block, .flags = 4};
        const i16 ended = device_transfer(record, question, Step::end, result, block);
        *value1 = block.value1;
        *value2 = block.value2;
        return ended;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_stop_async_read_punch(u16 handle)
{
    return framed<cnc_stop_async_read_punch_impl, Gate::capability>(handle);
}
