#pragma once

#include "core/class_info.h"

#include <compare>
#include <set>

enum class EScriptType : u8 {
    Void,
    Boolean,
    Integer,
    Real,
    Class,
    Text,
    Enum,
    Array,
    ParamArray, // a list that an engine object holds
    Vec2,
    Vec3,
    Int3,
    Iso4,
    Ident,
};

// The type of a value. Equal types of one CScriptTypes are the same object.
struct SScriptType {
    EScriptType Kind = EScriptType::Void;
    u32 ClassId = 0; // the class of an object; 0: the type of Null
    const SMwEnum* Enum = nullptr;
    const SMwMemberInfo* Member = nullptr; // for ParamArray: the member that is the array
    const SScriptType* Value = nullptr;
    const SScriptType* Key = nullptr; // the type of the keys; Void for a list, which has none
    u32 ArrayTypeCount = 0;           // the number of arrays that the type contains, itself included

    auto operator<=>(const SScriptType&) const = default;

    bool IsList() const { return Kind == EScriptType::Array && Key->Kind == EScriptType::Void; }
    // Returns true if the slot of a value of this type points to an SScriptPayload, which is counted.
    bool HasPayload() const
    {
        return Kind == EScriptType::Class || Kind == EScriptType::Text || Kind == EScriptType::Array ||
               Kind == EScriptType::ParamArray;
    }
    bool IsVector() const
    {
        return Kind == EScriptType::Vec2 || Kind == EScriptType::Vec3 || Kind == EScriptType::Int3;
    }
    bool IsAssignableTo(const SScriptType& target) const;
    bool CanIndex(const SScriptType& array) const;
};

class CScriptTypes {
public:
    const SScriptType* Get(const SScriptType& type) { return &*m_Types.insert(type).first; }
    const SScriptType* Get(EScriptType kind) { return Get({ .Kind = kind }); }
    const SScriptType* Class(u32 classId) { return Get({ .Kind = EScriptType::Class, .ClassId = classId }); }
    const SScriptType* Array(const SScriptType* value, const SScriptType* key)
    {
        const u32 count = 1 + value->ArrayTypeCount + key->ArrayTypeCount;
        return Get({ .Kind = EScriptType::Array, .Value = value, .Key = key, .ArrayTypeCount = count });
    }
    const SScriptType* List(const SScriptType* value) { return Array(value, Get(EScriptType::Void)); }

    // OfMember, OfElement and OfArgument return null if scripts cannot use the member, element or argument.
    const SScriptType* OfMember(const SMwMemberInfo& member);
    const SScriptType* OfElement(const SMwMemberInfo& array);
    const SScriptType* OfArgument(const SMwArgType& argument);

private:
    const SScriptType* OfKind(EMwParam kind, u32 classId);

    std::set<SScriptType> m_Types;
};
