#pragma once

#include "control/frame.h"
#include "core/ring_buffer.h"
#include "game/players/player_tag_icons.h"

// The last messages of a game, some with the picture of a player. The newest is at the top if the control is aligned to
// the top, otherwise at the bottom. By default, a message is a little too large when it comes, and shrinks to nothing
// when its time is over.
class CGamePlaygroundControlMessages : public CControlFrame {
    MW_CLASS(CGamePlaygroundControlMessages, CControlFrame)

    ~CGamePlaygroundControlMessages() override;

    void AddMessage(u32 nowMs, const CFastStringInt& text, CGamePlayerInfo* player = nullptr, u32 avatarVariant = 0);
    void Update(u32 nowMs); // must be called in each frame
    void Clear();

    void Draw() override;
    void Clean() override;

private:
    struct SMessage {
        CFastStringInt Text;
        CMwNodRef<CGamePlayerInfo> Player = {};
        u32 AvatarVariant = 0;
        u32 ShownTime = 0;
        u32 Line = kNoPlace; // the line on which the message was last shown
    };
    struct SLine {
        CMwNodRef<CControlBase> Card;
        CMwNodLink<CControlLabel> Avatar, Text;
        SPlayerTagIcons Tags;
    };
    void MakeLines();
    void RemoveLines();
    void ShowLine(u32 index, u32 nowMs);
    float GetScale(u32 age) const;

    CMwNodRef<CControlBase> MessageModel;
    u32 LineCount = 5;
    float LineHeight = 0.1f;
    u32 DisplayDuration = 5000, MinDuration = 0; // in ms; MinDuration is the least time between two messages
    float LastMessageBaseScale = 1;
    u32 ShowEffectDuration = 300, HideEffectDuration = 300;
    float ShowEffectScale = 1.15f, HideEffectScale = 0;

    std::vector<SLine> m_Lines;
    CFastRingBuffer<SMessage> m_Shown, m_Waiting{ 256 };
    std::optional<u32> m_LastShownTime;
};
