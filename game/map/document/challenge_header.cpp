/*
 * Copies facts about a map into small records, moves these records to or from an archive, and
 * describes the map as XML. Each Archive method serves both directions: it writes its newest
 * version number, or reads the number from the file, and this number then decides which fields
 * follow. The order of the fields is thus the file format and must not change. The XML summary
 * takes its times from the same summary record, and its size also limits the room for the picture
 * in WriteMapThumbnail.
 */
#include "game/map/document/challenge_header.h"

#include "core/archive_fields.h"
#include "core/log.h"
#include "core/text/format.h"
#include "core/text/xml_tree.h"
#include "game/map/document/challenge.h"
#include "system/engine.h"
#include "system/packs/pack_desc.h"
#include "system/paths.h"

// A map without parameters gets the default times and score. NbCheckpoints counts the finish too,
// so 3 entries in CheckpointCoords give 4. That list must be up to date before; see
// CGameCtnChallenge::UpdateCheckpointCoords.
SGameCtnChallengeSummary::SGameCtnChallengeSummary(const CGameCtnChallenge& map)
    : NeedUnlock(map.NeedUnlock), CopperPrice(map.CopperPrice), IsLapRace(map.IsLapRace),
      MapTypeCode(map.GetMapTypeCode()), CreatedWithEditorSimple(map.CreatedWithEditorSimple),
      NbCheckpoints(u32(map.CheckpointCoords.size()) + 1), NbLaps(map.IsLapRace ? map.NbLaps : 1)
{
    const CMwNodRef<CGameCtnChallengeParameters> parameters =
        map.ChallengeParameters ? map.ChallengeParameters : new CGameCtnChallengeParameters;
    SMedalTimes::operator=(*parameters);
    AuthorScore = parameters->AuthorScore;
}

void SGameCtnChallengeSummary::Archive(CClassicArchive& archive)
{
    // Clears values from an earlier load, so that fields which the read version lacks have their
    // defaults.
    if (!archive.IsWriting) *this = {};
    u8 version = 13;
    DoFields(archive, version);
    if (version < 3) DoFields(archive, IdentifierOfOldFiles, MapNameOfOldFiles);
    DoFields(archive, NeedUnlock);
    if (version >= 1) DoFields(archive, BronzeTime, SilverTime, GoldTime, AuthorTime);
    if (version == 2) DoFields(archive, Kind);
    if (version >= 4) DoFields(archive, CopperPrice);
    if (version >= 5) DoFields(archive, IsLapRace);
    if (version == 6) DoFields(archive, bool());
    if (version >= 7) DoFields(archive, MapTypeCode);
    // No member holds this value: it is read and dropped, or written as 0.
    if (version >= 9) DoFields(archive, u32());
    if (version >= 10) DoFields(archive, AuthorScore);
    if (version >= 11) {
        u32 bits = CreatedWithEditorSimple;
        DoFields(archive, bits);
        // Only the lowest bit counts, so a stored 3 gives true.
        CreatedWithEditorSimple = bits & 1;
    }
    if (version >= 12) DoFields(archive, bool());
    if (version >= 13) DoFields(archive, NbCheckpoints, NbLaps);
}

SGameCtnChallengeDescription::SGameCtnChallengeDescription(CGameCtnChallenge& map)
    : Identifier(map.Identifier), MapName(map.MapName), Kind(u8(map.GetKindFromValidation())),
      DecorationIdentifier(map.DecorationIdentifier), MapCoordOrigin(map.MapCoordOrigin),
      MapCoordTarget(map.MapCoordTarget), PackMask(map.GetPackMask()), MapType(map.GetMapType()),
      MapStyle(map.GetMapStyle()), TitleId(map.TitleId)
{
    const CGameCtnChallenge::SLightMapInfo lightMap = map.GetLightMapInfo();
    LightMapKey = lightMap.Key;
    LightMapVersion = u8(lightMap.Version);
}

void SGameCtnChallengeDescription::Archive(CClassicArchive& archive)
{
    if (!archive.IsWriting) *this = {};
    u8 version = 11;
    DoFields(archive, version, Identifier, MapName, Kind);
    if (version >= 1) {
        CFastString unused;
        DoFields(archive, bool());
        archive.DoRawString(&unused);
    }
    // Versions 0 and 1 name no decoration. Only its environment is filled in then, from the map's
    // own identifier; its id stays empty.
    if (version >= 2)
        DoFields(archive, DecorationIdentifier);
    else
        DecorationIdentifier.Collection = Identifier.Collection;
    if (version >= 3) DoFields(archive, MapCoordOrigin);
    // Version 3 has the origin only, so an origin of (1, 2) also gives the target (1, 2).
    if (version >= 4)
        DoFields(archive, MapCoordTarget);
    else
        MapCoordTarget = MapCoordOrigin;
    if (version >= 5) DoFields(archive, PackMask);
    if (version >= 6) DoFields(archive, MapType, MapStyle);
    // Files below version 10 may store the names with a script ending: "A.Script.txt" becomes "A",
    // and a name without this ending, such as "B", stays. Writing uses version 11 and skips this.
    if (version < 10) DropScriptEnding(MapType), DropScriptEnding(MapStyle);
    if (version == 7 || version == 8) DoFields(archive, bool());
    if (version >= 8) DoFields(archive, LightMapKey);
    if (version >= 9) DoFields(archive, LightMapVersion);
    if (version >= 11) DoFields(archive, TitleId);
}

