/*
 * Fills a window's fields and grids by keyboard and, when the window objects, reads the objection
 * and tries something else. fill() notes in marks the distinctive numbers it typed and in places
 * where they stayed; typeOn() later returns to one of those places with a new number. mend()
 * scores fields and columns against the texts in heard, adds the best one's name to m_refused and
 * fills it again, so that untried() starts with what the complaint asks for. A key press may close
 * a box or its window, hence the QPointer checks between steps.
 */
#include "tests/client/sweeps/Typist.h"

#include "platform/widgets/Field.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/KeptKeys.h"
#include "platform/widgets/Page.h"
#include "tests/support/TestUser.h"

#include <QAbstractItemView>
#include <QAction>
#include <QApplication>
#include <QCheckBox>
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
const QStringList codes{ goods, u"01010002"_s, u"110105194912310021"_s }; // of goods and of a card, of a person

bool canBeUsed(const QWidget &widget) { return widget.isVisible() && widget.isEnabled(); }

// The nearest Page around the box, or its window when there is none. The box itself must not be a
// window, since the walk starts at its parent.
const QWidget &pageOf(const QWidget &box)
{
    const QWidget *page = box.parentWidget();
    while (!page->isWindow() && !dynamic_cast<const Page *>(page))
        page = page->parentWidget();
    return *page;
}

// Boxes that only find something say so; without a list there is nothing to find.
bool finds(const QWidget &box)
{
    // The nearest ancestor that carries the property decides, whatever its value, as only its
    // presence is asked for. The walk ends before the window, so a property on the window itself
    // has no effect.
    for (const QWidget *form = box.parentWidget(); form && !form->isWindow(); form = form->parentWidget())
        if (form->property("acceptsScans").isValid())
            return !gridsOf(pageOf(box)).isEmpty();
    return false;
}

bool isOpen(const Grid &grid) { return canBeUsed(grid) && !grid.isReadOnly() && grid.dataset(); }

bool isNumber(const Dataset &rows, const QString &column)
{
    // A column that the rows don't have counts as text.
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
    (void)QTest::qWaitFor([] { return !KeptKeys::isTyping(); });
}

// What isn't complete may call her back, and a slow statement take the focus for a moment.
void enter(QWidget &box)
{
    // Waits until anything has the focus, which need not be this box: a refused one may have taken
    // it back, so type() and goTo() look again afterwards.
    box.setFocus();
    QTest::qWait(0);
    (void)QTest::qWaitFor([] { return QApplication::focusWidget(); }, 1000);
}

// Replaces the whole text of whatever has the focus, so the caller has to set the focus first. An
// empty text becomes Del on the selection, since typing nothing would leave the old text there.
void retype(const QString &text)
{
    letKeysArrive();
    press(u"Ctrl+A"_s);
    text.isEmpty() ? press(u"Del"_s) : typeByHand(text);
    letKeysArrive();
    const auto isThere = [&text] {
        // The focus is looked up anew at each poll. An editable combo box is read through its
        // line; a widget with neither kind of line can't be compared, so having the focus is
        // enough.
        QWidget *const box = QApplication::focusWidget();
        const auto *const list = qobject_cast<const QComboBox *>(box);
        const auto *const line = list ? list->lineEdit() : qobject_cast<const QLineEdit *>(box);
        return line ? line->text() == text : box != nullptr; // a slow statement takes the focus for a moment
    };
    if (QApplication::activeModalWidget()) // over a till, what comes as fast as from a scanner waits
        (void)QTest::qWaitFor(isThere, 250);
}

} // namespace

void eachField(const QWidget &window, const std::function<void(Field &)> &work)
{
    for (const QPointer<QWidget> widget : window.findChildren<QWidget *>())
        if (Field *const field = widget ? Field::of(widget) : nullptr; field && !finds(*widget))
            work(*field);
}

// Both parts, so that two fields with one caption but different names stay apart in contentOf().
QString keyOf(const Field &field) { return field.caption() + u' ' + field.name(); }

