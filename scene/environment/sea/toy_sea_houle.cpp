/*
 * Samples a tiling height texture that scrolls over the water, and describes the same mapping to a
 * renderer as rows of coefficients. SetWindAngle stores the sine and cosine of the direction and
 * SetTime stores the scroll, so both must run before the samples that depend on them. The sampling
 * functions then only read these stored values and the prepared image. Sampling finds four texels
 * and blends them; a derived swell can replace the texel search and the foam curve and keep the
 * blending. The foam drawn by a renderer has its own size, speed and angle, apart from those of
 * the heights.
 */
#include "scene/environment/sea/toy_sea_houle.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CSceneToySeaHoule) = {
    .ClassId = 0x0A10A000,
    .Factory = MwNew<CSceneToySeaHoule>,
    .Members = {
        FIELD(UsedForAssiette),
        NODE(TextureCPU, CPlugBitmap),
        FIELD(RepresentedX),
        FIELD(RepresentedZ),
        FIELD(Amplitude),
        FIELD(Speed),
        VALUE(float, AngleWindDeltaInDegree, .Min = 0, .Max = 360, GET(GetAngleToWindInDegrees), SET(SetAngleToWindInDegrees)),
        FIELD(DistorFactorXZ, .Min = 0, .Max = 2),
        FIELD(FoamMin, .Min = 0, .Max = 1),
        FIELD(FoamScale, .Min = 0, .Max = 2),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& it, CClassicArchive& archive) {
            // This chunk holds no separate placement for the renderer's foam, so the foam takes
            // over that of the heights. The copies have to follow the read, or they would keep the
            // values from before loading.
            DoFields(archive, it.TextureCPU, it.RepresentedX, it.RepresentedZ, it.Amplitude, it.Speed, it.m_AngleToWind);
            it.m_GpuFoamRepresentedX = it.RepresentedX;
            it.m_GpuFoamRepresentedZ = it.RepresentedZ;
            it.m_GpuFoamSpeed = it.Speed;
            it.m_GpuFoamAngle = it.m_AngleToWind;
        }},
        {0x001, kSaved, STORES(it.UsedForAssiette)},
        {0x002, kSaved, STORES(it.TextureCPU, it.RepresentedX, it.RepresentedZ, it.Amplitude, it.Speed, it.m_AngleToWind,
            it.m_GpuFoamRepresentedX, it.m_GpuFoamRepresentedZ, it.m_GpuFoamSpeed, it.m_GpuFoamAngle)},
        {0x003, kSaved, STORES(it.FoamMin, it.FoamScale, it.DistorFactorXZ)},
    },
};
// clang-format on

CSceneToySeaHoule::CSceneToySeaHoule(CPlugBitmap* texture, float representedX, float representedZ, float amplitude,
                                     float speed)
    : TextureCPU(texture), RepresentedX(representedX), RepresentedZ(representedZ), Amplitude(amplitude), Speed(speed),
      m_GpuFoamRepresentedX(representedX), m_GpuFoamRepresentedZ(representedZ), m_GpuFoamSpeed(speed)
{
}

void CSceneToySeaHoule::SetWindAngle(float angle)
{
    // Kept so that SetAngleToWindInDegrees can rebuild the sine and cosine when only the swell's
    // own angle changes.
    m_WindAngle = angle;
    m_Sin = std::sin(angle + m_AngleToWind);
    m_Cos = std::cos(angle + m_AngleToWind);
}

void CSceneToySeaHoule::SetAngleToWindInDegrees(float degrees)
{
    m_AngleToWind = degrees * 0.017453293f;
    SetWindAngle(m_WindAngle);
}

// Returns how far the texture has scrolled, as a part of its length from 0 to 1: whole lengths are left out. Computed
// in double, because after days 32 bits would be too coarse for the distance.
double CSceneToySeaHoule::GetScroll(float speed, float represented) const
{
    // Without a time the texture stays unscrolled, and a length of zero must not reach the
    // division below.
    if (m_Time == kNoTime || represented == 0) return 0;
    // At speed 10 and length 100, a time of 25000 ms gives 250 / 100 = 2.5 lengths, which the next
    // line reduces to 0.5. Because floor rounds down, a speed of -10 gives -2.5 + 3 = 0.5, so the
    // result is not negative either.
    const double scroll = double(speed) * m_Time * 0.001 / double(represented);
    return scroll - std::floor(scroll);
}

void CSceneToySeaHoule::SetTime(u32 timeMs)
{
    // Must be stored first, because GetScroll reads it. GetGpuTransform uses it later with the
    // speed of the foam.
    m_Time = timeMs;
    m_Scroll = float(GetScroll(Speed, RepresentedZ));
}

