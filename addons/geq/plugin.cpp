/*
 * Offers the windows that GeqWindow lists for the single panel.
 */
#include "addons/common/geqwindow.h"
#include "addons/common/windowids.h"

IGenericEditorPluginInterface* talvo2_factory() {
    return new AddOn(CLSID_GEQ31, GeqWindow::entries<geq::singlePanel>());
}
