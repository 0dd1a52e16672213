// State of the process that exists before the first constructor runs and after the last destructor has: the
// system may load and unload the library at either end. Locks are recursive ones, as std::mutex has no
// constant initialiser on Windows.
#pragma once

namespace kalep
{

template <typename T>
class Permanent
{
public:
    constexpr Permanent() : value_() {}
    ~Permanent() {}

    T& operator*() { return value_; }
    T* operator->() { return &value_; }

private:
    union {
        T value_;
    };
};

} // namespace kalep
