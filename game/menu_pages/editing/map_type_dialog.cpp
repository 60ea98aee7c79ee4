/*
 * Lets the player set the type, style and lap count of the current map, and writes each change
 * straight into the map rather than waiting for OK. Refresh binds the controls, computes the
 * suggestions into m_Suggestions and puts them on the buttons; a click on a button then looks up
 * its text there by index. Types pass through ResolveMapType, which turns a name into the path
 * that maps use, while styles are taken as they are. OK only records the choices as the player's
 * recent ones and closes the dialog.
 */
#include "game/menu_pages/editing/map_type_dialog.h"

#include "core/text/format.h"
#include "game/application/content/scripts.h"
#include "game/application/ctn_app.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/map_info_cache.h"
#include "game/menus/dialogs.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/profile/chunks/interface_settings.h"
#include "game/profile/profile.h"
#include "game/user_folders.h"
#include "system/paths.h"

#include <algorithm>
#include <unordered_map>

// clang-format off
#define SUGGESTION(n) \
    MENUS_ACTION(DialogSetChallengeType_Type##n, PickType<n - 1>), \
    MENUS_ACTION(DialogSetChallengeType_Style##n, PickStyle<n - 1>)
// SUGGESTION counts from 1 like the buttons, while the template index counts from 0: SUGGESTION(3)
// links DialogSetChallengeType_Type3 to PickType<2>.
MW_PART_TABLE(CMapTypeDialog, MenusPart<CMapTypeDialog>) = { 0x0F0, {
    VALUE(u32, ChallengeType_NbLaps, GET(GetNbLaps), SET(SetNbLaps)),
    VALUE(CGameCtnChallenge*, CurGameChallenge, .Access = kRead, GET(GetMap)),
    MENUS_ACTION(DialogSetChallengeType, Open),
    ACTION(DialogSetChallengeType_OnOk),
    ACTION(DialogSetChallengeType_ShowPickType),
    ACTION(DialogSetChallengeType_ShowPickStyle),
    ACTION(DialogSetChallengeType_TypePicked),
    ACTION(DialogSetChallengeType_StylePicked),
    SUGGESTION(1), SUGGESTION(2), SUGGESTION(3), SUGGESTION(4), SUGGESTION(5), SUGGESTION(6), SUGGESTION(7), SUGGESTION(8),
} };
// clang-format on

static constexpr const char16_t* kMapTypes = u"MapTypes\\";
// Has to equal the number of SUGGESTION entries in the table, because ShowSuggestions binds this
// many buttons to actions by number.
static constexpr size_t kSuggestionCount = 8;

CGameCtnChallenge* CMapTypeDialog::GetMap() const { return CurrentGame().Map.Get(); }
// Returns null if no map is open or if the map has no parameters, so callers test the result
// before they write to it.
static CGameCtnChallengeParameters* GetParameters()
{
    return CurrentGame().Map ? CurrentGame().Map->ChallengeParameters.Get() : nullptr;
}
u32 CMapTypeDialog::GetNbLaps() const { return GetMap() ? GetMap()->NbLaps : 0; }
void CMapTypeDialog::SetNbLaps(u32 count)
{
    if (!GetMap()) return;
    // std::exchange stores the new count and returns the old one, so the map is already up to date
    // when Refresh runs. Going from 3 to 5 laps refreshes the dialog, while going from 5 to 3 only
    // stores the number.
    const bool isMore = count > std::exchange(GetMap()->NbLaps, count);
    if (isMore) Refresh();
}

// Returns the script's path as maps name it. Returns nothing if there is no such script, or if `mustBeOfTitle` is set
// and the script is not of the title.
static std::optional<CFastStringInt> ResolveMapType(const CGameCtnMenus& menus, const CFastStringInt& name,
                                                    bool mustBeOfTitle)
{
    if (name.empty() || !menus.App) return {};
    return GetScriptRelativeName(*menus.App, kMapTypes, name, mustBeOfTitle);
}

CGameCtnMenus::CAnswer CMapTypeDialog::DialogSetChallengeType()
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogEditorSetChallengeType");
    BindMenuControls(Menus, frame,
                     { { "EntryNbLaps", "ChallengeType_NbLaps" }, { "ButtonOk", "DialogSetChallengeType_OnOk" } });
    // Binds and fills the controls before the dialog appears, so that it does not open with the
    // state of an earlier map.
    Refresh();
    return Menus.ShowDialog(frame);
}

void CMapTypeDialog::Refresh()
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogEditorSetChallengeType");
    SetControlVisible(FindControlByName(frame, "FrameNbLaps"), GetMap() && GetMap()->IsLapRace);
    // The type is shown but cannot be typed in, because it has to name a script; it changes
    // through the suggestions or the file dialog. The style can be typed freely.
    BindControlMemberAndState(FindControlByName(frame, "EntryChallengeType"), GetParameters(), "MapType",
                              { .IsDisabled = true });
    BindControlMemberAndState(FindControlByName(frame, "EntryChallengeStyle"), GetParameters(), "MapStyle", {});
    BindMenuControls(Menus, FindControlByName(frame, "FrameTypeSuggestions"),
                     { { "ButtonPick", "DialogSetChallengeType_ShowPickType" } });
    BindMenuControls(Menus, FindControlByName(frame, "FrameStyleSuggestions"),
                     { { "ButtonPick", "DialogSetChallengeType_ShowPickStyle" } });
    // ShowSuggestions and the Pick methods read this member, so it is replaced before the buttons
    // are bound again.
    m_Suggestions = MakeSuggestions();
    ShowSuggestions();
}

