/*
 * Shows a page number and a page count that belong to another object, and writes a new page number
 * there when one of its actions runs. The frame's own member path leads to the page, which counts
 * from 0; a second path, resolved from StackPageCountText, leads to the count.
 * UpdateFromBoundValue compares fresh values with the last shown ones and calls
 * UpdateLabelAndButtons if they differ. The page actions go through SetPage, so the pager keeps no
 * page of its own beyond the one last shown.
 */
#include "control/lists/pager.h"

#include "control/label.h"
#include "control/lookup.h"
#include "core/chunk_rows.h"
#include "core/text/format.h"
#include "scene/objects/mobil_ptr.h"

// Reads or writes a reference to a part of the pager, such as a button.
static void ArchiveControl(CClassicArchive& archive, CMwNodLinkBase& control, u32 classId = ClassIdOf<CControlBase>)
{
    // When writing, this is the part to save; when reading, DoMobilPtr replaces it. The link is
    // set after the class check, so a part of a wrong class throws before it gets into the pager,
    // while a null reference passes and empties the link.
    CMwNodRef<CSceneMobil> mobil = static_cast<CSceneMobil*>(control.Nod());
    DoMobilPtr(archive, &mobil, true);
    if (archive.IsWriting) return;
    if (mobil && !mobil->IsKindOf(classId)) archive.ThrowCorrupted("A part of a pager has the wrong class");
    control.SetNod(mobil.Get());
}

// clang-format off
MW_CLASS_TABLE(CControlPager) = {
    .ClassId = 0x07030000,
    .Factory = MwNew<CControlPager>,
    .Members = {
        FIELD(StackPageCountText, SET(SetStackPageCountText)),
        FIELD(UseCounter),
        FIELD(UseCounterQuadBackground),
        FIELD(UseUpDown),
        FIELD(UseFastPrevNext),
        FIELD(UseFirstLast),
        FIELD(FastPrevNextIncrement),
        NODE(LabelPageCounter, CControlLabel),
        NODE(QuadPageCounter, CControlBase),
        NODE(ButtonPrevPage, CControlBase),
        NODE(ButtonNextPage, CControlBase),
        NODE(ButtonFastPrevPage, CControlBase),
        NODE(ButtonFastNextPage, CControlBase),
        NODE(ButtonFirstPage, CControlBase),
        NODE(ButtonLastPage, CControlBase),
        ACTION(OnPrevPage),
        ACTION(OnNextPage),
        ACTION(OnFastPrevPage),
        ACTION(OnFastNextPage),
        ACTION(OnFirstPage),
        ACTION(OnLastPage),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(it.ArchiveLabelAndButtons(archive))},
        {0x001, kSaved, STORES(it.StackPageCountText)},
        {0x002, kSaved, RUNS(ArchiveControl(archive, it.QuadPageCounter))},
    },
};
// clang-format on

CControlPager::CControlPager()
{
    IsReadOnly = IsStackNeeded = true;
    BindMember(nullptr, "CurrentPage"); // only names the member; the object that has it is set later
}

void CControlPager::ArchiveLabelAndButtons(CClassicArchive& archive)
{
    // The order of these calls is the layout of the chunk in saved files, so no part can be moved
    // or left out.
    ArchiveControl(archive, LabelPageCounter, ClassIdOf<CControlLabel>);
    for (auto* button : { &ButtonPrevPage, &ButtonNextPage, &ButtonFastPrevPage, &ButtonFastNextPage, &ButtonFirstPage,
                          &ButtonLastPage })
        ArchiveControl(archive, *button);
    // Two style references have a place in the chunk. Temporaries fill it when writing, and take
    // what is read and drop it.
    DoFields(archive, SControlStyleRef(), SControlStyleRef());
}

// Hides all parts. The first `UpdateLabelAndButtons` shows those that are needed.
void CControlPager::OnArchiveRead()
{
    CControlFrame::OnArchiveRead();
    IsReadOnly = true;
    SetControlVisible(LabelPageCounter.Get(), false);
    for (auto* part : { &QuadPageCounter, &ButtonPrevPage, &ButtonNextPage, &ButtonFastPrevPage, &ButtonFastNextPage,
                        &ButtonFirstPage, &ButtonLastPage })
        SetControlVisible(part->Get(), false);
}

// The owner's members that hold the number of the shown page and the number of pages.

bool CControlPager::AcceptsMemberBinding() const { return GetMemberPath().GetTargetInfo().Type == EMwParam::Natural; }

bool CControlPager::BindMemberPath(CMwNod* owner, const SMwMemberPath& path)
{
    // Cleared first, so that a refused binding leaves no count path behind and the next update
    // compares with unknown numbers and refreshes the parts.
    m_PageCountPath = {};
    m_ShownPage = m_ShownCount = kUnknown;
    if (!owner) return CControlFrame::BindMemberPath(owner, path);
    SMwMemberPath countPath;
    if (countPath.SetFromText(*owner, StackPageCountText) != 0) return false;
    if (countPath.GetTargetInfo().Type != EMwParam::Natural || !CControlFrame::BindMemberPath(owner, path))
        return false;
    m_PageCountPath = countPath;
    return true;
}

