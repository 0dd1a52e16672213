#include "cnc/compensation/tilted_plane.h"

#include <algorithm>
#include <cstring>

#include <kalep/modal.h>

#include "core/handle/frame.h"
#include "core/link/ask.h"

namespace kalep
{

i16 cnc_twp_rdfcoord_impl(HandleRecord& record, u32 kind, TwpFeature* feature)
{
    switch (read_twp_feature_coord(record, record.path_index, kind, *feature)) {
    case 0:
        return RC_OK;
    case NO_COORDINATES:
        return RC_REJECTED;
    case NOT_CONSISTENT:
        return RC_BUSY;
    case BAD_ARGUMENT:
        return RC_ATTRIBUTE;
    default:
        return RC_NO_OPTION;
    }
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_twp_rdfcoord(u16 handle, i32 kind, TwpFeatureRecord* feature)
{
    return framed(handle, {feature}, [=](HandleRecord& record) {
        TwpFeature read;
        const i16 result = cnc_twp_rdfcoord_impl(record, kind, &read);
        if (result == RC_OK || result == RC_REJECTED) {
            std::ranges::copy(read.values, feature->values);
            std::memcpy(feature->words, read.words, sizeof feature->words);
        }
        return result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_twp_rdfmt_mtrx(u16 handle, i16 format, const TwpPlaneRecord* plane,
                                               f64* matrix)
{
    constexpr i16 WITHOUT_VALUES = 3;
    return framed(handle, {plane, matrix}, [=](HandleRecord& record) -> i16 {
        if (format < 0 || format > 4) return RC_ATTRIBUTE;
        TwpPlaneRecord sent = *plane;
        if (format == WITHOUT_VALUES) std::ranges::fill(sent.values, 0);
        return ask(record, {.command = 0x2254, .arg1 = format, .data = sent}, std::span(matrix, 12));
    });
}
