#pragma once

#include <QString>

// Where the client keeps what belongs to its user: settings, logs, exports. The program's own folder when it holds a
// Software_Set.ini and can be written to, else a folder in the user's home.
QString dataFolder();
