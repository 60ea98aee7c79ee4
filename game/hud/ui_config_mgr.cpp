#include "game/hud/ui_config_mgr.h"

#include "core/commands/clock.h"
#include "core/compress.h"
#include "core/log.h"
#include "core/members/member_path.h"
#include "game/drovalink/page.h"
#include "game/players/player.h"
#include "net/form/cursor.h"
#include "net/session/connection.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGamePlaygroundUIConfigMgr) = {
    .ClassId = 0x03135000,
    .MemberTags = kForScripts,
    .Members = {
        ACTION(ResetAll),
        NODE(UIAll, CGamePlaygroundUIConfig, .Access = kRead),
        NODE(UI, CGamePlaygroundUIConfig, .Access = kRead),
        METHOD(GetUI, "UI", "Player"),
        NODE(UILayers, CGamePlaygroundUILayer, .Access = kRead),
        METHOD(UILayerCreate, "Layer"),
        METHOD(UILayerDestroy, "Layer"),
        METHOD(UILayerDestroyAll),
        NODE(LocalPlayerConfig, CGamePlaygroundUIConfig, .Access = kRead),
    },
};
// clang-format on

// Each configuration in `UI` has a layer from the start. The number of this layer is kLayerOfAll in the configuration
// for all players, and kLayerOfPlayer in that of a single player.
constexpr u16 kLayerOfAll = 1, kLayerOfPlayer = 2;

CGamePlaygroundUIConfigMgr::CGamePlaygroundUIConfigMgr(SGameUISession* session)
    : Session(session),
      UIAll(new CGamePlaygroundUIConfig(this, CGamePlaygroundUIConfig::kAll, new CGamePlaygroundUILayer(kLayerOfAll))),
      UI{ UIAll }, LocalPlayerConfig(new CGamePlaygroundUIConfig(this, CGamePlaygroundUIConfig::kAll, {}))
{
    if (Session) LocalPlayerConfig->SetNetVariables(Session->GetScriptVariables(CGamePlaygroundUIConfig::kAll));
}

CGamePlaygroundUIConfigMgr::~CGamePlaygroundUIConfigMgr() = default;

void CGamePlaygroundUIConfigMgr::SetMode(bool isModeScriptHere)
{
    ResetAll();
    UILayers.clear();
    Notices.clear();
    CGameUISnapshots snapshots;
    for (const auto& ui : UI) { // removes from the players' screens what the scripts have shown
        if (Session && ui->m_Sent.Message) SendIfBudgetAllows(*ui, snapshots);
        ui->m_Sent = {};
    }
    m_IsModeScriptHere = isModeScriptHere;
    // Removes all players now, because RemovePlayer does nothing while no mode's script runs at this machine.
    if (!isModeScriptHere) UI = { UIAll };
    m_ReceivedSnapshot.clear();
    LocalPlayerConfig->m_Traits.Local.Clear();
    ReadReceivedSnapshot();
}

void CGamePlaygroundUIConfigMgr::ResetAll()
{
    for (const auto& ui : UI) ui->Reset();
}

// Players. A relay has a record like a player, but no screen.

CGameNetPlayerInfo& GetRecordWithAnswers(CGameNetPlayerInfo& player)
{
    const auto* const info = NodAs<CGamePlayerInfo>(&player);
    CGamePlayerInfo* const related = info ? info->RelatedRecord.Get() : nullptr;
    return related ? *related : player;
}

CGamePlaygroundUIConfig* CGamePlaygroundUIConfigMgr::FindUI(u8 playerId) const
{
    const auto found =
        std::find_if(UI.begin() + 1, UI.end(), [playerId](const auto& ui) { return ui->GetPlayerId() == playerId; });
    return found == UI.end() ? nullptr : found->Get();
}

void CGamePlaygroundUIConfigMgr::AddPlayer(CGameNetPlayerInfo& player)
{
    const u8 id = player.GetPlayerId();
    if (!m_IsModeScriptHere || !player.IsPerson() || id == SNetPlayerIdPool::kNone || FindUI(id)) return;
    UI.push_back(new CGamePlaygroundUIConfig(this, id, new CGamePlaygroundUILayer(kLayerOfPlayer),
                                             &GetRecordWithAnswers(player)));
    if (Session) UI.back()->SetNetVariables(Session->GetScriptVariables(id));
}

