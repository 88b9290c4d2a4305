#pragma once

#include <QByteArray>
#include <QString>
#include <QUuid>

#include <optional>
#include <vector>

// A project file holds what each plug-in wants to keep, told apart by class id. Parts of plug-ins that this
// program doesn't know are kept as they are.
class ProjectFile {
public:
    struct Part {
        QUuid plugin;
        QByteArray data;
        bool operator==(const Part&) const = default;
    };

    // Null when the plug-in has none.
    QByteArray part(const QUuid& plugin) const;
    void setPart(const QUuid& plugin, const QByteArray& data);

    // Nothing, with the reason, when the file can't be read or is damaged anywhere.
    static std::optional<ProjectFile> read(const QString& path, QString* error);
    // On failure the old file stays as it was.
    bool write(const QString& path, QString* error) const;

    static std::optional<ProjectFile> decode(QByteArrayView bytes);
    QByteArray encode() const;

private:
    std::vector<Part> parts;
};
