/*
 * Gives scripts named access to what a player's screen shows, and marks changes with numbers from
 * the shared counter g_UIChangeCount. Script writes pass through setters into m_Values or into a
 * layer, and GetLastChange combines the numbers of this object and its layers, so that the manager
 * can compare the result with what the screen last got. Chat and notices skip this path: they go
 * straight to the session, or are shown at this machine. The players' answers to pages are kept in
 * the player's record, which a configuration for one player refers to.
 */
#include "game/hud/ui_config.h"

#include "core/members/member_path.h"
#include "core/text/user_text.h"
#include "game/hud/ui_config_mgr.h"
#include "game/players/player_info.h"

#include <algorithm>

// clang-format off
#define SHOWN(name, ...) ROW(name, ParamKind<decltype(Self::m_Values.name)>, .Offset = offsetof(Self, m_Values.name), \
    TYPE_COLUMNS(decltype(Self::m_Values.name)), SET(Set<&SGameUIValues::name>))
// For a flag, `SGameUIValues::name` is the number of a bit in the common field `Flags`. A flag
// with the number 3 is read as `Flags >> 3 & 1`.
#define FLAG(name) VALUE(bool, name, GET(GetFlag<SGameUIValues::name>), SET(SetFlag<SGameUIValues::name>))
// The value is stored as the number of a mobil, but scripts see an id. The getter and setter
// convert between the two.
#define PLAYER(name) VALUE(CMwId, name, GET(GetPlayer<&SGameUIValues::name>), SET(SetPlayer<&SGameUIValues::name>))
// Writable values need a setter even where they are read directly from their offset: a plain write
// would leave m_LastChange as it was, and the players would not be sent the new value.
MW_CLASS_TABLE(CGamePlaygroundUIConfig) = {
    .ClassId = 0x03103000,
    .ScriptDeclareFlags = 0x0D, // scripts may declare plain variables, and variables that are sent over the network
    .MemberTags = kForScripts,
    .Members = {
        FIELD_AS(UISequence, m_Values.UISequence, SET(SetUISequence)),
        FIELD(UISequenceIsCompleted, .Access = kRead),
        SHOWN(UISequence_CustomMTClip),
        VALUE(CFastStringInt, DrovalinkPage, GET(GetDrovalinkPage), SET(SetDrovalinkPage)),
        SHOWN(BigMessage),
        SHOWN(BigMessageAvatarLogin),
        SHOWN(BigMessageAvatarVariant),
        SHOWN(BigMessageSound),
        SHOWN(BigMessageSoundVariant),
        SHOWN(StatusMessage),
        SHOWN(GaugeMessage),
        SHOWN(GaugeRatio),
        SHOWN(GaugeClan),
        SHOWN(Hud3dMarkers),
        NODE(UILayers, CGamePlaygroundUILayer, .Access = kRead | kAdd | kRemove, ADD(AddLayer), SUB(RemoveLayerAt)),
        FLAG(OverlayHideNotices),
        FLAG(OverlayHideMapInfo),
        FLAG(OverlayHideOpponentsInfo),
        FLAG(OverlayHideChat),
        FLAG(OverlayHideCheckPointList),
        FLAG(OverlayHideRoundScores),
        FLAG(OverlayHideAll),
        FLAG(NoticesFilter_HidePlayerInfo),
        FLAG(NoticesFilter_HidePlayerWarning),
        FLAG(NoticesFilter_HidePlayerInfoIfNotMe),
        FLAG(NoticesFilter_HidePlayerWarningIfNotMe),
        FLAG(NoticesFilter_HideMapInfo),
        FLAG(NoticesFilter_HideMapWarning),
        FLAG(NoticesFilter_HideMatchInfo),
        FLAG(NoticesFilter_HideMatchWarning),
        SHOWN(NoticesFilter_LevelToShowAsBigMessage),
        SHOWN(ScoreTable),
        SHOWN(ScoreTableVisibility),
        SHOWN(SmallScoreTable),
        SHOWN(SmallScoreTableVisibility),
        FLAG(ScoreTableOnlyDrovalink),
        FLAG(AltMenuNoDefaultScores),
        FLAG(AltMenuNoCustomScores),
        FLAG(OverlayScoreSummary),
        PLAYER(ScoreSummary_Player1),
        SHOWN(ScoreSummary_Points1),
        SHOWN(ScoreSummary_MatchPoints1),
        SHOWN(ScoreSummary_Gauge1),
        PLAYER(ScoreSummary_Player2),
        SHOWN(ScoreSummary_Points2),
        SHOWN(ScoreSummary_MatchPoints2),
        SHOWN(ScoreSummary_Gauge2),
        FLAG(ScreenIn3dHideScoreSummary),
        FLAG(ScreenIn3dHideVersus),
        SHOWN(CountdownEndTime),
        SHOWN(UIStatus),
        SHOWN(AlliesLabelsVisibility),
        SHOWN(AlliesLabelsShowGauges),
        SHOWN(EnemiesLabelsVisibility),
        SHOWN(EnemiesLabelsShowGauges),
        SHOWN(ForceSpectator),
        FIELD_AS(SpectatorForceCameraType, m_Values.SpectatorForceCameraType, SET(SetCameraType)),
        PLAYER(SpectatorAutoTarget),
        PLAYER(SpectatorForcedTarget),
        VALUE(s32, SpectatorForcedClan, GET(GetForcedClan), SET(SetForcedClan)),
        SHOWN(SpectatorCamAutoLatitude),
        SHOWN(SpectatorCamAutoLongitude),
        SHOWN(SpectatorCamAutoRadius),
        METHOD(SendChat, "Text"),
        METHOD(SendNotice, "Text", "Level", "Avatar", "AvatarVariant", "Sound", "SoundVariant"),
        METHOD(GetLayerDrovalinkAction, "Action", "Layer"),
        METHOD(ClearLayerDrovalinkAction, "Layer"),
        ID_FIELD(Id, .Access = kRead),
    },
};
// clang-format on

