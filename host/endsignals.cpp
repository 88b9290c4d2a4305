#include "host/endsignals.h"

#include <csignal>

#include <fcntl.h>
#include <unistd.h>

namespace {

constexpr int Signals[] = {SIGTERM, SIGINT, SIGHUP};
int wake[2]; // a pipe, since a signal handler may do hardly more than write

} // namespace

EndSignals::EndSignals(std::function<void()> onEnd) {
    if (::pipe2(wake, O_CLOEXEC | O_NONBLOCK)) return;
    notifier = std::make_unique<QSocketNotifier>(wake[0], QSocketNotifier::Read);
    QObject::connect(notifier.get(), &QSocketNotifier::activated, notifier.get(), [onEnd = std::move(onEnd)] {
        char signal;
        if (::read(wake[0], &signal, 1) == 1) onEnd();
    });
    for (const int signal : Signals)
        std::signal(signal, [](int number) {
            const char byte = char(number);
            [[maybe_unused]] const auto written = ::write(wake[1], &byte, 1);
        });
}

EndSignals::~EndSignals() {
    for (const int signal : Signals) std::signal(signal, SIG_DFL);
    notifier.reset();
    for (const int end : wake) ::close(end);
}
