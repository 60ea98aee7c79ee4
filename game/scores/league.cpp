/*
 * Describes a zone or group, reads it from XML or an archive, and takes apart the paths that place
 * zones within each other. A path joins names with '|', from the root down. SplitZonePath
 * separates the last name from its parent, and ZonePathPrefixes lists each step on the way.
 */
#include "game/scores/league.h"

#include "core/chunk_rows.h"
#include "core/members/member_tags.h"
#include "core/text/i18n.h"
#include "game/scores/logo.h"
#include "system/packs/data.h"
#include "xml/fields.h"

MW_CLASS_TABLE(CGameLeague) = {
    .ClassId = 0x0308E000,
    .Factory = MwNew<CGameLeague>,
    .MemberTags = kReadOnlyForScripts | kUserText,
    .Members = {
        FIELD(Path, .Access = kRead),
        FIELD(Name, .Access = kRead),
        FIELD(Description),
        FIELD(Login, .Access = kRead),
        FIELD(OnlinePlayersCount),
        FIELD(OnlineHostsCount),
        FIELD(MaxServerLevel),
        FIELD(IsGroup),
        NODE(Logo, CSystemData, .Tags = kForTools),
    },
    .Chunks = {
        {0x001, kSaved | kSkippable, VERSIONED(0, {
            DoFields(archive, it.Path, it.Name, it.Description, it.Login, it.OnlinePlayersCount, it.OnlineHostsCount,
                     it.MaxServerLevel, it.IsGroup);
            it.ArchiveLogo(archive);
        })},
    },
};

void CGameLeague::ArchiveLogo(CClassicArchive& archive)
{
    // Reading fills a new object, because CopyFrom lets several leagues share one logo. When
    // writing without a logo, an empty object goes out instead, so the layout stays the same.
    CMwNodRef<CSystemData> logo = archive.IsWriting && Logo ? Logo : new CSystemData;
    logo->ArchiveUrl(archive);
    // An empty URL is the stored form of having no logo.
    if (!archive.IsWriting) Logo = logo->Url.empty() ? nullptr : logo;
}

// A root zone has no path, and gives "World" rather than "|World".
CFastStringInt CGameLeague::GetPathAndName() const { return Path.empty() ? Name : Path + u'|' + Name; }

void CGameLeague::CopyFrom(const CGameLeague& other)
{
    Path = other.Path;
    Name = other.Name;
    Description = other.Description;
    Login = other.Login;
    OnlinePlayersCount = other.OnlinePlayersCount;
    OnlineHostsCount = other.OnlineHostsCount;
    MaxServerLevel = other.MaxServerLevel;
    IsGroup = other.IsGroup;
    Logo = other.Logo;
}

bool CGameLeague::ReadFromXml(const TiXmlElement& zone)
{
    const CXmlShortNameChildFields fields(zone);
    // The name is checked before anything is assigned, so a failed read leaves the league as it
    // was.
    if (fields.TextInt("n").empty()) return false;
    Path = fields.TextInt("p");
    Name = fields.TextInt("n");
    Description = fields.TextInt("d");
    Login = fields.Text("l");
    OnlinePlayersCount = fields.Number("a");
    OnlineHostsCount = fields.Number("b");
    MaxServerLevel = fields.Number("m");
    IsGroup = fields.Flag("g");
    Logo = MakeLogo(fields.Text("u"));
    return true;
}

CPlugFileImg* CGameLeague::GetLogoImage() const { return ::GetLogoImage(Logo.Get()); }

SZonePath SplitZonePath(std::u16string_view path)
{
    // For "World|Europe|France" the last bar is at 12, which gives "World|Europe" and "France".
    // "World" has no bar and gets an empty parent.
    const size_t bar = path.rfind(u'|');
    if (bar == path.npos) return { {}, CFastStringInt(path) };
    return { CFastStringInt(path.substr(0, bar)), CFastStringInt(path.substr(bar + 1)) };
}

std::vector<CFastStringInt> ZonePathPrefixes(std::u16string_view path)
{
    std::vector<CFastStringInt> prefixes;
    for (size_t end = 0; !path.empty() && end != path.npos;) {
        // For "World|Europe|France", `end` becomes 5, then 12, then npos, which yields "World",
        // "World|Europe" and the whole path, and ends the loop.
        end = path.find(u'|', end == 0 ? 0 : end + 1);
        prefixes.emplace_back(path.substr(0, end));
    }
    return prefixes;
}

CFastStringInt MakeDisplayablePath(std::u16string_view path)
{
    CFastStringInt text;
    for (const CFastStringInt& name : Split(path, u"|", false)) {
        if (!text.empty()) text += u" / ";
        // Each name is translated by itself: "World|Europe" looks up "|Zone|World" and
        // "|Zone|Europe".
        text += CClassicI18n::s_Instance.Translate(u"|Zone|" + name);
    }
    return text;
}