CGamePlaygroundUIConfig::CGamePlaygroundUIConfig(CGamePlaygroundUIConfigMgr* manager, u8 playerId,
                                                 CMwNodRef<CGamePlaygroundUILayer> drovalinkPageLayer,
                                                 CGameNetPlayerInfo* recordWithAnswers)
    : m_Manager(manager), m_PlayerId(playerId), m_DrovalinkPageLayer(std::move(drovalinkPageLayer)),
      m_RecordWithAnswers(recordWithAnswers)
{
    // The number of the player's first mobil is the player id shifted by 20 bits, so player 3 gets
    // 0x300000. The configuration for all players stands for no single player and keeps the
    // default id.
    if (playerId != kAll) Id = CMwId::FromNumber(u32(playerId) << 20);
}

CGamePlaygroundUIConfig::~CGamePlaygroundUIConfig() = default;

// The traits hold plain pointers into the shared object, which m_NetVariables keeps alive, so the
// three have to change together. Passing null detaches the traits from it.
void CGamePlaygroundUIConfig::SetNetVariables(std::shared_ptr<SGameUIVariables> variables)
{
    m_NetVariables = std::move(variables);
    m_Traits.NetRead = m_NetVariables ? &m_NetVariables->ReadHere : nullptr;
    m_Traits.NetWrite = m_NetVariables ? &m_NetVariables->WrittenHere : nullptr;
}

void CGamePlaygroundUIConfig::Reset()
{
    // This bypasses SetUISequence, so the state of the sequence is put back by hand below. Without
    // a start time, UpdateSequenceCompletion counts the sequence as completed.
    SetValues({});
    RemoveLayers();
    SetDrovalinkPage({});
    UISequenceIsCompleted = true;
    m_HasNewSequence = false;
    m_SequenceTime.reset();
}

void CGamePlaygroundUIConfig::SetValues(SGameUIValues values)
{
    m_Values = std::move(values);
    // Takes a new number even if the values are equal to the former ones, unlike Set.
    m_LastChange = ++g_UIChangeCount;
}

void CGamePlaygroundUIConfig::SetUISequence(const EUISequence& sequence)
{
    // Setting the present sequence again does not start it anew, so a script may repeat the
    // assignment in each frame.
    if (sequence == m_Values.UISequence) return;
    Set<&SGameUIValues::UISequence>(sequence);
    UISequenceIsCompleted = false;
    // The game time is not known here. UpdateSequenceCompletion sees this mark, clears it and
    // notes the time. Until then, scripts already read the sequence as not completed.
    m_HasNewSequence = true;
}

// The numbers come from one counter, so the largest is the newest change. With 7 for this object,
// 9 for the page's layer and 4 and 12 for other layers, the result is 12.
u64 CGamePlaygroundUIConfig::GetLastChange() const
{
    u64 last = m_DrovalinkPageLayer ? std::max(m_LastChange, m_DrovalinkPageLayer->GetLastChange()) : m_LastChange;
    for (const auto& layer : UILayers) last = std::max(last, layer->GetLastChange());
    return last;
}

