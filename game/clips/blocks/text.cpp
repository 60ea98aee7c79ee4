/*
 * Builds the control that shows the text, and reads and saves text, effect and colour. Files with
 * the oldest chunk hold movement keys instead of an effect, so reading them creates one.
 */
#include "game/clips/blocks/text.h"

#include "control/entry.h"
#include "core/chunk_rows.h"
#include "game/current_game.h"
#include "game/resources.h"
#include "plug/font/font.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockText) = {
    .ClassId = 0x030A8000,
    .Factory = MwNew<CGameCtnMediaBlockText>,
    .Members = {
        FIELD(Text),
        NODE(Mobil, CControlBase, .Target = ClassIdOf<CControlEntry>, .Access = kRead),
        NODE(Effect, CControlEffectSimi, SET(SetEffect)),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(DoFields(archive, it.Text); it.ReadOldKeys(archive))},
        {0x001, kSaved, RUNS(DoFields(archive, it.Text); it.ArchiveEffect(archive))},
        {0x002, kSaved, STORES(it.m_Color)},
        {0x003, kReadOnly, STORES(0.f)},
    },
};
// clang-format on

void CGameCtnMediaBlockText::ReadOldKeys(CClassicArchive& archive)
{
    // The keys are filled in completely before SetEffect hands the effect to the block.
    const CMwNodRef<CControlEffectSimi> effect = new CControlEffectSimi;
    effect->Centered = false;
    auto& keys = effect->Keys.Keys;
    archive.DoCount(&keys, 7 * sizeof(float));
    for (auto& key : keys) {
        // Seven floats make up a key in the file; the second is read and dropped.
        DoFields(archive, key.Time, 0.f, key.Value.Pos, key.Value.Rot, key.Value.Scale);
        if (!std::isfinite(key.Time)) archive.ThrowCorrupted("The time of a key is not a number");
    }
    SetEffect(effect.Get());
}

CMwNodRef<CControlBase> CGameCtnMediaBlockText::CreateControl()
{
    const CMwNodRef<CControlStyle> style = new CControlStyle;
    if (const CGameResources* const resources = CurrentGame().Resources.Get()) style->Font = resources->InterfaceFont;
    style->FontHeight = 0.1f;
    style->FontRatioXY = 0.75f;
    // All three states get the colour, so it does not depend on the state in which the control is
    // drawn.
    style->Label.Color = style->Editable.Color = style->Grayed.Color = m_Color;
    const CMwNodRef<CControlEntry> entry = new CControlEntry;
    entry->OnCreate();
    entry->SetStyle(style.Get());
    entry->SetReadOnly(true);
    // Binds by name, so the string must match the member listed in the class table. The next call
    // then brings in the present text.
    entry->BindMember(this, "Text");
    entry->UpdateFromBoundValue();
    return entry.Get();
}

void CGameCtnMediaBlockText::SetColor(const GmColor& color)
{
    m_Color = color;
    // Without a control the stored colour is enough: CreateControl uses it later.
    if (!Mobil) return;
    Mobil->GetStyleOrDefault().Grayed.Color = color; // the control is read-only, so its text has the colour of Grayed
    Mobil->Draw();
}
