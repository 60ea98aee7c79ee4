/*
 * Tests loading the look of bodies from the program's data into a scene. The first load runs
 * before any file is stored and has to fail; then the test stores a model, a dummy body and a skin
 * archive, and loads again. The result is checked through its model handle, and its release has to
 * leave no handle behind.
 */
#include "scene/characters/bodies/body_vis_params.h"

#include "plug/anim/anim_file.h"
#include "scene/scene3d.h"
#include "tests/character_model.h"
#include "tests/installation.h"
#include "tests/write_zip.h"

// The program's data hold the character; the body and its animations come from the archive of its skin.
TEST(BodyVisParams, TheCharacterWearsItsDefaultSkin)
{
    CInstallation files;
    const CMwNodRef<CScene3d> scene = new CScene3d;
    scene->OnCreate();
    scene->CreateManager(ClassIdOf<CSceneMgrCharVis>);
    EXPECT_FALSE(CSceneBodyVisParams::LoadFromGameData(*scene));

    // What is stored under ":data:\" appears on the disk under "app/", from where the archive is
    // filled below. The returned fid lets the character refer to its dummy.
    const auto store = [&](const char16_t* path, const CMwNodRef<CMwNod>& nod) {
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(u":data:\\" + CFastStringInt(path), *nod));
        return nod->Fid;
    };
    const CMwNodRef<CPlugSkinnedPlayerModel> player = MakeCharVisModel()->SkinnedPlayerModel;
    store(u"Player_1.Solid2.kvz", player->Evolutions[0].Model.Get());
    store(u"Player.Anim.kvz", player->AnimFile.Get());
    const CMwNodRef<CPlugCharVisModel> character = new CPlugCharVisModel;
    // Evolution 1 serves as the dummy, while evolution 0 goes into the skin as the body.
    character->DummySkinnableFid = store(u"Dummy\\Player.Solid2.kvz", player->Evolutions[1].Model.Get());
    store(u"Projects\\Borrakvist\\CharParams\\Man.CharVisModel.Kvz", character.Get())->UnlinkNod();
    // The body is called Player_1 in the archive, the name under which LoadFromGameData enters the
    // dummy in the skin.
    files.Disk.Write("app/Projects/Borrakvist/GameCtnObjectInfo/Characters/ArenaPlayerDefaultSkin.zip",
                     ZipOf({ { "Player_1.Solid2.kvz", files.Disk.Read("app/Player_1.Solid2.kvz") },
                             { "Player.Anim.kvz", files.Disk.Read("app/Player.Anim.kvz") } }));

    CMwNodRef<CSceneBodyVisParams> params = CSceneBodyVisParams::LoadFromGameData(*scene);
    ASSERT_TRUE(params);
    const CPlugSkinnedPlayerModel* worn = params->ModelHandle->Model->SkinnedPlayerModel.Get();
    EXPECT_EQ(worn->Evolutions[0].Model->Skel->GetJointCount(), 42u);
    EXPECT_TRUE(params->ModelHandle->SkelBindings[0]);

    // Drops the test's reference, so `worn` must not be used from here on.
    params = nullptr;
    EXPECT_TRUE(CSceneGlobalMgrCharVis::Get().GetHandles().empty());
}
