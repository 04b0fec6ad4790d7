#pragma once

#include "exchange/nodes/Sockets.h"

// One request to a node and its reply, on a connection that stays open.
struct HttpReply
{
    enum Fault { None, SendFailed, Late, Broken, NoLength };

    Fault fault = None;
    int status = 500;
    QByteArray content;
};

struct HttpLimits
{
    std::chrono::seconds time; // for sending, and again for receiving
    bool lengthRequired = true; // else a reply that doesn't tell its length ends with its head
};

HttpReply httpExchange(int socket, QByteArrayView head, QByteArrayView body, const HttpLimits &limits);
