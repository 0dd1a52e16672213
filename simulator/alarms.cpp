// What the controller tells its operator: alarms and messages.
#include "simulator/controller.h"

namespace kalep::simulator
{

namespace
{

// Fields in the status of a path, and of its background editing.
constexpr u32 STATUS = 1, STATUS_BG = 110;
constexpr u32 STATUS_BYTES = 44;
constexpr u32 STATUS_BITS = 28, ALARM_KINDS = 32, MESSAGES = 40;

constexpr u32 LISTED_KIND = 15; // its alarms are asked for in another way
constexpr u32 MESSAGE_TYPES = 17;

constexpr u16 LAST_OF_KIND = 46; // as a status
constexpr u16 NOT_THERE = 4;

Answer text_answer(std::string_view text)
{
    return answer_of(std::vector<char>(text.begin(), text.end()));
}

} // namespace

void Controller::publish_alarms(u32 path)
{
    u32 kinds = 0;
    for (const Alarm& alarm : alarms_[path]) kinds |= 1u << alarm.kind;
    const u32 row = STATUS_BYTES * path;
    set<u32>(STATUS, row + ALARM_KINDS, kinds);
    set<u32>(STATUS_BG, row + ALARM_KINDS, kinds);
    set<u32>(STATUS, row + STATUS_BITS, (get<u32>(STATUS, row + STATUS_BITS) & ~1u) | (kinds != 0));
}

void Controller::raise_alarm(u32 path, const Alarm& alarm)
{
    alarms_[path].push_back(alarm);
    if (records_histories_) past_alarms_.push_back({alarm, clock()});
    publish_alarms(path);
}

void Controller::clear_alarms(u32 path, std::optional<u32> kind)
{
    std::erase_if(alarms_[path], [&](const Alarm& alarm) { return !kind || alarm.kind == *kind; });
    publish_alarms(path);
}

void Controller::show_message(u32 path, u32 type, u32 number, std::string_view text)
{
    const Message& message = messages_[path][type] = {number, std::string(text)};
    if (records_histories_) past_messages_.push_back({type, message, clock()});
    set<u32>(STATUS, STATUS_BYTES * path + MESSAGES, 1);
}

void Controller::clear_messages(u32 path)
{
    messages_[path].clear();
    set<u32>(STATUS, STATUS_BYTES * path + MESSAGES, 0);
}

void Controller::furnish_alarms()
{
    publish_alarms(0); // none

    const auto serve = [this](u16 command, bool tells_last, auto answer) {
        on(command, [=, this](const KernelQueueEntry& entry) -> Answer {
            std::vector<Alarm> alarms = alarms_[entry.path_index];
            std::erase_if(alarms, [&](const Alarm& alarm) { return alarm.kind != entry.arg1; });
            const u32 place = entry.arg1 == LISTED_KIND ? entry.arg3 : entry.arg2;
            if (place >= alarms.size()) return {.status = NOT_THERE};
            Answer alarm = answer(alarms[place]);
            if (tells_last && place + 1 == alarms.size()) alarm.status = LAST_OF_KIND;
            return alarm;
        });
    };
    const auto number = [](const Alarm& alarm) {
        return answer_of<u32>({alarm.number, static_cast<u32>(alarm.axis)});
    };
    const auto text = [](const Alarm& alarm) { return text_answer(alarm.text); };
    for (const u16 command : {0x10EA, 0x1111}) serve(command, true, number);
    for (const u16 command : {0x10EB, 0x1112, 0x1129}) serve(command, true, text);
    for (const u16 command : {0x1094, 0x1113}) serve(command, false, number);
    for (const u16 command : {0x1095, 0x1114}) serve(command, false, text);

    on(0x2148, [this](const KernelQueueEntry& entry) {
        clear_alarms(entry.path_index);
        return Answer{};
    });
    for (const u16 command : {0x20F5, 0x22C7})
        on(command, [this](const KernelQueueEntry& entry) {
            clear_alarms(entry.path_index, entry.arg1);
            return Answer{};
        });

    on(0x0038, [this](const KernelQueueEntry& entry) {
        std::vector<u32> rows(4 * MESSAGE_TYPES);
        for (u32 type = 0; type < MESSAGE_TYPES; ++type) rows[4 * type] = 1; // available
        for (const auto& [type, message] : messages_[entry.path_index]) {
            rows[4 * type + 1] = 1;
            rows[4 * type + 3] = message.number;
        }
        return answer_of(rows);
    });
    on(0x0039, [this](const KernelQueueEntry& entry) -> Answer {
        const auto& messages = messages_[entry.path_index];
        const auto message = messages.find(entry.arg1);
        return message == messages.end() ? Answer{.status = NOT_THERE} : text_answer(message->second.text);
    });
}

} // namespace kalep::simulator
