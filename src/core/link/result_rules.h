// What refused requests mean for the caller: the form of the tables in result_rules.cpp.
#pragma once

#include <initializer_list>

#include "core/link/queues.h"

namespace kalep
{

struct HandleRecord;

inline constexpr i32 KEPT = 0x10000; // the word stays as it was

// The result or a detail word: a number, or a function that finds it.
struct ResultWord {
    using Finder = i32 (*)(HandleRecord& record, const KernelRequest& request);

    i32 number;
    Finder find = nullptr;

    constexpr ResultWord(i32 known) : number(known) {}
    constexpr ResultWord(Finder finder) : number(KEPT), find(finder) {}
};

using Codes = std::initializer_list<u16>;
inline constexpr Codes OTHER = {}; // all that the cases before leave over

struct ResultCase {
    Codes on; // statuses, or details
    ResultWord result = KEPT, detail_error = KEPT, detail_error2 = KEPT;
    std::initializer_list<ResultCase> details = {}; // by the answer's detail; they come before this one
};
using ResultCases = std::initializer_list<ResultCase>;

const ResultCase& status_case(u16 status);
const ResultCase* command_case(const KernelRequest& request);      // what the command changes of it, or null
const ResultCase* stream_start_case(const KernelRequest& request); // for a request that was to open a stream

} // namespace kalep
