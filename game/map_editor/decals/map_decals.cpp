/*
 * Connects the decal tool to the map editor's scene, map and inventory. Start loads the models,
 * enters the tool and, if the map's decals are to be edited, makes the stage's layer the edited
 * set; Pause stores that layer in the map, and Stop pauses before it leaves. Between them, Update
 * runs each frame's work. Choices flow both ways: ApplyCurrentDecal gives the selected article to
 * the brush, and SelectInInventory selects the article of a decal picked in the scene.
 */
#include "game/map_editor/decals/map_decals.h"

#include "game/map/catalog/collection.h"
#include "game/map/catalog/decal_set.h"
#include "game/map/catalog/macro_decals.h"
#include "game/map/document/challenge.h"
#include "game/map_editor/cursor/picking.h"
#include "game/map_editor/decals/editor_decals.h"
#include "game/map_editor/decals/templates.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/interface/editor_interface.h"
#include "game/map_editor/interface/inventory.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/map_stage.h"
#include "input/keys.h"
#include "plug/file/bitmap.h"
#include "scene/decals/decals_manager.h"
#include "scene/scene3d.h"
#include "system/archive_nod.h"

// The decal editor as a tool of the map editor. Painted decals reach the map itself when the tool stops or pauses.

static CSystemFids* GetModelFolder(const CGameCtnEditorCommon& editor)
{
    const CGameCtnCollection* const collection = editor.Challenge ? editor.Challenge->Collection.Get() : nullptr;
    return collection ? collection->FolderDecalModels.Get() : nullptr;
}

static CMapStage* GetStage(const CGameCtnEditorCommon& editor)
{
    return editor.GameScene ? editor.GameScene->Stage.get() : nullptr;
}

void CGameCtnEditorDecals::Start(CGameCtnEditorCommon& editor)
{
    CSystemFids* const folder = GetModelFolder(editor);
    CFastBuffer<FModel> models;
    // Files that fail to load are left out, and without a folder the tool starts with no models
    // from files.
    if (folder)
        for (CSystemFid* const file : folder->GetAllChildFidByClassId(ClassIdOf<CPlugDecalModel>))
            if (const auto model = LoadNodRefFromFid<CPlugDecalModel>(*file)) models.push_back(model);
    Enter({ .Scene = editor.GameScene ? editor.GameScene->GetScene() : nullptr,
            .View = GetMouseView(editor),
            .Models = std::move(models),
            .ModelFolder = folder,
            .OnPicked = [this](const SBitmapDecal& decal) { SelectInInventory(decal); } });
    m_MapEditor = &editor;
    ShowDecalsInInventory(editor);
    // This reaches the tool through editor.EditorDecals, not through `this`, so that field must be
    // set before Start is called, or no decal is selected.
    ApplyCurrentDecal(editor);
    CMapStage* const stage = GetStage(editor);
    // The flag is only ever switched on here: once the tool was started with left Ctrl held, later
    // starts edit the map's decals without the key, as long as the flag stays set.
    editor.EditsMapDecals |= IsDown(SInputKey("LCONTROL"));
    if (!stage || !DecalsMgr || !editor.EditsMapDecals) return;
    // The map's decals may use models that the folder did not give, so these are added before the
    // set is shown.
    for (const FModel& model : editor.GameScene->ChallengeDecals_Models) AddModel(model);
    // The stage owns the layer, and the tool gets a plain pointer to it. A layer that exists is
    // kept, with its decals.
    if (!stage->Decals) stage->Decals = DecalsMgr->CreateLayer(0);
    SetDecalSet(stage->Decals.get());
}

void CGameCtnEditorDecals::Stop()
{
    // Pause needs m_MapEditor and m_DecalSet to store the decals, so it comes before both are
    // given up.
    Pause();
    Leave();
    m_MapEditor = nullptr;
}

void CGameCtnEditorDecals::Pause()
{
    // The edition mode ends even if there is nothing to store.
    SetEditionMode(EMode::None);
    const CMapStage* const stage = m_MapEditor ? GetStage(*m_MapEditor) : nullptr;
    CSystemFids* const folder = m_ModelFolder.Get();
    // Only the stage's own layer is stored; a set that is not the map's is left alone. IsDirty is
    // cleared at the end, so pausing twice without an edit between stores once.
    if (!stage || !m_DecalSet || m_DecalSet != stage->Decals.get() || !IsDirty || !folder) return;
    SGameCtnDecalSet stored;
    stored.SetDecals(m_DecalSet->GetBitmapDecals(), {}, *folder);
    CGameCtnChallenge& map = *m_MapEditor->Challenge;
    map.DecalsData.assign(stored.DecalData.begin(), stored.DecalData.end());
    map.IsModified = true; // IsCourseModified stays as it is, because decals do not change how the map is driven
    // The data goes to the map but the models go to the scene, where Start finds them again.
    m_MapEditor->GameScene->ChallengeDecals_Models.assign(stored.DecalModels.begin(), stored.DecalModels.end());
    IsDirty = false;
}