void CGamePlaygroundUIConfigMgr::RemovePlayer(CGameNetPlayerInfo& player)
{
    if (!m_IsModeScriptHere || player.IsRelay) return;
    if (const CMwNodRef<CGamePlaygroundUIConfig> ui = FindUI(player.GetPlayerId())) {
        // Other code may still hold `ui`, which must no longer lead to the player's answers.
        ui->m_RecordWithAnswers.SetNod(nullptr);
        std::erase(UI, ui);
    }
    GetRecordWithAnswers(player).PageAnswers.Layers.clear();
}

void CGamePlaygroundUIConfigMgr::ForgetAnswers(CMwId layer)
{
    for (const auto& ui : UI)
        if (SPlayerPageAnswers* const answers = ui->GetAnswers()) answers->RemovePageAnswer(layer.GetText());
}

// Interface layers, which the script of the game mode makes.

static EMwParamResult Refuse(const char* why)
{
    MwMethodErrorText = why;
    return kParamFailed;
}

EMwParamResult CGamePlaygroundUIConfigMgr::UILayerCreate(CGamePlaygroundUILayer*& layer)
{
    return CreateUILayer(UILayers, &m_LastLayerNumber, layer);
}

EMwParamResult CGamePlaygroundUIConfigMgr::UILayerDestroy(CGamePlaygroundUILayer* layer)
{
    if (const EMwParamResult result = CheckUILayer(UILayers, layer)) return result;
    for (const auto& ui : UI) ui->RemoveLayer(*layer);
    std::erase(UILayers, CMwNodRef(layer));
    return kParamDone;
}

void CGamePlaygroundUIConfigMgr::UILayerDestroyAll()
{
    for (const auto& ui : UI) ui->RemoveLayers();
    UILayers.clear();
}

// Finds the configuration of a player. `player` is the player's record, or the player in the match.
EMwParamResult CGamePlaygroundUIConfigMgr::GetUI(CGamePlaygroundUIConfig*& ui, CMwNod* player)
{
    if (!player) return Refuse("Player is null");
    const CGamePlayerInfo* record = nullptr;
    if (const auto* const info = NodAs<CGamePlayerInfo>(player))
        record = info;
    else if (const auto* const inMatch = NodAs<CGamePlayer>(player))
        record = inMatch->GetUser();
    else
        return Refuse("Parameter is not a CGamePlayer.");
    ui = record ? FindUI(record->GetPlayerId()) : nullptr;
    return kParamDone;
}

// Besides the members of this object, also finds the elements in the pages of its layers.
bool CGamePlaygroundUIConfigMgr::FindChildPath(const CMwNod& target, SMwMemberPath* path)
{
    if (CMwNod::FindChildPath(target, path)) return true;
    for (const auto& layer : UILayers) {
        SMwMemberPath inPage;
        if (!layer->LocalPage || !layer->LocalPage->FindChildPath(target, &inPage)) continue;
        path->Push(*ClassInfo.FindMember("UILayers"));
        path->PushIdKey(layer->GetId());
        path->Push(*layer->ClassInfo.FindMember("LocalPage"));
        path->Entries.insert(path->Entries.end(), inPage.Entries.begin(), inPage.Entries.end());
        return true;
    }
    return false;
}

// The server's side

SGameUISnapshotRef CGamePlaygroundUIConfigMgr::BuildSnapshotIfBudgetAllows(const CGamePlaygroundUIConfig& ui,
                                                                           CGameUISnapshots& snapshots) const
{
    const auto& forAll = UIAll->GetLayers();
    std::vector<CGamePlaygroundUILayer*> layers;
    for (const auto& layer : forAll) layers.push_back(layer.Get());
    for (const auto& layer : ui.GetLayers())
        if (std::ranges::find(forAll, layer) == forAll.end()) layers.push_back(layer.Get());
    const auto hasPage = [](const CGamePlaygroundUIConfig& owner) {
        return !owner.GetDrovalinkPageLayer()->GetPage().empty();
    };
    if (hasPage(ui))
        layers.push_back(ui.GetDrovalinkPageLayer());
    else if (hasPage(*UIAll))
        layers.push_back(UIAll->GetDrovalinkPageLayer());
    return snapshots.BuildIfBudgetAllows(MergeUIValues(ui.GetValues(), UIAll->GetValues()), layers);
}

