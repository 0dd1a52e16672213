// A module to be loaded: it notices whether it runs.
#if defined(_WIN32)
#define EXPORTED gnu::dllexport
#define SHARED [[EXPORTED, gnu::section("shared"), gnu::shared]]
#else
#define EXPORTED gnu::visibility("default")
#define SHARED [[gnu::section("shared")]]
#endif

extern "C" {
SHARED int runs = 0;
SHARED int number = 5;

[[EXPORTED]] int twice(int value)
{
    return 2 * value;
}
}

// Exports that lead out of the module: to any place, and to another module.
#if defined(_WIN32)
asm(".globl _elsewhere\n .set _elsewhere, 0x70000000\n"
    ".section .drectve\n .ascii \" -export:elsewhere,data -export:other=KERNEL32.Sleep\"\n .text");
#else
asm(".globl elsewhere\n .set elsewhere, 0x70000000");
#endif

[[gnu::constructor]] static void start()
{
    runs = 1;
}
