/*
 * Makes catalogue articles from file headers, collectors or bare identifiers, and loads the
 * collector behind an article on demand. GetCollector takes hold of the object and links it back
 * to the article, and Purge undoes both. SetLoadContext compares the coming decoration with the
 * remembered one and purges the articles that no longer fit. Skins are addressed by their index in
 * SkinPackDescs, and the icon functions turn such an index into a checksum to get a picture.
 */
#include "game/map/catalog/article.h"

#include "core/class_registry.h"
#include "core/text/format.h"
#include "core/text/i18n.h"
#include "function/enum.h"
#include "game/map/blocks/block_info.h"
#include "game/map/collector.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_gen.h"
#include "plug/skin/game_skin.h"
#include "system/packs/pack_manager.h"
#include "system/read_header_chunk.h"
#include "system/redirects.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameCtnArticle) = {
    .ClassId = 0x0301F000,
    .Factory = MwNew<CGameCtnArticle>,
    .Members = {
        FIELD(Name, .Access = kRead),
        NODE(CollectorFid, CSystemFid, .Access = kRead),
        VALUE(bool, IsLoaded, .Access = kRead, GET(GetIsLoaded)),
        ACTION(Preload),
        ACTION(Purge),
        FIELD_AS(IdentId, Ident.Id, .Access = kRead),
        VALUE(EGameCollection, CollectionId, GET(GetCollection), SET(SetCollection)),
        FIELD_AS(IdentAuthor, Ident.Author, .Access = kRead),
        NODE(BitmapIcon, CPlugBitmap, .Access = kRead),
        NODE(GameSkin, CPlugGameSkin, .Access = kRead),
        NODE(SkinPackDescs, CSystemPackDesc, .Access = kRead),
        FIELD(CurrentSkin),
        ACTION(RefreshBitmap),
        FIELD(NbAvailableCurrent),
        FIELD(NbAvailableMax),
        FIELD(IsAvailableForLoadedTile, .Access = kRead),
        FIELD(PageName, .Access = kRead),
        FIELD(ShortcutString, .Access = kRead),
        FIELD(AmountString, .Access = kRead),
    },
};
// clang-format on

namespace {

// An article is in this list exactly while its m_HeldCollector is set. The pointers keep no
// article alive, so the destructor has to call Purge to take its own out.
std::vector<CGameCtnArticle*> s_Loaded; // articles that hold their collector, in the order of loading
struct {
    SGameCtnIdentifier Ident;
    CMwNodLink<CSystemPackDesc> Skin;
} s_LoadContext;

} // namespace

CGameCtnArticle::~CGameCtnArticle() { Purge(); }

CMwNodRef<CGameCtnArticle> CGameCtnArticle::CreateFromIdent(CSystemFid* fid, const SGameCtnIdentifier& ident,
                                                            const CFastString& pageName)
{
    const CMwNodRef<CGameCtnArticle> article = new CGameCtnArticle;
    article->CollectorFid = fid;
    article->Ident = ident;
    article->SetPage(pageName);
    return article;
}

CMwNodRef<CGameCtnArticle> CGameCtnArticle::CreateFromFid(CSystemFid& fid, const SGameCtnIdentifier* ident,
                                                          CPlugGameSkin* defaultSkin)
{
    SGameCtnCollectorDesc desc;
    // Starts over from an empty description if the chunk cannot be read, so that nothing half-read
    // gets into the article.
    if (!ReadHeaderChunk(fid, 0x0301A003, desc)) desc = {};
    if (ident) desc.Ident = *ident;
    // Skipped only if the caller gave an identifier with an assigned Id, which then stays exactly
    // as given.
    if (!ident || !ident->Id.IsAssigned()) DeriveIdentFromFid(fid, desc.Ident);
    const CMwNodRef<CGameCtnArticle> article = CreateFromIdent(&fid, desc.Ident, desc.PageName);
    article->Name = desc.Name;
    // Moved last, since the lines above still read from `desc`.
    article->Desc = std::move(desc);
    article->GameSkin = CPlugGameSkin::LoadFromHeader(fid);
    if (!article->GameSkin) article->GameSkin = defaultSkin;
    article->RefreshBitmap();
    return article;
}

