#pragma once

#include "game/identifier.h"
#include "game/skin_ref.h"

class CGameCtnApp;
class CSystemPackDesc;

// A country, or another zone of the world. Its avatar and skins can stand in for those of players from there who have
// none of their own, or whose own ones must not be shown.
struct SGameCountry {
    struct SSkin {
        SGameCtnIdentifier Model;
        CMwNodRef<CSystemPackDesc> Pack;
        SGameSkinRef Ref; // the skin's name, and its checksum with the master server's signature
    };

    CFastStringInt Path; // the path of the country's zone; all zones below it belong to the country
    CMwNodRef<CSystemPackDesc> Avatar;
    CFastString AvatarSignedChecksum;
    u32 SignatureKey = 0; // number of the key that signed all files of the country
    std::vector<SSkin> Skins;
};

class CGameCountries {
public:
    void Load(); // from "NationsList.xml" in the shared folder or the data folder, whichever is newer

    // The following functions return null if there is no such country or skin.
    const SGameCountry* FindCountry(std::u16string_view zonePath) const;
    const SGameSkinRef* FindCountrySkin(std::u16string_view zonePath, const SGameCtnIdentifier& model) const;
    const SGameSkinRef* FindSkinInCountries(std::u16string_view name, const SGameCtnIdentifier& model) const;

private:
    std::vector<SGameCountry> m_Countries;
};
