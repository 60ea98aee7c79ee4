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
        // An empty object stands for a damaged file, so that the file is not read again in each frame.
        if (file && !logo->Data) logo->Data = new CMwNod;
    }
    return NodAs<CPlugFileImg>(logo->Data.Get());
}