// Suggestions.

static void AddOnce(std::vector<CFastStringInt>& list, const CFastStringInt& text)
{
    // Keeps the order of insertion, so whoever adds first gets the higher place. Empty texts,
    // duplicates and anything after the eighth entry are dropped, which lets callers add without
    // checking.
    if (!text.empty() && list.size() < kSuggestionCount && std::ranges::find(list, text) == list.end())
        list.push_back(text);
}

using CCounts = std::unordered_map<CFastStringInt, u32>;
static void AddMostUsed(std::vector<CFastStringInt>& list, const CCounts& counts)
{
    std::vector<std::pair<CFastStringInt, u32>> sorted(counts.begin(), counts.end());
    // Higher counts come first, and equal counts are ordered by text. Without the second rule the
    // order of ties would depend on the hash map. With A used 2 times, B 5 times and C 2 times,
    // the result is B, A, C.
    std::ranges::sort(sorted, [](const auto& a, const auto& b) {
        return a.second != b.second ? a.second > b.second : a.first < b.first;
    });
    for (const auto& [text, count] : sorted) AddOnce(list, text);
}

CMapTypeDialog::SSuggestions CMapTypeDialog::MakeSuggestions() const
{
    SSuggestions suggestions;
    // The title's own suggestion is added first to get the first button, and it may be a script
    // from outside the title. The recent and most used types below have to be of the title.
    if (const auto type = ResolveMapType(Menus, MapTypeSuggestedByTitle, false)) AddOnce(suggestions.Types, *type);
    if (CGamePlayerProfile* const profile = CurrentGame().Profile.Get()) {
        const auto& recent = profile->GetInterfaceSettings();
        for (const CFastStringInt& name : recent.RecentMapTypes)
            if (const auto type = ResolveMapType(Menus, name, true)) AddOnce(suggestions.Types, *type);
        for (const CFastStringInt& style : recent.RecentMapStyles) AddOnce(suggestions.Styles, style);
    }
    CCounts named, types, styles;
    for (const CMwNodRef<CGameFid>& file : MapInfoCache().GetInfos()) {
        // Folders are in the same list as maps. They have to be skipped before the cast, which is
        // valid only for map infos.
        if (file->IsFolder()) continue;
        const auto& info = static_cast<const CGameCtnChallengeInfo&>(*file);
        ++named[info.MapType];
        ++styles[info.MapStyle];
    }
    // Different names can resolve to the same type, so their counts are added up: 30 maps with one
    // spelling and 12 with another count as 42. Empty names do not resolve and drop out here.
    for (const auto& [name, count] : named) // looks up each name only once, because many maps have the same one
        if (const auto type = ResolveMapType(Menus, name, true)) types[*type] += count;
    AddMostUsed(suggestions.Types, types);
    AddMostUsed(suggestions.Styles, styles);
    return suggestions;
}

void CMapTypeDialog::ShowSuggestions()
{
    // The title's folder is cut off the labels of types to keep them short. Only the label
    // changes: m_Suggestions keeps the full path, which is what PickType stores.
    const CFastStringInt folder = Menus.App ? Menus.App->GetTitleScriptFolder() : CFastStringInt();
    const struct {
        const char *Frame, *Action;
        const char16_t* Context;
        const std::vector<CFastStringInt>& Texts;
    } lists[] = {
        { "FrameTypeSuggestions", "DialogSetChallengeType_Type%u", u"|MapType|", m_Suggestions.Types },
        { "FrameStyleSuggestions", "DialogSetChallengeType_Style%u", u"|MapStyle|", m_Suggestions.Styles },
    };
    for (const auto& list : lists) {
        CControlBase* const frame =
            FindControlByName(Menus.FindDialog("FrameDialogEditorSetChallengeType"), list.Frame);
        for (u32 i = 0; i < kSuggestionCount; ++i) {
            const CFastString button = Format("ButtonSuggestion%u", i + 1), action = Format(list.Action, i + 1);
            // Buttons beyond the end of the list are bound as well, because they have to be hidden
            // if an earlier, longer list had shown them.
            BindMenuControls(Menus, frame,
                             { { button.c_str(), action.c_str(), { .IsHidden = i >= list.Texts.size() } } });
            if (i >= list.Texts.size()) continue;
            std::u16string_view text = list.Texts[i];
            // The address comparison is true for the first entry, the types, so styles keep their
            // full text. It works because the loop variable is a reference into the array.
            if (!folder.empty() && &list == lists && text.starts_with(folder)) text.remove_prefix(folder.size());
            SetControlText(FindControlByName(frame, button), list.Context + CFastStringInt(text));
        }
    }
}

