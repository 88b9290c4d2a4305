#include "host/endsignals.h"

#include <cerrno>
#include <csignal>

#include <fcntl.h>
#include <unistd.h>

namespace {

constexpr int Signals[] = {SIGTERM, SIGINT, SIGHUP};
int wake[2]; // a pipe, since a signal handler may do hardly more than write

void tell(int signal) {
    const int error = errno; // of whatever was interrupted
    const char byte = char(signal);
    [[maybe_unused]] const auto written = ::write(wake[1], &byte, 1);
    errno = error;
}

} // namespace

EndSignals::EndSignals(std::function<void(int)> onSignal) {
    if (::pipe2(wake, O_CLOEXEC | O_NONBLOCK)) return;
    notifier = std::make_unique<QSocketNotifier>(wake[0], QSocketNotifier::Read);
    QObject::connect(notifier.get(), &QSocketNotifier::activated, notifier.get(),
                     [onSignal = std::move(onSignal)] {
                         char signal;
                         if (::read(wake[0], &signal, 1) == 1) onSignal(signal);
                     });
    for (const int signal : Signals)
        if (std::signal(signal, tell) == SIG_IGN) std::signal(signal, SIG_IGN);
}

EndSignals::~EndSignals() {
    for (const int signal : Signals)
        if (std::signal(signal, SIG_DFL) == SIG_IGN) std::signal(signal, SIG_IGN);
    notifier.reset();
    for (const int end : wake) ::close(end);
}
