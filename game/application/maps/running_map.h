#pragma once

#include "core/class_ids.h"
#include "core/nod.h"
#include "core/nod_link.h"
#include "core/text/text.h"
#include "system/crypto/digest.h"

#include <unordered_map>
#include <vector>

class CGameCtnApp;
class CInstalledMapItems;
class CSystemPackDesc;
struct SGameCtnMapOverrides;

// Returns the mods and the music that the server gives to maps. If the server gives no mods, those of the title count.
SGameCtnMapOverrides GetMapOverrides(const CGameCtnApp& app);

// Returns the variables that scripts keep with the player. Each title has its own variables. Returns null without a
// profile.
CMwNodRef<CScriptTraitsPersistent> GetPlayerVariables(const CGamePlayerProfile* profile);

// The current map, while it is played, edited or only shown. CGameCtnApp::SetChallenge creates and destroys this
// object. As long as this object lives, the map has its grid, its models and the variables that scripts keep for it
// with the player. The destructor also destroys the scene of the map.
class CRunningMap {
public:
    CRunningMap(CGameCtnApp& app, CGameCtnChallenge& map, bool isForEditor);
    CRunningMap(const CRunningMap&) = delete;
    ~CRunningMap();

    // Adds the blocks and items of players that a macroblock was made with, where the catalogue has none of the same
    // name.
    void AddCustomBlocksAndItems(const std::vector<CMwNodRef<CSystemPackDesc>>& contents);

    // Rebuilds the blocks whose signs or mod have arrived or been exchanged while the map is shown.
    void ShowNewContent();

    void BindVariables(); // gives the map the script variables of the current player

    const CMwNodRef<CGameCtnChallenge> Map;
    // Set if blocks or items of the map are missing on this machine. Runs do not count then, because the course may be
    // easier.
    bool AreModelsMissing = false;

private:
    void ReleaseVariables();
    bool NoteChecksum(CSystemPackDesc* content);

    CGameCtnApp& m_App;
    // the blocks and items that came with the map or with a macroblock
    const std::unique_ptr<CInstalledMapItems> m_CustomItems;
    CMwNodRef<CScriptTraitsPersistent> m_PlayerVariables;
    // The id under which the player's variables for the map are kept. The map itself may have got another id since.
    CFastString m_VariablesId;
    struct SShown {
        CMwNodLink<CSystemPackDesc> Content; // a link, because another content may later get the same address in memory
        SSha256 Checksum = {};               // the checksum that was seen last; zeros: there was no file yet
    };
    std::unordered_map<const CSystemPackDesc*, SShown> m_Shown;
    u32 m_UpdateTime = 0;
};
