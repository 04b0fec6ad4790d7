#pragma once

class QCoreApplication;

// F10 leads to the commands of a window that have no key of their own.
void leadToCommands(QCoreApplication &application);
