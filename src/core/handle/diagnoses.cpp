#include "core/handle/diagnoses.h"

#include <algorithm>

#include "core/link/ask.h"
#include "core/tables/diagnosis_tables.h"
#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

template <typename Pair>
Reply ask_for_values(HandleRecord& record, std::span<const WantedValue<Pair>> wanted, DataType type)
{
    struct Entry {
        Pair value;
        u32 number, element;
    } entries[MAX_WANTED_DIAGNOSES];
    if (wanted.size() > MAX_WANTED_DIAGNOSES) return {RC_LENGTH};
    const auto used = std::span(entries).first(wanted.size());
    for (u32 i = 0; i < used.size(); ++i) used[i] = {{}, wanted[i].number, wanted[i].element};

    const bool alternative = record.options[LIBOPT_ALT_AXIS_MODE];
    const Question question{.command = 0x1039, .arg1 = alternative, .data = used, .type = type};
    const Reply reply = ask(record, question, used);
    if (reply != RC_OK) return reply;
    for (u32 i = 0; i < used.size(); ++i)
        *wanted[i].value = {used[i].value.value, std::max(used[i].value.decimals, 0)};
    return reply;
}

} // namespace

Reply read_diag_values_by_request(HandleRecord& record, std::span<const WantedDiagnosis> wanted)
{
    return ask_for_values(record, wanted, DATA_QUADS);
}

Reply read_diag_values_by_request(HandleRecord& record, std::span<const WantedDiagnosis64> wanted)
{
    return ask_for_values(record, wanted, DATA_MONITORS);
}

Reply read_diagnosis(HandleRecord& record, u32 number, i32& value)
{
    value = 0;
    DiagDescriptor found;
    if (find_diag_row_hint(record, number, found.row) != 0 ||
        find_diag_descriptor(record, number, found.row, found) != 0 ||
        found.number != static_cast<i32>(number))
        return {RC_OK};
    u32 element = 0;
    switch (found.axis_kind) {
    case PARAM_PER_AXIS:
    case PARAM_PER_SPINDLE:
        return {RC_OK};
    case PARAM_PER_PATH:
        element = record.path_index;
        break;
    case PARAM_PER_GROUP:
        read_path_group_index(record, record.path_index, element);
        break;
    }
    ValuePair pair{};
    const WantedDiagnosis wanted{&pair, number, element};
    const Reply reply = read_diag_values_by_request(record, std::span(&wanted, 1));
    value = pair.value;
    return reply;
}

} // namespace kalep
