#include "script/type.h"

#include "core/class_registry.h"
#include "core/members/member_kind.h"

bool SScriptType::IsAssignableTo(const SScriptType& target) const
{
    if (this == &target) return true;
    if (Kind != target.Kind) return false;
    if (Kind == EScriptType::Class)
        return ClassId == 0 || target.ClassId == 0 || IsClassIdKindOf(ClassId, target.ClassId);
    if (Kind == EScriptType::Array) return Value->IsAssignableTo(*target.Value) && Key->IsAssignableTo(*target.Key);
    return *this == target;
}

// Returns true if `array` can be searched by a value of this type. Lists of objects are also searched by an object or
// its name.
bool SScriptType::CanIndex(const SScriptType& array) const
{
    if (!array.IsList()) return IsAssignableTo(*array.Key);
    return Kind == EScriptType::Integer ||
           (array.Value->Kind == EScriptType::Class && (Kind == EScriptType::Class || Kind == EScriptType::Text));
}

const SScriptType* CScriptTypes::OfKind(EMwParam kind, u32 classId)
{
    switch (kind) {
    case EMwParam::Bool:
        return Get(EScriptType::Boolean);
    case EMwParam::Class:
        return Class(classId);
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
    if (!IsList(member.Type)) return OfKind(member.Type, member.TargetClass());
    const bool isCategorized = u32(member.Type) == u32(ElementKind(member.Type)) + 3;
    return isCategorized ? nullptr : Get({ .Kind = EScriptType::ParamArray, .Member = &member });
}

const SScriptType* CScriptTypes::OfElement(const SMwMemberInfo& array)
{
    return OfKind(ElementKind(array.Type), array.TargetClass());
}

// Returns the type that an argument has in scripts, or null if scripts cannot pass it. The only lists that they can
// pass are buffers of integers, reals and texts.
const SScriptType* CScriptTypes::OfArgument(const SMwArgType& argument)
{
    if (argument.Type == EMwParam::Enum) return Get({ .Kind = EScriptType::Enum, .Enum = argument.Enum });
    const EMwParam element = ElementKind(argument.Type);
    if (element == argument.Type) return OfKind(argument.Type, argument.Target);
    const bool isBuffer = u32(argument.Type) == u32(element) + 2;
    const bool isKnown = element == EMwParam::Integer || element == EMwParam::Real || element == EMwParam::StringInt;
    return isBuffer && isKnown ? List(OfKind(element, 0)) : nullptr;
}
