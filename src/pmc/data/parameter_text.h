// The PMC's parameters as a text of lines:
//
//     %
//     (PMC=KRA-B,MSID=1)
//     N600000 P100
//     N640000 P1.5 (3FC00000)
//     %
//
// The number of a line tells the section that it belongs to, and the byte in it.
#pragma once

#include "core/handle_record.h"

namespace kalep
{

i16 pmc_rdprmstart_impl(HandleRecord& record);
i16 pmc_wrprmstart_impl(HandleRecord& record);
// `length`: the room for text, or the text offered; then what was read or taken of it.
i16 pmc_rdpmcparam_impl(HandleRecord& record, i32* length, char* text);
i16 pmc_wrpmcparam_impl(HandleRecord& record, i32* length, const char* text);
i16 pmc_end_parameter_text(HandleRecord& record); // read or written

} // namespace kalep
