/*
 * Moves single fields between a message and an archive, and throws as soon as one does not fit. A
 * reader first checks with Need that enough bytes are left, then takes the value, then checks its
 * range where there is one. Texts and byte arrays are preceded by their length. The range checks
 * also run when writing, so that a sender notices a value that the same call would refuse at the
 * other end.
 */
#include "net/form/cursor.h"

#include "core/known_id.h"

#include <algorithm>

void SNetFormCursor::Refuse(const char* what) const
{
    throw CClassicBufferException{ 0, WidenLatin1(CFastString("Message refused: ") + what) };
}

// Refuses the message if fewer than `size` bytes are left. The archive would find this, too, but it would write to the
// log, which peers must not be able to fill.
void SNetFormCursor::Need(u64 size) const
{
    if (!IsWriting) Check(size <= Archive.Buffer->GetSize() - Archive.Buffer->GetPosition(), "it breaks off");
}

void SNetFormCursor::DoNat8(u8* value, u8 max)
{
    Need(sizeof *value);
    Archive.DoNat8(value);
    Check(*value <= max, "a value out of range");
}

void SNetFormCursor::DoNat16(u16* value)
{
    Need(sizeof *value);
    Archive.DoNat16(value);
}

void SNetFormCursor::DoNat32(u32* value, u32 min, u32 max)
{
    Need(sizeof *value);
    Archive.DoNat32(value);
    Check(min <= *value && *value <= max, "a value out of range");
}

void SNetFormCursor::DoInteger(s32* value)
{
    Need(sizeof *value);
    Archive.DoInteger(value);
}

void SNetFormCursor::DoReal(float* value)
{
    Need(sizeof *value);
    Archive.DoReal(value);
}

void SNetFormCursor::DoBool8(bool* value)
{
    u8 byte = *value;
    // Only 0 and 1 pass here, while DoBool32 takes every number but 0 as true.
    DoNat8(&byte, 1);
    *value = byte != 0;
}

void SNetFormCursor::DoBool32(bool* value)
{
    u32 word = *value;
    DoNat32(&word);
    *value = word != 0;
}

void SNetFormCursor::DoNatSizedByMax(u32* value, u32 min, u32 max)
{
    // Must come before the narrowing below: with a `max` of 255, a length of 300 would turn into
    // 44 and pass the last check.
    Check(!IsWriting || *value <= max, "too long");
    // The width follows from `max`, not from the value, so both ends must pass the same one: 255
    // takes one byte, 65535 two, 65537 four.
    if (max <= 0xFF) {
        u8 narrow = u8(*value);
        DoNat8(&narrow);
        *value = narrow;
    } else if (max <= 0xFFFF) {
        u16 narrow = u16(*value);
        DoNat16(&narrow);
        *value = narrow;
    } else
        DoNat32(value);
    Check(min <= *value && *value <= max, "a length out of range");
}

void SNetFormCursor::DoText(CFastString* text, u32 min, u32 max)
{
    u32 length = u32(std::min<size_t>(text->size(), 0xFFFFFFFF));
    DoNatSizedByMax(&length, min, max);
    DoCharacters(text, length);
}

void SNetFormCursor::DoTextInt(CFastStringInt* text, u32 min, u32 max)
{
    CFastString utf8 = IsWriting ? ToUtf8(*text) : CFastString();
    DoText(&utf8, min, max);
    if (!IsWriting) *text = FromUtf8(utf8);
}

void SNetFormCursor::DoCharacters(CFastString* text, u32 length)
{
    // Comes before resize, so that a peer cannot claim 65537 characters, send ten and still have
    // the memory reserved.
    Need(length);
    text->resize(length);
    Archive.DoData(text->data(), length);
    // The casts matter where char is signed: bytes from 128 up, as in UTF-8 text, would be
    // negative and count as less than 32.
    const auto isControl = [](char c) { return u8(c) == 127 || (u8(c) < 32 && c != '\t' && c != '\n' && c != '\r'); };
    Check(std::ranges::none_of(*text, isControl), "a control character in a text");
}

void SNetFormCursor::DoBytes(std::vector<u8>* bytes, u32 max)
{
    u32 size = u32(std::min<size_t>(bytes->size(), 0xFFFFFFFF));
    DoNatSizedByMax(&size, 0, max);
    Need(size);
    bytes->resize(size);
    Archive.DoData(bytes->data(), size);
}

void SNetFormCursor::DoFixed(void* data, u32 size)
{
    Need(size);
    Archive.DoData(data, size);
}

void SNetFormCursor::DoAddress(SSockAddr* address)
{
    Need(6);
    Archive.DoNat32(&address->Ip);
    Archive.DoNat16(&address->Port);
}

// Returns whether a name that a peer has sent may become a CMwId. Because names are never freed, peers can only add a
// limited amount of new ones. Honest players bring few.
static bool MayTake(const CFastString& name)
{
    constexpr size_t kEach = 100;
    static size_t s_Room = 4 << 20; // how many bytes of new names other computers may still make this program store
    if (FindKnownId(name).IsAssigned()) return true;
    const size_t size = name.size() + kEach;
    if (size > s_Room) return false;
    // Each new name costs its length plus 100, and nothing is given back: after 3731 names of 1024
    // bytes, the next one of that length is refused.
    s_Room -= size;
    return true;
}

void SNetFormCursor::DoMwId(CMwId* id)
{
    constexpr u8 kNone = 0, kName = 1, kUniqueName = 2, kNumber = 3;
    constexpr u32 kMaxName = 1024;
    u8 kind = id->IsNumber() ? kNumber : id->IsAssigned() ? u8(id->Value >> 30) : kNone;
    DoNat8(&kind);
    // Only the low three bits count, so 10 is read as 2. The values 4 to 7 end as an empty id,
    // like 0.
    kind &= 7;
    if (kind == kNumber) {
        u32 number = id->Value;
        DoNat32(&number);
        *id = CMwId::FromNumber(number);
    } else if (kind == kName || kind == kUniqueName) {
        CFastString name = id->GetText();
        u32 length = u32(name.size());
        DoNat32(&length, 0, kMaxName);
        DoCharacters(&name, length);
        // A name that finds no room gives an empty id. Its text has been read by then, so the next
        // field starts at the right byte.
        if (!IsWriting) *id = !MayTake(name) ? CMwId() : kind == kName ? CMwId(name) : CMwId::FromUniqueName(name);
    } else
        *id = {};
}
