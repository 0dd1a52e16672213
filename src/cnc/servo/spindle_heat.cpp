// The heat of spindles, as the controller reckons it.
#include <algorithm>
#include <cstring>

#include <kalep/servo.h>

#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/link/ask.h"
#include "core/records.h"
#include "core/tables/spindle_tables.h"

using namespace kalep;

namespace
{

// ---- Graphs ------------------------------------------------------------------------------------------

// Bytes that carry nothing stay as they are.
constexpr RecordLayout GRAPH = "4*x8 u32 u16 2*x8 18*(2*u32 u16 2*x8)"_record; // without the caller's choice
constexpr RecordLayout POINTS = "3*u16 2*x8 9*(2*u32 u16 2*x8)"_record;
constexpr RecordLayout SINGLE_VALUE = "3*u16 2*x8 u32 u16 102*x8"_record;

i16 read_graph(HandleRecord& record, i16 number1, i16 number2, SmrtlmGraph* graph)
{
    SmrtlmGraph read{};
    read.select1 = graph->select1;
    read.select2 = graph->select2;
    if (i16 failed = ask(record, {.command = 0x22CE, .arg1 = number1, .arg2 = number2, .data = read}, read))
        return failed;
    copy_fields<GRAPH>(read, *graph);
    return RC_OK;
}

i16 write_graph(HandleRecord& record, i16 number, const SmrtlmGraphWrite* graph)
{
    SmrtlmGraphWrite sent{};
    if (graph->has_points)
        copy_fields<POINTS>(*graph, sent);
    else
        copy_fields<SINGLE_VALUE>(*graph, sent);
    return ask(record, {.command = 0x22CF, .arg1 = number, .data = sent, .flags = 0x08});
}

// ---- Values ------------------------------------------------------------------------------------------

i16 read_heat(HandleRecord& record, i16 type, i16 spindle, SmrtlmData* data)
{
    enum : i16 { OF_SELECTED_SPINDLE = 0, OF_SPINDLE = 1 };
    enum : u16 { WRONG_SPINDLE = 1, WRONG_MODE = 2 };
    constexpr u16 NO_SPINDLE = 3;
    static_assert(sizeof(SmrtlmItem) == sizeof(SmrtlmValue));

    std::ranges::fill(data->values1, SmrtlmValue{});
    std::ranges::fill(data->values2, SmrtlmValue{});
    record.detail_error = record.detail_error2 = 0;
    if (!param_bit(record, 9937, 1)) return RC_NO_OPTION;
    if (type != OF_SELECTED_SPINDLE && type != OF_SPINDLE) return RC_NUMBER;
    if (type == OF_SPINDLE && spindle < 1) return refuse(record, RC_ATTRIBUTE, WRONG_SPINDLE);
    if (data->mode < 0 || data->mode > 1) return refuse(record, RC_ATTRIBUTE, WRONG_MODE);

    SmrtlmItem items[12];
    const i32 index = type == OF_SPINDLE ? spindle - 1 : -1;
    const i32 missing = read_smrtlm_spindle_data(record, record.path_index, index, items);
    if (missing == INDEX_OUT_OF_RANGE) {
        if (type == OF_SPINDLE) return refuse(record, RC_ATTRIBUTE, WRONG_SPINDLE);
        for (SmrtlmValue& value : data->values1) value.state = NO_SPINDLE;
        for (SmrtlmValue& value : data->values2) value.state = NO_SPINDLE;
        return RC_OK;
    }
    if (missing) return RC_UNKNOWN;
    std::memcpy(data->values1, items, sizeof data->values1);
    std::memcpy(data->values2, items + (data->mode == 1 ? 8 : 4), sizeof data->values2);
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_smrtlm_rdspchrgrh(u16 handle, i16 number1, i16 number2, SmrtlmGraph* graph)
{
    return framed<read_graph, Gate::capability>(handle, number1, number2, graph);
}

KALEP_EXPORT i16 KALEP_CALL cnc_smrtlm_wrspchrgrh(u16 handle, i16 number, const SmrtlmGraphWrite* graph)
{
    return framed<write_graph, Gate::capability>(handle, number, graph);
}

KALEP_EXPORT i16 KALEP_CALL cnc_smrtlm_wrfromspchrgrh(u16 handle)
{
    return framed<Gate::capability>(handle, {}, [](HandleRecord& record) -> i16 {
        return ask(record, {.command = 0x22D4, .type = DATA_WORDS});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_smrtlm_rddata(u16 handle, i16 type, i16 spindle, SmrtlmData* data)
{
    return framed<read_heat, Gate::capability>(handle, type, spindle, data);
}
