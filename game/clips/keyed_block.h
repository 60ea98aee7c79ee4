#pragma once

#include "core/archive_fields.h"
#include "core/buffer_key.h"
#include "core/gm/gm_real.h"
#include "game/clips/block.h"

// Blends the given `Members` of `a` and `b` linearly into `key`.
template <auto... Members, class Key> void BlendMembers(Key& key, const Key& a, const Key& b, float t)
{
    ((key.*Members = a.*Members * (1 - t) + b.*Members * t), ...);
}
inline float EaseFactor(float t) { return t * t * (3 - 2 * t); } // starts and ends slowly

// Removes the keys outside of a stretch of time. New keys at the cuts hold the values of these moments.
template <class Key, class F> void CropKeys(CFastBufferKey<Key>& keyList, float min, float max, F getKeyAt)
{
    CFastBuffer<Key>& keys = keyList.Keys;
    if (keys.empty()) return;
    const Key first = getKeyAt(min), last = getKeyAt(max);
    const bool isCutBefore = keyList.GetFirstTime() < min;
    const bool isCutAfter = keyList.GetLastTime() > max;
    std::erase_if(keys, [&](const Key& key) { return key.Time < min || key.Time > max; });
    if (isCutBefore && (keys.empty() || keys.front().Time > min)) keys.insert(keys.begin(), first);
    if (isCutAfter && (keys.empty() || keys.back().Time < max)) keys.push_back(last);
}

// A block whose values change from key to key. `Key` needs Time as its first member. Unless the block has its own
// GetKeyAt, `Key` also needs SetInterpolated, which blends two keys. If the block uses ArchiveKeys, `Key` needs the
// method Archive.
template <class Key, class Base = CGameCtnMediaBlock> class CGameCtnMediaBlockKeyed : public Base {
public:
    // Returns the values at a time. Before the first key, the block has the values of the first key, and after the last
    // key those of the last one. A block without keys has the values of a new key.
    virtual Key GetKeyAt(float time) const
    {
        Key key;
        if constexpr (requires { key.SetInterpolated(key, key, 0.f); })
            if (Keys.GetInterpolation(time, &m_Span))
                key.SetInterpolated(Keys.Keys[m_Span.Prev], Keys.Keys[m_Span.Next], ClampReal(m_Span.Factor, 0, 1));
        key.Time = time;
        return key;
    }

    float GetStart() const override { return Keys.GetKeyCount() > 0 ? Keys.GetFirstTime() : 0; }
    void SetStart(float time) override { SetTime(0, time); }
    float GetEnd() const override { return Keys.GetKeyCount() > 0 ? Keys.GetLastTime() : 1; }
    void SetEnd(float time) override { SetTime(Keys.GetKeyCount() - 1, time); }
    void MoveTo(float time) override { ShiftBy(time - GetStart()); }
    void ShiftBy(float delta) override
    {
        Keys.ShiftTimes(0, delta);
        this->OnKeysChanged();
    }
    void ExtendTo(float time) override
    {
        if (Keys.AppendKeyAt(time)) this->OnKeysChanged();
    }
    bool CropToRange(float min, float max) override
    {
        CropKeys(Keys, min, max, [this](float time) { return GetKeyAt(time); });
        this->OnKeysChanged();
        return true;
    }

    CFastBufferKeyBase* GetKeys() override { return &Keys; }
    u32 GetKeyCount() const override { return Keys.GetKeyCount(); }
    float GetKeyTime(u32 index) const override { return index < GetKeyCount() ? Keys.GetKeyTime(index) : 0; }
    void SetKeyTime(u32 index, float time) override { SetTime(index, time); }
    s32 InsertKeyAt(float time) override
    {
        const Key key = GetKeyAt(time);
        bool isNew;
        const u32 index = Keys.InsertKeyAt(time, kKeyTolerance, &isNew);
        if (isNew) Keys.Keys[index] = key;
        this->OnKeysChanged();
        return s32(index);
    }
    void CopyKeyValue(u32 from, u32 to) override
    {
        if (from >= GetKeyCount() || to >= GetKeyCount()) return;
        Keys.CopyKeyValue(from, to);
        this->OnKeysChanged();
    }
    void RemoveKey(u32 index) override
    {
        if (index >= GetKeyCount()) return;
        Keys.RemoveKey(index);
        this->OnKeysChanged();
    }

    CFastBufferKey<Key> Keys;

protected:
    template <class... Layout>
    void ArchiveKeys(CClassicArchive& archive, Layout... layout) // `layout`: further arguments for Key::Archive
    {
        archive.DoCount(&Keys.Keys, 2 * sizeof(float));
        for (Key& key : Keys.Keys) key.Archive(archive, layout...);
        CheckTimesAreFinite(archive);
    }
    void CheckTimesAreFinite(const CClassicArchive& archive) const
    {
        for (const Key& key : Keys.Keys)
            if (!IsRealValid(key.Time)) archive.ThrowCorrupted("The time of a key is not a number");
    }

    // GetOfFirstKey and SetOfKeys are for members of the class table that show the value of the first key. Setting such
    // a member changes all keys.
    template <auto Member> using ValueOf = std::remove_cvref_t<decltype(std::declval<Key&>().*Member)>;
    template <auto Member> ValueOf<Member> GetOfFirstKey() const
    {
        return GetKeyCount() > 0 ? Keys.Keys[0].*Member : Key().*Member;
    }
    template <auto Member> void SetOfKeys(ValueOf<Member> value)
    {
        for (Key& key : Keys.Keys) key.*Member = value;
    }

    mutable SKeySpan m_Span; // the keys that were found last, where the next search begins

private:
    void SetTime(u32 index, float time)
    {
        if (index >= GetKeyCount() || !IsRealValid(time)) return;
        Keys.SetKeyTime(index, time);
        this->OnKeysChanged();
    }
};
