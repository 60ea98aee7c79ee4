/*
 * Asks the player for a profile and makes it the current one. The dialogs are coroutines that wait
 * for an answer, and an empty profile in the result means that none was chosen. Only
 * `ChooseOrCreateCurrentProfile` changes the current profile; the other routines just find, create
 * or delete profiles.
 */
#include "game/application/profiles/choose_profile.h"

#include "game/application/profiles/local_scores.h"
#include "game/application/profiles/profiles.h"
#include "game/application/translated.h"
#include "game/menus/dialog_answers.h"
#include "game/player_name.h"
#include "game/profile/profile.h"
#include "platform/environment.h"

using SAnswer = CGameCtnApp::SProfileAnswer;

static CMwNodRef<CGamePlayerProfile> CreateAndSave(CGameCtnApp& app, const SAnswer& answer)
{
    const CMwNodRef<CGamePlayerProfile> profile = CreatePlayerProfile(app, answer.NickName, answer.AvatarName);
    SavePlayerProfile(*profile);
    return profile;
}

CMwRoutineOf<SChosenProfile> ChooseOrCreateProfileDialog(CGameCtnApp& app, CGameCtnApp::SProfileQuestion question)
{
    if (app.Game.IsDedicatedServer) co_return {};
    // Suggests a name only if there is no profile yet, and only in the first question, as the loop
    // clears it after each answer.
    if (app.PlayerProfiles.empty()) question.NickName = GetHostLoginName();
    for (;;) {
        const SAnswer answer = co_await app.DialogChooseProfile(question);
        question.NickName.clear();
        switch (answer.Kind) {
        case SAnswer::Cancel:
            co_return {};
        case SAnswer::Add:
            co_return { .WantsNewOne = true };
        case SAnswer::Select:
        case SAnswer::TakeOtherAccount:
            co_return { .Profile = answer.Profile, .WantsOtherAccount = answer.Kind == SAnswer::TakeOtherAccount };
        case SAnswer::Create:
            // The new profile is not chosen by this: the loop asks again, and the player can
            // select it then.
            CreateAndSave(app, answer);
            break;
        case SAnswer::Delete:
            // The current profile is still in use, so it is kept and a message tells why.
            if (answer.Profile && answer.Profile.Get() != app.Game.Profile.Get()) {
                DeletePlayerProfile(app, *answer.Profile);
                RefreshChallengeInfos(app); // the lists of maps must no longer show the scores of the deleted player
            } else if (answer.Profile)
                co_await ShowMessage(app.BasicDialogs, Translated(u"Cannot delete profile of the current player!"));
            break;
        case SAnswer::GoOn:
            break;
        }
    }
}

CMwRoutineOf<CMwNodRef<CGamePlayerProfile>> CreateProfileDialog(CGameCtnApp& app)
{
    // Starts as `Create`, so that a name from the command line passes the check below without a
    // dialog.
    SAnswer answer = { .Kind = SAnswer::Create, .NickName = GetCommandLineNickName(app) };
    // Nobody can answer a dialog on a dedicated server.
    if (answer.NickName.empty() && app.Game.IsDedicatedServer) co_return {};
    if (answer.NickName.empty())
        answer = co_await app.DialogCreateProfile(GetHostLoginName());
    else if (CGamePlayerProfile* const known = FindProfileOfNickName(app, answer.NickName))
        co_return known;
    if (answer.Kind != SAnswer::Create) co_return {};
    co_return CreateAndSave(app, answer);
}

CMwRoutineOf<bool> ChooseOrCreateCurrentProfile(CGameCtnApp& app, bool choosesExisting)
{
    SChosenProfile chosen;
    if (choosesExisting)
        chosen = co_await ChooseOrCreateProfileDialog(
            app, { .CanCancel = false, .CanTakeOtherAccount = true, .CanDelete = true, .CanAdd = true });
    else
        chosen.Profile = co_await CreateProfileDialog(app);
    // The old account is removed before the profile becomes the current one.
    if (chosen.Profile && chosen.WantsOtherAccount) RemoveAccountFromProfile(*chosen.Profile);
    if (chosen.Profile) SetAndRememberProfile(app, *chosen.Profile);
    // True after the answer `Add`, which leaves the current profile unchanged.
    co_return chosen.WantsNewOne;
}
