/*
 * Reads and writes the shapes, moving axes and figures of the check through numbered questions to
 * the controller. Shapes are addressed by a mode, a group and an index. Since one request carries
 * at most five of them, ShapePlace works out from paths and parameters how large each group is and
 * moves the address forward after each piece. The other lists are handled in one call with a
 * capped count. Values that the kind of a figure does not use are set to 0 both when reading and
 * when writing.
 */
#include "cnc/check3d/shapes.h"

#include "cnc/check3d/answers.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/records.h"
#include "core/text/text.h"

namespace kalep
{

namespace
{

// ---- Where shapes are --------------------------------------------------------------------------------

constexpr u32 PATHS_WITH_SHAPES = 4, MAX_OBJECT_GROUPS = 6;
constexpr u16 SHAPES_OF_OBJECTS = 10; // in each group
// The most that the paths' own counts may add up to, and the total that is shared out when those
// counts can't be used.
constexpr u32 SHAPES_OF_TOOLS = 120;  // of all paths

// With -1 the groups of objects come first and those of tools follow in the same numbering.
// Another mode gives ShapePlace no groups, so pass only adds to the index.
enum : i16 { OBJECTS = 1, TOOLS = 2, OBJECTS_AND_TOOLS = -1 }; // the modes

// Hidden paths have no shapes, whoever asks.
u32 count_paths_with_shapes(const HandleRecord& record)
{
    // The hidden count matters only when the flag is set. Six paths with one hidden give 4, the
    // upper limit; two with both hidden give 1, which also keeps the division in count_tool_shapes
    // away from zero.
    const NodeConfig& config = record.node_work_area->config;
    const i32 hidden = config.hidden_path_flag ? config.hidden_path_count : 0;
    return std::clamp<i32>(record.node_work_area->system.path_count - hidden, 1, PATHS_WITH_SHAPES);
}

u32 count_object_groups(HandleRecord& record, u32 paths)
{
    // The parameter is read only for a single path, where bit 6 of 10930 decides between 6 and 3
    // groups; several paths have 6 without it.
    return paths > 1 || param_bit(record, 10930, 6) ? MAX_OBJECT_GROUPS : 3;
}

// Each path has as many as its parameter says. When they are none or too many, they share alike.
void count_tool_shapes(HandleRecord& record, std::span<u16> counts)
{
    u32 all = 0;
    for (u32 path = 0; path < counts.size(); ++path) {
        // The visit lasts for one turn of the loop, so that the parameter is read for this path;
        // it has to exist before the reading.
        const PathVisit visit(record, path);
        counts[path] = 0;
        read_param_axis_words(record, 10972, counts.subspan(path, 1));
        all += counts[path];
    }
    // Counts of 70 and 60 add up to 130, so both paths get 60. Counts of 0 and 60 stand, because
    // only a total of 0 or above 120 replaces them.
    if (all == 0 || all > SHAPES_OF_TOOLS) std::ranges::fill(counts, SHAPES_OF_TOOLS / counts.size());
}

// A place in the groups of a mode, through which lists go.
class ShapePlace
{
public:
    u32 group, index; // from 1

    ShapePlace(HandleRecord& record, i16 mode, u16 group, u16 index) : group(group), index(index)
    {
        const u32 paths = count_paths_with_shapes(record);
        if (mode == OBJECTS || mode == OBJECTS_AND_TOOLS) {
            last_group_ = count_object_groups(record, paths);
            std::fill_n(sizes_, 1 + last_group_, SHAPES_OF_OBJECTS);
        }
        if (mode == TOOLS || mode == OBJECTS_AND_TOOLS) {
            // The groups of tools start behind those of objects: with 3 object groups and 2 paths,
            // entries 4 and 5 are filled. last_group_ may grow only afterwards, since it gives the
            // start.
            count_tool_shapes(record, std::span(sizes_).subspan(1 + last_group_, paths));
            last_group_ += paths;
        }
    }

