// A stand-in for the simulated controller that the library serves: it shares the same memory, publishes the
// same tables and answers requests from the same queues. Small, and scriptable by tests:
//
//     controller.set<u32>(1, 28, 0x10);                        // status bits of path 1
//     controller.answer(0x0056, answer_of<u32>({12, 3000}));   // every time it is asked
//     controller.answer(0x205A, refused(RC_PROTECTED));        // by the result that callers get
//     EXPECT_EQ(controller.posted.back().data<u32>(), ...);    // what the library sent
#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <cstring>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/node_work_area.h"
#include "platform/platform.h"
#include "simulator/answer.h"
#include "simulator/check3d.h"
#include "simulator/dnc.h"
#include "simulator/from.h"
#include "simulator/memory_card.h"
#include "simulator/pmacro_words.h"
#include "simulator/pmc.h"
#include "simulator/position_sampler.h"
#include "simulator/sampler.h"
#include "simulator/screen.h"

namespace kalep::simulator
{

// ---- Parameters --------------------------------------------------------------------------------------

// Attributes of a parameter: its type, what it has a value for each of, and whether it is a setting.
enum : u32 {
    BIT = 0,
    BYTE = 1,
    WORD = 2,
    TWO_WORD = 3,
    REAL = 4, // scaled by the kernel; a value is given as it is stored
    PER_AXIS = 1u << 3,
    SETTING = 1u << 4,
    PER_SPINDLE = 1u << 16,
    PER_PATH = 1u << 17,
    PER_GROUP = 1u << 27,
};

struct Parameter {
    u16 number;
    u32 attribute;
    std::vector<double> values; // of the whole controller; the last one holds for all that follow
};

struct Diagnosis {
    u16 number;
    u8 type;                   // 1 to 6 two-words, words and bytes, signed and unsigned; 7, 8 bits; else real
    u8 kind;                   // 0 one value, 1 for each axis of a path, 2 spindle, 3 path, 4 group
    std::vector<i32> values{}; // the last one holds for all that follow
};

// ---- Programs ----------------------------------------------------------------------------------------

// A block of the program that a path runs, or edits in the background. Block 1 is the current one; one is
// before and two are after it.
struct ProgramBlock {
    u32 path = 0;
    u32 number = 1;
    bool background = false;
};

// A G code that holds in its own block only; `code` is counted within its group.
struct OneShotGCode {
    u32 number, decimals, flags, code;
};

// What blocks can have besides; their order tells several M codes apart.
inline constexpr std::string_view PROGRAM_ADDRESSES = "ONFSTMMMDHLPQRIJK";

// ---- Alarms ------------------------------------------------------------------------------------------

struct Alarm {
    u32 kind; // 0 to 31
    u32 number;
    std::string text;
    i32 axis = -1;             // from 0 on in its path; -1: of no axis
    std::string guidance = {}; // what the operator is advised to do, if anything
};

// ---- Tool life ---------------------------------------------------------------------------------------

struct ToolGroup {
    u32 number; // 1 to 1024
    u32 life;
    std::vector<u32> tools; // their numbers, up to 16
};

// ---- Requests ----------------------------------------------------------------------------------------

// Looks at a posted request and answers it, or returns nothing to be called again at the next serve(). A
// stream or file session works on the entry meanwhile; stream_ring_read and stream_ring_write
// (core/link/queues.h) serve this side of a ring, too.
using Handler = std::function<std::optional<Answer>(KernelQueueEntry&)>;

Handler stream_of(const std::string& data); // sends it, and ends well

// A request as it was found in its queue.
struct Posted {
    int lane, kind;
    KernelQueueEntry entry;

    // All the data that were sent.
    template <PlainData T>
    std::vector<T> data() const
    {
        std::vector<T> items(std::max<i16>(entry.data_length, 0) * data_item_size(entry.data_type) /
                             sizeof(T));
        std::copy_n(entry.data, items.size() * sizeof(T), reinterpret_cast<std::byte*>(items.data()));
        return items;
    }
};

// ---- The controller ----------------------------------------------------------------------------------

struct Setup {
    u16 node = 0;
    bool area_list = true;    // publishes a list of its areas; else they are known by their names
    int pmc_paths = 1;        // 1 to 6
    std::string axes = "XYZ"; // of path 1: a letter each
    u16 paths = 2;            // 1 to 10
};

class Controller
{
public:
    // The standard controller: path 1 is a mill with the axes X, Y and Z, or others, path 2 a lathe with X
    // and Z, as further paths are. Each has a spindle. Throws std::runtime_error when another controller runs
    // on the node.
    explicit Controller(const Setup& setup = {});
    ~Controller();
    Controller(const Controller&) = delete;

