// Word variables of P-code macros: #20000 to #85535, #200000 to #986432 and #2000000 to #5999999 are names of
// the same ones.
#include "cnc/macros/pmacros.h"
#include "core/handle/path.h"
#include "core/handle/word_transfer.h"

namespace kalep
{

namespace
{

struct WordNumbers {
    u32 first, last;
};
constexpr WordNumbers WORDS[] = {{20'000, 85'535}, {200'000, 986'432}, {2'000'000, 5'999'999}};

// `count` is lowered to the words that there are.
i16 check_pmacro_word_range(HandleRecord& record, u32 start, u32& index, u32& count)
{
    const u32 words = path_block(record).pmacro_words.count;
    for (const auto& [first, last] : WORDS) {
        if (start < first || start > last) continue;
        index = start - first;
        if (index >= words) return RC_NUMBER;
        count = std::min({count, words - index, last - start + 1});
        return RC_OK;
    }
    return RC_NUMBER;
}

template <auto exchange, typename Word>
i16 exchange_words(HandleRecord& record, u32 first, u32 last, u32* count, Word* words)
{
    if (!path_block(record).pmacro_words.present) return RC_NO_OPTION;
    if (first > last) return RC_NUMBER;
    if (*count <= last - first) return RC_LENGTH;
    *count = last - first + 1;
    u32 index;
    if (i16 refused = check_pmacro_word_range(record, first, index, *count)) return refused;
    return exchange(record, record.path_index, index, std::span(words, *count));
}

} // namespace

i16 read_pmacro_words(HandleRecord& record, u32 first, u32 last, u32* count, i16* words)
{
    return exchange_words<read_pmacro_words_direct>(record, first, last, count, words);
}

i16 write_pmacro_words(HandleRecord& record, u32 first, u32 last, u32* count, const i16* words)
{
    return exchange_words<write_pmacro_words_direct>(record, first, last, count, words);
}

} // namespace kalep
