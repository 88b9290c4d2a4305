#pragma once

#include "editorhost/hostobjects/facet.h"

// Keeps the editor's memory and windows in the host's project.
class CompIPersistStream final : public EditorFacet<IPersistStream> {
public:
    using EditorFacet::EditorFacet;
    Result GetClassID(GUID* id) override;
    Result IsDirty() override;
    Result Load(IStream* stream) override;
    Result Save(IStream* stream, bool clearDirty) override;
    Result GetSizeMax(quint64* size) override;
};

class CompIMPServices final : public EditorFacet<IMPServices> {
public:
    using EditorFacet::EditorFacet;
    Result TotalRecall(bool upload, IMPClientProgressHandler* handler, quint32 options) override;
    Result NumberText(int number, QString* text) override;
    Result CancelRecall() override;
    Result IconUrls(QString* off, QString* on) override;
    Result RecallFeatureSet(quint32* first, QString* options, quint32* third, bool* offline,
                            quint32* fifth) override;
};

class CompIMPNotificationSink final : public EditorFacet<IMPNotificationSink> {
public:
    using EditorFacet::EditorFacet;
    Result Notify(const tagMPMSG& message) override;
};

class CompISpecifyPropertyPages final : public EditorFacet<ISpecifyPropertyPages> {
public:
    using EditorFacet::EditorFacet;
    Result GetPages(std::vector<GUID>* pages) override;
};

class EditorState final : public EditorFacet<IEditorState> {
public:
    using EditorFacet::EditorFacet;
    quint32 online() override;
    QString difference() override { return ofLink("difference"); }
    QString notice() override { return ofLink("notice"); }
    QString news() override { return ofLink("news"); }
    Result followOnline(QObject* receiver, const char* slot) override;
    quint32 droppedMessages() override;
    Result openWindow(const GUID& addOn, int entry) override;
    void askToSynchronize() override;
    QString sessionName() override;
    Result openSession(const QString& path, QString* problem) override;
    Result mayEnd() override;
    int preference(int id) override { return editor.preference(id); }
    void setPreference(int id, int value) override { editor.setPreference(id, value); }
    void takePreferences() override { editor.takePreferences(); }
    Result setAdministratorPassword(const QString& password) override;
    QMenu* fileMenu() override;

private:
    QString ofLink(const char* property);
};
