#pragma once

#include "core/nod_link.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_render.h"

class CHmsPaintDevice;

// A picture that the device draws, and what it draws there.
struct SPaintPicture {
    SPaintPicture(u32 width, u32 height, u32 nbComp, CPlugBitmap* source = nullptr);

    CMwNodRef<CPlugBitmapRenderSolid> Render = new CPlugBitmapRenderSolid;
    CMwNodRef<CPlugBitmap> Bitmap = new CPlugBitmap;
};

// The texture while the device paints it: the target is what was painted so far, and the model shows the output, which
// is the target with the tool over it. The last targets are kept for undo.
class CPaintSurfaces {
public:
    static constexpr u32 kMaxUndos = 3;

    CPaintSurfaces(CHmsPaintDevice& device, CPlugBitmap& texture);
    // Returns false if the device has no room for the pictures. If there is little room, fewer steps can be undone.
    bool CreateSurfaces();
    void Restore(); // call it once a lost graphics device is back

    void Load(CPlugBitmap& texture); // replaces what was painted
    void ShowWithoutTool();          // shows the target alone, without what a tool would add
    // Shows the target with the solids of `Output.Render` over it. With `commit`, the result becomes the new target.
    void DrawTool(bool commit);
    void DrawShader(CPlugShader& shader);
    void Commit(); // keeps what was drawn last, by exchanging `Target` and `Output`

    void PushUndo(); // call it before each change that the user can undo
    bool Undo();
    bool Redo();
    u32 GetUndoCount() const { return m_UndoCount; }
    u32 GetRedoCount() const { return m_RedoCount; }

    SPaintPicture Target, Output;

private:
    SPaintPicture& GetSlot(u32 steps) { return m_UndoRing[(m_LatestUndoSlot + steps) % m_UndoRing.size()]; }
    void DrawTargetIntoOutput();
    void ExchangeWithSlot();

    CHmsPaintDevice& m_Device;
    std::vector<SPaintPicture> m_UndoRing;
    u32 m_LatestUndoSlot = 0; // the slot in `m_UndoRing` that the next undo brings back
    u32 m_UndoCount = 0, m_RedoCount = 0;
    bool m_IsToolHidden = false; // the output shows only the target
};
