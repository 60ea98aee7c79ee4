#pragma once

#include "plug/skin/skin_source.h"

// Which files of a game object a player's skin may replace, and under which names it has them.
class CPlugGameSkin : public CMwNod {
    MW_CLASS(CPlugGameSkin, CMwNod)

    void AddEntry(CMwNod* fileOrFolder, CFastString name, u32 classId, bool hasMipMaps = false);

    // Until Unapply, loading a default file loads that of the last source that has one in its place.
    void ApplyToFolders(std::span<const CPlugSkinSource> sources);
    void ApplyToFolder(CPlugSkinSource source, const CPlugGameSkin* otherSkin = nullptr,
                       CPlugSkinSource otherSource = {}); // this one wins over the other
    void Unapply();                                       // the last application, if there is one
    bool IsApplied() const { return !m_Applied.empty(); }
    class CScope;
    // The same replacements, for whoever pushes the parameters himself.
    void ApplyToFolderObject(CSystemFidParameters& parameters, CPlugSkinSource source) const;

    s32 FindIconIndex() const;                                             // -1 when no entry is one
    CMwNodRef<CPlugBitmap> CreateIconBitmap(CPlugSkinSource source) const; // else the default icon, else an empty one
    // For menus: "Red" of "Skins\Cars\Red.zip", with a '*' for a pack. Empty for the skins of other objects.
    CFastStringInt MakeSkinRelativeName(std::u16string_view name) const;
    CFastStringInt GetSkinName(const CSystemPackDesc* skin) const;
    bool CanBePainted() const { return !PainterTextureName.empty() && !PainterSceneId.empty(); }

    // The form that other objects have in the headers of their files, with paths in the place of references.
    static void ArchiveHeader(CMwNodRef<CPlugGameSkin>& holder, CClassicArchive& archive);
    static CMwNodRef<CPlugGameSkin> LoadFromHeader(CSystemFid& fid); // null when it has none, or a damaged one

    CFastString DirName, DirNameAlt; // below "Skins\"
    CFastString PainterTextureName, PainterSceneId;
    // One of each for every entry.
    CFastBuffer<CMwNodRef<CMwNod>> CustomizableFids; // the default: a file, a folder or none
    CFastBuffer<CFastString> CustomizableNames;
    CFastBuffer<u32> CustomizableClassIds;
    CFastBuffer<u32> CustomizableMipMaps; // flags

private:
    enum EForm { kReferences, kPaths };
    void ArchiveDescription(CClassicArchive& archive, EForm form);
    void ArchiveEntries(CClassicArchive& archive, EForm form, u8 version);
    void ReadOldEntries(CClassicArchive& archive, u32 classIdOfAll);
    void ClearEntries();
    void Push(const CSystemFidParameters& parameters);

    std::vector<std::unique_ptr<CSystemFidParameters::CPush>> m_Applied;
};

// Applies a skin for as long as it lives.
class CPlugGameSkin::CScope {
public:
    CScope(CPlugGameSkin& skin, std::span<const CPlugSkinSource> sources)
        : m_Skin(&skin), m_Before(skin.m_Applied.size())
    {
        skin.ApplyToFolders(sources);
    }
    CScope(CPlugGameSkin& skin, CPlugSkinSource source) : CScope(skin, std::span(&source, 1)) {}
    CScope(const CScope&) = delete;
    ~CScope()
    {
        while (m_Skin->m_Applied.size() > m_Before) m_Skin->Unapply();
    }

private:
    const CMwNodRef<CPlugGameSkin> m_Skin;
    const size_t m_Before;
};
