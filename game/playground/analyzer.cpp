/*
 * Shows live figures about a running game in a 2D scene laid over a camera's picture. Build fills
 * a left grid with labels, values and graphs bound by name to members of other objects, and a
 * right grid with empty labels for file transfers. A command runs Update, which samples the frame
 * time and, in mode All, rewrites the right grid's labels from the network's transfer object.
 * NextMode steps the mode, and ApplyMode turns it into visibility. Build has to come before
 * ApplyMode and before the command starts, since both rely on its controls.
 */
#include "game/playground/analyzer.h"

#include "audio/port.h"
#include "control/lists/grid.h"
#include "control/panels/display_graph.h"
#include "control/text/text_edition.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "core/stats_value.h"
#include "core/text/format.h"
#include "game/session/file_transfer.h"
#include "game/session/network.h"
#include "hms/zone_overlay.h"
#include "net/socket/address.h"
#include "plug/file/file_gen.h"
#include "scene/pocs/camera.h"
#include "scene/scene2d.h"
#include "scene/sector.h"
#include "system/engine.h"

// clang-format off
MW_CLASS_TABLE(CGameAnalyzer) = {
    .ClassId = 0x030E1000,
    .Members = {
        FIELD(Mode, .Access = kRead),
        NODE(Scene, CScene2d, .Access = kRead),
        NODE(ContainerLeft, CControlGrid, .Access = kRead),
        NODE(ContainerRight, CControlGrid, .Access = kRead),
        NODE(FrameRate, CMwStatsValue, .Access = kRead),
    },
};
// clang-format on

CGameAnalyzer::CGameAnalyzer(SGameAnalyzerContext context)
    : m_Context(std::move(context)), Scene(new CScene2d), ContainerLeft(CreateControl<CControlGrid>()),
      ContainerRight(CreateControl<CControlGrid>()), FrameRate(new CMwStatsValue),
      m_UpdateCommand(new CMwCmdFastCall(MwBind<&CGameAnalyzer::Update>(*this)))
{
    constexpr u32 kPriority = 17;
    // The next lines change the style, so they work on a clone and leave the caller's or the
    // default style as it was. Build hands this clone to the labels and values, so it must be
    // ready by then.
    const CMwNodRef<CControlStyle> style = m_Context.Style ? m_Context.Style : LoadDefaultControlStyle();
    m_Context.Style = style->Clone();
    m_Context.Style->Label.CharAttributes = u"$s";
    m_Context.Style->FontRatioXY = 1;
    Scene->SetOverlayRect({ -1, -1 }, { 1, 1 });
    CHmsZoneOverlay& zone = *Scene->GetZone();
    // These extents set the scene's units, and the containers below are placed by them: 1.58 and
    // 0.88 lie 0.02 inside the extents of 1.6 and 0.9.
    zone.Frustum.SetOrtho({ {}, { 1.6f, 0.9f, 1 } });
    zone.PickEnableMode = CHmsZoneOverlay::Disabled;
    if (m_Context.OverlaidCamera) m_Context.OverlaidCamera->AddOverlay(*Scene, kPriority);
    Build();
    Scene->AddObject(*ContainerLeft, { .Location = { {}, { 1.58f, 0.88f, 0 } } });
    Scene->AddObject(*ContainerRight, { .Location = { {}, { -0.02f, 0.88f, 0 } } });
    ApplyMode();
    // The command starts last because Update writes to labels such as m_Downloads[0] without a
    // check that they exist.
    m_UpdateCommand->SelectBuffer(kMomentAfterCameras);
    m_UpdateCommand->Start();
}

CGameAnalyzer::~CGameAnalyzer()
{
    // The command is bound to this object, so it stops before anything that Update uses is taken
    // apart.
    m_UpdateCommand->Stop();
    if (m_Context.OverlaidCamera) m_Context.OverlaidCamera->RemoveOverlay(*Scene);
    ContainerLeft->RemoveFromScene();
    ContainerRight->RemoveFromScene();
}

