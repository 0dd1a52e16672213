// Texts in records have fields of fixed length. They end at their first zero byte, or fill the field and have
// no terminator:
//
//     copy_text(answer.name, record.name);
//     copy_text("MAIN", info.device, ' ');  // filled with blanks
//     copy_string(answer.name, info->name); // always ends with a terminator
//
// So functions that read texts take a Text, never a std::string_view.
#pragma once

#include <algorithm>
#include <concepts>
#include <span>
#include <string_view>
#include <type_traits>

namespace kalep
{

// A text to be read: a string, or a field, which a plain std::string_view would read past its end. A null
// pointer is an empty text.
struct Text : std::string_view {
    constexpr Text() = default;
    template <std::convertible_to<std::string_view> From>
    constexpr Text(const From& from) : std::string_view(characters(from))
    {
    }

private:
    template <typename From>
    static constexpr std::string_view characters(const From& from)
    {
        if constexpr (std::is_array_v<From>)
            return {from, std::find(std::begin(from), std::end(from), '\0')};
        else if constexpr (std::is_pointer_v<From>)
            return from ? std::string_view(from) : std::string_view();
        else
            return from;
    }
};

// Fills the whole field: a longer text is cut, `rest` follows a shorter one.
constexpr void copy_text(Text text, std::span<char> field, char rest = '\0')
{
    const std::size_t length = text.copy(field.data(), field.size());
    std::ranges::fill(field.subspan(length), rest);
}

// The same for a field whose last byte is always a terminator.
constexpr void copy_string(Text text, std::span<char> field)
{
    copy_text(text.substr(0, field.size() - 1), field);
}

// Whether the field has a terminator.
constexpr bool has_end(std::span<const char> field)
{
    return std::ranges::find(field, '\0') != field.end();
}

// Takes out what stands behind the terminator.
constexpr void clear_behind_end(std::span<char> field)
{
    std::ranges::fill(std::ranges::find(field, '\0'), field.end(), '\0');
}

// Fills what held a secret with zeros, also when nobody reads it any more.
inline void wipe(std::span<char> secret)
{
    for (char& letter : secret) const_cast<volatile char&>(letter) = 0;
}

} // namespace kalep
