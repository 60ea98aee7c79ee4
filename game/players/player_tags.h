#pragma once

#include "core/nod.h"
#include "core/text/text.h"

class CPlugBitmap;
struct SPlayerTagSelection;

// An award that a player can show beside the name.
class CGamePlayerTagData : public CMwNod {
public:
    enum EType : u8 { Bronze, Silver, Gold, Tavok }; // other values show as bronze

    CPlugBitmap* GetImage() const; // returns the application's DefaultAvatar if Image is null
    CPlugBitmap* GetDelivererImage() const;

    CMwNodRef<CPlugBitmap> Image, DelivererImage;
    CFastStringInt Comment, Deliverer;
    u8 Type = Bronze;
};

// Makes `target` show those of its tags that `source` shows. Tags are compared by their names.
void ApplyTagSelection(const SPlayerTagSelection& source, SPlayerTagSelection& target);