template <u32 Index> void CMapTypeDialog::PickType()
{
    // The index is checked against the list because all eight actions exist even if there are
    // fewer suggestions.
    if (GetParameters() && Index < m_Suggestions.Types.size()) GetParameters()->MapType = m_Suggestions.Types[Index];
}
template <u32 Index> void CMapTypeDialog::PickStyle()
{
    if (GetParameters() && Index < m_Suggestions.Styles.size()) GetParameters()->MapStyle = m_Suggestions.Styles[Index];
}

// Choosing from files.

CFastStringInt CMapTypeDialog::GetPickedFilePath() const
{
    return Menus.BasicDialogs->GetChosenFolder() + Menus.BasicDialogs->GetChosenName();
}

void CMapTypeDialog::DialogSetChallengeType_ShowPickType()
{
    if (!Menus.BasicDialogs || !GetParameters()) return;
    // The file dialog starts in the title's folder below the map types, but the player can leave
    // it, which is why the callback resolves the path without requiring a script of the title.
    const CFastStringInt folder = Menus.App ? Menus.App->GetTitleScriptFolder() : CFastStringInt();
    Menus.BasicDialogs->DoDialogOpen({ .Kind = kScriptsFolder, .ClassId = ClassIdOf<CPlugFileTextScript> },
                                     { .Message = u"Select a map type",
                                       .Name = GetParameters()->MapType,
                                       .Path = kMapTypes + folder,
                                       .OnValidate = { *this, &CMapTypeDialog::DialogSetChallengeType_TypePicked } });
}
void CMapTypeDialog::DialogSetChallengeType_TypePicked()
{
    // A script that does not resolve leaves the map's type unchanged.
    const auto type = ResolveMapType(Menus, GetPickedFilePath(), false);
    if (type && GetParameters()) GetParameters()->MapType = *type;
}

void CMapTypeDialog::DialogSetChallengeType_ShowPickStyle()
{
    if (!Menus.BasicDialogs) return;
    Menus.BasicDialogs->DoDialogOpen({ .Kind = kMapsFolder, .ClassId = ClassIdOf<CGameCtnChallenge> },
                                     { .Message = u"Pick map style from file",
                                       .OnValidate = { *this, &CMapTypeDialog::DialogSetChallengeType_StylePicked } });
}
void CMapTypeDialog::DialogSetChallengeType_StylePicked()
{
    constexpr const char* kMapEnding = ".Map.Kvz";
    CFastStringInt path = GetPickedFilePath();
    // The chosen name may lack the ending, so "Foo" becomes "Foo.Map.Kvz", while "foo.map.kvz"
    // stays as it is because the comparison ignores case.
    if (!StringIntEndsWithNoCase(path, kMapEnding)) path += Widen(kMapEnding);
    const CSystemFid* const file = UserFolders().FindFid(kMapsFolder, path);
    // The style comes from the cached info, so the map itself is not loaded. A file that exists
    // but is not in the cache gives the same message as a missing one.
    const CGameCtnChallengeInfo* const info = file ? MapInfoCache().FindByFid(file) : nullptr;
    if (!info)
        Menus.BasicDialogs->DoMessage(u"File not found. Unable to select style.", u"OK");
    else if (GetParameters())
        GetParameters()->MapStyle = info->MapStyle;
}

// Closing the dialog.

static void MoveToHead(std::array<CFastStringInt, 3>& recent, const CFastStringInt& text)
{
    // if `text` is not in the list, it replaces the last entry, which is the oldest one
    const auto found = std::find(recent.begin(), recent.end() - 1, text);
    // Moves the found entry to the front and shifts the ones before it back by one. With A, B, C,
    // choosing B gives B, A, C. Choosing D rotates to C, A, B, and then D overwrites C, which
    // gives D, A, B.
    std::rotate(recent.begin(), found, found + 1);
    recent[0] = text;
}

void CMapTypeDialog::DialogSetChallengeType_OnOk()
{
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    if (profile && GetParameters()) {
        auto& recent = profile->GetInterfaceSettings();
        // A type from outside the title can be set on the map, but it is not remembered, just as
        // MakeSuggestions would not offer it from the recent ones.
        if (const auto type = ResolveMapType(Menus, GetParameters()->MapType, true))
            MoveToHead(recent.RecentMapTypes, *type);
        MoveToHead(recent.RecentMapStyles, GetParameters()->MapStyle);
    }
    Menus.AnswerAndClose(CDialogLayer::kOk);
}
