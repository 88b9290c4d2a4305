#include "host/midi/jackwatch.h"

#include "host/midi/names.h"

#include <jack/jack.h>

JackWatch::JackWatch(std::function<void()> onEnd)
    : onEnd(std::move(onEnd)) {
    // Without these, each look for a server writes several lines to the terminal.
    jack_set_error_function([](const char*) {});
    jack_set_info_function([](const char*) {});
}

bool JackWatch::running() {
    if (client) return !ended;
    client = jack_client_open(kOwnClient, JackNoStartServer, nullptr);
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