void CGamePlaygroundUIConfigMgr::SyncToPlayers(u32 now)
{
    if (Session) Session->Update(now);
    if (!m_IsModeScriptHere || !Session) return;
    const bool isOnline = Session->IsOnline();
    const size_t first = isOnline ? m_Turn++ : 0, count = isOnline ? UI.size() - 1 : std::min<size_t>(UI.size() - 1, 1);
    CGameUISnapshots snapshots;
    for (size_t i = first; i < first + count && UI.size() > 1; ++i) {
        // `ui` is kept alive, because the player may be removed during the call.
        const CMwNodRef<CGamePlaygroundUIConfig> ui(UI[1 + i % (UI.size() - 1)]);
        SyncPlayer(*ui, now, isOnline ? 300 : 100, snapshots);
    }
}

void CGamePlaygroundUIConfigMgr::SyncPlayer(CGamePlaygroundUIConfig& ui, u32 now, u32 delayAfterChange,
                                            CGameUISnapshots& snapshots)
{
    auto& sent = ui.m_Sent;
    const u64 change = std::max(ui.GetLastChange(), UIAll->GetLastChange());
    if (!sent.UnsentSince && change != sent.Change) sent.UnsentSince = now;
    if (!sent.UnsentSince || now - *sent.UnsentSince < delayAfterChange || !SendIfBudgetAllows(ui, snapshots)) return;
    sent.Change = change;
    sent.UnsentSince.reset();
}

void CGamePlaygroundUIConfigMgr::CopyShownValues(u8 playerId, CGamePlaygroundUIConfig& screen) const
{
    const CGamePlaygroundUIConfig* const own = FindUI(playerId);
    const u64 change = std::max(own ? own->GetLastChange() : 0, UIAll->GetLastChange());
    if (std::exchange(screen.m_Sent.Change, change) == change) return;
    screen.SetValues(MergeUIValues(own ? own->GetValues() : SGameUIValues(), UIAll->GetValues()));
}

// Sends a player what has changed in the interface, or nothing if it has been changed back. An interface that is too
// large is tried again when it changes.
bool CGamePlaygroundUIConfigMgr::SendIfBudgetAllows(CGamePlaygroundUIConfig& ui, CGameUISnapshots& snapshots)
{
    SGameUISnapshotRef& sent = ui.m_Sent.Message;
    const SGameUISnapshotRef message = BuildSnapshotIfBudgetAllows(ui, snapshots);
    if (message && sent && sent->Crc == message->Crc && sent->UnpackedBytes.size() == message->UnpackedBytes.size())
        return true;
    const SGameUIDifference* const difference = message ? snapshots.CompareIfBudgetAllows(sent, message) : nullptr;
    if (!difference) return false;
    if (difference->Bytes.empty()) {
        Log("The interface of player " + std::to_string(ui.GetPlayerId()) + " is too large to be sent.");
        return true;
    }
    sent = message;
    Session->SendUI(ui.GetPlayerId(), *difference);
    return true;
}

// Returns which part of the match the player has seen. The player's own program tells it.
static EUISequence GetSeenSequence(const CGameNetPlayerInfo* player)
{
    const auto* const info = NodAs<CGamePlayerInfo>(player);
    return info ? EUISequence(info->PlaygroundAux) : EUISequence();
}

