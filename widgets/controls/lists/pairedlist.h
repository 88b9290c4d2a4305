#pragma once

#include "widgets/controls/lists/list.h"

// One of two lists that show the same entries side by side. They are one table: they have its rows, the
// selection and the keyboard's focus in common.
class CPairedListWidge : public CListWidge {
    Q_OBJECT

public:
    using CListWidge::CListWidge;

    // The other one has the rows and acts for both; this one shows further columns of them. Both describe the
    // same columns, with no width for those that the other shows. Either end may ask again: they are a pair.
    void setPair(CPairedListWidge* other) { showRowsOf(*other); }
};
