#include "widgets/controls/animation.h"

#include "widgets/forms/registry.h"

#include <QPainter>

#include <chrono>

using namespace std::chrono_literals;

CAnimMenu::CAnimMenu(QWidget* parent, const char* name)
    : QFrame(parent) {
    setObjectName(name);
    m_timer.setInterval(20ms);
    connect(&m_timer, &QTimer::timeout, this, &CAnimMenu::animProc);
}

void CAnimMenu::setStatus(AnimWindowStatus status) {
    if (std::exchange(m_status, status) != status) Q_EMIT stateChanged(status);
}

void CAnimMenu::startAnimation() {
    m_timer.start();
    if (m_status == Open) {
        Q_EMIT showMenu(false);
        setStatus(Closing);
    } else if (m_status == Closed) {
        setStatus(Opening);
    }
}

void CAnimMenu::animProc() {
    constexpr int step = 2;
    m_position += m_status == Opening ? step : -step;
    update();
    if (m_position >= 1 && m_position <= height()) return;
    m_timer.stop();
    setStatus(m_status == Opening ? Open : Closed);
    if (getOpen()) Q_EMIT showMenu(true);
}

void CAnimMenu::setOpen(bool open) {
    m_timer.stop();
    m_position = open ? height() : 0;
    update();
    setStatus(open ? Open : Closed);
    Q_EMIT showMenu(open);
}

void CAnimMenu::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    if (!m_timer.isActive()) return (getOpen() ? m_open : m_close).draw(painter, {}, 0);
    const QRectF out(0, height() - m_position, width(), m_position);
    const QRectF rest(0, m_position, width(), height() - m_position);
    m_move.draw(painter, -out.topLeft(), 0, 0, false, out);
    m_close.draw(painter, {}, 0, 0, false, rest);
}

CMovieWidget::CMovieWidget(QWidget* parent, const char* name)
    : QLabel(parent) {
    setObjectName(name);
}

void CMovieWidget::setImageFileNameList(const QString& files) {
    if (files == imageFileNameList()) return;
    m_files = files.split(';', Qt::SkipEmptyParts);
    m_movies.clear();
    forceMoviePlayback();
}

void CMovieWidget::setPathPrefix(const QString& folder) {
    if (folder == m_folder) return;
    m_folder = folder;
    m_movies.clear();
    forceMoviePlayback();
}

void CMovieWidget::setCurrentMovie(int index) {
    if (std::exchange(m_current, index) != index) forceMoviePlayback();
}

void CMovieWidget::playBackSpeed(bool fast) {
    for (const auto& movie : m_movies) movie->setSpeed(fast ? 100 : 50);
}

void CMovieWidget::forceMoviePlayback() {
    if (m_movies.empty() && !m_folder.isEmpty()) {
        for (const QString& file : m_files)
            m_movies.push_back(std::make_unique<QMovie>(m_folder + '/' + file));
    }
    if (m_current < 0 || m_current >= int(m_movies.size())) return;
    QMovie* movie = m_movies[m_current].get();
    setMovie(movie);
    adjustSize();
    movie->stop();
    movie->start();
}

FORM_CLASS(CAnimMenu)
FORM_CLASS(CMovieWidget)

#include "moc_animation.cpp"
