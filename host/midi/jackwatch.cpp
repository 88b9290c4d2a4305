#include "host/midi/jackwatch.h"

#include "host/midi/names.h"

#include <jack/jack.h>

#include <cerrno>
#include <cstring>
#include <thread>

using namespace std::chrono_literals;

JackWatch::JackWatch(std::function<void()> onEnd)
    : onEnd(std::move(onEnd)) {
    // Without these, each look for a server writes several lines to the terminal.
    jack_set_error_function([](const char*) {});
    jack_set_info_function([](const char*) {});
    // The first call reads the translations, under a lock. JACK's threads make it when the server ends, and
    // are then cancelled: the lock would stay, and every later call would wait for ever.
    std::strerror(ENOENT);
}

bool JackWatch::running(bool maySearch) {
    if (client) return !ended;
    if (!maySearch) return false;
    if (!search.valid()) {
        std::packaged_task<jack_client_t*()> look(
            [] { return jack_client_open(kOwnClient, JackNoStartServer, nullptr); });
        search = look.get_future();
        std::thread(std::move(look)).detach();
    }
    if (search.wait_for(silence ? 0ms : 400ms) != std::future_status::ready) {
        silence = true;
        return false;
    }
    silence = false;
    client = search.get();
    if (!client) return false;
    const auto notice = [](void* self) {
        auto* watch = static_cast<JackWatch*>(self);
        watch->ended = true;
        watch->onEnd();
    };
    jack_on_shutdown(client, notice, this);
    jack_activate(client);
    return true;
}

void JackWatch::leave() {
    if (client) jack_client_close(client);
    client = nullptr;
    ended = false;
}
