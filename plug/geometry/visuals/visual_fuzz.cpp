#include "core/archive.h"
#include "core/log.h"
#include "tests/surfaces.h"

// Returns the bytes of a small visual that has texture layers, tangents, a skin, index ranges and sub-visuals.
static std::vector<u8> MakeFile(bool isPacked)
{
    const auto visual = MakeSurface(3, 3, TorusAt);
    visual->AddTexCoordLayer(1);
    visual->SetSkinInfluenceCount(2);
    visual->GetSkin()->Joints = { { CMwId("Arm"), 0 } };
    visual->ComputeTangents(0, true, true);
    visual->FrameIndexRanges = { { 0, 0, visual->GetIndexCount() } };
    visual->SubVisuals = { { visual->GetBBox(), 0, 0 }, { visual->GetBBox(), 27, 8 } };
    visual->SetStoredForm(isPacked, isPacked);
    CClassicBufferMemory buffer;
    CClassicArchive archive(buffer, CClassicArchive::Writes);
    visual->Archive(archive);
    return std::move(buffer.Bytes);
}

// Changes bytes of a valid file: two bytes of the input give the place, and one the value. A visual that still loads
// must survive the calls below, whether its vertices are in records or in a stream.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    static const std::vector<u8> s_Files[] = { MakeFile(false), MakeFile(true) };
    if (!size) return 0;
    std::vector<u8> file = s_Files[data[0] & 1];
    for (size_t i = 1; i + 2 < size; i += 3) file[(data[i] | data[i + 1] << 8) % file.size()] = data[i + 2];

    const CLogCapture quiet;
    CPlugVisualIndexedTriangles whole;
    CMwNodRef<CPlugVisualIndexedTriangles> visual = new CPlugVisualIndexedTriangles;
    CClassicBufferMemory buffer(std::move(file));
    CClassicArchive archive(buffer, CClassicArchive::Reads);
    try {
        visual->Archive(archive);
    } catch (const CClassicBufferException&) {
        return 0;
    }
    if (data[0] & 2) visual = CopyToStream(*visual);
    visual->ComputeBBox();
    visual->ComputeNormals();
    visual->ComputeTangents(0, true, true);
    visual->ComputeFaceCull();
    visual->InterpolateAtUv({ 0.5f, 0.5f }, 0);
    for (bool useTree : { false, true }) {
        SPlugVisualRay ray = { { 9, 1, 0 }, { -1, 0, 0 } };
        ray.UseTriangleTree = useTree;
        visual->RayIntersect(ray);
    }
    whole.AppendVisual({ visual.Get() });
    whole.AppendVisual({ visual.Get() });
    if (!whole.SubVisuals.empty()) whole.RemoveSubVisual(0);
    visual->TransformByLocation(GmIso4().SetDiagTrans({ -1, 1, 2 }, {}));
    return 0;
}
