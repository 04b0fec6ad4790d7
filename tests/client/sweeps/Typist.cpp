#include "tests/client/sweeps/Typist.h"

#include "platform/widgets/Field.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/KeptKeys.h"
#include "tests/support/TestUser.h"

#include <QAbstractItemView>
#include <QAction>
#include <QApplication>
#include <QDate>
#include <QMenu>
#include <QPushButton>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QTabWidget>
#include <QTest>
#include <QToolBar>

using namespace Qt::StringLiterals;

namespace {

const QString goods = u"01010001"_s, password = u"secret"_s;

bool canBeUsed(const QWidget &widget) { return widget.isVisible() && widget.isEnabled(); }

// Boxes that only find something say so.
bool finds(const QWidget &box)
{
    for (const QWidget *form = box.parentWidget(); form && !form->isWindow(); form = form->parentWidget())
        if (form->property("acceptsScans").isValid())
            return true;
    return false;
}

bool isOpen(const Grid &grid) { return canBeUsed(grid) && !grid.isReadOnly() && grid.dataset(); }

bool isNumber(const Dataset &rows, const QString &column)
{
    const int at = rows.column(column);
    const Rows::Kind kind = at < 0 ? Rows::Kind::Text : rows.columns().at(at).kind;
    return kind == Rows::Kind::Number || kind == Rows::Kind::Integer;
}

// The cell that nobody leaves before it is right.
QWidget *refusedCell(const Grid &grid)
{
    for (QWidget *const each : grid.view()->findChildren<QWidget *>())
        if (each->property("invalid").toBool() && each->isVisible())
            return each;
    return nullptr;
}

// Keys that were typed into a box which has closed are still on their way, and those after them wait.
void letKeysArrive()
{
    QTest::qWaitFor([] { return !KeptKeys::isTyping(); });
}

void retype(const QString &text)
{
    letKeysArrive();
    press(u"Ctrl+A"_s);
    text.isEmpty() ? press(u"Del"_s) : type(text);
    letKeysArrive();
}

} // namespace

void eachField(const QWidget &window, const std::function<void(Field &)> &work)
{
    for (const QPointer<QWidget> widget : window.findChildren<QWidget *>())
        if (Field *const field = widget ? Field::of(widget) : nullptr; field && !finds(*widget))
            work(*field);
}

QString keyOf(const Field &field) { return field.caption() + u' ' + field.name(); }

static QString keyOf(const GridColumn &column) { return column.title + u' ' + column.field; }

QList<Grid *> gridsOf(const QWidget &window)
{
    QList<Grid *> grids;
    for (QWidget *const each : window.findChildren<QWidget *>())
        if (auto *const grid = dynamic_cast<Grid *>(each))
            grids += grid;
    return grids;
}

const QWidget &frontOf(const QWidget &window)
{
    const auto *const pages = window.findChild<QTabWidget *>();
    QWidget *const page = pages ? pages->currentWidget() : nullptr;
    return page && page->findChild<QToolBar *>() ? *page : window;
}

static bool isTypedInto(const Field &field) { return !field.isReadOnly() && field.widget()->isEnabled(); }

Content contentOf(const QWidget &whole, Of which)
{
    const QWidget &window = frontOf(whole);
    Content content;
    eachField(window, [&](const Field &field) {
        const auto *const line = qobject_cast<const QLineEdit *>(field.widget());
        const bool isSecret = line && line->echoMode() != QLineEdit::Normal;
        if (!field.name().isEmpty() && !field.widget()->isHidden() && !isSecret && which != Of::Cells
            && (which == Of::All || isTypedInto(field)))
            content.insert(keyOf(field), field.text());
    });
    for (const Grid *const grid : gridsOf(window)) {
        const Dataset *const rows = grid->dataset();
        if (!rows || rows->isEmpty() || (which != Of::All && !isOpen(*grid)))
            continue;
        for (const GridColumn &column : grid->columns())
            if (column.visible && (which == Of::All || column.editable)
                && !content.contains(keyOf(column))) // of the head
                content.insert(keyOf(column),
                    column.field == grid->currentField() && column.editable ? grid->typedText()
                                                                            : rows->text(column.field));
    }
    return content;
}

