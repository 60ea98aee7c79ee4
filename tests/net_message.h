#pragma once

#include "net/form/nod.h"
#include "net/form/session_config.h"

// A message of plain bytes that may be split, as the messages of file transfers are. Only one source file of a program
// may include this header, because each one that does makes a class of its own with the same id.
namespace {

class CNetTestMessage : public CNetNod {
    MW_CLASS(CNetTestMessage, CNetNod)

    explicit CNetTestMessage(std::vector<u8> bytes = {}) : Bytes(std::move(bytes)) {}
    void ArchiveFields(SNetFormCursor& fields) override
    {
        if (!fields.IsWriting) Bytes.resize(fields.Archive.Buffer->GetSize() - fields.Archive.Buffer->GetPosition());
        fields.DoFixed(Bytes.data(), u32(Bytes.size()));
    }
    bool IsReliable() const override { return false; }

    std::vector<u8> Bytes;
};

MW_CLASS_TABLE(CNetTestMessage) = {
    .ClassId = 0x12FF1000,
};

SNetSessionConfig TestMessageConfig()
{
    static const std::vector<SNetFormType> s_Types = [] {
        std::vector<SNetFormType> types(kNetBasicFormTypes.begin(), kNetBasicFormTypes.end());
        types.push_back({ &CNetTestMessage::ClassInfo, MwNew<CNetTestMessage>, 4, true, true, true });
        return types;
    }();
    SNetSessionConfig config;
    config.FormTypes = s_Types;
    return config;
}

} // namespace
