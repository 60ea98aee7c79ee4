#include "motion/owner.h"

#include "hms/item.h"

CPlugTree* SMotionOwner::GetTree() const
{
    const CHmsItem* const item = GetItem();
    return item ? item->GetTree() : nullptr;
}

CPlugTree* SMotionOwner::FindTree(CMwId name) const
{
    CPlugTree* const root = GetTree();
    return root ? root->FindById(name) : nullptr;
}
