#pragma once

#include "control/style/effect.h"
#include "core/buffer_key.h"

// Moves, turns, scales and colours what a control shows, from key to key. The children of a container are moved, turned
// and scaled.
class CControlEffectSimi : public CControlEffect {
    MW_CLASS(CControlEffectSimi, CControlEffect)

    struct SValue {
        GmVec2 Pos;
        float Rot = 0;
        GmVec2 Scale{ 1, 1 };
        float Depth = 0, Opacity = 1, ColorBlend = 0;
        GmColor Color{ 0, 0, 0 };

        GmIso4 GetLocation() const;
        bool operator==(const SValue&) const = default;
    };
    struct SKeyVal : SFastKey<SValue> {};
    enum class EColorBlendMode : u32 { Set, Mult };

    void OnCreate() override;
    bool AcceptsControl(const CControlBase& control) const override;
    std::unique_ptr<SParamEffect> NewParam(CControlBase& control) override;
    void OnStart(CControlBase& control, SParamEffect& param) override;
    bool Evaluate(CControlBase& control, SParamEffect& param, float seconds) override;
    void Apply(CControlBase& control, SParamEffect& param) override;
    void ApplyToChildLocation(CControlContainer& container, std::span<const u32> path, SParamEffect& param,
                              GmIso4& location) override;
    bool MovesChildren() const override { return true; }
    GmVec4 ModulateColor(const SParamEffect& param, const GmVec4& color, float x) const override;

    // Returns the values at a time. This is quick if `span` still has its value from the last call.
    SValue Sample(float seconds, SKeySpan* span) const;
    // Adds a key halfway between the current key and the next one, or between the last two if the current key is the
    // last. With fewer than two keys, adds one at the end.
    void InsertKey();
    void RemoveKey(); // removes the current key if there are more than two

    CFastBufferKey<SKeyVal> Keys;
    bool Centered = true;       // turns and scales about the middle of what is shown
    bool IsInterpolated = true; // false: the value of each key holds until the next one
    EColorBlendMode ColorBlendMode = EColorBlendMode::Set;

private:
    void ArchiveKeys(CClassicArchive& archive, u32 version);
    GmIso4 Transform(const GmIso4& location, const GmVec3& center, const SParamEffect& param) const;

    // The members of the current key. Without any key they have default values, and cannot be set.
    SKeyVal GetKey() const;
    SKeyVal* FindKey();
    u32 GetKeyCount() const { return Keys.GetKeyCount(); }
    template <auto Field> auto GetOfKey() const { return GetKey().Value.*Field; }
    template <auto Field, class V> void SetOfKey(V value)
    {
        if (SKeyVal* key = FindKey()) key->Value.*Field = value;
    }
    float GetTime() const { return GetKey().Time; }
    void SetTime(float time);

    u32 CurrentKey = 0;
};
template <> inline constexpr SMwEnum EnumOf<CControlEffectSimi::EColorBlendMode> = { "", { "Set", "Mult" } };
