// Files of the data server, which are streamed through a ring.
#include "cnc/programs/files/data_server_streams.h"
#include "core/link/ring.h"
#include "core/text/text.h"
#include "simulator/controller.h"

namespace kalep::simulator
{

namespace
{

constexpr i16 SERVER_FAILED = 14;
constexpr u16 NO_SUCH_FILE = 5; // its detail
constexpr u32 RING_BYTES = sizeof DataServerRing::data;

std::string path_of(const KernelQueueEntry& entry)
{
    return std::string(Text(reinterpret_cast<const char(&)[256]>(entry.data)));
}

} // namespace

void Controller::furnish_data_server()
{
    const auto open = [this](const KernelQueueEntry& entry, CncAddress state) {
        server_path_ = path_of(entry);
        write<u16>(DATA_SERVER.ring, 0);
        write<u16>(DATA_SERVER.ring + offsetof(DataServerRing, read), 0, 0);
        write<u32>(state, STREAM_RUNS);
        return Answer{};
    };
    on(0x2247, [=, this](const KernelQueueEntry& entry) -> Answer {
        const auto file = server_files.find(path_of(entry));
        if (file == server_files.end()) return refused(SERVER_FAILED, NO_SUCH_FILE);
        server_data_ = file->second;
        return open(entry, DATA_SERVER.read_state);
    });
    on(0x2248, [this](const KernelQueueEntry&) {
        write<u32>(DATA_SERVER.read_state, 0);
        return Answer{};
    });
    on(0x2249, [=, this](const KernelQueueEntry& entry) {
        server_data_.clear();
        return open(entry, DATA_SERVER.write_state);
    });
    on(0x224A, [this](const KernelQueueEntry&) {
        stream_server_file(); // what was written last
        server_files[server_path_] = server_data_;
        write<u32>(DATA_SERVER.write_state, 0);
        return Answer{};
    });
}

void Controller::stream_server_file()
{
    auto& ring = *reinterpret_cast<DataServerRing*>(memory(DATA_SERVER.ring, sizeof(DataServerRing)));
    const u32 from = watched(ring.read), to = watched(ring.write);
    const u32 filled = (to + RING_BYTES - from) % RING_BYTES;
    if (read<u32>(DATA_SERVER.read_state) == STREAM_RUNS) {
        const auto piece = std::as_bytes(std::span(server_data_))
                               .first(std::min<u32>(server_data_.size(), RING_BYTES - 1 - filled));
        publish(ring.write, static_cast<u16>(copy_to_ring(ring.data, to, piece)));
        server_data_.erase(0, piece.size());
        if (server_data_.empty()) publish(ring.state, i16{-1});
    }
    if (read<u32>(DATA_SERVER.write_state) == STREAM_RUNS) {
        std::string piece(filled, '\0');
        const u32 next = copy_from_ring(ring.data, from, std::as_writable_bytes(std::span(piece)));
        publish(ring.read, static_cast<u16>(next));
        server_data_ += piece;
    }
}

} // namespace kalep::simulator
