// Commands that are the remote form of an exported function, each in one line:
//
//     {288, run<cnc_rdtimer_impl, A1W, answer<BYTES, 8>>},
//     {163, run<read_axis_status, A1W, A2W, list<U32>, COUNT>},
//
// After the body stands where each of its arguments comes from. CONTRIBUTING.md lists these sources.
#pragma once

#include <tuple>
#include <type_traits>
#include <utility>

#include "core/link/ask.h"
#include "remote/call.h"

namespace kalep
{

// Why a row is refused.
enum class Mistake { none, body, sources, width, constant, record, count };

// ---- How bodies take their arguments -----------------------------------------------------------------

// A record as T, T& or T*; several as T*, std::span<T> or, if they are characters, as a Text. Bytes may be a
// void*, too.
template <typename Argument>
struct Taken {
    using T = std::remove_const_t<std::remove_pointer_t<std::remove_reference_t<Argument>>>;
    static constexpr bool several = std::is_pointer_v<Argument>;
};
template <typename Argument>
    requires std::is_void_v<std::remove_pointer_t<Argument>>
struct Taken<Argument> {
    using T = std::byte;
    static constexpr bool several = true;
};
template <typename Element, std::size_t extent>
struct Taken<std::span<Element, extent>> {
    using T = std::remove_const_t<Element>;
    static constexpr bool several = true;
};
// A text, or what a text names.
template <typename Argument>
    requires(std::is_class_v<Argument> && std::is_convertible_v<Text, Argument>)
struct Taken<Argument> {
    using T = char;
    static constexpr bool several = true;
};

template <typename T>
constexpr bool is_number = std::is_arithmetic_v<T> || std::is_enum_v<T>;

template <typename Argument, typename T>
Argument refer_to(T& number)
{
    if constexpr (std::is_pointer_v<Argument>)
        return &number;
    else
        return number;
}

// Below, `get` fetches an argument of the body, and `mistake` tells why it can't.

// ---- Numbers -----------------------------------------------------------------------------------------

// An argument that the client sent.
template <typename Width>
struct SentArgument {
    u8 index;

    Width value(const Call& call) const { return static_cast<Width>(call.request.arguments[index]); }

    template <typename Argument>
    Argument get(const Call& call) const
    {
        return static_cast<Argument>(value(call));
    }
    template <typename Argument>
    constexpr Mistake mistake(bool) const
    {
        const bool is_named = std::is_class_v<Argument> && std::is_constructible_v<Argument, Width>;
        const bool fits = is_named || (is_number<Argument> && sizeof(Argument) == sizeof(Width));
        return fits ? Mistake::none : Mistake::width;
    }
};
inline constexpr SentArgument<u32> A1{0}, A2{1}, A3{2}, A4{3};
inline constexpr SentArgument<u16> A1W{0}, A2W{1}, A3W{2}, A4W{3};
inline constexpr SentArgument<u8> A1B{0}, A2B{1}, A3B{2}, A4B{3};

// A copy of it that the body changes; sent back unless the type is BYTES.
template <auto sent, RecordType type>
struct Changed {
    template <typename Argument, typename T = typename Taken<Argument>::T>
    Argument get(Call& call) const
    {
        T* number;
        if constexpr (type == BYTES)
            number = &call.unsent<T>();
        else
            number = &call.answer<type, T>();
        *number = sent.template get<T>(call);
        return refer_to<Argument>(*number);
    }
    template <typename Argument, typename T = typename Taken<Argument>::T>
    constexpr Mistake mistake(bool counted) const
    {
        if (std::is_same_v<Argument, T>) return Mistake::width;
        if (type != BYTES && !holds<T, type>) return Mistake::record;
        return sent.template mistake<T>(counted);
    }
};
template <auto sent, RecordType type = BYTES>
inline constexpr Changed<sent, type> changed;

template <typename Argument, auto value>
concept Holds = !std::is_reference_v<Argument> && requires { Argument{value}; };
// What a body takes by reference stands in its row by its address.
template <typename Argument, auto value>
concept RefersTo = std::is_same_v<decltype(*value), Argument>;

template <auto value>
struct Constant {
    template <typename Argument>
    Argument get(Call&) const
    {
        if constexpr (RefersTo<Argument, value>)
            return *value;
        else
            return Argument{value};
    }
    template <typename Argument>
    constexpr Mistake mistake(bool) const
    {
        return Holds<Argument, value> || RefersTo<Argument, value> ? Mistake::none : Mistake::constant;
    }
};

// ---- Records -----------------------------------------------------------------------------------------

enum class Way { from_client, to_client };

template <Way way, RecordType type, u32 records>
struct Records {
    static constexpr u32 BYTES_IN_ALL = records * record_size<type>;

