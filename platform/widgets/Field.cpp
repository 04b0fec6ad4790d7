#include "platform/widgets/Field.h"

#include "platform/data/Errors.h"
#include "platform/data/Format.h"
#include "platform/data/Joined.h"
#include "platform/data/Marks.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QKeyEvent>
#include <QMenu>
#include <QPainter>
#include <QScopedValueRollback>
#include <QStyleOptionFrame>
#include <QTextDocument>

using namespace Qt::StringLiterals;

namespace {

const QString yes = u"是"_s;
const QString no = u"否"_s;

Qt::FocusPolicy policyOf(bool readOnly) { return readOnly ? Qt::ClickFocus : Qt::StrongFocus; }

// What is only shown and too long for its box ends with an ellipsis, and shows whole in a tooltip. With the focus it
// can be scrolled.
class Shortened : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        auto *const field = event->type() == QEvent::Paint ? static_cast<QLineEdit *>(object) : nullptr;
        if (!field || !field->isReadOnly() || field->hasFocus())
            return false;
        QStyleOptionFrame frame;
        frame.initFrom(field);
        frame.rect = field->rect();
        frame.lineWidth = field->style()->pixelMetric(QStyle::PM_DefaultFrameWidth, &frame, field);
        frame.state |= QStyle::State_Sunken | QStyle::State_ReadOnly;
        const QRect room = field->style()
                               ->subElementRect(QStyle::SE_LineEditContents, &frame, field)
                               .marginsRemoved(field->textMargins());
        const QString text = field->displayText();
        const QString shown = field->fontMetrics().elidedText(text, Qt::ElideRight, room.width() - 4);
        const QString hint = shown == text ? QString() : text;
        if (hint != m_hint)
            field->setToolTip(m_hint = hint);
        if (shown == text)
            return false;
        QPainter painter(field);
        field->style()->drawPrimitive(QStyle::PE_PanelLineEdit, &frame, &painter, field);
        painter.setPen(field->palette().color(QPalette::Text));
        painter.drawText(room.adjusted(2, 0, -2, 0), int(Qt::AlignVCenter | Qt::AlignLeft), shown);
        return true;
    }

private:
    QString m_hint;
};

// Keeps a text marked that is to be replaced. When a window is active again, Qt asks only later whether the box has the
// focus, and by then a message may have it.
class KeptMark : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (event->type() != QEvent::WindowActivate)
            return false;
        auto *const field = static_cast<QLineEdit *>(object);
        if (field->window()->focusWidget() != field)
            field->deselect();
        field->update();
        return true;
    }
};

} // namespace

void focusToRetype(QWidget *typedInto)
{
    typedInto->setFocus(Qt::TabFocusReason);
    auto *const choice = qobject_cast<QComboBox *>(typedInto);
    if (auto *const line = choice ? choice->lineEdit() : qobject_cast<QLineEdit *>(typedInto))
        line->selectAll();
}

// --- what all have in common ---

Field::Field(QWidget *widget, const QString &name)
    : m_widget(widget)
{
    widget->setObjectName(name);
}

void Field::setText(const QString &text)
{
    const QScopedValueRollback showing(m_isShowing, true);
    show(text);
    m_isModified = false;
    setRefused(false);
    setStored();
}

void Field::restate(const QString &text)
{
    const QString stored = m_stored;
    setText(text);
    m_stored = stored;
}

void Field::join(const QString &now)
{
    const QString shown = m_stored, typed = text();
    setText(now);
    if (typed == shown)
        return;
    const QString theirs = text(); // as this field writes it
    restate(typed);
    joined(shown, typed, theirs);
}

bool Field::isRefused() const { return m_widget->property("invalid").toBool(); }

void Field::setRefused(bool refused)
{
    if (refused == isRefused())
        return;
    m_widget->setProperty("invalid", refused);
    m_widget->update();
}

void Field::edited()
{
    if (m_isShowing)
        return;
    m_isModified = true;
    setRefused(false);
    if (onEdited)
        guarded(m_widget, onEdited);
}

// --- one line of text ---

TextField::TextField(const QString &name, QWidget *parent)
    : QLineEdit(parent)
    , Field(this, name)
{
    installEventFilter(new Shortened(this));
    installEventFilter(new KeptMark(this));
    connect(this, &QLineEdit::textChanged, this, [this] { edited(); });
}