CMwNodRef<CGameCtnArticle> CGameCtnArticle::CreateFromCollector(CGameCtnCollector& collector)
{
    // A collector whose fid is not a CSystemFidFile gives null too.
    if (!collector.Fid || !collector.Fid->IsKindOf(ClassIdOf<CSystemFidFile>)) return {};
    const CMwNodRef<CGameCtnArticle> article = CreateFromIdent(collector.Fid, collector.Ident, collector.PageName);
    article->Name = collector.Name;
    article->Desc.SetFromCollector(collector);
    article->RefreshBitmap();
    return article;
}

void CGameCtnArticle::SetPage(const CFastString& name)
{
    PageName = name;
    PagePath.clear();
    const CFastString path = ToUtf8(Widen(name)); // without kUtf8Mark, which would become a part of the first name
    // The last round is the one that finds no further slash, where substr cuts the length to what
    // is left. "Roads/Ramps" gives "Roads" and "Ramps", "Rocks/" gives "Rocks" and an empty part,
    // and an empty name gives one empty part.
    for (size_t begin = 0, end = 0; end != path.npos; begin = end + 1) {
        end = path.find('/', begin);
        PagePath.push_back(path.substr(begin, end - begin));
    }
}

CMwNod* CGameCtnArticle::GetCollector(bool onlyIfLoaded)
{
    if (!CollectorFid) return nullptr;
    // Redirects are applied on each call, so the same article can lead to another object once the
    // current parameters change.
    CSystemFid& fid = ApplyFidRedirects(*CollectorFid);
    CMwNodRef<CMwNod> nod = fid.GetNod(CSystemFidParameters::GetCurrent());
    if (!nod && !onlyIfLoaded) nod = CSystemArchiveNod::LoadNodFromFid(fid);
    // If a redirect now leads to another object, the former one is let go first. Purge also takes
    // this article out of s_Loaded, so that the push below cannot enter it twice.
    if (nod && !onlyIfLoaded && nod != m_HeldCollector) {
        Purge();
        m_HeldCollector = nod;
        s_Loaded.push_back(this);
    }
    // Also happens with `onlyIfLoaded`: a mere query passes on the skin and makes this article the
    // one the collector belongs to. An article without a skin leaves the collector's skin alone.
    if (auto* const collector = NodAs<CGameCtnCollector>(nod.Get())) {
        if (GameSkin) collector->Skin = GameSkin;
        collector->Article = this;
    }
    return nod.Get();
}

void CGameCtnArticle::Purge()
{
    if (!m_HeldCollector) return;
    std::erase(s_Loaded, this);
    // Empties the member first, while `nod` keeps the object alive until its link is cleared.
    const CMwNodRef<CMwNod> nod = std::exchange(m_HeldCollector, {});
    auto* const collector = NodAs<CGameCtnCollector>(nod.Get());
    // Several articles can stand for one file. If another one has claimed the collector since, its
    // link must stay.
    if (collector && collector->Article.Get() == this) collector->Article = nullptr;
}

static void PurgeIf(auto isPurged)
{
    // A copy, because Purge erases from s_Loaded during the loop. It holds references, because
    // letting go of a collector may release the last one to an article further on.
    const std::vector<CMwNodRef<CGameCtnArticle>> loaded(s_Loaded.begin(), s_Loaded.end());
    for (const auto& article : loaded)
        if (isPurged(*article)) article->Purge();
    // Comes after the loop, when the purged articles no longer hold their collectors.
    CGameCtnBlockInfo::ReleaseUnusedCycles();
}

void CGameCtnArticle::PurgeAll()
{
    PurgeIf([](const CGameCtnArticle&) { return true; });
    s_LoadContext = {};
}

