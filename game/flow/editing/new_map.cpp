// What a new map begins with.
#include "game/application/ctn_app.h"
#include "game/application/maps/choices.h"
#include "game/application/maps/load.h"
#include "game/application/maps/translated.h"
#include "game/dialogs/editing/map_choices.h"
#include "game/flow/local_play.h"
#include "game/flow/main_loop.h"
#include "game/map/document/challenge.h"
#include "game/titles/title.h"
#include "system/fid.h"

using FMap = CMwNodRef<CGameCtnChallenge>;

// As if nobody had saved or driven it yet.
static void BecomeNew(const CGameCtnApp& app, CGameCtnChallenge& map)
{
    constexpr u32 kNone = CGameCtnChallengeParameters::kNone;
    // Unties the map from the file it was loaded from, which stays the title's starting point for
    // other new maps.
    if (map.Fid) map.Fid->UnlinkNod();
    map.MapInfo = {};
    map.Identifier.Id = {};
    map.MapName = Translated(u"|Map|Unnamed");
    map.TitleId = app.GetCurrentTitleId();
    map.SetAuthorInfo(GetAuthorIdentity(app));
    // Times that came with the loaded map must not count for the new one.
    map.TargetTime = kNone;
    map.SetAuthorResult(kNone, 0);
    map.ChallengeParameters->IsValidatedForScriptModes = false;
}

// With few tools one goes on with a map that the title has for that, by its type.
static CMwRoutineOf<FMap> GoOnWithMapOfTitle(CGameCtnApp& app)
{
    const CMwNodRef<CGameDrovaTitle> title = app.Game.Title.Get();
    const size_t count = title ? title->EditorSimpleChallengeFids.size() : 0;
    u32 index = 0;
    // With one map there is nothing to ask, and index stays 0. With none, 0 < 0 fails below, so
    // the player gets the error message.
    if (count > 1) {
        const std::optional<u32> chosen = co_await CMapChoices::DialogChooseMapTypeForEditorSimple(app.Menus);
        // Cancelling gives null without a message.
        if (!chosen) co_return nullptr;
        index = *chosen;
    }
    const CMwNodRef<CSystemFid> file = index < count ? title->EditorSimpleChallengeFids[index].Fid.Get() : nullptr;
    if (!file) {
        co_await Tell(app, u"Could not load map!");
        co_return nullptr;
    }
    const FMap map = co_await LoadChallenge(app, file);
    if (map) BecomeNew(app, *map);
    co_return map;
}

// Returns null if the player cancels or no map could be loaded, so callers must check. The simple
// editor ignores the collection, since its map comes from the title.
CMwRoutineOf<FMap> BeginNewMap(CGameCtnApp& app, CMwId collection)
{
    if (app.IsEditorSimple) co_return co_await GoOnWithMapOfTitle(app);
    const FMap map = CreateNewChallenge(app, collection);
    // The map already exists here, but is dropped if the player chooses no mood.
    co_return co_await ChooseChallengeMood(app, map) ? map : nullptr;
}
