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

// What maps wear here: as the server wants it, else as the title does.
SGameCtnMapOverrides GetMapOverrides(const CGameCtnApp& app);

// What scripts keep with the player here: each title has its own. Null without a profile.
CMwNodRef<CScriptTraitsPersistent> GetPlayerVariables(const CGamePlayerProfile* profile);

// The map that is played or edited, from its start to its end: CGameCtnApp::SetChallenge makes it and lets it go. For
// as long it is the current one, and has its grid, its models and the variables that scripts keep for it with the
// player. Its scene goes before it.
class CRunningMap {
public:
    CRunningMap(CGameCtnApp& app, CGameCtnChallenge& map, bool isEdited);
    CRunningMap(const CRunningMap&) = delete;
    ~CRunningMap();

    // Blocks and items of others that a macroblock was made with: the map has them from now on, where the user has
    // none.
    void TakeContents(const std::vector<CMwNodRef<CSystemPackDesc>>& contents);

    // Signs and the mod of the map may come, or be exchanged, while it is shown: what wears them is built anew.
    void ShowNewContent();

    void TieVariables(); // to who sits here now

    const CMwNodRef<CGameCtnChallenge> Map;

private:
    void ReleaseVariables();
    bool HasChanged(CSystemPackDesc* content);

    CGameCtnApp& m_App;
    const std::unique_ptr<CMapItems> m_Items; // that others have made
    CMwNodRef<CScriptTraitsPersistent> m_PlayerVariables;
    CFastString m_Id; // under which the player has them
    struct SShown {
        CMwNodLink<CSystemPackDesc> Content; // a later one may get its place in memory
        SSha256 Checksum = {};               // zeros: it was not here yet
    };
    std::unordered_map<const CSystemPackDesc*, SShown> m_Shown;
    u32 m_UpdateTime = 0;
};
