#include "cnc/programs/files/from_files.h"

#include <algorithm>
#include <cstring>

#include <kalep/files.h>

#include "cnc/programs/files/from_window.h"
#include "core/handle/frame.h"
#include "core/link/gateway.h"
#include "core/tables/file_tables.h"

namespace kalep
{

struct FromForm {
    FromCommand read, write, write_last;
};
constexpr FromForm FROM_FORM{FromCommand::read, FromCommand::write, FromCommand::write_last};
constexpr FromForm FROM_FORM2{FromCommand::read_other_form, FromCommand::write_other_form,
                              FromCommand::write_last_other_form};

namespace
{

constexpr u32 HEAD = 128; // of a file: made up when it is read, passed over when it is written

constexpr u32 size_of(u32 blocks)
{
    return blocks * 0x20000 + HEAD;
}

// ---- The directory -----------------------------------------------------------------------------------

i16 read_directory(HandleRecord& record, u32 first, u32* count, FromDirectory& directory)
{
    if (first < 1 || first > FROM_FILES) return RC_NUMBER;
    if (*count > FROM_FILES) return RC_LENGTH;
    const i32 wanted = *count;
    *count = 0;
    copy_text("MAIN", directory.device, ' ');
    u32 files;
    if (read_from_file_count(record, files) != 0) return RC_UNKNOWN;
    const i32 last = std::min<i32>(wanted, files - first + 1);
    for (u32 number = first; static_cast<i32>(*count) < last && number <= FROM_FILES; ++number) {
        FromFileEntry file;
        const i32 result = read_from_file_entry(record, number, file);
        if (result == BAD_ARGUMENT) break; // the table ends here
        if (result != 0) return RC_UNKNOWN;
        if (!file.in_use) continue;
        FromDirectory::Entry& entry = directory.entries[(*count)++];
        std::ranges::fill(entry.name, ' ');
        copy_text(file.name, std::span(entry.name, 8));
        entry.size = size_of(file.blocks);
        entry.kind = file.kind == 1 ? 1 : 2;
        entry.attribute = file.attribute;
    }
    return RC_OK;
}

// ---- Names -------------------------------------------------------------------------------------------

// Four characters are enough for some names. Files with such a name need no signature. One model has PE where
// the others have PD; nothing tells which, so that any may have either.
bool has_short_name(Text name)
{
    constexpr std::string_view PREFIXES[] = {"FPF", "CEX", "PD0", "PD1", "PD2",
                                             "PD9", "PE0", "PE1", "PE2", "PE9"};
    return name.size() > 3 && name[3] >= '0' && name[3] <= '9' &&
           std::ranges::count(PREFIXES, name.substr(0, 3)) > 0;
}

// Blanks or zeros fill the names in the directory, and listings add blanks.
Text without_blanks(Text name)
{
    return name.substr(0, name.find_last_not_of(' ') + 1);
}

using FileName = char[8];

// RC_DATA with detail 5 when there is none, RC_PROTECTED for one that nobody may use. `known` becomes the
// name for the controller.
i16 find_file(HandleRecord& record, Text name, FileName& known, u8& blocks)
{
    name = without_blanks(name);
    if (name.size() > sizeof known) return refuse(record, RC_DATA, 5); // cut, it could be another file's
    FromDirectory directory;
    u32 count = FROM_FILES;
    if (i16 failed = read_directory(record, 1, &count, directory)) return failed;
    const std::span files(directory.entries, count);
    const auto find_by = [&](u32 characters) {
        return std::ranges::find_if(files, [=](const FromDirectory::Entry& entry) {
            return without_blanks(entry.name).substr(0, characters) == name.substr(0, characters);
        });
    };
    auto file = find_by(sizeof known);
    if (file == files.end() && has_short_name(name)) file = find_by(4);
    if (file == files.end()) return refuse(record, RC_DATA, 5);
    copy_text(without_blanks(file->name) == name ? Text(file->name) : name, known);
    blocks = static_cast<u8>(file->size >> 17);
    return file->kind == 1 ? RC_PROTECTED : RC_OK;
}

i16 check_device(HandleRecord& record, i32 device)
{
    if (record.transfer.from.use != FromFile::none) return RC_BUSY;
    return device == 0 || device == -1 ? i16{RC_OK} : refuse(record, RC_DATA, 10);
}

} // namespace

// ---- Reading -----------------------------------------------------------------------------------------

i16 from_get_start(HandleRecord& record, i16 device, Text name)
{
    if (i16 refused = check_device(record, device)) return refused;
    FromFile file{.use = FromFile::read};
    FileName known;
    if (i16 missing = find_file(record, name, known, file.blocks)) return missing;
    if (i16 failed = open_from_window(record, file)) return failed;
    file.size = size_of(file.blocks);
    name_from_file(file, known);
    record.transfer.from = file;
    return RC_OK;
}

static char head_letter(u32 position)
{
    constexpr std::string_view MARK = "ZAVORROM";
    if (position < MARK.size()) return MARK[position];
    return position == 58 || position == 59 ? '0' : ' ';
}

i16 from_get_data(HandleRecord& record, const FromForm& form, char* buffer, u32* count)
{
    FromFile& file = record.transfer.from;
    if (file.use != FromFile::read) return RC_NOT_AVAILABLE;
    if (*count == 0) {
        close_from_window(record, file);
        return RC_LENGTH;
    }
    *count = std::min(*count, file.size - file.position);
    for (u32 done = 0; done < *count;) {
        u32 n = 1;
        if (file.position < HEAD) {
            buffer[done] = head_letter(file.position);
        } else {
            const u32 place = (file.position - HEAD) % file.block_size;
            if (place == 0 || file.closed)
                if (i16 failed = ask_from_window(record, file, form.read, file.position - HEAD))
                    return failed;
            n = std::min(*count - done, file.block_size - place);
            std::memcpy(buffer + done, from_data(file) + place, n);
        }
        done += n;
        file.position += n;
    }
    return file.position == file.size ? RC_END_OF_DATA : RC_OK;
}

i16 from_get_end(HandleRecord& record)
{
    FromFile& file = record.transfer.from;
    if (file.use != FromFile::read) return RC_NOT_AVAILABLE;
    const i16 result = file.position < file.size ? refuse(record, RC_DATA, 144) : file.failure;
    leave_from_window(record, file);
    return result;
}

// ---- Writing -----------------------------------------------------------------------------------------

namespace
{

// Fields in the first block of a file.
constexpr u32 SIGNATURE = 256, BLOCKS = 267, PROTECTION = 270;

i16 fail(HandleRecord& record, i16 result, u16 detail)
{
    FromFile& file = record.transfer.from;
    file.failure = detail ? refuse(record, result, detail) : result;
    close_from_window(record, file);
    return file.failure;
}

// The first block tells how long the file is.
i16 look_at_first_block(HandleRecord& record)
{
    constexpr std::string_view MARK = "TDG-DATA";
    FromFile& file = record.transfer.from;
    const std::byte* const data = from_data(file);
    // Nobody names a file that is written. Its name may stand in the window, or where its data begin.
    const std::string_view own_name(reinterpret_cast<const char*>(data), 4);
    file.has_signature = has_short_name(from_window(file).name) || has_short_name(own_name) ||
                         std::memcmp(data + SIGNATURE, MARK.data(), MARK.size()) == 0;
    if (data[PROTECTION] == std::byte{1}) return fail(record, RC_PROTECTED, 0);
    file.blocks = static_cast<u8>(data[BLOCKS]);
    file.size = size_of(file.blocks);
    return file.position > file.size ? fail(record, RC_DATA, 145) : i16{RC_OK};
}

i16 write_block(HandleRecord& record)
{
    FromFile& file = record.transfer.from;
    const u32 written = file.position - HEAD;
    if (written == file.block_size)
        if (i16 refused = look_at_first_block(record)) return refused;
    const bool is_last = file.position == file.size;
    const FromCommand command = is_last ? file.form->write_last : file.form->write;
    return ask_from_window(record, file, command, written - file.block_size);
}

// What is missing becomes 0xFF. Without the fields of its first block nobody knows how much that is.
i16 fill_up(HandleRecord& record)
{
    FromFile& file = record.transfer.from;
    if (!file.size && file.position <= HEAD + PROTECTION) return refuse(record, RC_DATA, 146);
    while (!file.size || file.position < file.size) {
        const u32 place = (file.position - HEAD) % file.block_size;
        std::fill_n(from_data(file) + place, file.block_size - place, std::byte{0xFF});
        file.position += file.block_size - place;
        if (i16 failed = write_block(record)) return failed;
    }
    return file.has_signature ? i16{RC_OK} : refuse(record, RC_DATA, 146);
}

} // namespace

i16 from_put_start(HandleRecord& record, i16 device)
{
    if (i16 refused = check_device(record, device)) return refused;
    FromFile file{.use = FromFile::written};
    if (i16 failed = open_from_window(record, file)) return failed;
    record.transfer.from = file;
    return RC_OK;
}

i16 from_put_data(HandleRecord& record, const FromForm& form, const char* data, u32* count)
{
    FromFile& file = record.transfer.from;
    if (file.use != FromFile::written) return RC_NOT_AVAILABLE;
    if (*count == 0) {
        close_from_window(record, file);
        return RC_LENGTH;
    }
    if (file.closed) return file.failure ? file.failure : i16{RC_SYSTEM};
    file.form = &form;
    for (u32 done = 0; done < *count;) {
        if (file.size && file.position == file.size) {
            *count = done;
            return fail(record, RC_DATA, 145);
        }
        u32 n = std::min(*count - done, HEAD - std::min(file.position, HEAD));
        if (file.position >= HEAD) {
            const u32 place = (file.position - HEAD) % file.block_size;
            n = std::min(*count - done, file.block_size - place);
            std::memcpy(from_data(file) + place, data + done, n);
        }
        done += n;
        file.position += n;
        const bool is_full = file.position > HEAD && (file.position - HEAD) % file.block_size == 0;
        if (is_full)
            if (i16 failed = write_block(record)) return failed;
    }
    return RC_OK;
}

i16 from_put_end(HandleRecord& record)
{
    FromFile& file = record.transfer.from;
    if (file.use != FromFile::written) return RC_NOT_AVAILABLE;
    const i16 result = file.failure ? file.failure : file.closed ? i16{RC_SYSTEM} : fill_up(record);
    leave_from_window(record, file);
    return result;
}

// ---- Whole files -------------------------------------------------------------------------------------

i16 cnc_getfrominfo_impl(HandleRecord& record, i32 device, u32 first, u32* count, FromDirectory& directory)
{
    if (i16 refused = check_device(record, device)) return refused;
    FromFile window{};
    if (i16 failed = open_from_window(record, window)) return failed;
    const i16 result = read_directory(record, first, count, directory);
    const i16 closed = close_from_window(record, window);
    leave_from_window(record, window);
    return result ? result : closed;
}

i16 cnc_fromremove_impl(HandleRecord& record, i32 device, Text name)
{
    if (i16 refused = check_device(record, device)) return refused;
    FromFile file{};
    if (i16 failed = open_from_window(record, file)) return failed;
    FileName known;
    i16 result = find_file(record, name, known, file.blocks);
    if (result == RC_OK) {
        name_from_file(file, known);
        result = ask_from_window(record, file, FromCommand::remove, 0);
    }
    const i16 closed = close_from_window(record, file);
    leave_from_window(record, file);
    return result ? result : closed;
}

i16 cnc_atbk_rdtime_impl(HandleRecord& record, Text name, u16 (&time)[6])
{
    constexpr std::string_view BACKUPS[] = {"AT1 BKUP", "AT2 BKUP", "AT3 BKUP"};
    constexpr u32 TIME = 294; // its place in the data
    if (i16 busy = check_device(record, 0)) return busy;
    u32 files;
    if (read_from_file_count(record, files) != 0) return RC_UNKNOWN; // the controller has no FROM
    if (!std::ranges::count(BACKUPS, name.substr(0, 8))) return refuse(record, RC_DATA, 5);
    FromFile file{.blocks = 0xFF};
    if (i16 failed = open_from_window(record, file)) return failed;
    name_from_file(file, name.substr(0, 8));
    const i16 result = ask_from_window(record, file, FromCommand::read_backup, 0);
    if (result == RC_OK) std::memcpy(time, from_data(file) + TIME, sizeof time);
    leave_from_window(record, file);
    return result;
}

void leave_from_files(HandleRecord& record, Drain drain)
{
    FromFile& file = record.transfer.from;
    if (file.use == FromFile::none) return;
    if (drain == Drain::no) file.closed = true;
    const Closing of_queues = record.closing; // they may still be answered
    leave_from_window(record, file);
    record.closing = of_queues;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

// Negative counts are 0.
u32 count_of(const u32* count)
{
    return static_cast<i32>(*count) < 0 ? 0 : *count;
}

i16 read_segment(u16 handle, const FromForm& form, u16* more, void* buffer, u32* count)
{
    return framed<Gate::capability>(handle, {more, buffer, count}, [&](HandleRecord& record) -> i16 {
        *count = count_of(count);
        const i16 result = from_get_data(record, form, static_cast<char*>(buffer), count);
        *more = result != RC_END_OF_DATA;
        return *more ? result : i16{RC_OK};
    });
}

i16 write_segment(u16 handle, const FromForm& form, const void* data, u32* count)
{
    return framed<Gate::capability>(handle, {data, count}, [&](HandleRecord& record) {
        *count = count_of(count);
        return from_put_data(record, form, static_cast<const char*>(data), count);
    });
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_getfrominfo(u16 handle, i16 device, u16* devices, FromInfoRecord* info)
{
    return framed<Gate::capability>(handle, {devices, info}, [&](HandleRecord& record) -> i16 {
        FromDirectory directory;
        u32 count = FROM_FILES;
        if (i16 failed = cnc_getfrominfo_impl(record, device, 1, &count, directory)) return failed;
        *devices = 1;
        info->device = device == -1 ? 0 : device;
        copy_text(Text(directory.device).substr(0, 11), info->device_name);
        info->count = count;
        for (u32 i = 0; i < count; ++i) {
            const FromDirectory::Entry& file = directory.entries[i];
            std::copy_n(file.name, 11, info->files[i].name);
            info->files[i].name[11] = '\0';
            info->files[i].size = file.size;
            info->files[i].kind = file.kind;
        }
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_fromgetstart(u16 handle, i16 device, const char* name)
{
    return framed<from_get_start, Gate::capability>(handle, device, name);
}

KALEP_EXPORT i16 KALEP_CALL cnc_fromget(u16 handle, u16* more, void* buffer, u32* count)
{
    return read_segment(handle, FROM_FORM, more, buffer, count);
}

KALEP_EXPORT i16 KALEP_CALL cnc_fromgetend(u16 handle)
{
    return framed<from_get_end, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_fromputstart(u16 handle, i16 device)
{
    return framed<from_put_start, Gate::capability>(handle, device);
}

KALEP_EXPORT i16 KALEP_CALL cnc_fromput(u16 handle, const void* data, u32* count)
{
    return write_segment(handle, FROM_FORM, data, count);
}

KALEP_EXPORT i16 KALEP_CALL cnc_fromputend(u16 handle)
{
    return framed<from_put_end, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_fromremove(u16 handle, i16 device, const char* name)
{
    return framed<cnc_fromremove_impl, Gate::capability>(handle, i32{device}, name);
}

KALEP_EXPORT i16 KALEP_CALL cnc_atbk_rdtime(u16 handle, const char* name, u16* time)
{
    return framed<Gate::capability>(handle, {name, time}, [&](HandleRecord& record) {
        const std::string_view without_end(name, strnlen(name, 8)); // as callers may have it in a field
        return cnc_atbk_rdtime_impl(record, without_end, *reinterpret_cast<u16(*)[6]>(time));
    });
}

// ---- The other form ----------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_fromgetstart2(u16 handle, i16 device, const char* name)
{
    return cnc_fromgetstart(handle, device, name);
}

KALEP_EXPORT i16 KALEP_CALL cnc_fromget2(u16 handle, u16* more, void* buffer, u32* count)
{
    return read_segment(handle, FROM_FORM2, more, buffer, count);
}

KALEP_EXPORT i16 KALEP_CALL cnc_fromgetend2(u16 handle)
{
    return cnc_fromgetend(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_fromputstart2(u16 handle, i16 device)
{
    return cnc_fromputstart(handle, device);
}

KALEP_EXPORT i16 KALEP_CALL cnc_fromput2(u16 handle, const void* data, u32* count)
{
    return write_segment(handle, FROM_FORM2, data, count);
}

KALEP_EXPORT i16 KALEP_CALL cnc_fromputend2(u16 handle)
{
    return cnc_fromputend(handle);
}