// The labels, values and graphs of the analyzer. The rows 0, 10 and 20 of ContainerLeft are headlines, which the mode
// Headlines shows alone.

static void Place(CControlGrid& grid, CControlBase& control, u32 column, u32 row)
{
    grid.AddControl(control, { float(column), float(row), 0 });
}

void CGameAnalyzer::AddLabel(CControlGrid& grid, u32 row, const char* text) const
{
    const auto label = grid.CreateChild({ .Type = "Label", .Text = WidenLatin1(text), .Style = m_Context.Style.Get() });
    Place(grid, *label, 0, row);
}

// Binds a control in column 1 to a member path of `owner`. Without an owner the cell stays empty,
// which is how a missing audio port or network leaves its label without a value.
void CGameAnalyzer::AddValue(CControlGrid& grid, u32 row, CMwNod* owner, const char* member) const
{
    if (!owner) return;
    const auto value = grid.CreateChild({ .MemberOwner = owner, .MemberPath = member, .Style = m_Context.Style.Get() });
    if (!value) return;
    value->SetReadOnly(true);
    Place(grid, *value, 1, row);
}

// A nested grid is a single child of its parent. ApplyMode can therefore hide a whole table by
// hiding one control.
CMwNodRef<CControlGrid> CGameAnalyzer::AddGrid(CControlGrid& parent, u32 column, u32 row) const
{
    const auto grid = CreateControl<CControlGrid>();
    Place(parent, *grid, column, row);
    return grid;
}

void CGameAnalyzer::AddValues(CControlGrid& grid, CMwNod* owner,
                              std::initializer_list<std::pair<const char*, const char*>> rows) const
{
    for (u32 row = 0; const auto& [text, member] : rows) {
        AddLabel(grid, row, text);
        // The row advances here, after the label has used it, so both land on the same row. It
        // also advances when `owner` is null, which keeps the remaining labels in place.
        AddValue(grid, row++, owner, member);
    }
}

// Makes labels without text and returns them in row order, so that the Show methods can refill the
// same controls instead of creating new ones. The cast below relies on the type "Label" giving a
// CControlLabel.
CGameAnalyzer::FLabels CGameAnalyzer::AddEmptyLines(CControlGrid& parent, u32 row, u32 count) const
{
    FLabels labels;
    const CMwNodRef<CControlGrid> grid = AddGrid(parent, 0, row);
    for (u32 i = 0; i < count; ++i) {
        const auto label = grid->CreateChild({ .Type = "Label", .Style = m_Context.Style.Get() });
        Place(*grid, *label, 0, i);
        labels.emplace_back(static_cast<CControlLabel*>(label.Get()));
    }
    return labels;
}

static CMwNodRef<CControlDisplayGraph> AddGraph(CControlGrid& grid, u32 row, u32 periodMs)
{
    const auto graph = CControlDisplayGraph::CreateGraph(0.5f, 0.2f, 512, 400);
    graph->Period = periodMs;
    Place(grid, *graph, 0, row);
    return graph;
}

