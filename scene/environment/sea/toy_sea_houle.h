#pragma once

#include "core/gm/gm_2d.h"
#include "core/nod.h"
#include "plug/file/bitmap.h"

// The heights and the foam of a swell's texture, ready to be sampled. Swells of a sea with the same texture share one
// image.
struct SSeaHouleImage {
    u32 Width = 0, Height = 0;
    std::vector<s8> Heights;
    std::vector<u8> Foams; // empty where a renderer draws the foam
    float LowestHeightShare = -0.5f, HighestHeightShare = 0.5f;
    CMwNodRef<CPlugBitmap> FoamBitmap; // the foam, for a renderer that draws it
};

struct SSeaPoint {
    float Height = 0, Foam = 1;
};

// A swell: a texture of heights that tiles the sea and scrolls over it. Sampling changes nothing, so that many threads
// may do it at once.
class CSceneToySeaHoule : public CMwNod {
    MW_CLASS(CSceneToySeaHoule, CMwNod)

    CSceneToySeaHoule() = default;
    CSceneToySeaHoule(CPlugBitmap* texture, float representedX, float representedZ, float amplitude, float speed);
    void OnArchiveRead() override { SetWindAngle(0); }

    void SetWindAngle(float angle);
    void SetTime(u32 timeMs); // scrolls the texture; to be called before each series of samples
    void ClearTime() { m_Time = kNoTime; }

    // Points are (x, z). Without a prepared image the swell is flat.
    float SampleHeight(GmVec2 point) const;
    SSeaPoint SampleHeightAndFoam(GmVec2 point) const;

    // For a renderer: the texture coordinates u and v are the dot products of these rows with (x, y, z, 1).
    struct STransform {
        GmVec4 U, V;
    };
    STransform GetGpuTransform() const;   // turns places on the sea into texture coordinates of the foam
    STransform GetCpuTransform() const;   // turns places on the sea into texture coordinates of the heights
    GmMat2 GetTurnTimesAmplitude() const; // the rotation of the swell, with each value multiplied by `Amplitude`
    GmVec2 GetTexelsPerMetre() const;

    bool UsedForAssiette = true;
    CMwNodRef<CPlugBitmap> TextureCPU; // alpha: height + 128, red: foam
    float RepresentedX = 100, RepresentedZ = 100;
    float Amplitude = 5; // how much higher a texel of 255 is than one of 0
    float Speed = 10;
    float DistorFactorXZ = 1;
    float FoamMin = 0, FoamScale = 0;
    std::shared_ptr<const SSeaHouleImage> Image; // made by CSceneToySeaHouleTable::PrepareImages

protected:
    // The four texels around a point, and where the point lies between them.
    struct STexels {
        u32 Left, Right, Bottom, Top;
        float X, Z;
    };

private:
    static constexpr u32 kNoTime = 0xFFFFFFFF;

    virtual bool FindTexels(GmVec2 point, STexels* texels) const; // returns false if the swell does not reach `point`
    virtual float GetFoam(float sample) const { return sample * FoamScale + FoamMin; }
    template <class T> float Interpolate(const std::vector<T>& values, const STexels& texels) const;
    float GetAngleToWindInDegrees() const { return m_AngleToWind * (180 / kPi); }
    void SetAngleToWindInDegrees(float degrees);
    double GetScroll(float speed, float represented) const;

    float m_AngleToWind = 0, m_WindAngle = 0; // in radians; their sum is the direction of the swell
    float m_Sin = 0, m_Cos = 1;               // sine and cosine of the direction of the swell
    u32 m_Time = kNoTime;
    float m_Scroll = 0; // how far the texture has scrolled, as a fraction of its length
    float m_GpuFoamRepresentedX = 100, m_GpuFoamRepresentedZ = 100, m_GpuFoamSpeed = 10, m_GpuFoamAngle = 0;
};
