#include "plug/geometry/spherical_harmonics.h"

#include "core/archive.h"

#include <algorithm>
#include <cmath>

// clang-format off
MW_CLASS_TABLE(CPlugSphericalHarmonics) = {
    .ClassId = 0x090AA000,
    .Factory = MwNew<CPlugSphericalHarmonics>,
    .Chunks = {
        {0x000, kSaved, [](Self& light, CClassicArchive& archive) {
            archive.DoNat32(&light.BandCount);
            archive.DoArray(&light.Coefs);
            const u64 functionCount = u64(light.BandCount) * light.BandCount;
            if (!archive.IsWriting && (light.Coefs.size() % 3 != 0 || light.Coefs.size() / 3 != functionCount))
                archive.ThrowCorrupted("Spherical harmonics have a wrong number of coefficients");
        }},
    },
};
// clang-format on

void CPlugSphericalHarmonics::SetBandCount(u32 count)
{
    BandCount = count;
    Coefs.assign(size_t(count) * count * 3, 0);
}

std::span<const float> CPlugSphericalHarmonics::GetChannel(u32 channel) const
{
    const size_t count = size_t(BandCount) * BandCount;
    return std::span(Coefs).subspan(channel * count, count);
}

// Uses Legendre's recurrence over the bands. The functions of m and -m have the same polynomial in z. They differ in
// the factor for x and y, which is `cosine` for m and `sine` for -m.
SShBasis ShEvalBasis(u32 bandCount, const GmVec3& direction)
{
    constexpr double kFourPi = 12.566370614359173;
    const int bands = int(std::min(bandCount, kShMaxBandCount));
    const double x = direction.x, y = direction.y, z = direction.z;
    SShBasis basis{};
    // r^m cos(m a) and r^m sin(m a): r is the distance from the z axis, a the angle around it
    double cosine = 1, sine = 0;
    double first = 1, norm = 1; // the polynomial in z of band m, and (2 m)!
    for (int m = 0; m < bands; ++m) {
        double before = 0, polynomial = first, factorials = norm; // `factorials` is (l + m)! / (l - m)!
        for (int l = m; l < bands; ++l) {
            const double scale = std::sqrt((m == 0 ? 1 : 2) * (2 * l + 1) / (kFourPi * factorials));
            basis[size_t(l * (l + 1) - m)] = float(scale * polynomial * sine);
            basis[size_t(l * (l + 1) + m)] = float(scale * polynomial * cosine);
            const double next = ((2 * l + 1) * z * polynomial - (l + m) * before) / (l + 1 - m);
            before = std::exchange(polynomial, next);
            factorials *= double(l + 1 + m) / (l + 1 - m);
        }
        const double turned = x * cosine - y * sine;
        sine = x * sine + y * cosine;
        cosine = turned;
        first *= -(2 * m + 1);
        norm *= (2 * m + 1) * (2 * m + 2);
    }
    return basis;
}

u32 ShBandOfIndex(u32 index)
{
    u32 band = 0;
    while (u64(band + 1) * (band + 1) <= index) ++band;
    return band;
}

float ShCosineLobeFactor(u32 index)
{
    constexpr float kFactors[] = { 1, 2.f / 3, 1.f / 4, 0, -1.f / 24, 0, 1.f / 64 };
    const u32 band = ShBandOfIndex(index);
    return band < std::size(kFactors) ? kFactors[band] : 0;
}

float ShWindow(u32 kind, u32 band, u32 bandCount, float sharpness)
{
    if (band == 0) return 1;
    const float angle = kPi * std::pow(float(band) / float(bandCount), 1 / std::max(sharpness, 0.01f));
    switch (kind) {
    case kShLanczos:
        return std::sin(angle) / angle;
    case kShHann:
        return 0.5f + 0.5f * std::cos(angle);
    default:
        return 1;
    }
}