// Finds the texels before and after `place`, and the share of the way between them. The texture repeats each time
// `place` grows by 1.
static bool FindWrapped(float place, u32 count, u32* texel, u32* next, float* share)
{
    // For example, -0.25 with 64 texels becomes 0.75 * 64 = 48, so negative places wrap too.
    const float at = (place - std::floor(place)) * float(count);
    if (!(at >= 0)) return false; // only if `place` is infinite or not a number
    // A tiny negative place can round up to exactly `count`, which is one past the last texel. The
    // checks below send that case, and the neighbour of the last texel, back to texel 0.
    const u32 whole = u32(at);
    *share = at - float(whole);
    *texel = whole < count ? whole : 0;
    *next = *texel + 1 < count ? *texel + 1 : 0;
    return true;
}

bool CSceneToySeaHoule::FindTexels(GmVec2 point, STexels* texels) const
{
    // Here point.y holds z. With angle 0, lengths of 100 and a scroll of 0.5, the point (50, 25)
    // gives u = 0.5 and v = -0.25 - 0.5 = -0.75, which FindWrapped turns into 0.25.
    // GetCpuTransform holds the same formula and must change with this one.
    const float u = (m_Cos * point.x + m_Sin * point.y) / RepresentedX;
    const float v = (m_Sin * point.x - m_Cos * point.y) / RepresentedZ - m_Scroll;
    return FindWrapped(u, Image->Width, &texels->Left, &texels->Right, &texels->X) &&
           FindWrapped(v, Image->Height, &texels->Bottom, &texels->Top, &texels->Z);
}

template <class T> float CSceneToySeaHoule::Interpolate(const std::vector<T>& values, const STexels& texels) const
{
    // Blends the two rows within one column; the two column results are then blended by X.
    const auto along = [&](u32 column) {
        const float bottom = values[size_t(texels.Bottom) * Image->Width + column];
        const float top = values[size_t(texels.Top) * Image->Width + column];
        return bottom + (top - bottom) * texels.Z;
    };
    const float left = along(texels.Left), right = along(texels.Right);
    return left + (right - left) * texels.X;
}

float CSceneToySeaHoule::SampleHeight(GmVec2 point) const
{
    STexels texels;
    if (!Image || !FindTexels(point, &texels)) return 0;
    // Stored heights run from -128 to 127, a span of 255, so an amplitude of 5 gives about -2.51
    // to 2.49.
    return Interpolate(Image->Heights, texels) * (Amplitude / 255);
}

SSeaPoint CSceneToySeaHoule::SampleHeightAndFoam(GmVec2 point) const
{
    STexels texels;
    if (!Image || !FindTexels(point, &texels)) return {};
    const float height = Interpolate(Image->Heights, texels) * (Amplitude / 255);
    // The foam keeps its default of 1, which changes nothing when the table multiplies the foams
    // of its swells.
    if (Image->Foams.empty()) return { height };
    // Maps the bytes 0 to 255 onto 0 to 2 before the curve of GetFoam is applied.
    return { height, GetFoam(Interpolate(Image->Foams, texels) * 2 / 255) };
}

CSceneToySeaHoule::STransform CSceneToySeaHoule::GetGpuTransform() const
{
    // The foam has its own angle, so m_Sin and m_Cos, which belong to the heights, cannot be used
    // here.
    const float angle = m_GpuFoamAngle + m_WindAngle, s = std::sin(angle), c = std::cos(angle);
    return { GmVec4{ c, 0, s, 0 } * (1 / m_GpuFoamRepresentedX),
             { s / m_GpuFoamRepresentedZ, 0, -c / m_GpuFoamRepresentedZ,
               -float(GetScroll(m_GpuFoamSpeed, m_GpuFoamRepresentedZ)) } };
}

CSceneToySeaHoule::STransform CSceneToySeaHoule::GetCpuTransform() const
{
    return { GmVec4{ m_Cos, 0, m_Sin, 0 } * (1 / RepresentedX),
             { m_Sin / RepresentedZ, 0, -m_Cos / RepresentedZ, -m_Scroll } };
}

GmMat2 CSceneToySeaHoule::GetTurnTimesAmplitude() const
{
    return { m_Cos * Amplitude, m_Sin * Amplitude, -m_Sin * Amplitude, m_Cos * Amplitude };
}

GmVec2 CSceneToySeaHoule::GetTexelsPerMetre() const
{
    return Image ? GmVec2{ float(Image->Width) / RepresentedX, float(Image->Height) / RepresentedZ } : GmVec2();
}
