#pragma once

class CControlBase;
class CPlugTree;

// Shows the links of all texts in a container, and opens them.
class SControlLinksOwner {
public:
    virtual void GenerateText(CControlBase& control, CPlugTree& text) = 0; // in place of the tree itself
    virtual bool OpenSelectedLink() = 0;

protected:
    ~SControlLinksOwner() = default;
};
