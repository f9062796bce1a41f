// Plays the application in tests of its updates. It writes the path by which it was started and what its
// folder says of the release to the file that VASTERLINE_STARTED names.
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <sstream>
#include <string>

int main(int, char** argv) {
    const std::string program = argv[0];
    const char* const file = std::getenv("VASTERLINE_STARTED");
    if (!file) return 1;
    std::ostringstream release;
    release << std::ifstream(program.substr(0, program.rfind('/')) + "/release.json").rdbuf();
    const std::string unfinished = std::string(file) + ".new";
    std::ofstream(unfinished) << program << '\n' << release.str();
    return std::rename(unfinished.c_str(), file);
}
