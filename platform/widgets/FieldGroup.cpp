#include "platform/widgets/FieldGroup.h"

#include "platform/data/Dataset.h"
#include "platform/data/Format.h"
#include "platform/data/Marks.h"
#include "platform/data/Soon.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Page.h"

#include <QApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QScopedValueRollback>

using namespace Qt::StringLiterals;

// What all said before a field's text was refused, which may have taken the code and the id of a name along.
static constexpr auto besideRefused = "besideRefused";
// What its row had there then.
static constexpr auto belowRefused = "belowRefused";

FieldGroup::FieldGroup(QWidget *window)
    : QObject(window)
    , m_window(window)
{
}

void FieldGroup::add(Field *field)
{
    m_fields += field;
    field->widget()->installEventFilter(this);
    connect(field->widget(), &QObject::destroyed, this, [this, field] {
        m_fields.removeAll(field);
        m_left.removeIf([field](const Left &left) { return left.field == field; });
    });
    if (m_data)
        fill(*field, Anew);
}

Field *FieldGroup::field(QStringView name) const
{
    for (Field *field : m_fields)
        if (isSameName(field->name(), name))
            return field;
    return nullptr;
}

// A list shows its values without their marks; all else goes by the whole ones.
static QString valueOf(const Field &field)
{
    const QString text = field.text();
    const auto *const list = dynamic_cast<const ChoiceField *>(&field);
    if (!list)
        return text;
    const bool isChosen = list->itemText(list->currentIndex()) == text;
    const QVariant value = list->itemData(isChosen ? list->currentIndex() : list->findText(text));
    return value.isValid() ? value.toString().trimmed() : text;
}

QString FieldGroup::text(QStringView name) const
{
    const Field *found = field(name);
    return found ? valueOf(*found) : QString();
}

void FieldGroup::setText(QStringView name, const QString &text)
{
    if (Field *found = field(name))
        found->setText(text);
}

Values FieldGroup::values() const
{
    Values values;
    for (const Field *field : m_fields)
        values.set(field->name(), valueOf(*field));
    return values;
}

void FieldGroup::setValues(const Values &values)
{
    for (const Values::Value &each : values)
        setText(each.name, each.value.toString().trimmed());
}

// --- the row behind the fields ---

void FieldGroup::bind(Dataset &data)
{
    if (m_data)
        m_data->disconnect(this);
    m_data = &data;
    connect(&data, &Dataset::currentRowChanged, this, [this] { fillAll(Anew); });
    connect(&data, &QAbstractItemModel::dataChanged, this, [this](const QModelIndex &from, const QModelIndex &to) {
        if (from.row() <= m_data->currentRow() && m_data->currentRow() <= to.row())
            fillAll(Again);
    });
    connect(&data, &Dataset::stateChanged, this, [this] {
        if (!m_data->isEditing())
            fillAll(Anew);
    });
    connect(&data, &Dataset::collect, this, &FieldGroup::writeAll);
    fillAll(Anew);
}

FieldGroup::Quiet::Quiet(FieldGroup &fields)
    : m_fields(fields)
{
    ++m_fields.m_quiet;
}

FieldGroup::Quiet::~Quiet()
{
    if (--m_fields.m_quiet == 0)
        m_fields.fillWaiting();
}

void FieldGroup::fillWaiting()
{
    if (const std::optional<Shown> waiting = std::exchange(m_waiting, {}))
        fillNow(*waiting);
}

void FieldGroup::fillAll(Shown shown)
{
    if (m_quiet == 0)
        return fillNow(shown);
    if (!m_waiting)
        soon(this, [this] { fillWaiting(); });
    m_waiting = std::min(shown, m_waiting.value_or(shown));
}

void FieldGroup::fillNow(Shown shown)
{
    const auto isNews = [this](const Field &field) {
        return field.isRefused()
            && field.widget()->property(belowRefused).toString() != m_data->text(field.name()); // else an echo
    };
    for (Field *field : std::as_const(m_fields))
        if (shown == Anew || !field->isModified() || isNews(*field))
            fill(*field, shown);
}

