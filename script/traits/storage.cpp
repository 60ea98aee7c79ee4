/*
 * Keeps named variables with their script types and values, and reads and writes them as bytes.
 * Set imports the caller's type into the storage's own table and then copies the value, so what it
 * keeps does not depend on the caller's table. Archive passes each variable through ArchiveType
 * and then ArchiveValue, which serve both directions and so keep reading and writing in the same
 * order. Limit is checked in Set, not while loading. The table of types must outlive the values
 * that use it.
 */
#include "script/traits/storage.h"

#include "core/archive_fields.h"
#include "core/known_version.h"
#include "core/text/user_text.h"

#include <algorithm>

using Type = EScriptType;

const SScriptType* ImportScriptType(CScriptTypes& types, const SScriptType& type)
{
    // The element and key types are imported first, because the pointers in `type` lead to objects
    // of another table.
    SScriptType imported = type;
    if (type.Value) imported.Value = ImportScriptType(types, *type.Value);
    if (type.Key) imported.Key = ImportScriptType(types, *type.Key);
    return types.Get(imported);
}

bool AreSameScriptTypes(const SScriptType& a, const SScriptType& b)
{
    if (a.Kind == Type::Array && b.Kind == Type::Array)
        return AreSameScriptTypes(*a.Value, *b.Value) && AreSameScriptTypes(*a.Key, *b.Key);
    return a == b;
}

bool IsPersistable(const SScriptType& type)
{
    if (type.Kind == Type::Array)
        return IsPersistable(*type.Value) && (type.Key->Kind == Type::Void || IsPersistable(*type.Key));
    return type.Kind == Type::Boolean || type.Kind == Type::Integer || type.Kind == Type::Real ||
           type.Kind == Type::Text || type.IsVector();
}

// An array refers to the object of its type, and each table has another object for it. So arrays are copied, with the
// arrays inside them. Texts are shared.
SScriptSlot ImportScriptValue(const SScriptType& targetType, const SScriptType& valueType, const SScriptSlot& value)
{
    SScriptSlot copy = value;
    if (valueType.Kind != Type::Array) {
        if (valueType.HasPayload()) Retain(copy.Payload);
        return copy;
    }
    copy.Payload = nullptr;
    auto* const array = new SScriptArray(targetType);
    SetPayload(copy, array);
    const auto& source = static_cast<const SScriptArray&>(*value.Payload);
    try {
        for (u32 i = 0; i < source.Count(); ++i) {
            SScriptSlot item = ImportScriptValue(*targetType.Value, *valueType.Value, source.Values[i]);
            // The guards give up this round's references to the item and the key, also if the next
            // import or Add throws.
            const CScriptSlotGuard ofItem(item, *targetType.Value);
            SScriptSlot key{ .Integers = {} };
            if (!valueType.IsList()) key = ImportScriptValue(*targetType.Key, *valueType.Key, source.Keys[i]);
            const CScriptSlotGuard ofKey(key, *targetType.Key);
            array->Add(item, key);
        }
    } catch (...) {
        Release(array);
        throw;
    }
    return copy;
}

