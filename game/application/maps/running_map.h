#pragma once

#include "core/class_ids.h"
#include "core/nod.h"
#include "core/nod_link.h"
#include "core/text/text.h"
#include "system/crypto/digest.h"

#include <unordered_map>
#include <vector>

class CGameCtnApp;
class CMapItems;
class CSystemPackDesc;
struct SGameCtnMapOverrides;

// Returns what maps show here instead of their own content: what the server wants, or else the mods of the title.
SGameCtnMapOverrides GetMapOverrides(const CGameCtnApp& app);

// Returns the variables that scripts keep with the player. Each title has its own. Null without a profile.
CMwNodRef<CScriptTraitsPersistent> GetPlayerVariables(const CGamePlayerProfile* profile);

// The map that is played or edited. CGameCtnApp::SetChallenge creates and destroys this object. As long as it lives,
// the map is the current one, and has its grid, its models and the variables that scripts keep for it with the player.
// The scene of the map is destroyed before it.
class CRunningMap {
public:
    CRunningMap(CGameCtnApp& app, CGameCtnChallenge& map, bool isEdited);
    CRunningMap(const CRunningMap&) = delete;
    ~CRunningMap();

    // Adds the blocks and items of players that a macroblock was made with, where the catalogue has none of the same
    // name.
    void AddContents(const std::vector<CMwNodRef<CSystemPackDesc>>& contents);

    // Rebuilds the blocks whose signs or mod have arrived or been exchanged while the map is shown.
    void ShowNewContent();

    void BindVariables(); // gives the map the script variables of the current player

    const CMwNodRef<CGameCtnChallenge> Map;

private:
    void ReleaseVariables();
    bool HasChanged(CSystemPackDesc* content);

    CGameCtnApp& m_App;
    const std::unique_ptr<CMapItems> m_Items; // the blocks and items that come with the map
    CMwNodRef<CScriptTraitsPersistent> m_PlayerVariables;
    CFastString m_Id; // the map's id, under which the player's variables are kept
    struct SShown {
        CMwNodLink<CSystemPackDesc> Content; // a link, because another content may later get the same address in memory
        SSha256 Checksum = {};               // the checksum that was seen last; zeros: there was no file yet
    };
    std::unordered_map<const CSystemPackDesc*, SShown> m_Shown;
    u32 m_UpdateTime = 0;
};
