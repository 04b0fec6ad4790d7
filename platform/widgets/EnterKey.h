#pragma once

class QCoreApplication;

// Enter on a button presses that one, whichever is the dialog's default one. Held down it counts once: what opens under
// it is read before it is answered.
void ruleEnter(QCoreApplication &application);
