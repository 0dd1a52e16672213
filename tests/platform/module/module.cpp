// A module to be loaded: it notices whether it runs.
#if defined(_WIN32)
#define SHARED [[gnu::section("shared"), gnu::shared]]
#else
#define SHARED [[gnu::section("shared")]]
#endif

extern "C" {
SHARED int runs = 0;
SHARED int number = 5;

int twice(int value)
{
    return 2 * value;
}
}

[[gnu::constructor]] static void start()
{
    runs = 1;
}
