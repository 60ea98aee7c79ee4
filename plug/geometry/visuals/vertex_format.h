#pragma once

#include "core/gm/gm.h"

// What a vertex can carry, in the order of a vertex stream's data.
enum class EPlugVertexUsage : u32 {
    Position,
    Position1,
    PositionT,
    BlendWeights,
    BlendIndices,
    Normal,
    Normal1,
    PointSize,
    Color0,
    Color1,
    TexCoord0, // 10 to 17 are the eight texture layers
    TangentU = 18,
    TangentU1,
    TangentV,
    TangentV1,
    Color2,
    Count,
};

inline constexpr u32 kMaxTexCoordLayers = 8;
constexpr EPlugVertexUsage TexCoordUsage(u32 layer)
{
    return EPlugVertexUsage(u32(EPlugVertexUsage::TexCoord0) + layer);
}

// A format mask says what the vertices carry: a bit for most usages, two for the number of blend weights, and two for
// each texture layer, which hold the number of its floats less one.
u32 VertexFormatBit(EPlugVertexUsage usage);
u32 VertexElementSize(u32 format, EPlugVertexUsage usage); // in bytes; 0 if the format lacks the usage
u32 VertexSize(u32 format);
u32 GetTexCoordCode(u32 format, u32 layer); // returns the two bits that `format` has for the layer
u32 WithTexCoordCode(u32 format, u32 layer, u32 code);

// Colours in one word, blue in the lowest byte.
u32 PackColor(const GmVec4& color);
GmVec4 UnpackColor(u32 word);

// Gives access to one component of all vertices, such as their normals, whether these are in a list, in records or in a
// vertex stream.
template <class T> struct SPlugVertexValues {
    u8* Data = nullptr;
    u32 Stride = 0;
    u32 Count = 0;

    struct SIterator {
        u8* At;
        u32 Stride;
        T& operator*() const { return *reinterpret_cast<T*>(At); }
        SIterator& operator++() { return At += Stride, *this; }
        bool operator==(const SIterator& other) const { return At == other.At; }
    };
    SIterator begin() const { return { Data, Stride }; }
    SIterator end() const { return { Data + size_t(Count) * Stride, Stride }; }
    SPlugVertexValues GetPart(u32 first, u32 count) const { return { Data + size_t(first) * Stride, Stride, count }; }

    explicit operator bool() const { return Data; }
    T& operator[](u32 vertex) const { return *reinterpret_cast<T*>(Data + size_t(vertex) * Stride); }
};

struct SPlugVertexData {
    u8* Data = nullptr;
    u32 ElementSize = 0;
    u32 Stride = 0;
    u32 Count = 0;

    template <class T> SPlugVertexValues<T> As() const
    {
        return Data && ElementSize == sizeof(T) ? SPlugVertexValues<T>{ Data, Stride, Count } : SPlugVertexValues<T>();
    }
};
