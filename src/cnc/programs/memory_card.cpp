#include "cnc/programs/memory_card.h"

namespace kalep
{

i16 memcard_check_path(HandleRecord&, Text, u32)
{
    return RC_OK;
}

} // namespace kalep