    // The body's T, or as many of them as there are bytes.
    template <typename Argument, typename T = typename Taken<Argument>::T>
    using Memory =
        std::conditional_t<Taken<Argument>::several, T[std::max<u32>(1, BYTES_IN_ALL / sizeof(T))], T>;

    template <typename Argument, typename T = Memory<Argument>>
    Argument get(Call& call) const
    {
        if constexpr (way == Way::from_client)
            return call.data<type, T>();
        else
            return call.answer<type, T>();
    }
    template <typename Argument, typename T = Memory<Argument>>
    constexpr Mistake mistake(bool) const
    {
        const bool fits = sizeof(T) == BYTES_IN_ALL && holds<T, type> && std::is_convertible_v<T&, Argument>;
        return fits ? Mistake::none : Mistake::record;
    }
};
template <RecordType type, u32 records = 1>
inline constexpr Records<Way::from_client, type, records> data;
template <RecordType type, u32 records = 1>
inline constexpr Records<Way::to_client, type, records> answer;

// ---- Lists -------------------------------------------------------------------------------------------

// Lengths: from number to number, and one for each axis that the node can have.
template <typename Width>
struct Range {
    SentArgument<Width> first, last; // as the body gets them

    std::uint64_t value(const Call& call) const
    {
        using Number =
            std::conditional_t<std::is_same_v<Width, u32>, i32, Width>; // shorter ones have no sign
        const i64 records =
            i64{1} + static_cast<Number>(last.value(call)) - static_cast<Number>(first.value(call));
        return std::max<i64>(records, 0);
    }
};
struct Axes {
    u32 value(const Call& call) const { return call.max_axes(); }

    // Bodies can have it as an argument, too.
    template <typename Argument>
    Argument get(const Call& call) const
    {
        return static_cast<Argument>(value(call));
    }
    template <typename Argument>
    constexpr Mistake mistake(bool) const
    {
        return is_number<Argument> ? Mistake::none : Mistake::width;
    }
};
inline constexpr Axes AXES;
struct Open { // as long as there are data, or as a packet can be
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

template <Way way, RecordType type, auto length, auto times>
struct List {
    static constexpr bool is_open = std::is_same_v<const decltype(length), const Open>;

    // The body's T, or as many numbers as a record has.
    template <typename Argument, typename T = typename Taken<Argument>::T>
    using Item = std::conditional_t<(sizeof(T) < record_size<type>),
                                    T[std::max<u32>(1, record_size<type> / sizeof(T))], T>;

    template <typename Argument, typename T = Item<Argument>>
    Argument get(Call& call) const
    {
        const std::span<T> items = find<T>(call);
        if constexpr (std::is_convertible_v<std::span<T>, Argument>)
            return items;
        else
            return reinterpret_cast<typename Taken<Argument>::T*>(items.data());
    }
    template <typename Argument, typename T = Item<Argument>>
    constexpr Mistake mistake(bool counted) const
    {
        const bool passes = std::is_pointer_v<Argument> || std::is_convertible_v<std::span<T>, Argument>;
        if (!passes || !is_record<T, type>) return Mistake::record;
        const bool knows_end = way == Way::from_client &&
                               (!std::is_pointer_v<Argument> || std::is_same_v<Argument, const char*>);
        return counted || !is_open || knows_end ? Mistake::none : Mistake::count;
    }

private:
    template <typename T>
    static std::span<T> find(Call& call)
    {
        if constexpr (!is_open) {
            const std::uint64_t records = length_of<length>(call) * length_of<times>(call);
            if constexpr (way == Way::from_client)
                return call.data_list<type, T>(records);
            else
                return call.list<type, T>(records);
        } else if constexpr (way == Way::from_client)
            return call.data_list<type, T>();
        else
            return length.held_to_room ? call.open_list<type, T>(call.room() / sizeof(T))
                                       : call.open_list<type, T>();
    }
};
template <RecordType type, auto length = Open{}, auto times = 1>
inline constexpr List<Way::from_client, type, length, times> data_list;
template <RecordType type, auto length = Open{}, auto times = 1>
inline constexpr List<Way::to_client, type, length, times> list;

// A text that may end with the data.
template <u32 field>
struct TextField {
    template <typename Argument>
    Argument get(Call& call) const
    {
        const Text text = call.text(field);
        if constexpr (std::is_pointer_v<Argument>)
            return text.data();
        else
            return text;
    }
    template <typename Argument>
    constexpr Mistake mistake(bool) const
    {
        const bool takes = std::is_same_v<Argument, const char*> || std::is_convertible_v<Text, Argument>;
        return takes ? Mistake::none : Mistake::record;
    }
};
template <u32 field>
inline constexpr TextField<field> text;
inline constexpr TextField<MAX_REQUEST_BLOCK> TEXT;

// The length of the row's list.
struct Count {
    u32 width = 0; // that it is sent in; 0: not at all

