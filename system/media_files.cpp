/*
 * Maps fixed numbers to the engine's own files and loads the objects in them on demand.
 * LoadMediaFids first resolves the paths on the resource drive into a table indexed by number,
 * without loading objects. LoadMediaNod then looks up an entry through GetMediaFid and returns its
 * object, loading it if necessary. A number that has no entry leads to null, not to an error.
 */
#include "system/media_files.h"

#include "system/archive_nod.h"
#include "system/engine.h"

// The engine's own files. Resource files refer to them by these numbers, which therefore never change.
constexpr u32 kMediaCount = 46;
// The numbers have gaps, such as 7, 8 and 35, whose entries stay null. Each Index must be below
// kMediaCount, because LoadMediaFids uses it without a check: a file with number 46 needs a larger
// count.
constexpr struct {
    u32 Index;
    const char* Path;
} kMediaFiles[] = {
    { 2, R"(Media\Texture\HotGrid.Texture.kvz)" },
    { 3, R"(Media\Texture\MeshDefault.Texture.kvz)" },
    { 4, R"(Media\Texture\NoBitmap.Texture.kvz)" },
    { 5, R"(Media\Font\Arial.Font.kvz)" },
    { 6, R"(Media\Texture\Light.Texture.kvz)" },
    { 9, R"(Media\Solid\Cube.Solid.Kvz)" },
    { 10, R"(Media\Solid\BrowsedShader.Solid.Kvz)" },
    { 11, R"(Media\Solid\Location.Solid.Kvz)" },
    { 12, R"(Media\Solid\Camera.Solid.Kvz)" },
    { 13, R"(Media\Solid\LightPoint.Solid.Kvz)" },
    { 14, R"(Media\Solid\LightDirectional.Solid.Kvz)" },
    { 15, R"(Media\Solid\LightFrustum.Solid.Kvz)" },
    { 16, R"(Media\Solid\Sound.Solid.Kvz)" },
    { 17, R"(Media\Solid\Music.Solid.Kvz)" },
    { 18, R"(Media\Solid\LinkPortal.Solid.Kvz)" },
    { 19, R"(Media\Solid\LinkPath.Solid.Kvz)" },
    { 20, R"(Media\Solid\LinkStreet.Solid.Kvz)" },
    { 22, R"(Media\Solid\Field.Solid.Kvz)" },
    { 23, R"(Media\Texture\CubeNormalsZPos.Texture.kvz)" },
    { 24, R"(Media\Texture\Arial.Texture.kvz)" },
    { 25, R"(Media\Texture\WhiteFlare1.Texture.kvz)" },
    { 26, R"(Media\Texture\RenderEnv2D1.Texture.kvz)" },
    { 27, R"(Media\Texture\RenderEnv2D2.Texture.kvz)" },
    { 28, R"(Media\Texture\RenderEnvCube1.Texture.kvz)" },
    { 32, R"(Media\ControlStyle\Default.ControlStyle.Kvz)" },
    { 33, R"(Media\Text\VHlsl\Common.VHlsl.txt)" },
    { 34, R"(Media\Text\PHlsl\Common.PHlsl.txt)" },
    { 36, R"(Media\Texture\Arrow.Texture.kvz)" },
    { 37, R"(Required\Camera.SuperTree.Kvz)" },
    { 38, R"(Required\LightSpot.SuperTree.Kvz)" },
    { 39, R"(Required\LightOmni.SuperTree.Kvz)" },
    { 40, R"(Required\LightDirectional.SuperTree.Kvz)" },
    { 41, R"(Required\Sprite1.Texture.kvz)" },
    { 42, R"(Required\preferences.kvz)" },
    { 43, R"(Required\Locator.Texture.kvz)" },
};

void CSystemEngine::LoadMediaFids()
{
    // Drops the entries of an earlier call. Without a resource drive the table still has its full
    // size, but holds only null entries.
    m_MediaFids.assign(kMediaCount, {});
    if (!m_Drives[Resource]) return;
    for (const auto& [index, path] : kMediaFiles) {
        m_MediaFids[index] = m_Drives[Resource]->GetOrCreateFidByPath(WidenLatin1(path));
        // Stores the number in the fid too, so that it can be found from the file as well as the
        // other way round.
        m_MediaFids[index]->ResourceIndex = index;
    }
}

CSystemFid* CSystemEngine::GetMediaFid(u32 index) const
{
    // Covers both kinds of unknown number: 4000 lies beyond the table, and 35 is a null entry
    // within it.
    return index < m_MediaFids.size() ? m_MediaFids[index].Get() : nullptr;
}

CMwNodRef<CMwNod> LoadMediaNod(u32 number)
{
    // Removes the mark: 0x40000021 becomes 0x21 = 33, the file Common.VHlsl.txt. A number without
    // the mark passes unchanged. The engine instance must already exist, because it is used
    // without a check.
    CSystemFid* const fid = CSystemEngine::s_Instance->GetMediaFid(number & ~kMediaNumberMark);
    if (!fid) return {};
    // An object that the fid already holds is returned as it is, so repeated calls share one
    // object while it stays loaded.
    return fid->Nod ? fid->Nod : CSystemArchiveNod::LoadNodFromFid(*fid);
}
