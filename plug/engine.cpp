#include "plug/engine.h"

#include "plug/file/file_png.h"
#include "plug/font/font.h"
#include "plug/resource.h"
#include "system/fid_parameters.h"
#include "system/file_kinds.h"
#include "system/media_files.h"
#include "system/text_form.h"

// The kinds of files by the ends of their names. The table also names classes that this program cannot read yet,
// because a file must know its class before it is loaded.
static const CSystemFileKindRegistration s_FileKinds[] = {
    { ".txt", ClassIdOf<CPlugFileText> },
    { ".xml", ClassIdOf<CPlugFileText> },
    { ".Script.txt", ClassIdOf<CPlugFileTextScript> },
    { ".VHlsl.txt", ClassIdOf<CPlugFileVHlsl> },
    { ".PHlsl.txt", ClassIdOf<CPlugFilePHlsl> },
    { ".Psh.txt", ClassIdOf<CPlugFilePsh> },
    { ".dds", ClassIdOf<CPlugFileDds> },
    { ".tga", ClassIdOf<CPlugFileTga> },
    { ".jpg", ClassIdOf<CPlugFileJpg> },
    { ".jpeg", ClassIdOf<CPlugFileJpg> },
    { ".png", ClassIdOf<CPlugFilePng> },
    { ".webp", 0x0910A000 },
    { ".hdr", 0x0910B000 },
    { ".exr", 0x090AD000 },
    { ".obj", ClassIdOf<CPlugFileModelObj> },
    { ".3ds", ClassIdOf<CPlugFileModel3ds> },
    { ".dae", ClassIdOf<CPlugFileModelCollada> },
    { ".fbx", ClassIdOf<CPlugFileModelFbx> },
    { ".wav", ClassIdOf<CPlugFileWav> },
    { ".ogg", ClassIdOf<CPlugFileOggVorbis> },
    { ".mux", ClassIdOf<CPlugFileOggVorbis> },
    { ".bik", 0x0905F000 },
    { ".avi", 0x0905F000 },
    { ".zip", ClassIdOf<CPlugFileZip> },
    { ".pak", ClassIdOf<CPlugFilePack> },
    { ".Pack.Kvz", ClassIdOf<CPlugFilePack> },
};

// The three class ids are those of bitmap fonts, image files and sound files. Files of these classes load in the same
// way whatever the current CSystemFidParameters are.
void CPlugEngine::OnRegistered()
{
    for (u32 classId : { 0x0904E000, 0x09025000, 0x09030000 })
        CSystemFidParameters::s_ClassesWithoutParameters.push_back(classId);
    g_ClassesLoadableFromXml.push_back(ClassIdOf<CPlugBitmapHighLevel>);
}

static CPlugEngine* FindEngine()
{
    const CMwEngineMain* const engines = CMwEngineMain::s_Instance;
    return engines ? dynamic_cast<CPlugEngine*>(engines->GetEngine(CPlugEngine::kId)) : nullptr;
}

CMwNod* CPlugEngine::GetDefaultSpritePicture()
{
    return FindEngine() ? FindEngine()->DefaultSpritePicture.GetOrLoad() : nullptr;
}
CPlugFileImg* CPlugEngine::GetStartUpPicture()
{
    return FindEngine() ? FindEngine()->StartUpPicture.GetOrLoad() : nullptr;
}
CPlugResource* CPlugEngine::GetResource() { return FindEngine() ? FindEngine()->Resource.GetOrLoad() : nullptr; }

CMwNodRef<CPlugFont> CPlugEngine::LoadDefaultFont()
{
    constexpr u32 kArial = kMediaNumberMark + 5;
    CPlugResource* const resource = GetResource();
    const bool isNamed = resource && resource->EditFont_Default;
    const CMwNodRef<CMwNod> font = isNamed ? resource->EditFont_Default.GetOrLoad() : LoadMediaNod(kArial);
    return NodAs<CPlugFont>(font.Get());
}
