// A stand-in for the module of a machine's builder. It keeps 4096 bytes without power.
#if defined(_WIN32)
#define KEPT [[gnu::section("kept"), gnu::shared, gnu::no_reorder]]
#else
#define KEPT [[gnu::section("kept"), gnu::no_reorder]]
#endif

extern "C" {
KEPT char sram_var_top[8 + 4096] = {};
KEPT char sram_var_end[8] = {};
}
