// The title of a sequence program: who built the machine, and what the program is.
#include "pmc/texts/titles.h"

#include <kalep/pmc_texts.h>

#include <algorithm>
#include <cstring>

#include "pmc/guarded.h"

namespace kalep
{

// It lies in the memory that the PMC shares.
i16 pmc_read_raw_title(HandleRecord& record, u32 object, RawPmcTitle& title)
{
    constexpr u32 TITLE = 2; // its place in the program's directory
    PmcEntry entry(record, reading(PMC_TITLE, object));
    if (entry.refused()) return entry.refused();
    const PmcProgramRecord* program =
        pmc_program_record(*record.pmc_handle_area->node, entry.path(), entry.scope >> 16);
    const std::span<const std::byte> bytes = pmc_resolve_dir_entry(program->directory, TITLE);
    if (bytes.empty()) return RC_UNKNOWN;
    title = {};
    std::memcpy(title.data(), bytes.data(), std::min(bytes.size(), sizeof title));
    return entry.leave(RC_OK);
}

namespace
{

// Its texts in their order there, and where callers find them.
struct Field {
    u32 length, offset;
};
constexpr Field FIELDS[] = {{32, offsetof(PmcTitle, text1)}, {32, offsetof(PmcTitle, text2)},
                            {32, offsetof(PmcTitle, text3)}, {4, offsetof(PmcTitle, text4)},
                            {2, offsetof(PmcTitle, text5)},  {32, offsetof(PmcTitle, text6)},
                            {16, offsetof(PmcTitle, text7)}, {32, offsetof(PmcTitle, text8)},
                            {32, offsetof(PmcTitle, text9)}, {32, offsetof(PmcTitle, text10)}};
constexpr Field FIELDS2[] = {
    {32, offsetof(PmcTitle2, text1)},  {32, offsetof(PmcTitle2, text2)}, {32, offsetof(PmcTitle2, text3)},
    {4, offsetof(PmcTitle2, text4)},   {2, offsetof(PmcTitle2, text5)},  {32, offsetof(PmcTitle2, text6)},
    {16, offsetof(PmcTitle2, text7)},  {32, offsetof(PmcTitle2, text8)}, {32, offsetof(PmcTitle2, text9)},
    {32, offsetof(PmcTitle2, text10)}, {4, offsetof(PmcTitle2, text11)}, {6, offsetof(PmcTitle2, text12)}};

template <typename Title>
i16 read_title(u16 handle, u32 object, std::span<const Field> fields, Title* title)
{
    return framed(handle, {title}, [&](HandleRecord& record) -> i16 {
        RawPmcTitle raw;
        if (i16 failed = pmc_read_raw_title(record, object, raw)) return failed;
        *title = {};
        const char* next = raw.data();
        for (const Field& field : fields) {
            std::memcpy(reinterpret_cast<char*>(title) + field.offset, next, field.length);
            next += field.length;
        }
        return RC_OK;
    });
}

} // namespace
} // namespace kalep

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL pmc_rdpmctitle(u16 handle, PmcTitle* title)
{
    return read_title(handle, 0, FIELDS, title);
}

KALEP_EXPORT i16 KALEP_CALL pmc_rdpmctitle2(u16 handle, PmcTitle2* title)
{
    return read_title(handle, 0, FIELDS2, title);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_title_data(u16 handle, u32 object, PmcTitle* title)
{
    return read_title(handle, object, FIELDS, title);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_title_data2(u16 handle, u32 object, PmcTitle2* title)
{
    return read_title(handle, object, FIELDS2, title);
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_title_data(u16 handle, u32 object, const PmcTitle* title)
{
    return pmc_framed(
        handle,
        {.code = 0x1D, .guard = editing(PMC_TITLE, object), .params = {SCOPE, PERMISSION}, .data = title});
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_title_data2(u16 handle, u32 object, const PmcTitle2* title)
{
    return pmc_framed(
        handle,
        {.code = 0xD5, .guard = editing(PMC_TITLE, object), .params = {SCOPE, PERMISSION}, .data = title});
}
