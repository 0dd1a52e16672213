// What the drives of servos and spindles are, and what the controller keeps of them in its FROM. Texts come
// as the controller sends them: behind their ends can stand anything.
#pragma once

#include <kalep/servo.h>

#include "core/handle_record.h"

namespace kalep
{

i16 cnc_rdservoid2_impl(HandleRecord& record, i16 number1, i16 number2, ServoIdRecord2* drive);
i16 cnc_rdspindleid2_impl(HandleRecord& record, i16 number1, i16 number2, SpindleIdRecord2* drive);
i16 cnc_rdfromservoid2_impl(HandleRecord& record, i16 number, ServoIdRecord2* drive);
i16 cnc_rdfromspindleid2_impl(HandleRecord& record, i16 number, SpindleIdRecord2* drive);

} // namespace kalep
