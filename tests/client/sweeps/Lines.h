#pragma once

class Database;
class QWidget;

// What somebody collects in a window before she gives its commands: lines of a document, a bill or a sheet, until there
// are as many. A window that collects none stays as it is.
void addLines(QWidget &window, Database &database, int count);
