#pragma once

#include "game/application/ctn_app.h"
#include "game/menus/menus_part.h"

enum class EStereoMode : u32 {};
template <>
inline constexpr SMwEnum EnumOf<EStereoMode> = {
    "EStereoMode::", { "Red Cyan", "Left Right Split", "Left Right", "Line Even Odd", "Line Odd Even" }
};

// The settings for stereoscopic pictures. Every change applies at once.
class CStereoscopyDialog : public CGameMenusPart {
    MW_PART(CStereoscopyDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    // Replaces the open dialog. The code that waits for the answer of that dialog goes on waiting. At the end, the
    // menus run the action `onLeave`.
    void DialogStereoscopySettings(const CFastString& onLeave);

private:
    using SSettings = CGameCtnApp::SStereoscopy;
    const SSettings& GetSettings() const;
    void Change(SSettings settings);
    void ShowEnableOrDisableButton();
    template <bool IsEnabled> void Enable();
    void DialogStereoscopySettings_DefaultValues();
    void DialogStereoscopySettings_OnQuit();

    template <auto Field> MwValueOf<Field> Get() const { return GetSettings().*Field; }
    template <auto Field> void Set(MwValueOf<Field> value)
    {
        SSettings settings = GetSettings();
        settings.*Field = value;
        Change(settings);
    }
    u32 GetPercent() const;
    void SetPercent(u32 percent) { Set<&SSettings::Strength>(float(std::min(percent, 100u)) / 100); }
    EStereoMode GetMode() const { return EStereoMode(GetSettings().Mode); }
    void SetMode(EStereoMode mode) { Set<&SSettings::Mode>(s32(mode)); }
    bool HasHeadTrack() const { return GetSettings().Option != 0; }
    void SetHeadTrack(bool isOn) { Set<&SSettings::Option>(isOn); }

    static constexpr float kCentimetresPerInch = 2.54f;
    void SetDisplaySize(float centimetres);
    float GetScreenDiagonalCm() const; // the screen's diagonal in cm; 0 without a viewport
    float GetScreenDiagonalInches() const { return GetScreenDiagonalCm() / kCentimetresPerInch; }
    void SetScreenDiagonalInches(float inches) { SetDisplaySize(inches * kCentimetresPerInch); }

    CFastString m_OnLeave;
};
