/*
 * Collects the areas of the links while texts are generated, lays marks over them, and tells the
 * application which link the pointer is on and which is opened. Generating a text fills `m_Links`,
 * from which the marks of each text are built. In each frame, the picked point is compared with
 * these areas; if the focus changes, the marks of the texts left and entered are rebuilt before
 * the hover hook runs. The focus is kept as an index and a tree, because the list can change under
 * the index. A hook may remove this control, so callers hold it meanwhile.
 */
#include "control/text/url_links.h"

#include "control/container.h"
#include "control/style/effect_master.h"
#include "control/text/relative_url.h"
#include "hms/item.h"
#include "scene/engine.h"
#include "scene/pocs/picker_manager.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CControlUrlLinks) = {
    .ClassId = 0x07019000,
    .Factory = MwNew<CControlUrlLinks>,
    .Members = {
        ACTION(ForceDirty),
        FIELD(CurFocusedLink, SET(SetFocusedLink)),
    },
};
// clang-format on

static CControlText* GetText(const SUrlLink& link)
{
    // An area can still be listed when its tree or its text is gone, so callers must expect null.
    return link.Tree ? NodAs<CControlText>(link.Owner.Get()) : nullptr;
}

// The links of texts.

void CControlUrlLinks::GenerateText(CControlBase& control, CPlugTree& text)
{
    auto* const generator = NodAs<CPlugTreeGenText>(text.GetGenerator());
    if (!generator) return text.Generate(true);
    m_Links.Begin(&control);
    // The former areas of this tree go first, or generating a text again would list its links
    // twice.
    m_Links.RemoveLinksOf(&text);
    generator->GenerateWithLinks(text, &m_Links);
    m_Links.End();
    text.UpdateBBox();
}

// Builds the marks of one text from scratch. `LinkTree` is only created with the first mark, so a
// text without links ends up with none.
void CControlUrlLinks::ShowLinks(CControlText& control)
{
    ReleaseTree(control.LinkTree);
    CPlugTree* const drawTree = control.GetDrawTree(true);
    if (!drawTree) return;
    const bool isInhibited = std::ranges::any_of(m_LinkInhibitors, [](const auto& each) { return bool(each); });
    const CControlStyle& style = GetStyleOrDefault();
    const u32 focused = GetFocusedLink();
    const auto links = m_Links.GetLinkAreas();
    for (u32 i = 0; i < links.size(); ++i) {
        const SUrlLink& link = links[i];
        if (link.Owner.Get() != &control || !GetText(link)) continue;
        // The mark is a little larger than the link: for an area of 0.4 by 0.1, its half size is
        // 0.205 by 0.05125.
        const GmVec2 half = link.Rect.GetSize() * 0.5f;
        const SControlText mark = { .Mode = ETextMode::Editable,
                                    .Box = { { link.Rect.XMin + half.x, link.Rect.YMin + half.y, -0.1f },
                                             { half.x + half.y * 0.1f, half.y * 1.025f, 0 } } };
        // This relies on each of the two states being followed directly by its selected form,
        // which links of kind 0 use.
        const u32 state = (i == focused ? kIconFocused : kIconNormal) + (link.Kind == 0 ? 1 : 0);
        CMwNodRef<CPlugTree> tree;
        style.BuildTextWithIcon(&tree, *this, mark, { .DisplayType = EControlDisplayType::Icon, .State = state });
        if (!tree) continue;
        // The mark was built in the coordinates of the link's own tree but hangs below the draw
        // tree, so it needs the location between the two.
        GmIso4 location = link.Tree->GetLocationToAncestor(drawTree);
        location.Transl.z -= 0.015f;
        tree->SetLocation(location);
        tree->Flags.IsVisible = !isInhibited;
        if (!control.LinkTree) {
            control.LinkTree = new CPlugTree;
            control.LinkTree->Flags.IsPickable = true; // links can be clicked even if their text cannot
            control.LinkTree->Flags.IsVisible = !isInhibited;
            drawTree->AddChild(control.LinkTree.Get());
        }
        control.LinkTree->AddChild(tree.Get());
    }
    if (control.LinkTree) control.LinkTree->UpdateBBox();
    if (control.EffectState) control.EffectState->MarkTreesDirty();
}

void CControlUrlLinks::ForceDirty()
{
    const auto held = Hold(this);
    LeaveLink();
    // The texts are collected first, each one once even if it has several links, and are kept
    // alive while their marks are rebuilt.
    std::vector<CMwNodRef<CControlText>> texts;
    for (const SUrlLink& link : m_Links.GetLinkAreas())
        if (CControlText* text = GetText(link); text && !std::ranges::count(texts, text, &CMwNodRef<CControlText>::Get))
            texts.emplace_back(text);
    for (const CMwNodRef<CControlText>& text : texts) ShowLinks(*text);
}

void CControlUrlLinks::SetMarksInhibited(CMwNod& by, bool areInhibited)
{
    const size_t before = m_LinkInhibitors.size();
    // An earlier entry of the same object is dropped first, so it counts once, and a single call
    // with false undoes repeated calls with true.
    std::erase_if(m_LinkInhibitors, [&](const auto& each) { return !each || each.Nod() == &by; });
    if (areInhibited) m_LinkInhibitors.emplace_back(&by);
    if (m_LinkInhibitors.size() != before) ForceDirty();
}

// The link that is under the pointer.

void CControlUrlLinks::SetFocusedLink(u32 index)
{
    // Index and tree are always set together. `kNoLink` is larger than any index, so it clears
    // both.
    const auto links = m_Links.GetLinkAreas();
    CurFocusedLink = index < links.size() ? index : kNoLink;
    m_FocusedTree = index < links.size() ? links[index].Tree : nullptr;
}

