/*
 * Stores a grid of light probes. The older chunk holds probes of a fixed order and is converted on
 * reading; the newer one holds the order, the sizes and one flat list of values.
 */
#include "hms/lightmap/probe_grid.h"

#include "core/archive_fields.h"

// clang-format off
MW_CLASS_TABLE(CHmsLightProbeGrid) = {
    .ClassId = 0x06027000,
    .Factory = MwNew<CHmsLightProbeGrid>,
    .Chunks = {
        {0x000, kReadOnly, [](Self& grid, CClassicArchive& archive) {
            DoFields(archive, grid.CountX, grid.CountY, grid.CountZ, grid.Frame);
            grid.ReadThirdOrderProbes(archive);
        }},
        {0x001, kSaved, [](Self& grid, CClassicArchive& archive) {
            DoFields(archive, grid.CountX, grid.CountY, grid.CountZ, grid.Frame);
            DoFields(archive, grid.ShOrder, grid.FloatsPerProbe, grid.ProbeCount);
            archive.DoArray(&grid.Coefs);
            // The product is taken in 64 bits, because in 32 bits 65536 * 65536 would wrap to 0
            // and match an empty list.
            if (!archive.IsWriting && grid.Coefs.size() != u64(grid.ProbeCount) * grid.FloatsPerProbe)
                archive.ThrowCorrupted("Light probes with a wrong number of values");
        }},
    },
};
// clang-format on

void CHmsLightProbeGrid::ReadThirdOrderProbes(CClassicArchive& archive)
{
    // 3 * 3 coefficients for three colours make 27 floats in each probe.
    constexpr u32 kOrder = 3, kFloats = kOrder * kOrder * 3;
    std::vector<std::array<float, kFloats>> probes;
    archive.DoArray(&probes);
    ShOrder = kOrder;
    FloatsPerProbe = kFloats;
    ProbeCount = u32(probes.size());
    Coefs.clear();
    for (const auto& probe : probes) Coefs.insert(Coefs.end(), probe.begin(), probe.end());
}