// Each section has a headline row and puts its details on the row after it: 0 and 1, 10 and 11, 20
// and 21. ApplyMode repeats the numbers 0, 10 and 20, so moving a headline means changing both
// places.
void CGameAnalyzer::Build()
{
    using enum CControlDisplayGraph::EStyle;
    CControlGrid& left = *ContainerLeft;
    AddLabel(left, 0, "Framerate:");
    AddValue(left, 0, this, "FrameRate.MeanInv");
    const auto frames = AddGraph(left, 1, 25);
    frames->AddAutoVal(this, "FrameRate.Latest", kBarDown, { 1, 1, 0.7f }, 0, 100);
    frames->AddAutoVal(CSystemEngine::s_Instance, "AnalyzerHasReadDuringPreviousFrame", kBarDown, { 0, 0, 1 }, 0, 7);
    frames->AddAutoVal(CSystemEngine::s_Instance, "AnalyzerHasWrittenDuringPreviousFrame", kBarDown, { 1, 0, 0 }, 0, 7);

    CAudioPort* const port = m_Context.AudioPort.Get();
    AddLabel(left, 10, "Audio:");
    AddValue(left, 10, port, "AnalyzerAudioTimePerSec");
    AddValues(*AddGrid(left, 1, 11), port,
              { { "VU metre (dB):", "AnalyzerEstimatedVolume" },
                { "time for update / s:", "AnalyzerAudioTimePerSecUpdate" },
                { "time for stream / s:", "AnalyzerAudioTimePerSecStream" },
                { "longest slice:", "AnalyzerAudioLongestSlice" },
                { "nb sounds:", "AnalyzerNbSoundsStr" },
                { "stream byte / s:", "AnalyzerStreamBytesPerSec" },
                { "samples mem (kb):", "AnalyzerTotalKeepersMem" } });

    CGameNetwork* const network = m_Context.Network.Get();
    AddLabel(left, 20, "Ping:");
    AddValue(left, 20, network, "LatestHumanPing");
    const CMwNodRef<CControlGrid> graphs = AddGrid(left, 0, 21);
    const auto times = AddGraph(*graphs, 0, 20), rates = AddGraph(*graphs, 1, 20);
    times->AddAutoVal(network, "LatestHumanPing", kBarDown, { 1, 1, 0 }, 0, 300);
    times->AddAutoVal(network, "LatestEpsilon", kPoint, { 0, 1, 0 }, -100, 100);
    times->AddAutoVal(network, "SmoothedEpsilon", kPoint, { 1, 0, 0 }, -100, 100);
    // Each curve has its own range, so equal heights are not equal values: sending 15000 and
    // receiving 25000 are both halfway.
    rates->AddAutoVal(network, "TotalSendingSize", kPoint, { 0, 1, 0 }, 0, 30000);
    rates->AddAutoVal(network, "TotalReceivingSize", kPoint, { 1, 0, 0 }, 0, 50000);
    AddValues(*AddGrid(left, 1, 21), network,
              { { "RecvNetRate", "RecvNetRatePretty" },
                { "SendNetRate", "SendNetRatePretty" },
                { "PacketLoss", "PacketLossRate" },
                { "Upload", "TotalSendingSize" },
                { "Ping", "LatestHumanPing" },
                { "UDP", "CanDoUDP" },
                { "TimeSync", "LatestGamePing" },
                { "Epsilon", "SmoothedEpsilon" } });

    // The counts follow from the Show methods. There are 5 totals, then 16 = 1 + 5 * 3 lines for a
    // heading and five downloads, and 11 = 1 + 5 * 2 for a heading and five uploads.
    m_TransferTotals = AddEmptyLines(*ContainerRight, 0, 5);
    m_Downloads = AddEmptyLines(*ContainerRight, 1, 16);
    m_Uploads = AddEmptyLines(*ContainerRight, 2, 11);
}

void CGameAnalyzer::NextMode()
{
    // Goes round from Headlines (1) to All (2) to Off (0), as (2 + 1) % 3 is 0.
    Mode = (Mode + 1) % kModeCount;
    ApplyMode();
}

void CGameAnalyzer::ApplyMode()
{
    const auto& rows = ContainerLeft->GetChilds();
    for (const CMwNodRef<CControlBase>& control : rows) {
        bool isHeadline = false;
        // Looks up the six headline cells and compares what they hold with this control. An empty
        // cell, such as the audio value without a port, gives an index outside the list and is
        // skipped.
        for (u32 column = 0; column < 2; ++column)
            for (u32 row : { 0, 10, 20 })
                if (const u32 index = ContainerLeft->FindChildAt(column, row); index < rows.size())
                    isHeadline |= rows[index] == control;
        control->SetIsVisible(isHeadline || Mode == All);
    }
    ContainerLeft->SetIsVisible(Mode != Off);
    ContainerRight->SetIsVisible(Mode == All);
    Scene->GetZone()->IsVisible = Mode != Off;
    ContainerLeft->MarkLayoutDirty();
    ContainerRight->MarkLayoutDirty();
}

