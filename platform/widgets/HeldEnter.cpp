#include "platform/widgets/HeldEnter.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPlainTextEdit>

namespace {

class HeldEnter : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (event->type() != QEvent::KeyPress || !object->isWindowType())
            return false;
        const auto *const key = static_cast<QKeyEvent *>(event);
        const bool isEnter = key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter;
        return isEnter && key->isAutoRepeat() && !qobject_cast<QPlainTextEdit *>(QApplication::focusWidget());
    }
};

} // namespace

void takeEnterOnce(QCoreApplication &application) { application.installEventFilter(new HeldEnter(&application)); }