// Has the same form as a field's key: a column with the caption and name of a head field gets an
// equal key, and contentOf() relies on this to let the head win.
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
    // A tab page is the front only if it has a tool bar within it; contentOf() and mend() then
    // leave the other pages out. Otherwise the tabs are parts of one form and the whole window
    // counts.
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
        // isHidden() is true only for what was hidden itself, so fields on tab pages that aren't
        // in front still count, which isVisible() would leave out.
        if (!field.name().isEmpty() && !field.widget()->isHidden() && !isSecret && which != Of::Cells
            && (which == Of::All || isTypedInto(field)))
            content.insert(keyOf(field), plain(field.text()));
    });
    for (const Grid *const grid : gridsOf(window)) {
        const Dataset *const rows = grid->dataset();
        if (!rows || rows->isEmpty() || (which != Of::All && !isOpen(*grid)))
            continue;
        // Only the current row is read. The cell under the cursor may hold typed text that the
        // dataset doesn't have yet, so an editable one is read through typedText().
        for (const GridColumn &column : grid->columns())
            if (column.visible && (which == Of::All || column.editable)
                && !content.contains(keyOf(column))) // of the head
                content.insert(keyOf(column),
                    plain(column.field == grid->currentField() && column.editable ? grid->typedText()
                                                                                  : rows->text(column.field)));
    }
    return content;
}

QString plain(const QString &text)
{
    // Drops zeros after the decimal point, and a bare point: "12.50" becomes "12.5" and "3.00"
    // becomes "3". "100" keeps its zeros, because the greedy \d+ has already taken them into the
    // captured part. Other text comes back unchanged.
    static const QRegularExpression zeros(u"^(-?\\d+(\\.\\d*[1-9])?)\\.?0*$"_s);
    const auto number = zeros.match(text);
    return number.hasMatch() ? number.captured(1) : text;
}

bool isSame(const QString &one, const QString &other)
{
    // Equal as text or as numbers: "1.50" matches "1.5", and an empty text matches "0.00". Texts
    // that aren't numbers have to be equal letter by letter.
    const auto numberOf = [](const QString &text) {
        bool isNumber = text.isEmpty(); // nothing is 0
        const double number = isNumber ? 0 : text.toDouble(&isNumber);
        return isNumber ? std::optional(number) : std::nullopt;
    };
    return one == other || (numberOf(one) && numberOf(one) == numberOf(other));
}

QString Typist::mark(int length)
{
    // Counts up from 7301, so that a number can be told from those before it and found again in a
    // complaint. Zeros are added on the right: the first one for length 6 is "730100". Below four
    // characters only the end is left, "01" for length 2; that is too common to recognise, so it
    // doesn't go into marks.
    const QString text = QString::number(7300 + ++m_number).leftJustified(length, u'0');
    if (length < 4)
        return text.last(length);
    marks += text;
    return text;
}

// From 30 to 329 days ahead. It shares m_number with mark(), so two calls in a row give different
// days.
QString Typist::comingDay() { return QDate::currentDate().addDays(30 + ++m_number % 300).toString(Qt::ISODate); }

QStringList Typist::textsFor(Field &field)
{
    const QString now = field.text();
    // What is chosen rather than written is kept before it changes, so that chooseAsBefore() can
    // put it back.
    if (dynamic_cast<CheckField *>(&field) || dynamic_cast<ChoiceField *>(&field) || dynamic_cast<DateField *>(&field))
        m_chosen.insert(field.name(), now);
    if (dynamic_cast<CheckField *>(&field))
        return { now == u"是" ? u"否"_s : u"是"_s };
    // A valid date moves back a week, 2026-01-15 to 2026-01-08. The time comes next, for a field
    // that refuses the date, and the present text last.
    if (dynamic_cast<const DateField *>(&field))
        return { QDate::fromString(now, Qt::ISODate).isValid()
                ? QDate::fromString(now, Qt::ISODate).addDays(-7).toString(Qt::ISODate)
                : comingDay(),
            u"12:34:56"_s, now };
    if (const auto *const line = qobject_cast<QLineEdit *>(field.widget());
        line && line->echoMode() != QLineEdit::Normal)
        return { password };
    QStringList texts;
    if (auto *const choice = dynamic_cast<ChoiceField *>(&field)) {
        if (choice->valuesWanted)
            choice->setValues(choice->valuesWanted()); // as when it drops down
        for (int i = 0; i < choice->count(); ++i)
            texts += choice->itemText(i);
        texts.removeIf([&](const QString &text) {
            return text.isEmpty() || text == now || m_tried.value(field.name()).contains(text);
        });
    }
    // Only the first remaining choice goes in front. With none left, or for a plain box, the list
    // is empty and untried() alone decides.
    return untried(texts.first(qMin(1, texts.size())), field.name(), now);
}

