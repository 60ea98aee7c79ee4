/*
 * Loads and saves the flag word, then the index list; the three values in the table are computed
 * from these two and cannot be set through it.
 */
#include "plug/geometry/visuals/index_buffer.h"

#include "core/archive.h"

MW_CLASS_TABLE(CPlugIndexBuffer) = {
    .ClassId = 0x09057000,
    .Factory = MwNew<CPlugIndexBuffer>,
    .Members = {
        VALUE(bool, IsStatic, .Access = kRead, GET(IsStatic)),
        VALUE(EIndexType, IndexType, .Access = kRead, .Values = { "16b", "32b" }, GET(IndexType)),
        VALUE(u32, IndexCount, .Access = kRead, GET(IndexCount)),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& buffer, CClassicArchive& archive) {
            archive.DoData(&buffer.m_Flags, sizeof buffer.m_Flags);
            archive.DoArray(&buffer.Indices);
        }},
    },
};
