#include "simulator/controller.h"

#include <algorithm>
#include <atomic>
#include <stdexcept>
#include <string>

#include "core/handle_record.h"
#include "core/link/results.h"
#include "core/link/symbols.h"
#include "core/node_work_area.h"
#include "simulator/restart.h"
#include "simulator/robot.h"

namespace kalep::simulator
{

namespace
{

struct Area {
    u16 number;
    const char* name;
    u32 size;
};

// A controller without an area list has exactly these.
constexpr u16 TABLES_AREA = 36;
constexpr u32 TABLE_ROOM = 0x20000; // every table has a place of its own
constexpr u32 SYMBOLS = 400;
constexpr Area AREAS[] = {
    {0, "SIM_VERO_PARA_RAM", 0x605000},
    {1, "SIM_VERO_FTRQ_RAM1", 0x10000},
    {2, "SIM_VERO_FTRQ_RAM2", 0x10000},
    {3, "SIM_VERO_FTRQ_RAM3", 0x10000},
    {4, "SIM_VERO_FTRQ_RAM4", 0x10000},
    {12, "SIM_VERO_TLFE_RAM", 0x100000},
    {16, "SIM_VERO_TOFS_RAM", 0x100000},
    {20, "SIM_VERO_ABFB_RAM", 0x10000},
    {24, "SIM_VERO_BG_EXP", 0x10000},
    {PMC_AREA, "SIM_VERO_VQGD_EXP", 0x10000},
    {COMMON_AREA, "ZELT_MMCMEM", 0x240000},
    {TABLES_AREA, "SIM_VERO_ABUF_RAM", TABLE_ROOM * (1 + SYMBOLS)}, // the directory, then the tables
    {40, "SIM_VERO_MBUF_RAM", 0x100000},
    {44, "SIM_VERO_LBUF_RAM", 0x10000},
    {52, "SIM_VERO_WATC_RAM", 0x10000},
    {56, "SIM_VERO_MCR_RAM", 0x100000},
    {60, "SIM_VERO_AUTS_RAM", 0x10000},
};
constexpr u32 AREA_NAME_BYTES = 32;
constexpr u32 LIST_BYTES = 64 * AREA_NAME_BYTES;

constexpr CncAddress common(u32 offset)
{
    return cnc_address(COMMON_AREA, offset);
}

// Places in the common memory. The first two belong to the interface, the others are free to choose.
constexpr CncAddress TASK_DIRECTORY_OFFSET = common(12);
constexpr CncAddress PROCESS_ID = common(0xCC200);
constexpr u32 TASK_DIRECTORY = 0x1000;
constexpr u32 TASK_LISTS = 0x2000;
constexpr u32 QUEUES = 0x10000;
constexpr u32 ENTRY_BYTES = 4096; // answers may be longer than requests

constexpr u16 TABLES_TASK = 9;
constexpr u16 QUEUE_TASKS[QUEUE_KINDS] = {4, 5, 10, 11, 12};

constexpr CncAddress TABLE_DIRECTORY = cnc_address(TABLES_AREA, 0);
constexpr CncAddress directory_entry(u32 symbol)
{
    return TABLE_DIRECTORY + 128 + 4 * symbol;
}

const Answer REFUSED{.status = 3};

bool works_on_request(KernelQueueEntry& entry)
{
    return std::atomic_ref(entry.request_toggle).load(std::memory_order_acquire) != entry.answer_toggle;
}

// The status that means the answer's result for any kind of request. Some results depend on the state of the
// path, which the library reads in the tables.
u16 find_status(const KernelQueueEntry& entry, const Answer& answer)
{
    const auto node = std::make_unique<NodeWorkArea>();
    HandleRecord record{.node_work_area = node.get(), .path_index = entry.path_index};
    load_symbol_directory(record, TABLE_DIRECTORY);
    return status_for(entry.command, answer.result, [&](u16 status) {
        const KernelRequest request{.arg1 = entry.arg1,
                                    .arg2 = entry.arg2,
                                    .arg3 = entry.arg3,
                                    .command = entry.command,
                                    .status = status,
                                    .detail = answer.detail,
                                    .data_length = answer.length};
        const i16 result = request_status_to_result(record, request);
        return stream_status_to_result(record, request) == result ? result : i16{RC_OK};
    });
}

void write_answer(KernelQueueEntry& entry, const Answer& answer)
{
    if (answer.data.size() > ENTRY_BYTES - offsetof(KernelQueueEntry, data))
        throw std::length_error("an answer longer than its queue entry");
    entry.status = answer.result == RC_OK ? answer.status : find_status(entry, answer);
    entry.detail = answer.detail;
    entry.third = answer.third;
    entry.data_type = answer.type;
    entry.data_length = answer.length;
    std::ranges::copy(answer.data, entry.data);
    // From here on the library may read it.
    std::atomic_ref(entry.answer_toggle).store(entry.request_toggle, std::memory_order_release);
}

} // namespace

Controller::Controller(const Setup& setup)
    : node_(setup.node), axes_(setup.paths, "XZ"), current_folders_(setup.paths, "//STORAGE/"),
      unknown_(REFUSED), pmc_(setup.node, setup.pmc_paths, setup.paths)
{
    axes_[0] = setup.axes;
    map_areas(setup);
    publish_directories();
    furnish_tables();
    furnish_axes();
    furnish_modal_data();
    furnish_answers();
    furnish_alarms();
    furnish_guidance();
    furnish_histories();
    furnish_macros();
    furnish_parameters();
    furnish_programs();
    furnish_folders();
    furnish_running_programs();
    furnish_data_server();
    furnish_tool_offsets();
    furnish_tools();
    furnish_tool_life();
    furnish_work_offsets();
    furnish_restart_points(*this);
    furnish_robot_link(*this);
    sampler_.furnish();
    position_sampler_.furnish(axes_before(axes_.size()));
    check3d_.furnish();
    screen_.furnish();
    card_.publish();
    dnc_.publish();
    set_process(platform::process_id()); // complete: from here on the controller runs
}

Controller::~Controller()
{
    set_process(0);
}

// ---- Memory ------------------------------------------------------------------------------------------

void Controller::map_areas(const Setup& setup)
{
    const auto create = [&](const char* name, u32 size) {
        auto memory = platform::SharedMemory::create(format_object_name(name, setup.node), size);
        if (memory.size() < size) throw std::runtime_error(std::string("cannot share the memory ") + name);
        return memory;
    };
    for (const Area& area : AREAS) areas_[area.number] = create(area.name, area.size);

    if (const u32 process = read<u32>(PROCESS_ID); process && platform::Process(process).lives())
        throw std::runtime_error("a controller runs on node " + std::to_string(setup.node) + " already");

    // Programs that were connected to an earlier controller keep its memory alive.
    for (u32 symbol = 0; symbol < SYMBOLS; ++symbol) remove_table(symbol);
    for (auto& [number, memory] : areas_)
        if (!memory.created() && number != TABLES_AREA && number != PMC_AREA)
            std::fill_n(memory.data(), memory.size(), std::byte{});

    if (!setup.area_list) return;
    area_list_ = create("SIM_VERO_MEM_MAP_FILE_LIST", LIST_BYTES);
    for (const Area& area : AREAS)
        std::strcpy(reinterpret_cast<char*>(area_list_.data()) + area.number * AREA_NAME_BYTES, area.name);
}

std::byte* Controller::memory(CncAddress address, u32 bytes) const
{
    const u16 area = address_area(address);
    u32 offset = address_offset(address);
    if (area == COMMON_AREA && offset < 0x40000) offset += 0x200000; // lies behind the rest
    const auto found = areas_.find(area);
    if (found == areas_.end() || std::uint64_t{offset} + bytes > found->second.size())
        throw std::out_of_range("no controller memory at this address");
    return found->second.data() + offset;
}

void Controller::set_process(u32 id)
{
    write<u32>(PROCESS_ID, id);
}

void Controller::publish_directories()
{
    // A task leads to its targets in three steps: from its descriptor to a list, from there to a place for
    // each target, and at that place stands where the target is.
    u32 free = TASK_LISTS;
    const auto add_task = [&](u16 number, const std::vector<CncAddress>& targets) {
        const u32 descriptor = TASK_DIRECTORY + (number >> 8) * 512 + (number & 0xFF) * 32;
        write<u16>(common(descriptor), targets.size());
        write<u32>(common(descriptor + 4), free);
        u32 place = free + 8 * targets.size();
        for (const CncAddress target : targets) {
            write<u32>(common(free), 0, place);
            write<u16>(common(place), address_area(target) / 4);
            write<u32>(common(place + 4), address_offset(target));
            free += 8;
            place += 8;
        }
        free = place;
    };

    write<u32>(TASK_DIRECTORY_OFFSET, TASK_DIRECTORY);
    write<u32>(TABLE_DIRECTORY, 0, SYMBOLS);
    add_task(TABLES_TASK, {TABLE_DIRECTORY});

    // All paths share the queues: a request names its path.
    u32 offset = QUEUES;
    for (int kind = 0; kind < QUEUE_KINDS; ++kind) {
        std::vector<CncAddress> lanes;
        for (int lane = 0; lane < QUEUE_LANES; ++lane, offset += ENTRY_BYTES) {
            lanes.push_back(common(offset));
            std::byte* entry = memory(common(offset), ENTRY_BYTES);
            queues_.push_back({lane, kind, reinterpret_cast<KernelQueueEntry*>(entry)});
        }
        add_task(QUEUE_TASKS[kind], lanes);
    }
}

// ---- Kernel tables -----------------------------------------------------------------------------------

CncAddress Controller::table_place(u32 symbol, u32 offset) const
{
    if (symbol >= SYMBOLS || offset >= TABLE_ROOM) throw std::out_of_range("no room for this table");
    return TABLE_DIRECTORY + (1 + symbol) * TABLE_ROOM + offset;
}

CncAddress Controller::table(u32 symbol, u32 offset)
{
    const CncAddress place = table_place(symbol, offset);
    write<u32>(directory_entry(symbol), place - offset - TABLE_DIRECTORY);
    return place;
}

void Controller::remove_table(u32 symbol)
{
    if (!read<u32>(directory_entry(symbol))) return;
    write<u32>(directory_entry(symbol), 0);
    std::fill_n(memory(table_place(symbol, 0), TABLE_ROOM), TABLE_ROOM, std::byte{});
}

void Controller::set_text(u32 symbol, u32 offset, std::string_view text)
{
    std::ranges::copy(std::as_bytes(std::span(text)), memory(table(symbol, offset), text.size()));
}

void Controller::run_executor(const std::string& module)
{
    constexpr u32 LONGEST_PATH = 260;
    executed_ = {};
    executed_ = platform::SharedMemory::create(format_object_name("SIM_VERO_EXECUTED_CEXE1_DLL", node_),
                                               LONGEST_PATH);
    copy_string(module, {reinterpret_cast<char*>(executed_.data()), LONGEST_PATH});
}

// ---- Requests ----------------------------------------------------------------------------------------

void Controller::answer(u16 command, const Answer& answer)
{
    on(command, [answer](const KernelQueueEntry&) { return answer; });
}

void Controller::on(u16 command, Handler handler)
{
    const std::lock_guard lock(mutex_);
    handlers_[command] = std::make_shared<Handler>(std::move(handler));
}

void Controller::answer_unknown(const Answer& answer)
{
    const std::lock_guard lock(mutex_);
    unknown_ = answer;
}

void Controller::disturb(Handler handler)
{
    const std::lock_guard lock(mutex_);
    disturbance_ = std::move(handler);
}

int Controller::count(u16 command) const
{
    const std::lock_guard lock(mutex_);
    return static_cast<int>(
        std::ranges::count(posted, command, [](const Posted& p) { return p.entry.command; }));
}

void Controller::clear_queues()
{
    const std::lock_guard lock(mutex_);
    for (Queue& queue : queues_) {
        std::memset(queue.entry, 0, sizeof *queue.entry);
        queue.taken = false;
        queue.answer.reset();
    }
    pmc_.clear_mailbox();
    card_.publish();
    dnc_.publish();
}

void Controller::serve()
{
    const std::lock_guard lock(mutex_);
    pmc_.serve();
    from_.serve();
    card_.serve();
    dnc_.serve();
    position_sampler_.serve();
    check3d_.serve();
    screen_.serve();
    stream_server_file();
    if (hangs) return;
    words_.serve();
    for (Queue& queue : queues_) {
        if (!works_on_request(*queue.entry)) continue;
        if (!queue.taken) {
            queue.taken = true;
            queue.posted_at = platform::ticks();
            posted.push_back({queue.lane, queue.kind, *queue.entry});
            if (disturbance_) queue.answer = disturbance_(*queue.entry);
        }
        if (const std::optional<Answer> answer = work_on(queue)) {
            queue.taken = false;
            queue.answer.reset();
            write_answer(*queue.entry, *answer);
        }
    }
}

bool Controller::works() const
{
    const std::lock_guard lock(mutex_);
    return std::ranges::any_of(queues_, &Queue::taken);
}

// The answer, once it is due.
std::optional<Answer> Controller::work_on(Queue& queue)
{
    KernelQueueEntry& entry = *queue.entry;
    if (std::atomic_ref(entry.cancel).load(std::memory_order_relaxed))
        return stream_state(entry) == StreamState::not_yet ? REFUSED : to_cancelled_streams;
    if (!queue.answer) {
        const auto found = handlers_.find(entry.command);
        if (found == handlers_.end()) {
            queue.answer = unknown_;
        } else {
            const std::shared_ptr<Handler> handler = found->second; // it may give the command another one
            queue.answer = (*handler)(entry);
        }
    }
    if (!queue.answer || queue.answer->silent) return {};
    return platform::ticks() - queue.posted_at >= queue.answer->delay ? queue.answer : std::nullopt;
}

} // namespace kalep::simulator
