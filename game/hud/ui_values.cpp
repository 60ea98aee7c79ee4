/*
 * Merges one player's interface values with those for all players, and moves a set of values to or
 * from a network form. MergeUIValues decides for each field, or group of fields, whose value wins
 * by testing for the value that means not set. ArchiveUIValues makes the same calls for reading
 * and writing, so their order is the message layout; texts go through CleanAndFitUIText before
 * they are written.
 */
#include "game/hud/ui_values.h"

#include "core/text/encode.h"
#include "net/form/cursor.h"

#include <algorithm>
#include <cmath>

using V = SGameUIValues;

SGameUIValues MergeUIValues(const SGameUIValues& own, const SGameUIValues& all)
{
    // The steps below replace only what `own` leaves unset, so a field left out of them would
    // never take the value for all players.
    SGameUIValues merged = own;
    const auto keep = [&](bool isSaid, auto... fields) {
        if (!isSaid) ((merged.*fields = all.*fields), ...);
    };
    const auto keepFirstSaid = [&](auto... fields) { (keep(own.*fields != decltype(own.*fields){}, fields), ...); };
    const auto orNormal = [&](auto... fields) {
        keepFirstSaid(fields...);
        const auto setNormal = [](auto& value) {
            // If both sets leave the field at zero, the result becomes enumerator 1, such as
            // Playing for UISequence.
            if (u32(value) == 0) value = std::remove_reference_t<decltype(value)>(1);
        };
        (setNormal(merged.*fields), ...);
    };
    const auto keepTexts = [&](auto... fields) { (keep(!(own.*fields).empty(), fields), ...); };
    const auto keepPlayers = [&](auto... fields) { (keep(own.*fields != V::kNobody, fields), ...); };
    const auto keepSet = [&](auto... fields) {
        const auto isSet = [](float value) {
            // The tolerance is at least 1e-5 * 1000 = 0.01, so -999.995 still counts as unset,
            // while 0 is set.
            return std::abs(value - V::kUnset) > 1e-5f * std::max(std::abs(value), -V::kUnset);
        };
        (keep(isSet(own.*fields), fields), ...);
    };

    orNormal(&V::UISequence, &V::UIStatus, &V::ScoreTableVisibility, &V::SmallScoreTableVisibility,
             &V::AlliesLabelsVisibility, &V::AlliesLabelsShowGauges, &V::EnemiesLabelsVisibility,
             &V::EnemiesLabelsShowGauges);
    keepTexts(&V::UISequence_CustomMTClip, &V::StatusMessage, &V::GaugeMessage, &V::Hud3dMarkers, &V::ScoreTable,
              &V::SmallScoreTable, &V::UnusedText);
    // The text decides for the whole group: a player's own message with a default sound keeps that
    // sound, even if the message for all has another.
    keep(!own.BigMessage.empty(), &V::BigMessage, &V::BigMessageAvatarLogin, &V::BigMessageAvatarVariant,
         &V::BigMessageSound, &V::BigMessageSoundVariant, &V::UnusedBigMessageValue);
    // A ratio of 0 counts as set; the default of -1000 does not, and then ratio and clan both come
    // from `all`.
    keep(own.GaugeRatio >= 0, &V::GaugeRatio, &V::GaugeClan);
    keepFirstSaid(&V::NoticesFilter_LevelToShowAsBigMessage);
    keepPlayers(&V::UnusedPlayer, &V::SpectatorAutoTarget, &V::SpectatorForcedTarget);
    keep(own.ScoreSummary_Player1 != V::kNobody, &V::ScoreSummary_Player1, &V::ScoreSummary_Points1,
         &V::ScoreSummary_MatchPoints1, &V::ScoreSummary_Gauge1);
    keep(own.ScoreSummary_Player2 != V::kNobody, &V::ScoreSummary_Player2, &V::ScoreSummary_Points2,
         &V::ScoreSummary_MatchPoints2, &V::ScoreSummary_Gauge2);
    keep(own.CountdownEndTime != -1, &V::CountdownEndTime);
    keep(own.SpectatorForceCameraType != V::kNoCameraType, &V::SpectatorForceCameraType);
    keepSet(&V::SpectatorCamAutoLatitude, &V::SpectatorCamAutoLongitude, &V::SpectatorCamAutoRadius);
    // `merged` already holds the player's own bits, so these can add a flag but not clear one set
    // for all.
    merged.Flags |= all.Flags;
    merged.ForceSpectator |= all.ForceSpectator;
    return merged;
}

