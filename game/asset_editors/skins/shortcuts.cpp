// The shortcuts with which artists try a skin.
#include "control/lists/list_item.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/asset_editors/painter/libraries.h"
#include "game/asset_editors/painter/skin_file.h"
#include "game/asset_editors/skins/skin_archive.h"
#include "game/asset_editors/skins/skin_chooser.h"
#include "game/map/catalog/article.h"
#include "hms/placed_list.h"
#include "input/engine.h"
#include "input/keys.h"
#include "scene/characters/toy_character.h"
#include "scene/vehicles/vehicle.h"
#include "system/archive_nod.h"
#include "system/packs/shown_content.h"

// One row of the shortcut table. OnInputEvent compares For, With and Key with the event, GetHelp
// prints Help and Keys, and RunPressedShortcuts calls Run on the chooser. Keys is only text, so it
// must be changed by hand together with Key and With.
struct CGameMenuSkinChooser::SShortcut {
    enum EFor { All, Vehicle, Character } For;
    // Ctrl and NoCtrl rows ignore the Shift key, and Shift rows ignore the Ctrl key.
    enum EWith { Ctrl, Shift, NoCtrl } With;
    SInputKey Key;
    const char *Help, *Keys;
    // A member function without parameters. Steps and settings are therefore template arguments,
    // which gives each row a function of its own.
    void (CGameMenuSkinChooser::*Run)();
};

// The table is static, so the pointers to its rows that OnInputEvent stores stay valid until the
// shortcuts run.
std::span<const CGameMenuSkinChooser::SShortcut> CGameMenuSkinChooser::GetShortcuts()
{
    using C = CGameMenuSkinChooser;
    using S = SGameSkinChooserPreview;
    using enum SShortcut::EFor;
    using enum SShortcut::EWith;
    // A key may appear in several rows if For or With tells them apart: Ctrl + T turns the wheels
    // of a vehicle but changes the team of a character. The order of the rows is also the order of
    // the lines in the help.
    static constexpr SShortcut kShortcuts[] = {
        { All, Ctrl, "LEFT", "Prev Skin", "Ctrl + Left", &C::StepSkin<-1> },
        { All, Ctrl, "RIGHT", "Next Skin", "Ctrl + Right", &C::StepSkin<1> },
        { All, Ctrl, "R", "Reload Skin", "Ctrl + R", &C::Reload },
        { All, Ctrl, "X", "Debug Mode", "Ctrl + X", &C::Toggle<&S::Debug> },
        { All, Ctrl, "H", "Helpers", "Ctrl + H", &C::Toggle<&S::Helpers> },
        { All, NoCtrl, "H", "Keys Help", "H", &C::Toggle<&S::KeysHelp> },
        { All, Ctrl, "A", "Camera Anim / Stop", "Ctrl + A", &C::Toggle<&S::Turntable> },
        { All, Ctrl, "L", "Night / Day", "Ctrl + L", &C::Toggle<&S::Night> },
        { All, Ctrl, "P", "CurSkinExportAsDds", "Ctrl + P", &C::ExportSkinAsDds },
        { All, Ctrl, "V", "Visual\t/ No Visual", "Ctrl + V", &C::Toggle<&S::Visual> },
        { All, Ctrl, "C", "Collision / No Collisions", "Ctrl + C", &C::Toggle<&S::Collision> },
        { Vehicle, Ctrl, "UP", "Prev Quality", "Ctrl + Up", &C::StepQuality<2> },
        { Vehicle, Ctrl, "DOWN", "Next Quality", "Ctrl + Down", &C::StepQuality<1> },
        { Vehicle, Ctrl, "D", "Damaged / Not Damaged", "Ctrl + D", &C::Toggle<&S::Damaged> },
        { Vehicle, Ctrl, "I", "Dirty / Not Dirty", "Ctrl + I", &C::Toggle<&S::Dirty> },
        { Vehicle, Ctrl, "O", "Open Parts / Closed", "Ctrl + O", &C::Toggle<&S::Open> },
        { Vehicle, Ctrl, "J", "Detached Parts / Attached", "Ctrl + J", &C::Toggle<&S::Detached> },
        { Vehicle, Ctrl, "T", "Wheels Rotate / Static", "Ctrl + T", &C::Toggle<&S::WheelsRotate> },
        { Vehicle, Ctrl, "B", "Brake / No brake", "Ctrl + B", &C::Toggle<&S::Brake> },
        { Vehicle, Ctrl, "F", "Refs / No refs", "Ctrl + F", &C::Toggle<&S::Refs> },
        { Vehicle, Shift, "F", "ExhaustFlame", "Shift + F", &C::Toggle<&S::ExhaustFlame> },
        { Vehicle, Ctrl, "M", "DamperCompression", "Ctrl + M", &C::Toggle<&S::DamperCompression> },
        { Character, Ctrl, "UP", "Prev Lod", "Ctrl + Up", &C::StepLod<-1> },
        { Character, Ctrl, "DOWN", "Next Lod", "Ctrl + Down", &C::StepLod<1> },
        { Character, Ctrl, "T", "Next Team", "Ctrl + T", &C::Next<&S::Team, 3> },
        { Character, Ctrl, "E", "Next Evolution", "Ctrl + E", &C::Next<&S::Evolution, 3> },
        { Character, Shift, "S", "Next EnergyStep", "Shift + S", &C::Next<&S::EnergyStep, 5> },
        { Character, Ctrl, "D", "Damage", "Ctrl + D", &C::PostCharacterEvent<7> },
        { Character, Ctrl, "S", "Speaking / Not Speaking", "Ctrl + S", &C::Toggle<&S::Speaking> },
        { Character, Shift, "G", "Gesture", "Shift + G", &C::PostCharacterEvent<13> },
        { Character, Shift, "P", "RefPose", "Shift + P", &C::Toggle<&S::RefPose> },
        { Character, Shift, "E", "Eliminated / Walking", "Shift + E", &C::Toggle<&S::Eliminated> },
    };
    return kShortcuts;
}

