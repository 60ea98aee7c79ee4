#pragma once

class CControlText;
class CControlBase;
class CPlugTree;

// Shows the links of all texts in a container, and opens them.
class SControlLinksOwner {
public:
    virtual void GenerateText(CControlBase& control, CPlugTree& text) = 0; // builds `text`, and collects its links
    virtual void ShowLinks(CControlText& control) = 0; // called each time the control has drawn its text
    virtual bool OpenLinkUnderPointer() = 0;

protected:
    ~SControlLinksOwner() = default;
};