void CGameCtnArticle::SetLoadContext(const SGameCtnIdentifier& decorationIdent, CSystemPackDesc* decorationSkin)
{
    // Refers into s_LoadContext, so it has to be read before PurgeAll or the assignment at the end
    // changes it.
    const SGameCtnIdentifier& former = s_LoadContext.Ident;
    const bool isSameRound =
        decorationSkin == s_LoadContext.Skin.Get() && decorationIdent.Collection == former.Collection;
    // After decoration A by ada without a skin, A by ada with a skin purges all articles, but A by
    // bob with a skin only those that PurgeIf picks. A change of author alone purges nothing.
    // After PurgeAll the former author is empty, so a decoration with an author takes the milder
    // way.
    if (!isSameRound && decorationIdent.Author == former.Author)
        PurgeAll();
    else if (!isSameRound || decorationIdent.Id != former.Id)
        PurgeIf([&](const CGameCtnArticle& article) {
            return article.Ident.Collection != decorationIdent.Collection ||
                   article.IsCollectorOfClass(ClassIdOf<CGameCtnDecoration>);
        });
    s_LoadContext = { decorationIdent, decorationSkin };
}

bool CGameCtnArticle::IsCollectorOfClass(u32 classId) const
{
    // False for an article without a file, and so are the checks built on this one.
    return CollectorFid && IsClassIdKindOf(CollectorFid->GetContentClassId(), classId);
}

bool CGameCtnArticle::IsTerrainBlock() const
{
    return IsCollectorOfClass(ClassIdOf<CGameCtnBlockInfoFlat>) ||
           IsCollectorOfClass(ClassIdOf<CGameCtnBlockInfoFrontier>) ||
           IsCollectorOfClass(ClassIdOf<CGameCtnBlockInfoTransition>);
}

EObjectInfoType CGameCtnArticle::GetObjectInfoType() const
{
    if (!IsCollectorOfClass(ClassIdOf<CGameCtnObjectInfo>)) return EObjectInfoType::Undefined;
    EObjectInfoType type{};
    // An item without a readable type in its header counts as a vehicle. The check above has made
    // sure that CollectorFid is set.
    return ReadHeaderChunk(*CollectorFid, 0x0301C000, type) ? type : EObjectInfoType::Vehicle;
}

static u32 FindSkin(const auto& skins, auto isWanted)
{
    // Passes over elements whose skin is gone, but still counts them, so the result is an index
    // into the whole list.
    const auto found = std::ranges::find_if(skins, [&](const auto& skin) { return skin && isWanted(*skin); });
    return found == skins.end() ? CGameCtnArticle::kNoSkin : u32(found - skins.begin());
}

u32 CGameCtnArticle::IndexOfSkin(const CSystemPackDesc* skin) const
{
    return FindSkin(SkinPackDescs, [=](const CSystemPackDesc& other) { return &other == skin; });
}

u32 CGameCtnArticle::FindSkinIndexByFile(const CSystemFid* fid) const
{
    // A null `fid` must find nothing, or it would match a skin that has no file.
    return FindSkin(SkinPackDescs, [=](const CSystemPackDesc& skin) { return fid && skin.GetFid() == fid; });
}

u32 CGameCtnArticle::FindSkinIndexByChecksum(const SSha256& checksum) const
{
    return FindSkin(SkinPackDescs, [&](const CSystemPackDesc& skin) { return skin.Checksum == checksum; });
}

u32 CGameCtnArticle::FindSkinIndexByName(std::u16string_view name) const
{
    // Compares the names as shown, without regard to case, so a skin from default.zip is found as
    // "Default".
    for (u32 i = 0; i < SkinPackDescs.size(); ++i)
        if (EqualsNoCase(ToUtf8(GetSkinName(i)), ToUtf8(name))) return i;
    return kNoSkin;
}

u32 CGameCtnArticle::AddSkin(CSystemPackDesc& skin)
{
    const u32 index = IndexOfSkin(&skin);
    if (index != kNoSkin) return index;
    // Goes to the end, so that indices handed out earlier keep their meaning.
    SkinPackDescs.emplace_back(&skin);
    return u32(SkinPackDescs.size() - 1);
}

void CGameCtnArticle::RemoveSkin(const CSystemPackDesc& skin)
{
    const u32 index = IndexOfSkin(&skin);
    if (index == kNoSkin) return;
    SkinPackDescs.erase(SkinPackDescs.begin() + index);
    // Keeps CurrentSkin on the same skin: if it is 2 and index 1 goes, it becomes 1. kNoSkin is
    // larger than any index and has to be excluded, or it would be counted down to 0xFFFFFFFE.
    if (CurrentSkin == index)
        CurrentSkin = kNoSkin;
    else if (CurrentSkin != kNoSkin && CurrentSkin > index)
        --CurrentSkin;
}

