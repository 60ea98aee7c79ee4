#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/id.h"
#include "core/nod.h"

enum class EGameAttributeType : u32 { Integer, Real, String };
template <> inline constexpr SMwEnum EnumOf<EGameAttributeType> = { "EType::", { "Integer", "Real", "String" } };

// A named value that the makers of an item have given to it.
class CGameAttribute : public CMwNod {
    MW_CLASS(CGameAttribute, CMwNod)

    CMwId* GetIdPtr() override { return &Name; }
    void ArchiveBody(CClassicArchive& archive); // reads or writes the attribute as CGameAttributes stores it

    CMwId Name;
    EGameAttributeType Type = EGameAttributeType::Integer;
    // Setting a bound also moves the value and the other bound, if they would lie beyond it.
    template <class T> struct SBounded {
        T Value = 0, Min = 0, Max = 0;

        void SetValue(T value) { Value = value < Min ? Min : value > Max ? Max : value; }
        void SetMin(T value);
        void SetMax(T value);
    };
    SBounded<s32> Integer;
    SBounded<float> Real;
    CFastString StringValue;

private:
    void SetIntegerValue(s32 value) { Integer.SetValue(value); }
    void SetIntegerMin(s32 value) { Integer.SetMin(value); }
    void SetIntegerMax(s32 value) { Integer.SetMax(value); }
    void SetRealValue(float value) { Real.SetValue(value); }
    void SetRealMin(float value) { Real.SetMin(value); }
    void SetRealMax(float value) { Real.SetMax(value); }
};

class CGameAttributes : public CMwNod {
    MW_CLASS(CGameAttributes, CMwNod)

    CGameAttribute* FindAttribute(std::string_view name) const;

    CFastBuffer<CMwNodRef<CGameAttribute>> Attributes;

private:
    void HasAttribute(const CFastString& name, bool& result) { result = FindAttribute(name); }
};

// Where players start. No code here uses `Team`.
class CGameAttributesStartPoint : public CGameAttributes {
    MW_CLASS(CGameAttributesStartPoint, CGameAttributes)

    GmIso4 SpawnLoc;
    u32 Team = 0;
};
