#pragma once

#include "core/id.h"
#include "core/nod.h"

class CSystemFids;

// A set of parameters for loading files. A parameter may replace one file by another, as skins do, or give a number to
// a name. An object that is being loaded reads the parameters that concern its class from the current set, and notes in
// another set what it has read. If a file is loaded twice, and the values that it depends on are the same, both loads
// give the same object.
class CSystemFidParameters {
public:
    class SParam_Fid;
    class SParam_Fids;
    class SParam_Id;
    class SParam {
    public:
        virtual ~SParam() = default;
        virtual bool IsDefault() const = 0;                       // returns true if the parameter changes nothing
        virtual bool HasSameValue(const SParam& other) const = 0; // `other` must have the same class and key
        bool AppliesTo(u32 classId) const;

        const u8 Kind;                  // one for each class of parameters
        const u64 Key;                  // the name as a number, or the address of the original file or folder
        std::vector<u32> ClassIdFilter; // the classes that the parameter applies to; none: all

    protected:
        SParam(u8 kind, u64 key, std::vector<u32> classIdFilter = {})
            : Kind(kind), Key(key), ClassIdFilter(std::move(classIdFilter))
        {
        }
    };

    // With `keepParamsAtDefault`, a set also keeps parameters with default values, so that it names every value that
    // was read.
    explicit CSystemFidParameters(bool keepParamsAtDefault = false) : m_KeepsParamsAtDefault(keepParamsAtDefault) {}

    template <class P>
    requires std::is_base_of_v<SParam, P>
    bool SetParam(P param) { return SetParam(std::shared_ptr<const SParam>(new P(std::move(param)))); }
    bool SetParam(std::shared_ptr<const SParam> param); // returns false if the set had it already, with the same value
    template <class P> const P* GetParam(u64 key) const { return static_cast<const P*>(Find(P::kKind, key)); }
    s32 GetIdParamValue(CMwId id) const; // 0 if it is not set

    // Takes over the parameters of `other` that apply to one of the classes, or all if no classes are given. Leaves
    // out default values unless both sets keep them. Returns whether it has added or replaced any parameter.
    bool MergeFrom(const CSystemFidParameters& other, std::span<const u32> classIds = {});
    void Prune(u32 classId);
    bool IsDefault() const; // true if loading with this set is like loading without parameters
    bool KeepsParamsAtDefault() const { return m_KeepsParamsAtDefault; }
    // Returns true if loading an object of the class `classId` with `other` would give the same object as loading it
    // with these parameters.
    bool IsEquivalentTo(const CSystemFidParameters& other, u32 classId) const;

    static const CSystemFidParameters& GetCurrent();
    class CPush;

    // Classes whose objects depend on no parameters, such as those of images and sounds.
    static inline std::vector<u32> s_ClassesWithoutParameters;
    static bool IsClassWithoutParameters(u32 classId);

private:
    size_t GetPlace(u8 kind, u64 key) const;
    const SParam* Find(u8 kind, u64 key) const;

    std::vector<std::shared_ptr<const SParam>> m_Params; // ordered by kind, then by key
    bool m_KeepsParamsAtDefault;
};

// The current set of parameters is that of the newest living object of this class.
class CSystemFidParameters::CPush {
public:
    // Adds `set` to the current set. If both have a parameter of the same kind and key, that of `set` counts if
    // `newOverridesOld` is set, and else the other one.
    explicit CPush(const CSystemFidParameters& set, bool newOverridesOld = true);
    explicit CPush(u32 classId); // keeps only those parameters of the current set that apply to the class
    CPush();                     // makes an empty set the current one
    // Objects of this class may be destroyed in any order. Newer ones keep the parameters that they took over.
    ~CPush();
    CPush(const CPush&) = delete;

private:
    friend CSystemFidParameters;
    static inline CPush* s_Innermost = nullptr;

    CSystemFidParameters m_Set;
    CPush* m_Outer = std::exchange(s_Innermost, this);
};

// A number with a name.
class CSystemFidParameters::SParam_Id : public SParam {
public:
    static constexpr u8 kKind = 1;
    explicit SParam_Id(CMwId id, s32 value = 0, std::vector<u32> classIdFilter = {})
        : SParam(kKind, id.Value, std::move(classIdFilter)), Value(value)
    {
    }
    bool IsDefault() const override { return Value == 0; }
    bool HasSameValue(const SParam& other) const override
    {
        return Value == static_cast<const SParam_Id&>(other).Value;
    }

    const s32 Value;
};

// Replaces the file `original` by `replacement`. Without `replacement`, this parameter replaces nothing, and only notes
// that a load has asked for a replacement. If `replacement` is no file, such as a CSystemPackDesc, the parameter
// replaces nothing either, but loads with different replacements give different objects. The original and its
// replacement are held, because otherwise a new object at the same address could be taken for one of them.
class CSystemFidParameters::SParam_Fid : public SParam {
public:
    static constexpr u8 kKind = 2;
    explicit SParam_Fid(CMwNod& original, CMwNod* replacement = nullptr, u8 kind = kKind)
        : SParam(kind, KeyOf(original)), Original(replacement ? &original : nullptr), Replacement(replacement)
    {
    }
    static u64 KeyOf(const CMwNod& original) { return reinterpret_cast<u64>(&original); }
    bool IsDefault() const override { return !Replacement; }
    bool HasSameValue(const SParam& other) const override
    {
        return Replacement.Get() == static_cast<const SParam_Fid&>(other).Replacement.Get();
    }

    const CMwNodRef<CMwNod> Original, Replacement;
};

// Replaces the folder `original`, with all that is in it, by another one. Files that the other one lacks are still
// taken from the original.
class CSystemFidParameters::SParam_Fids : public SParam_Fid {
public:
    static constexpr u8 kKind = 6;
    explicit SParam_Fids(CMwNod& original, CMwNod* replacement = nullptr) : SParam_Fid(original, replacement, kKind) {}
};

// A file that an object depends on.
struct SFidDependency {
    CMwNodRef<CSystemFid> Fid;
    bool IsOnlyNamed = false; // true: `Fid->Parameters` are not added to those of the object
};
