/*
 * Stores named values as integer, real or text, keeps numbers within their bounds, and finds a
 * value by its name. The list's chunk handles a count and then calls ArchiveBody on each entry,
 * which stores a version, the name and the type, and after them only the value that fits the type.
 * Start points add a place and a team in a chunk of their own.
 */
#include "game/map/attributes.h"

#include "core/archive.h"
#include "core/members/member_tags.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameAttribute) = {
    .ClassId = 0x030FD000,
    .Factory = MwNew<CGameAttribute>,
    .Members = {
        FIELD(Type),
        FIELD_AS(IntegerValue, Integer.Value, SET(SetIntegerValue)),
        FIELD_AS(IntegerMin, Integer.Min, SET(SetIntegerMin)),
        FIELD_AS(IntegerMax, Integer.Max, SET(SetIntegerMax)),
        FIELD_AS(RealValue, Real.Value, SET(SetRealValue)),
        FIELD_AS(RealMin, Real.Min, SET(SetRealMin)),
        FIELD_AS(RealMax, Real.Max, SET(SetRealMax)),
        FIELD(StringValue),
    },
    .Chunks = {{0x000, kReadOnly}},
};

MW_CLASS_TABLE(CGameAttributes) = {
    .ClassId = 0x030FE000,
    .Factory = MwNew<CGameAttributes>,
    .Members = {
        NODE(Attributes, CGameAttribute, .Access = kReadWrite | kRefusesNull, .ElementName = "Attribute"),
        METHOD(HasAttribute, "Name", "Result"),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& attributes, CClassicArchive& archive) {
            archive.DoCount(&attributes.Attributes, 9);
            for (CMwNodRef<CGameAttribute>& attribute : attributes.Attributes) {
                // ArchiveBody needs an object to read into, and FindAttribute follows each entry
                // without a check for null.
                if (!attribute) attribute = new CGameAttribute;
                attribute->ArchiveBody(archive);
            }
        }},
    },
};

MW_CLASS_TABLE(CGameAttributesStartPoint) = {
    .ClassId = 0x03074000,
    .Factory = MwNew<CGameAttributesStartPoint>,
    .Members = {
        FIELD(SpawnLoc),
        FIELD(Team),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& start, CClassicArchive& archive) {
            u32 version = 1;
            if (!CheckChunkVersion(archive, &version)) return;
            start.SpawnLoc.Archive(archive);
            if (version >= 1) archive.DoNat32(&start.Team);
        }},
    },
};
// clang-format on

template <class T> void CGameAttribute::SBounded<T>::SetMin(T value)
{
    Min = value;
    // With value 3 and bounds 0 and 5, a new minimum of 8 moves all three to 8, so the value still
    // lies within its bounds.
    Value = std::max(Value, value);
    Max = std::max(Max, value);
}

template <class T> void CGameAttribute::SBounded<T>::SetMax(T value)
{
    Max = value;
    Value = std::min(Value, value);
    Min = std::min(Min, value);
}

void CGameAttribute::ArchiveBody(CClassicArchive& archive)
{
    u8 version = 2;
    archive.DoNat8(&version);
    if (version >= 1) {
        // From version 1 on, the name is stored as text; version 0 has it as an id.
        CFastString name = archive.IsWriting ? Name.GetText() : CFastString();
        archive.DoString(&name);
        Name.SetText(name);
    } else
        Name.Archive(archive);
    archive.DoUncheckedEnum(&Type);
    switch (Type) {
    case EGameAttributeType::Integer:
        archive.DoInteger(&Integer.Value);
        // Before version 2 no bounds are stored, so they keep what they hold, which is 0 in a new
        // attribute.
        if (version < 2) return;
        archive.DoInteger(&Integer.Min);
        archive.DoInteger(&Integer.Max);
        break;
    case EGameAttributeType::Real:
        archive.DoReal(&Real.Value);
        if (version < 2) return;
        archive.DoReal(&Real.Min);
        archive.DoReal(&Real.Max);
        break;
    case EGameAttributeType::String:
        archive.DoString(&StringValue);
        break;
    }
}

CGameAttribute* CGameAttributes::FindAttribute(std::string_view name) const
{
    // The first of several equal names wins. Without a match the result is null, which
    // HasAttribute turns into false.
    for (const CMwNodRef<CGameAttribute>& attribute : Attributes)
        if (attribute->Name == CMwId(name)) return attribute.Get();
    return nullptr;
}
