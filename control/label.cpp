/*
 * Shows one of three things: a picture from ExternalShader, else one from Bitmap, else the text.
 * Draw chooses between them, and each branch releases the trees of the other kind. The setters for
 * text and picture draw at once, while SetText and direct assignments do not. Paging depends on
 * the number of lines, which GetLineCount takes from the translated text.
 */
#include "control/label.h"

#include "core/chunk_rows.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_img.h"
#include "plug/font/font.h"
#include "plug/geometry/sprite_tree.h"
#include "plug/shading/shader_apply.h"

#include <algorithm>

// Three chunks store these fields in this order, so changing it would break the reading of saved
// labels.
#define CONTENT it.Label, it.Bitmap, it.DontDrawText

// clang-format off
MW_CLASS_TABLE(CControlLabel) = {
    .ClassId = 0x07006000,
    .Factory = MwNew<CControlLabel>,
    .Members = {
        FIELD(Label, SET(SetLabel)),
        FIELD(DontDrawText),
        NODE(Bitmap, CPlugBitmap, SET(SetBitmap)),
        NODE(ExternalShader, CPlugShaderApply, SET(SetExternalShader)),
        FIELD(CurrentPage, SET(SetCurrentPage)),
        VALUE(u32, PageCount, .Access = kRead, GET(GetPageCount)),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ReadOldStyle(archive))},
        {0x001, kReadOnly, RUNS(DoFields(archive, it.Label); it.DontDrawText = true)},
        {0x002, kReadOnly, STORES(it.Label, it.DontDrawText)},
        {0x003, kReadOnly, STORES(it.MaxLine)},
        {0x004, kReadOnly, STORES(it.MaxLine, it.ClipLength)},
        {0x005, kReadOnly, STORES(CONTENT, it.MaxLine, it.ClipLength)},
        {0x006, kReadOnly, STORES(CONTENT, it.MaxLine, it.ClipLength, it.TextMode)},
        {0x007, kSaved, STORES(CONTENT)},
    },
};
// clang-format on

CControlLabel::CControlLabel()
{
    AddFocusArea = IsStackNeeded = false;
    IsReadOnly = true;
}

void CControlLabel::OnCreate()
{
    Label = u"Label";
    CControlText::OnCreate();
}

void CControlLabel::ReadOldStyle(CClassicArchive& archive)
{
    // Other controls may share the style, and the values read below must not change theirs.
    MakeStyleUnique();
    CControlStyle& style = GetStyleOrDefault();
    DoFields(archive, style.Font, style.FontHeight, style.FontRatioXY, style.Label.Color, style.Label.ColorAlpha);
}

bool CControlLabel::SetText(const CFastStringInt& text)
{
    if (text == Label) return false;
    Label = text;
    return true;
}

void CControlLabel::SetLabel(const CFastStringInt& text)
{
    Label = text;
    Draw();
}

void CControlLabel::SetBitmap(CPlugBitmap* bitmap)
{
    Bitmap = bitmap;
    Draw();
}

void CControlLabel::SetExternalShader(CPlugShaderApply* shader)
{
    ExternalShader = shader;
    Draw();
}

// The pages of a long text.

u32 CControlLabel::GetLineCount()
{
    // The generator may still hold the text of the last drawing, so it gets the present one before
    // the base class counts.
    if (CPlugTreeGenText* text = GetGenText()) {
        const ETextMode mode = TextMode == ETextMode::Default ? ETextMode::Normal : TextMode;
        text->Text = GetStyleOrDefault().GetTextLook(mode).CharAttributes + Translate(Label);
    }
    return CControlText::GetLineCount();
}

u32 CControlLabel::GetPageCount() const
{
    const u32 lineCount = MaxLine > 0 ? const_cast<CControlLabel*>(this)->GetLineCount() : 0;
    // Rounds up: 7 lines with a MaxLine of 3 give 6 / 3 + 1 = 3 pages, and 6 lines give 5 / 3 + 1
    // = 2.
    return lineCount ? (lineCount - 1) / u32(MaxLine) + 1 : 0;
}

void CControlLabel::SetCurrentPage(u32 page)
{
    if (page >= GetPageCount()) return;
    // Stays set from here on, so later texts are shown by page too.
    m_ShowsOnlyCurrentPage = true;
    CurrentPage = page;
    Draw();
}

// Drawing.

void CControlLabel::Draw()
{
    IsReadOnly = true;
    if (ExternalShader)
        DrawPicture(*ExternalShader, {});
    else if (Bitmap) {
        const auto layout = Bitmap->Image ? Bitmap->Image->Layout() : SPlugImgLayout();
        // The longer side is scaled to 0.5, so 256 by 128 becomes 0.5 by 0.25. An image without a
        // size gets 0.5 by 0.5, which avoids a division by 0.
        const float width = float(layout.Width), height = float(layout.Height), longer = std::max(width, height);
        DrawPicture(*Bitmap,
                    longer > 0 ? GmVec2{ width / longer * 0.5f, height / longer * 0.5f } : GmVec2{ 0.5f, 0.5f });
    } else {
        ReleaseTree(m_Picture);
        DrawText();
    }
    CControlText::Draw();
}

void CControlLabel::DrawPicture(CMwNod& source, GmVec2 sizeIfNoBox)
{
    ReleaseTextTrees();
    CPlugTree* const drawTree = GetDrawTree();
    if (!drawTree) return;
    // The old picture is used again only if it hangs in the present draw tree and came from the
    // same source.
    if (m_Picture && (m_Picture->GetParent() != drawTree || m_PictureSource.Get() != &source)) ReleaseTree(m_Picture);
    m_PictureSource = &source;
    // A picture that is drawn again keeps its shader, because BuildSpriteTree would make a new one from a bitmap.
    CMwNod* const shading = m_Picture && m_Picture->Shader ? static_cast<CMwNod*>(m_Picture->Shader.Get()) : &source;
    BuildSpriteTree(&m_Picture, shading, { .Size = Box.IsEmpty() ? sizeIfNoBox : GetSize() });
    GmIso4 location;
    if (!Box.IsEmpty()) location.Transl = { Box.Center.x, Box.Center.y, 0 };
    m_Picture->SetLocation(location);
    if (!m_Picture->GetParent()) drawTree->AddChild(m_Picture.Get());
}

void CControlLabel::DrawText()
{
    if (HasDesignedSolid() && DontDrawText) {
        ReleaseTextTrees();
        CPlugTree* const drawTree = GetDrawTree();
        const CControlStyle& style = GetStyleOrDefault();
        // A shader is only replaced here, not added to a tree that has none.
        if (drawTree && drawTree->Shader && style.DefaultShader) drawTree->Shader = style.DefaultShader;
        return;
    }
    SControlText text = MakeText(Translate(Label), ETextMode::Normal);
    if (HasDesignedSolid()) {
        // The text was made before the box was taken from the visual, so it is given the new box
        // afterwards.
        SetBoxFromVisual(false);
        text.Box = Box;
    }
    // CurrentPage is checked only once a generator exists. The maximum with 1 keeps a count of 0
    // pages from wrapping around.
    if (m_ShowsOnlyCurrentPage && MaxLine > 0) {
        // If a new text has too few pages for `CurrentPage`, its last page is shown.
        if (GetGenText()) CurrentPage = std::min(CurrentPage, std::max(GetPageCount(), 1u) - 1);
        text.FirstLine = CurrentPage * u32(MaxLine);
        text.EndLine = text.FirstLine + u32(MaxLine);
    }
    ShowText(text);
}

void CControlLabel::Clean()
{
    ReleaseTree(m_Picture);
    CControlText::Clean();
}
