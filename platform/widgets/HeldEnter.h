#pragma once

class QCoreApplication;

// An Enter that is held down counts once: what opens under it is read before it is answered.
void takeEnterOnce(QCoreApplication &application);
