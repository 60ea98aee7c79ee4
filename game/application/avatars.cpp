#include "game/application/avatars.h"

#include "core/gm/gm_random.h"
#include "game/application/app.h"
#include "game/players/avatar.h"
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
    return u32(index) < files.size() ? files[index].Get() : nullptr;
}

CMwNodRef<CGameAvatar> CreateAvatar(const CGameApp& app, s32 index)
{
    CSystemPackDesc* const file = GetAvatarFid(app, index);
    return file ? CGameAvatar::CreateFromPack(file) : nullptr;
}

s32 PickRandomAvatar(const CGameApp& app)
{
    const auto& files = app.AvatarFids.Get();
    return files.empty() ? -1 : GmRandInt(0, s32(files.size()) - 1);
}