bool isSame(const QString &one, const QString &other)
{
    const auto numberOf = [](const QString &text) {
        bool isNumber = text.isEmpty(); // nothing is 0
        const double number = isNumber ? 0 : text.toDouble(&isNumber);
        return isNumber ? std::optional(number) : std::nullopt;
    };
    return one == other || (numberOf(one) && numberOf(one) == numberOf(other));
}

QString Typist::mark()
{
    marks += QString::number(7300 + ++m_number);
    return marks.last();
}

QStringList Typist::textsFor(Field &field)
{
    const QString now = field.text();
    if (dynamic_cast<CheckField *>(&field) || dynamic_cast<ChoiceField *>(&field))
        m_chosen.insert(field.name(), now);
    if (dynamic_cast<CheckField *>(&field))
        return { now == u"是" ? u"否"_s : u"是"_s };
    if (dynamic_cast<const DateField *>(&field))
        return { QDate::currentDate().addDays(30 + ++m_number % 300).toString(Qt::ISODate), u"12:34:56"_s, now };
    if (const auto *const line = qobject_cast<QLineEdit *>(field.widget());
        line && line->echoMode() != QLineEdit::Normal)
        return { password };
    QStringList texts;
    if (auto *const choice = dynamic_cast<ChoiceField *>(&field)) {
        if (choice->valuesWanted)
            choice->setValues(choice->valuesWanted()); // as when it drops down
        for (int i = 0; i < choice->count(); ++i)
            texts += choice->itemText(i);
        texts.removeAll(now);
        texts.removeAll(QString());
    }
    if (texts.isEmpty())
        texts += mark();
    return texts.first(1) + QStringList{ u"7"_s, u"T%1"_s.arg(10 + m_number % 90), goods, now };
}

// Of the texts for a box those that no save has refused.
QStringList Typist::untried(const QStringList &texts, const QString &name) const
{
    return texts.sliced(qMin(m_refused.count(name), texts.size() - 1));
}

// Takes it when nobody objects.
bool Typist::type(Field &field, const QString &text)
{
    const QPointer<QWidget> box(field.widget());
    QWidget *const window = box->window();
    box->setFocus();
    if (dynamic_cast<CheckField *>(&field)) {
        press(u"Space"_s);
        return true;
    }
    retype(text);
    if (box && field.text().isEmpty()) { // typed as fast as a scanner over a till
        QTest::qWait(250);
        retype(text);
    }
    if (!box || field.text() != text)
        return false;
    press(qobject_cast<QPlainTextEdit *>(box) ? u"Ctrl+Tab"_s : u"Tab"_s);
    QTest::qWait(0); // what it stands for is looked up soon
    return box && window->isVisible() && !field.isRefused() && (!field.text().isEmpty() || text.isEmpty());
}

void Typist::fill(Field &field)
{
    const QPointer<QWidget> box(field.widget());
    if (dynamic_cast<DialogField *>(&field) || dynamic_cast<ListField *>(&field)) {
        box->setFocus();
        return press(dynamic_cast<ListField *>(&field) ? u"Ins"_s : u"Alt+Down"_s);
    }
    for (const QString &text : untried(textsFor(field), field.name())) {
        if (!box || type(field, text)) {
            if (marks.contains(text) && box && field.text() == text)
                places += { field.name(), {} };
            return;
        }
        marks.removeAll(text);
        if (dynamic_cast<PickField *>(&field)) { // it wants one of its list
            field.setText({});
            press(u"Alt+Down"_s);
            if (!box || !field.text().isEmpty())
                return;
        }
    }
}

QStringList Typist::textsFor(const Grid &grid, const QString &column)
{
    for (const GridColumn &each : grid.columns())
        if (each.field == column && each.choices)
            for (const QString &choice : each.choices())
                if (!choice.isEmpty() && choice != grid.dataset()->text(column))
                    return { choice };
    return { mark(), u"7"_s, goods, u"2026-01-31"_s, u"2031-12-31"_s, u"12:34:56"_s };
}