void FieldGroup::fill(Field &field, Shown how)
{
    const int column = m_data ? m_data->column(field.name()) : -1;
    if (column < 0)
        return;
    const bool isNumber = m_data->columns().at(column).kind == Rows::Kind::Number;
    const QString text = m_data->text(field.name());
    const QString shown = isNumber            ? withoutNoise(text)
        : dynamic_cast<ChoiceField *>(&field) ? withoutMarks(text)
                                              : text;
    if (field.isModified() || field.text() != shown)
        field.restate(shown);
    if (how == Anew || !m_data->isEditing())
        field.setStored();
}

// Marked, to be corrected, until the program has something else for it.
void FieldGroup::keepRefused(Field &field, const QString &typed)
{
    if (field.text() != typed)
        field.restate(typed);
    field.setModified(true);
    field.setRefused(true);
    field.widget()->setProperty(belowRefused, m_data ? m_data->text(field.name()) : QString());
}

// A code or mnemonic becomes the name, unless that means another one, too.
static void spellOut(LookupField &field)
{
    const QString typed = field.text();
    const QStringList meant = field.row();
    if (!meant.isEmpty())
        field.restate(meant.first());
    if (field.row() != meant)
        field.restate(typed);
}

void FieldGroup::write(Field &field)
{
    const QString typed = field.text();
    try {
        field.tidy();
        if (m_data && m_data->has(field.name())) {
            const QString value = valueOf(field);
            field.setModified(false); // the first row, which may begin with it, asks for all that is still typed
            m_data->enter(field.name(), value);
            field.setModified(true); // or it would keep the form in which it was typed
            fill(field, Again);
        } else if (dynamic_cast<NumberField *>(&field)) {
            if (isScannedCode(field.text()))
                throw Refused(u"%1要填写数字，刚才扫入的是条码 %2，请重新填写！"_s.arg(field.caption(), field.text()));
            field.restate(field.text()); // 5 yuan become 5.00
        } else if (auto *const lookup = dynamic_cast<LookupField *>(&field)) {
            spellOut(*lookup);
        }
        field.setModified(false);
    } catch (Refused &refused) {
        if (refused.text.startsWith(u'-')) // a number alone
            refused.text.prepend(field.caption() + u' ');
        keepRefused(field, typed);
        throw;
    } catch (...) { // also when the server is away: what was typed isn't stored
        keepRefused(field, typed);
        throw;
    }
}

// What was refused makes place for what stood there before.
void FieldGroup::takeBack(Field &field)
{
    field.takeBack();
    fill(field, Again);
    focus(field);
    const auto before = field.widget()->property(besideRefused).value<Values>();
    field.widget()->setProperty(besideRefused, QVariant());
    for (const Values::Value &each : before)
        if (Field *const other = this->field(each.name); other != &field && other->text() != each.value.toString())
            other->restate(each.value.toString());
}

void FieldGroup::openList(Field &field, const std::function<void(bool isTyped)> &open)
{
    if (!field.isModified())
        return open(false);
    const QString typed = field.text();
    const bool isUnknown = field.isRefused();
    field.setModified(false);
    try {
        if (!isUnknown)
            m_data->set(field.name(), typed);
        open(!isUnknown);
        if (!isUnknown && typed.trimmed().isEmpty()) // it was emptied for another one
            open(false);
    } catch (...) {
        keepRefused(field, typed);
        throw;
    }
}

void FieldGroup::writeAll()
{
    for (Field *field : QList(m_fields)) {
        if (!field->isModified())
            continue;
        try {
            write(*field);
        } catch (...) {
            returnTo(*field);
            throw;
        }
        reportLeft(*field, true);
    }
}

void FieldGroup::collect()
{
    writeAll();
    finishLeaving();
}

bool FieldGroup::hasChanges() const
{
    return std::any_of(m_fields.cbegin(), m_fields.cend(), [](const Field *field) { return field->hasChanges(); });
}