void SGameCtnChallengeThumbnail::Archive(CClassicArchive& archive)
{
    constexpr u32 kMaxSize = 0x9FFFFF;
    u32 version = 1, size = u32(Jpeg.size());
    DoFields(archive, version);
    if (version != 1) return;
    DoFields(archive, size);
    // When reading, stops before any buffer is made for a picture above this limit.
    if (size > kMaxSize) return;
    archive.DoFixedText("<Thumbnail.jpg>");
    if (!archive.IsWriting) {
        // The size comes from the file, so it is held against the bytes left before Jpeg grows to
        // it. DoData needs the buffer at its full size.
        archive.CheckBytesLeft(size);
        Jpeg.resize(size);
    }
    archive.DoData(Jpeg.data(), size);
    archive.DoFixedText("</Thumbnail.jpg>");
    archive.DoFixedText("<Comments>");
    DoFields(archive, Comments);
    archive.DoFixedText("</Comments>");
}

void WriteMapThumbnail(CGameCtnChallenge& map, CClassicArchive& archive)
{
    constexpr size_t kMaxHeader = 0x200000, kSmallChunks = 0x10000;
    SGameCtnChallengeThumbnail thumbnail{ map.ThumbnailJpeg, map.Comments };
    // Estimates what the rest of the header takes, with 0x10000 bytes set aside for its small
    // chunks. If comments and XML take 4,464 bytes, this is 70,000, and the picture may have up to
    // 2,097,152 - 70,000 = 2,027,152 bytes.
    const size_t others = ToStoredText(map.Comments).size() + MakeMapXmlSummary(map).size() + kSmallChunks;
    if (thumbnail.Jpeg.size() + others > kMaxHeader) {
        Log("[Map] The map is saved without its picture, which is too large.");
        thumbnail.Jpeg.clear();
    }
    thumbnail.Archive(archive);
}

namespace {

CFastString Encode(const CFastString& text)
{
    CFastString xml;
    XmlAppendEncoded(xml, text);
    return xml;
}
CFastString Encode(std::u16string_view text) { return Encode(ToUtf8(text)); }

// Returns an XML attribute, or an empty text if its value is empty. The caller writes the blanks around it in both
// cases.
CFastString Attribute(const char* name, const CFastString& encoded)
{
    return encoded.empty() ? CFastString() : Format("%s=\"%s\"", name, encoded.c_str());
}

// Returns the name that the XML summary of a map uses for its environment. For two environments, this is a former name.
CFastString GetEnvironmentName(CMwId collection)
{
    const std::string_view name = GetCollectionName(collection);
    return CFastString(name == "Orvast" ? "Tharn" : name == "Fenlow" ? "Brevik" : name);
}

CFastString MakeDependencies(const CGameCtnChallenge& map)
{
    CFastString xml;
    // CollectPacks lists a pack once, so each gets one element.
    for (const auto& pack : map.CollectPacks()) {
        xml += "<dep file=\"" + Encode(pack->Name) + '"';
        if (!pack->Url.empty()) xml += " url=\"" + Encode(pack->Url) + '"';
        xml += "/>";
    }
    return xml;
}

} // namespace

CFastString MakeMapXmlSummary(CGameCtnChallenge& map)
{
    const u32 lightMapVersion = map.GetLightMapInfo().Version;
    const SGameCtnChallengeSummary summary(map);
    const CFastString mod = map.ModPackDesc ? Encode(PathGetFileNameNoExt(map.ModPackDesc->Name)) : CFastString();
    // The Encode results behind the c_str() calls are temporaries that live until the end of the
    // whole statement, long enough for Format to read them.
    CFastString xml = Format("<header type=\"map\" exever=\"%s\" exebuild=\"%s\" title=\"%s\" lightmap=\"%d\">",
                             CSystemEngine::s_Version.c_str(), CSystemEngine::kBuildDate,
                             Encode(map.TitleId.GetText(true)).c_str(), lightMapVersion);
    xml += Format("<ident uid=\"%s\" name=\"%s\" author=\"%s\" authorzone=\"%s\"/>",
                  Encode(map.Identifier.Id.GetText()).c_str(), Encode(map.MapName).c_str(),
                  Encode(map.Identifier.Author.GetText()).c_str(), Encode(map.Author.ZonePath).c_str());
    // The lap count is 0 for a map without laps, where the summary record has 1. Attributes
    // without a value vanish but leave their blanks.
    xml += Format("<desc envir=\"%s\" %s type=\"%s\" %s %s validated=\"%d\" nblaps=\"%d\" displaycost=\"%d\" %s />",
                  GetEnvironmentName(map.Identifier.Collection).c_str(),
                  Attribute("mood", Encode(map.GetMoodName())).c_str(), map.IsRaceMapType() ? "Race" : "Script",
                  Attribute("maptype", Encode(map.GetMapType())).c_str(),
                  Attribute("mapstyle", Encode(map.GetMapStyle())).c_str(), map.IsValidated(),
                  map.IsLapRace ? map.NbLaps : 0, map.CopperPrice, Attribute("mod", mod).c_str());
    xml += Format("<times bronze=\"%d\" silver=\"%d\" gold=\"%d\" authortime=\"%d\" authorscore=\"%d\"/>",
                  summary.BronzeTime, summary.SilverTime, summary.GoldTime, summary.AuthorTime, summary.AuthorScore);
    return xml + "<deps>" + MakeDependencies(map) + "</deps></header>";
}
