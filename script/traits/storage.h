#pragma once

#include "script/machine/value.h"

class CClassicArchive;

enum class EScriptTraitKind : u8 { Local, Persistent, NetRead, NetWrite, Metadata };

// Each table of types has its own objects for the types. ImportScriptType returns the object that `types` has for the
// same type. ImportScriptValue returns a copy of `value` for another table: `valueType` is the type of `value`, and
// `targetType` the object that the other table has for it. The caller must release the copy.
const SScriptType* ImportScriptType(CScriptTypes& types, const SScriptType& type);
SScriptSlot ImportScriptValue(const SScriptType& targetType, const SScriptType& valueType, const SScriptSlot& value);
bool AreSameScriptTypes(const SScriptType& a, const SScriptType& b);
bool IsPersistable(const SScriptType& type);

// Variables that scripts have declared for an object, with their values.
class CScriptTraitStorage {
public:
    struct SVariable {
        CFastString Name;
        const SScriptType* Type;
        SScriptSlot Value;
        u64 RoughSize = 0; // in bytes
    };

    explicit CScriptTraitStorage(u32 limit = 0) : Limit(limit) {}
    CScriptTraitStorage(const CScriptTraitStorage&) = delete;
    ~CScriptTraitStorage() { Clear(); }

    const SVariable* Find(std::string_view name) const;
    // Adds a variable, or gives it another type and value. Returns false, and changes nothing, if the variables would
    // take too much room.
    bool Set(const CFastString& name, const SScriptType& type, const SScriptSlot& value);
    // Takes over the variables and the Limit of `other`, in place of its own. Returns false, and leaves this
    // storage empty, if there is too little memory.
    bool CopyFrom(const CScriptTraitStorage& other);
    void Clear();
    // With `makesTextsSafe`, changes the texts that it reads so that scripts can put them into pages: other players may
    // have typed them.
    void Archive(CClassicArchive& archive, bool makesTextsSafe = false);
    // Skips one variable in the form of version 0. The first of its two names must have been read.
    static void SkipOldVariable(CClassicArchive& archive);

    // Returns bytes that are equal for storages with the same names and values in the same order. Variables that only
    // have their default value do not count.
    std::vector<u8> GetBytesToCompare() const;
    u32 GetWriteCount() const { return m_WriteCount; }

    const std::vector<SVariable>& GetVariables() const { return m_Variables; }
    u32 GetCount() const { return u32(m_Variables.size()); }
    // how much of Limit is used, in bytes; a character counts as one, the elements of arrays as none
    u32 GetTotalCost() const;

    u32 Limit; // how much Set lets the variables use (see GetTotalCost); 0: any amount

private:
    std::vector<SVariable> m_Variables;
    CScriptTypes m_Types;
    u32 m_WriteCount = 0;
};

// The storages in which an object keeps the variables that scripts declare for it: see CMwNod::GetScriptTraits. A
// storage is null while the object cannot have variables of that kind.
struct SScriptTraitsSet {
    CScriptTraitStorage Local;
    CScriptTraitStorage *Persistent = nullptr, *NetRead = nullptr, *NetWrite = nullptr, *Metadata = nullptr;

    CScriptTraitStorage* Get(EScriptTraitKind kind)
    {
        CScriptTraitStorage* const storages[] = { &Local, Persistent, NetRead, NetWrite, Metadata };
        return storages[u32(kind)];
    }
};
