/*
 * Ties a player to a record and derives the base of the player's mobil ids from the record's id.
 */
#include "game/players/player.h"

#include "core/members/member_tags.h"

// clang-format off
MW_CLASS_TABLE(CGamePlayer) = {
    .ClassId = 0x03002000,
    .MemberTags = kReadOnlyForScripts,
    .Members = {
        NODE(Mobil, CGameMobil, .Tags = kForTools),
        NODE(User, CGamePlayerInfo, .Access = kRead),
        VALUE(CFastString, Login, .Access = kRead, GET(GetLogin)),
    },
};
// clang-format on

void CGamePlayer::SetUser(CGamePlayerInfo* user, u32 mobilIdBase, bool keepBackLink)
{
    if (!user && !User) return;
    if (!keepBackLink) {
        // The old record may already link to another player; then that link stays.
        if (User && User->PlayerLink.Get() == this) User->PlayerLink = nullptr;
        if (user) user->PlayerLink = this;
    }
    User = user;
    // Id 5 gives 5 << 20 = 0x500000, which GetPlayerIndex shifts back to 5.
    if (mobilIdBase != kNoMobilIdBase)
        m_MobilIdBase = mobilIdBase;
    else if (user && user->GetPlayerId() != SNetPlayerIdPool::kNone)
        m_MobilIdBase = u32(user->GetPlayerId()) << 20;
}
