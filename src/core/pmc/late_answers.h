// The PMC also executes commands whose calls have given up. Their answers stay in the mailbox until the next
// command takes their place, which another program may send: it first keeps them here, where all programs
// find them. With the lock of the mailbox.
#pragma once

#include "core/pmc/settle.h"

namespace kalep
{

// The number under which the answer to the mailbox's command will be found, from 1 on.
u32 pmc_expect_late_answer(u16 node, const PmcMailbox& mailbox);

// What the mailbox answers, if it was given up. The data are wiped then: the command may have been secret.
void pmc_keep_late_answer(u16 node, const PmcMailbox& mailbox, std::span<std::byte> data);

PmcLate pmc_find_late_answer(u16 node, u32 number); // RC_TIMEOUT when nobody has kept it

void pmc_close_late_answers(); // of all nodes

} // namespace kalep