void TextField::setReadOnly(bool readOnly)
{
    QLineEdit::setReadOnly(readOnly);
    setFocusPolicy(policyOf(readOnly));
}

void TextField::show(const QString &text)
{
    if (QLineEdit::text() == text)
        return;
    QLineEdit::setText(text);
    if (hasFocus())
        selectAll(); // what follows from a box, or a refusal, comes after the focus: 50 must not land inside 12.00
    else
        setCursorPosition(0); // of a long text, the beginning tells more
}

NumberField::NumberField(const QString &name, QWidget *parent)
    : TextField(name, parent)
{
    setAlignment(Qt::AlignRight);
    setAttribute(Qt::WA_InputMethodEnabled, false);
}

void NumberField::tidy()
{
    if (text().isEmpty())
        return;
    const QString number = typedNumber(text());
    if (number.isNull())
        throw Refused(u"“%1”不是数字，请重新输入。"_s.arg(text()));
    if (number != text())
        QLineEdit::setText(number);
}

void NumberField::show(const QString &text)
{
    TextField::show(moneyPattern(name(), caption()).isEmpty() ? text : withCents(text));
}

void NumberField::focusInEvent(QFocusEvent *event)
{
    TextField::focusInEvent(event);
    m_isClickedInto = false;
    QLineEdit::setModified(false);
}

// Until somebody types, the first click marks the number, as Enter does: 50 must not land inside 0.00.
void NumberField::mouseReleaseEvent(QMouseEvent *event)
{
    TextField::mouseReleaseEvent(event);
    if (!std::exchange(m_isClickedInto, true) && !QLineEdit::isModified() && !hasSelectedText())
        selectAll();
}

// --- several lines ---

MemoField::MemoField(const QString &name, QWidget *parent)
    : QPlainTextEdit(parent)
    , Field(this, name)
{
    setTabChangesFocus(true);
    document()->setDocumentMargin(5);
    connect(this, &QPlainTextEdit::textChanged, this, [this] { edited(); });
}

void MemoField::setReadOnly(bool readOnly)
{
    QPlainTextEdit::setReadOnly(readOnly);
    setFocusPolicy(policyOf(readOnly));
}

// --- yes or no ---

CheckField::CheckField(const QString &name, const QString &caption, QWidget *parent)
    : QCheckBox(caption, parent)
    , Field(this, name)
{
    setStored();
    connect(this, &QCheckBox::toggled, this, [this] { edited(); });
}

QString CheckField::text() const { return isChecked() ? yes : no; }

void CheckField::show(const QString &text) { setChecked(text.trimmed() == yes); }

void CheckField::setReadOnly(bool readOnly)
{
    m_isReadOnly = readOnly;
    setFocusPolicy(policyOf(readOnly));
    setProperty("readOnly", readOnly); // for its looks
    update();
}

void CheckField::nextCheckState()
{
    if (!m_isReadOnly)
        QCheckBox::nextCheckState();
}

// --- one of several values ---

ChoiceField::ChoiceField(const QString &name, QWidget *parent)
    : QComboBox(parent)
    , Field(this, name)
{
    setEditable(true);
    setInsertPolicy(NoInsert);
    setCompleter(nullptr);
    setMaxVisibleItems(16);
    connect(this, &QComboBox::currentTextChanged, this, [this] { edited(); });
    connect(this, &QComboBox::activated, this, [this] {
        if (lineEdit())
            lineEdit()->selectAll(); // typing replaces the pick
    });
}

void ChoiceField::tidy()
{
    if (!m_listedOnly || text().isEmpty())
        return;
    if (valuesWanted)
        setValues(valuesWanted());
    if (count() == 0)
        return;
    const int meant = listed(text());
    if (meant < 0)
        throw Refused(u"“%1”不在列表中，请按 F4 从列表中选择。"_s.arg(text()));
    if (itemText(meant) != currentText())
        setEditText(itemText(meant));
}