void CGameAnalyzer::Update()
{
    // The sample is taken before the mode is checked, because the headline shows the frame rate
    // even when the transfers are hidden.
    FrameRate->AddSample(float(CMwCmdBufferCore::s_Instance->Timer.StepMs));
    const CNetFileTransfer* const transfers = m_Context.Network ? m_Context.Network->FileTransfer.Get() : nullptr;
    // Without a transfer object the labels keep their last text. In the other modes the right grid
    // is hidden, so filling it would be wasted work.
    if (!transfers || Mode != All) return;
    ShowTransferTotals(*transfers);
    ShowDownloads(*transfers);
    ShowUploads(*transfers);
}

// File transfers.

CFastString FormatCompactCount(u32 count)
{
    // The integer division cuts the count to three digits before it is scaled, so rounding can't
    // push it into the next unit. For example, 12345 / 100 = 123 gives "12.3k", and 99999 gives
    // "99.9k", not "100k".
    if (count < 10000) return std::to_string(count);
    if (count < 100000) return Format("%.3gk", count / 100 * 0.1);
    if (count < 1000000) return Format("%.3gk", count / 1000 * 1.0);
    if (count < 10000000) return Format("%.3gM", count / 10000 * 0.01);
    if (count < 100000000) return Format("%.3gM", count / 100000 * 0.1);
    return Format("%.3gM", count / 1000000 * 1.0);
}

CFastString ShortenMiddle(const CFastString& text)
{
    constexpr size_t kLongest = 31, kEnd = 14;
    // Works on whole characters rather than UTF-8 bytes, so a cut can't split one. Up to 31 stay
    // as they are. From 32 on, the first 14, three dots and the last 14 make 31 again.
    const std::u32string letters = ToCharacters(FromUtf8(text));
    if (letters.size() <= kLongest) return text;
    return ToUtf8(FromCharacters(letters.substr(0, kEnd) + U"..." + letters.substr(letters.size() - kEnd)));
}

static void SetLine(CControlLabel& label, const CFastString& text)
{
    label.SetIsVisible(true);
    // Update comes here in each frame, so the label is drawn again only when its text differs.
    if (const CFastStringInt wide = FromUtf8(text); label.Label != wide) {
        label.Label = wide;
        label.Draw();
    }
}

static void HideFrom(const std::vector<CMwNodRef<CControlLabel>>& labels, size_t first)
{
    for (size_t i = first; i < labels.size(); ++i) labels[i]->SetIsVisible(false);
}

// The state is the index, without a range check, so `letters` needs one letter for each state, in
// the order of the enum's values.
template <class T> static char LetterOf(const char* letters, T state) { return letters[u32(state)]; }

// Reads a member that only tools see.
static u32 ReadMember(CMwNod& nod, const char* name)
{
    CFastStringInt text;
    u32 value = 0;
    // The result stays 0 if the member can't be read.
    if (nod.GetMemberText(name, &text) == 0) ParseNatural(ToUtf8(text), &value);
    return value;
}

void CGameAnalyzer::ShowTransferTotals(const CNetFileTransfer& transfers) const
{
    const auto& [send, receive] = std::tie(transfers.Send, transfers.Receive);
    const CFastString lines[] = {
        Format("Dnld = %zu, Upld = %zu, Loc = %d", transfers.Downloads.size(), transfers.Uploads.size(),
               int(transfers.IsLocatorsEnabled())),
        Format("Dnld Chnl : %u Used - %u Free", receive.Used, receive.Left),
        Format("Upld Chnl : %u Used - %u Free", send.Used, send.Left),
        Format("Recv : %u/%u - %u max", transfers.GetReceivingSize(), receive.BandwidthLimit, transfers.DownloadRate),
        Format("Send : %u/%u - %u max", transfers.GetSendingSize(), send.BandwidthLimit, transfers.UploadRate),
    };
    // The loop runs over the labels, so Build must not make more of them than there are entries in
    // `lines`.
    for (size_t i = 0; i < m_TransferTotals.size(); ++i) SetLine(*m_TransferTotals[i], lines[i]);
}

