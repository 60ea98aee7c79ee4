#pragma once

#include "control/label.h"
#include "core/nod_link.h"

class CControlGrid;
class CGameNetwork;
class CMwCmdFastCall;
class CMwStatsValue;
class CNetFileTransfer;

// What the analyzer needs. Without `AudioPort` or `Network`, it has no values for them.
struct SGameAnalyzerContext {
    CMwNodRef<CSceneCamera> OverlaidCamera = {}; // the analyzer lies over the picture of this camera
    CMwNodRef<CAudioPort> AudioPort = {};
    CMwNodLink<CGameNetwork> Network = {};
    CMwNodRef<CControlStyle> Style = {};
};

// An overlay that tells how fast a running game is: its frames, its sounds, the network, and files on their way.
class CGameAnalyzer : public CMwNod {
    MW_CLASS(CGameAnalyzer, CMwNod)

    explicit CGameAnalyzer(SGameAnalyzerContext context);
    ~CGameAnalyzer() override;

    enum EMode : u32 { Off, Headlines, All, kModeCount };
    void NextMode(); // the owner destroys the analyzer when the mode reaches Off
    EMode GetMode() const { return EMode(Mode); }

private:
    using FLabels = std::vector<CMwNodRef<CControlLabel>>;

    void AddLabel(CControlGrid& grid, u32 row, const char* text) const;
    void AddValue(CControlGrid& grid, u32 row, CMwNod* owner, const char* member) const;
    CMwNodRef<CControlGrid> AddGrid(CControlGrid& parent, u32 column, u32 row) const;
    void AddValues(CControlGrid& grid, CMwNod* owner,
                   std::initializer_list<std::pair<const char*, const char*>> rows) const;
    FLabels AddEmptyLines(CControlGrid& parent, u32 row, u32 count) const;
    void Build();
    void ApplyMode();
    void Update(); // called in each frame
    void ShowTransferTotals(const CNetFileTransfer& transfers) const;
    void ShowDownloads(const CNetFileTransfer& transfers) const;
    void ShowUploads(const CNetFileTransfer& transfers) const;

    SGameAnalyzerContext m_Context;
    u32 Mode = Headlines;
    CMwNodRef<CScene2d> Scene;
    CMwNodRef<CControlGrid> ContainerLeft, ContainerRight;
    CMwNodRef<CMwStatsValue> FrameRate; // how long frames took, in ms
    FLabels m_TransferTotals, m_Downloads, m_Uploads;
    const CMwNodRef<CMwCmdFastCall> m_UpdateCommand;
};

CFastString FormatCompactCount(u32 count); // "12.3k"
CFastString ShortenMiddle(const CFastString& text);
