/*
 * Describes how a collector is stored and completes it after loading. The chunk table reads
 * several older layouts and writes the kSaved ones, while the header chunks repeat the
 * description, icon and skin so that they can be read without the object. After the chunks,
 * OnArchiveRead fills gaps from the file itself: the icon from the header, the identifier from the
 * path, and the name from the identifier. Icon bitmaps come either from the icon file or straight
 * from a file's header.
 */
#include "game/map/collector.h"

#include "core/text/i18n.h"
#include "game/map/catalog/article.h"
#include "game/map/object_files.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_gen.h"
#include "plug/skin/game_skin.h"
#include "system/engine.h"

static CFastStringInt TranslateText(std::u16string_view text)
{
    return CFastStringInt(CClassicI18n::s_Instance.Translate(text));
}

static void SkipNat32s(CClassicArchive& archive, u32 count)
{
    // When writing, this puts out zeros, so that saved chunks such as 0x007 keep the layout that
    // their readers expect.
    for (u32 unused = 0; count; --count) archive.DoNat32(&unused);
}

// clang-format off
MW_CLASS_TABLE(CGameCtnCollector) = {
    .ClassId = 0x0301A000,
    .Factory = MwNew<CGameCtnCollector>,
    .Members = {
        VALUE(EGameCollection, CollectionId, GET(GetCollection), SET(SetCollection)),
        FIELD_AS(Author, Ident.Author),
        FIELD(Name),
        FIELD(Description),
        FIELD(IsInternal),
        FIELD(PageName),
        FIELD(CatalogPosition),
        NODE(IconFid, CPlugFileImg),
        FIELD(IconUseAutoRender),
        FIELD(IconQuarterRotationY),
        FIELD(DefaultSkinName, .Access = kRead),
        VALUE(u32, AmountAvailableCurrent, GET(GetAmount), SET(SetAmount)),
        VALUE(u32, AmountAvailableMax, GET(GetMaxAmount), SET(SetMaxAmount)),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& collector, CClassicArchive& archive) {
            archive.DoString(&collector.PageName);
            CMwNodRef<CPlugBitmap> bitmap;
            archive.DoNodRef(&bitmap);
            // This layout refers to a bitmap instead of an image file, so the icon is taken from
            // the image inside the bitmap.
            collector.IconFid.Set(bitmap ? bitmap->Image.Get() : nullptr);
        }},
        {0x001, kReadOnly, [](Self& collector, CClassicArchive& archive) {
            archive.DoString(&collector.PageName);
            CMwNodRef<CPlugFileImg> image;
            archive.DoNodRef(&image);
            collector.IconFid.Set(image.Get());
        }},
        {0x002, kReadOnly, [](Self& collector, CClassicArchive& archive) {
            collector.Ident.Archive(archive);
            // Derived classes can adjust the identifier here. It has to be read first, and chunk
            // 0x00B, which also holds an identifier, does not make this call.
            collector.OnLegacyIdentRead();
        }},
        {0x003, kReadOnly, [](Self& collector, CClassicArchive& archive) { collector.ArchivePageAndIcon(archive); }},
        {0x004, kReadOnly, [](Self& collector, CClassicArchive& archive) {
            collector.ArchivePageAndIcon(archive);
            SkipNat32s(archive, 1);
        }},
        {0x005, kReadOnly, [](Self& collector, CClassicArchive& archive) {
            archive.DoBool(&collector.IsInternal);
            archive.DoNat32(&collector.CatalogPosition);
            SkipNat32s(archive, 3);
        }},
        {0x006, kReadOnly, [](Self&, CClassicArchive& archive) { SkipNat32s(archive, 1); }},
        {0x007, kSaved, [](Self& collector, CClassicArchive& archive) {
            archive.DoBool(&collector.IsInternal);
            SkipNat32s(archive, 1);
            archive.DoNat32(&collector.CatalogPosition);
            SkipNat32s(archive, 3);
        }},
        {0x008, kSavedExceptR, [](Self& collector, CClassicArchive& archive) { archive.DoNodRef(&collector.Skin); }},
        {0x009, kSaved, [](Self& collector, CClassicArchive& archive) {
            collector.ArchivePageAndIcon(archive);
            collector.AuxiliaryId.Archive(archive);
        }},
        {0x00A, kReadOnly, [](Self&, CClassicArchive& archive) { CMwId().Archive(archive); }},
        {0x00B, kSaved, [](Self& collector, CClassicArchive& archive) { collector.Ident.Archive(archive); }},
        {0x00C, kSaved, [](Self& collector, CClassicArchive& archive) { archive.DoStringInt(&collector.Name); }},
        {0x00D, kSaved, [](Self& collector, CClassicArchive& archive) { archive.DoStringInt(&collector.Description); }},
        {0x00E, kSaved, [](Self& collector, CClassicArchive& archive) {
            archive.DoBool(&collector.IconUseAutoRender);
            archive.DoNat32(&collector.IconQuarterRotationY);
        }},
        {0x00F, kSaved, [](Self& collector, CClassicArchive& archive) { archive.DoString(&collector.DefaultSkinName); }},
    },
    .HeaderChunks = {
        {0x003, kSaved, [](Self& collector, CClassicArchive& archive) {
            SGameCtnCollectorDesc desc;
            // The description is a temporary copy. Reading this chunk therefore leaves the
            // collector as it is; the same values are in the body chunks 0x007, 0x009, 0x00B,
            // 0x00C and 0x00D.
            desc.SetFromCollector(collector);
            desc.Archive(archive);
        }},
        {0x004, kSaved, [](Self& collector, CClassicArchive& archive) {
            SGameCtnCollectorIcon icon;
            // A collector without a usable icon leaves this chunk without data.
            if (icon.BuildFromCollector(collector)) icon.Archive(archive);
        }},
        {ClassIdOf<CPlugGameSkin>, kSaved, [](Self& collector, CClassicArchive& archive) {
            if (collector.Skin) CPlugGameSkin::ArchiveHeader(collector.Skin, archive);
        }},
        {0x006, kSaved, [](Self& collector, CClassicArchive& archive) { archive.DoNat64(&collector.ExtraHeaderValue); }},
    },
};
// clang-format on

