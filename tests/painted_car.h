/*
 * Builds a car that can be painted without real game data: textures, material and body are
 * generated, written to the test's disk and loaded back through the file tree. The constructor
 * first prepares the painter's materials and then the car, and makes CPaintingViewport the game's
 * device, so that results can be read as pixels. Tests then add skins with WriteSkin, usually from
 * the zip that Skin makes.
 */
#pragma once

#include "game/asset_editors/painter/painter.h"
#include "game/map/catalog/catalog.h"
#include "game/map/object_info.h"
#include "game/menus/painter_setting.h"
#include "game/resources.h"
#include "plug/shading/gpu/file_psh.h"
#include "plug/shading/material.h"
#include "plug/skin/game_skin.h"
#include "plug/vehicle/vehicle_vis_model.h"
#include "system/packs/pack_manager.h"
#include "tests/car_scene.h"
#include "tests/car_solids.h"
#include "tests/game_menus.h"
#include "tests/painting_viewport.h"
#include "tests/write_zip.h"

// A game with one car, whose body is a square, and what the painter needs to paint skins for this car.
struct SPaintedCar : SGameMenus {
    static constexpr u32 kSize = 4; // width and height of the car's texture

    SPaintedCar()
    {
        Game->Viewport = &Device;
        SetUpPainterResources();
        SetUpCar();
    }
    // Device is destroyed before the base class, whose game would otherwise keep a pointer to it.
    ~SPaintedCar() { Game->Viewport = &Viewport; }

    // Returns an uncompressed picture of one colour.
    static std::string Tga(u32 argb, u32 size = kSize)
    {
        // A TGA header has 18 bytes. Type 2 means uncompressed true colour, at 32 bits per pixel.
        // Only the low bytes of width and height are written, so `size` must stay below 256. With
        // kSize the file has 18 + 4 * 4 * 4 = 82 bytes.
        std::string file(18, '\0');
        file[2] = 2, file[16] = 32;
        file[12] = file[14] = char(size);
        // Pixels are stored as blue, green, red, alpha: 0xFF102030 becomes 30 20 10 FF.
        for (u32 i = 0; i < size * size; ++i)
            for (const u32 shift : { 0, 8, 16, 24 }) file += char(argb >> shift);
        return file;
    }
    static std::string Skin(u32 argb)
    {
        return ZipOf({ { "Diffuse.tga", Tga(argb) }, { "Icon.tga", Tga(0xFF000000) }, { "Readme.txt", "mine" } });
    }

