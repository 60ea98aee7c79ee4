/*
 * Builds and destroys the payloads of script values (texts, member paths and arrays) and counts
 * their memory. A payload takes its bytes from SScriptMemoryCounter when it is built or grows, and
 * gives back the same number when the last Release leads to DestroyScriptPayload. A refused
 * request throws an SScriptFailure and adds nothing to the counter. Arrays hold a reference to the
 * payload of each value and key. Their key search scans short arrays and keeps a hash table of key
 * indices for longer ones, so a method that moves keys to other places must drop that table.
 */
#include "script/machine/value.h"

#include "core/gm/gm_real.h"

#include <algorithm>
#include <numeric>

void FailScript(CFastString text) { throw SScriptFailure{ std::move(text) }; }

void FailForResources(u32 place)
{
    throw SScriptFailure{
        "This script is consumming too many ressources. It has been stopped to prevent performance issues.", place
    };
}

SScriptSlot DefaultScriptValue(const SScriptType& type)
{
    SScriptSlot value{ .Integers = {} };
    if (type.Kind == EScriptType::Ident) value.Word = CMwId::kUnassigned;
    // SetPayload brings the new array's reference count to 1, so one Release by the caller
    // destroys it. The array keeps a reference to `type`, which must outlive it.
    if (type.Kind == EScriptType::Array) SetPayload(value, new SScriptArray(type));
    return value;
}

void CheckScriptReals(const SScriptSlot& slot, u32 count)
{
    // The number of components is also the index of the type's name: 2 gives "Vec2". With 0
    // components all_of is true for the empty range, so the empty name never reaches a message.
    constexpr const char* kTypes[] = { "", "Real", "Vec2", "Vec3" };
    if (!std::all_of(slot.Reals, slot.Reals + count, IsRealValid))
        FailScript(CFastString("Operation returned an invalid ") + kTypes[count] + " value.");
}

// SScriptPayload has no virtual destructor, so Kind must choose the class to delete. A new kind
// needs its own case here.
void DestroyScriptPayload(SScriptPayload* payload)
{
    switch (payload->Kind) {
    case SScriptPayload::Text:
        delete static_cast<SScriptText*>(payload);
        break;
    case SScriptPayload::Array:
        delete static_cast<SScriptArray*>(payload);
        break;
    case SScriptPayload::Path:
        delete static_cast<SScriptPath*>(payload);
        break;
    }
}

SScriptText::SScriptText(CFastStringInt text) : SScriptPayload(Text)
{
    // Counts two bytes for each unit of the capacity, not of the size, because Append takes more
    // only when the capacity grows. If Take throws, the destructor of the unfinished object does
    // not run, so nothing is given back that was not taken.
    const u64 bytes = sizeof *this + 2 * text.capacity();
    SScriptMemoryCounter::Take(bytes);
    m_CountedBytes = bytes;
    m_Text = std::move(text);
}

void SScriptText::Append(std::u16string_view more)
{
    const size_t size = m_Text.size() + more.size();
    if (size > m_Text.capacity()) {
        // Doubling keeps many small additions cheap: a capacity of 100 that needs 101 grows to 200
        // and takes 2 * 100 = 200 more bytes. Take comes before the growth, so a refusal leaves
        // the text as it was.
        const size_t capacity = std::max(size, 2 * m_Text.capacity());
        const u64 bytes = 2 * (capacity - m_Text.capacity());
        SScriptMemoryCounter::Take(bytes);
        m_CountedBytes += bytes;
        m_Text.reserve(capacity);
    }
    m_Text += more;
    // The stored hash belongs to the old text, so the next call of Hash() must compute it again.
    m_Hash = 0;
}

u32 SScriptText::Hash() const
{
    // Setting bit 0 keeps a computed hash from being 0, which means "not computed".
    if (m_Hash == 0) m_Hash = u32(std::hash<CFastStringInt>()(m_Text)) | 1;
    return m_Hash;
}

SScriptPath::SScriptPath(SMwMemberPath path) : SScriptPayload(SScriptPayload::Path), Path(std::move(path))
{
    // Reads the member, because the parameter has been moved from. Path is const, so the
    // destructor arrives at the same number of bytes.
    SScriptMemoryCounter::Take(sizeof *this + Path.Entries.size() * sizeof(SMwMemberPath::SEntry));
}

SScriptPath::~SScriptPath()
{
    SScriptMemoryCounter::Free(sizeof *this + Path.Entries.size() * sizeof(SMwMemberPath::SEntry));
}

