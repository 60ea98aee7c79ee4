/*
 * Keeps one interface control in the 2D scene of the clip player and lets an effect animate it.
 * The keys of the block are the keys of that effect, so the key functions here check their
 * arguments and pass them on. Rebuild makes the control anew whenever the block is attached or its
 * effect is replaced, and Apply then moves the effect to the current time.
 */
#include "game/clips/blocks/screen_block.h"

#include "control/style/effect_master.h"
#include "control/style/style.h"
#include "game/clips/block_context.h"
#include "game/clips/keyed_block.h"
#include "scene/scene2d.h"
#include "scene/sector.h"

void CGameCtnMediaBlockOnScreen::SetEffect(CControlEffectSimi* effect)
{
    Effect = effect;
    if (!Effect) {
        Effect = new CControlEffectSimi;
        Effect->OnCreate();
        for (auto& key : Effect->Keys.Keys) key.Value.Depth = 0.5f;
    }
    // The control on the screen still runs the former effect, so it has to be made again.
    if (GetContext()) Rebuild();
}

void CGameCtnMediaBlockOnScreen::ArchiveEffect(CClassicArchive& archive)
{
    // A local reference takes the node from the file, which may be null; SetEffect then makes a
    // new effect, so that `Effect` is never null.
    CMwNodRef<CMwNod> effect = Effect.Get();
    DoFields(archive, effect);
    if (archive.IsWriting) return;
    SetEffect(NodAs<CControlEffectSimi>(effect.Get()));
    for (const auto& key : Effect->Keys.Keys)
        if (!IsRealValid(key.Time)) archive.ThrowCorrupted("The time of a key is not a number");
}

void CGameCtnMediaBlockOnScreen::SetKeyTime(u32 index, float time)
{
    // The check of the index also covers a block without keys: SetEnd then passes 0 - 1, which
    // wraps to the largest u32.
    if (index < GetKeyCount() && IsRealValid(time)) Effect->Keys.SetKeyTime(index, time);
}

s32 CGameCtnMediaBlockOnScreen::InsertKeyAt(float time)
{
    SKeySpan span;
    // Sampled before the key is inserted, because a new key without its value would already change
    // the curve. A key that was there before keeps its own value.
    const CControlEffectSimi::SValue value = Effect->Sample(time, &span);
    bool isNew;
    const u32 index = Effect->Keys.InsertKeyAt(time, kKeyTolerance, &isNew);
    if (isNew) Effect->Keys.Keys[index].Value = value;
    return s32(index);
}

void CGameCtnMediaBlockOnScreen::CopyKeyValue(u32 from, u32 to)
{
    if (from < GetKeyCount() && to < GetKeyCount()) Effect->Keys.CopyKeyValue(from, to);
}

void CGameCtnMediaBlockOnScreen::RemoveKey(u32 index)
{
    if (index < GetKeyCount()) Effect->Keys.RemoveKey(index);
}

bool CGameCtnMediaBlockOnScreen::CropToRange(float min, float max)
{
    // The function gives the key for a time at which the range cuts the curve, with the value that
    // the effect has there.
    CropKeys(Effect->Keys, min, max, [this](float time) {
        SKeySpan span;
        CControlEffectSimi::SKeyVal key;
        key.Time = time;
        key.Value = Effect->Sample(time, &span);
        return key;
    });
    return true;
}

void CGameCtnMediaBlockOnScreen::Rebuild()
{
    TakeAway();
    CScene2d* const scene = GetContext() ? GetContext()->Scene2d.Get() : nullptr;
    if (!scene) return;
    Mobil = CreateControl();
    const CMwNodRef<CControlEffectMaster> master = new CControlEffectMaster;
    master->ManagedEffect = Effect.Get();
    Mobil->GetStyleOrDefault().EffectMaster = master;
    Mobil->AlignHorizontal = EAlignHorizontal::HCenter;
    Mobil->AlignVertical = EAlignVertical::VCenter;
    Mobil->EffectState = std::make_shared<CControlEffectState>(*Mobil, *master, false);
    Mobil->Draw();
    Mobil->EffectState->StartEffect(kEffectManaged, 0, true);
    scene->AddObject(*Mobil);
    // Rebuild may also run in the middle of the block, when the new control has to show at once.
    Mobil->SetIsVisible(GetIsActive());
    Apply({});
}

void CGameCtnMediaBlockOnScreen::TakeAway()
{
    if (!Mobil) return;
    Mobil->Clean();
    Mobil->RemoveFromScene();
    Mobil = nullptr;
}

void CGameCtnMediaBlockOnScreen::OnSwitchOn()
{
    if (!Mobil) return;
    Mobil->SetIsVisible(true);
    Mobil->Draw();
}

void CGameCtnMediaBlockOnScreen::OnSwitchOff()
{
    if (Mobil) Mobil->SetIsVisible(false);
    Apply({}); // leaves the hidden element in the state that the effect gives it at time 0
}

void CGameCtnMediaBlockOnScreen::Apply(const SMediaBlockTime& time)
{
    // The time is passed as it is, without subtracting the start, because the keys of the effect
    // hold times of the clip.
    if (Mobil && Mobil->EffectState) Mobil->EffectState->RunManagedEffect(time.Time);
}
