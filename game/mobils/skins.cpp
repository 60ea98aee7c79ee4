/*
 * Decides which skin packs a vehicle or character wears. The object's own pack comes first, and a
 * single refused wish drops all the others. A wish is refused if it brings a main body while the
 * profile has that turned off, if its content is restricted, or if its images lack mipmaps; the
 * last case also resets the choice in the profile. The test for very large files stands apart:
 * ChooseSkinPacks does not apply it, so callers have to.
 */
#include "game/mobils/skins.h"

#include "core/class_registry.h"
#include "game/current_game.h"
#include "game/map/custom_content.h"
#include "game/map/object_info.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/profile/profile.h"
#include "plug/container/file_zip.h"
#include "plug/file/file_dds.h"
#include "plug/skin/game_skin.h"
#include "system/archive_nod.h"
#include "system/fid_container.h"
#include "system/packs/pack_manager.h"

#include <algorithm>

using CSkins = std::vector<CMwNodRef<CSystemPackDesc>>;

static bool HasMainBody(CSystemPackDesc& skin)
{
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    return packs &&
           packs->ResolveFidFromNames(&skin, "MainBody;MainBodyHigh;MainBodyVeryHigh", ClassIdOf<CPlugSolid>, false)
               .Fid;
}

// Returns how many mipmaps an image file holds, including the full-sized picture, or 0 if it is no image. Reads only
// the head of a DDS file, because whole files take seconds if there are a hundred skins.
static u32 CountMips(CSystemFid& file)
{
    if (file.GetContentClassId() == ClassIdOf<CPlugFileDds>) {
        CClassicBufferMemory head(ReadStart(file, CPlugFileDds::kHeadSize));
        // Needs the size of the whole file, because `head` holds only its beginning.
        const std::optional<SPlugImgLayout> layout = CPlugFileDds::ReadLayout(head, file.GetSize());
        return layout ? layout->MipCount : 0;
    }
    const auto image = LoadNodRefFromFid<CPlugFileImg>(file);
    return image ? image->Layout().MipCount : 0;
}

bool CheckSkinFile(const CPlugGameSkin& skin, CSystemPackDesc& pack)
{
    // The three Customizable lists run in parallel: index i stands for the same image in each.
    for (size_t i = 0; i < skin.CustomizableNames.size(); ++i) {
        const u32 classId = skin.CustomizableClassIds[i];
        if (!skin.CustomizableMipMaps[i] || !IsClassIdKindOf(classId, ClassIdOf<CPlugFileImg>)) continue;
        CSystemFid* const file = CPlugSkinSource(&pack).FindFile(skin.CustomizableNames[i], classId);
        // A count of 1 means only the full-sized picture, and 0 means no readable image, so both
        // fail. An image that the pack does not contain is no fault.
        if (file && CountMips(*file) < 2) return false;
    }
    return true;
}

// Takes a skin with faulty images out of the player's profile, because otherwise it would be chosen again and again.
static void DropFromProfile(CGameCtnObjectInfo& info, const CSystemPackDesc& skin)
{
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    auto* const vehicles = profile ? profile->VehiclesSettings.Get() : nullptr;
    auto* const vehicle = vehicles ? vehicles->FindVehicle(info.Ident) : nullptr;
    // Leaves the profile alone unless its choice for this vehicle is this very skin, because a
    // faulty skin can also come from elsewhere.
    if (!vehicle || vehicle->Skin.Checksum != skin.Checksum) return;
    const CSystemPackDesc* const own = info.GetDefaultSkinPackDesc();
    vehicle->Skin = {};
    if (own) vehicle->Skin = { own->Name, own->Checksum };
}

static bool MayWear(CGameCtnObjectInfo& info, CSystemPackDesc& skin, s32 usage)
{
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    if (profile && !profile->GetGameSettings().EnablePlayerSkinGeom && HasMainBody(skin)) return false;
    const CSystemFid* const file = skin.GetFid();
    if (file && IsRestrictedContent(*file)) return false;
    const bool isKept = usage == kMobilOfOther || usage == kMobilInPainter || usage == kMobilInPreview;
    // A skin whose file is not here yet passes, so that it can be requested.
    // ReapplySkinsToSkinnedMobils repeats the choice once the file has arrived.
    if (isKept || !file || !info.Skin || CheckSkinFile(*info.Skin, skin)) return true;
    DropFromProfile(info, skin);
    return false;
}

bool IsSlowToWear(CSystemPackDesc& skin)
{
    // At one byte per pixel, such a picture takes 16 MiB, and its mipmaps add about a third, which
    // makes some 21.3 MiB and stays below this limit of 24 MiB.
    constexpr u64 kMax = 24 << 20; // room for a compressed picture of 4096 x 4096 with its mipmaps
    CSystemFids* const files = skin.GetContainerFolder().Folder;
    return files && std::ranges::any_of(files->GetAllChildFidByClassId(0xFFFFFFFF),
                                        [](const CSystemFid* file) { return file->GetSize() > kMax; });
}

static CSystemPackDesc* FindModelIn(CSystemPackDesc& skin)
{
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    if (!packs || !skin.GetFid() || !IsClassIdKindOf(skin.GetFid()->GetContentClassId(), ClassIdOf<CPlugFileZip>))
        return nullptr;
    CSystemFid* const model = packs->ResolveFidFromNames(&skin, "Model", ClassIdOf<CPlugFileFidContainer>, false).Fid;
    return model ? &packs->GetPackDescForFid(*model) : nullptr;
}

CSkins ChooseSkinPacks(CGameCtnObjectInfo& info, const CSkins& wished, s32 usage)
{
    CSkins chosen;
    const CMwNodRef<CSystemPackDesc> own = info.GetDefaultSkinPackDesc();
    if (own) chosen.push_back(own);
    // Skips empty entries, and the object's own skin, which is in the list already and would
    // otherwise be worn twice.
    const auto isOther = [&](const auto& skin) { return skin && skin != own; };
    // Checks the wishes before adding any, and stops at the first refusal. With own skin A and
    // wishes A and B, where B holds a model M, the result is A, M, B. If B is refused, it is A
    // alone.
    if (!std::ranges::all_of(wished, [&](const auto& skin) { return !isOther(skin) || MayWear(info, *skin, usage); }))
        return chosen;
    for (const CMwNodRef<CSystemPackDesc>& skin : wished) {
        if (!isOther(skin)) continue;
        if (CSystemPackDesc* const model = FindModelIn(*skin)) chosen.push_back(model);
        chosen.push_back(skin);
    }
    return chosen;
}
