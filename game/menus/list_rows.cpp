/*
 * Fills lists of cards with rows, and connects the rows to objects and to the caller's code. The
 * fill functions for simple lists describe a row as a set of parts and pass them to FillRows,
 * which gives the list a callback: NewRow copies a card model, and BindRow connects the copy. The
 * inventory has a callback of its own in FillArticleRows, as its rows differ by kind.
 * FillRankingRow instead writes into a row that already exists. A callback can run after the fill
 * function has returned, so it holds its own copies of the objects and calls.
 */
#include "game/menus/list_rows.h"

#include "control/button.h"
#include "control/lookup.h"
#include "control/quad.h"
#include "core/commands/cmd.h"
#include "core/text/i18n.h"
#include "function/enum.h"

namespace {

// Calls back with the index of a row. The index is fixed when the row is made, so the list must be
// filled anew if its objects change places.
class CRowCommand : public CMwCmd {
public:
    CRowCommand(const CRowCall& call, u32 index) : m_Call(call), m_Index(index) {}
    void Run() override { m_Call(m_Index); }

private:
    const CRowCall m_Call;
    const u32 m_Index;
};

// A control of the row, by its name. It can show a member of the row's object, and call the code that has filled the
// list.
struct SRowPart {
    const char* Control;
    const char* Member = nullptr;
    CRowCall Call = {};
    u32 Command = kCommandAction;
    std::optional<u32> OnlyAt = {}; // if given, the control is shown in this row only
};
using SRowParts = std::vector<SRowPart>;

// Connects the controls of `row` that `parts` names. `index` matters only to parts with a call or
// with OnlyAt, so a caller that just shows a member may pass 0. A null `object` will do if no part
// has a member, as in FillRankingRow.
void BindRow(CControlBase& row, CMwNod* object, u32 index, const SRowParts& parts)
{
    for (const SRowPart& part : parts) {
        CControlBase* const control = FindControlByName(&row, part.Control);
        if (part.Member) {
            BindControlMember(control, object, part.Member);
            SetControlReadOnly(control, true);
        }
        // With OnlyAt = 1, row 1 shows the control and rows 0 and 2 hide it. An index that no row
        // has, such as kNoPlace, hides it in all rows.
        if (part.OnlyAt) SetControlVisible(control, index == part.OnlyAt);
        // A part without a call leaves the commands of its control as they are.
        CControlBase* const target = part.Call && control ? control->GetCommandTarget() : nullptr;
        if (!target) continue;
        // Only the command of this kind is replaced, so one button can have separate calls for a
        // click, for gaining focus and for losing it.
        target->ClearCommand(part.Command);
        target->SetCommand(part.Command, new CRowCommand(part.Call, index));
    }
}

// Copies a card model of the list. Returns null if the list has no such model.
CMwNodRef<CControlBase> NewRow(const CControlListCard& list, u32 model = 0)
{
    const CMwNodRef<CControlBase> source = model < list.CardsModels.size() ? list.CardsModels[model] : nullptr;
    const CMwNodRef<CSceneMobil> row = source ? source->Duplicate() : nullptr;
    // The copy has the class of its source, so the cast holds. The returned reference is made
    // before `row` lets go of the copy.
    return static_cast<CControlBase*>(row.Get());
}

void FillRows(CControlListCard& list, SRowObjects objects, const SRowParts& parts)
{
    const u32 count = u32(objects.size());
    list.SetListCards(count, [&list, objects = std::move(objects), parts](u32 index) {
        const CMwNodRef<CControlBase> row = NewRow(list);
        if (row) BindRow(*row, objects[index].Get(), index, parts);
        return row;
    });
    list.Draw();
}

} // namespace

void FillFileRows(CControlListCard& list, const CGameFid::List& files, const CRowCall& select)
{
    FillRows(list, files, { { "EntryFileName", "Name" }, { "ButtonSelection", {}, select } });
}

void FillListItemFileRows(CControlListCard& list, const CControlListItems& items, const CRowCall& select)
{
    FillRows(list, items, { { "EntryFileName", "StrInt1" }, { "ButtonSelection", {}, select } });
    // With items 2 and 7 selected, a list with single selection gets one call, with 7. With no
    // item selected, it gets kNoPlace.
    u32 last = kNoPlace;
    for (u32 i = 0; i < items.size(); ++i) {
        if (!items[i] || !items[i]->IsSelected) continue;
        last = i;
        if (list.AllowMultipleSelection) list.SelectCard(i);
    }
    if (!list.AllowMultipleSelection) list.SelectCard(last);
}

void FillInputRows(CControlListCard& list, const CControlListItems& items, const CRowCall& select)
{
    FillRows(list, items,
             { { "EntryInputName", "StrInt1" }, { "EntryInputKeys", "StrInt2" }, { "ButtonSelection", {}, select } });
}

void FillStr1Rows(CControlListCard& list, const CControlListItems& items, const CRowCall& select)
{
    FillRows(list, items, { { "EntryName", "Str1" }, { "ButtonSelection", {}, select } });
}

