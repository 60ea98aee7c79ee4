#pragma once

#include "core/id.h"
#include "plug/plug.h"

// Conversions between linear gains and decibels. Whole numbers are hundredths of a decibel.
s32 LinearToCentibels(float gain);
float CentibelsToLinear(s32 centibels);
inline float LinearToDecibels(float gain) { return float(LinearToCentibels(gain)) * 0.01f; }
float DecibelsToLinear(float decibels);

// clang-format off
// A row of a class table for a gain, which tools see in decibels.
#define DECIBELS(name, field, min, max) ROW(name, EMwParam::Real, .Min = min, .Max = max, \
    .Get = {[](CMwNod& nod, SMwParamValue& out) { out.Store(LinearToDecibels(static_cast<Self&>(nod).field)); }, EMwParam::Real}, \
    .Set = {[](CMwNod& nod, const void* value) { \
        static_cast<Self&>(nod).field = DecibelsToLinear(*static_cast<const float*>(value)); }, EMwParam::Real})
// clang-format on

enum class EAudioBalanceGroup : u32 {
    Auto,
    Music,
    Menus,
    Ambiance,
    Player,
    Bengs,
    Guns,
    BackingDirect,
    BackingIndirect,
    GameUI,
    Custom1,
    Custom2,
    OtherPlayers,
    ImpactWarning,
};
template <>
inline constexpr SMwEnum EnumOf<EAudioBalanceGroup> = { "EAudioBalanceGroup::",
                                                        { "Auto", "Music", "Menus", "Ambiance", "Player", "Bengs",
                                                          "Guns", "BackingDirect", "BackingIndirect", "GameUI",
                                                          "Custom1", "Custom2", "OtherPlayers", "ImpactWarning" } };

// How much of a sound goes into the effect of the room.
enum class EAudioRoomFx : u32 { None, Low, Mid, High, Music, UI };
template <>
inline constexpr SMwEnum EnumOf<EAudioRoomFx> = { "EAudioRoomFx::", { "None", "Low", "Mid", "High", "Music", "UI" } };

// Base class of sounds, and of the settings that shape them all.
class CPlugAudio : public CPlug {
    MW_CLASS(CPlugAudio, CPlug)

    CMwId* GetIdPtr() override { return &Id; }

    CMwId Id;
};