// Without what she was only asked.
QString Typist::complaint() const
{
    QStringList complaints = heard;
    complaints.removeIf([](const QString &text) { return text.contains(u'吗'); });
    return complaints.join(u' ').replace(u"账薄"_s, u"账簿"_s); // it is written both ways
}

// What somebody types first, and what next when she has heard why it isn't right.
QStringList Typist::untried(QStringList texts, const QString &name, const QString &now)
{
    static const QRegularExpression length(u"长度为\\D?(\\d+)|(\\d+)位"_s), unknown(u"没有|不存在|找不到"_s),
        most(u"只有 (\\d+)"_s);
    // The complaint counts only for a name that mend() has put into m_refused; otherwise what was
    // said about one field would steer the others.
    const QString complaint = m_refused.contains(name) ? this->complaint() : QString();
    // The text found at the first visit is kept, because later calls see what has been typed
    // since.
    const bool isFirst = !m_before.contains(name);
    if (isFirst)
        m_before.insert(name, now);
    const QString before = m_before.value(name);
    // The first rule that fits wins, so their order matters. "只有 5" puts "5" in front; "长度为8" asks
    // mark() for eight digits, the group that matched nothing counting as 0. Where nothing may be
    // changed, the original text goes back.
    if (isFirst && texts.isEmpty())
        texts += mark();
    else if (const auto left = most.match(complaint); left.hasMatch())
        texts.prepend(left.captured(1));
    else if (complaint.contains(u"yyyy-mm-dd"))
        texts.prepend(comingDay());
    else if (complaint.contains(u"这样的年月"))
        texts.prepend(comingDay().first(7));
    else if (const auto wanted = length.match(complaint); wanted.hasMatch())
        texts.prepend(mark(qMax(wanted.captured(1).toInt(), wanted.captured(2).toInt())));
    else if (complaint.contains(u"不能修改") || complaint.contains(u"不能再修改") || complaint.contains(u"只能填一个"))
        texts.prepend(before);
    else if (complaint.contains(unknown))
        texts = codes + QStringList{ before } + texts;
    else if ((complaint.contains(u"为空") && now.isEmpty()) || complaint.contains(u"必须大于"))
        texts.prepend(mark()); // each is greater than the one before
    // Small numbers, a short text and the codes follow as fallbacks. What was already tried for
    // this name is dropped, so each refusal leads further down the list.
    texts += QStringList{ u"7"_s, u"1"_s, u"70"_s, u"T%1"_s.arg(10 + m_number % 90) } + codes;
    texts.removeIf([&](const QString &text) { return m_tried.value(name).contains(text); });
    // Added after the sifting, so the original is there as the last resort even if it has been
    // tried, and the list is never empty.
    return texts + QStringList{ before };
}

// Takes it when nobody objects.
bool Typist::type(Field &field, const QString &text)
{
    const QPointer<QWidget> box(field.widget());
    QWidget *const window = box->window();
    enter(*box);
    if (const Field *const wrong = Field::of(QApplication::focusWidget());
        wrong && wrong != &field && wrong->isRefused()) { // it calls her back until it is right
        press(u"Escape"_s);
        enter(*box);
    }
    // Space toggles whatever the text says, so callers ask for it only when the state has to
    // change.
    if (dynamic_cast<CheckField *>(&field)) {
        press(u"Space"_s);
        return true;
    }
    retype(text);
    // A box that has cut or reshaped the text hasn't taken it, and the next candidate follows.
    if (!box || field.text() != text)
        return false;
    // A plain text edit would insert a Tab as text, so Ctrl+Tab leaves it.
    press(qobject_cast<QPlainTextEdit *>(box) ? u"Ctrl+Tab"_s : codes.contains(text) ? u"Return"_s : u"Tab"_s);
    QTest::qWait(0); // what it stands for is looked up soon
    // Taken means that box and window are still there, the field isn't refused, and leaving it
    // hasn't emptied it, unless empty was what was typed.
    return box && window->isVisible() && !field.isRefused() && (!field.text().isEmpty() || text.isEmpty());
}

