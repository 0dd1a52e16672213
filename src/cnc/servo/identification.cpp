#include "cnc/servo/identification.h"

#include "core/handle/frame.h"
#include "core/link/ask.h"
#include "core/records.h"

namespace kalep
{

namespace
{

enum Command : u16 {
    READ_SERVO = 0x1098,
    READ_SPINDLE = 0x1099,
    READ_SAVED_SERVO = 0x109A,
    READ_SAVED_SPINDLE = 0x109B,
    SAVE_SERVO = 0x20F9,
    SAVE_SPINDLE = 0x20FA,
};

// Of two forms of records the second one has more texts.
template <typename Record>
constexpr i32 FORM = std::is_same_v<Record, ServoIdRecord2> || std::is_same_v<Record, SpindleIdRecord2>;

template <typename Record>
i16 read_drive(HandleRecord& record, Command command, i16 number1, i16 number2, Record* drive)
{
    return ask(record,
               {.command = command,
                .arg1 = number1,
                .arg2 = number2,
                .arg3 = FORM<Record>,
                .type = DATA_BYTES,
                .length = sizeof(Record)},
               *drive);
}

} // namespace

i16 cnc_rdservoid2_impl(HandleRecord& record, i16 number1, i16 number2, ServoIdRecord2* drive)
{
    return read_drive(record, READ_SERVO, number1, number2, drive);
}

i16 cnc_rdspindleid2_impl(HandleRecord& record, i16 number1, i16 number2, SpindleIdRecord2* drive)
{
    return read_drive(record, READ_SPINDLE, number1, number2, drive);
}

i16 cnc_rdfromservoid2_impl(HandleRecord& record, i16 number, ServoIdRecord2* drive)
{
    return read_drive(record, READ_SAVED_SERVO, number, 0, drive);
}

i16 cnc_rdfromspindleid2_impl(HandleRecord& record, i16 number, SpindleIdRecord2* drive)
{
    return read_drive(record, READ_SAVED_SPINDLE, number, 0, drive);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

template <typename Record>
constexpr RecordLayout TEXTS{};
template <>
constexpr RecordLayout TEXTS<ServoIdRecord> = "t20 t10 t22 t9 t22 t12 t22 t12"_record;
template <>
constexpr RecordLayout TEXTS<SpindleIdRecord> = "t20 t10 t20 t10 t22 t12 t22 t12"_record;
template <>
constexpr RecordLayout TEXTS<ServoIdRecord2> = "t20 t10 t22 t9 t22 t12 t22 t12 t9 t9 t22 t9 t22 t9"_record;
template <>
constexpr RecordLayout TEXTS<SpindleIdRecord2> = "t20 t10 t20 t10 t22 t12 t22 t12 t9"_record;

// Zeros stand behind the end of a text.
template <typename Record>
void copy_texts(const Record& from, Record& to)
{
    convert_record<TEXTS<Record>, TEXTS<Record>>(from, to);
}

template <typename Record>
i16 show_drive(HandleRecord& record, Command command, i16 number1, i16 number2, Record* drive)
{
    Record read;
    if (i16 failed = read_drive(record, command, number1, number2, &read)) return failed;
    copy_texts(read, *drive);
    return RC_OK;
}

template <typename Record>
i16 save_drive(HandleRecord& record, Command command, i16 number, const Record* drive)
{
    Record texts;
    copy_texts(*drive, texts);
    return ask(record, {.command = command, .arg1 = number, .arg3 = FORM<Record>, .data = texts});
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdservoid(u16 handle, i16 number1, i16 number2, ServoIdRecord* drive)
{
    return framed<show_drive<ServoIdRecord>>(handle, READ_SERVO, number1, number2, drive);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdservoid2(u16 handle, i16 number1, i16 number2, ServoIdRecord2* drive)
{
    return framed<show_drive<ServoIdRecord2>>(handle, READ_SERVO, number1, number2, drive);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdspindleid(u16 handle, i16 number1, i16 number2, SpindleIdRecord* drive)
{
    return framed<show_drive<SpindleIdRecord>>(handle, READ_SPINDLE, number1, number2, drive);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdspindleid2(u16 handle, i16 number1, i16 number2, SpindleIdRecord2* drive)
{
    return framed<show_drive<SpindleIdRecord2>>(handle, READ_SPINDLE, number1, number2, drive);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdfromservoid(u16 handle, i16 number, ServoIdRecord* drive)
{
    return framed<show_drive<ServoIdRecord>>(handle, READ_SAVED_SERVO, number, 0, drive);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdfromservoid2(u16 handle, i16 number, ServoIdRecord2* drive)
{
    return framed<show_drive<ServoIdRecord2>>(handle, READ_SAVED_SERVO, number, 0, drive);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdfromspindleid(u16 handle, i16 number, SpindleIdRecord* drive)
{
    return framed<show_drive<SpindleIdRecord>>(handle, READ_SAVED_SPINDLE, number, 0, drive);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdfromspindleid2(u16 handle, i16 number, SpindleIdRecord2* drive)
{
    return framed<show_drive<SpindleIdRecord2>>(handle, READ_SAVED_SPINDLE, number, 0, drive);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrfromservoid(u16 handle, i16 number, const ServoIdRecord* drive)
{
    return framed<save_drive<ServoIdRecord>>(handle, SAVE_SERVO, number, drive);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrfromservoid2(u16 handle, i16 number, const ServoIdRecord2* drive)
{
    return framed<save_drive<ServoIdRecord2>>(handle, SAVE_SERVO, number, drive);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrfromspindleid(u16 handle, i16 number, const SpindleIdRecord* drive)
{
    return framed<save_drive<SpindleIdRecord>>(handle, SAVE_SPINDLE, number, drive);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrfromspindleid2(u16 handle, i16 number, const SpindleIdRecord2* drive)
{
    return framed<save_drive<SpindleIdRecord2>>(handle, SAVE_SPINDLE, number, drive);
}

KALEP_EXPORT i16 KALEP_CALL cnc_clrfromsvspid(u16 handle)
{
    return framed<Gate::capability>(
        handle, {}, [](HandleRecord& record) -> i16 { return ask(record, {.command = 0x219E}); });
}
