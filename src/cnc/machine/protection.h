// Passwords, operation levels, and what they protect. A password is sent so that no copy stays in
// memory:
//
//     return ask_in_secret(record, {.command = 0x1070}, {{password, 8}, {"", 1}});
#pragma once

#include "cnc/programs/program.h"

#include <kalep/protection.h>

namespace kalep
{

// ask_by_name for secrets: they stay neither here nor in the memory that is shared with the controller.
i16 ask_in_secret(HandleRecord& record, const Question& question, std::initializer_list<NameField> secrets);

i16 cnc_rdope_lvl_impl(HandleRecord& record, i16* level);
i16 cnc_prot_pswinp_impl(HandleRecord& record, Text password);
i16 cnc_prot_pswcan_impl(HandleRecord& record);
i16 cnc_prot_pswchg_impl(HandleRecord& record, i16 item, Text text1, Text text2, Text text3);
i16 cnc_prot_pswinit_impl(HandleRecord& record, i16 item);

i16 cnc_rdprt_lvl_impl(HandleRecord& record, i16 item, u16* level1, u16* level2);
i16 cnc_wrprt_lvl_impl(HandleRecord& record, i16 item, i16 level1, i16 level2);
i16 cnc_rdprt_data_impl(HandleRecord& record, i16 item, u16* data);

i16 cnc_set_prps_impl(HandleRecord& record, i16 number, Text text, u32 value);
i16 cnc_reset_prps_impl(HandleRecord& record, i16 number, Text text);
i16 cnc_status_prps_impl(HandleRecord& record, i16 number, u32* status);

} // namespace kalep
