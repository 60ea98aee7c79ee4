/*
 * Tells whether this machine has what a map needs and whether the map can be driven, and withdraws
 * a map's validation after a change. The checks return a message for the player, and an empty text
 * means that they found nothing. The content check first tries to fill gaps from the user's own
 * blocks and from the items inside the map, and reports what is left. OnChallengeModified lets the
 * undo stack keep the results before ClearValidation wipes them, and afterwards lets it restore
 * those that still apply.
 */
#include "game/application/maps/checks.h"

#include "core/text/format.h"
#include "game/application/content/catalog.h"
#include "game/application/content/map_items.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/undo_stack.h"
#include "game/application/module.h"
#include "game/application/translated.h"
#include "game/map/blocks/block.h"
#include "game/map/catalog/catalog.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/start_positions.h"
#include "game/menus/dialogs.h"
#include "game/user_folders.h"

#include <algorithm>

namespace {

CFastStringInt GetCollectionTitle(CMwId id) { return FromUtf8(GetCollectionName(id)); }

// The id of a vehicle: its name, which may be followed by a line with its version.
struct SVehicleName {
    // An id of two lines gives the first as Name and the second as Version. With one line Version
    // stays empty, and lines after the second are ignored.
    explicit SVehicleName(CMwId id)
    {
        const std::vector<CFastStringInt> lines = Split(FromUtf8(id.GetText()), u"\r\n", true);
        if (!lines.empty()) Name = lines[0];
        if (lines.size() > 1) Version = lines[1];
    }
    CFastStringInt Name, Version;
};

// Makes sense only after the full id was not found: a vehicle with the same name, whatever its
// case, must then differ in something else. Without a vehicle collection or its chapter the answer
// is false, and the player reads that the vehicle is missing.
bool HasOtherVersion(const CGameCtnApp& app, const SVehicleName& vehicle)
{
    const CGameCtnChapter* const vehicles = app.VehicleCollection.IsAssigned()
                                                ? app.GlobalCatalog->FindChapterByCollection(app.VehicleCollection)
                                                : nullptr;
    return vehicles && std::ranges::any_of(vehicles->GetArticles(), [&](const auto& article) {
               return EqualsNoCase(ToUtf8(SVehicleName(article->Ident.Id).Name), ToUtf8(vehicle.Name));
           });
}

// Adds those of the `missing` blocks and items to the catalogue that the user has put into the folder "Blocks" since it
// was read. Their ids are their paths in there.
void AddNewFilesOfUser(const CGameCtnApp& app, std::span<const SGameCtnIdentifier> missing)
{
    CSystemFids* const folder = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kBlocksFolder);
    for (const SGameCtnIdentifier& model : missing) {
        // Without the folder no file is found for any model, so the loop changes nothing.
        CSystemFid* const file = folder ? folder->GetFidByPath(FromUtf8(model.Id.GetText())) : nullptr;
        if (!file) continue;
        AddCollectors(app, { &file, 1 });
        // Searches by the full identifier, because adding the file need not have produced exactly
        // the wanted model. The flag becomes true only if no title is loaded.
        if (CGameCtnArticle* const article = app.GlobalCatalog->FindArticle(model))
            article->IsAvailableForLoadedTile = !app.Game.Title; // the file did not come with the title
    }
}

} // namespace

CFastStringInt CheckVehicle(const CGameCtnApp& app, const SGameCtnIdentifier& vehicle)
{
    // The whole identifier must match, so another version of the same vehicle does not count.
    if (app.GlobalCatalog->FindArticle(vehicle)) return {};
    const SVehicleName name(vehicle.Id);
    return FormatArgs(Translated(HasOtherVersion(app, name)
                                     ? u"You don't have the correct version of vehicle '%1'\n(%2)"
                                     : u"You don't have the vehicle '%1'\n(%2)"),
                      { name.Name, name.Version });
}

CFastStringInt FormatMissingModelLine(const SGameCtnIdentifier& model)
{
    return FormatArgs(Translated(u" - %1 (in %2)\n"),
                      { FromUtf8(model.Id.GetText()), GetCollectionTitle(model.Collection) });
}

