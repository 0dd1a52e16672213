#include "core/handle/options.h"

#include <algorithm>

#include "core/handle/library.h"
#include "core/handle/path.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

// How an option keeps the number that it is set to.
enum class Form {
    byte,       // the first byte, read back with its sign
    plain_byte, // the first byte, read back without it
    word,       // the first 16 bits, with their sign
    plain_word, // the first 16 bits
    flag,       // 1 for everything but 0
    flag_20,    // 0x20 for everything but 0
    flag_40,    // 0x40 for everything but 0
};

struct OptionRule {
    i32 number;
    Form form = Form::byte;
    i32 at_open = 0;
    bool remote = false; // also for remote sessions
};
constexpr bool REMOTE = true;

constexpr OptionRule RULES[] = {
    {0},
    {1, Form::byte, 1, REMOTE},
    {2},
    {3},
    {4, Form::byte, 1},
    {5, Form::flag},
    {6, Form::word, 0, REMOTE},
    {7},
    {8, Form::flag_20},
    {9, Form::byte, 0, REMOTE},
    {10, Form::plain_word},
    {11},
    {12},
    {13},
    {14},
    {15, Form::byte, 0, REMOTE},
    {16, Form::flag_20, 0, REMOTE},
    {18},
    {19, Form::byte, 0, REMOTE},
    {20},
    {22},
    {23},
    {24},
    {25},
    {26},
    {27},
    {28},
    {29, Form::byte, 0, REMOTE},
    {30},
    {31, Form::byte, 0, REMOTE},
    {32, Form::byte, 0, REMOTE},
    {33},
    {35},
    {36, Form::byte, 0, REMOTE},
    {37, Form::byte, 0, REMOTE},
    {38},
    {39},
    {41, Form::byte, 0, REMOTE},
    {42},
    {43},
    {44, Form::byte, 0, REMOTE},
    {45},
    {46},
    {47},
    {48},
    {49},
    {50},
    {51, Form::flag, 0, REMOTE},
    {53, Form::plain_word, 0, REMOTE},
    {54},
    {55},
    {56},
    {57},
    {58, Form::byte, 0, REMOTE},
    {59, Form::plain_word, 1, REMOTE},
    {60, Form::flag, 0, REMOTE},
    {61, Form::byte, 0, REMOTE},
    {62, Form::byte, 0, REMOTE},
    {63, Form::byte, 1, REMOTE},
    {64, Form::flag_40},
    {65, Form::byte, 0, REMOTE},
    {66, Form::byte, 0, REMOTE},
    {67, Form::flag, 0, REMOTE},
    {68, Form::plain_byte, 0, REMOTE},
    {69, Form::byte, 0, REMOTE},
    {128},
    {256},
    {512},
    {1024, Form::byte, 0, REMOTE},
    {2048},
    {4096},
};
static_assert(std::ranges::none_of(RULES,
                                   [](const OptionRule& rule) { return option_place(rule.number) < 0; }));

const OptionRule* rule_of(i32 number)
{
    const auto rule = std::ranges::find(RULES, number, &OptionRule::number);
    return rule == std::end(RULES) ? nullptr : rule;
}

i32 kept_value(Form form, u32 value)
{
    switch (form) {
    case Form::byte:
        return static_cast<i8>(value);
    case Form::plain_byte:
        return static_cast<u8>(value);
    case Form::word:
        return static_cast<i16>(value);
    case Form::plain_word:
        return static_cast<u16>(value);
    case Form::flag:
        return value != 0;
    case Form::flag_20:
        return value ? 0x20 : 0;
    case Form::flag_40:
        return value ? 0x40 : 0;
    }
    return 0;
}

void store_speedup(HandleRecord& record, i32 value)
{
    record.options[LIBOPT_PROG_LEDT_SPUP] = value;
    record.ledt_speedup = static_cast<u8>(value);
}

// One value for the options that speed up program work together.
void store_ma_opt(HandleRecord& record, i32 value)
{
    record.options[LIBOPT_MA_OPT] = value;
    record.options[LIBOPT_PROG_CHECK_CMNT] = value;
    store_speedup(record, value);
    record.options[LIBOPT_ASYNC_SEARCHWORD] = value;
    record.options[LIBOPT_SEARCHWORD_PNTR] = value;
}

// Whether the node has what the option needs.
bool node_allows(const HandleRecord& record, i32 option)
{
    const NodeConfig& config = record.node_work_area->config;
    const bool other_axes = config.hidden_path_flag || config.alt_axis_feature;
    switch (option) {
    case OPTION_OTHER_EXECUTOR_SIZE:
        return config.feature_14_30;
    case LIBOPT_ALT_AXIS_MODE:
        return other_axes;
    case LIBOPT_HIDE_PATHS:
        return other_axes && config.feature_14_30;
    default:
        return true;
    }
}

