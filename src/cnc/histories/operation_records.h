// The records of the operation history. The controller has them as words or, where it is newer, packed; in
// work areas each type has a form of its own, from which callers' records are made.
#pragma once

#include <span>

#include "core/tables/layout.h"

namespace kalep
{

// A work record of the third version of the functions. Bytes that its type doesn't fill are 0.
struct OphisWorkRecord {
    u32 type;
    std::byte fields[40];
};
static_assert(sizeof(OphisWorkRecord) == 44);

struct TextPlace {
    u16 at, size;
};

// Those of the fourth version stand side by side and have the size of their type.
struct OperationType {
    u32 number;
    i32 kind;          // the controller's number of the type
    u16 size;          // of a work record
    u16 callers_size;  // of a caller's record
    u16 callers_size3; // the same in the third version; 0: there is no such record
    u16 year;          // its place in the work record, or 0; the controller counts from 2000 on
    TextPlace text;
    void (*finish)(std::byte* callers); // what layouts can't say, or null
    std::span<const LayoutItem> fields; // of the work record; a packed record has them at the same places
    std::span<const LayoutItem> callers = {}; // to the caller's record; none: at the same places, too
};
const OperationType& operation_type(u32 number); // of work records; numbers without a type have one, too

// ---- From the controller -----------------------------------------------------------------------------
// What the controller's record lacks is 0.

struct WorkRecord {
    const OperationType* type;
    std::byte bytes[520];
};

// One of the words' records, which may change, and its length in words; 0 when there is no whole record.
enum class Version { third, fourth };
u32 read_operation_words(HandleRecord& record, Version version, std::span<u32> words, WorkRecord& work);

// The same for packed records, in bytes.
u32 read_packed_operation(HandleRecord& record, std::span<const std::byte> bytes, WorkRecord& work);

// ---- To callers --------------------------------------------------------------------------------------

// Callers' records stand side by side, too, each behind its length and its type.
class CallersOperations
{
public:
    CallersOperations(std::byte* buffer, u32 size) : room_(buffer, size) {}

    // False when there is no room left.
    bool add(Version version, const std::byte* work);
    u32 bytes() const { return bytes_; }

private:
    std::span<std::byte> room_;
    u32 bytes_ = 0;
};

} // namespace kalep
