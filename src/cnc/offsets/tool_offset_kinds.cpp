/*
 * Finds out which stored items make up a kind of tool offset. Two tables, for mills and for
 * lathes, list the items of each kind with the offset types and features it needs. tofs_item_list
 * maps kinds of older functions to present ones, takes the first row that fits the path, and
 * blanks single items whose feature is missing. The form functions use the same tables with looser
 * conditions and tell just how many values a kind has and where a byte is among them.
 */
#include "cnc/offsets/tool_offset_kinds.h"

#include <algorithm>
#include <initializer_list>

#include "core/handle/path.h"

namespace kalep
{

namespace
{

// ---- Items -------------------------------------------------------------------------------------------

// Types of a path's tool offsets. Those of mills are 0 to 2, those of lathes 3 and 4.
enum : u8 { TYPE_0 = 1, TYPE_1 = 2, TYPE_2 = 4, TYPE_3 = 8, TYPE_4 = 16, OTHERS = 32 };
// ANY includes OTHERS, the bit for type words above 4, and so does NOT_3. Kinds with these masks
// therefore exist for unknown types too.
constexpr u8 ANY = 63, NOT_3 = ANY & ~TYPE_3;

enum : u8 { A = 1, B = 2, C = 4, E = 8, COMPOUND = 16 }; // features of a path

// A default Item is absent but still takes a place in its list. An item whose feature is missing
// is treated the same way when the list is handed out.
struct Item {
    u8 number = ToolOffsetItems::ABSENT;
    u8 needs = 0; // this feature, else it is absent

    constexpr Item() = default;
    constexpr Item(u8 item, u8 feature = 0) : number(item), needs(feature) {}
};

// Holds at most nine items, as many as lathe kind -2 has. The tables are constexpr, so a tenth
// would not compile.
struct ItemList {
    u8 count = 0;
    Item items[9];

