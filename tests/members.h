#pragma once

#include "core/members/member_path.h"

#include <gtest/gtest.h>
#include <string_view>

// Gives each member that tools can write a value that it did not have, and that no other member has, as far as the
// types allow. Lists get one element more. A member for a file, or for nodes of a class that cannot be created, stays
// as it is. Returns the nodes that were given, because some members do not keep their nodes alive.
std::vector<CMwNodRef<CMwNod>> GiveMembersOwnValues(CMwNod& nod, bool mustTakeAll = true);

// Fills an object of the class by GiveMembersOwnValues, then saves and loads the object. Each member must come back as
// it was, but those in `notStored` must have their defaults. The loaded object must save the same bytes.
void ExpectMembersSurviveFile(const CMwClassInfo& info, const std::vector<std::string_view>& notStored = {});

// Sets a member by its name, as tools and scripts do.
template <class T> void WriteMember(CMwNod& nod, const char* name, T value)
{
    SMwMemberPath path;
    ASSERT_EQ(path.SetFromText(nod, name), 0u);
    ASSERT_EQ(nod.ParamSetByPath(path, &value), kParamDone);
}
inline void WriteMember(CMwNod& nod, const char* name, CMwNod* value)
{
    SMwMemberPath path;
    ASSERT_EQ(path.SetFromText(nod, name), 0u);
    ASSERT_EQ(nod.ParamSetByPath(path, value), kParamDone);
}
