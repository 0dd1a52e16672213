#include "core/link/taking.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <optional>
#include <vector>

#include "core/link/gateway.h"
#include "core/path_visit.h"
#include "core/permanent.h"

namespace kalep
{

namespace
{

struct Debt {
    u16 node, path_index;
    u32 simulator;
    const HandleRecord* debtor; // null: it has closed
    Question question;          // without its data
    std::vector<std::byte> data;
    std::optional<KernelRequest> after; // the job that still needs it

    Debt(const HandleRecord& record, const Question& asked, const Question* job = nullptr)
        : node(record.node), path_index(record.path_index), simulator(attached_simulator()), debtor(&record),
          question(asked), data(asked.data.bytes.begin(), asked.data.bytes.end())
    {
        question.data.bytes = {};
        if (job) after = request_of(*job);
    }
    // What is given back is named by the data, or else by the argument.
    bool is_same(const Debt& other) const
    {
        return node == other.node && path_index == other.path_index &&
               question.command == other.question.command && question.queue == other.question.queue &&
               question.flags == other.question.flags && data == other.data &&
               (!data.empty() || question.arg1.bits == other.question.arg1.bits);
    }
};

// The list is looked at only for moments; whoever sends what is in it holds the channel.
constinit Permanent<std::recursive_mutex> list_lock;
constinit Permanent<std::vector<Debt>> debts;
constinit std::atomic<bool> has_debts;

template <typename Work>
auto with_debts(Work work)
{
    const std::lock_guard lock(*list_lock);
    struct Update {
        ~Update() { has_debts = !debts->empty(); }
    } update;
    return work(*debts);
}

std::vector<Debt> debts_of(u16 node)
{
    return with_debts([&](std::vector<Debt>& all) {
        std::erase_if(all, [&](const Debt& debt) {
            return debt.node == node && debt.simulator != attached_simulator();
        });
        std::vector<Debt> own;
        std::ranges::copy_if(all, std::back_inserter(own),
                             [&](const Debt& debt) { return debt.node == node; });
        return own;
    });
}

bool is_owed(const Debt& wanted)
{
    return with_debts([&](std::vector<Debt>& all) {
        return std::ranges::any_of(all, [&](const Debt& debt) { return debt.is_same(wanted); });
    });
}

void strike(const Debt& paid)
{
    with_debts([&](std::vector<Debt>& all) {
        std::erase_if(all, [&](const Debt& debt) { return debt.is_same(paid); });
    });
}

void pay(HandleRecord& record, const Debt& debt)
{
    const PathVisit visit(record, debt.path_index);
    std::optional<Channel> job;
    if (debt.after) {
        const int lane = request_lane(record, *debt.after), kind = debt.after->kind;
        job.emplace(record, lane, kind, false);
        if (job->result() != RC_OK || controller_works(record, lane, kind)) return;
    }
    Question question = debt.question;
    question.data.bytes = debt.data;
    const Channel channel(record, request_lane(record, request_of(question)), question.queue, false);
    if (channel.result() != RC_OK || !is_owed(debt)) return;
    if (!is_unseen(ask(record, question))) strike(debt);
}

} // namespace

Reply give_back(HandleRecord& record, const Question& question)
{
    Reply reply{RC_BUSY};
    try_until(Patience::to_drain(record), [&] {
        reply = ask(record, question);
        return reply != RC_BUSY || record.gave_up_request;
    });
    if (is_unseen(reply)) owe(record, question);
    return reply;
}

void owe(HandleRecord& record, const Question& question, const Question* after)
{
    const Debt debt(record, question, after);
    strike(debt);
    with_debts([&](std::vector<Debt>& all) { all.push_back(debt); });
}

bool owes(const HandleRecord& record)
{
    if (!has_debts) return false;
    return with_debts(
        [&](std::vector<Debt>& all) { return std::ranges::find(all, &record, &Debt::debtor) != all.end(); });
}

void pay_debts(HandleRecord& record)
{
    if (!has_debts) return;
    // These tell why the last call failed.
    const u16 detail = record.detail_error, detail2 = record.detail_error2;
    const u8 lane_busy_state = record.lane_busy_state;
    const Closing closing = record.closing;
    if (closing == Closing::no)
        record.closing = Closing::waits; // not for long: the caller wants something else
    for (const Debt& debt : debts_of(record.node)) pay(record, debt);
    record.closing = closing;
    record.detail_error = detail;
    record.detail_error2 = detail2;
    record.lane_busy_state = lane_busy_state;
}

void cancel_debt(HandleRecord& record, const Question& question)
{
    if (has_debts) strike(Debt(record, question));
}

void leave_debts(const HandleRecord& record)
{
    if (!has_debts) return;
    with_debts([&](std::vector<Debt>& all) {
        for (Debt& debt : all)
            if (debt.debtor == &record) debt.debtor = nullptr;
    });
}

} // namespace kalep
