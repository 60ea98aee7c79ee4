#include "game/clips/block_services.h"

#include "plug/file/bitmap.h"
#include "plug/sound/sound.h"
#include "system/archive_nod.h"
#include "system/packs/pack_manager.h"

template <class T> static CMwNodRef<T> LoadContent(CSystemPackDesc* file)
{
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    if (!file || !packs || (MediaBlockServices.IsRestricted && MediaBlockServices.IsRestricted(*file))) return nullptr;
    CSystemFid* const fid = packs->ResolveFidFromNames(file, ".", ClassIdOf<T>).Fid;
    return fid ? LoadNodRefFromFid<T>(*fid) : nullptr;
}

CMwNodRef<CPlugBitmap> MakeMediaPicture(CSystemPackDesc* file)
{
    CPlugBitmap* const model = MediaBlockServices.GetPicture ? MediaBlockServices.GetPicture() : nullptr;
    if (!model) return nullptr;
    const CMwNodRef<CPlugFileImg> image = LoadContent<CPlugFileImg>(file);
    const CMwNodRef<CPlugBitmap> picture = CloneNodViaArchive(*model);
    picture->SetImage(image ? image : model->Image);
    return picture;
}

CMwNodRef<CPlugSound> MakeMediaSound(CSystemPackDesc* file)
{
    CPlugSound* const model = MediaBlockServices.GetSound ? MediaBlockServices.GetSound() : nullptr;
    if (!model) return nullptr;
    const CMwNodRef<CPlugFileSnd> content = LoadContent<CPlugFileSnd>(file);
    const CMwNodRef<CPlugSound> sound = CloneNodViaArchive(*model);
    sound->PlugFile = content ? content : model->PlugFile;
    return sound;
}
