#pragma once

#include "plug/file/image_codecs.h"

#include <cstring>

// Takes the place of one image codec while this object lives. `Encode` writes the layout of an image, then the pixels
// as they are.
class CPlainCodec {
public:
    explicit CPlainCodec(EImageCodec codec) : m_Hooks(SImageCodecHooks::Of(codec)), m_Former(m_Hooks)
    {
        m_Hooks = { Encode, Decode };
    }
    ~CPlainCodec() { m_Hooks = m_Former; }

    static std::vector<u8> Encode(const CPlugFileImg& image, u32)
    {
        std::vector<u8> bytes(sizeof(SPlugImgLayout));
        std::memcpy(bytes.data(), &image.Layout(), bytes.size());
        bytes.insert(bytes.end(), image.Pixels().begin(), image.Pixels().end());
        return bytes;
    }
    static CMwNodRef<CPlugFileImg> Decode(std::span<const u8> bytes)
    {
        SPlugImgLayout layout;
        std::memcpy(static_cast<void*>(&layout), bytes.data(), sizeof layout);
        CMwNodRef<CPlugFileImg> image(new CPlugFileImg);
        image->SetPixels(layout, { bytes.begin() + sizeof layout, bytes.end() });
        return image;
    }

private:
    SImageCodecHooks& m_Hooks;
    const SImageCodecHooks m_Former;
};