// Returns the focused index only if the area there still has the tree that was focused. After
// texts were generated again, the same index may belong to another link.
u32 CControlUrlLinks::GetFocusedLink() const
{
    const auto links = const_cast<CUrlLinks&>(m_Links).GetLinkAreas();
    const SUrlLink* const link = CurFocusedLink < links.size() ? &links[CurFocusedLink] : nullptr;
    return link && GetText(*link) && link->Tree == m_FocusedTree.Get() ? CurFocusedLink : kNoLink;
}

u32 CControlUrlLinks::FindLinkUnderPointer()
{
    const CScenePickerManager* const picker = CSceneEngine::FindPickerManager();
    const CHmsCorpus* const corpus = picker ? picker->Picker->Result.Corpus.Get() : nullptr;
    if (!corpus) return kNoLink;
    const auto links = m_Links.GetLinkAreas();
    for (u32 i = 0; i < links.size(); ++i) {
        const CControlText* const text = GetText(links[i]);
        if (!text || text->GetZone() != GetZone()) continue;
        const auto& corpora = text->Item->GetCorpora();
        // The pointer must have hit a part of this very text; otherwise something else lies there.
        if (std::ranges::none_of(corpora, [=](const auto& each) { return &*each == corpus; })) continue;
        // `Invert` would be wrong here, because it does not undo a scale, and pages scale their parts.
        GmIso4 toText = text->GetLocation(), toLink = links[i].Tree->GetLocationToAncestor();
        if (!toText.InvertAffine() || !toLink.InvertAffine()) continue;
        // The picked point is taken into the coordinates of the text and then into those of the
        // link's tree, where the area is known. A point exactly on the border is outside.
        const GmVec3 point = GmVec3(picker->Picker->Result.PickPosZ).MultIso4(toText).MultIso4(toLink);
        const GmRect& rect = links[i].Rect;
        if (rect.XMin < point.x && point.x < rect.XMax && rect.YMin < point.y && point.y < rect.YMax) return i;
    }
    return kNoLink;
}

// Makes a link that begins with "./" or "../" absolute, from the folder of the page that holds the text.
static CFastStringInt ResolveTarget(CFastStringInt target, const CControlText& text)
{
    const CControlContainer* page = text.GetParent();
    while (page && page->BaseUrl.empty()) page = page->GetParent();
    if (page) ResolveRelativeUrlWide(page->BaseUrl, &target);
    return target;
}

// Returns the link of the area with this index. A link that goes over several lines has an area on each, but only the
// first area holds the link's target.
SUrlLinkInfo CControlUrlLinks::GetLinkInfo(u32 index)
{
    const auto links = m_Links.GetLinkAreas();
    if (index >= links.size()) return {};
    // Goes back over the continuations of the same text. If area 1 continues area 0, index 1
    // yields the target of area 0. If no first area is found, the result is empty, as if there
    // were no link.
    u32 first = index;
    while (links[first].IsContinuation && first > 0 && links[first - 1].Owner.Get() == links[index].Owner.Get())
        --first;
    CControlText* const text = GetText(links[index]);
    if (links[first].IsContinuation || !text) return {};
    return { ResolveTarget(links[first].Target, *text), links[first].Kind, text };
}

void CControlUrlLinks::UpdateFocusedLink()
{
    const u32 former = GetFocusedLink(), index = FindLinkUnderPointer();
    // The stored index is compared too: once the focused tree is gone, `former` is already
    // `kNoLink`, but the application must still be told that the link was left.
    if (index == former && index == CurFocusedLink) return;
    const auto textOf = [this](u32 link) { return link == kNoLink ? nullptr : GetText(m_Links.GetLinkAreas()[link]); };
    const CMwNodRef<CControlText> formerText = textOf(former), text = textOf(index);
    const auto held = Hold(this);
    // The focus must change before the marks are rebuilt, because `ShowLinks` takes the state of
    // each mark from it.
    SetFocusedLink(index);
    if (formerText) ShowLinks(*formerText);
    if (text && text != formerText) ShowLinks(*text);
    if (s_UrlLinkHoverHook) s_UrlLinkHoverHook(GetLinkInfo(index));
}

// Opens the link found by the last update and does not pick again. The result is true as soon as a
// link has the focus, even if no hook is set.
bool CControlUrlLinks::OpenLinkUnderPointer()
{
    const u32 index = GetFocusedLink();
    if (index == kNoLink) return false;
    const SUrlLinkInfo info = GetLinkInfo(index);
    if (info.Owner && s_UrlLinkOpenHook) s_UrlLinkOpenHook(info);
    return true;
}

void CControlUrlLinks::UpdateHover()
{
    const auto held = Hold(this);
    UpdateFocusedLink();
    CControlBase::UpdateHover();
}

void CControlUrlLinks::OnAction()
{
    const auto held = Hold(this);
    OpenLinkUnderPointer();
    CControlBase::OnAction();
}

// Tells the application that no link is under the pointer any more, so that the link's address is hidden.
void CControlUrlLinks::LeaveLink()
{
    // The stored index is used, so that a link whose tree is gone is also reported as left. A
    // second call finds no link and stays silent.
    const bool hadLink = CurFocusedLink != kNoLink;
    SetFocusedLink(kNoLink);
    if (hadLink && s_UrlLinkHoverHook) s_UrlLinkHoverHook({});
}

void CControlUrlLinks::Clean()
{
    const auto held = Hold(this);
    LeaveLink();
    CControlBase::Clean();
}

bool CControlUrlLinks::UpdateVisibility(bool force)
{
    const auto held = Hold(this);
    // The base class goes first, because the test below needs the new visibility.
    const bool hasChanged = CControlBase::UpdateVisibility(force);
    if (IsActuallyHidden()) LeaveLink();
    return hasChanged;
}
