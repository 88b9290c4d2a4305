#pragma once

#include "widgets/controls/lists/list.h"

// One of two lists that show the same entries side by side: what is selected, edited or dragged in one is so
// in the other.
class CPairedListWidge : public CListWidge {
    Q_OBJECT

public:
    using CListWidge::CListWidge;

    // Call it on both lists, each with the other, once their rows are there.
    void setPair(CPairedListWidge* other);

protected:
    CListWidge* partner() const override { return m_partner; }

private:
    void followPartner();

    QPointer<CPairedListWidge> m_partner;
};
