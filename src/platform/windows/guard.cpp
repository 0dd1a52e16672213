// A call's frame-based exception handler, built by hand: the compiler has none, and its catch (...) sees C++
// exceptions only.
#include <windows.h>

#include "platform/platform.h"

namespace kalep::platform
{

namespace
{

// The thread's innermost exception handler; each names the next.
EXCEPTION_REGISTRATION_RECORD*& innermost_handler()
{
    NT_TIB* thread;
    asm volatile("movl %%fs:0x18, %0" : "=r"(thread)); // NtCurrentTeb() draws a false warning
    return thread->ExceptionList;
}

EXCEPTION_DISPOSITION NTAPI end_call(EXCEPTION_RECORD* exception, void* guard, CONTEXT*, void*);

// A handler while it lives.
struct Guard {
    EXCEPTION_REGISTRATION_RECORD handler; // first: the system knows the guard by this address
    FunctionRef<void()> left;
    void* return_point[5];

    explicit Guard(FunctionRef<void()> left) : left(left)
    {
        handler.Next = innermost_handler();
        handler.Handler = end_call;
        innermost_handler() = &handler;
    }
    ~Guard() { innermost_handler() = handler.Next; }
};

EXCEPTION_DISPOSITION NTAPI end_call(EXCEPTION_RECORD* exception, void* guard, CONTEXT*, void*)
{
    const Guard& own = *static_cast<Guard*>(guard);
    if (exception->ExceptionFlags & EXCEPTION_UNWIND) own.left();
    if (exception->ExceptionCode != CALL_ABORTED || exception->ExceptionFlags & EXCEPTION_UNWIND)
        return ExceptionContinueSearch;
    RtlUnwind(guard, nullptr, exception, nullptr);
    // Registers are lost here, so the guard is looked up anew: it is the innermost handler now.
    __builtin_longjmp(reinterpret_cast<Guard*>(innermost_handler())->return_point, 1);
}

bool completes(Guard& guard, FunctionRef<void()> body)
{
    if (__builtin_setjmp(guard.return_point)) return false;
    body();
    return true;
}

} // namespace

bool guarded(FunctionRef<void()> body, FunctionRef<void()> left)
{
    Guard guard(left);
    return completes(guard, body);
}

void raise(u32 code)
{
    RaiseException(code, EXCEPTION_NONCONTINUABLE, 0, nullptr);
    __builtin_unreachable();
}

} // namespace kalep::platform
