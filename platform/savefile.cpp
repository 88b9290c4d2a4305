#include "platform/savefile.h"

#include <QCoreApplication>
#include <QFileInfo>

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstring>

namespace {

QString reason(int error) {
    if (error == ENOSPC || error == EDQUOT) return QStringLiteral("There is no room left on the disk");
    return QStringLiteral("The disk can't keep it: %1").arg(QString::fromLocal8Bit(std::strerror(error)));
}

// By hand, since QSaveFile has no words for a disk that takes only the beginning.
bool written(int file, const QByteArray& content) {
    for (qsizetype done = 0; done < content.size();) {
        const ssize_t more = ::write(file, content.constData() + done, std::size_t(content.size() - done));
        if (more < 0 && errno != EINTR) return false;
        done += std::max<ssize_t>(more, 0);
    }
    return true;
}

// Whether the folder has kept what its files are. One that may not be read can't be asked.
bool kept(const QString& folder) {
    const int open = ::open(QFile::encodeName(folder).constData(), O_RDONLY | O_CLOEXEC);
    if (open < 0) return errno == EACCES;
    const bool all = hasKept(open);
    const int error = errno;
    ::close(open);
    errno = error;
    return all;
}

// Gives the new file the old one's group and access list, so that a colleague who could open the old file can
// open this one. Its permissions are kept without this.
void keepAccess(const QString& name, int file) {
    const QByteArray old = QFile::encodeName(name);
    struct stat was;
    if (::stat(old.constData(), &was)) return;
    constexpr uid_t unchanged = uid_t(-1); // as only an administrator gives files to others
    [[maybe_unused]] const bool given =
        ::fchown(file, was.st_uid, was.st_gid) == 0 || ::fchown(file, unchanged, was.st_gid) == 0;
    constexpr char list[] = "system.posix_acl_access"; // of single users and further groups
    char entries[4096];
    if (const ssize_t size = ::getxattr(old.constData(), list, entries, sizeof entries); size > 0)
        ::fsetxattr(file, list, entries, std::size_t(size), 0);
}

} // namespace

bool hasKept(int file) {
    constexpr int cannotSay[] = {EINVAL, ENOTSUP, EBADF}; // mostly about a folder
    return ::fsync(file) == 0 || std::ranges::find(cannotSay, errno) != std::end(cannotSay);
}

QString whyNotSaved(QSaveFile& file, const QByteArray& content, const QDateTime& age) {
    // The new file stands beside the old one for a moment, under a longer name.
    constexpr int addition = 7;
    const QFileInfo info(file.fileName());
    if (QFile::encodeName(info.fileName()).size() + addition > NAME_MAX)
        return QStringLiteral("Its name is too long");
    const auto ownReason = [&] { return QCoreApplication::translate("QFile", file.errorString().toUtf8()); };
    if (!file.isOpen() && !file.open(QIODevice::WriteOnly)) return ownReason();
    keepAccess(file.fileName(), file.handle());
    if (!written(file.handle(), content)) return reason(errno);
    if (age.isValid()) file.setFileTime(age, QFile::FileModificationTime); // as far as the disk can
    if (!hasKept(file.handle())) return reason(errno);
    if (!file.commit()) return ownReason();
    return kept(QFileInfo(info.canonicalFilePath()).path()) ? QString() : reason(errno);
}
