#include "script/type.h"

#include "core/class_registry.h"
#include "core/members/member_kind.h"

bool SScriptType::IsAssignableTo(const SScriptType& target) const
{
    if (Kind != target.Kind) return false;
    if (Kind == EScriptType::Class)
        return ClassId == 0 || target.ClassId == 0 || IsClassIdKindOf(ClassId, target.ClassId);
    if (Kind == EScriptType::Array) return Value->IsAssignableTo(*target.Value) && Key->IsAssignableTo(*target.Key);
    return *this == target;
}

// Lists of objects are also searched by an object or its name.
bool SScriptType::IsKeyOf(const SScriptType& array) const
{
    if (!array.IsList()) return IsAssignableTo(*array.Key);
    return Kind == EScriptType::Integer ||
           (array.Value->Kind == EScriptType::Class && (Kind == EScriptType::Class || Kind == EScriptType::Text));
}

const SScriptType* CScriptTypes::OfKind(const SMwMemberInfo& member, EMwParam kind)
{
    switch (kind) {
    case EMwParam::Bool:
        return Get(EScriptType::Boolean);
    case EMwParam::Class:
        return Class(member.TargetClass());
    case EMwParam::Integer:
    case EMwParam::Natural:
        return Get(EScriptType::Integer);
    case EMwParam::MwId:
        return Get(EScriptType::Ident);
    case EMwParam::Real:
        return Get(EScriptType::Real);
    case EMwParam::String:
    case EMwParam::StringInt:
        return Get(EScriptType::Text);
    case EMwParam::Vec2:
        return Get(EScriptType::Vec2);
    case EMwParam::Vec3:
        return Get(EScriptType::Vec3);
    case EMwParam::Int3:
    case EMwParam::Nat3:
        return Get(EScriptType::Int3);
    default:
        return nullptr;
    }
}

const SScriptType* CScriptTypes::OfMember(const SMwMemberInfo& member)
{
    if (member.Type == EMwParam::Enum) return Get({ .Kind = EScriptType::Enum, .Enum = member.Enum });
    if (!IsList(member.Type)) return OfKind(member, member.Type);
    const bool isCategorized = u32(member.Type) == u32(ElementKind(member.Type)) + 3;
    return isCategorized ? nullptr : Get({ .Kind = EScriptType::ParamArray, .Member = &member });
}

const SScriptType* CScriptTypes::OfElement(const SMwMemberInfo& array)
{
    return OfKind(array, ElementKind(array.Type));
}

const SMwEnum* FindScriptEnum(const CMwClassInfo& info, std::string_view name)
{
    for (const CMwClassInfo* at = &info; at; at = at->ParentInfo)
        for (const SMwMemberInfo& member : at->Members)
            if (member.Enum && member.Enum->Name == name) return member.Enum;
    return nullptr;
}
