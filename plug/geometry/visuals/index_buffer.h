#pragma once

#include "core/buffer.h"
#include "plug/plug.h"

// The vertex numbers of an indexed visual.
class CPlugIndexBuffer : public CPlug {
    MW_CLASS(CPlugIndexBuffer, CPlug)

    CPlugIndexBuffer() = default;
    CPlugIndexBuffer(const CPlugIndexBuffer& source) : CPlug(), Indices(source.Indices), m_Flags(source.m_Flags) {}

    CFastBuffer<u16> Indices;

private:
    enum EIndexType : u32 { k16b, k32b }; // all indices have 16 bits, whatever type a file names

    bool IsStatic() const { return m_Flags & 1; }
    EIndexType IndexType() const { return EIndexType(m_Flags >> 2 & 3); }
    u32 IndexCount() const { return u32(Indices.size()); }

    u32 m_Flags = 2;
};
