/*
 * Saves the painting into the skin's file and loads it back from there. Both save commands end in
 * StartSavingOrShowRefusal, which either tells why the target cannot be written or starts the
 * routine Save. Save asks before it overwrites foreign changes, then calls Write, which draws the
 * pictures, puts them into the file and makes the painter go on with that file. m_Saving holds the
 * running routine, and the Skin of the session holds the content that was read last.
 */
#include "game/application/content/skins.h"
#include "game/application/ctn_app.h"
#include "game/application/files.h"
#include "game/application/translated.h"
#include "game/asset_editors/painter/session.h"
#include "game/map/catalog/article.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/dialog_answers.h"
#include "hms/view/paint_device.h"
#include "plug/skin/game_skin.h"
#include "system/packs/shown_content.h"
#include "system/paths.h"

void CGameCtnPainter::SaveSkin()
{
    // A click is ignored while an earlier save, or its dialog, is still running.
    if (!m_Session || !m_Saving.IsIdle()) return;
    // Forgets the answers of an earlier SaveSkinAs. Otherwise its IsDds would still decide the
    // format of the texture in Write.
    m_SaveAs = {};
    CSystemFid* const file = m_Skin->GetFid();
    // The player may have removed the file. Then the skin is saved to a new one with the same name.
    StartSavingOrShowRefusal(file ? file : GetFileForSkin(*m_Article, *m_Skin, PathGetFileName(m_Skin->Name)));
}

void CGameCtnPainter::SaveSkinAs()
{
    if (!m_Session || !m_Saving.IsIdle()) return;
    // The painter is passed as an argument instead of being captured: a coroutine keeps its
    // arguments, but the lambda with its captures is gone after this statement.
    m_Saving.Start([](CGameCtnPainter* self) -> CMwRoutine {
        self->m_SaveAs = co_await AskSaveAs(self->m_Menus.Get(), self->m_Article, self->m_Skin);
        self->SaveSkinAs_OnOk();
    }(this));
}

void CGameCtnPainter::SaveSkinAs_OnOk()
{
    // The session is tested again, because it may have ended while the dialog was open.
    if (m_Session && m_SaveAs.File) StartSavingOrShowRefusal(m_SaveAs.File.Get());
}

void CGameCtnPainter::StartSavingOrShowRefusal(CSystemFid* target)
{
    // A missing target gets the same message as a write-protected one. It is tested first, because
    // the other tests dereference it.
    const char16_t* refusal = nullptr;
    if (!target || IsWriteProtected(*target))
        refusal = u"File is read-only";
    else if (IsPack(*target))
        refusal = u"You cannot save to a pack.";
    if (refusal)
        m_Menus->BasicDialogs->DoMessage(Translated(refusal), u"OK");
    else
        m_Saving.Start(Save(target));
}

// `target` is a counted reference held by the coroutine, so the file stays alive across each
// `co_await`.
CMwRoutine CGameCtnPainter::Save(CMwNodRef<CSystemFid> target)
{
    const CMwNodRef<CGameDialogs> dialogs = m_Menus->BasicDialogs;
    // Only the skin's own file can hold changes that would be lost unnoticed. For another target,
    // or an unreadable file, `inFile` stays empty and no question is asked.
    const auto inFile =
        target == m_Skin->GetFid() ? ReadSkin(*m_Skin, m_Article->GameSkin->PainterTextureName) : std::nullopt;
    const bool isNewer = inFile && inFile->Bytes != m_Session->Skin.Bytes;
    if (isNewer && !co_await AskToOverwriteExternalChanges(dialogs, target->FileName)) co_return;
    SResult saved;
    {
        // The block destroys `wait` before a failure is shown below.
        const CShownDialog wait(*dialogs, dialogs->DoMessage(Translated(u"Please wait..."), {}));
        co_await NextFrame(); // shows the message before `Write` keeps the program busy
        saved = Write(*target);
    }
    if (saved)
        m_IsModified = false;
    else
        co_await ShowMessage(dialogs, Translated(u"Could not save file.", saved.Why));
}

// Reads the skin's file again, because another program may have changed it. Saving replaces only the texture and the
// icon, and keeps the other files in the skin. If the file cannot be read, what was read before stays.
void CGameCtnPainter::ReadSkinFile()
{
    std::optional<SSkinContent> skin = ReadSkin(*m_Skin, m_Article->GameSkin->PainterTextureName);
    if (skin) m_Session->Skin = std::move(*skin);
}

static SSkinPicture Encode(const CPlugFileImg& picture, CFastStringInt path, bool becomesDds)
{
    // A DDS stays a DDS, and other formats become TGA unless `becomesDds` is set: "Icon.png" turns
    // into "Icon.tga". WriteSkin ignores extensions when it looks for the picture to replace.
    const bool isDds = becomesDds || StringIntEndsWithNoCase(path, ".dds");
    PathRemoveLastExtension(path);
    return { path + (isDds ? u".dds" : u".tga"), EncodeSkinPicture(picture, isDds) };
}

SResult CGameCtnPainter::Write(CSystemFid& target)
{
    CPlugBitmap& painted = *m_Session->Surfaces.Target.Bitmap;
    // Comes before ReadBackBitmap, so that the saved texture contains the filled gutter.
    m_Session->Gutter.Fill(m_Session->Surfaces.Target, *m_Session->Canvas.UnwrappedSolid);
    const CMwNodRef<CPlugFileImg> icon = m_Session->Icon.Draw(*m_Session->Scene->Mobil->GetTree());
    if (!icon || !m_Session->Device.ReadBackBitmap(painted))
        return { u"There is no display to take the picture from." };

    // Reads the skin that is being painted, which need not be `target`. After SaveSkinAs, the new
    // file thus gets the other files of the former skin.
    ReadSkinFile();
    const SSkinContent& skin = m_Session->Skin;
    const SSkinPicture pictures[] = { Encode(*painted.Image, skin.Texture, m_SaveAs.IsDds),
                                      Encode(*icon, skin.Icon, false) };
    if (SResult written = WriteSkin(skin, target, pictures); !written) return written;

    OnSkinReplaced(target);
    m_Skin = &GetPackDescAndRemoveUrl(*CSystemPackManager::s_Instance, target);
    m_Article->AddSkin(*m_Skin);
    InstallSkinFile(*m_Menus->App, target, m_Skin.Get());
    // Now reads the file just written. Without this, the next Save would take the painter's own
    // changes for those of another program.
    ReadSkinFile();
    m_Session->Screen->ShowSkin(m_Article->GameSkin->GetSkinName(m_Skin.Get()));
    LoadTexture();
    return {};
}

// Replaces the painting by the texture in the skin's file, which another program may have changed.
void CGameCtnPainter::ReloadSkin()
{
    if (!m_Session) return;
    // Must come before LoadTexture, which would otherwise get the image that is already loaded.
    if (CSystemFid* const file = m_Skin->GetFid(); file && file->Exists()) OnSkinReplaced(*file);
    ReadSkinFile();
    LoadTexture();
    m_LastFill.reset();
}

void CGameCtnPainter::LoadTexture()
{
    const CMwNodRef<CPlugFileImg> image = LoadSkinImage(*m_Skin, m_Article->GameSkin->PainterTextureName);
    // Without an image, the current painting stays.
    if (!image) return;
    CMwNodRef<CPlugBitmap> stored = image->Bitmap;
    if (!stored) {
        stored = new CPlugBitmap;
        stored->SetImage(image);
    }
    m_Session->Surfaces.Load(*stored);
}
