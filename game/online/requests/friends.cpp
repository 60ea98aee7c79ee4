/*
 * Builds the requests for the friends list, for invitations and for joining, creating or leaving
 * groups. Most of them only send their parameters and leave the local state alone. GetBuddies is
 * the exception: it sends the date of the last list, and merges the answer into the account
 * settings of the profile that was current when it was called.
 */
#include "game/online/master_server.h"
#include "game/online/server_info.h"
#include "game/players/buddy.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/identity.h"
#include "game/scores/league.h"

#include <algorithm>

// Requests about the player's friends, and about the groups that the player joins or creates.

CGameMasterServer::FRequest CGameMasterServer::AddBuddy(const CFastString& login)
{
    return new CGameMasterServerRequest("AddBuddy", { { "l", login } });
}

CGameMasterServer::FRequest CGameMasterServer::InviteAsBuddy(const CFastString& address)
{
    // The same request as for a login, but the friend is named by "m" in place of "l".
    return new CGameMasterServerRequest("AddBuddy", { { "m", address } });
}

CGameMasterServer::FRequest CGameMasterServer::RemoveBuddy(const CFastString& login)
{
    return new CGameMasterServerRequest("RemoveBuddy", { { "l", login } });
}

// An answer without a list means that nothing is new. A friend who was added while the list was on its way is not in
// it, and stays.
CGameMasterServer::FRequest CGameMasterServer::GetBuddies()
{
    CGamePlayerProfile* const profile = GetSignedInOrCurrentProfile();
    // Without a profile there is nowhere to keep a list, so the caller gets an empty reference.
    if (!profile) return {};
    const auto& account = profile->EnsureAccountSettings();
    // A zero date means that no list has been stored yet, so no date is sent.
    const bool isFirst = IsPackedTimeZero(account.LastBuddiesUpdate);
    return new CGameMasterServerRequest(
        "GetBuddies", { { "d", isFirst ? CFastString() : FormatPackedTimeSeparated(account.LastBuddiesUpdate, "") } },
        [known = account.GetBuddies(),
         link = CMwNodLink<CGamePlayerProfile>(profile)](const CGameMasterAnswer& answer) {
            const TiXmlElement* const buddies = answer.Content.FirstChildElement("b");
            // The link does not keep the profile alive, so it may be gone by now. Returning here
            // also leaves the stored date as it was.
            if (!link || !buddies) return;
            auto& account = link->EnsureAccountSettings();
            account.AddOrUpdateBuddies(*buddies);
            // Suppose A and B were known, C was added while waiting, and the update leaves B and C
            // unused. C is not in `known` and gets marked as used, so only B is deleted below.
            // This loop therefore has to run between the update and the deletion.
            for (const auto& buddy : account.GetBuddies())
                if (!buddy->IsUsed) buddy->IsUsed = std::ranges::find(known, buddy) == known.end();
            account.DeleteUnusedBuddies();
            // Stored last, once the list has been merged, and sent as "d" the next time.
            ParsePackedTimeDigits(account.LastBuddiesUpdate, answer.Text("d"));
        });
}

CGameMasterServer::FRequest CGameMasterServer::ConfirmBuddiesAndGroups()
{
    const FRequest request(new CGameMasterServerRequest("ConfirmBuddiesAndGroups"));
    const auto describe = [](const SGameInvitation& invitation) {
        CGameMasterServerRequestParams values{ { "l", invitation.InviterLogin } };
        // Left out where no group is named, so one function serves both lists.
        if (!invitation.GroupName.empty()) values.Set("n", invitation.GroupName);
        // Sent as 1 or 0, so refusals are reported as well.
        values.Set("a", invitation.IsAccepted);
        return values;
    };
    request->AddList("b", BuddyInvitations, describe);
    request->AddList("g", GroupInvitations, describe);
    return request;
}

CGameMasterServer::FRequest CGameMasterServer::SubscribeToGroup(const CFastString& login, const CFastString& password)
{
    return new CGameMasterServerRequest("SubscribeToGroup", { { "l", login }, { "pw", password } });
}

CGameMasterServer::FRequest CGameMasterServer::InviteToGroup(const CFastString& login, const CGameLeague& group,
                                                             bool invitesToInstall)
{
    // The group is named twice: "g" holds its login and "n" its name.
    return new CGameMasterServerRequest(
        "InviteToGroup", { { "l", login }, { "g", group.Login }, { "n", group.Name }, { "f", invitesToInstall } });
}

CGameMasterServer::FRequest CGameMasterServer::CreateGroup(const CFastStringInt& name, const CFastString& login,
                                                           const CFastString& password)
{
    return new CGameMasterServerRequest("CreateGroup", { { "n", name }, { "l", login }, { "pw", password } });
}

CGameMasterServer::FRequest CGameMasterServer::UnsubscribeFromGroup(const CFastString& login)
{
    return new CGameMasterServerRequest("UnsubscribeFromGroup", { { "l", login } });
}
