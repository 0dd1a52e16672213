// Commands that are the remote form of an exported function, each in one line:
//
//     {288, run<cnc_rdtimer_impl, A1W, answer<BYTES, 8>>},
//     {163, run<read_axis_status, A1W, A2W, list<U32>, COUNT>},
//
// After the body stands where each of its arguments comes from:
//
//     A1 ... A4                the four arguments that the client sent
//     A1W, A1B ...             their lower 16 and 8 bits
//     -1, 0, 5 ...             always this number
//     changed<A2>              an argument that the body changes; changed<A2, U32>: sent back, too
//     data<type, records>      the next records that the client sent; without a number one
//     data_list<type>          all that are left; data_list<type, A2>: exactly A2 records
//     answer<type, records>    what the body writes here is sent back, in this order
//     list<type, A2>           the same for up to A2 records; without A2 for as many as a packet carries
//     COUNT                    the length of the list, before and after the body
//     COUNT16, COUNT32         the same, sent before the list, too
//
// The length of a list is an argument, a number, or
//
//     Range{A1, A2}            from number A1 to number A2
//     AXES                     the axes that the node can have
//     ROOM                     as many as still find room
//
// list<type, Range{A1, A2}, AXES> is as long as both multiplied. The compiler refuses rows that can't be
// right.
#pragma once

#include <tuple>
#include <type_traits>
#include <utility>

#include "remote/call.h"

namespace kalep
{

// Why a row is refused.
enum class Mistake { none, body, sources, width, constant, type, record, count };

// What a source needs to know about its row.
struct RowLists {
    int lists;    // also of the client's data
    bool counted; // by a COUNT
};

// ---- How bodies take their arguments -----------------------------------------------------------------

// A record as T, T& or T*; several as T*, std::span<T> or, if they are characters, std::string_view.
template <typename Argument>
struct Taken {
    using T = std::remove_const_t<std::remove_pointer_t<std::remove_reference_t<Argument>>>;
    static constexpr bool several = std::is_pointer_v<Argument>;
};
template <typename Element, std::size_t extent>
struct Taken<std::span<Element, extent>> {
    using T = std::remove_const_t<Element>;
    static constexpr bool several = true;
};
template <>
struct Taken<std::string_view> {
    using T = char;
    static constexpr bool several = true;
};

template <typename Argument>
constexpr bool is_number = std::is_arithmetic_v<Argument> || std::is_enum_v<Argument>;

template <typename Argument, typename T>
Argument refer_to(T& number)
{
    if constexpr (std::is_pointer_v<Argument>)
        return &number;
    else
        return number;
}

// ---- Numbers -----------------------------------------------------------------------------------------

template <typename Width>
struct Sent {
    u8 index;

    Width value(const Call& call) const { return static_cast<Width>(call.request.arguments[index]); }

    template <typename Argument>
    Argument get(const Call& call) const
    {
        static_assert(sizeof(Argument) == sizeof(Width));
        return static_cast<Argument>(value(call));
    }
    template <typename Argument>
    constexpr Mistake mistake(RowLists) const
    {
        return is_number<Argument> && sizeof(Argument) == sizeof(Width) ? Mistake::none : Mistake::width;
    }
};
inline constexpr Sent<u32> A1{0}, A2{1}, A3{2}, A4{3};
inline constexpr Sent<u16> A1W{0}, A2W{1}, A3W{2}, A4W{3};
inline constexpr Sent<u8> A1B{0}, A2B{1}, A3B{2}, A4B{3};

template <auto sent, u16 type>
struct Changed {
    template <typename Argument, typename T = typename Taken<Argument>::T>
    Argument get(Call& call) const
    {
        if constexpr (type == BYTES)
            return refer_to<Argument>(call.own<T>() = sent.template get<T>(call));
        else
            return refer_to<Argument>(call.answer<type, T>() = sent.template get<T>(call));
    }
    template <typename Argument, typename T = typename Taken<Argument>::T>
    constexpr Mistake mistake(RowLists lists) const
    {
        if (std::is_same_v<Argument, T>) return Mistake::width;
        if (type != BYTES && !holds<T>(type)) return Mistake::record;
        return sent.template mistake<T>(lists);
    }
};
template <auto sent, u16 type = BYTES>
inline constexpr Changed<sent, type> changed;

// ---- Records -----------------------------------------------------------------------------------------

// The argument's T, or as many of them as there are bytes.
template <typename Argument, u32 bytes, typename T = typename Taken<Argument>::T>
using Records = std::conditional_t<Taken<Argument>::several, T[std::max<u32>(1, bytes / sizeof(T))], T>;

template <typename Argument, u16 type, u32 records>
constexpr Mistake mistake_in_records()
{
    constexpr u32 bytes = records * record_size(type);
    using T = Records<Argument, bytes>;
    if (bytes == 0) return Mistake::type;
    const bool fits = sizeof(T) == bytes && holds<T>(type) && std::is_convertible_v<T&, Argument>;
    return fits ? Mistake::none : Mistake::record;
}

template <u16 type, u32 records>
struct Data {
    template <typename Argument>
    Argument get(Call& call) const
    {
        return call.data<type, Records<Argument, records * record_size(type)>>();
    }
    template <typename Argument>
    constexpr Mistake mistake(RowLists) const
    {
        return mistake_in_records<Argument, type, records>();
    }
};
template <u16 type, u32 records = 1>
inline constexpr Data<type, records> data;

template <u16 type, u32 records>
struct Answer {
    template <typename Argument>
    Argument get(Call& call) const
    {
        return call.answer<type, Records<Argument, records * record_size(type)>>();
    }
    template <typename Argument>
    constexpr Mistake mistake(RowLists) const
    {
        return mistake_in_records<Argument, type, records>();
    }
};
template <u16 type, u32 records = 1>
inline constexpr Answer<type, records> answer;

// ---- Lists -------------------------------------------------------------------------------------------

struct Range {
    Sent<u32> first, last;

