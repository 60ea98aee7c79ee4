/*
 * Gives a visual its own buffer of 16-bit indices and handles how that buffer is loaded, saved,
 * copied and extended.
 */
#include "plug/geometry/visuals/visual_indexed.h"

#include "core/archive.h"

MW_CLASS_TABLE(CPlugVisualIndexed) = {
    .ClassId = 0x0906A000,
    .Chunks = {
        {0x000, kReadOnly, [](Self& visual, CClassicArchive& archive) { archive.DoArray(&visual.GetIndices()); }},
        // The chunks of the index buffer are stored inside this chunk of the visual, because the buffer is no nod of
        // its own in the file.
        {0x001, kSaved, [](Self& visual, CClassicArchive& archive) {
            // Saving writes true; a false value on reading leaves the indices as they are.
            bool hasIndices = true;
            archive.DoBool(&hasIndices);
            if (hasIndices) visual.m_IndexBuffer->Archive(archive);
        }},
    },
};

CPlugVisualIndexed::CPlugVisualIndexed() : m_IndexBuffer(new CPlugIndexBuffer) {}

// The copy gets a new buffer, because with a shared one a change to either visual would alter
// both.
CPlugVisualIndexed::CPlugVisualIndexed(const CPlugVisualIndexed& source)
    : CPlugVisual3D(source), m_IndexBuffer(new CPlugIndexBuffer(*source.m_IndexBuffer))
{
}

void CPlugVisualIndexed::AppendBoxIndices(u32 boxCount, u32 firstVertex)
{
    constexpr u16 kTriangles[] = { 0, 2, 1, 1, 2, 3, 0, 4, 2, 2, 4, 6, 0, 1, 4, 4, 1, 5,
                                   2, 6, 3, 3, 6, 7, 1, 3, 5, 5, 3, 7, 4, 5, 6, 6, 5, 7 };
    // Adds all boxes or none. The sum has 64 bits so that a large count cannot wrap, and the
    // highest allowed index is 65535.
    if (firstVertex + 8 * u64(boxCount) > 0x10000) return;
    for (u32 box = 0; box < boxCount; ++box)
        for (u16 corner : kTriangles) GetIndices().push_back(u16(firstVertex + 8 * box + corner));
    MarkIndexationChanged();
}

void CPlugVisualIndexed::SetIndexMode(u32 modeForRenderers)
{
    // Keeps the low three bits, so 8 becomes 0.
    m_Flags.IndexModeForRenderer = modeForRenderers & 7;
    MarkIndexationChanged();
}
