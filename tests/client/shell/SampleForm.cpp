#include "client/shell/Modules.h"

#include <QLabel>

// A window as another company might deliver it.
extern "C" Q_DECL_EXPORT QWidget *CreateForm(Session &, const ModuleCall &call)
{
    return call.parameter.isEmpty() ? nullptr : new QLabel(call.parameter);
}
