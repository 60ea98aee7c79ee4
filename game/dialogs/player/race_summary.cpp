// Shows what a run has earned the player: a medal or skill points, and better places in the player's zones.
#include "control/quad.h"
#include "control/style/effect_master.h"
#include "control/text/ordinal.h"
#include "core/commands/clock.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/application/maps/map_facts.h"
#include "game/application/menu_sounds.h"
#include "game/application/online_scores.h"
#include "game/application/skip_request.h"
#include "game/application/translated.h"
#include "game/cards/card.h"
#include "game/dialogs/card_leagues.h"
#include "game/dialogs/zone_rankings.h"
#include "game/local_game.h"
#include "game/map/document/challenge.h"
#include "game/map/document/challenge_parameters.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/menus/menus_part.h"
#include "game/online/master_server.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/identity.h"
#include "game/scores/known_scores.h"
#include "game/scores/scores.h"

#include <algorithm>
#include <functional>

using SRaceSummary = CGameCtnApp::SRaceSummary;

namespace {

class CRaceSummaryDialog : public CGameMenusPart {
    MW_PART(CRaceSummaryDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    // The OK button gives this answer, and the dialog also gets it as `AnswerIfNone`. It must
    // differ from `CDialogLayer::kNoAnswer`, which `CRewardShow::IsOpen` takes to mean that the
    // dialog is still open.
    static constexpr u32 kSeen = 31;
};

// clang-format off
MW_PART_TABLE(CRaceSummaryDialog, MenusPart<CRaceSummaryDialog>) = { 0x312, {
    ANSWER(DialogEndRaceSummary_OnReplay, kSeen),
} };
// clang-format on

// Indexed by EMedal.
constexpr EGameSound kMedalSounds[] = { kSoundRaceVictoryFinish, kSoundRaceVictoryFinish, kSoundRaceVictoryBronze,
                                        kSoundRaceVictorySilver, kSoundRaceVictoryGold,   kSoundRaceVictoryTavok };

// What the player has gained in a race, and how this has changed the player's ranks.
struct SReward {
    bool IsSkill = false; // true: the reward is skill points; false: a medal
    u32 FormerMedal = 0, Medal = 0;
    // In skill points or in medals, depending on `IsSkill`. Both are signed, so that a difference
    // of two unsigned numbers can fall below zero.
    s64 FormerScore = 0, Gain = 0;
    CMwNodRef<CGameCtnChallengeInfo> Map;
    // A line for each zone in which the player has a rank; `Nat1` is the former rank, `Nat2` the new one.
    std::vector<CMwNodRef<CControlListItem>> Zones = {};
};

// Builds the ranking rows from the general list for skill points, or from the list of the map's
// campaign for medals. The result is empty if scores, campaign or record are missing, or if it is
// not the signed-in player's turn; the show then leaves out the ranking.
std::vector<CMwNodRef<CControlListItem>> FindZones(const CGameCtnApp& app, const SReward& reward,
                                                   const CGameCtnCampaign* campaign)
{
    const CGamePlayerProfileChunk_GameScores* const own = GetSignedInOrCurrentScores();
    CGameCampaignsScoresManager* const scores = app.Scores->CampaignsScoresManager.Get();
    if (!own || !scores || !IsSignedInPlayersTurn()) return {};
    if (reward.IsSkill) {
        if (!own->SoloRecord) return {};
        return BuildZoneRankingRows(*own->SoloRecord, scores->General->List, 0, u32(reward.FormerScore));
    }
    const u32 kind = campaign ? CampaignTypeToMapTypeCode(campaign->Type) : 0;
    const auto* const record = campaign ? own->FindPlayerScores(campaign->CampaignId, kind) : nullptr;
    CGameCampaignScores* const ranked = campaign ? scores->FindCampaign(campaign->CampaignId) : nullptr;
    if (!record || !ranked) return {};
    // The record already includes this run, so the former count is found by subtracting: 12 medals
    // now and a gain of 2 give 10. For a campaign that has ended nothing is subtracted, and former
    // and present count are the same.
    const s64 medals = KnownScore(record->Value.Current).value_or(0), gain = ranked->HasCampaignEnded ? 0 : reward.Gain;
    return BuildZoneRankingRows(*record, ranked->List, kind, u32(std::max<s64>(medals - gain, 0)));
}

SReward FindReward(const CGameCtnApp& app, const SRaceSummary& run)
{
    // With `Finished` as the lower bound, a first run without any former medal counts its steps
    // from there: from `None` to silver is a gain of 2, for bronze and silver.
    constexpr u32 kBest = u32(EMedal::Author), kLeast = u32(EMedal::Finished);
    SReward reward{ .IsSkill = run.ShowsSkillPoints,
                    .FormerMedal = std::clamp(u32(run.FormerMedal), kLeast, kBest),
                    .Medal = std::clamp(u32(run.Medal), kLeast, kBest),
                    .Map = app.Game.Map ? MapInfoCache().FindByUid(app.Game.Map->Identifier.Id) : nullptr };
    const CMwNodRef<CGameCtnCampaign> campaign = reward.Map ? FindCampaignWithMap(app, reward.Map->MapIdent) : nullptr;
    if (reward.IsSkill) {
        // Points that are not known count as 0, so a first known result of 30 is a gain of 30.
        const auto known = [](u32 points) { return s64(KnownScore(points).value_or(0)); };
        reward.FormerScore = known(run.FormerSkillPoints);
        reward.Gain = known(run.SkillPoints) - reward.FormerScore;
    } else {
        reward.Gain = s64(reward.Medal) - reward.FormerMedal;
        for (const SGameMedalCount& count : app.Scores->CollectAllCampaignMedalCounters())
            reward.FormerScore += count.Counts.NbMedals;
        // If the map belongs to a campaign, the count above includes the medals won in this race. `FormerScore` is the
        // count before the race.
        if (campaign) reward.FormerScore = std::max<s64>(reward.FormerScore - reward.Gain, 0);
    }
    // Has to come last, because `FindZones` reads `FormerScore` and `Gain`.
    reward.Zones = FindZones(app, reward, campaign.Get());
    return reward;
}

CFastStringInt DescribeGain(const SReward& reward)
{
    if (reward.Gain == -1) return Translated(u"You won!");
    if (reward.Gain == 1) return Translated(reward.IsSkill ? u"You won 1 skillpoint!" : u"You won 1 medal!");
    return FormatArgs(Translated(reward.IsSkill ? u"You won %1 skillpoints!" : u"You won %1 medals!"),
                      { Widen(std::to_string(reward.Gain)) });
}

// Shows the reward step by step. If the player skips a step, all later steps are skipped, too, except for the last one.
class CRewardShow {
public:
    CRewardShow(CGameCtnApp& app, const SReward& reward);
    CMwRoutine Play(SRaceSummary run);

private:
    CControlBase* Find(const char* name) const { return FindControlByName(m_Frame, name); }
    // Searches only the part in use. Both parts have a `ButtonOk`, so a search through the whole
    // frame could find the one in the hidden part.
    CControlBase* FindInside(const char* name) const { return FindControlByName(m_Part, name); }
    void Write(const char* label, s64 number, const char16_t* sign = u"")
    {
        SetControlText(Find(label), sign + Widen(std::to_string(number)));
        SetControlVisible(Find(label), true);
    }
    void Sound(EGameSound sound) const { m_App.Sounds->PlayInterfaceSound(sound); }
    void SetUp();
    void ShowMedal(const char* quad, u32 medal) const;
    bool IsOpen() const { return m_Dialog->GetAnswer() == CDialogLayer::kNoAnswer; }
    CMwRoutine Take(u32 ms, std::function<void(float way)> show = {});
    CMwRoutine RaiseMedal();
    CMwRoutine CountScore();
    CMwRoutine CountRank();
    CMwRoutine BrowseZones();
    void ShowZone(size_t index);
    void ShowRank(u32 rank);
    void OfferButton() const;

