#include "platform/widgets/Page.h"

#include "platform/widgets/Closing.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Scans.h"

#include <QApplication>
#include <QCloseEvent>
#include <QDialog>
#include <QPointer>
#include <QRadioButton>
#include <QScopedValueRollback>
#include <QToolBar>
#include <QVBoxLayout>

namespace {

bool closing = false;

QVBoxLayout *stacked(QWidget *window)
{
    auto *const rows = new QVBoxLayout(window);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    return rows;
}

// Leaving the dialog is leaving the window in it, and goes the way that the window goes.
class Over : public QDialog
{
public:
    Over(QWidget *at, QWidget *window)
        : QDialog(at ? at->window() : nullptr)
        , m_window(window)
    {
        setWindowTitle(window->windowTitle());
        resize(1180, 620);
        stacked(this)->addWidget(window);
        window->setAttribute(Qt::WA_DeleteOnClose);
        connect(window, &QObject::destroyed, this, &QDialog::accept, Qt::QueuedConnection);
        window->setFocus();
    }

    void reject() override
    {
        if (m_window)
            m_window->close();
    }

private:
    QPointer<QWidget> m_window;
};

// Enter on one of several choices takes it and goes on, as in a field. Nobody else in a page wants that key.
class EnterChooses : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        auto *const choice = qobject_cast<QRadioButton *>(QApplication::focusWidget());
        if (!choice || event->type() != QEvent::KeyPress)
            return false;
        const int key = static_cast<QKeyEvent *>(event)->key();
        if (key != Qt::Key_Return && key != Qt::Key_Enter)
            return false;
        choice->click();
        QWidget *next = choice->nextInFocusChain();
        while (next != choice
            && (qobject_cast<QRadioButton *>(next) || !next->isVisible() || !(next->focusPolicy() & Qt::TabFocus)))
            next = next->nextInFocusChain();
        next->setFocus(Qt::TabFocusReason);
        return true;
    }
};

} // namespace

Page::Page(QWidget *parent)
    : QWidget(parent)
    , m_commands(this)
    , m_rows(stacked(this))
{
    installEventFilter(new EnterChooses(this));
    m_rows->addStretch(); // takes the height that no content wants
}

void Page::setCommands(const QList<Command> &commands)
{
    m_commands.add(commands);
    m_rows->insertWidget(0, m_commands.makeToolBar());
}

FieldGroup &Page::addFields(const QList<FieldSpec> &fields)
{
    auto *const form = new FieldForm(fields, FieldForm::Filters);
    acceptScans(form);
    for (const FieldSpec &field : fields) // a code is no day and no number
        if (QList{ FieldSpec::Number, FieldSpec::Date, FieldSpec::DateTime, FieldSpec::Time }.contains(field.kind))
            acceptScans(form->fields().field(field.name)->widget(), [](const QString &) { return false; });
    add(form);
    return form->fields();
}

QHBoxLayout &Page::addStrip()
{
    auto *const strip = new QWidget;
    auto *const row = new QHBoxLayout(strip);
    row->setContentsMargins(look::windowEdge, 6, look::windowEdge, 6);
    row->setSpacing(look::labelGap);
    add(strip);
    return *row;
}

void Page::add(QWidget *part) { m_rows->insertWidget(m_rows->count() - 1, part); }

void Page::setContent(QWidget *content) { m_rows->insertWidget(m_rows->count() - 1, content, 1); }

void Page::leave()
{
    QWidget *whole = this;
    for (QWidget *each = this; !each->isWindow() && each->parentWidget(); each = each->parentWidget())
        if (dynamic_cast<Page *>(each->parentWidget()))
            whole = each->parentWidget();
    whole->close();
}

void Page::keepTyped(const FieldGroup &fields)
{
    keepTyped([&fields] { return fields.hasChanges(); });
}

void Page::keepTyped(const std::function<bool()> &hasChanges) { m_kept += hasChanges; }

bool Page::hasChanges() const
{
    return std::any_of(
        m_kept.cbegin(), m_kept.cend(), [](const std::function<bool()> &hasChanges) { return hasChanges(); });
}

bool Page::event(QEvent *event)
{
    const bool isHandled = QWidget::event(event);
    if (event->type() == QEvent::Close)
        m_hasClosed = event->isAccepted();
    else if (event->type() == QEvent::Show)
        m_hasClosed = false;
    return isHandled;
}

void Page::closeEvent(QCloseEvent *event)
{
    event->setAccepted((!onClose || mayClose(this, onClose)) && (!hasChanges() || mayLoseTyped(this)));
}

bool mayLoseTyped(QWidget *window)
{
    return ask(window, QStringLiteral("输入的内容还没有保存，确定要放弃吗？"), { .sign = Sign::Warning });
}

bool isClosing() { return closing; }

void storeLeaving(const std::function<void()> &store)
{
    const QScopedValueRollback leaves(closing, true);
    store();
}

bool mayClose(QWidget *window, const std::function<void()> &store)
{
    const QScopedValueRollback closes(closing, true);
    const auto loses = [window](const QString &reason) {
        return !reason.isEmpty() && ask(window, reason + QStringLiteral("\n没有保存，仍要退出吗？"));
    };
    bool may = true;
    return guarded(window, [&] {
        try {
            store();
        } catch (const Refused &refused) {
            may = loses(refused.text);
        } catch (const DatabaseFault &fault) {
            logFault(fault.text, fault.details);
            may = loses(fault.text);
        }
    }) && may;
}

void showOver(QWidget *at, QWidget *window)
{
    Over over(at, window);
    over.exec();
    wakeBelow(&over);
}
