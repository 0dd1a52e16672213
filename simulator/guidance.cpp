// What the controller advises its operator to do about the alarms of a path.
#include <kalep/guidance.h>

#include "simulator/controller.h"

namespace kalep::simulator
{

void Controller::furnish_guidance()
{
    const auto alarms_of = [this](const KernelQueueEntry& entry) {
        std::vector<Alarm> alarms = alarms_[entry.path_index];
        std::erase_if(alarms, [](const Alarm& alarm) { return alarm.guidance.empty(); });
        return alarms;
    };

    on(0x21DB, [=](const KernelQueueEntry& entry) {
        return answer_of<u32>({static_cast<u32>(alarms_of(entry).size())});
    });
    on(0x21DC, [=](const KernelQueueEntry& entry) {
        const std::vector<Alarm> alarms = alarms_of(entry);
        std::vector<MdgMessageKey> keys;
        for (u32 i = entry.arg1; i < alarms.size() && keys.size() < entry.arg2; ++i)
            keys.push_back({alarms[i].number, {static_cast<u16>(alarms[i].kind)}});
        return answer_of(keys);
    });

    on(0x21DD, [=](const KernelQueueEntry& entry) -> Answer {
        struct Message {
            MdgMessageKey key;
            MdgMessageRecord record;
        } message = {};
        std::memcpy(&message.key, entry.data, sizeof message.key);
        const std::vector<Alarm> alarms = alarms_of(entry);
        const auto alarm = std::ranges::find_if(alarms, [&](const Alarm& alarm) {
            return alarm.number == message.key.value && alarm.kind == message.key.words[0];
        });
        if (alarm == alarms.end()) return refused(RC_NUMBER);
        alarm->text.copy(message.record.title, sizeof message.record.title);
        alarm->guidance.copy(message.record.text, sizeof message.record.text);
        return answer_of(std::vector{message});
    });
}

} // namespace kalep::simulator
