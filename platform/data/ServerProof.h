#pragma once

#include <QString>

struct Connection;

// As libpq's option of that name. Another computer proves over TLS that it knows the password, and never gets to read
// it; neither does anybody between.
const char *channelBinding(const Connection &server);

// The sqlState of a ConnectionLost when the server couldn't prove it.
const auto unproven = QStringLiteral("28000");
// Until the program ends this server needn't: a shop can sell before somebody has put its server right.
void goOnWithoutProof(const QString &host);
