/*
 * Registers one method that returns five strings, then times the same batch of calls twice per
 * iteration: directly through RpcProcessRequest(), and over a loopback socket, while frames of the
 * core drive CNetIPC. The reported ratio is the median remote time divided by the median direct
 * time.
 */
#include "core/commands/cmd_buffer_core.h"
#include "net/remote/ipc.h"
#include "net/socket/address.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>

// Compares the time that calls of a tool and their answers take by TCP with that of the same calls in memory. The tool
// does not wait for an answer before it sends the next call.
static void RemoteCallsAgainstLibrary(benchmark::State& state)
{
    constexpr int kCalls = 20000;
    const auto seconds = [](auto work) {
        const auto start = std::chrono::steady_clock::now();
        work();
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    };
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    RpcInit();
    const auto answer = [](xmlrpc_env* fault, xmlrpc_value*, SRpcUser&) {
        return xmlrpc_build_value(fault, "(sssss)", "one", "two", "three", "four", "five");
    };
    RpcRegisterMethod("Five", answer, 1, "A:", "");
    CNetIPC ipc;
    ipc.Listen({}, 0, { kLoopbackAddress });
    const CFastString call = "<methodCall><methodName>Five</methodName><params></params></methodCall>";

    CFastString response;
    SRpcUser caller;
    std::vector<double> library, remote;
    for (auto _ : state) {
        library.push_back(seconds([&] {
            for (int i = 0; i < kCalls; ++i) RpcProcessRequest(call, &response, caller);
        }));

        // The top bit of the handle marks a call of a tool. Without it CNetIPC would take the
        // message for an answer and send nothing back.
        const u32 header[] = { u32(call.size()), 0x80000001 };
        CFastString calls;
        for (int i = 0; i < kCalls; ++i)
            calls.append(reinterpret_cast<const char*>(header), sizeof header).append(call);
        u16 port = 0;
        CNetTcpUnconnectedClientSocket socket;
        socket.Open(true, &port, { kLoopbackAddress });
        CNetTcpConnectedSocket tool = socket.Connect({ kLoopbackAddress, u16(ipc.Port) });
        remote.push_back(seconds([&] {
            // The greeting has 15 bytes: 4 for its size and 11 for "KVZRemote 2". `response` still
            // holds the answer from the direct calls, so these must run first.
            size_t sent = 0, missing = 15 + kCalls * (sizeof header + response.size());
            std::vector<u8> room(1 << 20);
            while (missing != 0) {
                if (sent < calls.size())
                    sent += tool.Send({ reinterpret_cast<const u8*>(calls.data()) + sent, calls.size() - sent });
                // Both ends share this thread, so each round sends a part, lets CNetIPC work for
                // one frame and reads until nothing is left.
                core->Frame();
                for (size_t size = 1; size != 0; missing -= size) size = tool.Receive(room).size();
            }
        }));
    }
    // After sorting, index 4 of the 9 times is the median.
    for (auto* times : { &library, &remote }) std::ranges::sort(*times);
    state.counters["ratio"] = remote[remote.size() / 2] / library[library.size() / 2];
    RpcShutdown();
}
BENCHMARK(RemoteCallsAgainstLibrary)->Iterations(9)->Unit(benchmark::kMillisecond);
