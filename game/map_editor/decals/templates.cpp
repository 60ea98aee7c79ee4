/*
 * Lists what can be placed from a decal model: first the sprites in the atlases of its pictures,
 * then the bodies of its solid whose ids are not yet in the list.
 */
#include "game/map_editor/decals/templates.h"

#include "plug/file/bitmap.h"
#include "plug/file/bitmap_atlas.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/tree.h"

#include <unordered_set>

std::vector<SDecalTemplate> GetDecalTemplates(CPlugDecalModel& model, CMwId group)
{
    std::vector<SDecalTemplate> templates;
    std::unordered_set<u32> ids;
    const auto add = [&](CMwId id, CMwId ofGroup) {
        templates.push_back({ &model, id, ofGroup });
        ids.insert(id.Value);
    };
    for (const CMwNodRef<CPlugBitmap>& bitmap : { model.DiffuseA, model.SpriteBitmap3d }) {
        if (!bitmap || !bitmap->Atlas) continue;
        for (const CPlugBitmapAtlas::SSprite& sprite : bitmap->Atlas->Sprites)
            if (!group.IsAssigned() || sprite.GroupId == group) add(sprite.Id, sprite.GroupId);
    }
    const CPlugTree* const bodies = model.Solid ? model.Solid->GetTree() : nullptr;
    if (!bodies) return templates;
    // Bodies have no group of their own and join that of the last sprite. With sprites Left and
    // Right and bodies Right and Post, only Post is added, in the group of Right.
    const CMwId lastGroup = templates.empty() ? CMwId() : templates.back().GroupId;
    for (const CMwNodRef<CPlugTree>& body : bodies->GetChilds())
        if (const CMwId id(body->GetIdName()); !ids.contains(id.Value)) add(id, lastGroup);
    return templates;
}
