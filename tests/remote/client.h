// A remote client, with a session on the node of a Machine.
//
//     Client client;
//     client.open();
//     EXPECT_EQ(client.ask({.command = 152}).data, (Bytes{0, 1}));
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <string_view>
#include <vector>

#include <kalep/eth.h>

#include "core/types.h"

namespace kalep::test
{

using Bytes = std::vector<u8>;

struct Request {
    u16 command;
    u32 a1 = 0, a2 = 0, a3 = 0, a4 = 0;
    Bytes data = {};
    u16 path = 1;
    u16 request_class = 1;
    u16 flags = 0;
};

struct Response {
    u16 command;
    i16 result;
    Bytes data;
    bool operator==(const Response&) const = default;
    friend void PrintTo(const Response& response, std::ostream* out)
    {
        *out << "command " << response.command << ", result " << response.result << ", data "
             << testing::PrintToString(response.data);
    }
};

inline void append(Bytes& bytes, u32 value, int size) // big-endian
{
    for (int shift = 8 * (size - 1); shift >= 0; shift -= 8) bytes.push_back(static_cast<u8>(value >> shift));
}

// Bytes as a client sees them: numbers of a size, or texts.
inline Bytes words(std::initializer_list<u32> values)
{
    Bytes bytes;
    for (u32 value : values) append(bytes, value, 2);
    return bytes;
}
inline Bytes dwords(std::initializer_list<u32> values)
{
    Bytes bytes;
    for (u32 value : values) append(bytes, value, 4);
    return bytes;
}
inline Bytes text(std::string_view characters, u32 field = 0) // filled with zeros
{
    Bytes bytes(std::max<std::size_t>(field, characters.size()));
    std::ranges::copy(characters, bytes.begin());
    return bytes;
}
inline Bytes operator+(Bytes first, const Bytes& second)
{
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

inline u16 word_at(const Bytes& bytes, std::size_t offset)
{
    return static_cast<u16>(bytes.at(offset) << 8 | bytes.at(offset + 1));
}

inline Bytes packet_of(const std::vector<Request>& requests)
{
    Bytes packet;
    append(packet, requests.size(), 2);
    for (const Request& request : requests) {
        append(packet, 28 + request.data.size(), 2);
        for (u16 word : {request.request_class, request.path, request.command}) append(packet, word, 2);
        for (u32 argument : {request.a1, request.a2, request.a3, request.a4}) append(packet, argument, 4);
        append(packet, request.flags, 2);
        append(packet, request.data.size(), 2);
        packet.insert(packet.end(), request.data.begin(), request.data.end());
    }
    return packet;
}

class Client
{
public:
    // Without a session yet.
    Client() : area_(eth_workinit(nullptr, 0, 0, &error, &detail, &detail2), 0xA5) { prepare(); }
    ~Client() { eth_exit(area(), 0, &error, &detail, &detail2); }
    Client(const Client&) = delete;

    i16 error;
    u16 detail, detail2;
    u16 summary[260];

    void* area() { return area_.data(); }
    void prepare(u16 node = 0) { eth_workinit(area(), node, 0, &error, &detail, &detail2); }
    i32 open() { return eth_init(area(), summary, 0, &error, &detail, &detail2); }
    i32 close() { return eth_exit(area(), 0, &error, &detail, &detail2); }

    // The whole answer; nothing when the packet fails.
    Bytes send(const Bytes& packet)
    {
        Bytes answer(4950, 0xA5);
        const i32 size =
            eth_remotecontrol(area(), packet.data(), answer.data(), 0, &error, &detail, &detail2);
        EXPECT_GE(size, -1);
        answer.resize(std::max(size, 0));
        return answer;
    }

    std::vector<Response> ask_all(const std::vector<Request>& requests)
    {
        const Bytes answer = send(packet_of(requests));
        std::vector<Response> responses;
        for (std::size_t at = 2; at < answer.size(); at += word_at(answer, at)) {
            const auto data = answer.begin() + at + 16;
            responses.push_back({word_at(answer, at + 6), static_cast<i16>(word_at(answer, at + 8)),
                                 Bytes(data, data + word_at(answer, at + 14))});
        }
        return responses;
    }
    Response ask(const Request& request) // empty when the packet fails
    {
        const std::vector<Response> responses = ask_all({request});
        return responses.empty() ? Response{} : responses.front();
    }

    // For tables of tests.
    struct Exchange {
        Request request;
        i16 result;
        Bytes data; // of the answer
    };
    void expect(const std::vector<Exchange>& exchanges)
    {
        for (const auto& [request, result, data] : exchanges)
            EXPECT_EQ(ask(request), (Response{request.command, result, data}))
                << "arguments " << request.a1 << ", " << request.a2 << ", " << request.a3 << ", "
                << request.a4;
    }

private:
    Bytes area_; // of exactly its size: the sanitizer sees every byte beside it
};

} // namespace kalep::test
