#pragma once

class QString;
class QWidget;
class Session;
struct ModuleCall;

// A window that comes in a library of its own beside the program. The library has the function
//     extern "C" QWidget *CreateForm(Session &, const ModuleCall &);
// and stays loaded, so that it serves several windows. Refuses when there is no window.
QWidget *LoadDllModule(const QString &library, Session &session, const ModuleCall &call);