void CGameCtnEditorDecals::Update(const SEditorHelperDrawContext& context)
{
    UpdateFrame(context.TimeMs, context.Scene);
    // Copied after UpdateFrame, so that the editor shows the text of this frame.
    if (m_MapEditor) m_MapEditor->StatusText = StatusText;
}

// Decals in the inventory.

// Returns the editor's screen, or null if the screen is no CGameCtnEditorCommonInterface.
static CGameCtnEditorCommonInterface* GetInterface(const CGameCtnEditorCommon& editor)
{
    return dynamic_cast<CGameCtnEditorCommonInterface*>(editor.EditorInterface.Nod());
}

static SGameCtnIdentifier GetPageIdent(const CGameCtnChallenge& map, CMwId picture)
{
    // The picture's id comes first because SelectInInventory compares Ident.Id with the id of a
    // decal.
    return { picture, map.Collection->CollectionId, CMwId("DecalPageHackId") };
}

void ShowDecalsInInventory(CGameCtnEditorCommon& editor)
{
    CSystemFids* const folder = GetModelFolder(editor);
    CGameCtnEditorCommonInterface* const screen = GetInterface(editor);
    if (!screen || !folder) return;
    auto& articles = editor.Challenge->Collection->ArticleDecalList;
    // The list belongs to the collection and is filled only while empty, so later calls show the
    // same articles again, without model files added since.
    if (articles.empty())
        for (CSystemFid* const file : folder->GetAllChildFidByClassId(ClassIdOf<CPlugDecalModel>)) {
            const auto model = LoadNodRefFromFid<CPlugDecalModel>(*file);
            if (!model || model->Flags.IsObsolete) continue;
            // The page is the file name up to its first dot: "Signs.Decal.Kvz" gives "Signs". A
            // name without a dot is taken whole.
            const CFastString page = ToUtf8(file->FileName.substr(0, file->FileName.find(u'.')));
            for (const SDecalTemplate& picture : GetDecalTemplates(*model)) {
                const auto article =
                    CGameCtnArticle::CreateFromIdent(file, GetPageIdent(*editor.Challenge, picture.Id), page);
                article->Name = FromUtf8(picture.Id.GetText());
                // Takes the first bitmap that exists: the model's icon, then its diffuse picture,
                // then its sprite, which may be null as well.
                CPlugBitmap* const icon = model->Icon       ? model->Icon.Get()
                                          : model->DiffuseA ? model->DiffuseA.Get()
                                                            : model->SpriteBitmap3d.Get();
                article->SetBitmapIcon(icon, picture.Id);
                articles.push_back(article);
            }
        }
    screen->ShowDecals(articles);
}

// Selects the picture of a decal in the inventory. The model must be the same, too, because models may have pictures of
// the same name.
void CGameCtnEditorDecals::SelectInInventory(const SBitmapDecal& decal)
{
    CGameCtnEditorCommonInterface* const screen = m_MapEditor ? GetInterface(*m_MapEditor) : nullptr;
    if (!screen || !screen->GetInventory() || !decal.Model) return;
    for (const auto& article : m_MapEditor->Challenge->Collection->ArticleDecalList)
        if (article->Ident.Id == decal.Id && article->CollectorFid.Get() == decal.Model->Fid) {
            // The order matters, because ApplyCurrentDecal reads the selection back from the
            // screen. If no article matches, the selection and the brush stay as they were.
            screen->GetInventory()->SetSelected(EInventory::Decals, article.Get());
            return ApplyCurrentDecal(*m_MapEditor);
        }
}

void ApplyCurrentDecal(CGameCtnEditorCommon& editor)
{
    // Holds a reference, so the tool stays alive until the call is over.
    const CMwNodRef<CGameCtnEditorDecals> decals = editor.EditorDecals;
    CSystemFids* const folder = GetModelFolder(editor);
    const CGameCtnEditorCommonInterface* const screen = GetInterface(editor);
    if (!decals || !screen || !folder) return;
    const EInventory page = editor.GetModes().GetInventoryPage(editor.ShowsMacroDecals);
    const CMwNodRef<CGameCtnArticle> article = screen->GetSelectedOrFirstInDirectory(page);
    // The page decides what the brush gets: one picture of a model here, or a saved group below.
    // Without an article, SelectModel gets a null file and an empty id.
    if (page == EInventory::Decals)
        return decals->SelectModel(article ? article->CollectorFid.Get() : nullptr,
                                   article ? article->Ident.Id : CMwId());
    if (!article || !article->IsMacroDecals()) return;
    // The cast relies on the IsMacroDecals test above. If the collector is null, the brush keeps
    // its present group.
    if (auto* const saved = static_cast<CGameCtnMacroDecals*>(article->GetCollector()))
        decals->SetPlaceGroup(saved->DecalSet.GetDecals(*folder));
}