bool Typist::fill(Grid &grid, const QString &column)
{
    const QPointer<Grid> still(&grid);
    const auto hasText = [&] { return still && !grid.dataset()->text(column).isEmpty(); };
    for (const QString &text : untried(textsFor(grid, column), column)) {
        if (QWidget *const cell = refusedCell(grid)) {
            cell->setFocus();
        } else {
            grid.setFocus();
            grid.setCurrentField(column);
            if (grid.currentField() != column)
                return false;
            grid.editCell();
            QTest::qWait(0);
        }
        if (!still || !grid.view()->findChild<QLineEdit *>())
            return false;
        retype(text);
        press(u"Tab"_s);
        QTest::qWait(0);
        if (hasText() && !refusedCell(grid)) {
            if (marks.contains(text) && grid.dataset()->text(column) == text)
                places += { {}, column };
            return true;
        }
        marks.removeAll(text);
        if (still && !isNumber(*grid.dataset(), column))
            chooseFromList(grid, column);
        if (hasText() && !refusedCell(grid))
            return true;
    }
    if (still && refusedCell(grid))
        press(u"Escape"_s);
    return false;
}

void Typist::chooseFromList(Grid &grid, const QString &column)
{
    if (refusedCell(grid))
        press(u"Escape"_s);
    grid.setFocus();
    grid.setCurrentField(column);
    press(u"F4"_s);
    if (QWidget *const list = QApplication::activePopupWidget())
        list->close();
}

// By the boxes above it that find something to add.
void Typist::findGoods(const Grid &grid)
{
    const QPointer<const Dataset> rows(grid.dataset());
    for (const QPointer<QLineEdit> box : grid.parentWidget()->findChildren<QLineEdit *>())
        if (box && rows && rows->isEmpty() && !Field::of(box) && box->isVisible() && !grid.isAncestorOf(box)) {
            box->setFocus();
            retype(goods);
            press(u"Return"_s);
            QTest::qWait(0);
        }
}

void Typist::fill(Grid &grid)
{
    const QPointer<Grid> still(&grid);
    const QPointer<Dataset> rows(grid.dataset());
    if (rows->isEmpty()) {
        grid.setFocus();
        press(u"Down"_s); // begins a row where there can be new ones
    }
    if (still && rows && rows->isEmpty())
        findGoods(grid);
    for (const GridColumn &column : grid.columns()) {
        if (!still || !rows || rows->isEmpty())
            return;
        const auto isGiven
            = [&](const Place &place) { return place.field == column.field; }; // by the head, for all lines
        if (!column.visible || !column.editable || std::ranges::any_of(places, isGiven))
            continue;
        if (column.ticked.isEmpty()) {
            fill(grid, column.field);
        } else {
            grid.setFocus();
            grid.setCurrentField(column.field);
            press(u"Space"_s);
        }
    }
}

void Typist::fill(QWidget &window)
{
    const QScopedValueRollback working(m_isAtWork, true);
    places.clear();
    m_given.clear();
    m_refused.clear();
    m_chosen.clear();
    const QPointer<QWidget> still(&window);
    const QPointer<QTabWidget> pages = &frontOf(window) == &window ? window.findChild<QTabWidget *>() : nullptr;
    for (int page = 0; still && page < (pages ? pages->count() : 1); ++page) {
        if (pages)
            pages->setCurrentIndex(page);
        eachField(window, [this](Field &field) {
            if (field.widget()->isVisible() && isTypedInto(field))
                fill(field);
        });
        for (const QPointer<Grid> grid : still ? gridsOf(window) : QList<Grid *>())
            if (grid && isOpen(*grid))
                fill(*grid);
    }
}

QString Typist::typeOn(QWidget &window)
{
    const QScopedValueRollback working(m_isAtWork, true);
    following.clear();
    const qsizetype first = places.isEmpty() ? 0 : qEnvironmentVariableIntValue("SEED") % places.size();
    for (const Place &place : places.sliced(first) + places.first(first))
        if (goTo(window, place)) {
            const QString text = mark();
            retype(text);
            return text;
        }
    return {};
}