// Both the input and the help ask this, so the help lists just the shortcuts that work for the
// model on show. While neither a vehicle nor a character is shown, only the rows for All remain.
bool CGameMenuSkinChooser::IsForShownModel(const SShortcut& shortcut) const
{
    return shortcut.For == SShortcut::All ||
           (shortcut.For == SShortcut::Vehicle ? Preview.GetVehicle() != nullptr : Preview.GetCharacter() != nullptr);
}

// Only notes which shortcuts were pressed. They run later, when Update calls RunPressedShortcuts,
// because many of them replace the skin or the model on show.
bool CGameMenuSkinChooser::OnInputEvent(const SInputValue& event)
{
    const CInputPort* const port = CInputEngine::GetPort();
    // Only the left Ctrl and Shift keys count. Without a port neither is held, so NoCtrl rows can
    // still match.
    const bool isCtrl = port && port->IsKeyDown(SInputKey("LCONTROL"));
    const bool isShift = port && port->IsKeyDown(SInputKey("LSHIFT"));
    const size_t before = m_PressedShortcuts.size();
    if (event.Input == Input("_TextChar"))
        for (const SShortcut& shortcut : GetShortcuts()) {
            // For a Ctrl row the comparison is true == isCtrl, for a NoCtrl row false == isCtrl,
            // so H and Ctrl + H exclude each other.
            const bool isHeld =
                shortcut.With == SShortcut::Shift ? isShift : (shortcut.With == SShortcut::Ctrl) == isCtrl;
            // The upper 16 bits of the value hold the key.
            if (event.Value >> 16 == shortcut.Key && isHeld && IsForShownModel(shortcut))
                m_PressedShortcuts.push_back(&shortcut);
        }
    // If the list has grown, the event is used up and the preview does not get it. Otherwise the
    // preview may handle it.
    return m_PressedShortcuts.size() > before || Preview.OnInputEvent(event);
}

