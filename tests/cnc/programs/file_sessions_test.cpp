#include <kalep/program_folders.h>

#include "core/link/queues.h"
#include "core/text/text.h"
#include "support/channels.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

// A job that runs until it is ended.
class Job
{
public:
    Job(Machine& machine, u16 command) : record_(machine.record())
    {
        machine.controller.on(command, [this](const KernelQueueEntry&) -> std::optional<simulator::Answer> {
            return ended_ ? std::optional(simulator::Answer{}) : std::nullopt;
        });
    }

    template <typename T>
    void tell(u16 status, const std::vector<T>& data)
    {
        const simulator::Answer answer = simulator::answer_of(data);
        KernelQueueEntry& entry = *queue_entry(record_, record_.path_index, 0, 3);
        entry.status = status;
        entry.data_type = answer.type;
        entry.data_length = answer.length;
        std::ranges::copy(answer.data, entry.data);
        entry.answer_byte = entry.flags & SESSION_BIT ? 0 : 0x20;
    }
    void tell(u16 status, std::string_view name)
    {
        tell(status, std::vector<char>(name.begin(), name.end()));
    }
    void end() { ended_ = true; }

private:
    HandleRecord& record_;
    bool ended_ = false;
};

constexpr struct {
    u16 command;
    decltype(&cnc_pdf_cpmv_start) start;
    decltype(&cnc_pdf_cpmv_poll) poll;
    decltype(&cnc_pdf_cpmv_restart) restart;
    decltype(&cnc_pdf_cpmv_restart2) restart2;
    decltype(&cnc_pdf_cpmv_end) end;
    u16 choice; // a mode or options
    const char* started;
} COPIES[] = {
    {0x307B, cnc_pdf_cpmv_start, cnc_pdf_cpmv_poll, cnc_pdf_cpmv_restart, cnc_pdf_cpmv_restart2,
     cnc_pdf_cpmv_end, 3, "307B(1, 3, type 4) //A/B/F1[256] //C/[256]"},
    {0x3080, cnc_file_cpmv_start, cnc_file_cpmv_poll, cnc_file_cpmv_restart, cnc_file_cpmv_restart2,
     cnc_file_cpmv_end, 6, "3080(1, 4, 6, type 4) //A/B/F1[256] //C/[256]"},
};

} // namespace

TEST(FileCopies, GoOnUntilTheyAreEnded)
{
    Machine machine;
    const u16 h = machine.handle();
    HandleRecord& record = machine.record();
    KernelQueueEntry& entry = *queue_entry(record, 0, 0, 3);
    for (const auto& copy : COPIES) {
        Job job(machine, copy.command);
        i16 state = 7;
        char name[256] = "old";
        EXPECT_EQ(copy.poll(h, &state, name), RC_NOT_AVAILABLE);
        EXPECT_EQ(copy.restart(h, 1), RC_NOT_AVAILABLE);
        EXPECT_EQ(copy.end(h), RC_NOT_AVAILABLE);

        ASSERT_EQ(copy.start(h, 1, "//A/B/F1", "//C/", copy.choice), RC_OK);
        EXPECT_EQ(copy.start(h, 1, "//A/B/F1", "//C/", copy.choice), RC_BUSY);
        machine.controller.serve();
        EXPECT_EQ(machine.posted(), copy.started);
        EXPECT_EQ(copy.poll(h, &state, name), RC_BUSY);
        EXPECT_EQ(state, 0);
        EXPECT_STREQ(name, "old");

        job.tell(9, "//A/B/F1");
        EXPECT_EQ(copy.poll(h, &state, name), RC_OK);
        EXPECT_EQ(state, 9);
        EXPECT_STREQ(name, "//A/B/F1");
        for (const u16 selector : {0, 5, 7}) EXPECT_EQ(copy.restart(h, selector), RC_ATTRIBUTE);
        EXPECT_EQ(copy.restart2(h, 4, nullptr), RC_OK);
        EXPECT_EQ(entry.arg1, 4u);
        EXPECT_EQ(copy.poll(h, &state, name), RC_BUSY) << "the answer is one to the last question";

        // By another name in the same folder, on controllers that can.
        u32& capabilities = record.node_work_area->config.capability_bits;
        capabilities = 0;
        EXPECT_EQ(copy.restart(h, 6), RC_NOT_AVAILABLE);
        EXPECT_EQ(copy.restart2(h, 6, "//A/B/F2"), RC_NOT_AVAILABLE);
        capabilities = 0x4000;
        EXPECT_EQ(copy.restart(h, 6), RC_ATTRIBUTE);
        EXPECT_EQ(copy.restart2(h, 6, "//A/C/F2"), RC_DATA);
        EXPECT_EQ(copy.restart2(h, 6, nullptr), RC_DATA);
        EXPECT_EQ(copy.restart2(h, 6, ("//A/B/" + std::string(251, 'F')).c_str()), RC_DATA);
        EXPECT_EQ(copy.restart2(machine.open(), 6, "//A/B/F2"), RC_OK);
        EXPECT_EQ(entry.arg1, 6u);
        EXPECT_STREQ(reinterpret_cast<const char*>(entry.data), "//A/B/F2");
        job.tell(1, "//A/SUB/");
        EXPECT_EQ(copy.poll(h, &state, name), RC_OK);
        EXPECT_EQ(copy.restart2(h, 6, "//A/OTHER/"), RC_OK);

        job.tell(1, std::string(300, 'F')); // a name that never ends
        EXPECT_EQ(copy.poll(h, &state, name), RC_OK);
        EXPECT_EQ(std::string_view(name).size(), 255u);

        job.end();
        EXPECT_EQ(copy.end(h), RC_OK);
        EXPECT_EQ(entry.arg2, 5u);
        EXPECT_EQ(copy.end(h), RC_NOT_AVAILABLE);
    }
}