// Into the box or cell, with the cursor there.
bool Typist::goTo(QWidget &window, const Place &place)
{
    QWidget *found = nullptr;
    eachField(window, [&](Field &field) {
        if (field.name() == place.field && isTypedInto(field) && !field.widget()->isHidden())
            found = field.widget();
    });
    for (QWidget *page = found; page && page != &window; page = page->parentWidget())
        if (auto *const pages = qobject_cast<QTabWidget *>(page->parentWidget()->parentWidget()))
            pages->setCurrentWidget(page);
    if (found && found->isVisible()) {
        found->setFocus();
        QTest::qWait(0); // a line that isn't complete may call her back
        return found->hasFocus();
    }
    for (Grid *const grid : gridsOf(window)) {
        if (place.column.isEmpty() || !isOpen(*grid) || grid->dataset()->isEmpty())
            continue;
        grid->setFocus();
        grid->setCurrentField(place.column);
        if (grid->currentField() != place.column)
            continue;
        grid->editCell();
        QTest::qWait(0);
        for (const GridColumn &other : isNumber(*grid->dataset(), place.column) ? grid->columns() : QList<GridColumn>())
            if (other.field != place.column && isNumber(*grid->dataset(), other.field))
                following += keyOf(other);
        return grid->view()->findChild<QLineEdit *>();
    }
    return false;
}

bool Typist::mend(QWidget &window)
{
    const QScopedValueRollback working(m_isAtWork, true);
    const QString complaint = heard.join(u' ');
    const auto isMeant = [&](const QString &caption, const QString &text) {
        const QString name = caption.section(u'|', -1).remove(u'：').trimmed();
        return (marks.contains(text) && complaint.contains(text)) || (name.size() > 1 && complaint.contains(name));
    };
    Field *meant = nullptr;
    eachField(window, [&](Field &field) {
        if (isTypedInto(field) && !meant
            && (isMeant(field.caption(), field.text()) || field.widget() == window.focusWidget()))
            meant = &field;
    });
    if (meant && m_refused.count(meant->name()) < 6) {
        m_refused += meant->name();
        fill(*meant);
        return true;
    }
    for (Grid *const grid : gridsOf(window))
        for (const GridColumn &column : isOpen(*grid) ? grid->columns() : QList<GridColumn>())
            if (column.editable && column.visible && m_refused.count(column.field) < 6
                && isMeant(column.title, grid->dataset()->text(column.field))) {
                m_refused += column.field;
                fill(*grid, column.field);
                return true;
            }
    return takeMore(window) || chooseAsBefore(window);
}

bool Typist::chooseAsBefore(QWidget &window)
{
    bool isOther = false;
    eachField(window, [&](Field &field) {
        const QString before = m_chosen.value(field.name(), field.text());
        isOther = isOther || before != field.text();
        if (before != field.text())
            type(field, before);
    });
    return isOther;
}

// What another window has left to go on with.
bool Typist::takeMore(QWidget &window)
{
    static const QRegularExpression takes(u"^(提取|生成|导入|选择|添加|[123]步|第[123]步)(?!.*草稿)"_s);
    for (QAction *const action : window.findChildren<QAction *>())
        if (action->isVisible() && action->isEnabled() && !action->menu() && action->text().contains(takes)
            && !m_given.contains(action->text())) {
            m_given += action->text();
            const QPointer<QWidget> still(&window);
            action->trigger();
            QTest::qWait(0);
            for (const QPointer<Grid> grid : still ? gridsOf(window) : QList<Grid *>())
                if (grid && isOpen(*grid))
                    fill(*grid);
            return still;
        }
    return false;
}

void Typist::meanwhile(const std::function<void()> &work)
{
    const QScopedValueRollback working(m_isAtWork, true);
    work();
    QTest::qWait(1);
}

// Signs, ticks something, takes the next row: the one before wasn't right.
void Typist::answer(QWidget &dialog)
{
    if (const auto buttons = dialog.findChildren<QPushButton *>(); dialog.objectName() == u"message")
        return (stays ? buttons.last() : buttons.first())->click(); // no, yes
    for (auto *const line : dialog.findChildren<QLineEdit *>())
        if (line->echoMode() == QLineEdit::Password) {
            line->setFocus();
            ::type(password);
        }
    auto *const list = dialog.findChild<QAbstractItemView *>();
    if (list && list->model() && list->model()->rowCount() > 0) {
        list->setFocus();
        list->setCurrentIndex(list->model()->index(m_refused.size() % list->model()->rowCount(), 0));
        press(u"Space"_s);
    }
    for (auto *const button : dialog.findChildren<QPushButton *>())
        if (button->isDefault() && (list || dialog.findChild<QLineEdit *>()))
            return button->click();
    press(u"Escape"_s);
}
