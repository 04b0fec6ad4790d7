/*
 * Asks each CommandCheck from the window up through its parents; the first that throws ends the
 * walk.
 */
#include "platform/widgets/CommandCheck.h"

#include <QWidget>

void checkCommand(const QWidget *window)
{
    for (const QWidget *frame = window; frame; frame = frame->parentWidget())
        if (const auto *const check = dynamic_cast<const CommandCheck *>(frame))
            check->checkCommand(window);
}