void Typist::fill(Field &field)
{
    const QPointer<QWidget> box(field.widget());
    if (m_hasTaken && dynamic_cast<PickField *>(&field) && !field.text().isEmpty() && !m_refused.contains(field.name()))
        return; // the lines are this partner's
    // These are opened with a key and get no candidate text.
    if (dynamic_cast<DialogField *>(&field) || dynamic_cast<ListField *>(&field)) {
        box->setFocus();
        return press(dynamic_cast<ListField *>(&field) ? u"Ins"_s : u"Alt+Down"_s);
    }
    // Once a lookup has been refused, no further guess is typed: the box is emptied and the keys
    // take an entry from its list.
    if (dynamic_cast<LookupField *>(&field) && m_refused.contains(field.name())) {
        box->setFocus();
        retype({});
        for (const QString &key : { u"Alt+Down"_s, u"Down"_s, u"Return"_s })
            press(key);
        return;
    }
    for (const QString &text : textsFor(field)) {
        // Noted before typing, because typing may close the box and end the loop here.
        m_tried[field.name()] += text;
        if (!box || type(field, text)) {
            // A place is worth returning to only if the mark is still in the field after leaving
            // it.
            if (marks.contains(text) && box && plain(field.text()) == text)
                places += { field.name(), {} };
            return;
        }
        // It isn't in the window after all. Were it kept, fit() could take it for typed text, and
        // fill() would stop looking for more to open.
        marks.removeAll(text);
        if (dynamic_cast<PickField *>(&field)) { // it wants one of its list
            field.setText({});
            box->setFocus();
            press(u"Alt+Down"_s);
            if (!box || !field.text().isEmpty())
                return;
        }
    }
}

QStringList Typist::textsFor(const Grid &grid, const QString &column)
{
    // A column with choices gets the first one that differs from its present text. If there is
    // none, it is treated like a free cell.
    for (const GridColumn &each : grid.columns())
        if (each.field == column && each.choices)
            for (const QString &choice : each.choices())
                if (!choice.isEmpty() && choice != grid.dataset()->text(column))
                    return { choice };
    const QString now = grid.dataset()->text(column);
    // An empty number cell is remembered as "0", so that is what it goes back to.
    QStringList texts = untried({}, column, now.isEmpty() && isNumber(*grid.dataset(), column) ? u"0"_s : now);
    // untried() puts the original last; it is taken off and put back so that the dates and the
    // time come before it.
    const QString before = texts.takeLast();
    return texts + QStringList{ u"2026-01-31"_s, u"2031-12-31"_s, u"12:34:56"_s, before };
}

bool Typist::fill(Grid &grid, const QString &column)
{
    const QPointer<Grid> still(&grid);
    const auto hasText = [&] { return still && !grid.dataset()->text(column).isEmpty(); };
    for (const QString &text : textsFor(grid, column)) {
        // A refused cell is still open and lets nobody leave, so the next text goes straight into
        // it instead of opening a cell again.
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
        // Without an editor the keys would go to the grid itself.
        if (!still || !grid.view()->findChild<QLineEdit *>())
            return false;
        retype(text);
        m_tried[column] += text;
        // The checks below read the current row, so they only mean this cell if Tab hasn't moved
        // to another one.
        const int row = grid.dataset()->currentRow();
        press(u"Tab"_s);
        QTest::qWait(0);
        if (still && grid.dataset()->currentRow() != row) // the last column leads on
            grid.dataset()->moveTo(row);
        if ((hasText() || text.isEmpty()) && still && !refusedCell(grid)) {
            if (marks.contains(text) && plain(grid.dataset()->text(column)) == text)
                places += { {}, column };
            return true;
        }
        marks.removeAll(text);
        // Columns that aren't numbers get a try with the F4 list before the next candidate; it
        // counts if the cell then has a text and isn't refused.
        if (still && !isNumber(*grid.dataset(), column))
            chooseFromList(grid, column);
        if (hasText() && !refusedCell(grid))
            return true;
    }
    // Gives the cell up, as it would otherwise hold the focus against whatever is filled next.
    if (still && refusedCell(grid))
        press(u"Escape"_s);
    return false;
}

