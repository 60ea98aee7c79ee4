/*
 * Reaches an object's tree through its item and yields null when the item or the tree is missing.
 */
#include "motion/owner.h"

#include "hms/item.h"

CPlugTree* SMotionSceneObject::GetTree() const
{
    const CHmsItem* const item = GetItem();
    return item ? item->GetTree() : nullptr;
}

CPlugTree* SMotionSceneObject::FindTree(CMwId name) const
{
    CPlugTree* const root = GetTree();
    return root ? root->FindById(name) : nullptr;
}
