/*
 * Keeps the painted texture in surfaces of the graphics device and passes pictures between them. A
 * source is drawn into `Target`, `Target` with the tool into `Output`, and copies of `Target` into
 * a ring of undo slots. Triggers choose what the next render draws, so set them before
 * RenderBitmap. Commits, undo and redo exchange surfaces instead of copying them. CreateSurfaces
 * must succeed before PushUndo, which divides by the size of the ring.
 */
#include "game/asset_editors/painter/surfaces.h"

#include "hms/view/paint_device.h"
#include "plug/shading/shader.h"

SPaintPicture::SPaintPicture(u32 width, u32 height, u32 nbComp, CPlugBitmap* source)
{
    Render->Bitmap = source;
    Render->TriggerClearRGBA = EPlugTrigger::None;
    Bitmap->InitAsRenderTarget(width, height, nbComp == 4, false);
    Bitmap->SetPixelUpdate(CPlugBitmap::kRendered, Render.Get());
    Bitmap->WantedColorDepth = CPlugBitmap::kColor32b;
}

// `Target` is declared before `Output` and so is constructed first, which `Output` needs because
// it takes the target's bitmap as its source.
CPaintSurfaces::CPaintSurfaces(CHmsPaintDevice& device, CPlugBitmap& texture)
    : Target(texture.Image->Layout().Width, texture.Image->Layout().Height, 4, &texture),
      Output(texture.Image->Layout().Width, texture.Image->Layout().Height, 4, Target.Bitmap.Get()), m_Device(device)
{
    Target.Bitmap->SetCanBeDeletedFromSystemMemory(true);
}

bool CPaintSurfaces::CreateSurfaces()
{
    if (!m_Device.CreateSurface(*Target.Bitmap) || !m_Device.CreateSurface(*Output.Bitmap)) return false;
    const SPlugImgLayout& size = Target.Bitmap->Image->Layout();
    while (m_UndoRing.size() < kMaxUndos) {
        const SPaintPicture slot(size.Width, size.Height, 4, Target.Bitmap.Get());
        slot.Bitmap->SetCanBeDeletedFromSystemMemory(true);
        if (!m_Device.CreateSurface(*slot.Bitmap)) break;
        // The copy in the ring refers to the same bitmap as `slot`, so it has the surface that was
        // just created.
        m_UndoRing.push_back(slot);
    }
    return !m_UndoRing.empty();
}

void CPaintSurfaces::Restore()
{
    m_IsToolHidden = false;
    if (!m_Device.RestoreSurface(*Target.Bitmap)) return;
    // If the device cannot restore the picture of a step, this step and those beyond it can no longer be undone or
    // redone.
    const auto restore = [this](u32 count, u32 first, u32 step) {
        u32 restored = 0;
        while (restored < count && m_Device.RestoreSurface(*GetSlot(first + step * restored).Bitmap)) ++restored;
        return restored;
    };
    const u32 size = u32(m_UndoRing.size());
    // Redo steps lie ahead of the latest slot, undo steps at it and behind it. Adding size - 1
    // steps back without going below zero: with 3 slots and the latest at 1, undo visits (1 + 3) %
    // 3 = 1, (1 + 5) % 3 = 0 and (1 + 7) % 3 = 2.
    m_RedoCount = restore(m_RedoCount, 1, 1);
    m_UndoCount = restore(m_UndoCount, size, size - 1);
}

void CPaintSurfaces::Load(CPlugBitmap& texture)
{
    Target.Render->Bitmap = &texture;
    Target.Render->TriggerBitmap = EPlugTrigger::Once;
    m_Device.RenderBitmap(*Target.Bitmap);
    // Makes ShowWithoutTool draw; if the flag were still set, the output would keep the former
    // texture.
    m_IsToolHidden = false;
    ShowWithoutTool();
}

void CPaintSurfaces::ShowWithoutTool()
{
    if (!std::exchange(m_IsToolHidden, true)) DrawTargetIntoOutput();
}

void CPaintSurfaces::DrawTargetIntoOutput()
{
    Output.Render->TriggerBitmap = EPlugTrigger::Once;
    m_Device.RenderBitmap(*Output.Bitmap);
}

void CPaintSurfaces::DrawTool(bool commit)
{
    Output.Render->TriggerSolid = EPlugTrigger::Once;
    DrawTargetIntoOutput(); // draws `Target`, and the solids of `Output.Render` over it
    m_IsToolHidden = false;
    if (commit) Commit();
}

void CPaintSurfaces::DrawShader(CPlugShader& shader)
{
    Output.Render->Shader = &shader;
    Output.Render->TriggerShader = EPlugTrigger::Once;
    m_Device.RenderBitmap(*Output.Bitmap);
    Commit();
}

void CPaintSurfaces::Commit()
{
    // The bitmaps stay in place and just their surfaces change hands, so the renders keep their
    // sources. `Output` then holds the former target and must be drawn again, hence the cleared
    // flag.
    m_Device.ExchangeSurfaces(*Target.Bitmap, *Output.Bitmap);
    m_IsToolHidden = false;
}

void CPaintSurfaces::PushUndo()
{
    const u32 size = u32(m_UndoRing.size());
    m_LatestUndoSlot = (m_LatestUndoSlot + 1) % size;
    SPaintPicture& slot = GetSlot(0);
    slot.Render->TriggerBitmap = EPlugTrigger::Once;
    m_Device.RenderBitmap(*slot.Bitmap);
    // With 3 slots, a fourth step overwrites the oldest one and the count stays at 3.
    m_UndoCount = std::min(m_UndoCount + 1, size);
    m_RedoCount = 0;
}

// Brings back the picture in the undo slot `m_LatestUndoSlot`, and keeps the present one there, so that an undo can be
// redone, and a redo undone.
void CPaintSurfaces::ExchangeWithSlot()
{
    m_Device.ExchangeSurfaces(*GetSlot(0).Bitmap, *Target.Bitmap);
    m_IsToolHidden = false;
}

bool CPaintSurfaces::Undo()
{
    if (m_UndoCount == 0) return false;
    // Exchanges before stepping back, while Redo steps forward before exchanging, so both meet the
    // same slot. If the slot holds A and the target B, undo leaves B in the slot, and redo fetches
    // it from there.
    ExchangeWithSlot();
    m_LatestUndoSlot = (m_LatestUndoSlot + u32(m_UndoRing.size()) - 1) % u32(m_UndoRing.size());
    --m_UndoCount, ++m_RedoCount;
    return true;
}

bool CPaintSurfaces::Redo()
{
    if (m_RedoCount == 0) return false;
    m_LatestUndoSlot = (m_LatestUndoSlot + 1) % u32(m_UndoRing.size());
    ExchangeWithSlot();
    ++m_UndoCount, --m_RedoCount;
    return true;
}
