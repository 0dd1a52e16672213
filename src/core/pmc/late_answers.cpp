#include "core/pmc/late_answers.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <string>
#include <utility>

#include "core/permanent.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

constexpr PmcLate UNKNOWN = {RC_TIMEOUT, 0};

// In shared memory: another layout needs another name.
struct LateAnswer {
    u32 number;
    bool expected;      // it is still to come
    PmcMailbox command; // as it was posted
    PmcLate late;
};
struct LateAnswers {
    u32 last; // number
    LateAnswer answers[32];

    LateAnswer& at(u32 number) { return answers[number % std::size(answers)]; }
};
constinit Permanent<std::array<platform::SharedMemory, MAX_NODES>> maps;

LateAnswers& answers_of(u16 node)
{
    platform::SharedMemory& map = (*maps)[node];
    if (!map)
        map = platform::SharedMemory::create("ZavorPmcLibLateAnswers_" + std::to_string(node),
                                             sizeof(LateAnswers));
    static constinit LateAnswers own{}; // where there is no memory to share
    return map.size() >= sizeof own ? *reinterpret_cast<LateAnswers*>(map.data()) : own;
}

} // namespace

u32 pmc_expect_late_answer(u16 node, const PmcMailbox& mailbox)
{
    LateAnswers& answers = answers_of(node);
    const u32 number = ++answers.last;
    answers.at(number) = {number, true, mailbox, UNKNOWN};
    return number;
}

void pmc_keep_late_answer(u16 node, const PmcMailbox& mailbox, std::span<std::byte> data)
{
    LateAnswers& answers = answers_of(node);
    auto& [number, expected, command, late] = answers.at(answers.last);
    if (!std::exchange(expected, false)) return;
    // Programs with other versions of the library keep nothing, and the counter has only 8 bits.
    const bool is_its = mailbox.request == command.request && mailbox.code == command.code &&
                        std::ranges::equal(mailbox.params, command.params);
    if (!is_its) return;
    late = {pmc_status_to_result(mailbox.status), 0};
    std::memcpy(&late.number, data.data(),
                std::min({sizeof late.number, data.size(), mailbox.answer_length}));
    std::ranges::fill(data, std::byte{});
}

PmcLate pmc_find_late_answer(u16 node, u32 number)
{
    const LateAnswer& answer = answers_of(node).at(number);
    return answer.number == number ? answer.late : UNKNOWN;
}

void pmc_close_late_answers()
{
    *maps = {};
}

} // namespace kalep
