/*
 * Collects what the advertising needs to know about the player's surroundings.
 * SetAdvertisingContext puts texts from the map, its vehicle, the server and the local player into
 * one SPlace, and RegisterAdvertisingOfScene hands over the trees of a scene's mobils. Server,
 * player and article may be missing: their texts are then empty or "(none)".
 */
#include "game/application/advertising.h"

#include "game/application/ctn_app.h"
#include "game/map/catalog/catalog.h"
#include "game/map/catalog/collection.h"
#include "game/map/document/challenge.h"
#include "game/online/advertising/advertising.h"
#include "game/online/official_record.h"
#include "game/online/server_info.h"
#include "game/players/player_info.h"
#include "scene/objects/mobil.h"
#include "scene/scene3d.h"

void SetAdvertisingContext(CGameCtnApp& app, const CGameCtnChallenge* map, bool isInMenus)
{
    if (!app.Advertising) return;
    CGameAdvertising::SPlace place = { .Name = isInMenus ? "Menus" : "" };
    if (map) {
        const SGameCtnIdentifier vehicle = map->GetEffectiveVehicle();
        const CGameCtnArticle* const article = app.GlobalCatalog->FindArticle(vehicle);
        const CGameNetServerInfo* const server = app.Advertising->FindServer ? app.Advertising->FindServer() : nullptr;
        const CGamePlayerInfo* const player = app.Game.LocalPlayer.Get();
        // Replaces the whole place, so `isInMenus` has no effect once a map is given.
        place = { .Name = map->Collection ? ToUtf8(map->Collection->DisplayName) : CFastString(),
                  .Author = map->Identifier.Author.GetText(true),
                  .VehicleName = article ? ToUtf8(article->Name) : CFastString(),
                  .VehicleAuthor = vehicle.Author.GetText(true),
                  .ServerHostName = server ? *server->GetServerHostName() : "(none)",
                  .PlayerLogin = player ? player->GetLogin() : CFastString(),
                  .PlaceNameSuffix = server ? server->AdvertisingSuffix : CFastString() };
        // The server's own suffix comes first. The custom one is used if there is no server or its
        // suffix is empty.
        if (place.PlaceNameSuffix.empty() && app.OfficialRunTerms->CustomEnabled)
            place.PlaceNameSuffix = app.OfficialRunTerms->CustomAdSuffix;
    }
    app.Advertising->SetZone(place);
}

void RegisterAdvertisingOfScene(CGameCtnApp& app, CScene3d& scene)
{
    // Without advertising, `tree` is null for each mobil, and nothing is registered.
    for (const CMwNodRef<CSceneMobil>& mobil : scene.Mobils)
        if (CPlugTree* const tree = app.Advertising ? mobil->GetTree() : nullptr) app.Advertising->RegisterTree(*tree);
}
