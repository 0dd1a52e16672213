/*
 * Turns real numbers into the text of the PMC's parameters and back, independent of the locale.
 * Infinities and NaNs are written with fixed spellings, which reading refuses.
 */
#include "pmc/data/reals.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <limits>

#include "core/types.h"

namespace kalep
{

std::string real_to_text(double value, int digits)
{
    const std::string sign = std::signbit(value) ? "-" : "";
    if (std::isinf(value)) return sign + "1.#INF";
    if (std::isnan(value)) {
        constexpr std::uint64_t QUIET = 1ull << 51, PAYLOAD = QUIET - 1;
        const auto bits = std::bit_cast<std::uint64_t>(value);
        if (!(bits & QUIET)) return sign + "1.#SNAN";
        // A quiet NaN with its sign set and no payload is the indefinite one; any payload bit
        // makes it -1.#QNAN.
        return !sign.empty() && !(bits & PAYLOAD) ? "-1.#IND" : sign + "1.#QNAN";
    }
    char buffer[40];
    const auto end = std::to_chars(buffer, std::end(buffer), value, std::chars_format::general, digits).ptr;
    std::string text(buffer, end);
    // to_chars writes at least two exponent digits, so 1e+20 becomes 1E+020, while 1e+100 gains no
    // zero.
    if (const std::size_t e = text.find('e'); e != text.npos) {
        text[e] = 'E';
        const std::size_t exponent = e + 2; // behind the sign
        text.insert(exponent, 3 - std::min<std::size_t>(3, text.size() - exponent), '0');
    }
    return text;
}

std::optional<double> text_to_real(std::string_view text)
{
    // from_chars would also take inf and nan, and +-5 would pass as -5 once its plus is gone.
    if (text.find_first_not_of("0123456789+-.E") != text.npos || text.starts_with("+-")) return {};
    if (text.starts_with('+')) text.remove_prefix(1);
    double value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (end != text.data() + text.size() || error == std::errc::invalid_argument) return {};
    if (error == std::errc::result_out_of_range) {
        // value is not set on this error, so the exponent's sign decides: 1E-400 gives 0, 1E400
        // infinity.
        const bool small = text.find("E-") != text.npos;
        value = small ? 0 : std::numeric_limits<double>::infinity();
        if (text.starts_with('-')) value = -value;
    }
    return value;
}

} // namespace kalep
