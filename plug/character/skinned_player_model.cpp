/*
 * Builds a player's body from the files of a skin. Load goes through the three stages of growth in
 * order: BuildEvolution loads a body and copies it, MakeMaterials and PrepareSkeleton fit out the
 * copy, and AddVariants adds the shield and teleport geometry. The first usable stage also
 * supplies the team hues and later fills the stages that failed. ListFaults then decides whether
 * the player is returned at all. The loaded source models are left unchanged, since the settings
 * are written to the copies.
 */
#include "plug/character/skinned_player_model.h"

#include "core/text/format.h"
#include "plug/anim/anim_file.h"
#include "plug/character/skinned_player_resource.h"
#include "plug/light.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/material.h"
#include "plug/shading/shader.h"

MW_CLASS_TABLE(CPlugSkinnedPlayerModel) = {
    .ClassId = 0x090D7000,
    .Factory = MwNew<CPlugSkinnedPlayerModel>,
    .Members = {
        FIELD_AS(Solid2Model_Evo0, Evolutions[0].Model),
        FIELD_AS(Solid2Model_Evo1, Evolutions[1].Model),
        FIELD_AS(Solid2Model_Evo2, Evolutions[2].Model),
        NODE(AnimFile, CPlugAnimFile),
    },
};

namespace {

using CFolders = std::span<CSystemFids* const>;
using SEvolution = CPlugSkinnedPlayerModel::SEvolution;

constexpr float kLodStep = 10;        // distance from one level of detail to the next
constexpr float kDetailDistance = 20; // up to this distance from the camera, feet find the ground and all joints move

// An empty reference gives null, so a light or material that the resource does not name is simply
// left out.
template <class T> CMwNodRef<T> LoadIfNamed(const FidNodRef<CMwNod>& file)
{
    return file.Fid ? LoadNodRefFromFid<T>(*file.Fid) : nullptr;
}

// Loads a file from the first folder that has it. Returns null if there is none, or if its header tells a newer version
// than `newestVersion`.
template <class T> CMwNodRef<T> LoadFirst(CFolders folders, std::string_view name, u32 newestVersion)
{
    // The search ends at the first folder that has the file. If that one is too new, an older file
    // in a later folder is not tried.
    CSystemFid* const file = FindFileInFolders(folders, Widen(name));
    if (!file) return {};
    // Stays 0 if the file has no such header chunk, so that file passes the version test.
    u32 version = 0;
    if (const auto header = file->OpenHeaderChunk(ClassIdOf<T>)) header->ReadAll(&version, sizeof version);
    return version <= newestVersion ? LoadNodRefFromFid<T>(*file) : nullptr;
}

// Fills Materials in step with MaterialIds, so one index fits both lists. Returns false as soon as
// one material cannot be made, which makes BuildEvolution give up the whole stage.
bool MakeMaterials(CPlugSolid2Model& model, const CPlugSkinnedPlayerResource& resource, CFolders folders)
{
    const std::vector<SLibraryMaterial> library = resource.GetLibraryMaterials();
    model.Materials.clear();
    for (const CMwId name : model.MaterialIds) {
        model.Materials.push_back(CreateMaterialFromLibrary(library, resource.GetDefaultTextures(), name, folders));
        if (!model.Materials.back()) return false;
    }
    // A geometry that points past the end of the list makes the body unusable. With 2 materials,
    // index 2 is refused.
    return std::ranges::all_of(model.ShadedGeoms,
                               [&](const auto& geom) { return geom.MaterialIndex < std::ssize(model.Materials); });
}

// Gives the copied model a skeleton of its own, so the changes below do not reach the source.
// Without a skeleton, MuzzleSocket stays -1 and RightHandJoint stays kNoJoint.
void PrepareSkeleton(SEvolution& evolution)
{
    if (!evolution.Source->Skel) return;
    const CMwNodRef<CPlugSkel> skel = evolution.Model->Skel = new CPlugSkel;
    skel->CopyFrom(*evolution.Source->Skel);
    const auto muzzle = std::ranges::find(skel->Sockets, CMwId("WeaponMuzzle"), &SPlugSkelSocket::Name);
    if (muzzle != skel->Sockets.end()) evolution.MuzzleSocket = s32(muzzle - skel->Sockets.begin());
    evolution.RightHandJoint = skel->GetJointIndex("RightHand");
    // The lines below read the source's Setup without a test of their own. They count on CopyFrom
    // giving the copy a Setup only if the source has one.
    if (!skel->Setup) return;

    // CPlugSkel::CopyFrom leaves out FootIKEnabled and FootIKConfig.
    skel->Setup->FootIKEnabled = evolution.Source->Skel->Setup->FootIKEnabled;
    skel->Setup->FootIKConfig = evolution.Source->Skel->Setup->FootIKConfig;
    // Has to follow the copying of FootIKConfig, which would otherwise put the source's distance
    // back.
    skel->Setup->FootIKConfig.FootIKEndLodZ = kDetailDistance;
    skel->LodDistance = kDetailDistance;
    // These joints and what hangs from them get level 1, to go with the LodDistance set above. A
    // skeleton may lack some of the names, and kNoJoint must not be used as an index into
    // JointLods.
    for (const char* name : { "RightForeArm", "LeftForeArm", "Neck", "LeftCalf", "RightCalf" }) {
        const u16 joint = skel->GetJointIndex(name);
        if (joint == kNoJoint) continue;
        skel->JointLods[joint] = 1;
        skel->SetSubtreeLod(CMwId(name), 1);
    }
}

// Builds the body for one stage of growth. Returns an empty SEvolution if the file of the body cannot be used, or if
// one of the body's materials cannot be made.
SEvolution BuildEvolution(u32 index, const CPlugSkinnedPlayerResource& resource, CFolders folders,
                          const CMwNodRef<CPlugLight>& fakeShadow)
{
    // File names count from 1 and stages from 0, so index 0 loads Player_1.Solid2.kvz.
    const auto source = LoadFirst<CPlugSolid2Model>(folders, Format("Player_%u.Solid2.kvz", index + 1), 2);
    if (!source) return {};
    SEvolution evolution = { source, new CPlugSolid2Model };
    CPlugSolid2Model& model = *evolution.Model;
    model.CopyFrom(*source);
    if (!MakeMaterials(model, resource, folders)) return {};

    // Keeps the number of levels but replaces the skin's own distances. Five levels get 10, 20,
    // 30, 40 and 50.
    for (u32 level = 0; level < model.LodDistances.size(); ++level)
        model.LodDistances[level] = kLodStep * float(level + 1);
    model.Kind = CPlugSolid2Model::kCharacter;
    model.Flags.HasCustomBox = model.Flags.CanHideGeoms = true;
    model.Flags.CanHideJoints = false;
    // Each body gets this same box, whatever its geometry: 1.75 wide and deep, 2 high, standing on
    // y = 0.
    model.CustomBox.SetMinMax({ -0.875f, 0, -0.875f }, { 0.875f, 2, 0.875f });
    if (fakeShadow) {
        // The light sits half a unit above the origin and points straight down.
        const GmIso4 location = { GmMat3().SetFromDir({ 0, -1, 0 }), { 0, 0.5f, 0 } };
        model.Lights.push_back({ CMwId("FakeShad"), location, fakeShadow, { 1, 1, 0 } });
    }
    PrepareSkeleton(evolution);
    return evolution;
}

// Adds a copy of the body in the shield's material and one in the teleport's, as far as `player` has these materials.
// The copies stay hidden until the game shows them.
void AddVariants(CPlugSolid2Model& model, const CPlugSkinnedPlayerModel& player)
{
    // Copied before the loop, because the loop appends to ShadedGeoms. It also keeps the teleport
    // variant from repeating the shield's geometry: 3 pieces become 6 and then 9, not 12.
    const std::vector<CPlugSolid2Model::SShadedGeom> body = model.ShadedGeoms;
    for (const auto& [material, name] :
         { std::pair(player.ShieldMaterial, "Shield"), std::pair(player.TeleportMaterial, "Teleport") }) {
        // A material that is already in the list gets no second set of copies, for example if
        // shield and teleport share one.
        if (!material || std::ranges::count(model.Materials, material)) continue;
        for (CPlugSolid2Model::SShadedGeom geom : body) {
            // This is the index that the material gets when it is appended after the loop, so the
            // order of the two steps matters.
            geom.MaterialIndex = s32(model.Materials.size());
            geom.IsVisible = false;
            model.ShadedGeoms.push_back(geom);
        }
        model.Materials.push_back(material);
        model.MaterialIds.emplace_back(name);
    }
}

// Looks only at the body's first material. If its mask, diffuse or energy image cannot be found,
// both hues stay kUnknown and no warning is given.
SPlugTeamHues FindTeamHues(const CPlugSolid2Model& model, const CSystemFid* defaultMask, CFastStringInt& messages)
{
    const CPlugShader* const shader = model.Materials.empty() ? nullptr : model.Materials[0]->GetShader();
    const auto imageOf = [&](const char* name) -> const CPlugFileImg* {
        const CPlugBitmapApply* sampler = shader ? shader->FindSampler(name) : nullptr;
        return sampler && sampler->Bitmap ? sampler->Bitmap->Image.Get() : nullptr;
    };
    const CPlugFileImg *mask = imageOf("TeamMask"), *diffuse = imageOf("Diffuse"), *energy = imageOf("Energy");
    if (!mask || !diffuse || !energy) return {};
    // The default mask only causes a warning. The hues are still computed with it.
    if (mask->Fid && &mask->Fid->GetMaster() == defaultMask)
        messages += u"Missing TeamMask file : team color won't be applied correctly";
    return ComputeTeamHues(*mask, *diffuse, *energy);
}

// An empty result means that the player can be used. Load has shared out the first usable stage by
// then, so either no stage is listed or all three are.
CFastString ListFaults(const CPlugSkinnedPlayerModel& player)
{
    CFastString faults;
    for (u32 i = 0; i < std::size(player.Evolutions); ++i)
        if (!player.Evolutions[i].Model) faults += Format("No evolution %u\r\n", i);
    if (!player.AnimFile)
        faults += "No anim file\r\n";
    else if (player.AnimFile->GraphStacks.empty() || player.AnimFile->GraphStacks[0].Graphs.empty())
        faults += "bad anim file, no base layer\r\n";
    return faults;
}

} // namespace

