#include "platform/widgets/Page.h"

#include "platform/widgets/Guard.h"
#include "platform/widgets/Message.h"

#include <QDialog>
#include <QEvent>
#include <QTimer>
#include <QToolBar>
#include <QVBoxLayout>

namespace {

QVBoxLayout *stacked(QWidget *window)
{
    auto *const rows = new QVBoxLayout(window);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    return rows;
}

// Goes when the window in it has closed itself, and asks it first.
class Over : public QDialog
{
public:
    Over(QWidget *at, QWidget *window)
        : QDialog(at)
        , m_window(window)
    {
        setWindowTitle(window->windowTitle());
        resize(1180, 620);
        stacked(this)->addWidget(window);
        window->installEventFilter(this);
        window->setFocus();
    }

    void reject() override { m_window->close(); }

protected:
    bool eventFilter(QObject *window, QEvent *event) override
    {
        if (event->type() == QEvent::HideToParent)
            QTimer::singleShot(0, this, &QDialog::accept);
        return QDialog::eventFilter(window, event);
    }

private:
    QWidget *m_window;
};

} // namespace

Page::Page(QWidget *parent)
    : QWidget(parent)
    , m_commands(this)
    , m_rows(stacked(this))
{
}

void Page::setCommands(const QList<Command> &commands)
{
    m_commands.add(commands);
    m_rows->insertWidget(0, m_commands.makeToolBar());
}

FieldGroup &Page::addFields(const QList<FieldSpec> &fields)
{
    auto *const form = new FieldForm(fields, FieldForm::Head);
    m_rows->addWidget(form);
    return form->fields();
}

void Page::setContent(QWidget *content) { m_rows->addWidget(content, 1); }

void Page::leave()
{
    QWidget *whole = this;
    for (QWidget *each = this; !each->isWindow() && each->parentWidget(); each = each->parentWidget())
        if (dynamic_cast<Page *>(each->parentWidget()))
            whole = each->parentWidget();
    whole->close();
}

bool mayClose(QWidget *window, const std::function<void()> &store)
{
    const auto loses = [window](const QString &reason) {
        return !reason.isEmpty() && ask(window, reason + QStringLiteral("\n没有保存，仍要退出吗？"));
    };
    bool may = true;
    return guarded(window, [&] {
        try {
            store();
        } catch (const Refused &refused) {
            may = loses(refused.text);
        } catch (const ConnectionLost &lost) {
            may = loses(lost.text);
        }
    }) && may;
}

void showOver(QWidget *at, QWidget *window) { Over(at, window).exec(); }