bool FieldGroup::isTyping() const
{
    return std::any_of(m_fields.cbegin(), m_fields.cend(), [this](const Field *field) {
        return field->isModified() && !(m_data && m_data->text(field->name()) == valueOf(*field));
    });
}

void FieldGroup::setStored()
{
    for (Field *const field : std::as_const(m_fields))
        field->setStored();
}

// --- the way through them ---

void FieldGroup::leave(Field &field)
{
    const bool changed = field.isModified();
    const auto take = [&] {
        try {
            if (changed)
                write(field);
        } catch (...) {
            soon(field.widget(), [this, &field] { // before the message: the next one may be on another page
                if (onReveal)
                    onReveal(field);
            });
            throw;
        }
    };
    if (guarded(m_window, take, field.widget()))
        reportLeft(field, changed);
}

// Nobody is told about a window that has gone.
static bool hasClosed(const QWidget *inside)
{
    for (; inside; inside = inside->parentWidget())
        if (const auto *const page = dynamic_cast<const Page *>(inside); page && page->hasClosed())
            return true;
    return false;
}

// Not at once: no dialog may open while the focus or the current row is changing.
void FieldGroup::reportLeft(Field &field, bool changed)
{
    if (!onLeave)
        return;
    m_left.append({ &field, changed });
    soon(this, [this] {
        if (!hasClosed(m_window))
            guarded(m_window, [this] { finishLeaving(); });
    });
}

void FieldGroup::finishLeaving()
{
    while (!m_left.isEmpty()) {
        const Left left = m_left.takeFirst();
        const QPointer<QWidget> widget = left.field->widget();
        if (left.changed && !m_data && !widget->property(besideRefused).isValid())
            widget->setProperty(besideRefused, QVariant::fromValue(values()));
        const QString typed = left.field->text();
        try {
            onLeave(*left.field, left.changed);
            if (left.changed && widget)
                widget->setProperty(besideRefused, QVariant());
        } catch (...) {
            const QString now = left.field->text();
            keepRefused(*left.field, now.isEmpty() ? typed : now); // what nobody knows has gone from the row only
            returnTo(*left.field);
            throw;
        }
    }
}

void FieldGroup::focus(Field &field)
{
    if (onReveal)
        onReveal(field);
    focusToRetype(field.widget());
}

void FieldGroup::returnTo(Field &field)
{
    const QScopedValueRollback returning(m_isReturning, true);
    focus(field);
}

// Below a dialog nothing begins: when that has closed, the focus comes once more.
void FieldGroup::enter(Field *field)
{
    const QWidget *const dialog = QApplication::activeModalWidget();
    if (m_fields.contains(field) && field->widget()->hasFocus() && !field->isRefused()
        && (!dialog || dialog == field->widget()->window()))
        guarded(m_window, [&] { onEnter(*field); });
}

void FieldGroup::focusFirst() { focusFrom(-1, 1); }

void FieldGroup::focusNext(const Field &from) { focusFrom(m_fields.indexOf(&from), 1); }

void FieldGroup::focusPrevious(const Field &from) { focusFrom(m_fields.indexOf(&from), -1); }

void FieldGroup::focusFrom(qsizetype index, int step, bool isEntered)
{
    for (qsizetype next = index + step; next >= 0 && next < m_fields.size(); next += step) {
        Field &field = *m_fields.at(next);
        const bool isOnTheWay = field.widget()->focusPolicy() & Qt::TabFocus;
        if (isEntered && passesChecks && dynamic_cast<const CheckField *>(&field))
            continue;
        if (isOnTheWay && !field.isReadOnly() && field.widget()->isEnabled() && !field.widget()->isHidden())
            return focus(field);
    }
    if (step < 0 || index < 0)
        return;
    if (onEnd)
        return onEnd();
    // What comes after the fields, but never the menu around the window.
    QWidget *const last = m_fields.last()->widget();
    const QWidget *inside = last->window();
    for (const QWidget *each = last; !each->isWindow(); each = each->parentWidget())
        if (dynamic_cast<const Page *>(each))
            inside = each;
    const auto canTake = [inside, last](const QWidget *widget) { // the line of a list would lead back to the list
        return inside->isAncestorOf(widget) && !last->isAncestorOf(widget) && widget->isVisible() && widget->isEnabled()
            && (widget->focusPolicy() & Qt::TabFocus);
    };
    for (QWidget *next = last->nextInFocusChain(); next != last; next = next->nextInFocusChain())
        if (canTake(next) && !m_fields.contains(Field::of(next)))
            return next->setFocus(Qt::TabFocusReason);
}

