// The frame around every exported function that takes a handle: find the handle, see that the simulator still
// runs, call the body, report. A body is a plain function on a HandleRecord and works without its frame.
#pragma once

#include <algorithm>
#include <initializer_list>
#include <type_traits>
#include <utility>

#include "core/function_ref.h"
#include "core/handle_record.h"

namespace kalep
{

enum class Gate {
    none,
    capability, // the node must have the capability flag, else RC_NO_OPTION
};

using BoundBody = FunctionRef<i16(HandleRecord& record)>; // a body with its arguments

// `null_argument`: a pointer that the body needs is null. Answered with RC_DATA once the handle has been
// found good, so that no body tests its pointers.
i16 run_framed(u16 handle, Gate gate, bool null_argument, BoundBody body);

// The part of the frame around the body alone: gives back what is owed (link/taking.h), which takes up to 2
// seconds while the controller hangs, selects the path, and looks at the record's connection when the body is
// aborted or loses the simulator.
//
// A program may catch the access violation of a pointer that it has passed, and go on. Nothing returns then:
// what the call has taken is given back, streams that were open before go on, and `left` ends what the
// caller has begun around the body.
i16 run_guarded(HandleRecord& record, BoundBody body, FunctionRef<void()> left);

// A pointer that callers may leave out: framed<body>(handle, tool, Optional{edges}).
template <typename T>
struct Optional {
    T* pointer;
    operator T*() const { return pointer; }
};

template <typename T>
constexpr bool is_null(T argument)
{
    if constexpr (std::is_pointer_v<T>)
        return argument == nullptr;
    else
        return false;
}

// framed<cnc_reset_impl>(handle): the body in its frame, with whatever arguments it takes.
template <auto Body, Gate gate = Gate::none, typename... Arguments>
i16 framed(u16 handle, Arguments... arguments)
{
    auto bound = [&](HandleRecord& record) -> i16 { return Body(record, arguments...); };
    return run_framed(handle, gate, (is_null(arguments) || ...), bound);
}

// A body that nobody else calls stands in its export. `needed` are the pointers that must not be null:
//
//     const auto body = [&](HandleRecord& record) { return ask(record, {.command = 0x1012}, *values); };
//     return framed(handle, {values}, body);
template <Gate gate = Gate::none>
i16 framed(u16 handle, std::initializer_list<const void*> needed, BoundBody body)
{
    return run_framed(handle, gate, std::ranges::find(needed, nullptr) != needed.end(), body);
}

// ---- The node's connection -----------------------------------------------------------------------------

// RC_OK, or RC_SIMULATOR_GONE. Takes no lock.
i16 check_node_connection(const HandleRecord& record);

// Hands the record's pending error to the node's other handles and gives back what the record holds.
// Returns the pending error.
i16 release_handle_on_error(HandleRecord& record);

} // namespace kalep