    // ---- Kernel tables, by symbol number -----------------------------------------------------------------
    // A table appears with its first value, zeros around it. It may grow and change at any time. The library
    // keeps the address of a table that it has read: when such a table is removed, it reads zeros there.

    template <PlainData T, typename... Values>
    void set(u32 symbol, u32 offset, const Values&... values) // set<u16>(symbol, offset, 1, 2, 3)
    {
        write<T>(table(symbol, offset), values...);
    }
    void set_text(u32 symbol, u32 offset, std::string_view text);

    template <PlainData T>
    T get(u32 symbol, u32 offset) const
    {
        return read<T>(table_place(symbol, offset));
    }

    // Changes what clients may be reading. The counter is odd meanwhile, and tells them.
    template <PlainData Counter, typename Change>
    void change_under(u32 symbol, u32 offset, Change change)
    {
        const Counter before = get<Counter>(symbol, offset);
        set<Counter>(symbol, offset, before | 1);
        std::atomic_thread_fence(std::memory_order_seq_cst);
        change();
        std::atomic_thread_fence(std::memory_order_seq_cst);
        set<Counter>(symbol, offset, (before | 1) + 1);
    }

    // The address of a table's byte, for other tables that point to it. Adds the table when it is missing.
    CncAddress table(u32 symbol, u32 offset = 0);
    void remove_table(u32 symbol);

    // Lays out the parameter tables anew: these parameters and, when it is not among them, 9968, without
    // which the library opens no node. What the library writes goes there, too.
    void set_parameters(std::vector<Parameter> parameters);
    CncAddress parameter(u16 number) const; // where its values stand

    // What there is to diagnose, in ascending order. The library learns the numbers when it opens the node,
    // and asks for most values.
    void set_diagnoses(const std::vector<Diagnosis>& diagnoses);

    // Lays out the path's tool life anew: these groups, of which the first one is in use, with its first
    // tool. Its count grows by 1 a second while the program runs. A path without any has no tool life
    // management.
    void set_tool_groups(u32 path, const std::vector<ToolGroup>& groups);

    // The calendar clock. It stands still: whoever wants it to run sets it on.
    std::chrono::sys_seconds clock() const;
    void set_clock(std::chrono::sys_seconds time);

    // The axes of a path move while its program runs, and whoever wants them to move lets time pass.
    void run_program(u32 path, bool runs);
    void move_axes(u32 milliseconds);

    // The path tells which program it runs, by its name in a folder, and the running block.
    void select_program(u32 path, const std::string& program);
    // Gives each path a folder of its own with a program, and selects this: it commands what the axes do in
    // any case.
    void store_programs();

    // What a block commands. G codes are counted within their groups, and bit 7 is their flag.
    void set_gcode(const ProgramBlock& block, u32 group, u8 code);
    void set_one_shot_gcode(const ProgramBlock& block, u32 group, const OneShotGCode& code);
    void set_value(const ProgramBlock& block, char letter, double value, i32 decimals = 0, u32 which = 0);
    // Adds a value that stays in force, of a letter or an axis.
    void keep_value(const ProgramBlock& block, std::string_view address, double value, i32 decimals = 0);

    // What a path tells its operator: any alarms, and one message of each type from 0 to 16. Both also go to
    // their histories, unless somebody has stopped these.
    void raise_alarm(u32 path, const Alarm& alarm);
    void clear_alarms(u32 path, std::optional<u32> kind = {}); // all, or those of a kind
    void show_message(u32 path, u32 type, u32 number, std::string_view text);
    void clear_messages(u32 path);

    // ---- Other memory ------------------------------------------------------------------------------------

    template <PlainData T, typename... Values>
    void write(CncAddress address, const Values&... values)
    {
        const T items[] = {static_cast<T>(values)...};
        std::memcpy(memory(address, sizeof items), items, sizeof items);
    }

    template <PlainData T>
    T read(CncAddress address) const
    {
        T value;
        std::memcpy(&value, memory(address, sizeof value), sizeof value);
        return value;
    }

    std::byte* memory(CncAddress address, u32 bytes) const; // throws std::out_of_range outside of the areas

    void set_process(u32 id); // the process that the library takes for the simulator; else this one
    Pmc& pmc() { return pmc_; }
    From& from() { return from_; }
    MemoryCard& card() { return card_; }
    Dnc& dnc() { return dnc_; }
    PmacroWords& words() { return words_; }
    Sampler& sampler() { return sampler_; }
    Check3d& check3d() { return check3d_; }
    Screen& screen() { return screen_; }

    // Has the C executor run the module in this file.
    void run_executor(const std::string& module);

