#pragma once

#include "core/archive.h"
#include "platform/sockets.h"

// The fields of a message, written or read by the same calls. What a peer could not have sent, or would not take,
// throws a CClassicBufferException: no message is ever made of half a packet.
class SNetFormCursor {
public:
    explicit SNetFormCursor(CClassicArchive& archive) : Archive(archive), IsWriting(archive.IsWriting) {}

    void DoNat8(u8* value, u8 max = 0xFF);
    void DoNat16(u16* value);
    void DoNat32(u32* value, u32 min = 0, u32 max = 0xFFFFFFFF);
    void DoInteger(s32* value);
    void DoReal(float* value);
    void DoBool8(bool* value);
    void DoBool32(bool* value);
    void DoRanged(u32* value, u32 min, u32 max);            // in as many bytes as the greatest value needs
    void DoText(CFastString* text, u32 min, u32 max);       // without control characters
    void DoTextInt(CFastStringInt* text, u32 min, u32 max); // as UTF-8, whose bytes count
    void DoBytes(std::vector<u8>* bytes, u32 max);
    void DoFixed(void* data, u32 size);
    void DoAddress(SSockAddr* address);
    void DoMwId(CMwId* id); // by itself: messages share no table of names
    [[noreturn]] void Refuse(const char* what) const;

    CClassicArchive& Archive;
    const bool IsWriting;

private:
    void DoCharacters(CFastString* text, u32 length);
    void Need(u64 size) const;
    void Check(bool holds, const char* what) const
    {
        if (!holds) Refuse(what);
    }
};