// Members for scripts, which name a player by the id of the player's first mobil.

CMwId CGamePlaygroundUIConfig::IdOfFirstMobil(u32 firstMobilNumber)
{
    if (firstMobilNumber == SGameUIValues::kAnybody) return CMwId("*");
    return firstMobilNumber == SGameUIValues::kNobody ? CMwId() : CMwId::FromNumber(firstMobilNumber);
}

u32 CGamePlaygroundUIConfig::FirstMobilNumberOfId(CMwId id)
{
    if (id == CMwId("*")) return SGameUIValues::kAnybody;
    // An id that is a text other than "*", such as a login, names nobody.
    return id.IsNumber() ? id.Value : SGameUIValues::kNobody;
}

void CGamePlaygroundUIConfig::SetCameraType(const u32& type)
{
    Set<&SGameUIValues::SpectatorForceCameraType>(std::min(type, SGameUIValues::kNoCameraType));
}

s32 CGamePlaygroundUIConfig::GetForcedClan() const
{
    // The forced clan and the forced player share one field, so a forced player reads as clan 0.
    const u32 target = m_Values.SpectatorForcedTarget;
    return target == SGameUIValues::kFirstClan ? 1 : target == SGameUIValues::kSecondClan ? 2 : 0;
}

void CGamePlaygroundUIConfig::SetForcedClan(const s32& clan)
{
    // Replaces a forced player as well. A clan other than 1 or 2, say 3, clears the target and
    // then reads back as 0.
    Set<&SGameUIValues::SpectatorForcedTarget>(clan == 1   ? SGameUIValues::kFirstClan
                                               : clan == 2 ? SGameUIValues::kSecondClan
                                                           : SGameUIValues::kNobody);
}

CFastStringInt CGamePlaygroundUIConfig::GetDrovalinkPage() const
{
    return m_DrovalinkPageLayer ? FromUtf8(m_DrovalinkPageLayer->GetPage()) : CFastStringInt();
}

void CGamePlaygroundUIConfig::SetDrovalinkPage(const CFastStringInt& page)
{
    // The configuration of a local screen has no such layer and ignores the page. m_LastChange
    // stays as it is, because GetLastChange also asks the layer for its number.
    if (m_DrovalinkPageLayer) m_DrovalinkPageLayer->SetPage(ToUtf8(page));
}

// Layers, and the players' answers to them.

SPlayerPageAnswers* CGamePlaygroundUIConfig::GetAnswers() const
{
    // Null in the configuration for all players and in that of a local screen, and also once
    // RemovePlayer has cut the link to the record.
    return m_RecordWithAnswers ? &m_RecordWithAnswers->PageAnswers : nullptr;
}

void CGamePlaygroundUIConfig::AddLayer(CGamePlaygroundUILayer* layer)
{
    // Null and a layer that is already in the list are ignored, and do not count as a change.
    if (!layer || std::ranges::find(UILayers, layer, &CMwNodRef<CGamePlaygroundUILayer>::Get) != UILayers.end()) return;
    UILayers.push_back(layer);
    bool isPage = false;
    if (SPlayerPageAnswers* const answers = GetAnswers())
        answers->FindPageAnswer(layer->GetId().GetText(), true, &isPage);
    m_LastChange = ++g_UIChangeCount;
}

void CGamePlaygroundUIConfig::RemoveLayer(const CGamePlaygroundUILayer& layer)
{
    const auto place = std::ranges::find(UILayers, &layer, &CMwNodRef<CGamePlaygroundUILayer>::Get);
    if (place != UILayers.end()) RemoveLayerAt(u32(place - UILayers.begin()));
}

void CGamePlaygroundUIConfig::RemoveLayerAt(u32 index)
{
    // Scripts can pass any index, as this is also the remover of the UILayers member. A bad one is
    // refused and changes nothing.
    if (index >= UILayers.size()) {
        g_MwIsValueRefused = true;
        return;
    }
    const CMwId layer = UILayers[index]->GetId();
    // With a record, just this player's answer is removed. The configuration for all players has
    // none, so the manager removes the layer's answers from each player. A local screen keeps no
    // answers.
    if (SPlayerPageAnswers* const answers = GetAnswers())
        answers->RemovePageAnswer(layer.GetText());
    else if (m_Manager && !IsLocalScreen())
        m_Manager->ForgetAnswers(layer);
    UILayers.erase(UILayers.begin() + index);
    // The removed layer's number no longer counts in GetLastChange. If this object had 9 and the
    // layer 4, the result would stay 9 and the removal would not be sent.
    m_LastChange = ++g_UIChangeCount;
}