// Updates the members that tell scripts whether the players have seen the present sequence, such as the podium. After
// `kLongest`, a sequence counts as seen. For players who joined after its start, the sequence counts as seen at once,
// because they may still be loading the map. A shared screen only shows the sequence of its first player, so any other
// sequence there also counts as seen at once.
void CGamePlaygroundUIConfigMgr::UpdateSequenceCompletion(u32 gameTime)
{
    constexpr u32 kLongest = 25000; // ms
    const bool isNewForAll = UIAll->m_HasNewSequence, isOnline = Session && Session->IsOnline();
    const auto getSequence = [this](const CGamePlaygroundUIConfig& ui) {
        const u32 own = u32(ui.GetValues().UISequence), all = u32(UIAll->GetValues().UISequence);
        return EUISequence(own ? own : all ? all : 1);
    };
    UIAll->UISequenceIsCompleted = true;
    for (const auto& ui : UI) {
        if (std::exchange(ui->m_HasNewSequence, false) || isNewForAll) ui->m_SequenceTime = gameTime;
        if (ui == UIAll) continue;
        const EUISequence sequence = getSequence(*ui);
        const bool isShown = isOnline || sequence == getSequence(*UI[1]);
        const bool isRecent = ui->m_SequenceTime && gameTime - *ui->m_SequenceTime < kLongest;
        ui->UISequenceIsCompleted = !isShown || !isRecent || sequence == GetSeenSequence(ui->m_RecordWithAnswers.Get());
        UIAll->UISequenceIsCompleted &= ui->UISequenceIsCompleted;
    }
}

// The player's side

bool CGamePlaygroundUIConfigMgr::ReceiveUI(const SGameUIDifference& difference)
{
    std::vector<u8> message;
    const bool isSound =
        Inflate(difference.Bytes, &message, SGameUISnapshot::kMaxSize, EZlib::Stream, m_ReceivedSnapshot);
    CNetConnection::CountUnpacked(isSound ? u32(message.size()) : SGameUISnapshot::kMaxSize);
    if (!isSound || ComputeCrc32(message) != difference.Crc) return false;
    m_ReceivedSnapshot = std::move(message);
    return ReadReceivedSnapshot();
}

void CGamePlaygroundUIConfigMgr::QueueNotice(SGameUINotice notice)
{
    constexpr size_t kMax = 64; // the oldest notice goes, because nobody can read more at once
    if (Notices.size() >= kMax) Notices.erase(Notices.begin());
    notice.QueueTime = MwGetTime(EMwClock::Computer);
    Notices.push_back(std::move(notice));
}

void CGamePlaygroundUIConfigMgr::SetServerToolOverrides(u32 flags, u32 scoreTableHiding)
{
    if (flags == m_ServerToolFlags && scoreTableHiding == m_ServerToolScoreTableHiding) return;
    m_ServerToolFlags = flags;
    m_ServerToolScoreTableHiding = scoreTableHiding;
    ReadReceivedSnapshot();
}

// Reads the player's interface anew from the last message of the server. Layers that were there before stay the same
// objects, with the pages that show them. Returns false if the message is damaged.
bool CGamePlaygroundUIConfigMgr::ReadReceivedSnapshot()
{
    CGamePlaygroundUIConfig& ui = *LocalPlayerConfig;
    const auto former = ui.GetLayers();
    SGameUIValues values;
    bool isWhole = true;
    ui.RemoveLayers();
    if (m_ReceivedSnapshot.empty())
        values = MergeUIValues({}, {});
    else
        try {
            CClassicBufferMemory message(m_ReceivedSnapshot);
            CClassicArchive archive(message, CClassicArchive::Reads);
            SNetFormCursor fields(archive);
            ArchiveUIValues(fields, values);
            u8 count = 0;
            fields.DoNat8(&count);
            while (count-- > 0) {
                u16 number = 0;
                fields.DoNat16(&number);
                const auto known =
                    std::ranges::find(former, number, [](const auto& layer) { return layer->GetNumber(); });
                CMwNodRef<CGamePlaygroundUILayer> layer =
                    known == former.end() ? new CGamePlaygroundUILayer(number) : *known;
                layer->NetArchive(fields);
                ui.AddLayer(layer.Get());
            }
        } catch (const CClassicBufferException&) {
            isWhole = false;
        }
    values.Flags |= m_ServerToolFlags;
    if (m_ServerToolScoreTableHiding == 1 && values.ScoreTableVisibility != EUIVisibility::ForcedHidden)
        values.ScoreTableVisibility = EUIVisibility::Manual;
    else if (m_ServerToolScoreTableHiding > 1)
        values.ScoreTableVisibility = EUIVisibility::ForcedHidden;
    ui.SetValues(std::move(values));
    return isWhole;
}