void CGameMenuSkinChooser::RunPressedShortcuts()
{
    // The member is emptied before the first shortcut runs, so each press runs once, and the loop
    // walks over a list that nothing else can change.
    for (const SShortcut* const shortcut : std::exchange(m_PressedShortcuts, {})) (this->*shortcut->Run)();
}

CFastStringInt CGameMenuSkinChooser::GetHelp() const
{
    CFastString text;
    // Goes through the same table as the input. The descriptions are padded on the left to 26
    // characters, so that the colons line up.
    for (const SShortcut& shortcut : GetShortcuts())
        if (IsForShownModel(shortcut)) text += Format("$s%26s : %s\n", shortcut.Help, shortcut.Keys);
    return Widen(text);
}

// Selects the next or previous skin of the list and goes round at both ends.
template <int Way> void CGameMenuSkinChooser::StepSkin()
{
    const u32 count = u32(m_SkinItems.size()), index = GetSkinIndex();
    if (count == 0) return;
    // Adding count keeps the sum from falling below 0: of 5 skins, a step of -1 from 0 gives (0 +
    // 5 - 1) % 5 = 4. If the shown skin is not in the list, a step forward starts at the first
    // skin and a step back at the last.
    const u32 next = index == kNoPlace ? (Way > 0 ? 0 : count - 1) : (index + count + u32(Way)) % count;
    SelectSkin(static_cast<CSystemPackDesc*>(m_SkinItems[next]->Nod1.Get()));
}

// Step is unsigned, so one step back is written as 2: in a cycle of 3, two steps forward end where
// one step back does.
template <u32 Step> void CGameMenuSkinChooser::StepQuality()
{
    Next<&SGameSkinChooserPreview::Quality, 3, Step>();
    // Selecting the same skin again makes the preview show the model anew, now with the changed
    // quality.
    SelectSkin(m_Skin.Get());
}

// Steps through the levels of detail of the character. 0 means that none is chosen.
template <int Way> void CGameMenuSkinChooser::StepLod()
{
    // The extra place is for 0. With 3 levels, count is 4, and a step of -1 from 0 leads to (0 + 4
    // - 1) % 4 = 3, the last level.
    const u32 count = Preview.GetLodCount() + 1;
    Preview.Settings.Lod = (Preview.Settings.Lod + count + u32(Way)) % count;
}

// Exports the shown skin if it is a draft, and offers the copy in the list. Other skins are
// ignored without a message.
void CGameMenuSkinChooser::ExportSkinAsDds()
{
    CSystemFid* const draft = m_Skin ? m_Skin->GetFid() : nullptr;
    if (!draft || !IsSkinDraft(*draft)) return;
    // SelectSkin sets m_Skin only while m_CurrentVehicle is in range, so there is an article here.
    // Without a light layer the skin is exported unshaded.
    CSystemFid* const light = PainterFindPreLightLayer(*GetArticle());
    const CMwNodRef<CPlugFileImg> shading = light ? LoadNodRefFromFid<CPlugFileImg>(*light) : nullptr;
    // The :: is needed, because the plain name would find this member function instead of the one
    // that writes the archive.
    const SMwNodResult<CSystemFid> copy = ::ExportSkinAsDds(*draft, shading.Get());
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    if (!copy)
        m_Message = Translated(u"Could not save file.", copy.Why);
    else if (packs) {
        // The replaced file is announced before the article gets a description of it.
        // SelectVehicle comes last, since it builds the list of skins again from the article, now
        // with the copy in it.
        OnSkinReplaced(*copy);
        GetArticle()->AddSkin(GetPackDescAndRemoveUrl(*packs, *copy));
        SelectVehicle(m_CurrentVehicle);
    }
}