    // The programs of each folder: their texts, by number. A request that names no folder means the current
    // one of its path, which is "//STORAGE/" until store_programs().
    using Programs = std::map<u32, std::string>;
    std::map<std::string, Programs, std::less<>> folders;
    Programs& programs = folders["//STORAGE/"];

    // Files of the data server, by their paths, and where they are streamed. The library can't find the place
    // by itself: node_work_area->data_server = DATA_SERVER.
    std::map<std::string, std::string> server_files;
    static constexpr DataServerPlaces DATA_SERVER{cnc_address(52, 0), cnc_address(52, 0xF000),
                                                  cnc_address(52, 0xF004)};

    // ---- Requests ----------------------------------------------------------------------------------------

    void answer(u16 command, const Answer& answer);
    void on(u16 command, Handler handler);
    void answer_unknown(const Answer& answer); // commands for which there is no answer; else they are refused

    // Looks at each new request first. What it answers stands for the usual answer.
    void disturb(Handler handler);

    bool hangs = false; // answers no request, not even a cancelled one, and exchanges no word variables

    Answer to_cancelled_streams; // they end well, as uploads end by cancelling; other requests are refused

    // Answers what has been posted and is due.
    void serve();
    bool works() const; // on a request, or a stream is open

    // What a simulator does that starts again: nothing is on its way any more.
    void clear_queues();

    std::vector<Posted> posted;   // every request so far
    int count(u16 command) const; // how often it was posted

private:
    struct Queue {
        int lane, kind;
        KernelQueueEntry* entry;
        bool taken = false; // works on a request
        u32 posted_at = 0;  // ticks
        std::optional<Answer> answer = {};
    };

    struct Message {
        u32 number;
        std::string text;
    };

    struct PastAlarm {
        Alarm alarm;
        std::chrono::sys_seconds time;
    };
    struct PastMessage {
        u32 type;
        Message message;
        std::chrono::sys_seconds time;
    };

    void map_areas(const Setup& setup);
    void publish_directories();
    void furnish_tables();
    void furnish_axes();
    void answer_preset(u16 command, u32 table);
    void furnish_modal_data();
    void furnish_answers();
    void furnish_alarms();
    void furnish_guidance();
    void furnish_histories();
    void furnish_macros();
    void furnish_parameters();
    void furnish_programs();
    void furnish_running_programs();
    void furnish_folders();
    Programs* folder_of(u32 path, std::string_view name); // of a folder or a program; null: there is none
    std::string* find_program(u32 path, std::string_view name);
    void rewind(u32 path);
    void show_block(u32 path);
    bool runs(u32 path) const; // its program
    void furnish_data_server();
    void stream_server_file();
    void furnish_tool_offsets();
    void furnish_tools();
    void furnish_tool_life();
    void use_tool(u32 path, u32 seconds);
    void furnish_work_offsets();
    CncAddress table_place(u32 symbol, u32 offset) const;
    u32 axes_before(u32 path) const; // of the controller
    std::optional<Answer> work_on(Queue& queue);
    void publish_alarms(u32 path);

    u16 node_;
    static constexpr i32 TIME_TO_CORNER = 4000;      // milliseconds, of an axis
    std::vector<std::string> axes_;                  // of the paths
    std::vector<std::string> current_folders_;       // of the paths
    std::map<u32, std::string> main_programs_;       // of the paths
    std::map<u32, u32> run_times_;                   // of the paths' programs
    std::map<u32, std::array<i32, 3>> starts_;       // where these found the axes
    std::map<u32, u32> running_blocks_;              // lines of their texts
    std::map<u32, std::map<u32, i32>> shifts_;       // by preset positions, for each table and axis
    std::map<u32, std::vector<Alarm>> alarms_;       // by path
    std::map<u32, std::map<u32, Message>> messages_; // by path and type
    bool records_histories_ = true;
    std::vector<PastAlarm> past_alarms_; // of all paths
    std::vector<PastMessage> past_messages_;
    std::string server_path_, server_data_; // the file that is streamed, and what is still to be sent
    std::map<u16, platform::SharedMemory> areas_;
    platform::SharedMemory area_list_;
    std::vector<Queue> queues_;
    std::map<u16, std::shared_ptr<Handler>> handlers_;
    Answer unknown_;
    Handler disturbance_;
    mutable std::recursive_mutex mutex_; // handlers may call the controller
    Pmc pmc_;
    From from_{*this};
    MemoryCard card_{*this};
    Dnc dnc_{*this};
    PmacroWords words_{*this};
    Sampler sampler_{*this};
    PositionSampler position_sampler_{*this};
    Check3d check3d_{*this};
    Screen screen_{*this};
    platform::SharedMemory executed_; // path of the C executor's module
};

} // namespace kalep::simulator
