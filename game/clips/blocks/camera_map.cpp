/*
 * Shows a stored picture in the scene together with the camera that took it. StorePicture,
 * ReloadFile or loading a clip sets ImageFile, OnInstall turns it into m_Bitmap, and OnSwitchOn
 * adds that bitmap to the scene's PicturesWithCameras, where it stays until OnSwitchOff. FileName
 * is only used to find or name the picture among the user's files; clips save ImageFile.
 */
#include "game/clips/blocks/camera_map.h"

#include "core/chunk_rows.h"
#include "game/clips/block_context.h"
#include "game/clips/block_services.h"
#include "game/user_folders.h"
#include "hms/view/camera_map_array.h"
#include "plug/file/bitmap.h"
#include "plug/file/image_codecs.h"
#include "scene/scene3d.h"
#include "system/fid.h"
#include "system/packs/shown_content.h"
#include "system/paths.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockFxCameraMap) = {
    .ClassId = 0x03139000,
    .Factory = MwNew<CGameCtnMediaBlockFxCameraMap>,
    .Members = {
        FIELD(FileName),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.StartTime, it.EndTime)},
        {0x001, kSaved, RUNS(
            DoFields(archive, it.Camera);
            CSystemPackManager::ArchivePackDescRef(archive, &it.ImageFile, false);
            if (!archive.IsWriting) it.SetFileNameFromImageFile())},
    },
};
// clang-format on

CSystemFid* CGameCtnMediaBlockFxCameraMap::GetOrCreateFidByName() const
{
    // The names "CameraMap0" and "CameraMap0.png" both lead to CameraMaps\CameraMap0.png.
    CFastStringInt path = u"CameraMaps\\" + FileName;
    PathEnsureExtension(path, ".png");
    // FileName may come from a loaded clip, so a path that fails LeadsDown is not looked up.
    // Callers have to handle the null.
    return LeadsDown(path) ? UserFolders().FindFid(kImagesFolder, path, true) : nullptr;
}

CSystemFid* CGameCtnMediaBlockFxCameraMap::ChooseNewFile()
{
    CSystemFid* file = GetOrCreateFidByName();
    CFastStringInt name = PathStripExtensions(FileName, ".png");
    // Drops the old number, so that if CameraMap7 exists, the next tries are CameraMap1 and
    // CameraMap2, not CameraMap71. In a name made of digits only, npos + 1 wraps to 0 and the
    // whole name goes.
    name.erase(name.find_last_not_of(u"0123456789") + 1);
    for (u32 i = 1; file && file->Exists(); ++i) {
        FileName = name + Widen(std::to_string(i));
        file = GetOrCreateFidByName();
    }
    return file;
}

// Sets FileName from ImageFile, because files only hold the latter.
void CGameCtnMediaBlockFxCameraMap::SetFileNameFromImageFile()
{
    constexpr std::u16string_view kFolder = u"\\CameraMaps\\";
    const size_t start = ImageFile ? ImageFile->Name.find(kFolder) : CFastStringInt::npos;
    // An image outside this folder leaves FileName as it was.
    if (start == CFastStringInt::npos) return;
    // A name that ends in \CameraMaps\Day1.png gives Day1; folders below CameraMaps stay in
    // FileName.
    FileName = ImageFile->Name.substr(start + kFolder.size());
    PathRemoveLastExtension(FileName);
}

void CGameCtnMediaBlockFxCameraMap::CollectFileRefs(std::vector<CMwNodRef<CSystemPackDesc>>& files) const
{
    if (ImageFile) files.push_back(ImageFile);
}

void CGameCtnMediaBlockFxCameraMap::ReloadFile()
{
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    CSystemFid* const fid = packs ? GetOrCreateFidByName() : nullptr;
    ImageFile = fid ? &packs->GetPackDescForFid(*fid) : nullptr;
}

SResult CGameCtnMediaBlockFxCameraMap::StorePicture(const CPlugFileImg& picture, const SCameraDesc& camera)
{
    constexpr u32 kQuality = 100;
    const std::vector<u8> bytes = EncodeImage(EImageCodec::Png, picture, kQuality);
    // Encoding comes first, because ChooseNewFile may change FileName, which should not happen for
    // a picture that cannot be encoded.
    CSystemFid* const fid = bytes.empty() ? nullptr : ChooseNewFile();
    if (!fid) return { u"There is no file for the picture" };
    if (SResult written = fid->WriteContent(bytes); !written) return written;
    // Camera and ImageFile change only after the file is written, so a failed write leaves the
    // earlier picture paired with its own camera.
    Camera = camera;
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    ImageFile = packs ? &GetPackDescAndRemoveUrl(*packs, *fid) : nullptr;
    return {};
}

void CGameCtnMediaBlockFxCameraMap::OnInstall()
{
    const CMwNodRef<CPlugFileImg> image = LoadMediaImage(ImageFile.Get());
    // An image without rows counts as no image, and OnSwitchOn then adds nothing.
    m_Bitmap = image && image->Layout().Height > 0 ? new CPlugBitmap : nullptr;
    if (m_Bitmap) m_Bitmap->SetImage(image);
}

void CGameCtnMediaBlockFxCameraMap::OnSwitchOn()
{
    CScene3d* const scene = GetContext() ? GetContext()->GetScene3d() : nullptr;
    if (!scene || !m_Bitmap) return;
    if (!scene->PicturesWithCameras) scene->PicturesWithCameras = new CHmsCameraMapArray;
    // NearZ and FarZ are -1 if they are not set
    const SCameraLens& lens = Camera.Lens;
    // With NearZ and FarZ both at -1 the range becomes 0.5 to 1500. Passing this as the owner lets
    // OnSwitchOff remove the maps of this block and leave those of others.
    scene->PicturesWithCameras->AddMap(Camera.Location, lens.Fov, lens.NearZ > 0 ? lens.NearZ : 0.5f,
                                       lens.FarZ > 0 ? lens.FarZ : 1500, *m_Bitmap, this);
}

void CGameCtnMediaBlockFxCameraMap::OnSwitchOff()
{
    CScene3d* const scene = GetContext() ? GetContext()->GetScene3d() : nullptr;
    if (scene && scene->PicturesWithCameras)
        std::erase_if(scene->PicturesWithCameras->Maps, [this](const SHmsCameraMap& map) { return map.Owner == this; });
}