    constexpr ItemList(std::initializer_list<Item> list)
    {
        for (const Item& item : list) items[count++] = item;
    }
};

// A number may have several rows, for different types. `needs` here takes away the whole kind,
// while the `needs` of an Item takes away that item alone.
struct Kind {
    i16 number;
    u8 types;
    ItemList list;
    u8 needs = 0;
};

constexpr u8 SMALL = 19; // the item that is a byte; all others are doubles

// In both tables SMALL stands first wherever a list has it, and rows with the same number have the
// same form: form_of looks at the first item only, and tofs_form does not look at types.
constexpr Kind MILL_KINDS[] = {
    {0, ANY & ~(TYPE_1 | TYPE_2), {0}},
    {0, TYPE_1, {1}},
    {0, TYPE_2, {3}},
    {1, TYPE_1, {2}},
    {1, TYPE_2, {4}},
    {2, TYPE_2, {5}},
    {3, TYPE_2, {6}},
    {9, ANY, {SMALL}, A},
    {10, TYPE_2, {23}, E},
    {11, TYPE_2, {24}, E},
    {-1, TYPE_0, {0}},
    {-2, TYPE_1, {1, 2}},
    {-3, TYPE_2, {3, 4, 5, 6}},
    {-4, TYPE_0, {{SMALL, A}, 0}},
    {-5, TYPE_1, {{SMALL, A}, 1, 2}},
    {-6, TYPE_2, {{SMALL, A}, 3, 4, 5, 6}},
    {-10, ANY, {23, 24}, E},
};

// The {} in kinds -12 and -14 keeps a second place for type 3, where type 4 has a second item in
// -13 and -15.
constexpr Kind LATHE_KINDS[] = {
    {0, ANY, {SMALL}, A},
    {1, TYPE_3, {7}},
    {1, NOT_3, {9}},
    {2, TYPE_3, {16}, B},
    {2, NOT_3, {17}, B},
    {3, TYPE_3, {8}},
    {3, NOT_3, {11}},
    {4, TYPE_3, {13}, A},
    {4, NOT_3, {14}, A},
    {5, TYPE_4, {10}},
    {6, TYPE_4, {18}, B},
    {7, TYPE_4, {12}},
    {8, TYPE_4, {15}, A},
    {10, ANY, {23}, COMPOUND | E},
    {11, ANY, {24}, COMPOUND | E},
    {12, TYPE_3, {25}},
    {12, NOT_3, {26}},
    {13, NOT_3, {27}},
    {14, TYPE_3, {28}},
    {14, NOT_3, {29}},
    {15, NOT_3, {30}},
    {100, ANY, {20}, C},
    {101, ANY, {22}, C | B},
    {102, ANY, {21}, C},
    {-1, TYPE_3, {{SMALL, A}, 7, {16, B}, 8, {13, A}}},
    {-2, TYPE_4, {{SMALL, A}, 9, {17, B}, 11, {14, A}, 10, {18, B}, 12, {15, A}}},
    {-10, ANY, {23, 24}, COMPOUND | E},
    {-12, TYPE_3, {25, {}}},
    {-13, TYPE_4, {26, 27}},
    {-14, TYPE_3, {28, {}}},
    {-15, TYPE_4, {29, 30}},
    {-100, ANY, {20, {22, B}, 21}, C},
};

// Kinds of lathes that stand for the second copies, each 20 behind its first one.
constexpr i16 SHIFTED_KINDS[][2] = {{-120, -120}, {-22, -21}, {20, 28}, {120, 122}};

// Both ends of a range belong to it.
bool is_shifted(i16 kind)
{
    return std::ranges::any_of(SHIFTED_KINDS,
                               [&](const i16(&range)[2]) { return kind >= range[0] && kind <= range[1]; });
}

struct FoundKind {
    const Kind* kind; // or null
    bool shifted;
};

// Shifted kinds have no rows of their own. On a lathe 21 is looked up as 1, -22 as -2 and -120 as
// -100, always 20 nearer to zero, and `shifted` tells the caller to use the second copy. On a mill
// numbers stay as they are. The condition picks among rows with the same number, and the first
// that holds wins.
template <typename Condition>
FoundKind find_kind(u16 machine, i16 number, Condition holds)
{
    const bool lathe = machine == MT_LATHE;
    const bool shifted = lathe && is_shifted(number);
    if (shifted) number += number > 0 ? -20 : 20;
    for (const Kind& kind : lathe ? std::span<const Kind>(LATHE_KINDS) : MILL_KINDS)
        if (kind.number == number && holds(kind)) return {&kind, shifted};
    return {nullptr, shifted};
}

// ---- Kinds of older functions ------------------------------------------------------------------------

constexpr i16 NO_KIND = -OLDER_KINDS;

// Pairs of a number in the older counting and the kind that it means now.
struct OlderKind {
    i16 older, kind;
};
constexpr OlderKind OLDER_ANYWHERE[] = {{100, 100}, {101, 102}, {102, 101},
                                        {110, 120}, {111, 122}, {112, 121}};
constexpr OlderKind OLDER_TYPE_0[] = {{6, 9}, {7, 9}};
constexpr OlderKind OLDER_TYPE_1[] = {{0, 1}, {1, 0}, {6, 9}, {7, 9}};
constexpr OlderKind OLDER_TYPE_2[] = {{0, 3}, {1, 2}, {2, 1}, {3, 0}, {6, 9}, {7, 9}, {10, 11}, {11, 10}};
constexpr OlderKind OLDER_TYPE_3[] = {{0, 1},   {2, 3},   {4, 4},   {6, 0},   {8, 2},   {15, 21},
                                      {17, 23}, {19, 24}, {21, 20}, {23, 22}, {30, 12}, {32, 14}};
constexpr OlderKind OLDER_TYPE_4[] = {{0, 5},   {1, 1},   {2, 7},   {3, 3},   {4, 8},   {5, 4},   {6, 0},
                                      {7, 0},   {8, 6},   {9, 2},   {10, 11}, {11, 10}, {15, 25}, {16, 21},
                                      {17, 27}, {18, 23}, {19, 28}, {20, 24}, {21, 20}, {22, 20}, {23, 26},
                                      {24, 22}, {30, 13}, {31, 12}, {32, 15}, {33, 14}};

// What an unlisted number gives is up to the caller: NO_KIND, or the number itself where the two
// countings agree.
i16 find_older(std::span<const OlderKind> kinds, i16 older, i16 otherwise)
{
    const auto found = std::ranges::find(kinds, older, &OlderKind::older);
    return found == kinds.end() ? otherwise : found->kind;
}

// Kinds from OLDER_KINDS on are that base plus an older number; lower ones pass unchanged.
// OLDER_KINDS + 2 becomes kind 3 on a lathe of type 3, 7 on one of type 4, and 1 on a mill of type
// 2.
i16 map_older_kind(HandleRecord& record, i16 kind)
{
    if (kind < OLDER_KINDS) return kind;
    const i16 older = kind - OLDER_KINDS;
    if (older >= 100) return find_older(OLDER_ANYWHERE, older, NO_KIND);

    const u16 type = path_block(record).answers.tofs_type_word;
    if (path_machine_type_by_offsets(record) == MT_LATHE) {
        if (type == 3) return find_older(OLDER_TYPE_3, older, NO_KIND);
        if (type == 4) return find_older(OLDER_TYPE_4, older, NO_KIND);
        return older;
    }
    if (type == 1) return find_older(OLDER_TYPE_1, older, older);
    if (type == 2) return find_older(OLDER_TYPE_2, older, older);
    return find_older(OLDER_TYPE_0, older, older);
}

} // namespace

i16 tofs_item_list(HandleRecord& record, i16 kind, ToolOffsetItems& list)
{
    const PathAnswers& path = path_block(record).answers;
    if (path.tofs_count == 0) return RC_ATTRIBUTE; // none, or the controller did not tell of which type
    // Turns the type word into its mask bit: word 3 becomes 8, which is TYPE_3.
    const u8 type = path.tofs_type_word <= 4 ? 1 << path.tofs_type_word : u8{OTHERS};
    const u8 features = (path.tofs_flag_a ? A : 0) | (path.tofs_flag_b ? B : 0) | (path.tofs_flag_c ? C : 0) |
                        (path.tofs_flag_e ? E : 0) | (path.tofs_compound ? COMPOUND : 0);
    // All the needed bits have to be there: COMPOUND | E is lacking when the path has just one of
    // them.
    const auto lacks = [&](u8 needed) { return (needed & ~features) != 0; };

    const FoundKind found = find_kind(path_machine_type_by_offsets(record), map_older_kind(record, kind),
                                      [&](const Kind& k) { return (k.types & type) && !lacks(k.needs); });
    if (!found.kind) return RC_ATTRIBUTE;
    list.shifted = found.shifted;
    list.count = found.kind->list.count;
    // Blanked items keep their places and the count stays. Lathe kind -1 without feature B still
    // has five items, with the third one absent.
    std::ranges::transform(found.kind->list.items, list.items, [&](const Item& item) {
        return lacks(item.needs) ? ToolOffsetItems::ABSENT : item.number;
    });
    return RC_OK;
}

// ---- For callers -------------------------------------------------------------------------------------

namespace
{

// Gives the number of values, whether the only one is the byte, and whether a byte stands before
// doubles. Lathe kind 0 gives 1, true, false; kind -1 gives 5, false, true.
ToolOffsetForm form_of(const Kind& kind)
{
    const bool has_small = kind.list.items[0].number == SMALL, single = kind.list.count == 1;
    return {kind.list.count, has_small && single, has_small && !single};
}

} // namespace

// Looks at neither the type nor features other than COMPOUND, so a kind can have a form although
// tofs_item_list refuses it. It takes present kinds, not older ones. An unknown kind gives an
// empty form.
ToolOffsetForm tofs_form(HandleRecord& record, i16 kind)
{
    const bool compound = path_block(record).answers.tofs_compound;
    const FoundKind found = find_kind(path_machine_type_by_offsets(record), kind,
                                      [&](const Kind& k) { return compound || !(k.needs & COMPOUND); });
    return found.kind ? form_of(*found.kind) : ToolOffsetForm{};
}

// Leaves out kinds -10 to -15. The condition sees numbers after the shift, so -120 would pass as
// -100; the test of `shifted` below is what refuses the second copies.
ToolOffsetForm tofs_form_bg(HandleRecord& record, i16 kind)
{
    const FoundKind found = find_kind(path_machine_type(record), kind,
                                      [](const Kind& k) { return k.number > -10 || k.number == -100; });
    return found.kind && !found.shifted ? form_of(*found.kind) : ToolOffsetForm{};
}

} // namespace kalep