void CleanAndFitUIText(CFastString& text, size_t maxSize)
{
    // Bytes of multi-byte UTF-8 characters are 128 or more, so they stay. Removing comes before
    // fitting, so that removed bytes don't use up `maxSize`.
    std::erase_if(text, [](char c) { return u8(c) == 127 || (u8(c) < 32 && c != '\t' && c != '\n' && c != '\r'); });
    text.resize(GetFittingUtf8Size(text, maxSize));
}

void ArchiveUIValues(SNetFormCursor& fields, SGameUIValues& values)
{
    const auto number = [&fields](auto& value, u32 min, u32 max) {
        // With the range 1 to 7, a UISequence of 0 is sent as 1. It is also stored back, so
        // writing can change the caller's values.
        u32 byte = fields.IsWriting ? std::clamp(u32(value), min, max) : 0;
        fields.DoNatSizedByMax(&byte, min, max);
        value = std::remove_reference_t<decltype(value)>(byte);
    };
    const auto text = [&fields](CFastString& value, u32 max) {
        if (fields.IsWriting) CleanAndFitUIText(value, max);
        fields.DoText(&value, 0, max);
    };
    const auto wideText = [&](CFastStringInt& value, u32 max) {
        // When writing, only this UTF-8 copy is cleaned and cut; the limit applies to it, not to
        // the wide text.
        CFastString utf8 = fields.IsWriting ? ToUtf8(value) : CFastString();
        text(utf8, max);
        if (!fields.IsWriting) value = FromUtf8(utf8);
    };
    constexpr u32 kAnyByte = 0xFF, kShort = 256, kLong = 1024, kPage = 0x20000;

    // The upper limit is the last enumerator, so a new one needs a higher limit here, or writing
    // would clamp it.
    number(values.UISequence, 1, 7);
    wideText(values.UISequence_CustomMTClip, kShort);
    number(values.UIStatus, 1, 4);
    wideText(values.BigMessage, kLong);
    text(values.BigMessageAvatarLogin, 46);
    number(values.BigMessageAvatarVariant, 0, 2);
    number(values.BigMessageSound, 0, 28);
    number(values.BigMessageSoundVariant, 0, kAnyByte);
    number(values.UnusedBigMessageValue, 0, kAnyByte);
    wideText(values.StatusMessage, kLong);
    wideText(values.GaugeMessage, kShort);
    fields.DoReal(&values.GaugeRatio);
    number(values.GaugeClan, 0, kAnyByte);
    text(values.Hud3dMarkers, kLong);
    wideText(values.UnusedText, kLong);
    text(values.ScoreTable, kPage);
    number(values.ScoreTableVisibility, 1, 4);
    text(values.SmallScoreTable, kPage);
    number(values.SmallScoreTableVisibility, 1, 4);
    number(values.AlliesLabelsVisibility, 1, 5);
    number(values.AlliesLabelsShowGauges, 1, 4);
    number(values.EnemiesLabelsVisibility, 1, 5);
    number(values.EnemiesLabelsShowGauges, 1, 4);
    fields.DoNat32(&values.UnusedPlayer);
    fields.DoNat32(&values.ScoreSummary_Player1);
    fields.DoNat32(&values.ScoreSummary_Player2);
    fields.DoInteger(&values.ScoreSummary_Points1);
    fields.DoInteger(&values.ScoreSummary_Points2);
    fields.DoInteger(&values.ScoreSummary_MatchPoints1);
    fields.DoInteger(&values.ScoreSummary_MatchPoints2);
    fields.DoReal(&values.ScoreSummary_Gauge1);
    fields.DoReal(&values.ScoreSummary_Gauge2);
    fields.DoInteger(&values.CountdownEndTime);
    fields.DoNat32(&values.Flags);
    number(values.NoticesFilter_LevelToShowAsBigMessage, 0, 6);
    // Bit 0 holds ForceSpectator and bits 1 to 4 the camera type. Not forced with kNoCameraType
    // gives 15 << 1 = 30, which unpacks to 0 and 15 again.
    u32 spectator = values.ForceSpectator | values.SpectatorForceCameraType << 1;
    fields.DoNat32(&spectator);
    values.ForceSpectator = spectator & 1;
    values.SpectatorForceCameraType = spectator >> 1 & 15;
    fields.DoNat32(&values.SpectatorAutoTarget);
    fields.DoNat32(&values.SpectatorForcedTarget);
    fields.DoReal(&values.SpectatorCamAutoLatitude);
    fields.DoReal(&values.SpectatorCamAutoLongitude);
    fields.DoReal(&values.SpectatorCamAutoRadius);
}
