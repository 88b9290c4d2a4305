#include "widgets/controls/lists/list.h"

#include <benchmark/benchmark.h>

#include <QCoreApplication>

namespace {

struct Scene : CListWidgeItem {
    using CListWidgeItem::CListWidgeItem;

    int compare(const CListWidgeItem& other) const override { return getNumber() - other.getNumber(); }
    int getLibIndex() const override { return getNumber(); }
    void setLibIndex(int) override {}
    QString kindName() const override { return "Scene"; }
    IMemAPI* getMemAPI() const override { return nullptr; }
    bool isValid() const override { return true; }
    bool isReadOnly() const override { return false; }
    bool isProtected() const override { return false; }
    bool hasUndo() const override { return false; }
    bool columnHasText(int, int) const override { return true; }
    QString columnText(int column, bool) const override {
        return QString("Scene %1.%2").arg(getNumber()).arg(column);
    }
    QPixmap columnPixmap(int, int) const override { return {}; }
    void setColumnText(int, const QString&) override {}
    void setColumnValue(int, int, int) override {}
    bool getBuffer(QByteArray&) const override { return false; }
    void setBuffer(const QByteArray&) override {}
    QString store() override { return {}; }
    QString recall() override { return {}; }
    QString clear() override { return {}; }
    QString toggleProtect() override { return {}; }
    void undo() override {}
    void clearUndo() override {}
};

// A list of 300 scenes, from nothing until it is painted.
void scene_list(benchmark::State& state) {
    for (auto _ : state) {
        CListWidge list;
        list.resize(900, 800);
        list.setColTitles("No.;TITLE;COMMENT;FOCUS;TIME STAMP;FADING");
        list.setColSizes("33.3;120.0;234.0;33.6:33.6:33.6:33.6:33.6:33.6:33.6:33.6;130.6;56.6");
        for (int i = 300; i > 0; --i) list.insertItem(std::make_unique<Scene>(i, &list));
        list.show();
        QCoreApplication::processEvents();
        benchmark::DoNotOptimize(list.grab());
    }
}
BENCHMARK(scene_list)->Unit(benchmark::kMillisecond);

} // namespace