// The delegated constructor completes the object first, so if Reserve throws, the destructor runs
// and gives back what was taken. Slots are copied as they are, and each payload then gets a
// reference for this array. The hash table is not copied; FindKey builds a new one when it needs
// it.
SScriptArray::SScriptArray(const SScriptArray& other) : SScriptArray(other.Type)
{
    Reserve(other.Values.size());
    Values = other.Values;
    Keys = other.Keys;
    if (Type.Value->HasPayload())
        for (const SScriptSlot& value : Values) Retain(value.Payload);
    if (Type.Key->HasPayload())
        for (const SScriptSlot& key : Keys) Retain(key.Payload);
}

SScriptArray::~SScriptArray()
{
    if (Type.Value->HasPayload())
        for (const SScriptSlot& value : Values) Release(value.Payload);
    if (Type.Key->HasPayload())
        for (const SScriptSlot& key : Keys) Release(key.Payload);
    SScriptMemoryCounter::Free(sizeof *this + m_CountedBytes);
}

void SScriptArray::Reserve(size_t count)
{
    // `count` must not be below the capacity, or the unsigned difference would wrap. Keys double
    // the cost: growing from 4 to 8 elements with keys takes 4 * 16 * 2 = 128 bytes.
    const u64 bytes = (count - Values.capacity()) * sizeof(SScriptSlot) * (Type.IsList() ? 1 : 2);
    SScriptMemoryCounter::Take(bytes);
    m_CountedBytes += bytes;
    Values.reserve(count);
    if (!Type.IsList()) Keys.reserve(count);
}

void SScriptArray::Add(const SScriptSlot& value, const SScriptSlot& key)
{
    if (Values.size() == Values.capacity()) Reserve(std::max<size_t>(4, 2 * Values.size()));
    Values.push_back(value);
    if (Type.Value->HasPayload()) Retain(value.Payload);
    if (Type.IsList()) return;
    // The hash table is not updated here. FindKey later adds the keys from m_IndexedKeyCount on.
    Keys.push_back(key);
    if (Type.Key->HasPayload()) Retain(key.Payload);
}

void SScriptArray::RemoveAt(u32 index)
{
    if (Type.Value->HasPayload()) Release(Values[index].Payload);
    Values.erase(Values.begin() + index);
    if (Type.IsList()) return;
    if (Type.Key->HasPayload()) Release(Keys[index].Payload);
    Keys.erase(Keys.begin() + index);
    // The keys behind the removed one have moved down by one, so the indices in the table are
    // wrong. An empty table makes FindKey build it again.
    m_Buckets.clear();
}

void SScriptArray::Reverse()
{
    std::ranges::reverse(Values);
    std::ranges::reverse(Keys);
    m_Buckets.clear();
}

namespace {

// Reals that are not a number come last.
bool IsLess(EScriptType kind, const SScriptSlot& a, const SScriptSlot& b)
{
    switch (kind) {
    case EScriptType::Text:
        return TextOf(a) < TextOf(b);
    case EScriptType::Real:
        // Only NaN differs from itself, so the second part puts numbers before NaN. Two NaNs count
        // as equivalent, which keeps the strict weak order that stable_sort needs.
        return a.Real < b.Real || (b.Real != b.Real && a.Real == a.Real);
    default:
        return a.Integer < b.Integer;
    }
}

// Lets every bit of the value change the low ones, which choose the bucket, because round numbers have zeros there.
u32 Mixed(u32 value)
{
    value = (value ^ value >> 16) * 0x85EBCA6B;
    value = (value ^ value >> 13) * 0xC2B2AE35;
    return value ^ value >> 16;
}

u32 HashOf(const SScriptType& type, const SScriptSlot& key)
{
    if (type.Kind == EScriptType::Text) return key.Payload ? static_cast<SScriptText*>(key.Payload)->Hash() : 1;
    if (type.Kind == EScriptType::Real) return key.Real == 0 ? 0 : Mixed(key.Word); // 0 and -0 are equal
    if (type.Kind == EScriptType::Int3)
        return Mixed(Mixed(Mixed(u32(key.Integers[0])) + u32(key.Integers[1])) + u32(key.Integers[2]));
    return Mixed(key.Word);
}

// Vec2 and Vec3 are left out because their equality is approximate: two keys that count as equal
// could have different hashes.
bool CanHash(EScriptType kind)
{
    return kind == EScriptType::Integer || kind == EScriptType::Real || kind == EScriptType::Text ||
           kind == EScriptType::Ident || kind == EScriptType::Enum || kind == EScriptType::Boolean ||
           kind == EScriptType::Int3;
}

} // namespace

