/*
 * Puts the questions to the player that come before a map is edited, and applies the answers to
 * the map, the menus or the application. The routines wait for a dialog of the application and
 * report a cancelled one as false or null. On a dedicated server, a question that needs a dialog
 * counts as cancelled. Changes to the map's decoration wait until the last answer is in.
 */
#include "game/application/maps/choices.h"

#include "game/application/ctn_app.h"
#include "game/application/maps/default_ghosts.h"
#include "game/map/catalog/catalog.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/challenge_info.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/dialog_answers.h"

// Accepts the password also with the mark of UTF-8 files before it, because some maps were locked that way.
static bool MatchesPassword(std::u16string_view text, const SMd5& value)
{
    const CFastString password = ToUtf8(text);
    // An empty password is tried only as it is, so the mark alone never counts as a password.
    return VerifyCheckValue(password, value) ||
           (!password.empty() && VerifyCheckValue(CFastString(kUtf8Mark) + password, value));
}

CMwRoutineOf<bool> AskChallengePassword(CGameCtnApp& app, CMwNodRef<CGameCtnChallenge> map)
{
    if (!map || app.Game.IsDedicatedServer) co_return false;
    const std::optional<CFastStringInt> password = co_await app.DialogAskPassword();
    // Only a cancelled dialog has no value. An empty password is an answer and gets checked like
    // others.
    if (!password) co_return false;
    if (MatchesPassword(*password, map->HashedPassword)) co_return true;
    co_await ShowMessage(app.BasicDialogs, u"Wrong Password!");
    co_return false;
}

CMwRoutineOf<CMwNodRef<CGameCtnChapter>> ChooseCollectionForNewChallenge(CGameCtnApp& app)
{
    if (app.Game.IsDedicatedServer) co_return nullptr;
    const CMwNodRef<CGameCtnChapter> chapter = co_await app.DialogChooseCollection();
    if (!chapter) co_return nullptr;
    // Forgets the selected map only after a collection was chosen, so cancelling leaves the
    // selection as it was.
    if (app.Menus) app.Menus->SelectedChallengeInfo = {};
    DeleteInternalDefaultGhosts();
    co_return chapter;
}

CMwRoutineOf<bool> ChooseEditorForChallenge(CGameCtnApp& app)
{
    using enum CGameCtnApp::EMapEditor;
    const CGameCtnChallengeInfo* const map = app.Menus ? app.Menus->SelectedChallengeInfo.Get() : nullptr;
    const bool asks = map && map->CreatedWithEditorSimple;
    // A map that was not made with the simple editor, or no selected map at all, gives Advanced
    // without a question, even on a dedicated server.
    const auto editor = !asks ? Advanced : app.Game.IsDedicatedServer ? None : co_await app.DialogChooseMapEditor();
    // After a cancelled dialog the application keeps its former choice.
    if (editor != None) app.IsEditorSimple = editor == Simple;
    DeleteInternalDefaultGhosts();
    co_return editor != None;
}

CMwRoutineOf<bool> ChooseChallengeMood(CGameCtnApp& app, CMwNodRef<CGameCtnChallenge> map)
{
    if (!map || app.Game.IsDedicatedServer) co_return false;
    const CMwNodRef<CGameCtnChapter> chapter = app.GlobalCatalog->FindChapterByCollection(map->Identifier.Collection);
    const auto [isCancelled, article] = co_await app.DialogChooseArticle(
        { .Chapter = chapter,
          .ClassId = ClassIdOf<CGameCtnDecoration>,
          .Title = u"Select a decoration",
          .Preselected = chapter ? chapter->FindArticle(map->DecorationIdentifier) : nullptr });
    // Going on without an article is not the same as cancelling: the result is then true, and the
    // map keeps its decoration.
    if (!article) co_return !isCancelled;
    // Offers the map's present mod pack as the skin, but only if the chosen decoration has it
    // among its skins.
    if (article->IndexOfSkin(map->ModPackDesc.Get()) != CGameCtnArticle::kNoSkin)
        article->SetCurrentSkin(map->ModPackDesc.Get());
    if (!co_await app.DialogChooseSkin(article)) co_return false;
    // The map is first changed here, so cancelling either dialog leaves its decoration alone.
    map->SetDecorationIdentifier(article->Ident, article->GetCurrentSkin());
    co_return true;
}
