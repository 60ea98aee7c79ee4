/*
 * Saves the decals held by the brush as one named file and puts that file into the inventory.
 * AskSaveMacroDecals checks that there are decals and an icon picture, then opens a dialog whose
 * OK calls SaveBrushGroup, which passes on to SaveMacroDecals. The typed name travels between them
 * in MacroDecalsEditor_Text.
 */
#include "game/map/catalog/macro_decals.h"
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/current_game.h"
#include "game/map/catalog/catalog.h"
#include "game/map/catalog/collection.h"
#include "game/map/document/challenge.h"
#include "game/map_editor/block_editor/icon_capture.h"
#include "game/map_editor/decals/editor_decals.h"
#include "game/map_editor/decals/map_decals.h"
#include "game/map_editor/editor_common.h"
#include "game/menus/dialogs.h"
#include "system/archive_nod.h"
#include "system/paths.h"

void AskSaveMacroDecals(CGameCtnEditorCommon& editor)
{
    if (!editor.EditorDecals || editor.EditorDecals->BrushPlace->GroupDecals.empty())
        return editor.ShowMessage(u"No decals selected!");
    if (!editor.MacroDecalsIconPicture) return editor.ShowMessage(u"No screenshot available. Take one first!");
    if (!editor.App || !editor.App->BasicDialogs) return;
    editor.MacroDecalsEditor_Text.clear();
    // Member gives the field as a string, so a rename of MacroDecalsEditor_Text must be repeated
    // here by hand.
    editor.App->BasicDialogs->DoAskString(
        { .Message = u"Enter a name for the new decal (will be used as a filename too):",
          .Owner = &editor,
          .Member = "MacroDecalsEditor_Text",
          .OnOk = { *editor.EditorDecals, &CGameCtnEditorDecals::SaveBrushGroup } });
}

// Stop() sets m_MapEditor to null, so an OK that arrives after the tool has ended saves nothing.
void CGameCtnEditorDecals::SaveBrushGroup()
{
    if (m_MapEditor) SaveMacroDecals(*m_MapEditor);
}

void CancelSavingMacroDecals(CGameCtnEditorCommon& editor)
{
    if (editor.App && editor.App->BasicDialogs) editor.App->BasicDialogs->HideDialogs();
}

// Adds a file of decals to the inventory, and to the catalogue of the environment.
static void OfferMacroDecals(CGameCtnEditorCommon& editor, CSystemFid& file)
{
    CGameCtnCollection& collection = *editor.Challenge->Collection;
    const CMwNodRef<CGameCtnArticle> article = CGameCtnArticle::CreateFromFid(file);
    const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
    // Without a catalogue, or a chapter for this collection, the article still enters the
    // collection's own list below. The screen is told last, when both lists are up to date.
    if (CGameCtnChapter* const chapter = catalog ? catalog->FindChapterByCollection(collection.CollectionId) : nullptr)
        chapter->AddArticleSorted(*article);
    collection.ArticleMacroDecalsList.push_back(article);
    if (editor.EditorInterface) editor.GetScreen()->OnArticlesChanged();
}

void SaveMacroDecals(CGameCtnEditorCommon& editor)
{
    // The name "Rust" gives the file "Rust.MacroDecals.Kvz", while Ident and Name below take just
    // "Rust".
    const CFastStringInt name = editor.MacroDecalsEditor_Text, fileName = name + u".MacroDecals.Kvz";
    const CGameCtnCollection* const collection = editor.Challenge->Collection.Get();
    CSystemFids *const folder = collection ? collection->FolderMacroDecals.Get() : nullptr,
                       *const models = collection ? collection->FolderDecalModels.Get() : nullptr;
    if (!folder || !models || !editor.EditorDecals || !editor.MacroDecalsIconPicture) return;
    // The empty name needs its own test, because fileName then still holds the suffix and is not
    // empty.
    if (name.empty() || !IsSingleName(fileName) || !HasOnlyLegalChars(fileName))
        return editor.ShowMessage(u"Invalid filename");
    // An existing file is not replaced; the user has to enter another name.
    if (folder->GetFidByPath(fileName)) return editor.ShowMessage(u"A MacroDecal with this filename already exists");

    const CMwNodRef<CGameCtnMacroDecals> decals = new CGameCtnMacroDecals;
    // ApplyCurrentDecal reads the decals back with this same model folder.
    decals->DecalSet.SetDecals(editor.EditorDecals->BrushPlace->GroupDecals, {}, *models);
    decals->Ident = { CMwId(ToUtf8(name)), collection->CollectionId, kMakerId };
    decals->Name = name;
    decals->PageName = "New Macro Decals";
    decals->CatalogPosition = 1000;
    decals->IconCache = MakeIcon(*editor.MacroDecalsIconPicture);
    // A failed save returns before the picture is dropped, so the user can try again with the same
    // screenshot. After a successful one, AskSaveMacroDecals asks for a new picture.
    if (const SResult saved = CSystemArchiveNod::SaveNodToFile(fileName, *decals, folder); !saved)
        return editor.ShowMessage(Translated(u"Could not save the decals.", saved.Why), false);
    editor.MacroDecalsIconPicture = nullptr;
    if (CSystemFid* const file = folder->GetFidByPath(fileName)) OfferMacroDecals(editor, *file);
}