namespace {

// Each level of an array adds the cost of its key type, also for the Void key of a list: Integer[]
// costs 4 + 4 = 8, and Integer[][] costs 4 + 8 = 12.
u32 CostOf(const SScriptType& type) { return type.Kind == Type::Array ? CostOf(*type.Key) + CostOf(*type.Value) : 4; }

u32 CostOf(const SScriptType& type, const SScriptSlot& value)
{
    switch (type.Kind) {
    case Type::Boolean:
    case Type::Integer:
    case Type::Real:
        return 4;
    case Type::Text:
        return u32(TextOf(value).size());
    case Type::Vec2:
        return 8;
    case Type::Vec3:
    case Type::Int3:
        return 12;
    default:
        return 0;
    }
}

// Unlike CostOf, this includes the elements of arrays, with 4 bytes more for each value visited:
// an Integer adds 8, and a text of 10 characters adds 14.
u64 SizeOf(const SScriptType& type, const SScriptSlot& value)
{
    u64 size = 0;
    ForEachScriptValue(type, value, [&](const auto& type, const auto& value) { size += 4 + CostOf(type, value); });
    return size;
}

const SScriptType* ArchiveType(CClassicArchive& archive, CScriptTypes& types, const SScriptType* type, u32 depth = 0)
{
    constexpr u32 kMaxDepth = 100;
    u32 kind = type ? u32(type->Kind) : 0;
    archive.DoNat32(&kind);
    if (depth > kMaxDepth) archive.ThrowCorrupted("script type");
    if (kind != u32(Type::Array)) {
        // A kind beyond Ident is looked up as Void, which is not persistable, so reading it ends
        // in the error for newer programs. A stored 0 passes here, because lists have it as their
        // key type; the callers check the whole type with IsPersistable.
        const SScriptType* const own = types.Get(Type(kind <= u32(Type::Ident) ? kind : 0));
        if (!archive.IsWriting && kind != 0 && !IsPersistable(*own))
            archive.ThrowCorrupted("A script value has a type that only a newer program can load", kNewerVersionCode);
        return own;
    }
    // The key type has a statement of its own, because it comes first in the bytes and C++ does
    // not fix the order in which arguments are evaluated.
    const SScriptType* const key = ArchiveType(archive, types, type ? type->Key : nullptr, depth + 1);
    return types.Array(ArchiveType(archive, types, type ? type->Value : nullptr, depth + 1), key);
}

// `value` must already hold a value of `type`, since texts and arrays are reached through its
// payload. A kind without a case of its own is taken for an array, so callers that read check
// IsPersistable first.
void ArchiveValue(CClassicArchive& archive, const SScriptType& type, SScriptSlot& value, bool makesTextsSafe)
{
    switch (type.Kind) {
    case Type::Boolean: {
        bool flag = value.Word != 0;
        archive.DoBool(&flag);
        value.Word = flag;
        break;
    }
    case Type::Integer:
        archive.DoInteger(&value.Integer);
        break;
    case Type::Real:
        archive.DoReal(&value.Real);
        break;
    case Type::Text: {
        CFastStringInt text = TextOf(value);
        archive.DoStringInt(&text);
        if (archive.IsWriting) break;
        if (makesTextsSafe) MakeSafeForPages(text);
        SetPayload(value, new SScriptText(std::move(text)));
        break;
    }
    case Type::Vec2:
    case Type::Vec3:
        for (u32 i = 0; i < (type.Kind == Type::Vec2 ? 2 : 3); ++i) archive.DoReal(&value.Reals[i]);
        break;
    case Type::Int3:
        for (s32& component : value.Integers) archive.DoInteger(&component);
        break;
    default: {
        auto& array = static_cast<SScriptArray&>(*value.Payload);
        u32 count = array.Count();
        archive.DoNat32(&count);
        // The product is taken in 64 bits: with 32 bits, a count of 0x40000000 would wrap to 0 and
        // pass.
        if (!archive.IsWriting) archive.CheckBytesLeft(4 * u64(count)); // an element takes at least 4 bytes
        for (u32 i = 0; i < count; ++i) {
            SScriptSlot key{ .Integers = {} }, item = key;
            if (archive.IsWriting) {
                if (!type.IsList()) ArchiveValue(archive, *type.Key, array.Keys[i], makesTextsSafe);
                ArchiveValue(archive, *type.Value, array.Values[i], makesTextsSafe);
                continue;
            }
            if (!type.IsList()) key = DefaultScriptValue(*type.Key);
            const CScriptSlotGuard ofKey(key, *type.Key);
            if (!type.IsList()) ArchiveValue(archive, *type.Key, key, makesTextsSafe);
            item = DefaultScriptValue(*type.Value);
            const CScriptSlotGuard ofItem(item, *type.Value);
            ArchiveValue(archive, *type.Value, item, makesTextsSafe);
            array.Add(item, key);
        }
    }
    }
}

} // namespace

// The result points into m_Variables, so it becomes invalid when Set adds a variable or Clear
// runs.
const CScriptTraitStorage::SVariable* CScriptTraitStorage::Find(std::string_view name) const
{
    const auto found = std::ranges::find(m_Variables, name, &SVariable::Name);
    return found == m_Variables.end() ? nullptr : &*found;
}

u32 CScriptTraitStorage::GetTotalCost() const
{
    u32 used = 0;
    for (const SVariable& variable : m_Variables)
        used += CostOf(*variable.Type) + CostOf(*variable.Type, variable.Value);
    return used;
}

bool CScriptTraitStorage::Set(const CFastString& name, const SScriptType& type, const SScriptSlot& value)
{
    // The most bytes that all values together may take if there is a Limit. They need a limit of their own, because
    // Limit does not count the elements of arrays.
    constexpr u64 kMaxSize = 1 << 20;
    const SVariable* const known = Find(name);
    const u64 ownSize = SizeOf(type, value);
    if (Limit != 0) {
        const u32 former = known ? CostOf(*known->Type) + CostOf(*known->Type, known->Value) : 0;
        u64 size = ownSize;
        for (const SVariable& other : m_Variables)
            if (&other != known) size += other.RoughSize;
        // The former cost of the same variable is taken off, so a replacement pays only for the
        // difference. Reaching Limit exactly is allowed: a single Vec2 costs 4 + 8 = 12 and fits a
        // Limit of 12.
        if (GetTotalCost() - former + u64(CostOf(type)) + CostOf(type, value) > Limit || size > kMaxSize) return false;
    }
    // The copy is complete before the variable is touched. So a failed import leaves the former
    // value in place, and `value` may even be the variable's own value, which is released below.
    const SScriptType* const own = ImportScriptType(m_Types, type);
    const SScriptSlot copy = ImportScriptValue(*own, type, value);
    SVariable& variable =
        known ? m_Variables[size_t(known - m_Variables.data())] : m_Variables.emplace_back(SVariable{ name, own, {} });
    if (known && variable.Type->HasPayload()) Release(variable.Value.Payload);
    variable.Type = own;
    variable.Value = copy;
    variable.RoughSize = ownSize;
    ++m_WriteCount;
    return true;
}

