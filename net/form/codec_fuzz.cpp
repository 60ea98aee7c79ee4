#include "core/log.h"
#include "net/form/codec.h"
#include "net/session/frame_reader.h"
#include "tests/net_message.h"

#include <cstdlib>

static std::vector<FNetPacket> Encode(CNetNod& form, const SNetSessionConfig& config)
{
    SNetMessageState numbering(config.SequenceWindow);
    const auto encoded = CNetForm::Encode(form, config);
    if (!encoded) std::abort(); // every message that could be decoded can be sent on
    return CNetForm::BuildPackets(*encoded, &numbering, true);
}

static CMwNodRef<CNetNod> Decode(std::vector<FNetPacket> packets, const SNetSessionConfig& config)
{
    SNetMessageState numbering(config.SequenceWindow);
    CMwNodRef<CNetNod> form;
    for (FNetPacket& packet : packets) form = CNetForm::DecodePacket(packet, config, &numbering, false);
    return form;
}

static void TryPacket(FNetPacket& packet, const SNetSessionConfig& config, SNetMessageState* numbering, bool isFromTcp)
{
    const CMwNodRef<CNetNod> form = CNetForm::DecodePacket(packet, config, numbering, isFromTcp);
    if (!form) return;
    const std::vector<FNetPacket> first = Encode(*form, config);
    const CMwNodRef<CNetNod> again = Decode(first, config);
    if (!again || Encode(*again, config) != first) std::abort();
}

// Reads arbitrary bytes as frames of TCP and as a datagram. The bytes must give either nothing, or a message that is
// still the same after it was sent on. Nothing may be written to the log. Some inputs are read as messages without
// checksums, because arbitrary bytes hardly ever contain the right one.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    static const SNetSessionConfig s_Config = TestMessageConfig();
    static const std::vector<SNetFormType> s_UnsignedTypes = [] {
        std::vector<SNetFormType> types(s_Config.FormTypes.begin(), s_Config.FormTypes.end());
        for (SNetFormType& type : types) type.HasChecksum = false;
        return types;
    }();
    if (size == 0) return 0;
    SNetSessionConfig config = s_Config;
    if (data[0] & 1) config.FormTypes = s_UnsignedTypes;
    if (data[0] & 2) config.Format = 1;
    CLogCapture log;
    SNetMessageState numbering(64);
    CNetFrameReader reader(config.MaxPacketSize);
    const std::span<const u8> input(data + 1, size - 1);
    for (size_t i = 0; i < input.size(); i += 100)
        reader.Add(input.subspan(i, std::min<size_t>(100, input.size() - i)));
    for (FNetPacket frame; reader.Next(&frame) == CNetFrameReader::Complete;)
        TryPacket(frame, config, &numbering, !(data[0] & 4));
    FNetPacket datagram(input.begin(), input.end());
    TryPacket(datagram, config, data[0] & 8 ? nullptr : &numbering, false);
    if (!log.Text.empty()) std::abort();
    return 0;
}