void SScriptArray::Sort(bool byKey)
{
    std::vector<SScriptSlot>& sorted = byKey ? Keys : Values;
    const EScriptType kind = (byKey ? Type.Key : Type.Value)->Kind;
    const auto isLess = [&](const SScriptSlot& a, const SScriptSlot& b) { return IsLess(kind, a, b); };
    if (Type.IsList()) {
        std::ranges::stable_sort(sorted, isLess);
        return;
    }
    // Sorts indices, so that values and keys can then move together. Keys 30, 10, 20 give the
    // order 1, 2, 0, so element 0 takes the old element 1. Slots only change places, so the
    // reference counts stay right.
    std::vector<u32> order(Values.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, isLess, [&](u32 index) -> const SScriptSlot& { return sorted[index]; });
    const std::vector<SScriptSlot> values = Values, keys = Keys;
    for (size_t i = 0; i < order.size(); ++i) {
        Values[i] = values[order[i]];
        Keys[i] = keys[order[i]];
    }
    m_Buckets.clear();
}

// Returns the bucket of `key`, or the free bucket where it belongs (open addressing).
u32& SScriptArray::BucketOf(const SScriptSlot& key, u64* work) const
{
    const u32 mask = u32(m_Buckets.size() - 1);
    // The shift drops bit 0, which is 1 in every computed text hash and would make those keys
    // start at odd buckets only. The mask works because the size of the table is a power of two.
    u32 at = HashOf(*Type.Key, key) >> 1 & mask;
    // This loop ends because FindKey keeps at least twice as many buckets as keys, so it meets a
    // free one.
    for (; m_Buckets[at] != kNotFound && !AreSimpleScriptValuesEqual(*Type.Key, Keys[m_Buckets[at]], key); ++*work)
        at = (at + 1) & mask;
    return m_Buckets[at];
}

void SScriptArray::IndexKeysFrom(u32 first, u64* work) const
{
    for (u32 i = first; i < Count(); ++i)
        // If keys are equal, the bucket keeps the first one.
        if (u32& bucket = BucketOf(Keys[i], work); bucket == kNotFound) bucket = i;
    *work += Count() - first;
    m_IndexedKeyCount = Count();
}

u32 SScriptArray::FindKey(const SScriptSlot& key, u64* work) const
{
    constexpr u32 kFewKeys = 16;
    if (Count() <= kFewKeys || !CanHash(Type.Key->Kind)) {
        for (u32 i = 0; i < Count(); ++i, ++*work)
            if (AreSimpleScriptValuesEqual(*Type.Key, Keys[i], key)) return i;
        return kNotFound;
    }
    // 17 keys get bit_ceil(68) = 128 buckets, which last up to 64 keys; with 65, 128 is below 130
    // and the table grows to bit_ceil(260) = 512. A cleared table keeps its capacity, so building
    // it again at the same size takes no more memory.
    if (m_Buckets.size() < 2 * size_t(Count())) {
        const size_t size = std::bit_ceil(4 * size_t(Count()));
        if (size > m_Buckets.capacity()) {
            const u64 bytes = (size - m_Buckets.capacity()) * sizeof m_Buckets[0];
            SScriptMemoryCounter::Take(bytes);
            m_CountedBytes += bytes;
        }
        m_Buckets.assign(size, kNotFound);
        IndexKeysFrom(0, work);
    } else if (m_IndexedKeyCount < Count())
        IndexKeysFrom(m_IndexedKeyCount, work);
    return BucketOf(key, work);
}

bool AreScriptRealsNear(const float* a, const float* b, u32 count)
{
    return std::equal(a, a + count, b, [](float x, float y) { return RealsAreNearlyEqual(x, y); });
}

bool AreSimpleScriptValuesEqual(const SScriptType& type, const SScriptSlot& a, const SScriptSlot& b)
{
    switch (type.Kind) {
    case EScriptType::Void:
        return true;
    case EScriptType::Real:
        return a.Real == b.Real;
    case EScriptType::Text:
        return a.Payload == b.Payload || TextOf(a) == TextOf(b);
    case EScriptType::Vec2:
        return AreScriptRealsNear(a.Reals, b.Reals, 2);
    case EScriptType::Vec3:
        return AreScriptRealsNear(a.Reals, b.Reals, 3);
    case EScriptType::Int3:
        return std::ranges::equal(a.Integers, b.Integers);
    case EScriptType::Class:
    case EScriptType::Array:
    case EScriptType::ParamArray:
    case EScriptType::Iso4:
        return false;
    default:
        return a.Word == b.Word;
    }
}
