#pragma once

#include "game/drovalink/elements/control.h"

// A text that the user types. Links of the page can send it, by the name of the entry.
class CGameDrovalinkEntry : public CGameDrovalinkControl {
    MW_CLASS(CGameDrovalinkEntry, CGameDrovalinkControl)

    CGameDrovalinkEntry(CGameDrovalinkPage& page, const TiXmlElement& node, const SDrovalinkFormat& format,
                        CGameDrovalinkFrame* parent);
    void StartEdition();
    void SetValue(const CFastStringInt& value);

    // What a link sends for the entry.
    struct SPostData {
        CFastStringInt Text;
        bool IsFile = false;
    };
    virtual std::optional<SPostData> GetPostData() const { return SPostData{ Value }; }

    CFastStringInt Value;
    const CFastString Name;
};
