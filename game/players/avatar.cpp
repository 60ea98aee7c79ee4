/*
 * Holds the picture of a player and keeps three things in step: the pack that it comes from, the
 * reference that is sent to other machines, and the bitmaps loaded from the pack. A change of pack
 * drops the bitmaps, and GetImage loads them again when they are next asked for and the file is
 * there. Until then the application's own picture stands in.
 */
#include "game/players/avatar.h"

#include "function/enum.h"
#include "game/current_game.h"
#include "game/players/shown_pack.h"
#include "plug/file/bitmap.h"
#include "plug/shading/shader_apply.h"
#include "system/archive_nod.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"

#include <algorithm>

MW_CLASS_TABLE(CGameAvatar) = {
    .ClassId = 0x03027000,
    .Members = {
        NODE(PackDesc, CSystemPackDesc, .Access = kRead),
    },
};

// Gives the pack up through the same function that took it in SetFromPack.
CGameAvatar::~CGameAvatar() { ReplaceShownPack(PackDesc, nullptr); }

CMwNodRef<CGameAvatar> CGameAvatar::CreateFromPack(CSystemPackDesc* pack)
{
    CMwNodRef<CGameAvatar> avatar(new CGameAvatar);
    avatar->SetFromPack(pack);
    return avatar;
}

void CGameAvatar::SetFromPack(CSystemPackDesc* pack)
{
    constexpr u32 kAvatar = 1;
    // Setting the same pack again keeps the loaded pictures. The budget is renewed together with
    // them, because it counts what they have taken.
    if (pack != PackDesc.Get()) {
        m_Images.clear();
        m_Budget = CPictureBudget(kLargePictureReserve);
    }
    ReplaceShownPack(PackDesc, pack, kAvatar);
    // Without a pack, m_Skin stays as it is. NetArchive relies on this: a reference that could not
    // be resolved here is still there to be written. ResetImage clears m_Skin itself.
    if (!pack) return;
    m_Skin.Name = pack->Name;
    m_Skin.Checksum = pack->GetOrComputeChecksum();
}

void CGameAvatar::ResetImage()
{
    m_Skin = {};
    SetFromPack(nullptr);
}

void CGameAvatar::NetArchive(CClassicArchive& archive, bool isCustomDataOff)
{
    if (archive.IsWriting) {
        // An empty reference is written instead of nothing, so the record has the same layout
        // either way.
        SGameSkinRef skin = isCustomDataOff ? SGameSkinRef() : m_Skin;
        return skin.Archive(archive);
    }
    // Read even if pictures are not accepted, because the archive has to move past the reference
    // before the next field.
    m_Skin.Archive(archive);
    if (isCustomDataOff || m_Skin.Checksum == SSha256()) return ResetImage();
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    // The name was chosen on another machine, so it is sanitized before it is used to find or
    // request a file.
    const CFastStringInt name = PathSanitize(m_Skin.Name, kPathSeparators | kPathQuestion | kPathLong);
    SetFromPack(packs ? packs->ResolvePackDescRef(m_Skin.Checksum, name, {}) : nullptr);
}

CFastStringInt CGameAvatar::GetPackName() const { return PackDesc ? PackDesc->Name : CFastStringInt(); }

CMwNodRef<CPlugBitmap> CGameAvatar::LoadImage(std::string_view name)
{
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    CSystemFid* const file =
        packs ? packs->ResolveFidFromNames(PackDesc.Get(), name, ClassIdOf<CPlugFileImg>, false).Fid : nullptr;
    const CMwNodRef<CPlugFileImg> image = file ? LoadNodRefFromFid<CPlugFileImg>(*file) : nullptr;
    // Null stands for a missing pack manager, a missing file, a failed load or a used-up budget
    // alike. GetImage replaces it with another picture.
    if (!image || !m_Budget.Take(*image)) return nullptr;
    CMwNodRef<CPlugBitmap> bitmap(new CPlugBitmap);
    bitmap->DisableRepeatAndMips();
    bitmap->MipLevelSkipCountMax = 1;
    bitmap->SetImage(image);
    return bitmap;
}

CPlugBitmap* CGameAvatar::GetImage(u32 expression)
{
    CPlugBitmap* const standIn = CurrentGame().DefaultAvatar.Get();
    if (!standIn || !PackDesc) return standIn;
    // While the file is missing nothing is loaded, so m_Images stays empty and a later call tries
    // again.
    if (!PackDesc->GetFid()) return m_Images.empty() ? standIn : m_Images[Normal].Get();
    if (m_Images.empty()) {
        // An avatar may also be a single picture instead of an archive. The star lets that picture have any name.
        CMwNodRef<CPlugBitmap> normal = LoadImage("*normal");
        m_Images.push_back(normal ? normal : standIn);
    }
    // The names have to follow the order of EExpression, since the index in m_Images is the
    // expression. A pack without "sad" shows its normal face instead.
    if (m_Images.size() == 1)
        for (const char* name : { "sad", "happy" }) {
            CMwNodRef<CPlugBitmap> image = LoadImage(name);
            m_Images.push_back(image ? image : m_Images[Normal]);
        }
    // An unknown expression, such as 7, gives the normal face.
    return m_Images[expression < m_Images.size() ? expression : Normal].Get();
}

CMwNodRef<CFuncEnum> CGameAvatar::MakeImageFunc()
{
    CMwNodRef<CFuncEnum> func(new CFuncEnum);
    const CMwNodRef<CPlugShaderApply> shader(new CPlugShaderApply);
    // White leaves the colours of the picture unchanged when they are multiplied with it below.
    shader->SetVertexColorMode(CPlugShaderGeneric::CopyGlobal, { 1, 1, 1 });
    // The picture is taken as it is now. A function made before the pack changes keeps the former
    // bitmap.
    const CMwNodRef<CPlugBitmap> image = GetImage(Normal);
    if (image) {
        shader->AddBitmapApply(image, CPlugBitmapApply::Modulate, 0);
        shader->SetBlend(image->GetImageNbComp() == 4 ? kBlendAlpha : kBlendOpaque);
    }
    func->AddValue(shader.Get());
    return func;
}

CGameAvatar::EExpression GetExpressionFromText(std::u16string_view text)
{
    constexpr std::u16string_view kHappy[] = { u":)", u":-)", u";-)", u";)", u":D", u":-D", u"^_^", u"^^", u"^o^" },
                                  kSad[] = { u":(", u":-(", u":'(", u">_<" };
    // Finds a smiley anywhere, also within a word: "Score:Done" contains ":D" and counts as happy.
    const auto isThere = [&](std::u16string_view smiley) { return text.find(smiley) != text.npos; };
    if (std::ranges::any_of(kHappy, isThere)) return CGameAvatar::Happy;
    return std::ranges::any_of(kSad, isThere) ? CGameAvatar::Sad : CGameAvatar::Normal;
}
