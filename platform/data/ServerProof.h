#pragma once

struct Connection;

// As libpq's option of that name. Another computer proves over TLS that it knows the password, and never gets to read it;
// neither does anybody between.
const char *channelBinding(const Connection &server);
