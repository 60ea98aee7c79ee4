#pragma once

#include "core/members/member_path.h"
#include "script/type.h"

// An error that stops a script. If it does not name a place in the script, the context adds the present one.
struct SScriptFailure {
    CFastString Text; // UTF-8
    u32 Place = 0;
};
[[noreturn]] void FailScript(CFastString text);
[[noreturn]] void FailForResources(u32 place = 0);

// Counts the memory for the values of all scripts, which share one limit. A script that asks for more is stopped.
struct SScriptMemoryCounter {
    static inline u64 s_Limit = 512u << 20;
    static inline u64 s_Used = 0;
    static inline u64 s_Reserved = 0; // what the running script must leave to the scripts of game modes

    static bool HasRoomFor(u64 bytes) { return s_Used + bytes + s_Reserved <= s_Limit; }
    static void Take(u64 bytes)
    {
        if (!HasRoomFor(bytes)) FailForResources();
        s_Used += bytes;
    }
    static void Free(u64 bytes) { s_Used -= bytes; }
};

// Counts the memory that an object uses for scripts, beside the scripts' own values, such as the memory of an XML
// document or a web answer. This memory is part of the limit for all scripts.
class CScriptMemoryUse {
public:
    CScriptMemoryUse() = default;
    CScriptMemoryUse(const CScriptMemoryUse&) = delete;
    ~CScriptMemoryUse() { SScriptMemoryCounter::Free(m_Bytes); }
    void Take(u64 bytes)
    {
        SScriptMemoryCounter::Take(bytes);
        m_Bytes += bytes;
    }

private:
    u64 m_Bytes = 0;
};

// The part of a value that does not fit into its slot. Slots share it until one of them changes it.
struct SScriptPayload {
    enum EKind : u8 { Text, Array, Path };

    explicit SScriptPayload(EKind kind) : Kind(kind) {}
    u32 RefCount = 0;
    const EKind Kind;
};
void DestroyScriptPayload(SScriptPayload* payload);

// One value, whose type the reader must know. All zeros are the default of every type but Ident and arrays.
union SScriptSlot {
    u32 Word;
    s32 Integer;
    float Real;
    float Reals[3];
    s32 Integers[3];
    SScriptPayload* Payload;
};
static_assert(sizeof(SScriptSlot) == 16);

SScriptSlot DefaultScriptValue(const SScriptType& type); // the caller must release it
// CheckScriptReals and CheckScriptValue let the script fail if a real is infinite or not a number.
void CheckScriptReals(const SScriptSlot& slot, u32 count);
inline void CheckScriptValue(EScriptType type, const SScriptSlot& slot)
{
    CheckScriptReals(slot, type == EScriptType::Real   ? 1
                           : type == EScriptType::Vec2 ? 2
                           : type == EScriptType::Vec3 ? 3
                                                       : 0);
}

inline void Retain(SScriptPayload* payload)
{
    if (payload) ++payload->RefCount;
}
inline void Release(SScriptPayload* payload)
{
    if (payload && --payload->RefCount == 0) DestroyScriptPayload(payload);
}
inline void SetPayload(SScriptSlot& slot, SScriptPayload* payload)
{
    Retain(payload);
    Release(std::exchange(slot.Payload, payload));
}

inline void SetScriptValue(SScriptSlot& slot, const SScriptType& type, const SScriptSlot& value)
{
    if (type.HasPayload())
        SetPayload(slot, value.Payload);
    else
        slot = value;
}

class CScriptSlotGuard {
public:
    CScriptSlotGuard(SScriptSlot& slot, const SScriptType& type) : m_Slot(type.HasPayload() ? &slot : nullptr) {}
    CScriptSlotGuard(const CScriptSlotGuard&) = delete;
    ~CScriptSlotGuard()
    {
        if (m_Slot) Release(m_Slot->Payload);
    }

private:
    SScriptSlot* const m_Slot;
};

struct SScriptText : SScriptPayload {
    explicit SScriptText(CFastStringInt text);
    ~SScriptText() { SScriptMemoryCounter::Free(m_CountedBytes); }

    void Append(std::u16string_view more);
    u32 Hash() const;
    const CFastStringInt& Get() const { return m_Text; }

private:
    CFastStringInt m_Text;
    u64 m_CountedBytes = 0;
    mutable u32 m_Hash = 0; // 0: not computed
};
inline const CFastStringInt& TextOf(const SScriptSlot& slot)
{
    static const CFastStringInt s_Empty;
    return slot.Payload ? static_cast<const SScriptText*>(slot.Payload)->Get() : s_Empty;
}

// The path to an object, or to a list that an object holds, from the object that the script runs for. Null has no path.
struct SScriptPath : SScriptPayload {
    explicit SScriptPath(SMwMemberPath path);
    ~SScriptPath();

    const SMwMemberPath Path;
};

// The elements of an array in their order, and beside them their keys, unless it is a list.
struct SScriptArray : SScriptPayload {
    explicit SScriptArray(const SScriptType& type) : SScriptPayload(Array), Type(type)
    {
        SScriptMemoryCounter::Take(sizeof *this);
    }
    SScriptArray(const SScriptArray& other);
    ~SScriptArray();

    static constexpr u32 kNotFound = 0xFFFFFFFF;

    u32 Count() const { return u32(Values.size()); }
    void Add(const SScriptSlot& value, const SScriptSlot& key = {});
    void RemoveAt(u32 index);
    void Reverse();
    void Sort(bool byKey);
    // Adds the steps of the search to `work`. The key must not be an object.
    u32 FindKey(const SScriptSlot& key, u64* work) const;

    const SScriptType& Type;
    std::vector<SScriptSlot> Values, Keys;

private:
    void Reserve(size_t count);
    // Returns the bucket of `key`. It holds the index of the key in `Keys`, or kNotFound if m_Buckets lacks the key.
    u32& BucketOf(const SScriptSlot& key, u64* work) const;
    void IndexKeysFrom(u32 first, u64* work) const;

    mutable u64 m_CountedBytes = 0;
    mutable std::vector<u32> m_Buckets; // a hash table with the indices of the keys; empty until it is needed
    mutable u32 m_IndexedKeyCount = 0;
};

// Visits the value, then all that it holds: the elements of arrays with their keys, also those of inner arrays.
template <class Visit> void ForEachScriptValue(const SScriptType& type, const SScriptSlot& value, const Visit& visit)
{
    visit(type, value);
    if (type.Kind != EScriptType::Array) return;
    const auto& array = static_cast<const SScriptArray&>(*value.Payload);
    for (const SScriptSlot& item : array.Values) ForEachScriptValue(*type.Value, item, visit);
    for (const SScriptSlot& key : array.Keys) ForEachScriptValue(*type.Key, key, visit);
}

CFastString ScriptRealText(float real);

bool AreScriptRealsNear(const float* a, const float* b, u32 count);
// Returns false for arrays and Iso4, and for objects, which only the context can compare.
bool AreSimpleScriptValuesEqual(const SScriptType& type, const SScriptSlot& a, const SScriptSlot& b);
