/*
 * Asks the player for a shadow quality and offers only those better than what the map already has.
 * Showing the dialog works out which buttons are available, binds them and returns an answer to
 * wait for. A quality button stores its choice in the part and then answers with one shared code,
 * so the waiting coroutine checks that code first and reads the quality afterwards.
 */
#include "game/dialogs/editing/shadow_quality.h"

#include "game/application/ctn_app.h"
#include "game/application/maps/light_maps.h"
#include "game/map/document/challenge.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "hms/lightmap/quality.h"
#include "system/config/config.h"
#include "system/config/config_display.h"

using enum EHmsLightMapQuality;

// clang-format off
MW_PART_TABLE(CShadowQualityDialog, MenusPart<CShadowQualityDialog>) = { 0x22C, {
    FIELD(DialogComputeShadowsQuality_CheckSaveBounces),
    MENUS_ACTION(DialogComputeShadowsQuality_VeryFast, Choose<VeryFast>),
    MENUS_ACTION(DialogComputeShadowsQuality_Fast, Choose<Fast>),
    MENUS_ACTION(DialogComputeShadowsQuality_Default, Choose<Default>),
    MENUS_ACTION(DialogComputeShadowsQuality_High, Choose<High>),
    MENUS_ACTION(DialogComputeShadowsQuality_Ultra, Choose<Ultra>),
    ACTION(DialogEditorAdditionalMenu_OnComputeShadows),
} };
// clang-format on

template <EHmsLightMapQuality Quality> void CShadowQualityDialog::Choose()
{
    // Stored before answering, because the answer says only that something was chosen, not which
    // quality.
    DialogComputeShadowsQuality_Quality = Quality;
    Menus.AnswerAndClose(kChosen);
}

CGameCtnMenus::CAnswer CShadowQualityDialog::DialogComputeShadowsQuality_Show(bool offersVeryFast,
                                                                              bool replacesOpenMenu)
{
    CGameCtnChallenge* const map = CurrentGame().Map.Get();
    // If the map was changed, looks for stored shadows of the changed map, so that `present` is not the quality of
    // outdated ones.
    if (map && map->IsModified && Menus.App) SetLightMapCacheLocation(*Menus.App, *map);
    // Stays empty when there is no map, and then no button is disabled on account of existing
    // shadows.
    const auto present = map ? map->GetLightMapQuality() : std::nullopt;
    const auto atMost = [&](EHmsLightMapQuality quality) {
        // Disables the present quality and those below it, which relies on the enumerators rising
        // with quality. If High is present, High and Default are disabled while Ultra stays
        // available.
        return SControlAvailability{ .IsDisabled = present && *present >= quality };
    };
    const CSystemConfig* const config = CSystemConfig::s_Instance;
    SControlAvailability veryFast = atMost(VeryFast), ultra = atMost(Ultra);
    // Combined with |= so that a button already disabled by the present quality stays disabled
    // even when the caller offers it.
    veryFast.IsDisabled |= !offersVeryFast;
    // Hiding is separate from disabling: Ultra needs the display setting to be seen at all, and a
    // missing config counts as the setting being off.
    ultra.IsHidden = !config || !config->ActiveDisplay().LightMapQualityUltra;

    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogComputeShadowsQuality");
    // The part keeps its fields between showings, so an earlier tick is cleared here. The check
    // box and its button are both bound to this one field.
    DialogComputeShadowsQuality_CheckSaveBounces = false;
    BindMenuControls(Menus, frame,
                     { { "ButtonVeryFast", "DialogComputeShadowsQuality_VeryFast", veryFast },
                       { "ButtonFast", "DialogComputeShadowsQuality_Fast", atMost(Fast) },
                       { "ButtonDefault", "DialogComputeShadowsQuality_Default", atMost(Default) },
                       { "ButtonHighQuality", "DialogComputeShadowsQuality_High", atMost(High) },
                       { "ButtonUltraQuality", "DialogComputeShadowsQuality_Ultra", ultra },
                       { "CheckSaveBounces", "DialogComputeShadowsQuality_CheckSaveBounces" },
                       { "ButtonSaveBounces", "DialogComputeShadowsQuality_CheckSaveBounces" },
                       { "ButtonReturn", "DialogEditorAdditionalMenu_OnReturn" } });
    return replacesOpenMenu ? Menus.SwitchDialogFrame(frame) : Menus.ShowDialog(frame);
}

CMwRoutineOf<std::optional<EHmsLightMapQuality>> CGameCtnApp::DialogChooseShadowQuality()
{
    // This reference keeps the menus, and with them the part used below, alive while the coroutine
    // is suspended.
    const CMwNodRef<CGameCtnMenus> menus = Menus;
    if (!menus) co_return std::nullopt;
    auto& dialog = menus->Part<CShadowQualityDialog>();
    // Passing false leaves the very fast button disabled whatever the map has, and the dialog is
    // shown without replacing an open menu.
    const u32 answer = co_await WaitForAnswer(menus, dialog.DialogComputeShadowsQuality_Show(false));
    // After another answer, such as leaving through the return button, the stored quality may date
    // from an earlier showing and must not be read.
    if (answer != CShadowQualityDialog::kChosen) co_return std::nullopt;
    co_return dialog.GetQuality();
}
