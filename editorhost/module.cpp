#include "editorhost/module.h"

#include "utilities/files.h"

#include <atomic>

#include <QCoreApplication>
#include <QFileInfo>

namespace {

std::atomic<int> objects = 0;
std::atomic<int> locks = 0;

} // namespace

QString module::file() { return NS_Utilities::moduleLocation(&objects); }

QString module::folder() { return QFileInfo(file()).absolutePath(); }

void module::addObject() { ++objects; }

void module::removeObject() {
    qAddPostRoutine([] { --objects; });
}

void module::addLock() { ++locks; }

void module::removeLock() {
    int now = locks;
    while (now > 0 && !locks.compare_exchange_weak(now, now - 1)) {
    }
}

bool module::inUse() { return objects > 0 || locks > 0; }
