// Numbered tables of conditions by which a laser unit works. The kernel's records have a type, and so have
// those of callers; whoever reads turns one into the other:
//
//     CncAddress found;
//     if (i16 failed = find_conditions(record, CUTTING, first, count, found)) return failed;
//     for (i32 i = 0; i < *count; ++i)
//         conditions[i] = seen(kread<KernelCutting>(record, found + i * sizeof(KernelCutting)));
#pragma once

#include <bit>

#include "cnc/laser/laser_unit.h"

namespace kalep
{

struct ConditionTable {
    i16 first;
    i16 last[2]; // of a path of the first and the second generation
    LaserTable table;
    u16 stride;                                              // from one to the next, in the kernel
    u8 PathBlock::* option = &PathBlock::laser_pscd_enabled; // which the path must have
    bool cut = false;        // a count that is too large means up to the last one
    bool keep_count = false; // a failed read leaves it as it was, else 0
};

// The kernel's record of the first one. RC_NO_OPTION: the path has no such conditions.
i16 find_conditions(HandleRecord& record, const ConditionTable& table, i16 first, i16* count,
                    CncAddress& found);

// Whether they are there to be written. A failure leaves a count of 0.
i16 check_conditions(HandleRecord& record, const ConditionTable& table, i16 first, i16* count);

struct ConditionWrite {
    Question question; // without its data, first number and count
    u32 of;            // records at most go with a request
    RecordLayout fields;
    u32 extension1 = 0, extension2 = 0; // mask bits of what only such laser units have
};

// Nothing is sent when one of them wants what the unit lacks.
template <const ConditionWrite& write, typename Record>
i16 write_conditions(HandleRecord& record, const ConditionTable& table, i16 first, i16* count,
                     const Record* conditions)
{
    static_assert(write.fields.size == sizeof(Record));
    if (i16 failed = check_conditions(record, table, first, count)) return failed;
    const PathBlock& path = path_block(record);
    const u32 lacking =
        (path.laser_unit_ext1 ? 0 : write.extension1) | (path.laser_unit_ext2 ? 0 : write.extension2);
    for (i32 i = 0; i < *count; ++i)
        if (const u32 wrong = conditions[i].mask & lacking) {
            *count = 0;
            return refuse(record, RC_DATA, i, std::countr_zero(wrong) + 1);
        }
    return in_pieces(count, {.of = write.of}, [&](u32 done, u32 n) {
        Question question = write.question;
        question.arg1 = first + done;
        question.arg2 = n;
        return write_laser_records(record, question, write.fields,
                                   std::as_bytes(std::span(conditions + done, n)));
    });
}

} // namespace kalep
