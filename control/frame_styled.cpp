/*
 * Gives the controls inside a frame their style sheet and the owner of their links. Both are
 * looked up through the parents: the sheet is that of the root, while a frame's own link control
 * serves if no parent offers one. The link control is found when the frame enters a scene and
 * forgotten when it leaves.
 */
#include "control/frame_styled.h"

#include "control/style/style_sheet.h"
#include "control/text/url_links.h"
#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CControlFrameStyled) = {
    .ClassId = 0x07026000,
    .Factory = MwNew<CControlFrameStyled>,
    .Members = {
        NODE(StyleSheet, CControlStyleSheet, SET(SetStyleSheet)),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ReadOldStyles(archive))},
        {0x001, kSaved, STORES(it.StyleSheet)},
    },
};
// clang-format on

CControlFrameStyled::CControlFrameStyled() = default;
CControlFrameStyled::~CControlFrameStyled() = default;

void CControlFrameStyled::ReadOldStyles(CClassicArchive& archive)
{
    // The old form holds a bare buffer of styles, so a sheet is made around it.
    CMwNodRef<CMwRefBuffer> styles;
    DoFields(archive, styles);
    StyleSheet = new CControlStyleSheet;
    StyleSheet->SetBuffer(styles.Get());
}

void CControlFrameStyled::SetStyleSheet(CControlStyleSheet* sheet)
{
    StyleSheet = sheet;
    // Other styles can change the layout of the controls. Assigning StyleSheet directly skips this
    // step.
    RelayoutLeaves();
}

// Returns the sheet of the root: the StyleSheet of a frame below the root has no effect.
CControlStyleSheet* CControlFrameStyled::GetStyleSheet() const
{
    return GetParent() ? GetParent()->GetStyleSheet() : StyleSheet.Get();
}

SControlLinksOwner* CControlFrameStyled::GetUrlLinks() const
{
    SControlLinksOwner* const above = GetParent() ? GetParent()->GetUrlLinks() : nullptr;
    return above ? above : m_UrlLinksControl.Get();
}

void CControlFrameStyled::OnAddedToScene()
{
    std::vector<CControlBase*> found;
    CollectDescendantsOfClass(ClassIdOf<CControlUrlLinks>, found);
    // If there are several, the first one found is used.
    m_UrlLinksControl = found.empty() ? nullptr : static_cast<CControlUrlLinks*>(found[0]);
    CControlFrame::OnAddedToScene(); // draws the frame's texts, which need m_UrlLinksControl for their links
}

void CControlFrameStyled::OnRemovedFromScene()
{
    m_UrlLinksControl = nullptr;
    CControlFrame::OnRemovedFromScene();
}
