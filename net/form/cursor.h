#pragma once

#include "core/archive.h"
#include "platform/sockets.h"

// Writes or reads the fields of a message by the same calls. Throws a CClassicBufferException for a value that the peer
// could not have sent or would not accept, so that no message is ever made of half a packet.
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
    void DoNatSizedByMax(u32* value, u32 min, u32 max);     // takes 1, 2 or 4 bytes, as `max` needs
    void DoText(CFastString* text, u32 min, u32 max);       // refuses control characters other than tab and line ends
    void DoTextInt(CFastStringInt* text, u32 min, u32 max); // as UTF-8; `min` and `max` count its bytes
    void DoBytes(std::vector<u8>* bytes, u32 max);
    void DoFixed(void* data, u32 size);
    void DoAddress(SSockAddr* address);
    void DoMwId(CMwId* id); // a name is sent as text, because its value differs from machine to machine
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
