/*
 * Stores input events twice: in one queue for all inputs, which iterators walk, and in a queue for
 * each slot, which makes the state of one input quick to find. An entry packs the slot's index
 * above 24 bits of value, so both queues hold the same small record. Insert and DropOldest must
 * change both queues together. Positions are counted from the first event ever stored, so dropping
 * events does not shift an iterator, while a new generation number ends it.
 */
#include "input/event_store.h"

#include "core/archive_fields.h"

#include <algorithm>

bool SInputEventIterator::Next(SInputEvent* event)
{
    if (!m_Store || m_Generation != m_Store->m_Generation) return false;
    m_Store->m_EventNumberBeingHandled = 0;
    // Events that were dropped before the iterator reached them are skipped: with m_Next at 1 and
    // 3 events dropped, it goes on at 3.
    for (m_Next = std::max(m_Next, m_Store->m_DroppedCount);; ++m_Next) {
        const u64 index = m_Next - m_Store->m_DroppedCount;
        // Leaves m_Next where it is, so that a later call can still return an event that has
        // arrived since.
        if (index >= m_Store->m_Entries.size() || m_Store->m_Entries[index].Time > m_To) return false;
        *event = m_Store->Unpack(m_Store->m_Entries[index]);
        if (!event->Input) continue; // skips events of a slot that has a name, but to which no input is bound
        m_Store->m_EventNumberBeingHandled = ++m_Next;
        return true;
    }
}

// Takes an event that is older than all those in a full store. It can only matter as the state
// before the slot's other events, so it replaces the remembered one unless that is later.
void SInputEventStore::SSlot::RememberDroppedEntry(SEntry entry)
{
    if (!KeepsDroppedEntry)
        Entries.push_front(entry);
    else if (entry.Time >= Entries.front().Time)
        Entries.front() = entry;
    KeepsDroppedEntry = true;
}

const SInputEventStore::SEntry* SInputEventStore::SSlot::Find(u32 time) const
{
    const auto later = std::ranges::upper_bound(Entries, time, {}, &SEntry::Time);
    if (later != Entries.begin()) return &*std::prev(later);
    // Before the first entry, the dropped event is the nearest state that is still known.
    return KeepsDroppedEntry ? &Entries.front() : nullptr;
}

void SInputEventStore::Clear()
{
    // Cleared events count as dropped, so the total goes on growing and no position is used twice.
    m_DroppedCount += m_Entries.size();
    m_EventNumberBeingHandled = 0;
    m_Entries.clear();
    for (SSlot& slot : m_Slots) {
        slot.Entries.clear();
        slot.KeepsDroppedEntry = false;
    }
    m_MinNewEventTime = 0;
    ++m_Generation;
}

void SInputEventStore::ResetSlots()
{
    Clear();
    m_Slots.clear();
}

u32 SInputEventStore::AddSlot(const SInputDesc* input, CMwId name)
{
    // The index of a slot has 8 bits in an entry, so a slot number 256 would spill out of it.
    if (m_Slots.size() == kMaxSlots) return kNone;
    m_Slots.push_back({ input, name });
    return u32(m_Slots.size()) - 1;
}

bool SInputEventStore::RegisterInput(const SInputDesc* input, CMwId name)
{
    const auto known = std::ranges::find(m_Slots, name, &SSlot::Name);
    if (known == m_Slots.end()) return AddSlot(input, name) != kNone;
    // A null input, as Archive passes, keeps the input that the slot already has.
    if (input) known->Input = input;
    return true;
}

void SInputEventStore::UnbindInputs()
{
    for (SSlot& slot : m_Slots) slot.Input = nullptr;
}

u32 SInputEventStore::FindOrAddSlot(const SInputDesc* input)
{
    if (!input) return kNone;
    // all inputs of the kind Internal share one slot, whatever device they belong to
    if (input->Kind == EInputValueKind::Internal) input = Input("Internal");
    // Inputs are compared by address: two descriptions with equal contents get two slots.
    const auto known = std::ranges::find(m_Slots, input, &SSlot::Input);
    if (known != m_Slots.end()) return u32(known - m_Slots.begin());
    return m_HasFixedSlots ? kNone : AddSlot(input, CMwId::FromNumber(u32(m_Slots.size())));
}

void SInputEventStore::DropOldest()
{
    const SEntry oldest = m_Entries.front();
    SSlot& slot = m_Slots[oldest.Packed >> 24];
    // The slot's first entry is the one it remembered earlier. Without it, the first is the event
    // that leaves m_Entries now, and this becomes the remembered one.
    if (slot.KeepsDroppedEntry) slot.Entries.pop_front();
    slot.KeepsDroppedEntry = true;
    m_Entries.pop_front();
    ++m_DroppedCount;
}

void SInputEventStore::Insert(SEntry entry)
{
    SSlot& slot = m_Slots[entry.Packed >> 24];
    const bool isFull = m_Limit != 0 && m_Entries.size() >= m_Limit;
    if (isFull && entry.Time < m_Entries.front().Time) return slot.RememberDroppedEntry(entry);
    if (isFull) DropOldest();
    // Searching for the upper bound puts an event behind those of the same time, so equal times
    // keep the order of arrival in both queues.
    for (std::deque<SEntry>* entries : { &m_Entries, &slot.Entries })
        entries->insert(std::ranges::upper_bound(*entries, entry.Time, {}, &SEntry::Time), entry);
}

