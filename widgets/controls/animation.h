#pragma once

#include "widgets/controls/paintwith.h"

#include <QFrame>
#include <QLabel>
#include <QMovie>
#include <QTimer>

#include <memory>
#include <vector>

// A drawer that slides open and closed, as pictures.
class CAnimMenu : public QFrame {
    Q_OBJECT
    Q_PROPERTY(QPixmap closeImage READ closeImage WRITE setCloseImage)
    Q_PROPERTY(QPixmap moveImage READ moveImage WRITE setMoveImage)
    Q_PROPERTY(QPixmap openImage READ openImage WRITE setOpenImage)

public:
    enum AnimWindowStatus { Closed, Opening, Open, Closing };
    Q_ENUM(AnimWindowStatus)

    explicit CAnimMenu(QWidget* parent = nullptr, const char* name = nullptr);

    const QPixmap& closeImage() const { return m_close.picture(); }
    const QPixmap& moveImage() const { return m_move.picture(); }
    const QPixmap& openImage() const { return m_open.picture(); }
    bool getOpen() const { return m_status == Open; }
    bool getClosed() const { return m_status == Closed; }

public Q_SLOTS:
    void setCloseImage(const QPixmap& picture) { resizeWith(*this, m_close, PictureStrip(picture)); }
    void setMoveImage(const QPixmap& picture) { resizeWith(*this, m_move, PictureStrip(picture)); }
    void setOpenImage(const QPixmap& picture) { resizeWith(*this, m_open, PictureStrip(picture)); }
    // Opens a closed drawer and closes an open one.
    void startAnimation();
    // At once.
    void setOpen(bool open);

Q_SIGNALS:
    void stateChanged(CAnimMenu::AnimWindowStatus status);
    // The controls on the open drawer are to be shown.
    void showMenu(bool show);

protected:
    void paintEvent(QPaintEvent*) override;

private:
    void setStatus(AnimWindowStatus status);
    void animProc();

    PictureStrip m_close;
    PictureStrip m_move;
    PictureStrip m_open;
    QTimer m_timer;
    AnimWindowStatus m_status = Closed;
    int m_position = 0; // rows of the drawer that are out
};

// -- an interface for others: nothing in this program uses what follows --

// A label that plays one of several animations, read from files.
class CMovieWidget : public QLabel {
    Q_OBJECT
    Q_PROPERTY(QString imageFileNameList READ imageFileNameList WRITE setImageFileNameList)

public:
    explicit CMovieWidget(QWidget* parent = nullptr, const char* name = nullptr);

    QString imageFileNameList() const { return m_files.join(';'); }
    const QString& pathPrefix() const { return m_folder; }
    QSize sizeHint() const override { return {530, 37}; }

public Q_SLOTS:
    void setImageFileNameList(const QString& files);
    void setPathPrefix(const QString& folder);
    void setCurrentMovie(int index);
    void toggleMovie(bool second) { setCurrentMovie(second ? 1 : 0); }
    // Full or half speed.
    void playBackSpeed(bool fast);
    void forceMoviePlayback();

private:
    QStringList m_files;
    QString m_folder;
    int m_current = -1;
    std::vector<std::unique_ptr<QMovie>> m_movies;
};