void CControlPager::SetStackPageCountText(const CFastString& path)
{
    StackPageCountText = path;
    const SMwMemberPath pagePath = GetMemberPath();
    // With a page path, the new name is resolved against the current owner at once. Otherwise it
    // waits for the next BindMemberPath.
    if (!pagePath.Entries.empty()) BindMemberPath(GetMemberOwner(), pagePath);
}

// Gives 0 without an owner, and for a member that is missing, not readable or fails to be read.
// The cast needs a Natural at the end of the path, which AcceptsMemberBinding tests for the page
// and BindMemberPath for the count.
u32 CControlPager::ReadNaturalOrZero(const SMwMemberPath& path) const
{
    SMwParamValue value;
    const SMwMemberInfo* const member = GetMemberOwner() ? path.GetTargetInfo().Member : nullptr;
    if (!member || !(member->Access & kRead) || GetMemberOwner()->ParamGetByPath(path, &value) != kParamDone) return 0;
    return *static_cast<const u32*>(value.Ptr);
}

// Returns the number of pages. The "PageCount" of a grid is the index of its last page, so 1 is added to that.
u32 CControlPager::GetPageCount() const
{
    constexpr u32 kGridPageCount = 0x0701500F;
    const SMwMemberInfo* const member = m_PageCountPath.GetTargetInfo().Member;
    const u32 count = ReadNaturalOrZero(m_PageCountPath);
    // A grid whose last page has the index 2 gives 3 here; another member that holds 3 also gives
    // 3.
    return member && member->Id() == kGridPageCount ? count + 1 : count;
}

// Pages.

void CControlPager::UpdateFromBoundValue()
{
    if (m_ShownCount != GetPageCount() || m_ShownPage != GetCurrentPage()) UpdateLabelAndButtons();
}

// Also updates a pager that has the focus: `UpdateFromBoundValue` is not called for it then.
void CControlPager::UpdateHover()
{
    const auto held = Hold(this);
    UpdateFromBoundValue();
    CControlFrame::UpdateHover();
}

void CControlPager::SetPage(u32 page)
{
    const auto held = Hold(this);
    const auto heldOwner = Hold(GetMemberOwner());
    const SMwMemberPath path = GetMemberPath();
    // Does not call WriteBoundValue, which refuses to write for read-only controls, as pagers are.
    if (CanAccessBoundMember(true)) GetMemberOwner()->ParamSetByPath(path, &page);
    // Reads the page back instead of showing `page`, because the owner may have limited or refused
    // it.
    UpdateLabelAndButtons();
}

void CControlPager::OnPrevPage()
{
    if (const u32 page = GetCurrentPage(); page != 0) SetPage(page - 1);
}

void CControlPager::OnNextPage()
{
    // On the last page, the new number is one too high, but then the owner stays on that page.
    if (const u32 page = GetCurrentPage(); page < GetPageCount()) SetPage(page + 1);
}

void CControlPager::OnFastPrevPage()
{
    const u32 page = GetCurrentPage();
    // The step is cut to the current page, since an unsigned number would wrap below 0. With an
    // increment of 10, page 14 leads to 4 and page 3 to 0.
    SetPage(page - std::min(page, FastPrevNextIncrement));
}

void CControlPager::OnFastNextPage()
{
    if (!HasKnownPageCount()) return;
    // The sum is made in 64 bits so that a large increment cannot wrap. With 30 pages and an
    // increment of 10, index 25 gives the smaller of 35 and 29, the last page. A count of 0 must
    // not get here, as subtracting 1 would wrap.
    SetPage(u32(std::min<u64>(u64(GetCurrentPage()) + FastPrevNextIncrement, GetPageCount() - 1)));
}

void CControlPager::OnFirstPage() { SetPage(0); }

void CControlPager::OnLastPage()
{
    if (HasKnownPageCount()) SetPage(GetPageCount() - 1);
}

void CControlPager::UpdateLabelAndButtons()
{
    const auto held = Hold(this);
    const u32 page = m_ShownPage = GetCurrentPage(), count = m_ShownCount = GetPageCount();
    // With an increment of 10, a single page shows nothing, 2 to 9 pages show the buttons for the
    // previous and next page, and 10 or more show all six.
    const bool isShown = HasKnownPageCount() && count >= 2, isFast = isShown && count >= FastPrevNextIncrement;
    const bool isFirst = page == 0, isLast = count == page + 1;
    const struct {
        CControlBase* Button;
        bool IsShown, IsEnd;
    } buttons[] = {
        { ButtonPrevPage.Get(), isShown, isFirst },    { ButtonNextPage.Get(), isShown, isLast },
        { ButtonFastPrevPage.Get(), isFast, isFirst }, { ButtonFastNextPage.Get(), isFast, isLast },
        { ButtonFirstPage.Get(), isFast, isFirst },    { ButtonLastPage.Get(), isFast, isLast },
    };
    for (const auto& [button, isButtonShown, isEnd] : buttons) {
        SetControlVisible(button, isButtonShown);
        // A button that would lead past an end stays visible but becomes read-only. While the
        // pager is hidden, this state is left as it was.
        if (isShown) SetControlReadOnly(button, isEnd);
    }
    SetControlVisible(LabelPageCounter.Get(), isShown);
    SetControlVisible(QuadPageCounter.Get(), isShown);
    if (isShown) SetControlText(LabelPageCounter.Get(), Widen(Format("%u / %u", page + 1, count)));
}
