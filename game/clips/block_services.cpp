#include "game/clips/block_services.h"

#include "plug/file/bitmap.h"
#include "plug/sound/file_snd.h"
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

template <class T> static CMwNodRef<T> CopyWithout(T& model, CMwNod* content)
{
    return CloneNodViaArchive(model, std::span(&content, content ? 1 : 0));
}

CMwNodRef<CPlugFileImg> LoadMediaImage(CSystemPackDesc* file) { return LoadContent<CPlugFileImg>(file); }

CMwNodRef<CPlugBitmap> MakeMediaPicture(CSystemPackDesc* file)
{
    CPlugBitmap* const model = MediaBlockServices.GetPicture ? MediaBlockServices.GetPicture() : nullptr;
    if (!model) return nullptr;
    const CMwNodRef<CPlugFileImg> image = LoadMediaImage(file);
    const CMwNodRef<CPlugBitmap> picture = CopyWithout(*model, model->Image.Get());
    picture->SetImage(image ? image : model->Image);
    return picture;
}

CMwNodRef<CPlugSound> MakeMediaSound(CSystemPackDesc* file)
{
    CPlugSound* const model = MediaBlockServices.GetSound ? MediaBlockServices.GetSound() : nullptr;
    if (!model) return nullptr;
    const CMwNodRef<CPlugFileSnd> content = LoadContent<CPlugFileSnd>(file);
    const CMwNodRef<CPlugSound> sound = CopyWithout(*model, model->PlugFile.Get());
    sound->PlugFile = content ? content : model->PlugFile;
    return sound;
}
