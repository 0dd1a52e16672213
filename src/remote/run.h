// Commands that are the remote form of an exported function, each in one line:
//
//     {288, run<cnc_rdtimer_impl, A1W, answer<BYTES, 8>>},
//     {163, run<read_axis_status, A1W, A2W, list<U32>, COUNT>},
//
// After the body stands where each of its arguments comes from:
//
//     A1 ... A4                the four arguments that the client sent; A1W ... A4W: their lower halves
//     -1, 0, 5 ...             always this number
//     data<type, records>      the next records that the client sent; without a number one
//     data_list<type>          all that are left
//     answer<type, records>    what the body writes here is sent back, in this order
//     list<type, A2>           the same for up to A2 records; without A2 for as many as a packet carries
//     COUNT                    the length of the list, before and after the body; COUNT16, COUNT32: sent, too
#pragma once

#include <tuple>
#include <type_traits>

#include "remote/call.h"

namespace kalep
{

// ---- How bodies take records -------------------------------------------------------------------------

// As T*, T& or T, several also as std::span<T>.
template <typename Argument>
struct RecordOf {
    using T = std::remove_const_t<std::remove_pointer_t<std::remove_reference_t<Argument>>>;
};
template <typename Element>
struct RecordOf<std::span<Element>> {
    using T = std::remove_const_t<Element>;
};

template <typename Argument, typename T>
Argument pass(T& record)
{
    if constexpr (std::is_pointer_v<Argument>)
        return &record;
    else
        return record;
}
template <typename Argument, typename T>
Argument pass(std::span<T> records)
{
    if constexpr (std::is_pointer_v<Argument>)
        return records.data();
    else
        return records;
}

// A struct or an array holds all records, a number may be the first of several.
template <typename T>
constexpr bool holds(u16 type, u32 records)
{
    const u32 bytes = records * record_size(type);
    return std::is_class_v<T> || std::is_array_v<T> ? bytes <= sizeof(T) : bytes % sizeof(T) == 0;
}
template <typename Argument, typename T = typename RecordOf<Argument>::T>
constexpr bool is_list(u16 type)
{
    const bool numbers = std::is_pointer_v<Argument> && holds<T>(type, 1); // several for each record
    return type == BYTES || record_size(type) == sizeof(T) || (numbers && std::is_arithmetic_v<T>);
}

// ---- Where arguments come from -----------------------------------------------------------------------

struct Sent {
    u8 index;
    bool half = false;

    template <typename Argument>
    Argument get(const Call& call) const
    {
        const u32 value = call.request.arguments[index];
        return static_cast<Argument>(half ? static_cast<u16>(value) : value);
    }
};
inline constexpr Sent A1{0}, A2{1}, A3{2}, A4{3};
inline constexpr Sent A1W{0, true}, A2W{1, true}, A3W{2, true}, A4W{3, true};

template <u16 type, u32 records>
struct Data {
    template <typename Argument, typename T = typename RecordOf<Argument>::T>
    Argument get(Call& call) const
    {
        static_assert(holds<T>(type, records));
        return pass<Argument>(call.data<T>(type, records));
    }
};
template <u16 type, u32 records = 1>
inline constexpr Data<type, records> data;

template <u16 type>
struct DataList {
    template <typename Argument, typename T = typename RecordOf<Argument>::T>
    Argument get(Call& call) const
    {
        static_assert(is_list<Argument>(type));
        return pass<Argument>(call.data_list<T>(type));
    }
};
template <u16 type>
inline constexpr DataList<type> data_list;

template <u16 type, u32 records>
struct Answer {
    template <typename Argument, typename T = typename RecordOf<Argument>::T>
    Argument get(Call& call) const
    {
        static_assert(holds<T>(type, records));
        return pass<Argument>(call.answer<T>(type, records));
    }
};
template <u16 type, u32 records = 1>
inline constexpr Answer<type, records> answer;

template <u16 type, Sent... limit>
struct List {
    template <typename Argument, typename T = typename RecordOf<Argument>::T>
    Argument get(Call& call) const
    {
        static_assert(is_list<Argument>(type));
        return pass<Argument>(call.list<T>(type, limit.template get<u32>(call)...));
    }
};
template <u16 type, Sent... limit>
inline constexpr List<type, limit...> list;

struct Count {
    u16 sent_as = BYTES; // not at all

    template <typename Argument, typename T = typename RecordOf<Argument>::T>
    Argument get(Call& call) const
    {
        if (sent_as != BYTES) call.answer_count(sent_as);
        return pass<Argument>(call.count<T>());
    }
};
inline constexpr Count COUNT, COUNT16{U16}, COUNT32{U32};

// ---- The command -------------------------------------------------------------------------------------

template <typename Argument, auto source>
Argument fetch(Call& call)
{
    if constexpr (std::is_class_v<decltype(source)>)
        return source.template get<Argument>(call);
    else
        return static_cast<Argument>(source);
}

template <auto body, auto... sources, typename Result, typename... Arguments>
i16 call_body(Call& call, Result (*)(HandleRecord&, Arguments...))
{
    static_assert(sizeof...(sources) == sizeof...(Arguments), "say where each argument comes from");
    std::tuple<Arguments...> arguments{fetch<Arguments, sources>(call)...}; // in this order, as in all braces
    if (call.failed()) return RC_OK;
    return std::apply(body, std::tuple_cat(std::tie(call.record), std::move(arguments)));
}

template <auto body, auto... sources>
i16 run(Call& call)
{
    return call_body<body, sources...>(call, body);
}

} // namespace kalep
