// Runs the account server of the tests, so that the application can be tried against it by hand:
//
//     AccountServer [PORT] [FILE PATH]...
//
// Each FILE is published under PATH, such as a release under "download/Vasterline.tar.gz".
#include "Kit/AccountServer.h"

#include <unistd.h>

#include <cstdio>

#include "Support/ReadFile.h"

int main(int argc, char** argv) {
    const int port = argc > 1 ? QByteArray(argv[1]).toInt() : 8788;
    AccountServer server(port);
    for (int i = 2; i + 1 < argc; i += 2)
        server.publish(QString::fromLocal8Bit(argv[i + 1]),
                       readFile(QString::fromLocal8Bit(argv[i]), 2'000'000'000));
    std::printf("%s\nSet it as account.server in the application's preferences. Ctrl+C ends it.\n",
                server.url().toEncoded().constData());
    std::fflush(stdout);
    pause();
}
