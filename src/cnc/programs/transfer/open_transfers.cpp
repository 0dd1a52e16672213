// What transfers hold besides their streams, and give back when their handle closes in the middle.
#include "cnc/programs/transfer/memory_card_route.h"
#include "core/handle/nodes.h"

namespace kalep
{

void end_transfers(HandleRecord& record)
{
    memcard_leave(record);
}

void forget_transfers(HandleRecord& record, Drain drain)
{
    memcard_forget(record, drain);
}

} // namespace kalep
