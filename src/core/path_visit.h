// The path on which a call reads and asks. Others are visited:
//
//     for (u16 path = 0; path < paths; ++path) {
//         const PathVisit visit(record, path);
//         if (i16 failed = ask(record, {.command = 0x006B}, values[path])) return failed;
//     }
#pragma once

#include "core/handle_record.h"

namespace kalep
{

inline void work_on_path(HandleRecord& record, u16 path_index)
{
    record.path_index = path_index;
    record.counts = {-1, -1, -1}; // not read yet
}

// Another path, from 0, for the length of a block.
class PathVisit
{
public:
    PathVisit(HandleRecord& record, u16 path_index) : record_(record), back_(record.path_index)
    {
        work_on_path(record, path_index);
    }
    ~PathVisit() { work_on_path(record_, back_); }
    PathVisit(const PathVisit&) = delete;

private:
    HandleRecord& record_;
    u16 back_;
};

} // namespace kalep
