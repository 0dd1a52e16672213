#include "core/link/views.h"

#include <bit>
#include <cstdio>
#include <cstring>
#include <filesystem>

#include "core/tables/layout.h"
#include "pmc/signals/ranges.h"
#include "pmc/signals/values.h"
#include "support/machine.h"
#include "support/system.h"

namespace kalep
{

namespace
{

using test::Machine;

// An area of 64 KiB, the last one of the address space, and one that the controller does not have.
constexpr u16 AREA = 1;
constexpr u32 AREA_BYTES = 0x10000;
constexpr u16 LAST_AREA = 60;
constexpr u16 NO_AREA = 49;

TEST(Views, ObjectsCarryTheirNode)
{
    const struct {
        u16 node;
        const char* name;
    } cases[] = {{0, "BASE_000"}, {1, "BASE_001"}, {9, "BASE"}, {10, "BASE_010"}, {127, "BASE_127"}};
    for (const auto& [node, name] : cases) EXPECT_EQ(format_object_name("BASE", node), name);
}

TEST(Views, AnAddressLiesWhollyInAMappedArea)
{
    Machine machine;
    machine.open();
    const struct {
        u16 area;
        u32 offset;
        std::uint64_t bytes;
        bool mapped;
    } cases[] = {
        {AREA, 0, AREA_BYTES, true},
        {AREA, AREA_BYTES - 4, 4, true},
        {AREA, AREA_BYTES - 3, 4, false},
        {AREA, 0, 0x1'0000'0004, false}, // as 32 bits these were 4 bytes
        {AREA, 0xFFFFFFFC, 4, false},    // the end would be 0 again
        {LAST_AREA, 0, 4, true},
        {NO_AREA, 0x10, 1, false},
        {64, 0, 1, false},
        {0xFFFF, 0, 1, false},
        {COMMON_AREA, 0x3FFFC, 4, true}, // the end of its first part, and of the whole view
        {COMMON_AREA, 0x3FFFC, 8, false},
    };
    for (const auto& [area, offset, bytes, mapped] : cases)
        EXPECT_EQ(view_address(area, offset, bytes) != nullptr, mapped)
            << area << ' ' << offset << ' ' << bytes;
}

TEST(Views, OutsideThereAreZerosAndNothingIsWritten)
{
    Machine machine;
    machine.open();
    constexpr u32 LAST_WORD = AREA_BYTES - 4;
    const u32 sent[] = {0x11111111, 0x22222222};
    u32 read[] = {7, 7};
    EXPECT_TRUE(view_write(AREA, LAST_WORD - 4, sent, 2));
    EXPECT_TRUE(view_read(AREA, LAST_WORD - 4, read, 2));
    EXPECT_EQ(read[1], sent[1]);

    EXPECT_FALSE(view_write(AREA, LAST_WORD, sent, 2));
    EXPECT_EQ(view_get<u32>(AREA, LAST_WORD), sent[1]);
    EXPECT_FALSE(view_read(AREA, LAST_WORD, read, 2));
    EXPECT_EQ(read[0], 0u);
    EXPECT_EQ(read[1], 0u);

    view_put<u32>(NO_AREA, 0, 1);
    EXPECT_EQ(view_get<u32>(NO_AREA, 0), 0u);
}

TEST(Views, TheFirstPartOfTheCommonMemoryLiesBehindTheRest)
{
    Machine machine;
    machine.open();
    const auto memory = platform::SharedMemory::open(format_object_name("ZELT_MMCMEM", 0));
    view_put<u8>(COMMON_AREA, 0x30100, 1);
    view_put<u8>(COMMON_AREA, 0x40000, 2);
    EXPECT_EQ(memory.data()[0x230100], std::byte{1});
    EXPECT_EQ(memory.data()[0x40000], std::byte{2});
}

// Another processor writes a value of 8 bytes, or looks at it, between any two instructions of ours.
TEST(Views, AValueOfEightBytesIsNeverSeenHalfWritten)
{
    Machine machine;
    HandleRecord& record = machine.record();
    simulator::Pmc& pmc = machine.controller.pmc();
    constexpr u32 D = 12;
    constexpr CncAddress START = cnc_address(AREA, 0);
    struct Row {
        u32 word;
        f64 value;
    };
    const struct {
        const char* what;
        std::byte* place;
        std::function<void(f64&)> read;
        std::function<void(const f64&)> write;
    } cases[] = {
        {"a value", machine.controller.memory(START + 8, 8),
         [](f64& value) { value = view_get<f64>(AREA, 8); },
         [](const f64& value) { view_put<f64>(AREA, 8, value); }},
        {"the second of three", machine.controller.memory(START + 20, 8),
         [](f64& value) {
             f64 values[3];
             view_read(AREA, 12, values, 3);
             value = values[1];
         },
         [](const f64& value) {
             const f64 values[] = {0, value, 0};
             view_write(AREA, 12, values, 3);
         }},
        {"a field", machine.controller.memory(START + 41, 8),
         [&](f64& value) { value = kread<Row>(record, START + 33).value; },
         [](const f64& value) { view_put<Row>(AREA, 33, {0, value}); }},
        {"a field of a layout",
         machine.controller.memory(START + 20, 8),
         [&](f64& value) {
             constexpr LayoutItem FIELD[] = {moved<f64>(0, 20)};
             copy_by_layout(record, FIELD, START, 28, std::as_writable_bytes(std::span(&value, 1)));
         },
         {}},
        {"a value of the PMC", pmc.memory(pmc.area(0, 'D').address + 4, 8),
         [&](f64& value) {
             pmc_read_value<double>(record, pmc_resolve_pmc_address, pmc_address(0, D, 4), &value);
         },
         [&](const f64& value) {
             pmc_write_value<double>(record, pmc_resolve_pmc_address, pmc_address(0, D, 4), value);
         }},
        {"a range of the PMC", pmc.memory(pmc.area(0, 'D').address + 11, 8),
         [&](f64& value) {
             f64 values[2];
             pmc_rdpmcrng_impl(record, {PMC_D, PMC_DOUBLES, 3, 18},
                               std::as_writable_bytes(std::span(values)));
             value = values[1];
         },
         [&](const f64& value) {
             const f64 values[] = {0, value};
             pmc_wrpmcrng_impl(record, {PMC_D, PMC_DOUBLES, 3, 18}, std::as_bytes(std::span(values)),
                               PmcWriteClass::any);
         }},
    };
    // All values have equal halves.
    const auto is_whole = [](const void* value) {
        u32 halves[2];
        std::memcpy(halves, value, sizeof halves);
        return halves[0] == halves[1] && halves[0] != 0;
    };
    for (const auto& [what, place, read, write] : cases) {
        f64 value;
        read(value); // the first one maps the memory
        std::uint64_t changing = 0;
        const auto change = [&] {
            changing += 0x1'0000'0001;
            std::memcpy(place, &changing, sizeof changing);
        };
        test::between_instructions(change, [&] { read(value); });
        EXPECT_TRUE(is_whole(&value)) << what << " is read";
        if (!write) continue;
        bool always_whole = true;
        const auto look = [&] { always_whole &= is_whole(place); };
        test::between_instructions(look, [&] { write(std::bit_cast<f64>(0x7777'7777'7777'7777)); });
        EXPECT_TRUE(always_whole) << what << " is written";
        EXPECT_EQ(*reinterpret_cast<u8*>(place), 0x77) << what;
    }
}

// ---- Attachment --------------------------------------------------------------------------------------

TEST(Views, AreAllMappedOrNone)
{
    constexpr u16 NODE = 7;
    const auto area = platform::SharedMemory::create(format_object_name("SOME_AREA", NODE), AREA_BYTES);
    const auto list =
        platform::SharedMemory::create(format_object_name("SIM_VERO_MEM_MAP_FILE_LIST", NODE), 64 * 32);
    char* const names = reinterpret_cast<char*>(list.data());
    std::snprintf(names + 32 * 3, 32, "SOME_AREA");
    std::snprintf(names + 32 * 4, 32, "A_MISSING_AREA");
    EXPECT_EQ(attach_views(NODE), RC_NO_SHARED_MEMORY);
    EXPECT_EQ(view_address(3, 0, 1), nullptr);

    names[32 * 4] = '\0';
    EXPECT_EQ(attach_views(NODE), RC_OK);
    EXPECT_NE(view_address(3, 0, 1), nullptr);
    EXPECT_EQ(view_address(4, 0, 1), nullptr);
    detach_views();
    EXPECT_EQ(view_address(3, 0, 1), nullptr);
}

// A simulator that doesn't tell its process is known by the name of its program.
TEST(Views, FindTheSimulatorByItsProgram)
{
    // Other test runs may be near. Where a program's name is cut after 15 characters, this one just fits.
    const std::string name = std::to_string(platform::process_id() % 100000) + "krhost.exe";
    const auto program = std::filesystem::path(test::own_program()).parent_path() / name;
    std::filesystem::remove(program); // of an earlier run
    std::filesystem::copy_file(test::own_program(), program);
    {
        Machine machine;
        machine.controller.set_process(0);
        const test::Child host(program.string(), {"show", ""});
        u16 handle = 0;
        i16 result;
        test::comes_true([&] { return (result = cnc_allclibhndl2(0, &handle)) != RC_SIMULATOR_GONE; });
        EXPECT_EQ(result, RC_OK);
        EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
    }
    std::filesystem::remove(program);
}

} // namespace

} // namespace kalep
