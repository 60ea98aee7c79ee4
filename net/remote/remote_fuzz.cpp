#include "net/remote/connection.h"
#include "net/remote/message_check.h"

#include <cstdlib>

// Checks that messages of a tool are read the same however their bytes are cut, and that each answer is a message that
// IsSafeMessage() accepts.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    constexpr u32 kMaxSize = 0x10000;
    static const bool s_IsReady = (RpcInit(), true);
    const auto read = [&](size_t piece) {
        std::vector<CFastString> texts;
        CRemoteMessageReader reader;
        try {
            for (size_t at = 0; at < size; at += piece)
                for (std::span<const u8> bytes(data + at, std::min(piece, size - at)); !bytes.empty();)
                    if (reader.Read(&bytes, kMaxSize)) texts.push_back(std::move(reader.Text));
        } catch (const CNetSystemError&) {
        }
        return texts;
    };
    std::vector<CFastString> texts = read(size);
    if (!s_IsReady || texts != read(1)) std::abort();

    texts.emplace_back(reinterpret_cast<const char*>(data), size);
    for (const CFastString& text : texts) {
        SRpcUser caller;
        CFastString response;
        RpcProcessRequest(text, &response, caller);
        if (!IsSafeMessage(response)) std::abort();
    }
    return 0;
}
