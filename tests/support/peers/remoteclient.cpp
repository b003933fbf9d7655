#include "support/peers/remoteclient.h"
#include <arpa/inet.h>
#include <cerrno>
#include <cstdint>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

RemoteClient::RemoteClient(int port, int receiveBuffer) : socket_(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
    if (receiveBuffer) setsockopt(socket_, SOL_SOCKET, SO_RCVBUF, &receiveBuffer, sizeof receiveBuffer);
    sockaddr_in place{};
    place.sin_family = AF_INET;
    place.sin_port = htons(static_cast<uint16_t>(port));
    place.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    closed_ = connect(socket_, reinterpret_cast<sockaddr*>(&place), sizeof place) != 0;
}

RemoteClient::~RemoteClient() { close(socket_); }

void RemoteClient::SendRaw(const std::string& bytes) {
    if (send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL | MSG_DONTWAIT) < 0 && errno != EAGAIN) closed_ = true;
}

void RemoteClient::SendFrame(const std::string& payload) {
    size_t length = 8 + payload.size();
    std::string frame("\0\0\r\n", 4);
    for (int i = 0; i < 4; ++i) frame += static_cast<char>(length >> 8 * i & 0xFF);
    SendRaw(frame + payload);
}

void RemoteClient::Login(const std::string& name, const std::string& password) {
    std::string login = name + std::string(32 - name.size(), '\0') + password + std::string(32 - password.size(), '\0');
    unsigned state = 32 + 7;
    for (char b : key) state = (state * 31 + static_cast<unsigned char>(b)) & 0xFFFF;
    for (char& c : login) {
        bool upper = c >= 'A' && c <= 'Z', lower = c >= 'a' && c <= 'z';
        if (!upper && !lower) continue;
        state = (state * 25173 + 13849) & 0xFFFF;
        int first = upper ? 'A' : 'a';
        c = static_cast<char>(first + (c - first + static_cast<int>((state >> 8) % 26)) % 26);
    }
    SendText(login);
}

void RemoteClient::Read() {
    char buffer[4096];
    ssize_t got;
    while ((got = recv(socket_, buffer, sizeof buffer, MSG_DONTWAIT)) > 0)
        received_.append(buffer, static_cast<size_t>(got));
    if (got == 0 || (errno != EAGAIN && errno != EINTR)) closed_ = true;
    while (received_.size() >= 8) {
        size_t length = 0;
        for (size_t i = 0; i < 4; ++i)
            length |= static_cast<size_t>(static_cast<unsigned char>(received_[4 + i])) << 8 * i;
        if (received_.size() < length) return;
        std::string payload = received_.substr(8, length - 9);
        received_.erase(0, length);
        if (key.empty())
            key = payload;
        else
            answers.push_back(payload);
    }
}