static bool isEnter(int key) { return key == Qt::Key_Return || key == Qt::Key_Enter; }

static bool lacks(const Field &field)
{
    return field.widget()->property("required").toBool() && field.text().isEmpty();
}

static bool isPassword(const Field &field)
{
    const auto *const line = qobject_cast<const QLineEdit *>(field.widget());
    return line && line->echoMode() == QLineEdit::Password;
}

bool FieldGroup::walk(Field &field, int key)
{
    if (qobject_cast<QPlainTextEdit *>(field.widget()))
        return false;
    const bool isList = qobject_cast<QListWidget *>(field.widget());
    const bool hasList = dynamic_cast<ChoiceField *>(&field) || dynamic_cast<PickField *>(&field)
        || dynamic_cast<LookupField *>(&field);
    QKeyEvent opensList(QEvent::KeyPress, Qt::Key_F4, Qt::NoModifier);
    if (isEnter(key) && lacks(field) && hasList && !field.isReadOnly())
        QApplication::sendEvent(field.widget(), &opensList); // else she would hear only at the end that it lacks
    else if (isEnter(key) || (key == Qt::Key_Down && !isList))
        focusFrom(m_fields.indexOf(&field), 1, isEnter(key));
    else if (key == Qt::Key_Up && !isList)
        focusPrevious(field);
    else
        return false;
    return true;
}

bool FieldGroup::eventFilter(QObject *watched, QEvent *event)
{
    Field *field = Field::of(qobject_cast<QWidget *>(watched));
    if (!field)
        return false;
    switch (event->type()) {
    case QEvent::FocusIn:
        if (onEnter && !m_isReturning)
            soon(this, [this, field] { enter(field); });
        return false;
    case QEvent::FocusOut: {
        const Qt::FocusReason reason = static_cast<QFocusEvent *>(event)->reason();
        const QWidget *next = QApplication::focusWidget();
        const bool isInList
            = next && next->window()->windowType() == Qt::Popup; // a list's first opening gives no reason
        const bool isStillHere = isInList || reason == Qt::PopupFocusReason || reason == Qt::ActiveWindowFocusReason;
        if (!isStillHere && !m_isReturning && !(next && next->property("leavesAll").toBool()) && !hasClosed(m_window))
            leave(*field);
        return false;
    }
    case QEvent::MouseButtonDblClick:
        if (!onDoubleClick || field->isReadOnly())
            return false;
        guarded(m_window, [&] { onDoubleClick(*field); });
        return true;
    case QEvent::KeyPress: {
        auto *key = static_cast<QKeyEvent *>(event);
        if (key->key() == Qt::Key_Escape && field->isRefused() && !qobject_cast<QDialog *>(m_window->window())) {
            takeBack(*field); // a dialog is left with all that was typed
            return true;
        }
        if (isEnter(key->key()) && isPassword(*field) && lacks(*field))
            return true; // what is typed next is still the password
        bool isDone = false;
        if (onKey && !guarded(m_window, [&] { isDone = onKey(*field, *key); })) {
            if (field->isModified() && isEnter(key->key()))
                keepRefused(*field, field->text());
            return true;
        }
        const bool isPlain = !(key->modifiers() & ~Qt::KeypadModifier);
        return isDone || (isPlain && walk(*field, key->key()));
    }
    default:
        return false;
    }
}