bool SInputEventStore::AddEvent(const SInputValue& value, u32 time)
{
    const u32 slot = FindOrAddSlot(value.Input);
    if (slot == kNone) return false;
    u32 bits = PackInputValue(value.Input->Kind, value.Value);
    if (value.Input->Kind == EInputValueKind::Internal) {
        // The entry holds a place in the ring instead of the value. The 257th value goes to place
        // 256 % 256 = 0 and overwrites the first.
        bits = m_InternalEventCount++ % m_RecentInternalEvents.size();
        m_RecentInternalEvents[bits] = value;
    }
    // A late event is moved up to the current minimum, because the frames before it have been
    // read: with a minimum of 8, time 6 becomes 8.
    Insert({ std::max(time, m_MinNewEventTime), slot << 24 | bits });
    return true;
}

bool SInputEventStore::AddEventIfChanged(const SInputValue& value, u32 time)
{
    const u32 slot = FindOrAddSlot(value.Input);
    if (slot == kNone) return false;
    const SEntry* const entry = m_Slots[slot].Find(time);
    const u32 packed = slot << 24 | PackInputValue(value.Input->Kind, value.Value);
    // Compares packed values, so a change that packing loses adds no event. An input without
    // events counts as packed 0. The result is also true if nothing had to be added.
    return (entry ? entry->Packed : slot << 24) == packed || AddEvent(value, time);
}

SInputEvent SInputEventStore::Unpack(const SEntry& entry) const
{
    const SInputDesc* const input = m_Slots[entry.Packed >> 24].Input;
    if (!input) return { {}, entry.Time };
    if (input->Kind == EInputValueKind::Internal)
        return { m_RecentInternalEvents[(entry.Packed & 0xFFFFFF) % m_RecentInternalEvents.size()], entry.Time };
    return { { input, UnpackInputValue(input->Kind, entry.Packed) }, entry.Time };
}

SInputEvent SInputEventStore::GetState(const SInputDesc* input, u32 time) const
{
    const auto slot = std::ranges::find(m_Slots, input, &SSlot::Input);
    if (slot == m_Slots.end()) return { { input, 0 }, 0 };
    const SEntry* const entry = slot->Find(time);
    // Unpacking 0 gives the kind's state of rest, which for a hat is -1, centred, and not the
    // angle 0.
    return entry ? Unpack(*entry) : SInputEvent{ { input, UnpackInputValue(input->Kind, 0) }, 0 };
}

SInputEventIterator SInputEventStore::Iterate(u32 after, u32 to) const
{
    SInputEventIterator iterator;
    iterator.m_Store = this;
    iterator.m_Next =
        m_DroppedCount + u64(std::ranges::upper_bound(m_Entries, after, {}, &SEntry::Time) - m_Entries.begin());
    iterator.m_To = to;
    iterator.m_Generation = m_Generation;
    return iterator;
}

std::vector<const SInputDesc*> SInputEventStore::GetInputs() const
{
    std::vector<const SInputDesc*> inputs;
    for (const SSlot& slot : m_Slots)
        if (slot.Input) inputs.push_back(slot.Input);
    return inputs;
}

void SInputEventStore::CopyFrom(const SInputEventStore& other)
{
    // Counts on from this store's own generation, since the copied number could equal that of an
    // iterator still in use here.
    const u32 generation = m_Generation + 1;
    const bool hasFixedSlots = m_HasFixedSlots;
    *this = other;
    m_Generation = generation;
    m_HasFixedSlots = hasFixedSlots;
    m_MinNewEventTime = 0;
}

// Reads or writes the names of the inputs that occur, the newest first, then the events, the oldest first.
void SInputEventStore::Archive(CClassicArchive& archive)
{
    // Time takes 4 bytes, place 1 and value 4. The check below compares the count with the bytes
    // left before the loop starts.
    constexpr u32 kStoredEntry = 9;
    std::vector<CMwId> names;
    // When writing, this list has the place of each slot's name in `names`. When reading, it has the slot for each of
    // the `names`.
    std::vector<u32> places(kMaxSlots, kNone);
    if (archive.IsWriting)
        for (auto entry = m_Entries.rbegin(); entry != m_Entries.rend(); ++entry) {
            const u32 slot = entry->Packed >> 24;
            if (places[slot] != kNone) continue;
            places[slot] = u32(names.size());
            names.push_back(m_Slots[slot].Name);
        }
    DoFields(archive, u32());
    DoList(archive, names);
    if (!archive.IsWriting) {
        Clear();
        if (names.size() > kMaxSlots) archive.ThrowCorrupted("Too many inputs");
        for (u32 i = 0; i < names.size(); ++i) {
            if (!RegisterInput(nullptr, names[i])) archive.ThrowCorrupted("Too many inputs");
            // Slots that existed before keep their index, so the place of a name in the file can
            // differ from its slot.
            places[i] = u32(std::ranges::find(m_Slots, names[i], &SSlot::Name) - m_Slots.begin());
        }
    }
    u32 count = GetCount();
    DoFields(archive, count, m_Limit);
    if (!archive.IsWriting) archive.CheckBytesLeft(u64(count) * kStoredEntry);
    for (u32 i = 0, time = 0; i < count; ++i) {
        SEntry entry = archive.IsWriting ? m_Entries[i] : SEntry();
        u8 place = u8(places[entry.Packed >> 24]);
        u32 value = entry.Packed & 0xFFFFFF;
        DoFields(archive, entry.Time, place, value);
        if (archive.IsWriting) continue;
        if (place >= names.size() || entry.Time < time)
            archive.ThrowCorrupted("An event has an unknown input, or is earlier than the one before");
        time = entry.Time;
        // The mask keeps a stored value from changing the slot's bits. Insert applies the limit
        // that was just read.
        Insert({ time, places[place] << 24 | (value & 0xFFFFFF) });
    }
}
