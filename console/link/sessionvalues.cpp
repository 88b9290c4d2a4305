#include "console/link/sessionvalues.h"

#include "console/SourceFiles/dictionary.h"
#include "platform/persistentstream.h"

#include <QtEndian>

namespace {

constexpr quint32 kLargest = 16 << 20; // unpacked; what there is takes 300 KB

// The console's identity, its passwords and what is selected on it are no part of the user's work.
bool isSaved(const CElement& element) {
    switch (element.module()) {
    case kNumModules:
    case kBackupKeySelect:
    case kBackupCurrentFs:
    case kBackupModelName:
    case kUK_Password_Admin:
    case kUK_Password_Current:
    case kUK_Password_Create:
    case kCodec:
    case kConsoleInfo:
        return false;
    default:
        return element.area() != StorageArea::None;
    }
}

} // namespace

QByteArray SessionValues::save(CMixerMemory& memory) {
    QByteArray data;
    PersistentStream stream(&data, QIODevice::WriteOnly);
    for (int module = 0; module < kModuleCount; ++module) {
        const CElement& element = memory[module];
        if (!isSaved(element)) continue;
        stream << QByteArray(moduleName(module)) << quint16(element.parameters())
               << quint16(element.instances());
        for (int parameter = 0; parameter < element.parameters(); ++parameter) {
            stream << QByteArray(parameterName(module, parameter));
            for (int i = 0; i < element.instances(); ++i) stream << qint32(element.GetRawValue(i, parameter));
        }
    }
    return qCompress(data);
}

std::optional<SessionValues> SessionValues::read(const QByteArray& packed) {
    // The size that unpacking will ask for stands in front.
    if (packed.size() < 4 || qFromBigEndian<quint32>(packed.constData()) > kLargest) return std::nullopt;
    const QByteArray data = qUncompress(packed);
    if (data.isEmpty()) return std::nullopt;

    SessionValues session;
    PersistentStream stream(data);
    while (!stream.atEnd()) {
        QByteArray module;
        quint16 parameterCount = 0, instances = 0;
        stream >> module >> parameterCount >> instances;
        for (int p = 0; p < parameterCount && stream.status() == QDataStream::Ok; ++p) {
            QByteArray parameter;
            stream >> parameter;
            std::vector<qint32> values(instances);
            for (qint32& value : values) stream >> value;
            ModuleParamRef found;
            if (lookupModuleParam(found, module.constData(), parameter.constData()))
                session.parameters.push_back({found.module, found.parameter, std::move(values)});
        }
        if (stream.status() != QDataStream::Ok) return std::nullopt;
    }
    return session;
}

void SessionValues::apply(CMixerMemory& memory) const {
    ClientScope client(memory);
    client->suppressEditFlag = true; // it comes with the values
    for (const Parameter& saved : parameters) {
        CElement& element = memory[saved.module];
        if (!isSaved(element)) continue;
        const StorageKind kind = element.GetIndParamKind(saved.parameter);
        const qint32 lowest = element.GetTypeMin(saved.parameter);
        const qint32 highest = element.GetTypeMax(saved.parameter);
        const int count = std::min(element.instances(), int(saved.values.size()));
        for (int i = 0; i < count; ++i) {
            const qint32 value = saved.values[std::size_t(i)];
            // Reading shows the default for a value out of range; storing it keeps rules clear of such
            // values.
            const bool good = !lessThan(kind, value, lowest) && !lessThan(kind, highest, value);
            memory.SetValueOf(saved.module, i, saved.parameter,
                              good ? value : element.GetInstanceDefault(i, saved.parameter),
                              Change::FromConsole);
        }
    }
    // The first of them has raised the scene's edited flag.
    memory[kBackupLibrary].ClearChanged(0, kLibEditFlag, Change::Console);
}