CFastStringInt CheckChallengeContent(const CGameCtnApp& app, const CGameCtnChallenge& map)
{
    // Ends the check at once: without its collection the map gets this message alone, and neither
    // blocks nor vehicle are looked at.
    if (!map.GetChapter())
        return u'\n' + FormatArgs(Translated(u"You don't have the collection:\n'%1'"),
                                  { GetCollectionTitle(map.Identifier.Collection) });
    CFastStringInt text;
    std::vector<SGameCtnIdentifier> missing = map.CollectMissingModels();
    if (!missing.empty()) {
        AddNewFilesOfUser(app, missing);
        // Blocks and items that come with the map are not missing: CInstalledMapItems makes them available.
        const CInstalledMapItems items(app, map);
        // Must run while `items` still exists, which is until the end of this block. What is
        // listed now was found neither in the user's folder nor in the map.
        missing = map.CollectMissingModels();
    }
    // The heading is added only if a line follows it, because callers take an empty text to mean
    // that nothing is missing.
    if (!missing.empty()) (text += u'\n') += Translated(u"You need these Blocks:\n");
    for (const SGameCtnIdentifier& model : missing) text += FormatMissingModelLine(model);
    const CFastStringInt error = CheckVehicle(app, map.GetEffectiveVehicle());
    // A missing vehicle does not hide the missing blocks: both parts are returned, with the
    // vehicle last.
    return error.empty() ? text : text + u'\n' + error;
}

CFastStringInt CGameCtnApp::CheckChallengePlayable(const CGameCtnChallenge& map) const
{
    std::vector<SMapStartPosition> starts = GetStartPositions(map);
    // Start positions that come from something other than a block do not count, neither as the
    // required start nor as one too many.
    std::erase_if(starts, [](const auto& start) { return !start.Source->IsKindOf(ClassIdOf<CGameCtnBlock>); });
    // starts[0] is read only if there is exactly one start, so an empty list is never indexed.
    const bool isSingle = starts.size() == 1, isLapRace = isSingle && starts[0].IsStartFinish;
    // A later rule wins over an earlier one, so their order decides what the player reads. A map
    // with one start-finish block, no checkpoint and 0 laps breaks the third and the fourth rule,
    // and the message is about the laps. The lap count does not matter for a map with separate
    // start and finish.
    const struct {
        bool IsBroken;
        const char16_t* Text;
    } rules[] = {
        { starts.empty(), u"You need to place a starting point!" },
        { starts.size() > 1, u"You can place only one starting point!" },
        { isLapRace && !map.HasCheckpointBlock(), u"You must place at least one checkpoint!" },
        { isLapRace && map.NbLaps == 0, u"The number of laps required must be higher than 0!" },
        { isSingle && !isLapRace && !map.GetFirstFinishBlock(), u"You must place at least one finish line!" },
        { map.GetPodiumBlocks().size() > 1, u"You can place only one Podium!" },
    };
    CFastStringInt text;
    for (const auto& [isBroken, message] : rules)
        if (isBroken) text = message; // if several rules are broken, the last message counts
    return text;
}

// The times, the flag for script modes and the run are separate marks of a validation, so all of
// them have to go together.
void ClearValidation(CGameCtnChallenge& map)
{
    map.TargetTime = CGameCtnChallengeParameters::kNone;
    map.SetAuthorResult(CGameCtnChallengeParameters::kNone, 0);
    map.ChallengeParameters->IsValidatedForScriptModes = false;
    map.ChallengeParameters->RaceValidateGhost = {};
}

void OnChallengeModified(CGameCtnApp& app)
{
    using enum CGameEditorModule::EMapEditor;
    // The references keep the map and the editor alive during the calls below.
    const CMwNodRef<CGameCtnChallenge> map = app.GetChallenge();
    if (!map) return;
    const CMwNodRef<CGameEditorModule> editor = static_cast<CGameEditorModule*>(app.Editor.Nod());
    const auto kind = editor ? editor->GetMapEditor() : None;
    // Must be read before ClearValidation. It decides below whether there is a validation to keep
    // and whether the player has lost one.
    const bool wasValidated = map->IsValidated();
    // Comes before the first change to the map, so that the results are kept as they were.
    app.UndoStack->KeepCourseResults();
    map->IsModified = map->IsCourseModified = true;
    map->FilesWithSameCourse.clear();
    // A validated map passes unharmed only in the remaining kinds, such as Puzzle. A map that was
    // not validated is cleared in every editor, which removes leftovers such as a target time.
    if (kind == None || !wasValidated || kind == Free || kind == Simple) ClearValidation(*map);
    // Also reached if the validation stays: the run was driven before the change and no longer
    // fits the map.
    map->ChallengeParameters->RaceValidateGhost = {};
    app.UndoStack->RestoreCourseResults();
    if (kind == None) return;
    editor->OnValidationChanged();
    // RestoreCourseResults may have brought the validation back, so the map is asked again. The
    // message appears only when a validation is really lost, and further changes to the same map
    // stay silent.
    if (kind == Simple && wasValidated && !map->IsValidated() && map->IsRaceMapType())
        app.BasicDialogs->DoMessage(Translated(u"The map has been modified and is now unvalidated."), u"OK");
}