    // Moves on by the number of shapes handled and carries the rest over the ends of groups: from
    // group 1, index 8, five object shapes lead to 13, which is group 2, index 3. Groups of size 0
    // are skipped. Behind the last group nothing more is subtracted, and the group is tested first
    // so that sizes_ is not read there.
    void pass(u32 shapes)
    {
        for (index += shapes; group <= last_group_ && index > sizes_[group]; ++group) index -= sizes_[group];
    }

private:
    u32 last_group_ = 0;
    // The largest case is 6 groups of objects and 4 of tools, with entry 0 in front because groups
    // count from 1.
    u16 sizes_[1 + MAX_OBJECT_GROUPS + PATHS_WITH_SHAPES] = {}; // by the number of the group
};

// ---- Records -----------------------------------------------------------------------------------------

constexpr u32 SHAPES_PER_REQUEST = 5, MAX_FIGURES = 10, MAX_CUBES = 50;

// Reading and writing both copy field by field with this layout, so it has to be kept in step with
// TdiShapeData.
constexpr RecordLayout SHAPE = "9*u16 10*x8 11*i32 u8 3*x8"_record;

// Figures and shapes have as many values as their kind needs.
template <typename Figure>
void clear_unused_values(Figure& figure)
{
    // Kind 1 keeps 12 values, kind 2 keeps 7 and kind 3 keeps 6. Kind 0 and kinds above 3 keep
    // none, so the whole array is cleared.
    constexpr u32 USED[] = {0, 12, 7, 6};
    const u32 used = figure.kind < std::size(USED) ? USED[figure.kind] : 0;
    std::ranges::fill(std::span(figure.values).subspan(used), 0);
}

// Cubes, cylinders and planes.
template <typename Figure>
i16 read_figure(HandleRecord& record, u16 command, u16 number, Figure* figure)
{
    return ask(record, {.command = command, .arg2 = number}, *figure);
}
template <typename Figure>
i16 write_figure(HandleRecord& record, u16 command, u16 number, const Figure* figure)
{
    // Only the values and the first byte come from the caller; all other fields go out as 0.
    Figure sent{};
    std::ranges::copy(figure->values, sent.values);
    sent.bytes[0] = figure->bytes[0];
    return ask(record, {.command = command, .arg2 = number, .data = sent});
}

} // namespace

// ---- Shapes ------------------------------------------------------------------------------------------

i16 cnc_rdtdishapedata_impl(HandleRecord& record, i16 mode, u16 group, u16 index, u16* count,
                            TdiShapeData* shapes)
{
    ShapePlace place(record, mode, group, index);
    const Pieces pieces = {.of = SHAPES_PER_REQUEST, .end = RC_NUMBER, .keep_count = true};
    return in_pieces(count, pieces, [&](u32 done, u32 n) {
        TdiShapeData answer[SHAPES_PER_REQUEST];
        const Question question{.command = 0x217D,
                                .arg1 = mode,
                                .arg2 = place.group,
                                .arg3 = place.index,
                                .length = static_cast<i16>(n)};
        // The copying and the step forward go by piece.count, the shapes received, and not by n,
        // the shapes asked for.
        const Piece piece = ask_list(record, question, room_for(std::span(answer, n)));
        for (u32 i = 0; i < piece.count; ++i) copy_fields<SHAPE>(answer[i], shapes[done + i]);
        place.pass(piece.count);
        return piece;
    });
}

i16 cnc_wrtdishapedata_impl(HandleRecord& record, i16 mode, u16 group, u16 index, u16 count,
                            const TdiShapeData* shapes)
{
    ShapePlace place(record, mode, group, index);
    // Twelve shapes go as 5, 5 and 2. The count is a local copy, so a change to it does not reach
    // the caller.
    return in_pieces(&count, {.of = SHAPES_PER_REQUEST}, [&](u32 done, u32 n) {
        TdiShapeData sent[SHAPES_PER_REQUEST] = {};
        for (u32 i = 0; i < n; ++i) {
            copy_fields<SHAPE>(shapes[done + i], sent[i]);
            // The first two words have to be cleared after the copy, which could otherwise put the
            // caller's values there.
            sent[i].words[0] = sent[i].words[1] = 0;
        }
        const i16 result = ask(record, {.command = 0x217E,
                                        .arg1 = mode,
                                        .arg2 = place.group,
                                        .arg3 = place.index,
                                        .data = std::span(sent, n)});
        place.pass(n);
        return Piece{result, n};
    });
}

i16 cnc_rdtdimoveaxis_impl(HandleRecord& record, i16 a, u16 b, TdiMoveAxis* axes)
{
    return ask(record, {.command = 0x2184, .arg1 = a, .arg2 = b}, *axes);
}

i16 cnc_wrtdimoveaxis_impl(HandleRecord& record, i16 a, u16 b, const TdiMoveAxis* axes)
{
    return ask(record, {.command = 0x2185, .arg1 = a, .arg2 = b, .data = *axes});
}

i16 cnc_rdtdicrntshapeinf_impl(HandleRecord& record, i16 a, u16 b, u16 c, u16* count, TdiShapeInfo* infos)
{
    // A count of 0 is refused before the controller is asked; above 10 it is cut to 10, so the
    // size always fits the cast to i16.
    if (*count == 0) return RC_LENGTH;
    const std::span room(infos, std::min<u32>(*count, MAX_FIGURES));
    const Question question = {
        .command = 0x2190, .arg1 = a, .arg2 = b, .arg3 = c, .length = static_cast<i16>(room.size())};
    return read_records(record, question, room, count, [](TdiShapeInfo& info) {
        clear_unused_values(info);
        info.reserved = 0;
        std::ranges::fill(info.reserved2, 0);
    });
}

// ---- Figures -----------------------------------------------------------------------------------------

i16 cnc_rdtdifiguredata_impl(HandleRecord& record, u16 a, u16* count, TdiFigureData* figures)
{
    if (*count == 0) return RC_LENGTH;
    const std::span room(figures, std::min<u32>(*count, MAX_FIGURES));
    return read_records(record, {.command = 0x2199, .arg2 = a, .length = static_cast<i16>(room.size())}, room,
                        count, clear_unused_values<TdiFigureData>);
}

i16 cnc_wrtdifiguredata_impl(HandleRecord& record, u16 a, u16 count, const TdiFigureData* figures)
{
    // Writing refuses more than 10 figures where reading cuts the count, so a caller is told when
    // the list is too long.
    if (count < 1 || count > MAX_FIGURES) return RC_LENGTH;
    TdiFigureData sent[MAX_FIGURES];
    for (u32 i = 0; i < count; ++i) {
        sent[i] = figures[i];
        clear_unused_values(sent[i]);
        sent[i].bytes[1] = 0;
    }
    return ask(record, {.command = 0x219A, .arg2 = a, .arg3 = count, .data = std::span(sent, count)});
}

i16 cnc_opentdicubeinfo_impl(HandleRecord& record, u16* first, u16* second)
{
    return read_pair(record, {.command = 0x2191}, first, second);
}

i16 cnc_seqrdtdicubeinfo_impl(HandleRecord& record, u16 a, u16 b, u16* count, TdiCubeInfo* infos)
{
    if (*count == 0) return RC_LENGTH;
    const std::span room(infos, std::min<u32>(*count, MAX_CUBES));
    return read_records(record,
                        {.command = 0x2192, .arg1 = a, .arg2 = b, .length = static_cast<i16>(room.size())},
                        room, count, [](TdiCubeInfo& info) { clear_behind_end(info.name); });
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdtdishapedata(u16 handle, i16 mode, u16 group, u16 index, u16* count,
                                               TdiShapeData* shapes)
{
    return framed<cnc_rdtdishapedata_impl, Gate::capability>(handle, mode, group, index, count, shapes);
}
KALEP_EXPORT i16 KALEP_CALL cnc_wrtdishapedata(u16 handle, i16 mode, u16 group, u16 index, u16 count,
                                               const TdiShapeData* shapes)
{
    return framed<cnc_wrtdishapedata_impl, Gate::capability>(handle, mode, group, index, count, shapes);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtdimoveaxis(u16 handle, i16 a, u16 b, TdiMoveAxis* axes)
{
    return framed<cnc_rdtdimoveaxis_impl, Gate::capability>(handle, a, b, axes);
}
KALEP_EXPORT i16 KALEP_CALL cnc_wrtdimoveaxis(u16 handle, i16 a, u16 b, const TdiMoveAxis* axes)
{
    return framed<cnc_wrtdimoveaxis_impl, Gate::capability>(handle, a, b, axes);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdtdicrntshapeinf(u16 handle, i16 a, u16 b, u16 c, u16* count,
                                                  TdiShapeInfo* infos)
{
    return framed<cnc_rdtdicrntshapeinf_impl, Gate::capability>(handle, a, b, c, count, infos);
}

// The command is an argument of read_figure and is put in by the export, so one template serves
// cubes, cylinders and planes.
KALEP_EXPORT i16 KALEP_CALL cnc_rdtdicubedata(u16 handle, u16 number, TdiCubeData* cube)
{
    return framed<read_figure<TdiCubeData>, Gate::capability>(handle, 0x217F, number, cube);
}
KALEP_EXPORT i16 KALEP_CALL cnc_wrtdicubedata(u16 handle, u16 number, const TdiCubeData* cube)
{
    return framed<write_figure<TdiCubeData>, Gate::capability>(handle, 0x2180, number, cube);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdtdicylinderdata(u16 handle, u16 number, TdiCylinderData* cylinder)
{
    return framed<read_figure<TdiCylinderData>, Gate::capability>(handle, 0x2194, number, cylinder);
}
KALEP_EXPORT i16 KALEP_CALL cnc_wrtdicylinderdata(u16 handle, u16 number, const TdiCylinderData* cylinder)
{
    return framed<write_figure<TdiCylinderData>, Gate::capability>(handle, 0x2195, number, cylinder);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdtdiplanedata(u16 handle, u16 number, TdiPlaneData* plane)
{
    return framed<read_figure<TdiPlaneData>, Gate::capability>(handle, 0x2196, number, plane);
}
KALEP_EXPORT i16 KALEP_CALL cnc_wrtdiplanedata(u16 handle, u16 number, const TdiPlaneData* plane)
{
    return framed<write_figure<TdiPlaneData>, Gate::capability>(handle, 0x2197, number, plane);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtdifiguredata(u16 handle, u16 a, u16* count, TdiFigureData* figures)
{
    return framed<cnc_rdtdifiguredata_impl, Gate::capability>(handle, a, count, figures);
}
KALEP_EXPORT i16 KALEP_CALL cnc_wrtdifiguredata(u16 handle, u16 a, u16 count, const TdiFigureData* figures)
{
    return framed<cnc_wrtdifiguredata_impl, Gate::capability>(handle, a, count, figures);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdtdicubeinfo(u16 handle, u16 a, u16* count, TdiCubeInfo* infos)
{
    return framed<Gate::capability>(handle, {count, infos}, [&](HandleRecord& record) -> i16 {
        // A count of 0 is not refused here as it is in cnc_seqrdtdicubeinfo_impl; it gives an
        // empty room.
        const std::span room(infos, std::min<u32>(*count, MAX_CUBES));
        return read_records(record, {.command = 0x2181, .arg2 = a, .arg3 = room.size()}, room, count,
                            [](TdiCubeInfo& info) {
                                clear_behind_end(info.name);
                                // Both fields are set to 0, so the caller does not see what the
                                // controller sent there; the sequential read leaves them as they
                                // came.
                                info.words[0] = info.bytes[1] = 0;
                            });
    });
}
KALEP_EXPORT i16 KALEP_CALL cnc_opentdicubeinfo(u16 handle, u16* first, u16* second)
{
    return framed<cnc_opentdicubeinfo_impl, Gate::capability>(handle, first, second);
}
KALEP_EXPORT i16 KALEP_CALL cnc_seqrdtdicubeinfo(u16 handle, u16 a, u16 b, u16* count, TdiCubeInfo* infos)
{
    return framed<cnc_seqrdtdicubeinfo_impl, Gate::capability>(handle, a, b, count, infos);
}
