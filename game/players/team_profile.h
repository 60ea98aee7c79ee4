#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"
#include "core/text/text.h"

#include <functional>

class CSystemPackDesc;

// How a team presents itself to the players of a server. People can also write it as a text file.
class CGameTeamProfile : public CMwNod {
    MW_CLASS(CGameTeamProfile, CMwNod)

    CGameTeamProfile() { UpdateCache(); }
    void SetName(const CFastStringInt& name);
    void SetPrimaryHue(const float& hue);
    void SetSecondaryHue(const float& hue);
    void SetEmblem(CSystemPackDesc* emblem);
    void UpdateCache(); // updates all values that follow from the name, the hues and the emblem
    void MarkChanged(bool notify);

    const CFastStringInt& GetName() const { return Name; }
    float GetPrimaryHue() const { return ColorLinearHuePrimary; }
    float GetSecondaryHue() const { return ColorLinearHueSecondary; }
    CSystemPackDesc* GetEmblem() const { return m_Emblem.Get(); }
    const GmColor& GetPrimaryColor() const { return ColorPrimaryAsColor; }

    CFastStringInt ZonePath, City;
    CFastString PresentationDrovalinkUrl;
    bool IsChanged = false;
    std::function<void()> OnChanged;

private:
    CFastStringInt Name;
    float ColorLinearHuePrimary = 0, ColorLinearHueSecondary = 0; // 0 to 1
    CMwNodRef<CSystemPackDesc> m_Emblem;

    CFastString EmblemUrl;
    GmColor ColorPrimaryAsColor, ColorSecondaryAsColor;
    CFastString ColorPrimary, ColorSecondary; // "F80"
    CFastStringInt ColorText, ColorizedName;
};
