/*
 * Offers the graphic equalizer window with the double panel.
 */
#include "addons/common/geqwindow.h"
#include "addons/common/windowids.h"

IGenericEditorPluginInterface* talvo2_factory() {
    return new AddOn(CLSID_Varo15GEQ, GeqWindow::entries<geq::doublePanel>());
}