CGameCtnCollector::CGameCtnCollector() : Name(TranslateText(u"Unnamed")), Description(TranslateText(u"No Description"))
{
}

void CGameCtnCollector::ArchivePageAndIcon(CClassicArchive& archive)
{
    archive.DoString(&PageName);
    // This value matters for writing. When reading, DoBool replaces it with the stored flag, which
    // tells whether a file reference follows. Chunks 0x003, 0x004 and 0x009 share this layout, so
    // a change here affects old files too.
    bool hasIconFid = IconFid.Fid && (KeepIconFid || archive.ChunkAudience != CClassicArchive::R);
    archive.DoBool(&hasIconFid);
    if (hasIconFid) IconFid.Archive(archive);
}

void CGameCtnCollector::OnArchiveRead()
{
    // The header is opened only if the body named no icon file and no icon is cached yet, so an
    // icon made by an editor is not replaced.
    if (Fid && !IconFid && !IconCache) {
        auto icon = std::make_unique<SGameCtnCollectorIcon>();
        if (icon->LoadFromHeader(*Fid)) IconCache = std::move(icon);
    }
    // This must come before the next step, which may use the identifier that is derived here as
    // the name.
    if (Fid) DeriveIdentFromFid(*Fid, Ident);
    // The default name from the constructor counts as no name. Both come from TranslateText, so
    // that they compare equal in the same language.
    if (Ident.Id.IsAssigned() && (Name.empty() || Name == TranslateText(u"Unnamed"))) Name = Widen(Ident.Id.GetText());
}

CMwNodRef<CPlugBitmap> CGameCtnCollector::CreateIconBitmap() const
{
    const CMwNodRef<CPlugFileImg> image = IconFid.Fid ? LoadNodRefFromFid<CPlugFileImg>(*IconFid.Fid) : nullptr;
    if (!image) return {};
    const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
    bitmap->SetImage(image);
    return bitmap;
}

CMwNodRef<CPlugBitmap> CGameCtnCollector::CreateIconBitmapFromHeader(CSystemFid& fid)
try {
    SGameCtnCollectorIcon icon;
    // A header chunk can exist and still describe an icon of zero pixels, which counts as no icon.
    if (!icon.LoadFromHeader(fid) || icon.Pixels.empty()) return {};
    const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
    CPlugFileGen& image = bitmap->InitAsGenerated(icon.Width, icon.Height, EPlugImgFormat::Bgra, 4);
    // Pixels are stored row by row: with a width of 64, the pixel (3, 2) is at 2 * 64 + 3 = 131.
    for (u32 y = 0; y < icon.Height; ++y)
        for (u32 x = 0; x < icon.Width; ++x) image.SetPixel(x, y, icon.Pixels[y * icon.Width + x]);
    return bitmap;
} catch (const CClassicBufferException&) {
    // A header that cannot be read to its end is treated like one without an icon, so that listing
    // files does not fail because of it.
    return {};
}

u32 CGameCtnCollector::GetAmount() const { return Article ? Article->NbAvailableCurrent : 0; }
u32 CGameCtnCollector::GetMaxAmount() const { return Article ? Article->NbAvailableMax : 0; }

void CGameCtnCollector::SetAmount(u32 amount)
{
    if (!Article) return;
    Article->NbAvailableCurrent = amount;
    Article->UpdateAmountString({ .Current = true, .Max = true });
}

void CGameCtnCollector::SetMaxAmount(u32 amount)
{
    if (!Article) return;
    Article->NbAvailableMax = amount;
    Article->UpdateAmountString({ .Max = true });
}

void DeriveIdentFromFid(CSystemFid& fid, SGameCtnIdentifier& ident)
{
    const CSystemEngine* const engine = CSystemEngine::s_Instance;
    if (!engine) return;
    // For these files the name is derived again even if one is assigned, which is why the next
    // line checks both conditions.
    const bool isByPlace = fid.GetContentClassId() == ClassIdOf<CGameCtnMacroBlockInfo> && engine->IsInUserFolders(fid);
    if (ident.Id.IsAssigned() && !isByPlace) return;
    CSystemFids* const ofMap = engine->GetFolderByPath(kFolderOfMapItems);
    // The first of these folders whose "Blocks" folder contains the file decides. If none does,
    // the identifier stays unchanged.
    for (CSystemFids* root : { engine->GetUserFolder(), engine->GetDataFolder(), ofMap }) {
        const CSystemFids* const blocks = root ? root->GetFolderByPath(u"Blocks\\", false) : nullptr;
        CFastStringInt path;
        if (!blocks || !fid.GetRelativePath(*blocks, &path)) continue;
        // The whole relative path becomes the name, while its first folder gives the collection.
        // "Moon\Towns\Hut" is named by all of this text, and find returns 4, so "Moon" is looked
        // up. An assigned collection is kept.
        ident.Id.SetName(ToUtf8(path));
        if (!ident.Collection.IsAssigned())
            ident.Collection = FindCollectionIdOfFolder(path.substr(0, path.find(u'\\')));
        return;
    }
}
