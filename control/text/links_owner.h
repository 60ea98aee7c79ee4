#pragma once

class CControlText;
class CControlBase;
class CPlugTree;

// Shows the links of all texts in a container, and opens them.
class SControlLinksOwner {
public:
    // builds the text of a control; called instead of the tree's own `Generate`
    virtual void GenerateText(CControlBase& control, CPlugTree& text) = 0;
    virtual void ShowLinks(CControlText& control) = 0; // called once the text stands where it belongs
    virtual bool OpenSelectedLink() = 0;

protected:
    ~SControlLinksOwner() = default;
};
