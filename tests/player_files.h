/*
 * Makes small skins, meshes and animations in code and saves them to the data folder, so that
 * tests can load players' bodies by path. Each nod is built in memory and passes through `Store`,
 * which returns the file entry that other resources then point to. Parts are therefore stored
 * before whatever refers to them, up to the root resource that the engine receives.
 */
#pragma once

#include "plug/anim/anim_file.h"
#include "plug/character/skinned_player_model.h"
#include "plug/character/skinned_player_resource.h"
#include "plug/engine.h"
#include "plug/file/block_compression.h"
#include "plug/file/file_dds.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/light.h"
#include "plug/resource.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "system/archive_nod.h"
#include "system/engine.h"

#include <gtest/gtest.h>

// Returns an image that is compressed in blocks, with one colour in its upper half and another below.
inline CMwNodRef<CPlugFileImg> MakeBlockImage(u32 upper, u32 lower, u32 width = 8, u32 height = 8, bool hasMips = true)
{
    CPlugFileImg plain;
    plain.SetPixels({ EPlugImgFormat::Bgra, 3, width, height }, {});
    // Row 0 is the bottom of the picture. In an 8 by 8 image, pixel 35 lies at column 3, row 4; as
    // 4 is not below 8 / 2, it gets `upper`, while rows 0 to 3 get `lower`.
    for (u32 i = 0; i < width * height; ++i)
        plain.SetPixel(i % width, i / width, i / width < height / 2 ? lower : upper);
    // The smaller images are computed from plain pixels, so this has to come before the
    // compression.
    if (hasMips) plain.BuildMips();
    const CMwNodRef<CPlugFileImg> image = new CPlugFileDds;
    EXPECT_TRUE(CompressToBlocks(plain, EPlugImgFormat::Bc1Dxt1, *image));
    return image;
}

// Stores files for players' bodies in the data folder. The constructor stores what all bodies share, StoreEvolution the
// mesh of one body, and StoreAnim its animations.
struct SPlayerBodyFiles {
    explicit SPlayerBodyFiles(CPlugEngine& engine)
    {
        const CMwNodRef<CPlugSkinnedPlayerResource> resource = new CPlugSkinnedPlayerResource;
        const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
        for (const auto& [name, file] : { std::pair("Diffuse", &resource->Image_DefaultBodyDiffuse),
                                          std::pair("Energy", &resource->Image_DefaultBodyEnergy),
                                          std::pair("TeamMask", &resource->Image_DefaultBodyTeamMask) }) {
            const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
            bitmap->SetImage(MakeBlockImage(0xFFFFFF, 0xFFFFFF));
            *file = Store(Widen(name) + u".dds", bitmap->Image.Get());
            shader->AddBitmapApply(bitmap, CPlugBitmapApply::Modulate, 0)->Name.SetName(name);
        }
        resource->Material_BodyAnimSkel_Diffuse_Energy_Specular_Normal =
            Store(u"Body.kvz", new CPlugMaterial(shader.Get()));
        resource->Material_BodyAnimSkel_Shield = Store(u"Shield.kvz", new CPlugMaterial);
        resource->Material_BodyAnimSkel_Teleport = Store(u"Teleport.kvz", new CPlugMaterial);
        resource->Light_BodyFakeShadow = Store(u"Shadow.kvz", new CPlugLight);
        const CMwNodRef<CPlugResource> all = new CPlugResource;
        all->SkinnedPlayer = Store(u"Player.kvz", resource.Get());
        engine.Resource = Store(u"All.kvz", all.Get());
    }

    CSystemFid* Store(const CFastStringInt& path, const CMwNodRef<CMwNod>& nod)
    {
        // A failed save marks the test as failed, but the function still goes on and returns the
        // entry that the nod has.
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(path, *nod, CSystemEngine::s_Instance->GetDataFolder()));
        return nod->Fid;
    }
    CSystemFid* StoreEvolution(const CFastStringInt& path, const char* material = "_TDSNEM_Body")
    {
        auto* const model = new CPlugSolid2Model;
        model->MaterialIds = { CMwId(material) };
        // The three entries are copies of one value, so they share a single visual, which has no
        // vertices.
        model->ShadedGeoms.assign(3, { .MaterialIndex = 0, .Visual = new CPlugVisualIndexedTriangles });
        model->LodDistances = { 1, 2, 3, 4, 5 };
        model->Skel = new CPlugSkel;
        // Each joint gets the index of the one before it, which makes a chain: RightForeArm gets 0
        // and RightHand gets 1. For Hips the count is still 0, and 0 - 1 as a u16 gives 0xFFFF.
        for (const char* joint : { "Hips", "RightForeArm", "RightHand" })
            model->Skel->AddJoint(CMwId(joint), u16(model->Skel->GetJointCount() - 1), {});
        // The sockets refer to joints by index: 0 is Hips and 2 is RightHand, in the order of the
        // loop above.
        model->Skel->Sockets = { { CMwId("Hat"), 0, {} }, { CMwId("WeaponMuzzle"), 2, {} } };
        model->Skel->UpdateDerived();
        model->Skel->Setup = CPlugSkelSetup::CreateStd(*model->Skel);
        return Store(path + u".Solid2.kvz", model);
    }
    void StoreAnim(const CFastStringInt& folder, bool hasBaseLayer = true)
    {
        auto* const anim = new CPlugAnimFile;
        anim->Graphs.emplace_back();
        // The stack refers to graph 0, the one just added. Without it, the file still holds a
        // graph but no stack names it.
        if (hasBaseLayer) anim->GraphStacks.push_back({ CMwId("Main"), { 0 } });
        Store(folder + u"\\Player.Anim.kvz", anim);
    }
};
