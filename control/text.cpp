/*
 * Puts a control's text into its draw tree, and takes the control's box from that text if it has
 * no other. `ShowText` lets the style build or update `TextTree`, attaches it and then has the
 * links shown; the measuring methods read the generator of that tree. `m_HasBoxFromText` tells a
 * measured box, which `ForgetTextSize` may drop, from one set through `SetSize`.
 */
#include "control/text.h"

#include "control/container.h"
#include "control/text/links_owner.h"
#include "core/chunk_rows.h"
#include "core/text/i18n.h"

// clang-format off
MW_CLASS_TABLE(CControlText) = {
    .ClassId = 0x07031000,
    .Members = {
        FIELD(ClipLength),
        FIELD(TextMode),
        FIELD(MaxLine),
        NODE(TextTree, CPlugTree, .Access = kRead),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.MaxLine, it.ClipLength, it.TextMode)},
    },
};
// clang-format on

CPlugTreeGenText* CControlText::GetGenText() const
{
    // Null before a text is built, and also if the tree's generator is of another kind.
    return TextTree ? NodAs<CPlugTreeGenText>(TextTree->GetGenerator()) : nullptr;
}

u32 CControlText::GetLineCount()
{
    const CPlugTreeGenText* const text = GetGenText();
    if (text) return text->GetLineCount();
    const SControlTextLook look =
        GetStyleOrDefault().GetTextLook(TextMode == ETextMode::Default ? ETextMode::Normal : TextMode);
    // The control has no generator of its own, so the lines are counted in a generator that nobody sees.
    const CMwNodRef<CPlugTreeGenText> unseen = new CPlugTreeGenText;
    unseen->Text = look.CharAttributes + Translate(GetText());
    // Font, size, clip length and wrapping decide where lines break, so a field left out here
    // could change the count.
    unseen->Font = look.Font;
    unseen->Height = look.Height;
    unseen->RatioXY = look.RatioXY;
    unseen->ClipLength = ClipLength;
    unseen->MaxLine = u32(MaxLine);
    unseen->IndentsWrappedLines = IndentsWrappedLines;
    return unseen->GetLineCount();
}

GmBoxAligned CControlText::GetTextBox() const
{
    const CPlugTreeGenText* const text = GetGenText();
    return text ? text->TextBox : GmBoxAligned();
}

CFastStringInt CControlText::Translate(const CFastStringInt& text) const
{
    return NoTextTranslation ? text : CClassicI18n::s_Instance.ResolveText(text);
}

// Leaves `Box` empty, so the text goes to the origin of its tree. The text is taken as it is:
// translating it is up to the caller.
SControlText CControlText::MakeText(CFastStringInt text, ETextMode defaultMode) const
{
    return { .Mode = TextMode == ETextMode::Default ? defaultMode : TextMode,
             .Text = std::move(text),
             .AlignVertical = AlignVertical,
             .AlignHorizontal = AlignHorizontal,
             .IsDynamic = IsDynamic,
             .ClipLength = ClipLength,
             .MaxLine = u32(MaxLine),
             .IndentsWrappedLines = IndentsWrappedLines };
}

void CControlText::ShowText(const SControlText& text, const SControlTextIcon* icon)
{
    const CMwNodRef<CPlugTree> drawTree = IsActuallyHidden() ? nullptr : GetDrawTree();
    if (!drawTree) return;
    // The control has moved to another draw tree. The old text would stay under its former parent,
    // so it is released and built anew.
    if (TextTree && TextTree->GetParent() != drawTree.Get()) ReleaseTextTrees();
    const CControlStyle& style = GetStyleOrDefault();
    if (icon)
        style.BuildTextWithIcon(&TextTree, *this, text, *icon);
    else
        style.BuildText(&TextTree, *this, text);
    // The tree is null if the style built no text, and already has a parent if it was reused.
    if (TextTree && !TextTree->GetParent()) drawTree->AddChild(TextTree.Get());
    // Comes last, so that the links are shown for the text just built.
    if (SControlLinksOwner* links = GetParent() ? GetParent()->GetUrlLinks() : nullptr) links->ShowLinks(*this);
}

void CControlText::ReleaseTextTrees()
{
    ReleaseTree(LinkTree);
    ReleaseTree(TextTree);
}

void CControlText::Clean()
{
    ReleaseTextTrees();
    CControlBase::Clean();
}

// Read-only controls take no clicks, but their links do.
void CControlText::OnAddedToScene()
{
    CControlBase::OnAddedToScene();
    if (LinkTree) LinkTree->Flags.IsPickable = true;
}

void CControlText::SetSize(GmVec2 size)
{
    CControlBase::SetSize(size);
    // `HalfDiag` is half the width: 0.2 gives a clip length of 0.4.
    ClipLength = 2 * std::fabs(Box.HalfDiag.x);
    // The box is now a chosen size, which `ForgetTextSize` must not clear.
    m_HasBoxFromText = false;
}

void CControlText::ForgetTextSize()
{
    // Emptying the box makes the next `ComputeBox` measure the text again. The flag is reset in
    // the same step, so a second call does nothing.
    if (std::exchange(m_HasBoxFromText, false)) Box = {};
}

GmBoxAligned CControlText::ComputeBox(bool excludeBackground)
{
    // Measures only when the box is needed. A hidden control keeps its empty box until it is
    // shown.
    if (!IsActuallyHidden() && Box.IsEmpty()) SetBoxFromText();
    return CControlBase::ComputeBox(excludeBackground);
}

// Takes the box of the text. If `ClipLength` is set, the box gets this width. If `MaxLine` is above 1, the box gets
// `MaxLine` times as high.
void CControlText::SetBoxFromText()
{
    CPlugTree* const tree = GetDrawTree();
    if (!tree) return;
    tree->UpdateBBox();
    // With nothing drawn yet the box stays empty, so a later call tries again.
    if (tree->BBox.IsEmpty()) return;
    GmVec3 min = tree->BBox.Min(), max = tree->BBox.Max();
    if (ClipLength > 0) {
        // A text that starts at 0 grows towards greater x: with a clip length of 3, 0 to 2 becomes
        // 0 to 3. Otherwise its greater edge is kept, and -2 to 0 becomes -3 to 0.
        if (min.x != 0)
            min.x = max.x - ClipLength;
        else
            max.x = ClipLength;
    }
    // The lower edge stays. With three lines, y from 0.2 to 0.3 becomes 0.2 to 0.5.
    if (MaxLine > 1) max.y = min.y + (max.y - min.y) * float(MaxLine);
    Box.SetMinMax(min, max);
    m_HasBoxFromText = true;
}
