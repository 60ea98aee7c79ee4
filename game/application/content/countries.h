#pragma once

#include "game/identifier.h"
#include "game/skin_ref.h"

class CGameCtnApp;
class CSystemPackDesc;

// A country, or a part of one, with what its players show as long as they have not chosen anything themselves.
struct SGameCountry {
    struct SSkin {
        SGameCtnIdentifier Model;
        CMwNodRef<CSystemPackDesc> Pack;
        SGameSkinRef Ref; // as the master server signed it
    };

    CFastStringInt Path; // of its zone; the zones below belong to it
    CMwNodRef<CSystemPackDesc> Avatar;
    CFastString AvatarSignedChecksum;
    u32 SignatureKey = 0; // of all its files
    std::vector<SSkin> Skins;
};

class CGameCountries {
public:
    void Load(); // from "NationsList.xml", of the user or of the data, whichever is newer

    // Null for none.
    const SGameCountry* FindCountry(std::u16string_view zonePath) const;
    const SGameSkinRef* FindCountrySkin(std::u16string_view zonePath, const SGameCtnIdentifier& model) const;
    const SGameSkinRef* FindSkinInCountries(std::u16string_view name, const SGameCtnIdentifier& model) const;

private:
    std::vector<SGameCountry> m_Countries;
};
