#pragma once

#include "core/text/text.h"
#include "game/clips/block.h"

#include <memory>

// Shows a page from the net.
class CGameCtnMediaBlockDrovalink : public CGameCtnMediaBlockRange<> {
    MW_CLASS(CGameCtnMediaBlockDrovalink, CGameCtnMediaBlock)

    CFastStringInt Url;

protected:
    void OnSwitchOn() override;
    void OnSwitchOff() override { m_Page = nullptr; }

private:
    std::shared_ptr<void> m_Page; // the page, while it is loaded or shown
};