// `selected` only decides where "QuadSelected" is seen; it does not select a card in the list.
void FillStrInt1Rows(CControlListCard& list, const CControlListItems& items, const CRowCall& select,
                     std::optional<u32> selected)
{
    FillRows(list, items,
             { { "EntryName", "StrInt1" },
               { "ButtonSelection", {}, select },
               { .Control = "QuadSelected", .OnlyAt = selected } });
}

void FillPlayerNameRows(CControlListCard& list, const CControlListItems& items)
{
    FillRows(list, items, { { "EntryPlayerName", "StrInt1" } });
}

// Works on one existing row and sets its texts, medal and selection anew, so the row can be reused
// for another player. If `select` is empty, though, "ButtonFocus" keeps the call it had.
void FillRankingRow(CControlBase& row, const SRankingRow& values, const CRowCall& select, u32 index)
{
    CControlBase* const rank = FindControlByName(&row, "LabelRank");
    SetControlText(rank, values.Rank);
    SetControlVisible(rank, !values.Rank.empty());
    SetControlUserText(FindControlByName(&row, "LabelPlayerName"), values.PlayerName);
    SetControlText(FindControlByName(&row, "LabelScore"), values.Score);
    BindRow(row, nullptr, index, { { "ButtonFocus", {}, select } });
    CControlBase* const medal = FindControlByName(&row, "QuadMedal");
    SetControlVisible(medal, values.Medal.has_value());
    if (values.Medal) SetQuadIconId(medal, CMwId(GetMedalIcon(*values.Medal)));
    SetRowSelected(row, values.IsSelected);
}

// The selection shows in two places that must agree: the quad, and the state of the row itself.
void SetRowSelected(CControlBase& row, bool isSelected)
{
    SetControlVisible(FindControlByName(&row, "QuadSelected"), isSelected);
    SetControlSelected(&row, isSelected);
}

void FillNamedRows(CControlListCard& list, const SRowObjects& objects, const CRowCall& select, const CRowCall& turnPage)
{
    // The handler belongs to the list that it refers to, and replaces the one from an earlier
    // fill.
    list.OnPageChanged = [&list, turnPage] { turnPage(list.GetCurrentPage()); };
    FillRows(list, objects, { { "EntryName", "Name" }, { "ButtonSelection", {}, select } });
}

void FillNamedRowsWithGlobal(CControlListCard& list, const SRowObjects& objects, u32 globalRow, u32 selected,
                             const CRowCall& select, const CRowCall& turnPage)
{
    list.OnPageChanged = [&list, turnPage] { turnPage(list.GetCurrentPage()); };
    FillRows(list, objects,
             { { "EntryName", "Name" },
               { "ButtonSelection", {}, select },
               { .Control = "QuadIsGlobal", .OnlyAt = globalRow } });
    // The cards must be set before one can be selected. `selected` may lie past the end, as
    // kNoPlace does, and then no card is selected here.
    if (selected < objects.size()) list.SelectCard(selected);
}

void FillTrafficRows(CControlListCard& list, const SRowObjects& elements, const STrafficRowCalls& calls)
{
    FillRows(list, elements,
             { { "EntryTrafficName", "Name" },
               { "EntrySpeed", "Speed" },
               { "ButtonSelection", {}, calls.Select },
               { "ButtonRemove", {}, calls.Remove },
               { "ButtonSpeed", {}, calls.ChangeSpeed },
               { "ButtonNameEdit", {}, calls.Rename } });
}

// The inventory.