void CGameAnalyzer::ShowDownloads(const CNetFileTransfer& transfers) const
{
    constexpr const char* kKinds[] = { "???", "Avatar", "Map", "ChSkin", "ChSkin", "Avatar", "VhSkin" };
    SetLine(*m_Downloads[0], Format("Nb Download : %zu/%u", transfers.Downloads.size(), transfers.Limits.MaxDownloads));
    size_t line = 1;
    for (const CMwNodRef<CNetFileTransferDownload>& download : transfers.Downloads) {
        u32 done = 0, total = 0;
        download->GetProgress(&done, &total);
        // Finished downloads take no lines, though the heading counts them. One whose total is
        // still 0 stays in the list, since 0 of 0 does not mean that it is done.
        if (total != 0 && done == total) continue;
        // A download is shown with all three of its lines or not at all. After five of them `line`
        // is 16, and 16 + 3 > 16 ends the loop.
        if (line + 3 > m_Downloads.size()) break;
        const char* const color = download->IsActive ? "" : "$aaa";
        const u32 kind = download->PackDesc->ContentKind;
        SetLine(*m_Downloads[line++],
                Format("%s%03u (%c) %s - %s", color, u32(download->PriorityLevel),
                       LetterOf("WPETD", download->DownloadState), ShortenMiddle(ToUtf8(download->Name)).c_str(),
                       kKinds[kind < std::size(kKinds) ? kind : 0]));
        SetLine(*m_Downloads[line++],
                Format("%sSize=%s/%s - Sources : %zu(%u)", color, FormatCompactCount(done).c_str(),
                       FormatCompactCount(total).c_str(), download->Sources.size(), download->NbOfEffectiveSources));
        CFastString source;
        // An active URL source wins over a peer. The URL loses its first seven characters, and
        // std::min keeps the start inside a shorter one, which then gives an empty text.
        if (const CNetURLSource* const url = download->ActiveUrlSource)
            source = Format("%s(%c) %s", color, LetterOf("WTD", url->URLSourceState),
                            ShortenMiddle(url->Url.substr(std::min<size_t>(url->Url.size(), 7))).c_str());
        else if (const CNetSource* const peer = download->ActiveSource)
            source = Format("%s(%c) %s Ch=%u Eff(S|R)=%u|%u", color, LetterOf("WRQFCTD", peer->SourceState),
                            SockAddrToString(peer->PeerRecord->Address).c_str(), peer->NbChannelsUsed,
                            ReadMember(*download, "SendEfficiency"), ReadMember(*download, "AverageEfficiency"));
        // Written even when there is no source, so that each download keeps three lines and an old
        // text doesn't stay behind.
        SetLine(*m_Downloads[line++], source);
    }
    HideFrom(m_Downloads, line);
}

void CGameAnalyzer::ShowUploads(const CNetFileTransfer& transfers) const
{
    SetLine(*m_Uploads[0], Format("Nb Upload : %zu/%u", transfers.Uploads.size(), transfers.Limits.MaxUploads));
    size_t line = 1;
    for (const CMwNodRef<CNetFileTransferUpload>& upload : transfers.Uploads) {
        // Each upload needs two lines, so five fit below the heading.
        if (line + 2 > m_Uploads.size()) break;
        const char* const color = upload->IsActive ? "" : "$aaa";
        SetLine(*m_Uploads[line++],
                Format("%s%04u (%c) %s", color, upload->PriorityLevel, LetterOf("CQRTD", upload->UploadState),
                       ShortenMiddle(ToUtf8(upload->Name)).c_str()));
        SetLine(*m_Uploads[line++],
                Format("%s%s %s/%s Ch=%u Eff=%u", color, SockAddrToString(upload->PeerRecord->Address).c_str(),
                       FormatCompactCount(upload->CurrentOffset).c_str(), FormatCompactCount(upload->TotalSize).c_str(),
                       upload->NbChannelsUsed, ReadMember(*upload, "AverageEfficiency")));
    }
    // Labels beyond the last one used may still show an upload that has since gone.
    HideFrom(m_Uploads, line);
}