CMwNodRef<CPlugSkinnedPlayerModel> CPlugSkinnedPlayerModel::Load(CFolders searchPath, SOptions options,
                                                                 CFastStringInt& messages)
{
    CMwNodRef<CPlugSkinnedPlayerResource> resource = CPlugSkinnedPlayerResource::Get();
    // An empty resource takes the place of one that cannot be loaded, so the code below can use it
    // without testing for null.
    if (!resource) resource = new CPlugSkinnedPlayerResource;
    const CMwNodRef<CPlugSkinnedPlayerModel> player = new CPlugSkinnedPlayerModel;
    const auto fakeShadow = options.WithFakeShadow ? LoadIfNamed<CPlugLight>(resource->Light_BodyFakeShadow) : nullptr;
    if (options.WithShieldAndTeleport) {
        player->ShieldMaterial = LoadIfNamed<CPlugMaterial>(resource->Material_BodyAnimSkel_Shield);
        player->TeleportMaterial = LoadIfNamed<CPlugMaterial>(resource->Material_BodyAnimSkel_Teleport);
    }

    const SEvolution* first = nullptr;
    for (u32 i = 0; i < std::size(player->Evolutions); ++i) {
        SEvolution& evolution = player->Evolutions[i] = BuildEvolution(i, *resource, searchPath, fakeShadow);
        if (evolution.Model && !first) {
            first = &evolution;
            // Has to come before AddVariants. In a body without materials of its own, the shield's
            // would otherwise become Materials[0] and be searched for the textures.
            player->Hues = FindTeamHues(*first->Model, resource->Image_DefaultBodyTeamMask.Fid.Get(), messages);
        }
        if (evolution.Model) AddVariants(*evolution.Model, *player);
    }
    // Runs after the loop so that stages before the first usable one are filled too. If only
    // Player_2 exists, stages 0 and 2 refer to the same Model as stage 1.
    for (SEvolution& evolution : player->Evolutions)
        if (first && !evolution.Model) evolution = *first;
    player->AnimFile = LoadFirst<CPlugAnimFile>(searchPath, "Player.Anim.kvz", 1);

    const CFastString faults = ListFaults(*player);
    // `messages` may already hold the mask warning or text from the caller, so the faults start on
    // a new line.
    if (!faults.empty() && !messages.empty()) messages += u"\r\n";
    messages += Widen(faults);
    return faults.empty() ? player : nullptr;
}

CMwNodRef<CPlugSkinnedPlayerModel> CPlugSkinnedPlayerModel::LoadFromFolder(CSystemFids& folder, SOptions options,
                                                                           CFastStringInt& messages)
{
    // The span that Load receives refers to this local array, so it is valid only during the call.
    CSystemFids* const folders[] = { &folder };
    return Load(folders, options, messages);
}