void Typist::chooseFromList(Grid &grid, const QString &column)
{
    // An invalid editor would keep the focus, and F4 has to reach the wanted column.
    if (refusedCell(grid))
        press(u"Escape"_s);
    grid.setFocus();
    grid.setCurrentField(column);
    press(u"F4"_s);
    if (QApplication::activePopupWidget()) {
        press(u"Down"_s);
        press(u"Return"_s);
    }
    // The list may still be open if Return took nothing, and it would catch the keys that follow.
    if (QWidget *const list = QApplication::activePopupWidget())
        list->close();
}

// By the boxes above it that find something to add.
void Typist::findGoods(const Grid &grid)
{
    const QPointer<const Dataset> rows(grid.dataset());
    // Tries one box after another until a row has appeared. Only boxes outside the grid and
    // outside a Field come into question.
    for (const QPointer<QLineEdit> box : grid.parentWidget()->findChildren<QLineEdit *>())
        if (box && rows && rows->isEmpty() && !Field::of(box) && !Field::of(box->parentWidget()) && canBeUsed(*box)
            && !grid.isAncestorOf(box)) {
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
        // Filling one column can remove the rows or close the grid, so this is asked again before
        // the next.
        if (!still || !rows || rows->isEmpty())
            return;
        const auto isGiven
            = [&](const Place &place) { return place.field == column.field; }; // by the head, for all lines
        if (!column.visible || !column.editable || std::ranges::any_of(places, isGiven))
            continue;
        // A column with ticked set is switched with Space instead of being typed into.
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
    // Restores the earlier value on leaving, so a call made while other work is going on doesn't
    // end that work's flag.
    const QScopedValueRollback working(m_isAtWork, true);
    const QPointer<QWidget> still(&window);
    m_given.clear();
    fillAll(window);
    // More is opened only while no mark has stayed. marks isn't cleared here, so one from an
    // earlier filling also ends the search.
    if (still && marks.isEmpty())
        openListed(window);
    for (int more = 0; more < 5 && still && marks.isEmpty() && takeMore(window); ++more) { }
}

// What is typed may belong to a row of a list beside it.
void Typist::openListed(QWidget &window)
{
    const QPointer<QWidget> still(&window);
    // fillAll() has altered choices that the lists may depend on, so the earlier ones go back
    // before a row is opened.
    chooseAsBefore(window);
    for (const QPointer<Grid> list : still ? gridsOf(window) : QList<Grid *>())
        if (list && canBeUsed(*list) && !isOpen(*list) && list->dataset() && !list->dataset()->isEmpty()) {
            list->setFocus();
            press(u"Down"_s);
            press(u"Return"_s);
            QTest::qWait(0);
        }
    // An opened row may have brought lines into the grids that can be edited.
    for (const QPointer<Grid> grid : still ? gridsOf(window) : QList<Grid *>())
        if (grid && isOpen(*grid))
            fill(*grid);
}

void Typist::fillAll(QWidget &window)
{
    // Forgets what the last filling tried and heard. marks and m_given stay: takeMore() calls this
    // in the middle of a run, and must not take the same way twice.
    places.clear();
    m_refused.clear();
    m_tried.clear();
    m_before.clear();
    heard.clear();
    m_chosen.clear();
    const QPointer<QWidget> still(&window);
    // When the front page has its own tool bar, pages is null and the loop runs once, over what is
    // visible. Otherwise each tab is turned to in order, as hidden fields are passed over.
    const QPointer<QTabWidget> pages = &frontOf(window) == &window ? window.findChild<QTabWidget *>() : nullptr;
    for (int page = 0; still && page < (pages ? qMax(1, pages->count()) : 1); ++page) {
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
    // SEED picks where to begin: 5 with three places starts at index 2, then goes on with 0 and 1
    // if that one can't be reached. Unset, it counts as 0.
    const qsizetype first = places.isEmpty() ? 0 : qEnvironmentVariableIntValue("SEED") % places.size();
    for (const Place &place : places.sliced(first) + places.first(first))
        if (goTo(window, place)) {
            QString text = mark();
            if (contentOf(window).values().contains(text)) // the number that the program suggests after the last one
                text = mark();
            // The box isn't left afterwards, so the text is still being edited when the caller
            // gets it. An empty result means that no place could be reached.
            retype(text);
            return text;
        }
    return {};
}

bool Typist::type(QWidget &window, const Place &place, const QString &text)
{
    const QScopedValueRollback working(m_isAtWork, true);
    if (!goTo(window, place))
        return false;
    retype(text);
    return true;
}

QString Typist::answerWith(QLineEdit &box)
{
    const QScopedValueRollback working(m_isAtWork, true);
    const QString text = mark();
    box.setFocus();
    retype(text);
    return text;
}

// Into the box or cell, with the cursor there.
bool Typist::goTo(QWidget &window, const Place &place)
{
    QWidget *found = nullptr;
    eachField(window, [&](Field &field) {
        if (field.name() == place.field && isTypedInto(field) && !field.widget()->isHidden())
            found = field.widget();
    });
    // The pages of a QTabWidget sit in an inner stack, so the tab widget is a page's grandparent.
    // Going on up to the window turns nested tabs as well.
    for (QWidget *page = found; page && page != &window; page = page->parentWidget())
        if (auto *const pages = qobject_cast<QTabWidget *>(page->parentWidget()->parentWidget()))
            pages->setCurrentWidget(page);
    if (found && found->isVisible()) {
        enter(*found);
        return found->hasFocus();
    }
    for (Grid *const grid : gridsOf(window)) {
        if (place.column.isEmpty() || !isOpen(*grid) || grid->dataset()->isEmpty())
            continue;
        grid->setFocus();
        grid->setCurrentField(place.column);
        // The cursor stays elsewhere if the grid lacks this column or doesn't let it in; another
        // grid may have it.
        if (grid->currentField() != place.column)
            continue;
        grid->editCell();
        QTest::qWait(0);
        // A changed number may lead to other numbers being worked out anew, so those columns are
        // listed in following. A column that isn't a number adds none.
        for (const GridColumn &other : isNumber(*grid->dataset(), place.column) ? grid->columns() : QList<GridColumn>())
            if (other.field != place.column && (isNumber(*grid->dataset(), other.field) || other.field.endsWith(u"rq")))
                following += keyOf(other);
        return grid->view()->findChild<QLineEdit *>();
    }
    return false;
}

// How well a complaint fits what has been typed, or else its name.
qsizetype Typist::fit(const QString &complaint, const QString &caption, QString text) const
{
    text = plain(text);
    // The text has to stand alone: "7" is not found in "70" or in "1.7".
    const QRegularExpression typed(u"(?<![0-9A-Za-z.])%1(?![0-9A-Za-z.])"_s.arg(QRegularExpression::escape(text)));
    const bool isNamed = !text.isEmpty() && complaint.contains(typed);
    if (isNamed && marks.contains(text))
        return 99;
    // Only the part after the last '|' counts, without colon and spaces.
    const QString name = caption.section(u'|', -1).remove(u'：').remove(u' ');
    if (text.isEmpty() && name.size() > 1 && complaint.contains(name + u"不能为空"_s))
        return 99;
    // The longest piece of the name that occurs in the complaint gives the score. For the name
    // 单位名称 and a complaint that has just 单位 it is 2, or 3 if the typed text is quoted as well.
    // Both stay far below the 99 of a sure match.
    for (qsizetype length = name.size(); length > 0; --length)
        for (qsizetype start = 0; start + length <= name.size(); ++start)
            if (complaint.contains(name.sliced(start, length)))
                return qMax<qsizetype>(length, isNamed ? 3 : 0);
    return isNamed ? 3 : 0;
}

bool Typist::mend(QWidget &window)
{
    // A true result means that something was done about the complaint, not that the window is now
    // content with it.
    const QScopedValueRollback working(m_isAtWork, true);
    static const QRegularExpression lacks(u"为空|为零|没有|请先"_s);
    const QString complaint = this->complaint();
    const QWidget &front = frontOf(window);
    for (Grid *const grid : complaint.contains(u"按 F4") ? gridsOf(front) : QList<Grid *>())
        for (const GridColumn &column : grid->columns())
            if (column.visible && complaint.contains(u'“' + column.title + u'”') && !m_given.contains(column.title)) {
                m_given += column.title;
                chooseFromList(*grid, column.field);
                return true;
            }
    qsizetype best = -1;
    QString name;
    std::function<void()> again;
    const auto offer = [&](qsizetype fits, const QString &which, const std::function<void()> &work) {
        // A tie goes to the earlier offer. A name refused six times is out, which bounds the tries
        // at one field.
        if (fits <= best || m_refused.count(which) >= 6)
            return;
        best = fits;
        name = which;
        again = work;
    };
    eachField(front, [&](Field &field) {
        // The field with the focus gets one point more, which decides between equal fits.
        if (isTypedInto(field))
            offer(fit(complaint, field.caption(), field.text()) + (field.widget() == window.focusWidget()),
                field.name(), [this, &field] { fill(field); });
    });
    for (Grid *const grid : gridsOf(front))
        for (const GridColumn &column : isOpen(*grid) ? grid->columns() : QList<GridColumn>())
            if (column.editable && column.visible)
                offer(fit(complaint, column.title, grid->dataset()->text(column.field)), column.field,
                    [this, grid, field = column.field] { fill(*grid, field); });
    // Something missing may mean the lines themselves. This counts as mended only if a row has
    // appeared; otherwise the search goes on.
    for (Grid *const grid : complaint.contains(lacks) ? gridsOf(front) : QList<Grid *>())
        if (isOpen(*grid) && grid->dataset()->isEmpty()) {
            fill(*grid);
            if (!grid->dataset()->isEmpty())
                return true;
        }
    // With something lacking and no sure match, or with nothing left to type into, opening more
    // comes before typing another guess.
    if (((best < 99 && complaint.contains(lacks)) || !again) && (takeMore(window) || chooseAsBefore(window)))
        return true;
    if (!again)
        return false;
    following.clear(); // it has followed when its cell is left
    // Noted before the call, since untried() reads the complaint only for names in m_refused.
    m_refused += name;
    again();
    return true;
}

bool Typist::chooseAsBefore(QWidget &window)
{
    bool isOther = false;
    eachField(window, [&](Field &field) {
        // take() removes the kept value, so it is put back once. A field with nothing kept is
        // compared with itself and left alone.
        const QString before = m_chosen.contains(field.name()) ? m_chosen.take(field.name()) : field.text();
        isOther = isOther || before != field.text();
        if (before != field.text())
            type(field, before);
    });
    if (isOther)
        m_given.clear(); // there may be more for it
    return isOther;
}

// What another window has left to go on with.
bool Typist::takeMore(QWidget &window)
{
    // Captions are matched from their start: 查询 must stand alone or before a bracket, 勾兑 must not
    // be followed by 结算, and a caption that goes on to 草稿 is left out.
    static const QRegularExpression takes(
        u"^(查询(?=[(（]|$)|\\S*勾兑(?!结算)|打开新|编辑|自动|全结清|提取|生成|导入|选择|添加|[123]步|第[123]步)(?!.*草稿)"_s);
    // The order is the preference: actions, then unticked boxes, then buttons. One call takes only
    // the first that fits and hasn't been used.
    QList<std::pair<QString, std::function<void()>>> ways;
    for (QAction *const action : window.findChildren<QAction *>())
        if (action->isVisible() && action->isEnabled() && !action->menu())
            ways += { action->text(), [action] { action->trigger(); } };
    for (QCheckBox *const box : window.findChildren<QCheckBox *>())
        if (canBeUsed(*box) && !Field::of(box) && !box->isChecked())
            ways += { box->text(), [box] { box->click(); } };
    std::function<void()> beginAnew;
    for (QPushButton *const button : window.findChildren<QPushButton *>())
        if (canBeUsed(*button))
            ways += { button->text().remove(u' '), [button] { button->click(); } };
    for (auto *const button : window.findChildren<QAbstractButton *>())
        if (button->text().startsWith(u"删除单据") && canBeUsed(*button))
            beginAnew = [button] { button->click(); };
    for (const auto &[caption, take] : ways) {
        if (!caption.contains(takes) || m_given.contains(caption))
            continue;
        m_given += caption;
        const QPointer<QWidget> still(&window);
        if (beginAnew) // what was typed isn't of that document
            beginAnew();
        take();
        QTest::qWait(0);
        if (complaint().contains(u"没有选择")) // the next one may have something left
            m_given.removeAll(caption);
        // Holds during the refill only: fill() then leaves a PickField that already has a text
        // alone, unless it was refused.
        const QScopedValueRollback taken(m_hasTaken, beginAnew != nullptr);
        if (still && beginAnew)
            fillAll(window);
        for (const QPointer<Grid> grid : still && !beginAnew ? gridsOf(window) : QList<Grid *>()) {
            for (const GridColumn &column : grid ? grid->columns() : QList<GridColumn>())
                m_before.remove(column.field); // other lines, other texts
            if (grid && isOpen(*grid))
                fill(*grid);
        }
        // False if the step has closed the window, as there is nothing left in it to go on with.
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
    // A message must have at least one button: the first is pressed for yes, the last for no. With
    // stays set the answer is no, except to 退出系统.
    if (const auto buttons = dialog.findChildren<QPushButton *>(); dialog.objectName() == u"message") {
        const bool isYes = !stays || dialog.accessibleDescription().contains(u"退出系统");
        return (isYes ? buttons.first() : buttons.last())->click();
    }
    for (auto *const line : dialog.findChildren<QLineEdit *>())
        if (line->echoMode() == QLineEdit::Password) {
            line->setFocus();
            retype(password);
        }
    bool hasAll = false;
    for (auto *const box : dialog.findChildren<QCheckBox *>())
        if (box->text().startsWith(u"全")) {
            // Cleared first, so that the click is sure to end with a tick and is still a real
            // click.
            box->setChecked(false);
            box->click();
            hasAll = true;
        }
    const auto actions = dialog.findChildren<QAction *>();
    const auto found
        = std::ranges::find_if(actions, [](const QAction *each) { return each->text().startsWith(u"全部选择"); });
    const QPointer<QAction> all = found == actions.end() ? nullptr : *found;
    bool isChosen = false;
    for (const QPointer<QAbstractItemView> list : dialog.findChildren<QAbstractItemView *>()) // documents, their lines
        if (list && list->isVisible() && list->model() && list->model()->rowCount() > 0) {
            list->setFocus();
            const int column = qMax(0, list->currentIndex().column()); // where it ticks
            // m_chosenRows grows by one for each dialog where a row was chosen: with three rows
            // the turns are 0, 1, 2 and then 0 again.
            list->setCurrentIndex(list->model()->index(m_chosenRows % list->model()->rowCount(), column));
            // Where all rows are taken together, Space could untick this one.
            if (!all && !hasAll)
                press(u"Space"_s);
            isChosen = true;
        }
    if (all)
        all->trigger();
    m_chosenRows += isChosen;
    // Confirms only if there was a row to choose or a line to type into; otherwise the dialog is
    // left with Escape.
    for (auto *const button : dialog.findChildren<QPushButton *>())
        if (button->isDefault() && (isChosen || dialog.findChild<QLineEdit *>()))
            return button->click();
    press(u"Escape"_s);
}
