#pragma once

#include <errno.h>
#include <sys/socket.h>

#include <array>
#include <cstring>
#include <initializer_list>
#include <optional>
#include <string>
#include <vector>

// What the application and a MediaHelper that is loaded already tell each other, with open files.
//
// The helper greets with an empty line. A request is its arguments, each with a 0 behind it, and three files:
// output, errors and a socket for what becomes of it. There come a handle of the process that answers
// (pidfd), and when that has ended, its state as waitpid gives it.
struct HelperMessage {
    static constexpr size_t longest = 65536;

    std::string text;
    std::vector<int> files;  // belong to whoever has received them
};

// Never blocks: false when there is no room, or nobody any more.
inline bool sendMessage(int socket, std::string text, std::initializer_list<int> files = {}) {
    if (text.empty() || text.size() > HelperMessage::longest) return false;
    iovec content{text.data(), text.size()};
    alignas(cmsghdr) std::array<char, CMSG_SPACE(3 * sizeof(int))> space{};
    msghdr message{};
    message.msg_iov = &content;
    message.msg_iovlen = 1;
    if (files.size() > 0) {
        message.msg_control = space.data();
        message.msg_controllen = CMSG_SPACE(files.size() * sizeof(int));
        cmsghdr* const head = CMSG_FIRSTHDR(&message);
        head->cmsg_level = SOL_SOCKET;
        head->cmsg_type = SCM_RIGHTS;
        head->cmsg_len = CMSG_LEN(files.size() * sizeof(int));
        std::memcpy(CMSG_DATA(head), std::data(files), files.size() * sizeof(int));
    }
    return sendmsg(socket, &message, MSG_NOSIGNAL | MSG_DONTWAIT) >= 0;
}

// Waits for the next one. None when the other side has gone.
inline std::optional<HelperMessage> receiveMessage(int socket) {
    HelperMessage received{std::string(HelperMessage::longest, '\0'), {}};
    iovec content{received.text.data(), received.text.size()};
    alignas(cmsghdr) std::array<char, CMSG_SPACE(3 * sizeof(int))> space{};
    msghdr message{};
    message.msg_iov = &content;
    message.msg_iovlen = 1;
    message.msg_control = space.data();
    message.msg_controllen = space.size();
    ssize_t size = 0;
    do size = recvmsg(socket, &message, MSG_CMSG_CLOEXEC);
    while (size < 0 && errno == EINTR);
    if (size <= 0) return std::nullopt;
    received.text.resize(size_t(size));
    for (cmsghdr* head = CMSG_FIRSTHDR(&message); head; head = CMSG_NXTHDR(&message, head)) {
        if (head->cmsg_level != SOL_SOCKET || head->cmsg_type != SCM_RIGHTS) continue;
        received.files.resize((head->cmsg_len - CMSG_LEN(0)) / sizeof(int));
        std::memcpy(received.files.data(), CMSG_DATA(head), received.files.size() * sizeof(int));
    }
    return received;
}
