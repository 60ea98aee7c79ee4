/*
 * Finds the images that the painter offers, in the painter's folders of the game data and of the
 * user. LoadPaintLibrary turns subfolders into items, loading their icons but keeping just the
 * file of the image itself. The vehicle functions build paths below the same folders, so
 * FindFolders serves them too.
 */
#include "game/asset_editors/painter/libraries.h"

#include "game/map/catalog/article.h"
#include "game/user_folders.h"
#include "platform/text.h"
#include "plug/file/bitmap.h"
#include "system/archive_nod.h"

#include <algorithm>

// Folders that do not exist are left out, so the result may be empty. The game data comes before
// the user's folder.
static std::vector<CSystemFids*> FindFolders(const CFastStringInt& path)
{
    std::vector<CSystemFids*> folders;
    for (const auto place : { SSystemStdFolders::kInData, SSystemStdFolders::kOfUser }) {
        CSystemFids* const root = UserFolders().GetFolder(place, kPainterFolder);
        CSystemFids* const folder = root ? root->GetFolderByPath(path) : nullptr;
        // Both places may lead to the same folder, whose items would then appear twice.
        if (folder && !std::ranges::count(folders, folder)) folders.push_back(folder);
    }
    return folders;
}

static CMwNodRef<CPlugBitmap> LoadIcon(CSystemFid* file)
{
    const CMwNodRef<CPlugFileImg> image = file ? LoadNodRefFromFid<CPlugFileImg>(*file) : nullptr;
    if (!image) return {};
    const CMwNodRef<CPlugBitmap> icon = new CPlugBitmap;
    icon->DisableRepeatAndMips();
    icon->SetImage(image);
    return icon;
}

SPaintLibrary LoadPaintLibrary(const CFastStringInt& path, std::u16string_view imageName, u32 imageClassId)
{
    SPaintLibrary library;
    for (CSystemFids* const folder : FindFolders(path)) {
        folder->Browse(true);
        for (const CMwNodRef<CSystemFids>& item : folder->Trees) {
            CSystemFid* const file = item->FindFidByNameAndClass(imageName, imageClassId);
            // The icon is not loaded unless the image was found, because the item would be dropped
            // anyway.
            const CMwNodRef<CPlugBitmap> icon =
                file ? LoadIcon(item->FindFidByNameAndClass(u"Icon", ClassIdOf<CPlugFileImg>)) : nullptr;
            if (icon) library.Items.push_back({ item->DirName, icon, file });
        }
    }
    // The sort is stable, so items with equal names keep the order of FindFolders.
    std::ranges::stable_sort(library.Items, {}, [](const SPaintItem& item) { return FoldCase(item.Name); });
    return library;
}

CFastStringInt PainterGetSkinsVehicleFolder(const CGameCtnArticle& article)
{
    // An article with the id "Car" gives "Vehicles\Car\". The backslash at the end lets callers
    // append a subfolder directly.
    return u"Vehicles\\" + Widen(article.Ident.Id.GetText()) + u'\\';
}

CSystemFid* PainterFindPreLightLayer(const CGameCtnArticle& article)
{
    // The folder counts before the file type: a Layer.dds in the first folder wins over a
    // Layer.tga in the second.
    for (CSystemFids* const folder : FindFolders(PainterGetSkinsVehicleFolder(article) + u"Layers\\PreLight\\"))
        for (const char16_t* name : { u"Layer.tga", u"Layer.dds" })
            if (CSystemFid* const file = folder->GetFidByPath(name)) return file;
    return nullptr;
}