    CGameCtnApp& m_App;
    // Only a reference, so the reward must outlive the show. The rows in `Zones` are reached
    // through pointers and are changed by `ShowRank` even though the reward is const.
    const SReward& m_Reward;
    const CMwNodRef<CGameCtnMenus> m_Menus = m_App.Menus;
    CGameMenuFrame* const m_Frame = m_Menus->FindDialog("FrameDialogReward");
    // `Find` needs `m_Frame`, and members are initialized in the order of their declaration, so
    // this one must stay below `m_Frame` and `m_Reward`.
    CControlBase* const m_Part = Find(m_Reward.IsSkill ? "FrameSkillPointsReward" : "FrameMedalReward");
    std::optional<CShownMenuDialog> m_Dialog;
    size_t m_Zone = 0; // index of the zone that is shown
    // Set by `Take` when the player skips. It stays set, so later calls of `Take` return at once.
    bool m_IsHurried = false;
};

CRewardShow::CRewardShow(CGameCtnApp& app, const SReward& reward) : m_App(app), m_Reward(reward)
{
    // The frame is filled before it is shown, so the player does not see the contents of an
    // earlier reward.
    SetUp();
    Sound(kSoundEndMatchApplause);
    m_Dialog.emplace(*m_Menus, m_Menus->ShowDialog(m_Frame, { .AnswerIfNone = CRaceSummaryDialog::kSeen }));
}

void CRewardShow::ShowMedal(const char* quad, u32 medal) const
{
    SetQuadIconId(Find(quad), CMwId(GetMedalIcon(EMedal(medal))));
    SetControlVisible(Find(quad), true);
}

void CRewardShow::SetUp()
{
    const bool isSkill = m_Reward.IsSkill;
    // The frame belongs to the menus and may still be in the state of an earlier reward, so each
    // of these controls is set whether it is to be shown or hidden.
    const std::pair<const char*, bool> shown[] = { { "FrameMedalReward", !isSkill },
                                                   { "FrameSkillPointsReward", isSkill },
                                                   { "QuadSkillPoints", isSkill },
                                                   { "QuadMedalCount", !isSkill },
                                                   { "LabelScoreInc", false },
                                                   { "LabelRankInc", false },
                                                   { "FrameRanking", !m_Reward.Zones.empty() } };
    for (const auto& [name, isVisible] : shown) SetControlVisible(Find(name), isVisible);
    for (const char* part : { "FrameMedalReward", "FrameSkillPointsReward" })
        BindMenuControls(*m_Menus, Find(part), { { "ButtonOk", "DialogEndRaceSummary_OnReplay" } });
    SetControlVisible(FindInside("ButtonOk"), false);
    SetControlText(FindControlByName(Find("FrameRanking"), "LabelTitle"),
                   Translated(isSkill ? u"Total skillpoints ranking" : u"Total medal ranking"));
    SetControlText(FindInside("LabelReward"), DescribeGain(m_Reward));
    Write("LabelScore", m_Reward.FormerScore);
    ShowMedal("QuadMedalPrev", m_Reward.FormerMedal);
    SetControlVisible(Find("QuadMedalNext"), false);
    if (isSkill) {
        if (auto* const card = FindNamed<CGameControlCard>(m_Part, "CardPlayerRecord"))
            card->SetDisplayedNod(m_Reward.Map.Get());
        SetControlUserText(FindInside("LabelTrackSkillpointsTitle"), MakeSkillpointsTitle(m_Reward.Map.Get()));
    }
    // A smaller rank is better. The last zone with a better rank wins: with 5 to 5, 40 to 38 and
    // 900 to 850, the third is shown. If no rank has improved, `m_Zone` stays 0.
    for (size_t i = 0; i < m_Reward.Zones.size(); ++i)
        if (m_Reward.Zones[i]->Nat2 < m_Reward.Zones[i]->Nat1) m_Zone = i;
    if (!m_Reward.Zones.empty()) ShowRank(m_Reward.Zones[m_Zone]->Nat1);
}

// Waits up to `ms`, calling `show` once per frame with the elapsed share: 125 of 500 ms gives
// 0.25. It ends early if the player skips or the dialog is answered. `show` never gets 1 and may
// not be called at all, so callers have to set the final state themselves.
CMwRoutine CRewardShow::Take(u32 ms, std::function<void(float way)> show)
{
    const u32 start = MwGetTime(EMwClock::Computer);
    for (;; co_await NextFrame()) {
        // The unsigned difference stays right even if the clock wraps around between the two
        // readings.
        const u32 passed = MwGetTime(EMwClock::Computer) - start;
        m_IsHurried |= IsSkipKeyPressed(m_App);
        if (m_IsHurried || passed >= ms || !IsOpen()) co_return;
        if (show) show(float(passed) / float(ms));
    }
}

// Goes up one medal at a time, so bronze to gold passes through silver. After a skip the loop
// still runs to its end, only without waiting, so the last medal is the one left on the frame.
CMwRoutine CRewardShow::RaiseMedal()
{
    const auto effectOf = [this](const char* quad) {
        CControlBase* const control = Find(quad);
        return control ? control->EffectState : nullptr;
    };
    for (u32 medal = m_Reward.FormerMedal; medal < m_Reward.Medal; ++medal) {
        ShowMedal("QuadMedalPrev", medal);
        ShowMedal("QuadMedalNext", medal + 1);
        Sound(kMedalSounds[medal + 1]);
        const auto effect = effectOf("QuadMedalNext");
        if (effect) effect->StartEffect(kEffectManaged, 0, false);
        co_await Take(500, [&](float way) {
            if (effect) effect->RunManagedEffect(way);
        });
        // Brings the effect to its end, which `Take` does not do, least of all after a skip.
        if (effect) effect->RunManagedEffect(1);
        if (const auto former = effectOf("QuadMedalPrev")) former->PostEvent(kEffectAction);
        co_await Take(200);
    }
}

CMwRoutine CRewardShow::CountScore()
{
    const s64 former = m_Reward.FormerScore, gain = m_Reward.Gain;
    if (gain <= 0) co_return;
    s64 shown = former;
    co_await Take(1000, [&](float way) {
        // The 1 makes the number move in the first frame, and `min` stops it at the full gain.
        // From 100 with a gain of 4, the shares 0, 0.25, 0.5 and 0.75 show 101, 102, 103 and 104.
        const s64 next = former + std::min(s64(way * float(gain)) + 1, gain);
        // Several frames can give the same number; the label and the sound follow only when it
        // changes.
        if (std::exchange(shown, next) == next) return;
        Write("LabelScore", next);
        Sound(kSoundScoreIncrease);
    });
    Write("LabelScore", former + gain);
    Write("LabelScoreInc", gain, u"+");
    Sound(kSoundScoreIncreaseTotal);
    co_await Take(1000);
}

// Needs at least one zone, which `Play` makes sure of.
CMwRoutine CRewardShow::CountRank()
{
    const u32 former = m_Reward.Zones[m_Zone]->Nat1, rank = m_Reward.Zones[m_Zone]->Nat2;
    if (rank < former) {
        const u32 gain = former - rank;
        u32 shown = former;
        co_await Take(1000, [&](float way) {
            // Counts down, as a better rank is a smaller number. From 12 to 9 the gain is 3: share
            // 0 shows 11, share 0.5 shows 10, and from about 0.67 on it shows 9.
            const u32 next = former - std::min(u32(way * float(gain)) + 1, gain);
            if (std::exchange(shown, next) == next) return;
            ShowRank(next);
            Sound(kSoundRankIncrease);
        });
        Write("LabelRankInc", gain, u"+");
        Sound(kSoundRankIncreaseTotal);
    }
    // Also needed if the rank has not improved, because `SetUp` has written the former rank into
    // the row.
    ShowRank(rank);
    co_await Take(1000);
}

void CRewardShow::ShowRank(u32 rank)
{
    // The text stays in the row, so `BrowseZones` later shows the rank that was written last.
    m_Reward.Zones[m_Zone]->StrInt3 = FormatOrdinal(rank);
    ShowZone(m_Zone);
}

void CRewardShow::ShowZone(size_t index)
{
    auto* const card = FindNamed<CGameControlCard>(m_Frame, "CardRanking");
    if (!card) return;
    card->SetDisplayedNod(m_Reward.Zones[index].Get());
    // The card may already be showing this row, with only its text changed, so it is redrawn
    // explicitly.
    RefreshControl(card);
}

void CRewardShow::OfferButton() const
{
    SetControlVisible(FindInside("ButtonOk"), true);
    FocusControlOrCardContent(FindInside("ButtonOk"));
}

// Goes through the zones until the dialog is answered. It does not use `Take`, so the skip key
// does not end it. Without zones it just waits for the answer.
CMwRoutine CRewardShow::BrowseZones()
{
    constexpr u32 kEach = 3000; // how long each zone is shown, in ms
    const size_t count = m_Reward.Zones.size();
    u32 last = MwGetTime(EMwClock::Computer);
    for (; IsOpen(); co_await NextFrame()) {
        // Testing for zero first also protects the remainder below from a division by zero.
        if (count == 0 || MwGetTime(EMwClock::Computer) - last < kEach) continue;
        last = MwGetTime(EMwClock::Computer);
        m_Zone = (m_Zone + 1) % count;
        ShowZone(m_Zone);
    }
}

CMwRoutine CRewardShow::Play(SRaceSummary run)
{
    if (!m_Reward.IsSkill) co_await RaiseMedal();
    if (run.IsNetworkGame) { // an online race goes on behind the dialog, so the dialog closes by itself
        // A skip while the medal was rising should not also cut short the time for reading the
        // result. A new skip or an answer still ends it.
        m_IsHurried = false;
        co_await Take(run.ShowsSkillPoints ? 10000 : 3000);
        co_return;
    }
    if (!m_Reward.Zones.empty()) {
        co_await CountScore();
        co_await CountRank();
    }
    OfferButton();
    co_await BrowseZones();
}

// The messages after a run, and then the reward if there is one.

// Returns the message for a victory over the opponent. Returns an empty text if there was no victory, or if the player
// had already beaten the opponent before.
CFastStringInt DescribeVictory(const CGameCtnApp& app, const SRaceSummary& run)
{
    const auto& [name, time] = app.Flow->OpponentResult;
    // The opponent is beaten only by a smaller time, and a tie does not count. Against 50000, a
    // run of 49500 is a victory if the former record was 51000 or exactly 50000, but not if it was
    // 49900.
    const bool isBeaten = HasOpponent(app.LocalGame.Kind) && time != kNoScore && run.Record < time &&
                          (run.FormerRecord == kNoScore || run.FormerRecord >= time);
    // "||" keeps the text from being translated again. In some languages, the text may begin with the opponent's name,
    // and the name "|x|Ben" would otherwise show as "Ben".
    return isBeaten ? u"||" + FormatArgs(Translated(u"You beat the score of %1!"), { name }) : u"";
}

} // namespace

// `run` is taken by value, so the routine keeps its own copy while it waits for messages over many
// frames.
CMwRoutine CGameCtnApp::DialogEndRaceSummary(SRaceSummary run)
{
    if (!Menus) co_return;
    if (const CFastStringInt victory = DescribeVictory(*this, run); !victory.empty())
        co_await ShowMessage(BasicDialogs, victory);
    if (run.ShowsSkillPoints && run.ShowsCustomServerRankings) co_return;
    // Without skill points, the reward is only shown if the player has won a better medal than before, and at least
    // bronze.
    if (!run.ShowsSkillPoints && std::max(run.FormerMedal, EMedal::Finished) >= run.Medal) {
        if (IsPlayMode(LocalGame.Kind) && run.Medal != EMedal::None && run.Record < run.FormerRecord) {
            Sounds->PlayInterfaceSound(kSoundRaceVictoryNewRecord);
            co_await ShowMessage(BasicDialogs, Translated(u"You set a new personal record!"));
        }
        co_return;
    }
    // Declared before `show`, which refers to it, so it is also destroyed after `show`.
    const SReward reward = FindReward(*this, run);
    CRewardShow show(*this, reward);
    co_await show.Play(run);
}
