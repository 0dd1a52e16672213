// Words in programs, searched and replaced.
#pragma once

#include "cnc/programs/program.h"

namespace kalep
{

struct WordSearch {
    u32 line; // where it begins
    u32 kind; // 0 to 5; bits 0x700 are options
    u16 direction;
    u32 count;
    Text word;
};

i16 search_program_word(HandleRecord& record, const Program& program, const WordSearch& search);
i16 search_program_data(HandleRecord& record, const Program& program, WordSearch search, u16 family);
i16 search_program_result(HandleRecord& record, u32* result);

// By background editing.
i16 search_program_word_bgedt(HandleRecord& record, const Program& program, const WordSearch& search);
i16 search_program_result_bgedt(HandleRecord& record, u32* result);

i16 cnc_pdf_replaceword_all_impl(HandleRecord& record, Text path, u32 first, u32 second, u16 kind,
                                 Text old_word, Text new_word);

} // namespace kalep
