/*
 * Turns files that a clip refers to into pictures and sounds for its blocks. LoadContent finds and
 * loads the file, and gives null if the file is absent, cannot be resolved or is restricted. The
 * Make functions then clone a default node from the game's resources and put the loaded content
 * into the clone, so the shared default is never altered.
 */
#include "game/clips/block_services.h"

#include "game/current_game.h"
#include "game/map/custom_content.h"
#include "game/resources.h"
#include "plug/file/bitmap.h"
#include "plug/sound/file_snd.h"
#include "plug/sound/sound.h"
#include "system/archive_nod.h"
#include "system/packs/pack_manager.h"

template <class T> static CMwNodRef<T> LoadContent(CSystemPackDesc* file)
{
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    if (file && file->HasFileChanged()) file->RecomputeChecksum(); // the file may have been edited while the game runs
    CSystemFid* const fid = file && packs ? packs->ResolveFidFromNames(file, ".", ClassIdOf<T>, false).Fid : nullptr;
    return fid && !IsRestrictedContent(*fid) ? LoadNodRefFromFid<T>(*fid) : nullptr;
}

template <class T> static CMwNodRef<T> CopyWithout(T& model, CMwNod* content)
{
    // A model without content passes an empty list, not a list with a null pointer in it.
    return CloneNodViaArchive(model, std::span(&content, content ? 1 : 0));
}

CMwNodRef<CPlugFileImg> LoadMediaImage(CSystemPackDesc* file) { return LoadContent<CPlugFileImg>(file); }

CMwNodRef<CPlugBitmap> MakeMediaPictureOrDefault(CSystemPackDesc* file)
{
    CGameResources* const resources = CurrentGame().Resources.Get();
    CPlugBitmap* const model = resources ? resources->DefaultMTBlockBitmapFid.GetOrLoad() : nullptr;
    if (!model) return nullptr;
    const CMwNodRef<CPlugFileImg> image = LoadMediaImage(file);
    const CMwNodRef<CPlugBitmap> picture = CopyWithout(*model, model->Image.Get());
    // The clone is made without the model's image, so one must be set in either case. Without a
    // usable file, the clone refers to the default's own image node.
    picture->SetImage(image ? image : model->Image);
    return picture;
}

CMwNodRef<CPlugSound> MakeMediaSoundOrDefault(CSystemPackDesc* file)
{
    CGameResources* const resources = CurrentGame().Resources.Get();
    CPlugSound* const model = resources ? resources->DefaultMTBlockSoundFid.GetOrLoad() : nullptr;
    if (!model) return nullptr;
    const CMwNodRef<CPlugFileSnd> content = LoadContent<CPlugFileSnd>(file);
    const CMwNodRef<CPlugSound> sound = CopyWithout(*model, model->PlugFile.Get());
    sound->PlugFile = content ? content : model->PlugFile;
    return sound;
}
