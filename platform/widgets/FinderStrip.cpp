/*
 * Lays out captioned boxes in a row with two labels, and runs the search given for a box when
 * Enter is pressed in it. The search works on the list by itself; the strip only looks at the list
 * afterwards, to decide what becomes of the typed text. The list isn't owned and may go first,
 * which is why it is held by a QPointer and tested before use.
 */
#include "platform/widgets/FinderStrip.h"

#include "platform/data/Dataset.h"
#include "platform/widgets/Commands.h"
#include "platform/widgets/Field.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/LookPaint.h"
#include "platform/widgets/Scans.h"

#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QShortcut>

FinderStrip::FinderStrip(QWidget *rows, QWidget *parent)
    : QWidget(parent)
    , m_rows(rows)
    , m_note(look::makeLabel({}, look::Text::Note))
    , m_found(look::makeLabel({}))
{
    auto *const row = new QHBoxLayout(this);
    row->setContentsMargins(look::windowEdge, 6, look::windowEdge, 6);
    row->setSpacing(look::fieldGap);
    row->addLayout(m_boxes = new QHBoxLayout);
    m_boxes->setSpacing(look::labelGap);
    row->addWidget(m_note, 1);
    row->addWidget(m_found);
}

QLineEdit *FinderStrip::add(const QString &caption, const std::function<void(const QString &)> &find)
{
    const Caption parts = captionOf(caption.trimmed());
    auto *const box = new QLineEdit;
    box->setFixedSize(180, look::field);
    box->setAccessibleName(parts.text);
    box->installEventFilter(this);
    acceptScans(box);
    if (m_boxes->count() > 0)
        m_boxes->addSpacing(look::labelGap);
    m_boxes->addWidget(look::makeLabel(parts.text + parts.key));
    m_boxes->addWidget(box);
    // The shortcut belongs to the strip, not to the box, and works from anywhere in the window.
    if (const QKeySequence key = keyOf(caption.trimmed()); !key.isEmpty())
        connect(new QShortcut(key, this), &QShortcut::activated, box, [box] { focusToRetype(box); });
    // After a refusal the text stays as typed. When a grid has no rows left, it is selected, to be
    // corrected or typed over; otherwise, also for a list that is no Grid, the box is emptied.
    connect(box, &QLineEdit::returnPressed, this, [this, box, find] {
        if (!guarded(
                this, [&] { find(box->text().trimmed()); }, box))
            return;
        const auto *const list = dynamic_cast<const Grid *>(m_rows.data());
        list && list->dataset() && list->dataset()->isEmpty() ? box->selectAll() : box->clear();
    });
    // The first box added gets the focus that is given to the strip.
    if (!focusProxy())
        setFocusProxy(box);
    return box;
}

void FinderStrip::setNote(const QString &text) { m_note->setText(text); }

void FinderStrip::setFound(const QString &text) { m_found->setText(text); }

bool FinderStrip::eventFilter(QObject *, QEvent *event)
{
    // Each box sends its events through here; what isn't Down goes on to the box itself.
    if (event->type() != QEvent::KeyPress || static_cast<QKeyEvent *>(event)->key() != Qt::Key_Down || !m_rows)
        return false;
    m_rows->setFocus();
    return true;
}

bool typeAfresh(QLineEdit &box, const QKeyEvent &key)
{
    // Shift and the number pad still type: "A" or a 5 from the pad begins a text. Alt+A also
    // carries a text, but is refused for its modifier, and a single space is left to the list.
    const QString text = key.text();
    if (text.isEmpty() || !text.at(0).isPrint() || text == u" "
        || key.modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier))
        return false;
    box.setFocus();
    box.clear();
    box.insert(text);
    return true;
}
