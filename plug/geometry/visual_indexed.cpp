#include "plug/geometry/visual_indexed.h"

#include "core/archive.h"

MW_CLASS_TABLE(CPlugVisualIndexed) = {
    .ClassId = 0x0906A000,
    .Chunks = {
        {0x000, kReadOnly, [](Self& visual, CClassicArchive& archive) { archive.DoArray(&visual.GetIndices()); }},
        // The buffer's own chunks stand here as they are: it is no node of the file.
        {0x001, kSaved, [](Self& visual, CClassicArchive& archive) {
            bool hasIndices = true;
            archive.DoBool(&hasIndices);
            if (hasIndices) visual.m_IndexBuffer->Archive(archive);
        }},
    },
};

CPlugVisualIndexed::CPlugVisualIndexed() : m_IndexBuffer(new CPlugIndexBuffer) {}

CPlugVisualIndexed::CPlugVisualIndexed(const CPlugVisualIndexed& source)
    : CPlugVisual3D(source), m_IndexBuffer(new CPlugIndexBuffer)
{
    GetIndices() = source.m_IndexBuffer->Indices;
}
