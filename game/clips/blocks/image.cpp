/*
 * Puts a picture on the screen: the block makes a bitmap from its file, hangs it in a label
 * without text and leaves movement, colour and timing to its base class. The base calls
 * CreateControl in each Rebuild that finds a 2D scene, so a new file leads to a new bitmap and a
 * new label. The bitmap is then held until OnDetach.
 */
#include "game/clips/blocks/image.h"

#include "control/label.h"
#include "core/chunk_rows.h"
#include "game/clips/block_services.h"
#include "plug/file/bitmap.h"
#include "system/packs/pack_manager.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockImage) = {
    .ClassId = 0x030A5000,
    .Factory = MwNew<CGameCtnMediaBlockImage>,
    .Members = {
        NODE(Bitmap, CPlugBitmap, .Access = kRead),
        NODE(Effect, CControlEffectSimi, SET(SetEffect)),
        NODE(Mobil, CControlBase, .Target = ClassIdOf<CControlLabel>, .Access = kRead),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(
            it.ArchiveEffect(archive);
            CSystemPackManager::ArchivePackDescRef(archive, &it.m_ImageFile, false))},
        {0x001, kReadOnly, STORES(0.f)},
    },
};
// clang-format on

CSystemPackDesc* CGameCtnMediaBlockImage::GetImageFile() const { return m_ImageFile.Get(); }

void CGameCtnMediaBlockImage::SetImageFile(CSystemPackDesc* file)
{
    m_ImageFile = file;
    // A block without a clip player has no label to replace; it uses the new file when it is
    // attached.
    if (GetContext()) Rebuild();
}

void CGameCtnMediaBlockImage::CollectFileRefs(std::vector<CMwNodRef<CSystemPackDesc>>& files) const
{
    if (m_ImageFile) files.push_back(m_ImageFile);
}

CMwNodRef<CControlBase> CGameCtnMediaBlockImage::CreateControl()
{
    Bitmap = MakeMediaPictureOrDefault(m_ImageFile.Get());
    if (Bitmap) {
        Bitmap->Flags.IsOneBitAlpha = false;
        Bitmap->Flags.IgnoreImageAlpha01 = true;
        // Clamping keeps the colours of one edge from bleeding into the opposite edge when the
        // picture is filtered.
        Bitmap->TexAddressU = Bitmap->TexAddressV = EPlugTexAddress::Clamp;
        Bitmap->TexAddressW = EPlugTexAddress::Wrap;
        Bitmap->MipLevelSkipCountMax = 1;
    }
    const CMwNodRef<CControlLabel> label = new CControlLabel;
    label->OnCreate();
    label->SetStyle(CMwNodRef<CControlStyle>(new CControlStyle).Get());
    label->Label.clear();
    label->Bitmap = Bitmap;
    return label.Get();
}

void CGameCtnMediaBlockImage::OnDetach()
{
    // The base removes the label, which uses the bitmap, before this block lets go of it.
    CGameCtnMediaBlockOnScreen::OnDetach();
    Bitmap = nullptr;
}