    // A body that takes the count by value gets it when the list has been found, wherever that stands.
    struct Value {
        const Call& call;

        template <typename T>
        operator T() const
        {
            return static_cast<T>(call.get_count());
        }
    };

    template <typename Argument>
    decltype(auto) get(Call& call) const
    {
        if (width > 0) call.send_count(width);
        if constexpr (is_number<Argument>)
            return Value{call};
        else
            return refer_to<Argument>(call.count<typename Taken<Argument>::T>());
    }
    template <typename Argument>
    constexpr Mistake mistake(bool) const
    {
        return is_number<typename Taken<Argument>::T> ? Mistake::none : Mistake::count;
    }
};
inline constexpr Count COUNT, COUNT16{sizeof(u16)}, COUNT32{sizeof(u32)};

// ---- The command -------------------------------------------------------------------------------------

template <auto source>
constexpr auto as_source()
{
    if constexpr (std::is_class_v<decltype(source)>)
        return source;
    else
        return Constant<source>{};
}

template <typename Source>
constexpr bool is_list = requires { Source::is_open; };

template <auto... sources, typename Result, typename... Arguments>
    requires std::is_same_v<Result, i16> || std::is_same_v<Result, Reply>
consteval Mistake mistake_in_row(Result (*)(HandleRecord&, Arguments...))
{
    if constexpr (sizeof...(sources) != sizeof...(Arguments))
        return Mistake::sources;
    else {
        const bool counted = (false || ... || std::is_same_v<const decltype(sources), const Count>);
        Mistake first = Mistake::none;
        const auto look_at = [&](Mistake mistake) {
            if (first == Mistake::none) first = mistake;
        };
        (look_at(as_source<sources>().template mistake<Arguments>(counted)), ...);
        if (counted && (0 + ... + is_list<decltype(sources)>) != 1) look_at(Mistake::count);
        return first;
    }
}
template <auto...>
consteval Mistake mistake_in_row(...)
{
    return Mistake::body;
}

template <typename Argument, auto source>
decltype(auto) fetch(Call& call)
{
    return as_source<source>().template get<Argument>(call);
}

template <auto body, auto... sources, typename Result, typename... Arguments>
i16 call_body(Call& call, Result (*)(HandleRecord&, Arguments...))
{
    // In this order, as in all braces.
    std::tuple<decltype(fetch<Arguments, sources>(call))...> arguments{fetch<Arguments, sources>(call)...};
    return std::apply(body, std::tuple_cat(std::tie(call.record), std::move(arguments)));
}

template <auto body, auto... sources>
i16 run(Call& call)
{
    constexpr Mistake mistake = mistake_in_row<sources...>(body);
    static_assert(mistake != Mistake::body, "a body is an i16 or a Reply (HandleRecord&, ...)");
    static_assert(mistake != Mistake::sources, "say where each argument of the body comes from");
    static_assert(mistake != Mistake::width, "A1 is for 32 bits, A1W for 16, A1B for 8, and changed<A1> for "
                                             "an argument that the body takes by pointer or reference");
    static_assert(mistake != Mistake::constant, "an argument can't hold its constant");
    static_assert(mistake != Mistake::record, "an argument doesn't hold records of its type");
    static_assert(mistake != Mistake::count, "a row with a COUNT has one list, and a list without a length "
                                             "has a COUNT");
    if constexpr (mistake == Mistake::none)
        return call_body<body, sources...>(call, body);
    else
        return RC_OK;
}

} // namespace kalep
