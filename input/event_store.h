#pragma once

#include "core/id.h"
#include "input/desc.h"

#include <array>
#include <deque>

class SInputEventStore;

struct SInputEvent : SInputValue {
    u32 Time = 0;
};

// Walks the events of a stretch of time, oldest first. Stops if the store is cleared meanwhile.
class SInputEventIterator {
public:
    bool Next(SInputEvent* event);

private:
    friend SInputEventStore;
    const SInputEventStore* m_Store = nullptr;
    u64 m_Next = 0; // the next event, counted from the first one that the store ever had
    u32 m_To = 0, m_Generation = 0;
};

// What happened to the inputs, in the order of time. Each slot of the store has the name and the events of one input. A
// full store drops its oldest events, but each input keeps its last one, so that its state stays known.
class SInputEventStore {
public:
    static constexpr u32 kLatest = 0xFFFFFFFF, kMaxSlots = 256;

    // If `limit` is 0, the store has no limit.
    explicit SInputEventStore(u32 limit = 0, bool hasFixedSlots = false)
        : m_Limit(limit), m_HasFixedSlots(hasFixedSlots)
    {
    }

    void Clear();      // removes the events; inputs keep their slots
    void ResetSlots(); // removes the events and the slots
    // Gives the slot called `name` to the input, and adds the slot if it is missing. Returns false if there are too
    // many slots.
    bool RegisterInput(const SInputDesc* input, CMwId name);
    // Takes the inputs away from the slots. The slots keep their names, so that RegisterInput() finds them again.
    void UnbindInputs();

    // AddEvent and AddEventIfChanged return false if the input has no slot for its events and gets none.
    bool AddEvent(const SInputValue& value, u32 time);
    bool AddEventIfChanged(const SInputValue& value, u32 time);
    void SetStateFrame(u32 minNewEventTime) { m_MinNewEventTime = minNewEventTime; }

    // Returns the last event of the input up to `time`.
    SInputEvent GetState(const SInputDesc* input, u32 time = kLatest) const;
    SInputEventIterator Iterate(u32 after, u32 to) const; // includes events at `to`
    std::vector<const SInputDesc*> GetInputs() const;     // returns the inputs that have a slot

    void CopyFrom(const SInputEventStore& other);
    void Archive(CClassicArchive& archive);

    u32 GetCount() const { return u32(m_Entries.size()); }
    u64 GetTotalCount() const { return m_DroppedCount + m_Entries.size(); } // counts all events ever stored
    // How many events the store had received up to the one that is handled now. Returns 0 if none is handled.
    u64 GetEventNumberBeingHandled() const { return m_EventNumberBeingHandled; }
    u32 GetLimit() const { return m_Limit; }

private:
    friend SInputEventIterator;
    struct SEntry {
        u32 Time;
        u32 Packed; // 24 bits of value, 8 of the slot's index
    };
    struct SSlot {
        const SInputDesc* Input;
        CMwId Name;
        std::deque<SEntry> Entries = {};
        // If true, the store has dropped the event that is the first of `Entries`. The slot keeps this event, because
        // it tells the state of the input before the next event.
        bool KeepsDroppedEntry = false;

        void RememberDroppedEntry(SEntry entry);
        const SEntry* Find(u32 time) const;
    };
    static constexpr u32 kNone = 0xFFFFFFFF;

    u32 FindOrAddSlot(const SInputDesc* input);
    u32 AddSlot(const SInputDesc* input, CMwId name);
    void Insert(SEntry entry);
    void DropOldest();
    SInputEvent Unpack(const SEntry& entry) const;

    std::deque<SEntry> m_Entries; // oldest first
    u64 m_DroppedCount = 0;
    mutable u64 m_EventNumberBeingHandled = 0;
    std::vector<SSlot> m_Slots;
    // Values of the kind Internal do not fit into an entry. The latest ones are kept here.
    std::array<SInputValue, 256> m_RecentInternalEvents;
    u32 m_InternalEventCount = 0;
    u32 m_Limit;
    u32 m_MinNewEventTime = 0, m_Generation = 0;
    bool m_HasFixedSlots;
};