// -1 when it isn't there, or could be several.
int ChoiceField::listed(const QString &typed) const
{
    int found = findText(typed, Qt::MatchFixedString); // in any letter case
    if (found >= 0 || !mnemonicOf)
        return found;
    for (int i = 0; i < count(); ++i) {
        if (mnemonicOf(itemText(i)).compare(typed, Qt::CaseInsensitive) != 0)
            continue;
        if (found >= 0)
            return -1;
        found = i;
    }
    return found;
}

void ChoiceField::setReadOnly(bool readOnly)
{
    m_isReadOnly = readOnly;
    setFocusPolicy(policyOf(readOnly));
    if (lineEdit())
        lineEdit()->setReadOnly(readOnly);
    setProperty("readOnly", readOnly); // for its looks
    update();
}

void ChoiceField::setValues(const QStringList &values)
{
    if (QStringList now; count() == values.size()) {
        for (int i = 0; i < count(); ++i)
            now += itemData(i).toString();
        if (now == values)
            return;
    }
    const QString kept = currentText();
    const QSignalBlocker quiet(this);
    clear();
    for (const QString &value : values)
        addItem(withoutMarks(value), value);
    show(kept);
}

void ChoiceField::showPopup()
{
    if (m_isReadOnly)
        return;
    const auto offer = [this] {
        if (valuesWanted)
            setValues(valuesWanted());
        mustOffer(count());
    };
    if (!guarded(this, offer))
        return;
    QComboBox::showPopup();
    if (currentIndex() < 0) // Enter takes the first one: it is seen
        view()->setCurrentIndex(model()->index(0, modelColumn()));
}

void ChoiceField::show(const QString &text)
{
    setCurrentIndex(findText(text));
    if (isEditable())
        setEditText(text);
}

// Turning the wheel scrolls the page; it must not change a value on its way.
void ChoiceField::wheelEvent(QWheelEvent *event) { event->ignore(); }

// --- several of them ---

ListField::ListField(const QString &name, QWidget *parent)
    : QListWidget(parent)
    , Field(this, name)
{
    setSelectionMode(ExtendedSelection);
    setProperty("field", true);
}

QStringList ListField::values() const
{
    QStringList values;
    for (int i = 0; i < count(); ++i)
        values += item(i)->text();
    return values;
}

QString ListField::text() const { return values().join(u'&'); }

void ListField::show(const QString &text)
{
    clear();
    for (const QString &value : text.split(u'&', Qt::SkipEmptyParts))
        if (!value.trimmed().isEmpty())
            addItem(value.trimmed());
}

void ListField::setReadOnly(bool readOnly)
{
    m_isReadOnly = readOnly;
    setFocusPolicy(policyOf(readOnly));
}

void ListField::removeSelected()
{
    if (m_isReadOnly || selectedItems().isEmpty())
        return;
    QStringList names;
    for (const QListWidgetItem *const item : selectedItems())
        names += item->text();
    if (!ask(this, u"确定删除吗?\n"_s + names.join(u'、'), { .buttons = Question::OkCancel }))
        return;
    qDeleteAll(selectedItems());
    edited();
}

void ListField::choose()
{
    guarded(this, [this] {
        const std::optional<QStringList> chosen = valuesWanted();
        if (!chosen)
            return;
        show(chosen->join(u'&'));
        edited();
    });
}

void ListField::contextMenuEvent(QContextMenuEvent *event)
{
    QMenu menu(this);
    if (valuesWanted)
        menu.addAction(u"添加"_s, QKeySequence(Qt::Key_Insert), this, [this] { choose(); })->setEnabled(mayAdd());
    menu.addAction(u"删除"_s, QKeySequence::Delete, this, [this] { removeSelected(); })
        ->setEnabled(!m_isReadOnly && !selectedItems().isEmpty());
    const Kept kept(this); // events go on
    menu.exec(event->globalPos());
}

void ListField::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Delete)
        removeSelected();
    else if (event->key() == Qt::Key_Insert && mayAdd())
        choose();
    else
        QListWidget::keyPressEvent(event);
}

// An empty list says how to fill it.
void ListField::paintEvent(QPaintEvent *event)
{
    QListWidget::paintEvent(event);
    if (count() > 0 || !mayAdd())
        return;
    QPainter painter(viewport());
    painter.setPen(look::inkOff);
    painter.drawText(viewport()->rect().adjusted(look::cellPadding, 4, 0, 0), u"按 Insert 键添加"_s);
}