void CGamePlaygroundUIConfig::RemoveLayers()
{
    while (!UILayers.empty()) RemoveLayerAt(u32(UILayers.size()) - 1);
}

// The methods that scripts call.

static EMwParamResult Fail(const char* why)
{
    MwMethodErrorText = why;
    return kParamFailed;
}

EMwParamResult CGamePlaygroundUIConfig::SendChat(const CFastStringInt& text)
{
    if (text.empty()) return Fail("Text is empty");
    SGameUISession* const session = m_Manager ? m_Manager->Session : nullptr;
    // Without a session the text is dropped, and the script is still told that the call is done.
    if (session) IsLocalScreen() ? session->ShowServerChat(text) : session->SendServerChat(m_PlayerId, text);
    return kParamDone;
}

EMwParamResult CGamePlaygroundUIConfig::SendNotice(const CFastStringInt& text, ENoticeLevel level,
                                                   CGamePlayerInfo* avatar, EAvatarVariant avatarVariant,
                                                   EUISound sound, u32 soundVariant)
{
    if (avatarVariant > EAvatarVariant::Happy) return Fail("Unknown avatar variant");
    if (sound > EUISound::Last) return Fail("Unknown sound");
    if (level > ENoticeLevel::MatchWarning) return Fail("Unknown notice level");
    // A sound without text is allowed, and so is a text without sound.
    if (text.empty() && sound == EUISound::Silence) return Fail("Empty notice");
    // The avatar is passed on as a login, so the notice does not depend on the player's record. A
    // sound variant of 300 becomes 255, where a mere cast to u8 would give 44.
    SGameUINotice notice = {
        text, avatar ? avatar->GetLogin() : CFastString(), avatarVariant, sound, u8(std::min(soundVariant, 255u)), level
    };
    if (m_Manager && IsLocalScreen())
        m_Manager->QueueNotice(std::move(notice));
    else if (m_Manager && m_Manager->Session)
        m_Manager->Session->SendNotice(m_PlayerId, notice);
    return kParamDone;
}

EMwParamResult CGamePlaygroundUIConfig::CheckKeepsAnswers(const CGamePlaygroundUILayer* layer) const
{
    // Callers return at once on a nonzero result, so kParamDone has to be zero. After it, they may
    // use GetAnswers() without a check for null.
    if (!layer) return Fail("Layer is null");
    return m_RecordWithAnswers ? kParamDone : Fail("This UI isn't for a specific player.");
}

EMwParamResult CGamePlaygroundUIConfig::GetLayerDrovalinkAction(CFastString& action, CGamePlaygroundUILayer* layer)
{
    // Cleared first, so that a failure or a missing answer does not leave an old action in the
    // script's variable.
    action.clear();
    if (const EMwParamResult result = CheckKeepsAnswers(layer)) return result;
    const SPlayerPageAnswer* const answer = GetAnswers()->FindPageAnswer(layer->GetId().GetText());
    // An answer counts only for the page that the layer has now. If it carries 4 and the page
    // counter has moved on to 5, the action stays empty.
    if (!answer || answer->AckSerial != layer->GetPageCounter()) return kParamDone;
    CFastStringInt text = FromUtf8(answer->Answer);
    // The player can send any text, and the script may put it into a page. An action that the script has written into
    // the layer's page itself comes back unchanged, so that the script recognizes it.
    if (!layer->HasAction(answer->Answer)) MakeSafeForPages(text);
    action = ToUtf8(text);
    return kParamDone;
}

EMwParamResult CGamePlaygroundUIConfig::ClearLayerDrovalinkAction(CGamePlaygroundUILayer* layer)
{
    if (const EMwParamResult result = CheckKeepsAnswers(layer)) return result;
    // The answer keeps its text, but 0 no longer matches the layer's page counter, so
    // GetLayerDrovalinkAction returns an empty action until a new answer comes. This relies on the
    // counter not being 0.
    if (SPlayerPageAnswer* const answer = GetAnswers()->FindPageAnswer(layer->GetId().GetText())) answer->AckSerial = 0;
    return kParamDone;
}
