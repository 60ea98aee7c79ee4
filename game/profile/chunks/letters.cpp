/*
 * Moves the messages of an online account between the account settings and a chunk of their own,
 * filed under the login. StashMessages and RestoreMessages differ only in the direction they pass
 * to Move, which treats the three lists alike.
 */
#include "game/profile/chunks/letters.h"

#include "core/chunk_rows.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"

MW_CLASS_TABLE(CGamePlayerProfileChunk_Letters) = {
    .ClassId = 0x031FE000,
    .Factory = MwNew<CGamePlayerProfileChunk_Letters>,
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(0, {
            for (auto* const letters : { &it.New, &it.Read, &it.Unsent }) archive.DoUnversionedNodList(letters);
        })},
    },
};

// The letters are stored under this name instead of that of a title. No title has this name, so the letters are never
// uploaded, and stay on this computer.
constexpr const char* kPlace = "Letters";

CGamePlayerProfileChunk_Letters* FindStashedMessages(const CGamePlayerProfile& profile, const CFastString& login)
{
    // Can be null, unlike the result of GetStashedMessages. The cast fits because the lookup asks
    // for this very class.
    return static_cast<CGamePlayerProfileChunk_Letters*>(
        profile.FindChunk(ClassIdOf<CGamePlayerProfileChunk_Letters>, login, kPlace));
}

CGamePlayerProfileChunk_Letters& GetStashedMessages(CGamePlayerProfile& profile, const CFastString& login)
{
    return *profile.Get<CGamePlayerProfileChunk_Letters>(login, kPlace);
}

static void Move(CGamePlayerProfile& profile, bool toAccount)
{
    auto& account = profile.EnsureAccountSettings();
    // Without an online account there is no login to file the messages under.
    if (!account.HasOnlineAccount()) return;
    auto& aside = GetStashedMessages(profile, account.OnlineLogin);
    for (const auto& [here, there] : { std::pair(&account.InboxMessages, &aside.New),
                                       { &account.ReadMessages, &aside.Read },
                                       { &account.OutboxMessages, &aside.Unsent } }) {
        auto &from = toAccount ? *there : *here, &to = toAccount ? *here : *there;
        // Goes in front of what the target already holds: moving A, B to a list with C gives A, B,
        // C. Clearing the source then keeps a second call from duplicating them.
        to.insert(to.begin(), from.begin(), from.end());
        from.clear();
    }
}

void StashMessages(CGamePlayerProfile& profile) { Move(profile, false); }
void RestoreMessages(CGamePlayerProfile& profile)
{
    // With nothing stashed for this login, Move is not called at all.
    if (FindStashedMessages(profile, profile.EnsureAccountSettings().OnlineLogin)) Move(profile, true);
}
