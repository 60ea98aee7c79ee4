/*
 * Finds styles and icons by id in a buffer, and lends the styles it finds the palette and the
 * master font of the sheet. The link between the two is `PaletteSheet`: a successful `FindById`
 * sets it, and `SetBuffer` clears it when the buffer is exchanged or the sheet dies. Loading reads
 * both the saved chunks and older forms, which are turned into the same fields. The constructor
 * and the loading of saved colours both end in `ResizePalette`, so that code can index the palette
 * by its eight fixed slots.
 */
#include "control/style/style_sheet.h"

#include "control/style/style.h"
#include "core/chunk_rows.h"
#include "core/members/member_tags.h"
#include "plug/font/font.h"
#include "system/archive_nod.h"
#include "system/fid.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CControlStyleSheet) = {
    .ClassId = 0x07027000,
    .Factory = MwNew<CControlStyleSheet>,
    .Members = {
        NODE(Buffer, CMwRefBuffer, SET(SetBuffer)),
        NODE(MasterStyle, CControlStyle),
        NODE(Overrides, CMwNod, .Access = kReadWrite | kAdd | kRemove),
        NODE(PagerIconStyle, CControlStyle),
        NODE(PagerTextStyle, CControlStyle),
        NODE(PagerTextBackgroundStyle, CControlStyle),
        FIELD(Colors, .Access = kReadWrite | kFixedLength),
        FIELD(ColorsAlpha, .Access = kReadWrite | kFixedLength),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ReadOldStyles(archive))},
        {0x001, kReadOnly, RUNS(it.ReadOldFont(archive))},
        {0x002, kSaved, STORES(it.MasterStyle)},
        {0x003, kSaved, RUNS(
            CMwNodRef<CMwRefBuffer> buffer = it.Buffer;
            DoFields(archive, buffer);
            it.SetBuffer(buffer.Get()))},
        {0x004, kReadOnly, RUNS(it.ReadOldColors(archive))},
        {0x005, kSaved, RUNS(it.ArchiveColors(archive))},
        {0x006, kReadOnly, STORES(OldNods<2>(), it.PagerIconStyle, it.PagerTextStyle)},
        {0x007, kSaved, [](Self& sheet, CClassicArchive& archive) {
            u32 version = 2;
            if (!CheckChunkVersion(archive, &version)) return;
            DoFields(archive, sheet.PagerIconStyle, sheet.PagerTextStyle);
            archive.DoNodList(&sheet.Overrides);
            // Data below version 2 ends with the overrides, so this style must stay last and
            // behind the version test.
            if (version >= 2) DoFields(archive, sheet.PagerTextBackgroundStyle);
        }},
    },
};
// clang-format on

CControlStyleSheet::CControlStyleSheet() { ResizePalette(); }
// Styles may outlive the sheet, so their links to it are cut while the buffer can still be walked.
CControlStyleSheet::~CControlStyleSheet() { SetBuffer(nullptr); }
// A clone, so that changes to this master style, such as another font, leave the default look
// alone.
void CControlStyleSheet::OnCreate() { MasterStyle = LoadDefaultControlStyle()->Clone(); }

// Keeps the values that are there, cuts what is beyond eight and fills gaps with opaque white. One
// loaded colour stays in slot 0, and slots 1 to 7 become white.
void CControlStyleSheet::ResizePalette()
{
    Colors.resize(kColorCount, { 1, 1, 1 });
    ColorsAlpha.resize(kColorCount, 1);
}

CMwNod* CControlStyleSheet::FindById(CMwId id)
{
    // Compares ids, not pointers: an override hides a buffer entry even if it is a different node
    // with the same id.
    const bool isHidden =
        std::ranges::any_of(Overrides, [id](const CMwNodRef<CMwNod>& nod) { return nod && nod->GetId() == id; });
    CMwNod* const found = Buffer && !isHidden ? Buffer->FindById(id) : nullptr;
    // If several sheets hold the style, the last one to find it provides its colours. A hidden
    // style is not claimed.
    if (auto* const style = NodAs<CControlStyle>(found)) style->PaletteSheet = this;
    return found;
}

CControlStyle* CControlStyleSheet::GetStyleById(CMwId id)
{
    CMwNod* const found = FindById(id);
    // Icons have ids in the same buffer, so an id that belongs to icons gives null here.
    return NodAs<CControlStyle>(found);
}

void CControlStyleSheet::SetBuffer(CMwRefBuffer* buffer)
{
    if (buffer == Buffer.Get()) return;
    for (u32 i = 0; Buffer && i < Buffer->GetCount(); ++i) {
        auto* const style = NodAs<CControlStyle>(Buffer->GetAt(i));
        // Another sheet may have found the style since. Its link must survive, so only links to
        // this sheet are cleared.
        if (style && style->PaletteSheet.Get() == this) style->PaletteSheet = nullptr;
    }
    Buffer = buffer;
}

static CMwNodRef<CMwNod> LoadNamedFile(CClassicArchive& archive)
{
    CMwNodRef<CSystemFid> fid;
    archive.DoFid(&fid);
    return fid ? CSystemArchiveNod::LoadNodFromFid(*fid) : nullptr;
}

void CControlStyleSheet::ReadOldStyles(CClassicArchive& archive)
{
    const CMwNodRef<CMwNod> nod = LoadNamedFile(archive);
    // If the file is missing or holds another class, the present buffer stays.
    if (auto* const buffer = NodAs<CMwRefBuffer>(nod.Get())) SetBuffer(buffer);
}

void CControlStyleSheet::ReadOldFont(CClassicArchive& archive)
{
    CMwNodRef<CSystemFid> unused;
    // This entry is read only to move the archive on to the font's entry.
    archive.DoFid(&unused);
    const CMwNodRef<CMwNod> nod = LoadNamedFile(archive);
    if (!nod) return;
    // Happens for a node of any class. If it is not a font, the fresh clone keeps the default
    // font.
    MasterStyle = LoadDefaultControlStyle()->Clone();
    if (auto* const font = NodAs<CPlugFont>(nod.Get())) MasterStyle->Font = font;
}

void CControlStyleSheet::ReadOldColors(CClassicArchive& archive)
{
    CFastArray<GmVec4> colors;
    archive.DoArray(&colors);
    // The old array may have any length: extra colours are dropped, and slots without one keep
    // their values.
    for (u32 i = 0; i < std::min<size_t>(colors.size(), kColorCount); ++i) {
        Colors[i] = { colors[i].x, colors[i].y, colors[i].z };
        ColorsAlpha[i] = colors[i].w;
    }
}

void CControlStyleSheet::ArchiveColors(CClassicArchive& archive)
{
    archive.DoArray(&Colors);
    archive.DoArray(&ColorsAlpha);
    // Loading gives the arrays the length found in the file, so they are brought back to eight.
    ResizePalette();
}
