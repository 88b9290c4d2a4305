/*
 * Builds the small dialog that names the editor and its version over a painted banner, and offers
 * it to the host as one menu entry. Choosing the entry leads to openAbout(), which makes the
 * dialog and adds the build line when Shift is held. The constructor registers paintBanner() under
 * kPicture and places the labels; paintEvent() later fetches the picture by that same name. The
 * memory interface and private data that the host may pass are ignored.
 */
#include "addons/common/addon.h"
#include "utilities/input.h"
#include "widgets/artwork/art.h"
#include "widgets/artwork/theme.h"

#include <cmath>

#include <QDialog>
#include <QLabel>
#include <QPainter>
#include <QPainterPath>

namespace {

constexpr GUID CLSID_About = uuid(0x918AE6B7, 0x0813, 0x40F8, 0xA182, 0x1B9DA8F14BD8);

constexpr char kProduct[] = "TALVO V2";
constexpr char kVersion[] = "2.5.1";
constexpr char kBuild[] = " Build 18 [Thu Aug 20 13:45:14     2009]";
constexpr char kNotice[] = "All trademarks are the property of their respective owners.";
constexpr char kPicture[] = "About_TALVO";
constexpr QSize kSize(661, 282);

qreal bell(qreal x, qreal centre, qreal width) { return std::exp(-std::pow((x - centre) / width, 2)); }

// A response curve over a console's graph paper.
void paintBanner(QPainter& painter, const art::Cell& cell) {
    const QRectF& box = cell.box;
    QLinearGradient light(box.topLeft(), box.bottomLeft());
    light.setColorAt(0, theme::panel);
    light.setColorAt(1, theme::well);
    painter.fillRect(box, light);

    const qreal zero = box.height() * 0.68;
    painter.setPen(theme::hairline);
    for (qreal decade = 0; decade < 4; ++decade)
        for (int step = 1; step < 10; ++step) {
            // The width holds 3.3 decades. The fourth starts at 3 / 3.3, about 0.91 of the width,
            // and its step 2 already falls at the right edge, so the later steps are outside.
            const qreal x = box.width() * (decade + std::log10(step)) / 3.3;
            painter.drawLine(QPointF(x, 0), QPointF(x, box.height()));
        }
    painter.drawLine(QPointF(0, zero), QPointF(box.width(), zero));

    QPainterPath curve(QPointF(0, zero));
    // The limit lies a little above 1 because the steps of 0.005 add up with rounding errors; with
    // a limit of 1 the last point could be missing.
    for (qreal x = 0; x <= 1.001; x += 0.005) {
        const qreal level =
            0.8 * bell(x, 0.24, 0.09) - 0.45 * bell(x, 0.52, 0.07) + 0.55 * bell(x, 0.8, 0.12);
        // Minus, since y grows downwards: the first peak of about 0.8 rises 0.24 of the height
        // above the zero line.
        curve.lineTo(x * box.width(), zero - level * box.height() * 0.3);
    }
    QPainterPath area = curve;
    area.lineTo(box.width(), zero);
    area.closeSubpath();
    QColor shade = theme::processing;
    shade.setAlpha(60);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillPath(area, shade);
    painter.strokePath(curve, QPen(theme::processing, 2));

    theme::drawText(painter, {26, 24, 420, 48}, kProduct, theme::value, 46, Qt::AlignLeft);
    theme::drawText(painter, {28, 76, 420, 18}, "CONSOLE EDITOR", theme::caption, 15, Qt::AlignLeft);
}

// The editor's name, version and legal notice over a picture.
class About : public QDialog, public IEditorExtensions {
    Q_OBJECT

public:
    // CustomizeWindowHint turns off the default title bar hints, so the dialog gets only those
    // listed after it.
    explicit About(QWidget* parent)
        : QDialog(parent, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint |
                              Qt::WindowSystemMenuHint | Qt::WindowCloseButtonHint) {
        const art::Picture pictures[] = {{kPicture, paintBanner, kSize}};
        art::add(pictures);
        setObjectName("About");
        setWindowTitle(QString("About %1 Editor").arg(kProduct));
        resize(kSize);
        label("VersionTextLabel", {466, 200, 195, 30}, {238, 56, 0},
              QString("Quellon %1 Editor %2").arg(kProduct, kVersion));
        label("NoticeTextLabel", {316, 261, 345, 21}, {227, 232, 238}, kNotice);
    }

    void showBuild() {
        // Call it before the dialog is shown, since a child made afterwards stays hidden until it
        // is shown itself. Each call adds another label.
        label("MyBuildLabel", {0, 0, width(), 21}, {120, 120, 120}, kBuild)->setAlignment(Qt::AlignRight);
    }

    Result getPrivateData(QVariant*) override { return S_OK; }
    Result setPrivateData(const QVariant&) override { return S_OK; }
    Result attachMemAPI(IMemAPI*) override {
        // The size set by the constructor becomes final here, so the picture, which is drawn
        // unscaled, keeps filling the window.
        setFixedSize(size());
        return S_OK;
    }
    Result runModal() override {
        exec();
        return S_OK;
    }
    Result getAddOn(IGenericEditorPluginInterface** addOn) override {
        if (addOn) *addOn = nullptr;
        return E_FAIL;
    }

protected:
    void paintEvent(QPaintEvent*) override { QPainter(this).drawPixmap(0, 0, art::pixmap(kPicture)); }

private:
    QLabel* label(const char* name, const QRect& place, const QColor& colour, const QString& text) {
        auto* label = new QLabel(text, this);
        label->setObjectName(name);
        label->setGeometry(place);
        QPalette palette = label->palette();
        palette.setColor(QPalette::WindowText, colour);
        label->setPalette(palette);
        QFont font("Arial");
        // Pixels rather than points, as the label rectangles are in pixels too.
        font.setPixelSize(11);
        label->setFont(font);
        return label;
    }
};

QWidget* openAbout(AddOn& addOn, Result&) {
    // Without a main window the parent is null and the dialog stands on its own.
    auto* about = new About(addOn.dialogParent());
    if (NS_Utilities::modifierState() & NS_Utilities::ShiftButton) about->showBuild();
    return about;
}

constexpr AddOnEntry entries[] = {{.caption = "Help",
                                   .menuPath = "&Help[/]&About TALVO V2 Editor",
                                   .flags = TEditorMenuEntry::SingleWindow |
                                            TEditorMenuEntry::SeparatorBefore |
                                            TEditorMenuEntry::NoWorkspaceWindow,
                                   .open = openAbout}};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_About, entries); }

#include "about.moc"
