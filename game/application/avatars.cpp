/*
 * Links the pictures of players to indexes, names and addresses. An index is a position in the
 * application's `AvatarFids`, so it holds only while that list keeps its order. `GetAvatarFid`
 * checks the range for the functions that take an index, which lets -1 from a search or a random
 * pick pass through and end as null. What a profile stores is the name, and not the index.
 */
#include "game/application/avatars.h"

#include "core/gm/gm_random.h"
#include "game/application/content/countries.h"
#include "game/application/ctn_app.h"
#include "game/application/settings.h"
#include "game/players/avatar.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "platform/text.h"
#include "system/packs/pack_desc.h"

#include <algorithm>

s32 FindAvatarIndex(const CGameApp& app, std::u16string_view name)
{
    const auto& files = app.AvatarFids.Get();
    const auto found = std::ranges::find_if(files, [=](const auto& each) { return EqualsNoCase(each->Name, name); });
    return found == files.end() ? -1 : s32(found - files.begin());
}

CSystemPackDesc* GetAvatarFid(const CGameApp& app, s32 index)
{
    const auto& files = app.AvatarFids.Get();
    // The cast turns -1 into 4294967295, so one comparison rejects negative indexes as well as
    // those past the end.
    return u32(index) < files.size() ? files[index].Get() : nullptr;
}

CMwNodRef<CGameAvatar> CreateAvatar(const CGameApp& app, s32 avatarIndex)
{
    CSystemPackDesc* const file = GetAvatarFid(app, avatarIndex);
    // This must come before the avatar is created, so that the pack's checksum already matches the
    // new contents.
    if (file && file->HasFileChanged()) file->RecomputeChecksum(); // the player may have painted it anew
    return file ? CGameAvatar::CreateFromPack(file) : nullptr;
}

s32 PickRandomAvatar(const CGameApp& app)
{
    const auto& files = app.AvatarFids.Get();
    // Both bounds can be drawn: five files give 0 to 4. An empty list would give the range 0 to
    // -1, hence the check.
    return files.empty() ? -1 : GmRandInt(0, s32(files.size()) - 1);
}

void SetAvatarNameFromCountry(const CGameCtnApp& app, CGamePlayerProfile& profile, std::u16string_view zonePath)
{
    const SGameCountry* const country = app.Countries->FindCountry(zonePath);
    const CSystemPackDesc* avatar = country ? country->Avatar.Get() : nullptr;
    // An unknown country and a country without an avatar both end here. If there are no avatars at
    // all, the profile keeps the name it had.
    if (!avatar) avatar = GetAvatarFid(app, PickRandomAvatar(app));
    if (avatar) profile.EnsureAccountSettings().AvatarName = avatar->Name;
}

CSystemPackDesc* ResolveAvatarUrl(const CGameCtnApp& app, std::string_view url)
{
    constexpr std::string_view kPlayers = "file://Avatars/";
    // `substr` shortens itself to a short `url`, which then compares unequal. Past this line the
    // prefix is known to be there, as `remove_prefix` requires.
    if (!EqualsNoCase(url.substr(0, kPlayers.size()), kPlayers)) return nullptr;
    url.remove_prefix(kPlayers.size());
    const size_t end = url.find('/');
    // From "ada/default", `end` is 3 and the login is "ada". The first slash counts, so
    // "ada/x/default" is refused. Unlike the prefix, this part must match in case.
    if (end == url.npos || url.substr(end) != "/default") return nullptr;
    const CGameAvatar* const avatar = app.FindAvatarOfPlayer(CFastString(url.substr(0, end)));
    return avatar && CanDisplayAvatars(app) ? avatar->GetPack() : nullptr;
}
