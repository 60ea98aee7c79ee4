#pragma once

#include "core/nod.h"
#include "core/text/text.h"

class CPlugFileImg;
class CSystemData;
class TiXmlElement;

// A zone of the world in which players are ranked, or a group of players. Zones lie within each other:
// "World|Europe|France" is France in "World|Europe".
class CGameLeague : public CMwNod {
    MW_CLASS(CGameLeague, CMwNod)

    CFastStringInt GetPathAndName() const;
    void CopyFrom(const CGameLeague& other);
    bool ReadFromXml(const TiXmlElement& zone); // returns false if the zone has no name
    CPlugFileImg* GetLogoImage() const;         // null while there is no picture to show

    CFastStringInt Path, Name; // for France: "World|Europe" and "France"
    CFastStringInt Description;
    CFastString Login;
    u32 OnlinePlayersCount = 0, OnlineHostsCount = 0, MaxServerLevel = 0;
    bool IsGroup = false;
    CMwNodRef<CSystemData> Logo;

private:
    void ArchiveLogo(CClassicArchive& archive);
};

struct SZonePath {
    CFastStringInt Parent, Name;
};
SZonePath SplitZonePath(std::u16string_view path);
std::vector<CFastStringInt> ZonePathPrefixes(std::u16string_view path); // paths of all zones from the root to this one
CFastStringInt MakeDisplayablePath(std::u16string_view path);           // "World / Europe", in the player's language
