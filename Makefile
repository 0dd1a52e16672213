# Every command installs what it needs on Debian or Ubuntu, builds, and runs.
.NOTPARALLEL: # they share their build folders
.PHONY: demo test test-sanitized windows test-windows bench format check-format clean

demo: build/release/build.ninja
	cmake --build --preset release --target operator_view simulator
	scripts/run32 scripts/with-simulator build/release build/release/operator_view

test: build/release/build.ninja
	cmake --build --preset release --target kalep_tests kalep_dll_tests
	scripts/run32 scripts/test build/release

test-sanitized: build/sanitized/build.ninja
	cmake --build --preset sanitized
	scripts/run32 scripts/test build/sanitized

windows: build/windows/build.ninja
	cmake --build --preset windows --target kalep simulator
	rm -rf build/kalep/include
	cmake --install build/windows --prefix build/kalep --strip >/dev/null

test-windows: build/windows/build.ninja
	scripts/install-tools wine
	cmake --build --preset windows
	scripts/run32 scripts/test-windows build/windows

bench: build/release/build.ninja
	cmake --build --preset release --target bench_calls bench_memory kalep simulator
	scripts/run32 scripts/with-simulator build/release build/release/bench_calls
	scripts/run32 scripts/with-simulator build/release build/release/bench_memory build/release/libkalep.so

format check-format:
	scripts/install-tools format
	find bench examples include simulator src tests -name '*.[ch]' -o -name '*.cpp' | xargs clang-format-19 $(if $(filter format,$@),-i,--dry-run -Werror)

clean:
	rm -rf build

build/windows/build.ninja: tools = windows
build/%/build.ninja: tools = native
build/%/build.ninja: CMakeLists.txt CMakePresets.json scripts/install-tools
	scripts/install-tools $(tools)
	cmake --preset $*
	@touch -c $@