    CSystemPackDesc& WriteSkin(const std::string& name, const std::string& content)
    {
        Disk.Write("user/Skins/Vehicles/Car/" + name, content);
        CSystemFids* const folder =
            CSystemEngine::s_Instance->GetUserFolder()->GetFolderByPath(u"Skins\\Vehicles\\Car");
        // Browsing comes after the writing, so that the folder knows the new file when it is
        // looked up.
        folder->Browse(false);
        CSystemPackDesc& skin = CSystemPackManager::s_Instance->GetPackDescForFid(*folder->GetFidByPath(Widen(name)));
        Car->AddSkin(skin);
        return skin;
    }
    // The samplers get names but no pictures yet. Their order matters, because CPaintingViewport
    // reads the first two by index when it draws a shader over a picture.
    static CMwNodRef<CPlugMaterial> NewMaterial(const char* program, std::initializer_list<const char*> samplers)
    {
        const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
        for (const char* name : samplers) shader->AddBitmapApply({}, CPlugBitmapApply::Replace, 0)->Name = CMwId(name);
        const CMwNodRef<CPlugFilePsh> file = new CPlugFilePsh;
        file->Text = program;
        shader->SetPassPixelShader(0, file.Get());
        return new CPlugMaterial(shader.Get());
    }
    void SetUpPainterResources()
    {
        const CMwNodRef<CGameResources> resources = new CGameResources;
        CGameCtnPainterSetting& setting = *(resources->PainterSetting = new CGameCtnPainterSetting);
        // The constants are named only in these program texts. CPaintingViewport looks for
        // `FillColor` to fill a whole picture and for `ToModulate` to colour a solid, so renaming
        // one changes what it draws.
        setting.MaterialPaint.Nod = NewMaterial("ps_2_0\n// LoadFx(ToModulate, c0, 1, 1, 1, 1)\n",
                                                { "Diffuse", "SubObject", "Sticker", "Fading" });
        setting.MaterialFillColor.Nod = NewMaterial("ps_2_0\n// LoadFx(FillColor, c0, 1, 1, 1, 1)\n", { "Diffuse" });
        setting.MaterialLayerBlend.Nod =
            NewMaterial("ps_2_0\n// LoadFx(FillAlpha, c0, 1, 1, 1, 1)\n", { "Layer", "Diffuse" });
        setting.BitmapBrushFade.Nod = setting.BitmapStickerFade.Nod = new CPlugBitmap;
        Game->SetResources(resources.Get());
    }
    // Makes the car. The car's paint has to be a file, because the paint is loaded anew for each skin.
    void SetUpCar()
    {
        Disk.Write("app/GameData/Diffuse.tga", Tga(0xFF808080));
        CSystemFids* const folder = CSystemEngine::s_Instance->GetDataFolder();
        const auto save = [&](const char16_t* name, const CMwNodRef<CMwNod>& nod) {
            CSystemArchiveNod::SaveNodToFile(name, *nod, folder);
        };
        const CMwNodRef<CPlugBitmap> paint = new CPlugBitmap;
        folder->Browse(false);
        // The image comes from the file, not from memory, because the skin's entry below needs its
        // Fid.
        paint->SetImage(LoadNodRefFromFid<CPlugFileImg>(*folder->GetFidByPath(u"Diffuse.tga")));
        const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
        shader->AddBitmapApply(paint, CPlugBitmapApply::Replace, 0);
        save(u"Paint.Material.Kvz", new CPlugMaterial(shader.Get()));
        const CMwNodRef<CPlugVisualIndexedTriangles> square = new CPlugVisualIndexedTriangles;
        square->SetVertexCount(4);
        square->AddTexCoordLayer();
        const auto uvs = square->FindVertexData<GmVec2>(TexCoordUsage(0));
        // The corners are (0,0), (1,0), (0,1) and (1,1), with the same values as position and
        // texture coordinate, so the square shows the whole texture exactly once. The two
        // triangles share the edge between corners 1 and 2.
        for (u32 i = 0; i < 4; ++i) {
            uvs[i] = { float(i % 2), float(i / 2) };
            square->GetVertexArray()[i] = { { uvs[i].x, uvs[i].y, 0 }, { 0, 0, -1 }, {} };
        }
        square->GetIndices() = { 0, 1, 2, 2, 1, 3 };
        square->SetStoredForm(true);
        // Has to follow the loop, because the box is computed from the positions set there.
        square->ComputeBBox();
        save(u"Body.Solid.Kvz", MakeCarSolid({ { "sBody", square } }).Get());
        const CMwNodRef<CPlugVehicleVisModel> look = new CPlugVehicleVisModel;
        look->VisModelShared = new CPlugVehicleVisModelShared;
        // The material is loaded from its file instead of reusing the object saved above, so that
        // it belongs to a file that can be loaded again.
        look->VisModelShared->Look.MaterialSkin =
            LoadNodRefFromFid<CPlugMaterial>(*folder->GetFidByPath(u"Paint.Material.Kvz"));
        for (auto& solid : look->DefaultVisGeomSolids) solid = folder->GetFidByPath(u"Body.Solid.Kvz");

        const SGameCtnIdentifier ident = { CMwId("Car"), CMwId("Vehicles"), kMakerId };
        Info->Ident = Car->Ident = ident;
        Info->ObjectInfoType = EObjectInfoType::Vehicle;
        Info->PhyModel = new STestCarModel;
        Info->VisModel = look.Get();
        Info->Skin = Car->GameSkin = new CPlugGameSkin;
        // The entry's name has to match PainterTextureName, and the Diffuse.tga that Skin puts
        // into its zips. DirName is likewise the folder below Skins where WriteSkin puts its
        // files.
        Info->Skin->AddEntry(paint->Image->Fid, "Diffuse", ClassIdOf<CPlugFileImg>);
        Info->Skin->DirName = "Vehicles\\Car";
        Info->Skin->PainterTextureName = "Diffuse";
        Info->Skin->PainterSceneId = "Garage";
        // No such file is written. The entry in the tree carries Info itself, which connects the
        // article to the object.
        Car->CollectorFid = &CSystemEngine::s_Instance->GetDataFolder()->AddFid(u"Car.ObjectInfo.Kvz");
        Car->CollectorFid->AttachNod(*Info);
        // The chapter takes its collection from the car's own identifier, so the two agree if the
        // identifier is changed.
        const auto chapter = CGameCtnChapter::CreateForCollectionId(ident.Collection);
        chapter->AddArticleSorted(*Car);
        Game->GlobalCatalog->Chapters.push_back(chapter);
    }

    CPaintingViewport Device;
    const CMwNodRef<CGameCtnObjectInfo> Info = new CGameCtnObjectInfo;
    const CMwNodRef<CGameCtnArticle> Car = new CGameCtnArticle;
};
