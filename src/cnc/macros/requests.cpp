#include "cnc/macros/requests.h"

namespace kalep
{

i16 ask_macro_doubles(HandleRecord& record, const Question& question, u32 start, u32* count, f64* values)
{
    return in_pieces(count, {.of = MACROS_IN_REQUEST}, [&](u32 done, u32 n) -> Piece {
        Question piece = question;
        piece.arg1 = start + done;
        piece.arg2 = start + done + n - 1;
        const Piece answered = ask_list(record, piece, room_for(std::span(values + done, n)));
        const bool no_more = answered.result == RC_LENGTH || answered.result == RC_NUMBER;
        return done > 0 && no_more ? Piece{RC_OK, 0, true} : answered;
    });
}

Reply tell_macro_values(HandleRecord& record, Question question, std::span<const MacroValue> values)
{
    MacroValue sent[MACROS_IN_REQUEST];
    for (std::size_t i = 0; i < values.size(); ++i) {
        if (!check_macro_value(values[i].value)) return {RC_DATA};
        sent[i] = macro_to_wire(values[i]);
    }
    question.type = DATA_PAIRS;
    question.data = std::span(sent, values.size());
    return ask(record, question);
}

} // namespace kalep
