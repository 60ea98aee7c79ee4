#include "core/log.h"
#include "game/session/handshake.h"
#include "game/session/messages/playground_sync_form.h"
#include "game/session/messages/types.h"
#include "net/form/codec.h"

#include <cstdlib>

static std::vector<u8> WriteBody(CNetNod& form)
{
    CClassicBufferMemory body;
    CClassicArchive archive(body, CClassicArchive::Writes);
    form.Archive(archive);
    return body.Bytes;
}

static CMwNodRef<CNetNod> ReadBody(const SNetFormType& type, std::vector<u8> bytes)
{
    CMwNodRef<CNetNod> form(static_cast<CNetNod*>(type.Create()));
    CClassicBufferMemory body(std::move(bytes));
    CClassicArchive archive(body, CClassicArchive::Reads);
    try {
        form->Archive(archive);
    } catch (const CClassicBufferException&) {
        return {};
    }
    return form;
}

// The first byte chooses the type of a message. A message that can be read is written and read again, and must keep its
// length. Nothing may be written to the log.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    if (size == 0) return 0;
    InstallGameHandshake();
    CGameNetFormPlaygroundSync::s_RecordSize = 13;
    const std::span<const SNetFormType> types = GetGameFormTypes();
    const SNetFormType& type = types[data[0] % types.size()];
    CLogCapture log;
    const CMwNodRef<CNetNod> form = ReadBody(type, { data + 1, data + size });
    if (form) {
        const std::vector<u8> first = WriteBody(*form);
        const CMwNodRef<CNetNod> again = ReadBody(type, first);
        // Tunnel messages get a new salt each time, so only the lengths are compared.
        if (!again || WriteBody(*again).size() != first.size()) std::abort();
    }
    if (!log.Text.empty()) std::abort();
    return 0;
}
