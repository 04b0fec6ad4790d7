#include "platform/widgets/EnterKey.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QToolButton>

namespace {

class EnterKey : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (event->type() != QEvent::KeyPress)
            return false;
        const auto *const key = static_cast<QKeyEvent *>(event);
        if (key->key() != Qt::Key_Return && key->key() != Qt::Key_Enter)
            return false;
        if (object->isWindowType())
            return key->isAutoRepeat() && !qobject_cast<QPlainTextEdit *>(QApplication::focusWidget());
        const bool isButton = qobject_cast<QPushButton *>(object) || qobject_cast<QToolButton *>(object);
        if (!isButton || (key->modifiers() & ~Qt::KeypadModifier))
            return false;
        static_cast<QAbstractButton *>(object)->click();
        return true;
    }
};

} // namespace

void ruleEnter(QCoreApplication &application) { application.installEventFilter(new EnterKey(&application)); }