    std::uint64_t value(const Call& call) const
    {
        const i64 records = i64{1} + static_cast<i32>(last.value(call)) - static_cast<i32>(first.value(call));
        return std::max<i64>(records, 0);
    }
};
struct Axes {
    u32 value(const Call& call) const { return call.max_axes(); }
};
inline constexpr Axes AXES;
struct Open { // as long as there are records, or as a packet can be
    bool held_to_room = false;
};
inline constexpr Open ROOM{true};

template <auto length>
std::uint64_t length_of(const Call& call)
{
    if constexpr (std::is_integral_v<decltype(length)>)
        return length;
    else
        return length.value(call);
}

template <auto length>
inline constexpr bool is_open = std::is_same_v<decltype(length), const Open>;

// The body's T, or as many numbers as a record has.
template <u16 type, typename T>
using ListItem = Records<std::conditional_t<(sizeof(T) < record_size(type)), T*, T>, record_size(type)>;

template <typename Argument, typename Item>
Argument pass_list(std::span<Item> items)
{
    if constexpr (std::is_convertible_v<std::span<Item>, Argument>)
        return items;
    else
        return reinterpret_cast<typename Taken<Argument>::T*>(items.data());
}

template <typename Argument, u16 type>
constexpr Mistake mistake_in_list(bool length_is_known)
{
    using Item = ListItem<type, typename Taken<Argument>::T>;
    if (record_size(type) == 0) return Mistake::type;
    const bool passes = std::is_pointer_v<Argument> || std::is_convertible_v<std::span<Item>, Argument>;
    if (!passes || !is_record<Item>(type)) return Mistake::record;
    return length_is_known ? Mistake::none : Mistake::count;
}

template <u16 type, auto length, auto times>
struct DataList {
    template <typename Argument, typename Item = ListItem<type, typename Taken<Argument>::T>>
    Argument get(Call& call) const
    {
        if constexpr (is_open<length>)
            return pass_list<Argument>(call.data_list<type, Item>());
        else
            return pass_list<Argument>(
                call.data_list<type, Item>(length_of<length>(call) * length_of<times>(call)));
    }
    template <typename Argument>
    constexpr Mistake mistake(RowLists lists) const
    {
        const bool ends_itself = !std::is_pointer_v<Argument> || std::is_same_v<Argument, const char*>;
        return mistake_in_list<Argument, type>(lists.counted || !is_open<length> || ends_itself);
    }
};
template <u16 type, auto length = Open{}, auto times = 1>
inline constexpr DataList<type, length, times> data_list;

template <u16 type, auto length, auto times>
struct List {
    template <typename Argument, typename Item = ListItem<type, typename Taken<Argument>::T>>
    Argument get(Call& call) const
    {
        if constexpr (!is_open<length>)
            return pass_list<Argument>(
                call.list<type, Item>(length_of<length>(call) * length_of<times>(call)));
        else if constexpr (length.held_to_room)
            return pass_list<Argument>(call.open_list<type, Item>(call.room() / sizeof(Item)));
        else
            return pass_list<Argument>(call.open_list<type, Item>());
    }
    template <typename Argument>
    constexpr Mistake mistake(RowLists lists) const
    {
        return mistake_in_list<Argument, type>(lists.counted || !is_open<length>);
    }
};
template <u16 type, auto length = Open{}, auto times = 1>
inline constexpr List<type, length, times> list;

// A body that takes the count by value gets it when the list has been found, wherever that stands.
struct CountByValue {
    const Call& call;

