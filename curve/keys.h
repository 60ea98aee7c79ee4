#pragma once

#include "core/buffer_key.h"
#include "core/gm/gm_real.h"
#include "curve/func.h"

// Values at given times, or at other given inputs, such as speeds. The derived classes differ in what a key holds.
class CFuncKeys : public CFunc {
    MW_CLASS(CFuncKeys, CFunc)

    CMwId* GetIdPtr() override { return &Id; }

    SFastKeyTimes GetTimes() const { return m_Keys->GetKeyTimes(); }
    u32 GetKeyCount() const { return GetTimes().size(); }
    bool FindKeyFactor(float time, SKeySpan* span, bool searchForward = true) const
    {
        return ::FindKeyFactor(GetTimes(), time, span, searchForward);
    }
    // If `hint` is not null, the search begins at the key `*hint`, and the key at which it ended is stored there.
    bool FindKeyFactorFrom(u32* hint, float time, SKeySpan* span) const
    {
        if (hint) span->Prev = *hint;
        if (!FindKeyFactor(time, span)) return false;
        if (hint) *hint = span->Prev;
        return true;
    }

    static constexpr u32 kNoKey = 0xFFFFFFFF;
    // Inserts an empty key and returns its index. The new key replaces a key at the same time or, between the first key
    // and the last one, at almost the same time. Returns kNoKey if the time is not a valid number.
    u32 InsertKeyTime(float time);
    void AddKey(float time); // adds an empty key at the end, even if its time is out of order
    void RemoveKey(u32 index);
    void ClearKeys() { m_Keys->Clear(); }

    // Keys of sounds also have a length and a name.
    virtual bool HasKeyDurations() const { return false; }
    virtual float GetKeyDuration(u32) const { return 0; }
    virtual bool GetKeyName(u32, CFastString*) const { return false; }

    CMwId Id;

protected:
    explicit CFuncKeys(CFastBufferKeyBase* keys) : m_Keys(keys) {}

private:
    void Reset() { ClearKeys(); }
    void ArchiveTimes(CClassicArchive& archive);

    CFastBufferKeyBase* const m_Keys; // the keys themselves, which the derived class has
};

// Base of the classes whose keys are of the type TKey. The first member of TKey is Time.
template <class TKey> class CFuncKeysOf : public CFuncKeys {
public:
    using SKey = TKey;

    CFuncKeysOf() : CFuncKeys(&Track) {}

    u32 InsertKey(SKey key)
    {
        const u32 index = InsertKeyTime(key.Time);
        if (index != kNoKey) Track.Keys[index] = std::move(key);
        return index;
    }
    void AppendKey(SKey key)
    {
        if (IsRealValid(key.Time)) Track.Keys.push_back(std::move(key));
    }

    CFastBufferKey<SKey> Track;
};

enum class EFuncRealInterp : u32 { None, Linear, Hermite, SmoothStep };
template <>
inline constexpr SMwEnum EnumOf<EFuncRealInterp> = { "ERealInterp::", { "None", "Linear", "Hermite", "SmoothStep" } };

using SCurveKey = SFastKey<float>;

// A curve. Engines, sounds, characters and vehicles are tuned with such curves.
class CFuncKeysReal : public CFuncKeysOf<SCurveKey> {
    MW_CLASS(CFuncKeysReal, CFuncKeys)

    void OnCreate() override; // makes the ramp from (0, 0) to (1, 1)

    // Returns 0 if there are no keys. The search begins at the key `*hint`; the key at which it ended is stored there.
    float Evaluate(float time, u32* hint = nullptr) const;
    bool Interpolate(float time, float* value, SKeySpan* span, EFuncRealInterp interp, bool searchForward = true) const;

    EFuncRealInterp RealInterp = EFuncRealInterp::Linear;
    bool ForceTangentMinX = false, ForceTangentMaxX = false;
    float ForcedTangentMinX = 0, ForcedTangentMaxX = 0;

private:
    float Hermite(const SKeySpan& span) const;
};

using CCurveRef = CMwNodRef<CFuncKeysReal>;
CCurveRef MakeCurve(std::initializer_list<SCurveKey> keys, EFuncRealInterp interp = EFuncRealInterp::Linear);
// Returns a scaled copy, because a curve may have other holders or a file of its own. Returns null for null.
CCurveRef ScaledCurve(const CCurveRef& curve, float inputFactor, float valueFactor);
inline CCurveRef FlatCurve(float value) { return MakeCurve({ { 0, value } }); }
inline float EvaluateCurve(const CCurveRef& curve, float time) { return curve ? curve->Evaluate(time) : 0; }

inline constexpr double kKmhPerMps = 3.6; // speeds are in m/s, but some curves and files have km/h
struct SCurveFromOldNumber {              // reads a single number, which older files have in place of a curve
    CCurveRef& Curve;
    void Archive(CClassicArchive& archive);
};

class CFuncKeysNatural : public CFuncKeysOf<SFastKey<u32>> {
    MW_CLASS(CFuncKeysNatural, CFuncKeys)
};

// Each key has a list of reals. In files, all lists have the same length.
class CFuncKeysReals : public CFuncKeysOf<SFastKey<std::vector<float>>> {
    MW_CLASS(CFuncKeysReals, CFuncKeys)

    // Returns RealsPerKey zeros if there are no keys.
    std::vector<float> Evaluate(float time, u32* hint = nullptr) const;

    u32 RealsPerKey = 0;

private:
    void ArchiveReals(CClassicArchive& archive);
};

class CFuncKeysCmd : public CFuncKeysOf<SFastKey<CMwNodRef<CMwCmd>>> {
    MW_CLASS(CFuncKeysCmd, CFuncKeys)
};

class CFuncKeysVisual : public CFuncKeysOf<SFastKey<CMwNodRef<CPlugVisual>>> {
    MW_CLASS(CFuncKeysVisual, CFuncKeys)
};
