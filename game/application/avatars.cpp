#include "game/application/avatars.h"

#include "core/gm/gm_random.h"
#include "game/application/app.h"
#include "game/players/avatar.h"
#include "platform/text.h"
#include "system/packs/pack_desc.h"

#include <algorithm>

s32 FindAvatarIndex(const CGameApp& app, std::u16string_view name)
{
    const auto found =
        std::ranges::find_if(app.AvatarFids, [=](const auto& each) { return EqualsNoCase(each->Name, name); });
    return found == app.AvatarFids.end() ? -1 : s32(found - app.AvatarFids.begin());
}

CSystemPackDesc* GetAvatarFid(const CGameApp& app, s32 index)
{
    return u32(index) < app.AvatarFids.size() ? app.AvatarFids[index].Get() : nullptr;
}

CMwNodRef<CGameAvatar> CreateAvatar(const CGameApp& app, s32 index)
{
    CSystemPackDesc* const file = GetAvatarFid(app, index);
    return file ? CGameAvatar::CreateFromPack(file) : nullptr;
}

s32 PickRandomAvatar(const CGameApp& app)
{
    return app.AvatarFids.empty() ? -1 : GmRandInt(0, s32(app.AvatarFids.size()) - 1);
}
