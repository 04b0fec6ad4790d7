/*
 * Builds the frame that dialogs share: the content, a line, and below it a row of buttons in three
 * parts. The work of each button added here runs in guarded(), and a confirm button closes the
 * dialog only after its work. Escape and the window's own cross go through reject(), which first
 * makes sure that nothing typed is lost against the user's will. askText() shows the usual order:
 * fill the content, add the buttons, then exec().
 */
#include "platform/widgets/Dialog.h"

#include "platform/data/Marks.h"
#include "platform/widgets/FieldGroup.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/KeptKeys.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Page.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

Dialog::Dialog(QWidget *at, const QString &title)
    : QDialog(at ? at->window() : nullptr)
{
    setWindowTitle(withoutMarks(title));
    auto *rows = new QVBoxLayout(this);
    rows->setContentsMargins(0, 0, 0, 0);
    rows->setSpacing(0);
    rows->addLayout(m_content = new QVBoxLayout, 1);
    setEdges(look::dialogEdge);
    m_content->setSpacing(look::labelGap);

    rows->addWidget(look::makeLine(Qt::Horizontal));

    auto *buttons = new QHBoxLayout;
    buttons->setContentsMargins(look::windowEdge, 9, look::windowEdge, 9);
    buttons->setSpacing(0);
    // Left and right stretch alike, which keeps the middle buttons in the middle while there is
    // room.
    buttons->addLayout(m_left = new QHBoxLayout, 1);
    buttons->addSpacing(look::buttonGap); // also where a narrow dialog leaves no other room
    buttons->addLayout(m_middle = new QHBoxLayout);
    buttons->addSpacing(look::buttonGap);
    buttons->addLayout(m_right = new QHBoxLayout, 1);
    for (QHBoxLayout *each : { m_left, m_middle, m_right })
        each->setSpacing(look::buttonGap);
    // The left part ends with its stretch and the right one begins with it, so both keep to the
    // outer edges; addAtLeft() therefore inserts before the last item.
    m_left->addStretch();
    m_right->addStretch();
    rows->addLayout(buttons);
}

void Dialog::setEdges(int edge) { m_content->setContentsMargins(edge, edge, edge, edge); }

QPushButton *Dialog::addButton(const QString &caption, const std::function<void()> &work)
{
    auto *button = new QPushButton(caption);
    button->setMinimumHeight(look::confirmButton);
    connect(button, &QPushButton::clicked, this, [this, work] { guarded(this, work); });
    m_middle->addWidget(button);
    return button;
}

QPushButton *Dialog::addConfirm(const QString &caption, const std::function<void()> &work)
{
    QPushButton *button = addButton(caption, [this, work] {
        // When work throws, accept() isn't reached and the dialog stays open.
        if (work)
            work();
        accept();
    });
    button->setDefault(true);
    return button;
}

QPushButton *Dialog::addCancel(const QString &caption)
{
    QPushButton *button = addButton(caption, [this] {
        // Without a question to put, reject() closes at once.
        m_hasChanges = {};
        reject();
    });
    button->setProperty("leavesAll", true);
    return button;
}

// A click there leaves the next keys to what the dialog is about.
static QWidget *besideKeys(QWidget *widget)
{
    // Tab still reaches it; another policy than the usual one is left as it is.
    if (qobject_cast<QAbstractButton *>(widget) && widget->focusPolicy() == Qt::StrongFocus)
        widget->setFocusPolicy(Qt::TabFocus);
    return widget;
}

void Dialog::addAtLeft(QWidget *widget) { m_left->insertWidget(m_left->count() - 1, besideKeys(widget)); }

void Dialog::addAtRight(QWidget *widget) { m_right->addWidget(besideKeys(widget)); }

void Dialog::keepTyped(FieldGroup &fields)
{
    fields.setStored();
    // The group is held by reference and must live as long as the dialog can be rejected.
    keepTyped([&fields] { return fields.hasChanges(); });
}

void Dialog::keepTyped(const std::function<bool()> &hasChanges) { m_hasChanges = hasChanges; }

int Dialog::exec()
{
    KeptKeys::drop(KeptKeys::typedSoFar()); // F12, 1, Enter
    return QDialog::exec();
}

void Dialog::reject()
{
    if (!m_hasChanges || !m_hasChanges() || mayLoseTyped(this))
        QDialog::reject();
}

std::optional<QString> askText(QWidget *at, const QString &title, const QString &label, const QString &text,
    const std::function<void(const QString &)> &check)
{
    Dialog dialog(at, title);
    auto *line = new QLineEdit(text);
    line->setMinimumSize(280, look::dialogField);
    dialog.content()->addWidget(look::makeLabel(label));
    dialog.content()->addWidget(line);
    dialog.addConfirm(QStringLiteral("确定(&Z)"), [&] {
        // check may throw to refuse the text, which then stays in the field to be mended.
        if (check)
            check(line->text().trimmed());
    });
    dialog.addCancel();
    line->selectAll();
    // Cancelled gives no value, which differs from an empty text that was confirmed.
    if (dialog.exec() != QDialog::Accepted)
        return std::nullopt;
    // The line belongs to the dialog, which lives to the end of this function, so it can still be
    // read after closing.
    return line->text().trimmed();
}
