// Calls the exported functions that tell something by requests, again and again, and each time another
// request gets into trouble. What they call a success then is as whole as ever.
#include <algorithm>
#include <optional>
#include <random>

#include <kalep/histories.h>

#include "support/busy.h"
#include "support/exports.h"
#include "support/machine.h"

namespace kalep::test
{

namespace
{

// What a request gets into: the status of its answer, or nobody looks at it as its queue is taken.
constexpr u16 TAKEN = 0, REFUSALS[] = {3, 9, 12};

struct Call {
    const Export& called;
    Places numbers;
    u32 count; // where pointers lead to, with zeros behind it
};

Call any_call(const Export& called)
{
    static std::minstd_rand chance;
    const auto any_of = [](std::initializer_list<u32> numbers) {
        return numbers.begin()[chance() % numbers.size()];
    };
    Call call{called, {}, any_of({1, 2, 40})};
    for (u32& number : call.numbers) number = any_of({0, 1, 1, 2, 4, 100, 600});
    return call;
}

struct Outcome {
    i16 result;
    std::vector<u32> told;
    bool operator==(const Outcome&) const = default;
};

class TroubledMachine : public Machine
{
public:
    TroubledMachine()
    {
        give_options(controller);
        controller.set_diagnoses({{1, 1, 0, {11}}, {2, 1, 1, {22}}, {40, 1, 0, {33}}});
        controller.set_tool_groups(0, {{1, 100, {1, 2}}, {2, 100, {3}}});
        controller.raise_alarm(0, {3, 300, "AXIS LIMIT", 0});
        controller.raise_alarm(0, {4, 302, "OVERHEAT"});
        controller.show_message(0, 0, 2001, "CLOSE THE DOOR");
        controller.answer_unknown(simulator::answer_of(std::vector<u32>(250, 1)));
        EXPECT_EQ(cnc_stopophis(handle()), RC_OK); // histories are read while they are stopped
        controller.disturb([this](const KernelQueueEntry&) -> std::optional<simulator::Answer> {
            const u32 request = controller.posted.size() - 1;
            if (trouble_ == TAKEN && request + 1 == troubled_) take_queue();
            if (trouble_ == TAKEN || request != troubled_) return std::nullopt;
            return simulator::Answer{.status = trouble_};
        });
    }

    Outcome run(const Call& call)
    {
        const Outcome outcome = run(call, ~0u, TAKEN);
        requests = controller.posted;
        return outcome;
    }
    std::vector<simulator::Posted> requests; // of the last run without trouble

    Outcome run(const Call& call, u32 troubled, u16 trouble)
    {
        troubled_ = troubled;
        trouble_ = trouble;
        controller.posted.clear();
        if (trouble == TAKEN && troubled == 0) take_queue();
        const auto& [name, function, kinds, tells] = call.called;
        Places places = call.numbers;
        for (u32 i = 0; i < kinds.size(); ++i) {
            if (kinds[i] != Argument::pointer) continue;
            u32* const words = &memory_[i * ROOM];
            std::fill_n(words, LOOKED_AT, 0);
            *words = call.count;
            places[i] = reinterpret_cast<u32>(words);
        }
        Outcome outcome{function(handle(), places), {}};
        for (u32 i = 0; i < kinds.size(); ++i)
            if (kinds[i] == Argument::pointer)
                outcome.told.insert(outcome.told.end(), &memory_[i * ROOM], &memory_[i * ROOM + LOOKED_AT]);
        taken_.reset();
        return outcome;
    }

private:
    static constexpr u32 ROOM = 0x100000, LOOKED_AT = 0x2000; // words for a pointer

    void take_queue()
    {
        const auto& [lane, kind, entry] = requests[troubled_];
        if (!record().node_work_area->sessions[lane][kind].owner) taken_.emplace(record(), lane, kind);
    }

    std::vector<u32> memory_ = std::vector<u32>(Places().size() * ROOM);
    std::optional<TakenQueue> taken_;
    u32 troubled_ = ~0u; // request
    u16 trouble_ = TAKEN;
};

} // namespace

TEST(Exports, TellTheWholeOrThatTheyCannot)
{
    TroubledMachine machine;
    u32 functions = 0;
    for (const Export& called : exports_with_a_handle()) {
        if (!called.tells || !called.name.starts_with("cnc_")) continue;
        u32 calls = 0;
        for (int tries = 0; tries < 60 && calls < 3; ++tries) {
            const Call call = any_call(called);
            const Outcome usual = machine.run(call);
            if (usual.result != RC_OK || machine.requests.empty() || machine.run(call) != usual) continue;
            ++calls;
            for (u32 request = 0; request < machine.requests.size(); ++request) {
                const auto with = [&](u16 trouble) { return machine.run(call, request, trouble); };
                const bool can_be_refused =
                    std::ranges::any_of(REFUSALS, [&](u16 refusal) { return with(refusal).result == RC_OK; });
                const Outcome busy = with(BUSY), taken = with(TAKEN);
                EXPECT_TRUE(busy == usual || (busy.result != RC_OK && !can_be_refused))
                    << called.name << ", busy at request " << request;
                EXPECT_TRUE(taken == usual || taken.result != RC_OK)
                    << called.name << ", queue taken at request " << request;
            }
        }
        functions += calls > 0;
        release_all_sessions(machine.record(), Drain::yes); // that it left open
    }
    EXPECT_GT(functions, 350u);
}

} // namespace kalep::test
