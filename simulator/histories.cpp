// The histories of alarms and operator messages, the oldest first. The controller records them until somebody
// stops that to read them. Its operation history has the alarms only.
#include "simulator/clock.h"
#include "simulator/controller.h"

namespace kalep::simulator
{

namespace
{

constexpr u16 WRONG_NUMBER = 3; // as a status

using Words = std::vector<u32>;

void append_time(Words& words, std::chrono::sys_seconds time)
{
    const auto values = clock_values(time);
    words.insert(words.end(), values.begin(), values.end());
}

void append_text(Words& words, std::string_view text, u32 bytes)
{
    std::vector<u32> field(bytes / sizeof(u32));
    text.copy(reinterpret_cast<char*>(field.data()), bytes);
    words.insert(words.end(), field.begin(), field.end());
}

// The records of entries arg1 to arg2, as many as an answer holds.
template <typename Entry, typename RecordOf>
Answer read_entries(const std::vector<Entry>& history, const KernelQueueEntry& asked,
                    const RecordOf& record_of)
{
    if (asked.arg1 >= history.size() || asked.arg2 < asked.arg1) return {.status = WRONG_NUMBER};
    Words words;
    for (u32 i = asked.arg1; i <= asked.arg2 && i < history.size(); ++i) {
        const Words record = record_of(history[i]);
        if ((words.size() + record.size()) * sizeof(u32) > QUEUE_DATA_BYTES) break;
        words.insert(words.end(), record.begin(), record.end());
    }
    return answer_of(words);
}

} // namespace

void Controller::furnish_histories()
{
    enum Kind : u32 { SHORT = 5, WITH_TEXT = 13 };
    constexpr u32 TEXT = 64, MESSAGE_TEXT = 256, DETAIL_WORDS = 168;

    on(0x0051, [this](const KernelQueueEntry& entry) {
        records_histories_ = entry.arg1 != 0;
        return Answer{};
    });
    for (const u16 command : {0x1042, 0x1043, 0x1096, 0x1097})
        on(command, [this](auto&) { return answer_of<u32>({static_cast<u32>(past_alarms_.size())}); });
    on(0x108B, [this](auto&) { return answer_of<u32>({static_cast<u32>(past_messages_.size())}); });

    const auto short_record = [](const PastAlarm& past, Kind kind = SHORT) {
        Words words{u32{kind} << 2, past.alarm.kind, past.alarm.number, static_cast<u32>(past.alarm.axis)};
        append_time(words, past.time);
        words.push_back(0);
        return words;
    };
    const auto serve_alarms = [this](u16 command, auto record_of) {
        on(command, [=, this](auto& entry) { return read_entries(past_alarms_, entry, record_of); });
    };
    for (const u16 command : {0x1044, 0x1045, 0x108D, 0x108E})
        serve_alarms(command, [=](const PastAlarm& past) { return short_record(past); });
    for (const u16 command : {0x2172, 0x218A})
        serve_alarms(command, [=](const PastAlarm& past) {
            Words words = short_record(past);
            words.push_back(std::min<u32>(past.alarm.text.size(), TEXT));
            append_text(words, past.alarm.text, TEXT);
            return words;
        });
    serve_alarms(0x218B, [=](const PastAlarm& past) {
        Words words = short_record(past, WITH_TEXT);
        words.resize(words.size() + 3);
        append_text(words, past.alarm.text, TEXT);
        words.resize(words.size() + DETAIL_WORDS);
        return words;
    });
    on(0x1046, [this](const KernelQueueEntry& entry) -> Answer {
        for (const auto& [alarm, time] : past_alarms_)
            if (alarm.kind == entry.arg1 && alarm.number == entry.arg2)
                return answer_of(std::vector<char>(alarm.text.begin(), alarm.text.end()));
        return {.status = WRONG_NUMBER};
    });

    for (const u16 command : {0x108C, 0x2173, 0x218C})
        on(command, [=, this](auto& entry) {
            return read_entries(past_messages_, entry, [](const PastMessage& past) {
                Words words{0, past.type, past.message.number};
                append_time(words, past.time);
                append_text(words, past.message.text, MESSAGE_TEXT);
                return words;
            });
        });
}

} // namespace kalep::simulator
