#include "core/handle/library.h"

#include <cstring>

#include "core/handle/handles.h"
#include "core/handle/node_info.h"
#include "core/link/card_buffer.h"
#include "core/link/channels.h"
#include "core/link/queue_marks.h"
#include "core/permanent.h"
#include "core/pmc/work_areas.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

constexpr u32 CAS_WORDS[11] = {0, 1, 0x10001, 0x200};

constinit Permanent<platform::SharedMemory> cas_control;
i16 load_error = RC_SYSTEM; // until on_load has run

bool create_cas_control()
{
    *cas_control = platform::SharedMemory::create("ZavorCasExecControlInformation", sizeof CAS_WORDS);
    if (cas_control->size() < sizeof CAS_WORDS) return false;
    if (cas_control->created()) std::memcpy(cas_control->data(), CAS_WORDS, sizeof CAS_WORDS);
    return true;
}

} // namespace

i16 initialisation_error()
{
    return load_error;
}

void store_cas_word(CasWord word, u32 value)
{
    std::memcpy(cas_control->data() + 4 * static_cast<u32>(word), &value, sizeof value);
}

bool platform::on_load()
{
    if (create_queue_marks() && create_card_buffers() && create_cas_control()) {
        load_error = RC_OK;
        prepare_node_info();
    }
    return true;
}

void platform::on_thread_end()
{
    close_handles_of_thread(thread_id());
}

void platform::on_unload()
{
    close_all_handles();
    pmc_close_nodes();
    close_channel_locks();
    close_queue_marks();
    close_card_buffers();
    *cas_control = {};
    close_all_node_info();
    load_error = RC_SYSTEM;
}

} // namespace kalep
