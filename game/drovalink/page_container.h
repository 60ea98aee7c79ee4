#pragma once

#include "control/frame.h"
#include "game/drovalink/downloader.h"
#include "game/drovalink/page.h"
#include "game/menus/system_overlay.h"

// Shows one page after the other in a frame of the screen. The old one stays until the next one is there.
class SGameDrovalinkPageContainer : public SGameOverlayPage {
public:
    // Each page is made with `params` and its own address, and always with `UsePersistentTraits` and
    // `CacheWithoutRefresh`.
    SGameDrovalinkPageContainer(SGameDrovalinkPageParams params, CControlContainer& frame);
    ~SGameDrovalinkPageContainer() override { Navigate({}, true); }

    void Navigate(const SPageAddress& address, bool isForced = false); // an empty address removes the page
    void Load(const SPageAddress& address) override { Navigate(address, true); }
    void StopLoading(); // if a page is shown, it stays
    void MoveTo(CControlContainer& frame) override;
    void Update() override; // to be called in each frame
    bool IsShown() const override { return bool(m_Page); }
    bool OnInputEvent(const SInputValue& event) override;
    CGameDrovalinkPage* GetPage() const override { return m_Page.Get(); }
    SPageAddress GetWantedAddress() const override { return m_WantedAddress; }

private:
    void ShowDownloadedPage();

    SGameDrovalinkPageParams m_Params;
    CMwNodLink<CControlContainer> m_Frame;
    CMwNodRef<CGameDrovalinkPage> m_Page;
    CMwNodRef<CGameDrovalinkDownloader> m_Downloader;
    // `m_WantedAddress` is the address of the page that is loading or, if none is loading, of the shown page.
    SPageAddress m_WantedAddress, m_ShownAddress;
};
