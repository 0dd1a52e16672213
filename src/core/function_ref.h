// A function or lambda that is handed down to be called, not to be kept:
//
//     void for_each_axis(FunctionRef<void(i32 axis)> action);
//     for_each_axis([&](i32 axis) { sum += values[axis]; });
#pragma once

#include <concepts>
#include <memory>
#include <type_traits>

namespace kalep
{

template <typename Signature>
class FunctionRef;

template <typename Result, typename... Arguments>
class FunctionRef<Result(Arguments...)>
{
public:
    template <std::invocable<Arguments...> Function>
    FunctionRef(const Function& function)
        : function_(std::addressof(function)),
          call_([](const void* target, Arguments... arguments) -> Result {
              return (*static_cast<const Function*>(target))(arguments...);
          })
    {
    }

    Result operator()(Arguments... arguments) const { return call_(function_, arguments...); }

private:
    const void* function_;
    Result (*call_)(const void*, Arguments...);
};

} // namespace kalep