namespace {

// A text such as "|Underground|U" begins with its context. If it has no translation, only the last
// part is shown, here "U".
CFastStringInt Translate(std::u16string_view text) { return CFastStringInt(CClassicI18n::s_Instance.Translate(text)); }

// Returns the short text that the inventory shows for a block: its ProdState if it is not released, or else its kind of
// waypoint, or else "Turbo", or else its shape.
CFastStringInt GetInfoText(const SArticleRow::SBlockModel& block)
{
    constexpr std::u16string_view kProdStates[] = { u"Obsolete", u"Corvane", u"DevBuild" };
    constexpr std::u16string_view kWayPoints[] = { u"|BlockInfo|Start", u"|BlockInfo|Finish", u"|BlockInfo|Checkpoint",
                                                   u"", u"|BlockInfo|Start/Finish" };
    constexpr std::u16string_view kShapes[] = { u"", u"|BlockInfo|Road", u"|BlockInfo|Rectangle", u"|BlockInfo|Large" };
    // Values past the tables fall through to the next test: a Large block with ProdState 9 and
    // WayPointType 5 shows "Large".
    if (block.ProdState < std::size(kProdStates)) return CFastStringInt(kProdStates[block.ProdState]);
    if (block.WayPointType < std::size(kWayPoints) && !kWayPoints[block.WayPointType].empty())
        return Translate(kWayPoints[block.WayPointType]);
    if (block.Name.GetText().find("Turbo") != std::string::npos) return Translate(u"|BlockInfo|Turbo");
    return Translate(kShapes[u32(block.Shape)]);
}

void SetText(CControlBase& row, std::string_view control, const CFastStringInt& text)
{
    SetControlText(FindControlByName(&row, control), text);
}

void ShowInfos(CControlBase& row, const SArticleRow& entry)
{
    const CGameCtnArticle& article = *entry.Article;
    if (entry.Block) {
        const SArticleRow::SBlockModel& block = *entry.Block;
        SetText(row, "EntryInfos", GetInfoText(block));
        // Both properties share one control, and pillars win over underground.
        if (block.HasPillars || block.IsUnderground)
            SetText(row, "EntryFlag1", Translate(block.HasPillars ? u"|Pillar|P" : u"|Underground|U"));
        if (block.ReplacesOtherBlocks) SetText(row, "EntryFlag2", Translate(u"|Replacement|R"));
    } else if (article.IsMacroBlock() || article.IsCollectorOfClass(ClassIdOf<CGameCtnObjectInfo>))
        SetText(row, "EntryInfos",
                article.IsAvailableForLoadedTile ? u"" : Translate(u"|MacroBlocksAndObjects|Custom"));
}

void ShowIcon(CControlBase& row, CGameCtnArticle& article)
{
    auto* const button = FindNamed<CControlButton>(&row, "ButtonIcon");
    if (!button) return;
    button->BindMember(nullptr, "");
    button->SetIcons(article.CreateIconEnum(CGameCtnArticle::kNoSkin, true).Get());
    button->SetDisplayType(EControlDisplayType::Icon);
    button->Draw();
}

void ShowStock(CControlBase& row, CGameCtnArticle& article, SArticleRowParts parts)
{
    const std::pair<const char*, const char16_t*> toolTips[] = { { "ButtonRemove", u"Delete" },
                                                                 { "ButtonAdd", u"Add" },
                                                                 { "ButtonSub", u"Sub" } };
    for (const auto& [button, text] : toolTips) SetControlToolTip(FindControlByName(&row, button), text);
    if (parts.HasAmount) {
        // The row shows AmountString as it stands, so the string is brought up to date first, for
        // example to "0/12".
        article.UpdateAmountString({ .Current = true, .Max = true });
        BindRow(row, &article, 0, { { "EntryAmount", "AmountString" } });
    }
    SetControlVisible(FindControlByName(&row, "EntryAmount"), parts.HasAmount);
    SetControlVisible(FindControlByName(&row, "FrameCount"), parts.HasAmount);
    SetControlVisible(FindControlByName(&row, "FrameRemove"), parts.HasRemove);
}

// Fills a row by its kind. All kinds get the selection calls; directories also get a shortcut and
// an icon, files the calls to remove and add, and collectors all of these plus the stock and the
// infos. `entry.Article` must not be null, which FillArticleRows checks.
void FillArticleRow(CControlBase& row, const SArticleRow& entry, u32 index, const SArticleRowCalls& calls,
                    SArticleRowParts parts)
{
    CGameCtnArticle& article = *entry.Article;
    BindRow(row, &article, index,
            { { "ButtonSelection", {}, calls.Select },
              { "ButtonSelection", {}, calls.GainFocus, kCommandFocusGained },
              { "ButtonSelection", {}, calls.LoseFocus, kCommandFocusLost } });
    if (entry.Kind != SArticleRow::Directory)
        BindRow(row, &article, index, { { "ButtonRemove", {}, calls.Remove }, { "ButtonAdd", {}, calls.Add } });
    // A file has no shortcut or icon. It shows its name up to the first dot, so "Car.Blue.zip"
    // becomes "Car"; a name without a dot stays whole.
    if (entry.Kind != SArticleRow::File) {
        BindRow(row, &article, index, { { "EntryShortcut", "ShortcutString" } });
        ShowIcon(row, article);
    } else
        SetText(row, "EntryInfos", article.Name.substr(0, article.Name.find(u'.')));
    if (entry.Kind == SArticleRow::Collector) {
        BindRow(row, &article, index, { { "ButtonSub", {}, calls.Sub } });
        ShowStock(row, article, parts);
        ShowInfos(row, entry);
    }
    const CFastStringInt toolTip = entry.Block ? article.Name + u' ' + entry.Block->Stats : article.Name;
    SetControlToolTip(&row, toolTip);
    SetControlToolTip(FindControlByName(&row, "ButtonSelection"), toolTip);
}

} // namespace

void FillArticleRows(CControlListCard& list, const std::vector<SArticleRow>& articles, const SArticleRowCalls& calls,
                     SArticleRowParts parts)
{
    list.SetListCards(u32(articles.size()), [&list, articles, calls, parts](u32 index) {
        const SArticleRow& article = articles[index];
        // The kind is the index of the model, so the list needs its models in the order directory,
        // collector, file. Without an article, the row stays a bare copy of its model.
        const CMwNodRef<CControlBase> row = NewRow(list, article.Kind);
        if (row && article.Article) FillArticleRow(*row, article, index, calls, parts);
        return row;
    });
    list.Draw();
}