TEST(FileCopies, EndAlsoWhileAnotherHandlePolls)
{
    Machine machine;
    const u16 h = machine.handle();
    Job job(machine, 0x307B);
    ASSERT_EQ(cnc_pdf_cpmv_start(h, 0, "//A/F1", "//B/", 0), RC_OK);
    job.end();
    test::Holder poll(0, 3);
    std::thread later([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        poll.release();
    });
    EXPECT_EQ(cnc_pdf_cpmv_end(h), RC_OK);
    later.join();
    EXPECT_EQ(cnc_pdf_cpmv_end(h), RC_NOT_AVAILABLE);
}

TEST(FileCopies, RefuseWrongArguments)
{
    Machine machine;
    const u16 h = machine.handle();
    const std::string long_path(257, 'A');
    const char* const too_long = long_path.c_str();
    const auto refuses = [&](i16 result, i16 wanted, u16 detail,
                             std::source_location row = std::source_location::current()) {
        machine.expect(result, "", wanted, row);
        EXPECT_EQ(std::exchange(machine.record().detail_error, 0), detail) << "line " << row.line();
    };
    refuses(cnc_pdf_cpmv_start(h, 2, "A", "B", 3), RC_ATTRIBUTE, 1);
    refuses(cnc_pdf_cpmv_start(h, 2, "A", "B", 5), RC_ATTRIBUTE, 2);
    refuses(cnc_pdf_cpmv_start(h, 0, too_long, "B", 0), RC_DATA, 1);
    refuses(cnc_pdf_cpmv_start(h, 0, "A", too_long, 0), RC_DATA, 2);
    refuses(cnc_file_cpmv_start(h, 2, "A", "B", 0), RC_ATTRIBUTE, 1);
    refuses(cnc_file_cpmv_start(h, 0, "A", "B", 3), RC_ATTRIBUTE, 2);
    refuses(cnc_file_cpmv_start(h, 0, "A", "B", 8), RC_ATTRIBUTE, 2);
    refuses(cnc_usb_load_start(h, too_long), RC_CNC_CODE_9, 0); // can't load at all
    machine.controller.set_parameters({{24364, simulator::BYTE, {2}}});
    refuses(cnc_usb_load_start(h, "A"), RC_CNC_CODE_9, 0);
    machine.controller.set_parameters({{24364, simulator::BYTE, {1}}});
    refuses(cnc_usb_load_start(h, too_long), RC_DATA, 1);
}

TEST(UsbLoads, TellHowFarTheyAre)
{
    Machine machine;
    machine.controller.set_parameters({{24364, simulator::BYTE, {0}}});
    const u16 h = machine.handle();
    Job job(machine, 0x308F);
    i16 state = 7;
    u32 value = 7;
    EXPECT_EQ(cnc_usb_load_poll(h, &state, &value), RC_NOT_AVAILABLE);
    EXPECT_EQ(value, 0u);

    ASSERT_EQ(cnc_usb_load_start(h, "//USB/PARTS"), RC_OK);
    machine.controller.serve();
    EXPECT_EQ(machine.posted(), "308F(type 4) //USB/PARTS[256]");
    EXPECT_EQ(cnc_usb_load_poll(h, &state, &value), RC_BUSY);
    EXPECT_EQ(value, 0xFFFFFFFF);
    job.tell(3, std::vector<u32>{40});
    EXPECT_EQ(cnc_usb_load_poll(h, &state, &value), RC_OK);
    EXPECT_EQ(state, 3);
    EXPECT_EQ(value, 40u);
    job.end();
    EXPECT_EQ(cnc_usb_load_end(h), RC_OK);
    EXPECT_EQ(cnc_usb_load_end(h), RC_NOT_AVAILABLE);
}
