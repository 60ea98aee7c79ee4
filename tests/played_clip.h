/*
 * Builds a cut scene out of single blocks and steps a player through it by hand. `Add` gives each
 * block a track of its own, `Start` hands the context and the clip to the player before it starts,
 * and `Frame` or `SeeAt` then moves the player. One clip and one context last as long as the
 * object.
 */
#pragma once

#include "game/clips/clip_player.h"

inline CMwNodRef<CGameCtnMediaClip> MakeClip(CGameCtnMediaBlock& block)
{
    const CMwNodRef<CGameCtnMediaTrack> track = new CGameCtnMediaTrack;
    track->InsertBlock(0, block);
    const CMwNodRef<CGameCtnMediaClip> clip = new CGameCtnMediaClip;
    clip->AddTrack(track.Get());
    return clip;
}

// A cut scene, and the object that plays it. Tests put into `Context` what the cut scene needs, such as the GameScene.
struct SPlayedClip {
    void Add(CGameCtnMediaBlock& block)
    {
        const CMwNodRef<CGameCtnMediaTrack> track = new CGameCtnMediaTrack;
        track->InsertBlock(0, block);
        Clip->AddTrack(track.Get());
    }
    void Start(float speed)
    {
        Player->SetMediaContext(Context.Get());
        Player->AttachContextToClip(*Clip);
        Player->SetClip(Clip.Get());
        Player->Start();
        Player->SetPlaySpeed(speed);
    }
    void Frame(float dt)
    {
        Player->Update(dt);
        Player->UpdateGhosts();
        Player->ApplyRest();
    }
    void SeeAt(float time)
    {
        Player->SetTimeFromOutside(time);
        // The step of 0 runs all three stages of a frame at the time just set.
        Frame(0);
    }

    const CMwNodRef<CGameCtnMediaContext> Context = new CGameCtnMediaContext;
    const CMwNodRef<CGameCtnMediaClip> Clip = new CGameCtnMediaClip;
    CMwNodRef<CGameCtnMediaClipPlayer> Player = new CGameCtnMediaClipPlayer;
};
