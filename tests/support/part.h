// What the test program does when a test starts it as another process:
//
//     const Part holder("hold", [](const std::string& name) { ...; return 0; });
//     Child child(own_program(), {"hold", "a name"});
#pragma once

#include <map>
#include <string>

namespace kalep::test
{

struct Part {
    using Play = int (*)(const std::string& argument); // returns the exit code

    Part(const std::string& name, Play play) { all()[name] = play; }

    static std::map<std::string, Play>& all()
    {
        static std::map<std::string, Play> parts;
        return parts;
    }
};

} // namespace kalep::test
