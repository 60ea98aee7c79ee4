#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "core/text/text.h"

// A type of objects in a grid of cards, and the card that is copied for each of them.
class CGameControlDataType : public CMwNod {
    MW_CLASS(CGameControlDataType, CMwNod)

    bool IsNamed(std::string_view name) const { return Name == name; }
    // Returns a copy of `CardTemplate`, or null without a template. If `owner` is given, the copy is bound to the
    // owner's member called `member`.
    CMwNodRef<CControlBase> CreateCard(CMwNod* owner = nullptr, std::string_view member = {}) const;

    CFastString Name;
    u32 TypeValue = 0; // stored in files, but not used by this program
    CMwNodRef<CControlBase> CardTemplate;
};

// Makes the cards of a grid, and knows which type belongs to an object.
class CGameControlCardManager : public CMwNod {
    MW_CLASS(CGameControlCardManager, CMwNod)

    CGameControlDataType* GetDataType(u32 index) const; // null beyond the end
    CGameControlDataType* FindDataTypeByName(std::string_view name) const;
    CGameControlDataType* FindDataTypeForNod(CMwNod* nod) const;

    // CreateCardFromDataType, CreateCardByTypeName and CreateCardForNod return null if there is no such type, or no
    // template for it.
    CMwNodRef<CControlBase> CreateCardFromDataType(const CGameControlDataType& type) const;
    CMwNodRef<CControlBase> CreateCardByTypeName(std::string_view name) const;
    CMwNodRef<CControlBase> CreateCardForNod(CMwNod* nodForType) const;

    CFastBuffer<CMwNodRef<CGameControlDataType>> DataTypes;
    bool UseFirstAsDefault = false; // uses the first type for objects for which `TypeNameCallback` gives no name

    CMwNodCall<CMwNod*, CFastString*> TypeNameCallback; // gets an object, and writes the name of its data type
    CMwNodCall<CControlBase*> CardCreatedCallback;      // also called, with null, if a type has no template
};
