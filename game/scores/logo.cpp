#include "game/scores/logo.h"

#include "plug/file/file_img.h"
#include "system/archive_nod.h"
#include "system/packs/data.h"

CMwNodRef<CSystemData> MakeLogo(const CFastString& url)
{
    CMwNodRef<CSystemData> logo;
    if (url.empty()) return logo;
    logo = new CSystemData;
    logo->SetUrl(url);
    return logo;
}

CPlugFileImg* GetLogoImage(CSystemData* logo)
{
    if (!logo) return nullptr;
    if (!logo->Data) {
        CSystemFid* const file = logo->GetFid(nullptr, nullptr, ClassIdOf<CPlugFileImg>);
        if (file) logo->Data = CSystemArchiveNod::LoadNodFromFid(*file);
        if (file && !logo->Data) logo->Data = new CMwNod; // so that a damaged file is not read again in each frame
    }
    return NodAs<CPlugFileImg>(logo->Data.Get());
}
