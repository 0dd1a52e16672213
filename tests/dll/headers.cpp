// C++ programs use the library by the same headers, also those with Qt, which defines these words.
#define signals public
#define slots
#define emit
#include <kalep/kalep.h>

extern "C" int16_t free_from_cpp(uint16_t handle)
{
    return cnc_freelibhndl(handle);
}
