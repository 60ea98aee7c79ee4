#pragma once

#include "core/text/text.h"
#include "game/menus/load_progress.h"

class CGameCtnApp;

// The load screen of maps: a picture of the environment, and advice that changes.
class CGameCtnLoadProgress : public CGameLoadProgress {
public:
    explicit CGameCtnLoadProgress(CGameCtnApp& app) : m_App(app) {}
    ~CGameCtnLoadProgress() override { Finish(); }

    enum class ETips : u32 { Solo, Editor, OnlyPages, Multi, None };
    // Shows `background`, or the environment's picture if it is null. There can be several frames with tips for Solo
    // and Multi: `tipsFrameSuffix` is the end of the wanted one's name.
    void ShowForMap(const CGameCtnChallenge& map, ETips tips, CMwNod* background = nullptr,
                    const CFastString& tipsFrameSuffix = {});
    void Finish() override;
    bool IsShown() const { return GetState() != EState::Idle; }

private:
    void SetBackgroundImage(CMwNod& image);
    void ShowTips(ETips tips, const CFastString& tipsFrameSuffix);
    void ShowDrovalinkPage();

    CGameCtnApp& m_App;
    CMwNodRef<CSceneMobil> m_Background;
    CMwNodRef<CGameDrovalinkPage> m_PageInsteadOfTips;
};
