#pragma once

#include <functional>

// While a window stores what is open before it closes (see mayClose), or before somebody goes to another one. Who is
// leaving isn't asked to choose from a list what half a name means.
bool isClosing();
void storeLeaving(const std::function<void()> &store);
