// Real numbers in the text of the PMC's parameters. They look the same on every system: what is no number or
// infinite is written as 1.#INF, 1.#QNAN, 1.#SNAN or -1.#IND, and exponents have three digits.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace kalep
{

std::string real_to_text(double value, int digits);
std::optional<double> text_to_real(std::string_view text); // infinite when it is too large

} // namespace kalep