bool CScriptTraitStorage::CopyFrom(const CScriptTraitStorage& other)
{
    Clear();
    // Without a Limit, Set also accepts variables that exceed it, which `other` may hold because
    // Archive does not check it.
    Limit = 0;
    try {
        for (const SVariable& variable : other.m_Variables) Set(variable.Name, *variable.Type, variable.Value);
    } catch (const SScriptFailure&) {
        Clear();
    }
    Limit = other.Limit;
    return GetCount() == other.GetCount();
}

void CScriptTraitStorage::Clear()
{
    // HasPayload reads the type objects in m_Types, so the payloads are released before the table
    // is reset.
    for (const SVariable& variable : m_Variables)
        if (variable.Type->HasPayload()) Release(variable.Value.Payload);
    m_Variables.clear();
    m_Types = {};
    ++m_WriteCount;
}

std::vector<u8> CScriptTraitStorage::GetBytesToCompare() const
{
    const auto save = [](const SScriptType& type, SScriptSlot value) {
        CClassicBufferMemory buffer;
        CClassicArchive writer(buffer, CClassicArchive::Writes);
        ArchiveValue(writer, type, value, false);
        return std::move(buffer.Bytes);
    };
    std::vector<u8> content;
    // Values are compared in their saved form, because the slots of equal texts or arrays may hold
    // different pointers. An Integer A = 5 adds the bytes 41 00 05 00 00 00, where the first zero
    // byte ends the name.
    for (const auto& [name, type, value, size] : m_Variables) {
        SScriptSlot nothing = DefaultScriptValue(*type);
        const CScriptSlotGuard guard(nothing, *type);
        const std::vector<u8> bytes = save(*type, value);
        if (bytes == save(*type, nothing)) continue;
        content.insert(content.end(), name.c_str(), name.c_str() + name.size() + 1);
        content.insert(content.end(), bytes.begin(), bytes.end());
    }
    return content;
}

void CScriptTraitStorage::Archive(CClassicArchive& archive, bool makesTextsSafe)
{
    u32 count = GetCount();
    archive.DoNat32(&count);
    if (!archive.IsWriting) {
        // A variable takes at least 12 bytes: 4 for the length of its name, 4 for its type and 4
        // for its value. The check comes before Clear, so a count that is too large leaves the
        // former variables in place.
        archive.CheckBytesLeft(12 * u64(count));
        Clear();
    }
    for (u32 i = 0; i < count; ++i) {
        CFastString name = archive.IsWriting ? m_Variables[i].Name : CFastString();
        archive.DoString(&name);
        const SScriptType* const type =
            ArchiveType(archive, m_Types, archive.IsWriting ? m_Variables[i].Type : nullptr);
        if (archive.IsWriting) {
            ArchiveValue(archive, *type, m_Variables[i].Value, makesTextsSafe);
            continue;
        }
        if (!IsPersistable(*type)) archive.ThrowCorrupted("script type");
        try {
            // The variable joins the list before its value is read, so that Clear can release the
            // value if reading fails halfway. RoughSize can only be computed afterwards.
            m_Variables.push_back({ name, type, DefaultScriptValue(*type) });
            ArchiveValue(archive, *type, m_Variables.back().Value, makesTextsSafe);
            m_Variables.back().RoughSize = SizeOf(*type, m_Variables.back().Value);
        } catch (const SScriptFailure&) { // there is not enough memory for the value
            archive.ThrowCorrupted("script value");
        }
    }
}

void CScriptTraitStorage::SkipOldVariable(CClassicArchive& archive)
{
    DoFields(archive, CFastString());
    // The table is declared before the guard and so outlives it; the guard needs the type to
    // release the value.
    CScriptTypes types;
    const SScriptType* const type = ArchiveType(archive, types, nullptr);
    if (!IsPersistable(*type)) archive.ThrowCorrupted("script type");
    try {
        SScriptSlot value = DefaultScriptValue(*type);
        const CScriptSlotGuard guard(value, *type);
        ArchiveValue(archive, *type, value, false);
    } catch (const SScriptFailure&) { // thrown if there is not enough memory for the value
        archive.ThrowCorrupted("script value");
    }
}
