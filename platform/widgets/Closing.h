#pragma once

// While a window stores what is open before it closes (see mayClose). Who is leaving isn't asked to choose from a list
// what half a name means.
bool isClosing();