    template <typename T>
    operator T() const
    {
        return static_cast<T>(call.get_count());
    }
};

struct Count {
    u16 sent_as = BYTES; // not at all

    template <typename Argument>
    decltype(auto) get(Call& call) const
    {
        if (sent_as != BYTES) call.send_count(sent_as);
        if constexpr (is_number<Argument>)
            return CountByValue{call};
        else
            return refer_to<Argument>(call.count<typename Taken<Argument>::T>());
    }
    template <typename Argument>
    constexpr Mistake mistake(RowLists lists) const
    {
        const bool fits = is_number<typename Taken<Argument>::T> && lists.lists == 1;
        return fits ? Mistake::none : Mistake::count;
    }
};
inline constexpr Count COUNT, COUNT16{U16}, COUNT32{U32};

// ---- The command -------------------------------------------------------------------------------------

template <typename Source>
constexpr bool is_list(Source)
{
    return false;
}
template <u16 type, auto... length>
constexpr bool is_list(DataList<type, length...>)
{
    return true;
}
template <u16 type, auto... length>
constexpr bool is_list(List<type, length...>)
{
    return true;
}

template <typename Argument, auto source>
constexpr Mistake mistake_in_argument(RowLists lists)
{
    if constexpr (std::is_class_v<decltype(source)>)
        return source.template mistake<Argument>(lists);
    else
        return !std::is_reference_v<Argument> && requires
        {
            Argument{source};
        }
    ? Mistake::none : Mistake::constant;
}

template <auto... sources, typename... Arguments>
consteval Mistake mistake_in_row(i16 (*)(HandleRecord&, Arguments...))
{
    Mistake mistake = Mistake::none;
    if constexpr (sizeof...(sources) == sizeof...(Arguments)) {
        const RowLists lists{(0 + ... + is_list(sources)),
                             (false || ... || std::is_same_v<decltype(sources), const Count>)};
        ((mistake = mistake == Mistake::none ? mistake_in_argument<Arguments, sources>(lists) : mistake),
         ...);
    } else
        mistake = Mistake::sources;
    return mistake;
}
template <auto...>
consteval Mistake mistake_in_row(...)
{
    return Mistake::body;
}

template <typename Argument, auto source>
decltype(auto) fetch(Call& call)
{
    if constexpr (std::is_class_v<decltype(source)>)
        return source.template get<Argument>(call);
    else
        return Argument{source};
}

template <auto body, auto... sources, typename... Arguments>
i16 call_body(Call& call, i16 (*)(HandleRecord&, Arguments...))
{
    // In this order, as in all braces.
    std::tuple<decltype(fetch<Arguments, sources>(call))...> arguments{fetch<Arguments, sources>(call)...};
    return std::apply(body, std::tuple_cat(std::tie(call.record), std::move(arguments)));
}

template <auto body, auto... sources>
i16 run(Call& call)
{
    constexpr Mistake mistake = mistake_in_row<sources...>(body);
    static_assert(mistake != Mistake::body, "a body is an i16 (HandleRecord&, ...)");
    static_assert(mistake != Mistake::sources, "say where each argument of the body comes from");
    static_assert(mistake != Mistake::width,
                  "A1 is for arguments of 32 bits, A1W of 16, A1B of 8, and changed<A1> for those that the "
                  "body takes by pointer or reference");
    static_assert(mistake != Mistake::constant, "an argument can't hold its constant");
    static_assert(mistake != Mistake::type, "there is no such type of records (record_types.h)");
    static_assert(mistake != Mistake::record, "an argument doesn't hold records of its type");
    static_assert(mistake != Mistake::count,
                  "a row with a COUNT has one list, and a list without a length has a COUNT");
    if constexpr (mistake == Mistake::none)
        return call_body<body, sources...>(call, body);
    else
        return RC_OK;
}

} // namespace kalep
