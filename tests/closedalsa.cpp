// Preloaded, it makes a machine whose ALSA is there, but not for this user.

#include <cerrno>

extern "C" int access(const char*, int) { return 0; }
extern "C" int snd_seq_open(void*, const char*, int, int) { return -EACCES; }
// Which otherwise wants to be loaded first.
extern "C" const char* __asan_default_options() { return "verify_asan_link_order=0"; }
