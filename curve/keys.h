#pragma once

#include "core/buffer.h"
#include "core/key_times.h"
#include "curve/func.h"

// Values at given times, in their order. The kinds differ in what a key carries; each key has one value, whatever is
// added or removed.
class CFuncKeys : public CFunc {
    MW_CLASS(CFuncKeys, CFunc)

    CMwId* GetIdPtr() override { return &Id; }
    void Archive(CClassicArchive& archive) override;

    SFastKeyTimes GetTimes() const { return { Xs.data(), sizeof(float), u32(Xs.size()) }; }
    bool FindKeyFactor(float time, SKeySpan* span, bool searchForward = true) const
    {
        return ::FindKeyFactor(GetTimes(), time, span, searchForward);
    }
    // The search begins at the hint, if there is one, which tells where it ended.
    bool FindKeyFactorFrom(u32* hint, float time, SKeySpan* span) const
    {
        if (hint) span->Prev = *hint;
        if (!FindKeyFactor(time, span)) return false;
        if (hint) *hint = span->Prev;
        return true;
    }

    u32 InsertKeyTime(float time); // a key that is nearly there already gives way; the new one's value is empty
    void AddKey(float time);       // at the end, whatever its time
    void RemoveKey(u32 index);
    void ClearKeys();

    // For displays of keys.
    virtual bool HasKeyDurations() const { return false; }
    virtual float GetKeyDuration(u32) const { return 0; }
    virtual bool GetKeyName(u32, CFastString*) const { return false; }

    CFastArray<float> Xs;
    CMwId Id;

protected:
    virtual u32 GetValueCount() const { return u32(Xs.size()); }
    virtual void InsertValue(u32) {}
    virtual void RemoveValue(u32) {}

private:
    void Reset() { ClearKeys(); }
};

// Tools change values where they are; only with a key they come and go.
template <class V>
inline constexpr SMwArrayOps KeyValueOps = {
    VectorOps<V>.Count,
    VectorOps<V>.At,
    [](void*, const void*) { return false; },
    [](void*, u32) { return false; },
};
// clang-format off
#define KEY_VALUES(name, ...) ROW(name, ParamKind<decltype(Self::Values)>, .Offset = offsetof(Self, Values), \
    .Array = &KeyValueOps<decltype(Self::Values)> __VA_OPT__(,) __VA_ARGS__)
// clang-format on

// A kind whose keys carry one value each.
template <class T> class CFuncKeysOf : public CFuncKeys {
public:
    u32 InsertKey(float time, const T& value)
    {
        const u32 index = InsertKeyTime(time);
        Values[index] = value;
        return index;
    }
    void AppendKey(float time, const T& value)
    {
        AddKey(time);
        Values.back() = value;
    }

    CFastArray<T> Values;

protected:
    u32 GetValueCount() const override { return u32(Values.size()); }
    void InsertValue(u32 index) override { Values.insert(Values.begin() + index, T()); }
    void RemoveValue(u32 index) override { Values.erase(Values.begin() + index); }
};

enum class EFuncRealInterp : u32 { None, Linear, Hermite, SmoothStep };
template <>
inline constexpr SMwEnum EnumOf<EFuncRealInterp> = { "ERealInterp::", { "None", "Linear", "Hermite", "SmoothStep" } };

// A curve: engines, sounds, characters and vehicles are tuned with them.
class CFuncKeysReal : public CFuncKeysOf<float> {
    MW_CLASS(CFuncKeysReal, CFuncKeys)

    void OnCreate() override; // the ramp from (0, 0) to (1, 1)

    // 0 without keys. The search begins at the hint, which tells where it ended.
    float Evaluate(float time, u32* hint = nullptr) const;
    bool Interpolate(float time, float* value, SKeySpan* span, EFuncRealInterp interp, bool searchForward = true) const;

    EFuncRealInterp RealInterp = EFuncRealInterp::Linear;
    bool ForceTangentMinX = false, ForceTangentMaxX = false;
    float ForcedTangentMinX = 0, ForcedTangentMaxX = 0;

private:
    float Hermite(const SKeySpan& span) const;
};

using CCurveRef = CMwNodRef<CFuncKeysReal>;
struct SCurveKey {
    float Time, Value;
};
CCurveRef MakeCurve(std::initializer_list<SCurveKey> keys, EFuncRealInterp interp = EFuncRealInterp::Linear);
// A copy, since a curve may have other holders or a file of its own. None for none.
CCurveRef ScaledCurve(const CCurveRef& curve, float timeFactor, float valueFactor);
inline float EvaluateCurve(const CCurveRef& curve, float time) { return curve ? curve->Evaluate(time) : 0; }

class CFuncKeysNatural : public CFuncKeysOf<u32> {
    MW_CLASS(CFuncKeysNatural, CFuncKeys)
};

// The same number of reals for each key.
class CFuncKeysReals : public CFuncKeys {
    MW_CLASS(CFuncKeysReals, CFuncKeys)

    std::vector<float> Evaluate(float time, u32* hint = nullptr) const; // zeros without keys

    u32 RealCount = 0;
    CFastArray<float> Values; // key after key

protected:
    u32 GetValueCount() const override;
    void InsertValue(u32 index) override;
    void RemoveValue(u32 index) override;
};

class CFuncKeysCmd : public CFuncKeysOf<CMwNodRef<CMwCmd>> {
    MW_CLASS(CFuncKeysCmd, CFuncKeys)
};

class CFuncKeysVisual : public CFuncKeysOf<CMwNodRef<CPlugVisual>> {
    MW_CLASS(CFuncKeysVisual, CFuncKeys)
};
