// A jump out of a call.
#include <csetjmp>
#include <cstdlib>
#include <utility>

#include "platform/platform.h"

namespace kalep::platform
{

namespace
{

thread_local constinit std::jmp_buf* innermost = nullptr;

// The thread's innermost way out while it lives.
struct WayOut {
    std::jmp_buf registers;
    std::jmp_buf* const outer = std::exchange(innermost, &registers);

    ~WayOut() { innermost = outer; }
};

bool completes(WayOut& way_out, FunctionRef<void()> body)
{
    if (setjmp(way_out.registers)) return false;
    body();
    return true;
}

} // namespace

bool guarded(FunctionRef<void()> body, FunctionRef<void()>)
{
    WayOut way_out;
    return completes(way_out, body);
}

void raise(u32 code)
{
    if (code != CALL_ABORTED || !innermost) std::abort();
    std::longjmp(*innermost, 1);
}

} // namespace kalep::platform
