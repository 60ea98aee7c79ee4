#pragma once

#include "xml/nod.h"

class CSystemFid;

// If the text of a CHdrText is the path of a file in the data folder, tools see this file in place of the text. When
// they choose another file, the text becomes its path. The elements "Model" and "import" hide their text from tools: to
// change it, tools put the new file in place of the whole element.

class CHdrText : public CXmlText {
    MW_CLASS(CHdrText, CXmlText)

    CMwNod* GetValueNode() override;
    bool AcceptsNod(const CMwNod* nod) const override;
    bool SetValueNode(CMwNod* fileToName) override;
    CSystemFid* GetNamedFid() const { return m_NamedFid.Get(); }

private:
    CMwNodLink<CSystemFid> m_NamedFid;
};

// An element of a header. The elements "Model" and "import" contain the name of a file, which tools can choose.
class CHdrElement : public CXmlElement {
    MW_CLASS(CHdrElement, CXmlElement)

    bool HoldsFileName() const;
    bool AcceptsNod(const CMwNod* nod) const override;
    bool SetValueNode(CMwNod* fileToName) override;
};

class CHdrDocument : public CXmlDocument {
    MW_CLASS(CHdrDocument, CXmlDocument)

    void BuildFromTiXml(TiXmlNode* parsedXml) override; // gives an empty document a new header
    bool HasError() const override { return !m_WasEmpty && CXmlDocument::HasError(); }
    CMwNod* GetValueNode() override;

private:
    bool m_WasEmpty = false;
};

class CHdrComment : public CXmlComment {
    MW_CLASS(CHdrComment, CXmlComment)
};

class CHdrDeclaration : public CXmlDeclaration {
    MW_CLASS(CHdrDeclaration, CXmlDeclaration)
};

class CHdrUnknown : public CXmlUnknown {
    MW_CLASS(CHdrUnknown, CXmlUnknown)
};