CFastStringInt CGameCtnArticle::GetSkinName(u32 index) const
{
    if (GameSkin && index < SkinPackDescs.size()) return GameSkin->GetSkinName(SkinPackDescs[index].Get());
    return CFastStringInt(CClassicI18n::s_Instance.Translate(u"|SkinName|Default"));
}

CSystemPackDesc* CGameCtnArticle::GetSkinOrDefault(u32 index) const
{
    // Covers kNoSkin as well, which is beyond the end of any list.
    if (index >= SkinPackDescs.size() || !SkinPackDescs[index]) index = FindDefaultSkinIndex();
    return index == kNoSkin ? nullptr : SkinPackDescs[index].Get();
}

SSha256 CGameCtnArticle::GetSkinChecksum(u32 index) const
{
    // Only kNoSkin falls back to the default here. An index that is out of range or whose skin is
    // gone gives zeros, unlike in GetSkinOrDefault.
    if (index == kNoSkin) index = FindDefaultSkinIndex();
    return index < SkinPackDescs.size() && SkinPackDescs[index] ? SkinPackDescs[index]->Checksum : SSha256{};
}

void CGameCtnArticle::RefreshBitmap()
{
    // Asks only for a loaded object, so refreshing an icon loads no collector.
    auto* const collector = NodAs<CGameCtnCollector>(GetCollector(true));
    if (!CollectorFid)
        BitmapIcon = {};
    else if (collector && collector->IconFid)
        BitmapIcon = collector->CreateIconBitmap();
    else
        BitmapIcon = CGameCtnCollector::CreateIconBitmapFromHeader(*CollectorFid);
}

bool CGameCtnArticle::HasIcon() const { return BitmapIcon || (GameSkin && GameSkin->FindIconIndex() >= 0); }

void CGameCtnArticle::SetBitmapIcon(CPlugBitmap* bitmap, CMwId spriteName)
{
    BitmapIcon = bitmap;
    IconId = spriteName;
}

CMwNodRef<CPlugBitmap> CGameCtnArticle::GetIconBitmap() { return BitmapIcon ? BitmapIcon : GetSkinIconBitmap(kNoSkin); }

CMwNodRef<CPlugBitmap> CGameCtnArticle::GetIconBitmapForSkin(const SSha256& checksum)
{
    if (GameSkin && GameSkin->FindIconIndex() >= 0) {
        const CSystemPackManager* const manager = CSystemPackManager::s_Instance;
        return GameSkin->CreateIconBitmap(manager ? manager->FindPackDescByChecksum(checksum) : nullptr);
    }
    // The empty bitmap stays in BitmapIcon, so later calls return the same one and HasIcon is true
    // from then on.
    if (!BitmapIcon) {
        BitmapIcon = new CPlugBitmap;
        BitmapIcon->SetImage(new CPlugFileGen);
    }
    return BitmapIcon;
}

CMwNodRef<CFuncEnum> CGameCtnArticle::CreateIconEnum(u32 skinIndex, bool preferOwnIcon)
{
    // The article's own icon stands only for the default look. A chosen skin has to show its own
    // picture.
    const bool isOwn = preferOwnIcon && skinIndex == kNoSkin && BitmapIcon;
    const CMwNodRef<CPlugBitmap> bitmap = isOwn ? BitmapIcon : GetSkinIconBitmap(skinIndex);
    const CMwNodRef<CFuncEnum> icons = new CFuncEnum;
    icons->SetWantedCount(6);
    // IconId names a sprite of the atlas, so it means nothing for a bitmap without one.
    if (bitmap->Atlas) icons->Id = icons->DefaultSpriteName = IconId;
    icons->Values[0] = bitmap.Get();
    return icons;
}

void CGameCtnArticle::UpdateAmountString(SShownAmounts shown)
{
    // With 3 of 12 left this gives "3/12", with only the maximum of 1234 shown "1 234", and with
    // neither an empty string.
    AmountString = shown.Current ? Grouped(NbAvailableCurrent) : "";
    if (shown.Max) AmountString += (shown.Current ? "/" : "") + Grouped(NbAvailableMax);
}