bool value_allowed(i32 option, u32 value)
{
    switch (option) {
    case OPTION_CONDENSE_WAY:
        return static_cast<u8>(value) <= 2;
    case LIBOPT_MA_OPT:
        return static_cast<u8>(value) != 0;
    case LIBOPT_REQUEST_TIMEOUT:
        return value <= 0xFFFF;
    default:
        return true;
    }
}

void store_option(HandleRecord& record, const OptionRule& rule, u32 value)
{
    const i32 kept = kept_value(rule.form, value);
    record.options[rule.number] = kept;
    switch (rule.number) {
    case LIBOPT_HIDE_PATHS:
        record.options[LIBOPT_ALT_AXIS_MODE] = kept;
        break;
    case LIBOPT_PROG_LEDT_SPUP:
        store_speedup(record, kept);
        break;
    case LIBOPT_MA_OPT:
        store_ma_opt(record, kept);
        break;
    }
}

} // namespace

void reset_options(LibraryOptions& options)
{
    options = {};
    for (const OptionRule& rule : RULES) options[rule.number] = rule.at_open;
}

i16 get_option(HandleRecord& record, i32 option, u32* value, u32* size)
{
    if (*size < 4) return RC_LENGTH;
    if (option == LIBOPT_ENABLE_KALEP_DMA) return RC_NOT_AVAILABLE;
    if (!rule_of(option)) return RC_ATTRIBUTE;
    *value = static_cast<u32>(record.options[option]);
    *size = 4;
    return RC_OK;
}

i16 set_option(HandleRecord& record, i32 option, const u32* value, u32 size)
{
    if (size < 4) return RC_LENGTH;
    if (option == LIBOPT_ENABLE_KALEP_DMA) return RC_NOT_AVAILABLE;
    const OptionRule* rule = rule_of(option);
    if (!rule) return RC_ATTRIBUTE;
    if (!node_allows(record, option)) return RC_NO_OPTION;
    if (!value_allowed(option, *value)) return RC_DATA;
    store_option(record, *rule, *value);
    return RC_OK;
}

i16 cnc_getlibopt_impl(HandleRecord& record, i32 option, u32* value, u32* size)
{
    if (*size < 4) return RC_LENGTH;
    const OptionRule* rule = rule_of(option);
    if (!rule || !rule->remote) return RC_ATTRIBUTE;
    return get_option(record, option, value, size);
}

i16 cnc_setlibopt_impl(HandleRecord& record, i32 option, const u32* value, u32 size)
{
    if (size < 4) return RC_LENGTH;
    const OptionRule* rule = rule_of(option);
    if (!rule || !rule->remote) return RC_ATTRIBUTE;
    if (!value_allowed(option, *value)) return RC_DATA;
    store_option(record, *rule, *value);
    return RC_OK;
}

void read_libopt_registry(HandleRecord& record)
{
    const auto setting = [](std::string_view name) {
        return platform::read_setting(platform::Settings::user, name);
    };
    const auto store = [&](std::string_view name, i32 option) {
        if (const auto value = setting(name)) record.options[option] = static_cast<i8>(*value);
    };
    if (const auto value = setting("MA_OPT")) store_ma_opt(record, static_cast<i8>(*value));
    store("PROG_CHECK_CMNT", LIBOPT_PROG_CHECK_CMNT);
    if (const auto value = setting("PROG_LEDT_SPUP")) store_speedup(record, static_cast<i8>(*value));
    store("ASYNC_SEARCHWORD", LIBOPT_ASYNC_SEARCHWORD);
    store("SEARCHWORD_PNTR", LIBOPT_SEARCHWORD_PNTR);
    store("PROG_UPLD_PROT", LIBOPT_PROG_UPLD_PROT);
    if (const auto value = setting("CAS_CONTROL_EXEC_BIT")) store_cas_word(CasWord::exec_bit, *value);
    if (const auto value = setting("CAS_EXEC_CONTROL_SIZE")) store_cas_word(CasWord::control_size, *value);
}

i16 with_option(u16 handle, i32 option, u32 value, FunctionRef<i16()> call)
{
    const auto set = [&](u32 value) { cnc_setlibopt(handle, option, &value, sizeof value); };
    i16 result = RC_SYSTEM;
    set(value);
    platform::guarded([&] { result = call(); }, [&] { set(0); });
    set(0);
    return result;
}

} // namespace kalep
