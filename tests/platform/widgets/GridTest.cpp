#include "platform/widgets/Grid.h"

#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "tests/support/TestUser.h"

#include <QAbstractItemView>
#include <QAction>
#include <QContextMenuEvent>
#include <QEventLoop>
#include <QHeaderView>
#include <QHelpEvent>
#include <QLineEdit>
#include <QMenu>
#include <QPointer>
#include <QRandomGenerator>
#include <QScrollBar>
#include <QTabWidget>
#include <QTableView>
#include <QTest>
#include <QTimer>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

// Three lines of a document, a field beside the grid, and Ctrl+S to store.
class GridTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { applyLook(*qApp); }
    void init();
    void cleanup();

    void refusedTextStaysOpen_data();
    void refusedTextStaysOpen();
    void refusedTextMakesPlaceForNews();
    void refusedRowStaysCurrent_data();
    void refusedRowStaysCurrent();
    void silentRefusalKeepsTheCursor();
    void escTakesBackTheCellThenTheRow();
    void walks_data();
    void walks();
    void hooksComeInOrder();
    void whatIsThereMayBeTyped();
    void clickKeepsNoKeysOut();
    void secondClickMeetsTheSameRow();
    void listBehindADoubleClick();
    void hookMayAskWhileTyping();
    void editorClosedWhileItsValueIsTaken();
    void newRow_data();
    void newRow();
    void lockedRowRefusesTheFirstKey();
    void cancelButtonLeavesAll();
    void keysAreFiltered();
    void actionsAreItsMenu();
    void titlesSort();
    void rowsAreChosenAndTicked();
    void emptyPartIsNoCell();
    void tabsAroundItChange();
    void findsAndFilters();
    void choosesFromAList();
    void columnsAreAsArranged();
    void scrollsFromColumnToColumn();
    void decimalsAreAlikeInAColumn();
    void titlesStandWithoutTheirData();
    void readOnlyGridTakesTheRow();
    void removesAfterAQuestion();
    void nothingShownIsOutOfDate();
    void drawnWithoutAScreen();

private:
    QTableView *view() { return static_cast<QTableView *>(m_grid->view()); }
    QPoint cell(int row, int column)
    {
        return view()->viewport()->mapTo(m_grid, view()->visualRect(view()->model()->index(row, column)).center());
    }
    QPoint title(int column) { return { view()->columnViewportPosition(column) + 10, 10 }; }
    QString place() { return QString::number(m_data->currentRow()) + m_grid->currentField(); }
    QStringList column(QStringView name)
    {
        QStringList texts;
        for (int row = 0; row < m_data->count(); ++row)
            texts += m_data->textAt(row, name);
        return texts;
    }
    void leave(const QString &way);

    std::unique_ptr<Dataset> m_data;
    std::unique_ptr<QWidget> m_window;
    Grid *m_grid;
    QLineEdit *m_field;
};

void GridTest::init()
{
    m_data = std::make_unique<Dataset>(QList<Dataset::Column>{ { u"code"_s }, { u"name"_s },
        { u"amount"_s, Rows::Kind::Number }, { u"price"_s, Rows::Kind::Number }, { u"gift"_s } });
    for (const QString &code : { u"b"_s, u"a"_s, u"c"_s }) {
        m_data->append();
        m_data->set({ { u"code"_s, code }, { u"name"_s, u"药"_s + code }, { u"amount"_s, 1 }, { u"gift"_s, u"否"_s } });
        m_data->post();
    }
    m_data->first();

    m_window = std::make_unique<QWidget>();
    m_window->resize(700, 400);
    m_grid = new Grid;
    m_field = new QLineEdit;
    auto *rows = new QVBoxLayout(m_window.get());
    rows->addWidget(m_grid);
    rows->addWidget(m_field);
    m_grid->setDataset(m_data.get());
    m_grid->setMayAppend(true);
    m_grid->setColumns({ { .field = u"code"_s, .title = u"编号"_s, .editable = true },
        { .field = u"name"_s, .title = u"名称"_s }, { .field = u"amount"_s, .title = u"数量"_s, .editable = true },
        { .field = u"price"_s, .title = u"单价"_s, .editable = true } });
    auto *store = new QAction(m_window.get());
    store->setShortcut(Qt::CTRL | Qt::Key_S);
    m_window->addAction(store);
    connect(store, &QAction::triggered, this, [this] { guarded(m_window.get(), [this] { m_data->post(); }); });
    m_window->show();
    m_grid->setFocus();
    QVERIFY(QTest::qWaitForWindowActive(m_window.get()));
}

void GridTest::cleanup()
{
    m_window.reset();
    m_data.reset();
}

void GridTest::leave(const QString &way)
{
    if (way == u"Enter")
        press(u"Return"_s);
    else if (way == u"Tab")
        press(u"Tab"_s);
    else if (way == u"Down")
        press(u"Down"_s);
    else if (way == u"another cell")
        click(m_grid, cell(0, 3));
    else if (way == u"another row")
        click(m_grid, cell(2, 2));
    else if (way == u"title")
        click(m_grid, title(0));
    else if (way == u"another widget")
        click(m_field, { 5, 5 });
    else if (way == u"shortcut")
        press(u"Ctrl+S"_s);
    else if (way == u"program")
        guarded(m_window.get(), [this] { m_data->next(); });
    QTest::qWait(0);
}

void GridTest::refusedTextStaysOpen_data()
{
    QTest::addColumn<QString>("way");
    for (const char *way :
        { "Enter", "Tab", "Down", "another cell", "another row", "title", "another widget", "shortcut", "program" })
        QTest::newRow(way) << QString::fromLatin1(way);
}

void GridTest::refusedTextStaysOpen()
{
    QFETCH(QString, way);
    m_grid->setCurrentField(u"amount"_s);
    type(u"many"_s);
    {
        const Answer once(u"不是数字"_s);
        leave(way);
    }
    QCOMPARE(m_grid->typedText(), u"many"_s);
    QTRY_VERIFY(qobject_cast<QLineEdit *>(QApplication::focusWidget()));
    QVERIFY(view()->isAncestorOf(QApplication::focusWidget()));
    QCOMPARE(place(), u"0amount"_s);
    QCOMPARE(column(u"code"), (QStringList{ u"b"_s, u"a"_s, u"c"_s })); // not sorted
    QCOMPARE(m_data->text(u"amount"), u"1"_s);

    type(u"12"_s); // in its place
    press(u"Return"_s);
    QCOMPARE(m_data->text(u"amount"), u"12"_s);
    QCOMPARE(place(), u"0price"_s);
}

void GridTest::refusedTextMakesPlaceForNews()
{
    m_grid->setCurrentField(u"amount"_s);
    type(u"many"_s);
    const Answer answer(u"不是数字"_s);
    leave(u"Enter"_s);
    m_data->set(u"price", 2);
    QCOMPARE(m_grid->typedText(), u"many"_s);
    m_data->set(u"amount", 7);
    QCOMPARE(m_grid->typedText(), u"7"_s);
    leave(u"Enter"_s);
    QCOMPARE(place(), u"0price"_s);
}

void GridTest::refusedRowStaysCurrent_data()
{
    QTest::addColumn<QString>("way");
    for (const char *way : { "Down", "another row", "title", "another widget", "shortcut", "program" })
        QTest::newRow(way) << QString::fromLatin1(way);
}

void GridTest::refusedRowStaysCurrent()
{
    QFETCH(QString, way);
    m_data->beforePost = [] { throw Refused(u"数量超过库存"_s); };
    m_grid->setCurrentField(u"amount"_s);
    type(u"5"_s);
    {
        const Answer once(u"数量超过库存"_s);
        leave(way);
    }
    QCOMPARE(place(), u"0amount"_s);
    QCOMPARE(m_grid->selectedRows(), QList<int>{ 0 });
    QVERIFY(m_data->isEditing());
    QCOMPARE(m_data->text(u"amount"), u"5"_s);
    QCOMPARE(column(u"code"), (QStringList{ u"b"_s, u"a"_s, u"c"_s }));
    QTRY_VERIFY(m_grid->isAncestorOf(QApplication::focusWidget()));
}

void GridTest::silentRefusalKeepsTheCursor()
{
    m_data->onTyped = [](const QString &, const QVariant &) -> std::optional<QVariant> { throw Refused(); };
    type(u"x"_s);
    click(m_field, { 5, 5 });
    QTest::qWait(0);
    QCOMPARE(m_grid->typedText(), u"x"_s);
    QVERIFY(view()->isAncestorOf(QApplication::focusWidget()));
}

void GridTest::escTakesBackTheCellThenTheRow()
{
    type(u"x"_s);
    press(u"Return"_s);
    type(u"y"_s);
    press(u"Esc"_s);
    QCOMPARE(m_data->text(u"amount"), u"1"_s);
    QCOMPARE(m_data->text(u"code"), u"x"_s);
    press(u"Esc"_s);
    QCOMPARE(m_data->text(u"code"), u"b"_s);
}

void GridTest::walks_data()
{
    QTest::addColumn<QString>("keys");
    QTest::addColumn<QString>("place");

    QTest::newRow("Enter passes what can't be edited") << u"Return"_s << u"0amount"_s;
    QTest::newRow("and goes to the next row") << u"Return Return Return"_s << u"1code"_s;
    QTest::newRow("and to a new one") << u"Down Down Return Return Return"_s << u"3code"_s;
    QTest::newRow("which it doesn't leave") << u"Down Down Return Return Return Return Return Return"_s << u"3code"_s;
    QTest::newRow("Tab") << u"Tab Tab Tab"_s << u"1code"_s;
    QTest::newRow("Tab back") << u"Down Shift+Backtab"_s << u"0price"_s;
    QTest::newRow("Tab leaves at the end") << u"Down Down Tab Tab Tab"_s << u"field"_s;
    QTest::newRow("Tab back leaves at the beginning") << u"Shift+Backtab"_s << u"field"_s;
    QTest::newRow("Down to a new row") << u"Down Down Down Down"_s << u"3code"_s;
    QTest::newRow("and up again") << u"Down Down Down Up"_s << u"2code"_s;
}

void GridTest::walks()
{
    QFETCH(QString, keys);
    for (const QString &key : keys.split(u' '))
        press(key);
    QTEST(m_field->hasFocus() ? u"field"_s : place(), "place");
}

void GridTest::hooksComeInOrder()
{
    QStringList calls;
    m_data->beforeEdit = [&] { calls += u"edit"_s; };
    m_data->onTyped = [&](const QString &column, const QVariant &typed) {
        calls += column + u'=' + typed.toString();
        return std::optional(typed);
    };
    m_data->beforePost = [&] { calls += u"before post"_s; };
    m_data->afterPost = [&] { calls += u"after post"_s; };
    m_data->onNewRow = [&] { calls += u"new"_s; };
    m_grid->onEnter = [&](const QString &field) {
        calls += u"enter "_s + field;
        if (field == u"code")
            m_grid->setCurrentField(u"price"_s);
        return field == u"code";
    };
    press(u"Down, Down"_s);
    type(u"x"_s);
    press(u"Return, Return"_s);
    QCOMPARE(calls,
        (QStringList{
            u"edit"_s, u"code=x"_s, u"enter code"_s, u"enter price"_s, u"before post"_s, u"after post"_s, u"new"_s }));
    QCOMPARE(place(), u"3code"_s);
}

// Counting 1 where 1 is written is a count; looking at it isn't.
void GridTest::whatIsThereMayBeTyped()
{
    QStringList taken;
    m_data->onTyped = [&](const QString &, const QVariant &typed) {
        taken += typed.toString();
        return std::optional(typed);
    };
    m_grid->setCurrentField(u"amount"_s);
    press(u"F2, Return"_s);
    QCOMPARE(taken, QStringList());
    m_grid->setCurrentField(u"amount"_s);
    type(u"1"_s);
    press(u"Return"_s);
    QCOMPARE(taken, QStringList(u"1"_s));
    m_grid->setCurrentField(u"amount"_s);
    type(u"1"_s);
    emit m_data->dataChanged(m_data->index(0, 0), m_data->index(0, 4)); // something else in the row
    type(u"2"_s);
    press(u"Return"_s);
    QCOMPARE(taken, QStringList({ u"1"_s, u"12"_s }));
}

// The second one might make it a double click.
void GridTest::clickKeepsNoKeysOut()
{
    m_grid->setCurrentField(u"amount"_s);
    click(m_grid, cell(0, 2));
    type(u"31"_s);
    press(u"Return"_s);
    QCOMPARE(m_data->textAt(0, u"amount"), u"31"_s);
}

// Though the first one takes the empty last row away.
void GridTest::secondClickMeetsTheSameRow()
{
    for (int code = 0; code < 30; ++code) {
        m_data->append();
        m_data->set(u"code", QString::number(code));
        m_data->post();
    }
    m_data->append();
    QTest::qWait(20);
    QWidget *const rows = view()->viewport();
    const QPoint at = rows->mapFrom(m_grid, cell(29, 2));
    QTest::mouseMove(rows, at);
    QTRY_VERIFY(rows->underMouse());
    QTest::mouseClick(rows, Qt::LeftButton, {}, at);
    QTest::qWait(20);
    QCOMPARE(m_data->count(), 33);
    QCOMPARE(view()->indexAt(at).row(), 29);
    QCOMPARE(outdated(rows), QRect());
    QMouseEvent second(
        QEvent::MouseButtonDblClick, at, rows->mapToGlobal(at), Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
    QApplication::sendEvent(rows, &second);
    type(u"5"_s);
    press(u"Return"_s);
    QCOMPARE(m_data->valueAt(29, u"amount").toInt(), 5);
}

// What is chosen there isn't typed, too, though the first of the two clicks would have opened the cell.
void GridTest::listBehindADoubleClick()
{
    m_grid->onDoubleClick = [this](const QString &column) {
        QTest::qWait(QApplication::doubleClickInterval() + 100);
        m_data->set(column, u"d"_s);
        return true;
    };
    m_data->onTyped = [](const QString &, const QVariant &typed) {
        QTest::qFail("nobody has typed", __FILE__, __LINE__);
        return std::optional(typed);
    };
    click(m_grid, cell(0, 0));
    QTest::mouseDClick(view()->viewport(), Qt::LeftButton, {}, view()->viewport()->mapFrom(m_grid, cell(0, 0)));
    m_field->setFocus();
    QCOMPARE(m_data->text(u"code"), u"d"_s);
}

void GridTest::hookMayAskWhileTyping()
{
    int asked = 0;
    m_data->onTyped = [&](const QString &, const QVariant &typed) {
        ++asked;
        return ask(m_window.get(), u"确定要修改促销价吗？"_s) ? std::optional(typed) : std::nullopt;
    };
    m_grid->setCurrentField(u"price"_s);
    type(u"3"_s);
    const Answer yes(u"促销价"_s, u"Y"_s);
    press(u"Tab"_s);
    QCOMPARE(asked, 1);
    QCOMPARE(m_data->textAt(0, u"price"), u"3"_s);
    QCOMPARE(place(), u"1code"_s);
}

// A dialog of the hook runs events of its own, and one of them closes the editor.
void GridTest::editorClosedWhileItsValueIsTaken()
{
    m_grid->setCurrentField(u"price"_s);
    type(u"3"_s);
    QPointer<QWidget> editor = QApplication::focusWidget();
    bool isKept = false;
    m_data->onTyped = [&](const QString &, const QVariant &typed) {
        QEventLoop dialog;
        QTimer::singleShot(0, editor, &QObject::deleteLater);
        QTimer::singleShot(20, &dialog, &QEventLoop::quit);
        dialog.exec();
        isKept = !editor.isNull(); // Qt isn't done with it
        return std::optional(typed);
    };
    press(u"Return"_s);
    QVERIFY(isKept);
    QTRY_VERIFY(!editor);
    QCOMPARE(m_data->textAt(0, u"price"), u"3"_s);
}

void GridTest::newRow_data()
{
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("way");
    QTest::addColumn<int>("rows");

    QTest::newRow("untouched, by mouse") << QString() << u"another row"_s << 3;
    QTest::newRow("untouched, elsewhere") << QString() << u"another widget"_s << 3;
    QTest::newRow("typed, by mouse") << u"d"_s << u"another row"_s << 4;
    QTest::newRow("typed, elsewhere") << u"d"_s << u"another widget"_s << 4;
}

void GridTest::newRow()
{
    QFETCH(QString, typed);
    QFETCH(QString, way);
    m_data->onNewRow = [this] { m_data->set(u"amount", 1); };
    press(u"Down, Down, Down"_s);
    type(typed);
    leave(way);
    QTEST(m_data->count(), "rows");
    QVERIFY(!m_data->isEditing());
}

void GridTest::lockedRowRefusesTheFirstKey()
{
    m_data->beforeEdit = [] { throw Refused(u"单据已审核"_s); };
    const Answer once(u"已审核"_s);
    type(u"x"_s);
    QTest::qWait(0);
    QVERIFY(!m_data->isEditing());
    QCOMPARE(m_grid->typedText(), u"b"_s);
}

void GridTest::cancelButtonLeavesAll()
{
    m_field->setProperty("leavesAll", true);
    m_grid->setCurrentField(u"amount"_s);
    type(u"x"_s); // no number, and nobody says so
    click(m_field, { 5, 5 });
    QVERIFY(m_field->hasFocus());
    QCOMPARE(m_data->text(u"amount"), u"1"_s);
}

void GridTest::actionsAreItsMenu()
{
    bool isChosen = false;
    auto *action = new QAction(u"商品帐页"_s, m_grid);
    connect(action, &QAction::triggered, this, [&] { isChosen = true; });
    m_grid->addAction(action);
    QTimer::singleShot(0, this, [] {
        if (auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget()))
            QTest::keySequence(menu, QKeySequence(u"Down, Return"_s));
    });
    QContextMenuEvent menuKey(QContextMenuEvent::Keyboard, cell(0, 0), m_grid->mapToGlobal(cell(0, 0)));
    QApplication::sendEvent(QApplication::focusWidget(), &menuKey);
    QVERIFY(isChosen);
}

void GridTest::keysAreFiltered()
{
    m_grid->onKey = [](const QString &field, QKeyEvent *event) {
        return field == u"amount" && !event->text().isEmpty() && event->text().at(0).isLetter();
    };
    type(u"x"_s);
    press(u"Return"_s);
    type(u"a1b2"_s);
    press(u"Return"_s);
    QCOMPARE(m_data->text(u"code"), u"x"_s);
    QCOMPARE(m_data->text(u"amount"), u"12"_s);
}

void GridTest::titlesSort()
{
    type(u"z"_s); // half typed, and stored by the click
    click(m_grid, title(0));
    QCOMPARE(column(u"code"), (QStringList{ u"a"_s, u"c"_s, u"z"_s }));
    QCOMPARE(m_data->currentRow(), 2);
    QCOMPARE(view()->currentIndex().row(), 2);
    click(m_grid, title(0));
    QCOMPARE(column(u"code"), (QStringList{ u"z"_s, u"c"_s, u"a"_s }));
    click(m_grid, title(2), Qt::ControlModifier);
    QCOMPARE(m_data->sortKeys().size(), 2);
    press(u"Alt+Up"_s);
    QCOMPARE(m_data->sortKeys().size(), 1);
    QCOMPARE(column(u"code"), (QStringList{ u"a"_s, u"c"_s, u"z"_s }));
    m_grid->setReadOnly(true); // what else the window shows belongs to the row that is seen
    click(m_grid, title(0));
    QCOMPARE(m_data->currentRow(), 0);
}

void GridTest::rowsAreChosenAndTicked()
{
    int told = 0;
    m_grid->onTicked = [&] { ++told; };
    m_grid->setReadOnly(true);
    m_grid->setMultiSelect(true);
    m_grid->setTickKey(u"code"_s);
    press(u"Shift+Down"_s);
    QCOMPARE(m_grid->selectedRows(), (QList{ 0, 1 }));
    press(u"Space"_s);
    QCOMPARE(m_grid->ticks(), (QSet{ u"a"_s, u"b"_s }));
    click(m_grid, cell(0, 0));
    QCOMPARE(m_grid->ticks(), QSet{ u"a"_s });
    QCOMPARE(told, 2);
    m_data->sortBy({ { u"code"_s } });
    QCOMPARE(view()->model()->index(0, 0).data(Qt::CheckStateRole).toInt(), int(Qt::Checked));
    m_grid->tickAll();
    QCOMPARE(m_grid->ticks().size(), 3);

    // What a filter hides isn't meant, until it is seen again.
    m_grid->setTicks({ u"a"_s, u"c"_s, u"gone"_s });
    const auto ticked = [&] {
        QStringList ticked{ QString::number(m_grid->tickedCount()) };
        m_grid->eachTickedRow([&] { ticked += m_data->text(u"code"); });
        return ticked;
    };
    const QStringList both = ticked();
    QCOMPARE(both.mid(1), (QStringList{ u"a"_s, u"c"_s }));
    m_data->setFilterText(u"c"_s, { u"code"_s });
    QCOMPARE(ticked().first(), u"1"_s);
    QCOMPARE(ticked().last(), u"c"_s);
    m_data->setFilterText({}, { u"code"_s });
    QCOMPARE(ticked(), both);

    press(u"Ctrl+A"_s);
    QStringList walked;
    m_grid->eachSelectedRow([&] { walked += m_data->text(u"code"); });
    QCOMPARE(walked, (QStringList{ u"a"_s, u"b"_s, u"c"_s }));
}

// The pointer rests below the last row.
void GridTest::emptyPartIsNoCell()
{
    const QPoint below(20, view()->viewport()->height() - 5);
    QVERIFY(!view()->indexAt(below).isValid());
    QHelpEvent rests(QEvent::ToolTip, below, view()->viewport()->mapToGlobal(below));
    QApplication::sendEvent(view()->viewport(), &rests);
    QCOMPARE(m_data->data({}, Qt::TextAlignmentRole), QVariant());
}

void GridTest::tabsAroundItChange()
{
    QTabWidget tabs;
    tabs.addTab(m_window.release(), u"一"_s);
    tabs.addTab(new QWidget, u"二"_s);
    tabs.show();
    QVERIFY(QTest::qWaitForWindowActive(&tabs));
    m_grid->setFocus();
    type(u"x"_s);
    press(u"Ctrl+Tab"_s);
    QCOMPARE(tabs.currentIndex(), 1);
    QCOMPARE(m_data->text(u"code"), u"x"_s);
}

void GridTest::findsAndFilters()
{
    press(u"Ctrl+F"_s);
    type(u"药A"_s);
    press(u"Return, Esc"_s);
    QCOMPARE(place(), u"1name"_s);
    m_grid->setFilterRow(true);
    press(u"Ctrl+F"_s);
    type(u"药c"_s);
    QCOMPARE(column(u"code"), QStringList{ u"c"_s });
    press(u"Esc, Down"_s);
    QCOMPARE(m_data->count(), 3);
    QVERIFY(view()->hasFocus());
}

void GridTest::choosesFromAList()
{
    m_grid->changeColumn(u"name", [](GridColumn &column) {
        column.editable = true;
        column.choices = [] { return QStringList{ u"合格"_s, u"不合格"_s }; };
    });
    m_grid->setCurrentField(u"name"_s);
    press(u"F2"_s);
    press(u"Down, Return"_s);
    QCOMPARE(m_data->text(u"name"), u"合格"_s);
    QCOMPARE(place(), u"0amount"_s);
    m_grid->setCurrentField(u"name"_s);
    press(u"F4, Down, Return"_s);
    press(u"Down"_s); // on to the next row
    QCOMPARE(m_data->textAt(0, u"name"), u"不合格"_s);
    QCOMPARE(place(), u"1name"_s);
    type(u"待验"_s);
    press(u"Tab"_s);
    QCOMPARE(m_data->text(u"name"), u"待验"_s);
}

void GridTest::columnsAreAsArranged()
{
    m_grid->setTickKey(u"code"_s);
    view()->horizontalHeader()->moveSection(4, 1);
    view()->horizontalHeader()->resizeSection(4, 55);
    m_grid->resize(900, 300); // spare width isn't the user's
    QList<GridColumn> columns = m_grid->columns();
    QCOMPARE(columns.size(), 4);
    QCOMPARE(columns.first().field, u"price"_s);
    QCOMPARE(columns.first().width, 55);
    QCOMPARE(columns.at(2).width, 100);

    columns.first().visible = false;
    m_grid->setColumns(columns);
    QVERIFY(view()->isColumnHidden(1));
    m_grid->changeColumn(u"PRICE", [](GridColumn &column) { column.visible = true; });
    QCOMPARE(m_grid->columns().first().field, u"price"_s);
    QVERIFY(!view()->isColumnHidden(1));

    const QString field = columns.at(2).field; // a column that would be cut grows first
    m_grid->changeColumn(field, [](GridColumn &column) { column.fullWidth = 130; });
    const auto shown = [&] { return view()->columnWidth(view()->horizontalHeader()->logicalIndex(3)); };
    QCOMPARE(shown(), 130);
    m_grid->resize(300, 300);
    QCOMPARE(shown(), 100);
    m_grid->resize(view()->horizontalHeader()->length() - 15, 300); // it gives way where the others then fit
    QCOMPARE(shown(), 85);
}

void GridTest::scrollsFromColumnToColumn()
{
    m_window->resize(250, 400);
    QTest::qWait(0);
    QScrollBar *const bar = view()->horizontalScrollBar();
    const auto stop = [&](int value) {
        bar->setValue(value);
        return bar->value();
    };
    QCOMPARE(stop(20), 100); // as the wheel does
    QCOMPARE(stop(1000), 200);
    QCOMPARE(stop(180), 100);
    m_grid->setCurrentField(u"price"_s);
    QCOMPARE(bar->value(), 200);
}

void GridTest::decimalsAreAlikeInAColumn()
{
    const auto prices = [&](const QString &format) {
        m_grid->changeColumn(u"price", [&](GridColumn &column) { column.format = format; });
        QStringList shown;
        for (int row = 0; row < 3; ++row)
            shown += view()->model()->index(row, 3).data().toString();
        return shown.join(u' ');
    };
    for (const double price : { 9.95, 8.805, 12.0 }) {
        m_data->set(u"price", price);
        m_data->post();
        m_data->next();
    }
    QCOMPARE(prices(u"0.00##"_s), u"9.950 8.805 12.000"_s);
    QCOMPARE(prices(u"0.00"_s), u"9.95 8.81 12.00"_s);
    QCOMPARE(prices({}), u"9.950 8.805 12.000"_s);
    m_data->moveTo(1);
    m_data->set(u"price", 10.0 / 3);
    QCOMPARE(prices({}), u"9.9500 3.3333 12.0000"_s);
    m_data->set(u"price", 8);
    QCOMPARE(prices(u"0.##"_s), u"9.95 8.00 12.00"_s);
    prices(u"0.00##"_s);
    m_data->set(u"price", 8.125);
    QCOMPARE(view()->model()->index(0, 3).data().toString(), u"9.950"_s);
    m_data->set(u"price", 8);
    QCOMPARE(view()->model()->index(0, 3).data().toString(), u"9.95"_s); // no row needs the third one any more
    m_data->set(u"price", 8.125);

    QCOMPARE(view()->model()->index(1, 3).data(Qt::EditRole).toString(), u"8.125"_s); // none is lost
    QCOMPARE(view()->model()->index(2, 3).data(Qt::EditRole).toString(), u"12.00"_s);

    m_grid->changeColumn(u"price", [](GridColumn &column) { column.width = 52; }); // enough for 12.00
    m_data->set(u"price", 112.0625);
    QTRY_VERIFY(
        view()->columnWidth(3) >= view()->fontMetrics().horizontalAdvance(u"112.0625"_s) + 2 * look::cellPadding);
    QCOMPARE(m_grid->columns().last().width, 52);
}

void GridTest::titlesStandWithoutTheirData()
{
    m_grid->setColumns({ { .field = u"not read yet"_s, .title = u"序"_s, .width = 40, .format = u"0"_s } });
    QVERIFY(!m_grid->grab().isNull());
}

void GridTest::readOnlyGridTakesTheRow()
{
    int taken = 0;
    m_grid->onTaken = [&] { ++taken; };
    m_grid->setReadOnly(true);
    type(u"x"_s);
    press(u"Del"_s);
    QCOMPARE(m_data->text(u"code"), u"b"_s);
    press(u"Down, Return"_s);
    QCOMPARE(taken, 1);
    QCOMPARE(m_data->currentRow(), 1);
    QTest::mouseDClick(
        view()->viewport(), Qt::LeftButton, {}, view()->visualRect(view()->model()->index(1, 1)).center());
    QCOMPARE(taken, 2);
    press(u"Tab"_s);
    QVERIFY(m_field->hasFocus());
}

void GridTest::removesAfterAQuestion()
{
    press(u"Ctrl+Del"_s);
    QCOMPARE(m_data->count(), 3);
    m_grid->setMayRemove(true);
    {
        const Answer careless(u"删除"_s); // Enter does no harm
        press(u"Ctrl+Del"_s);
    }
    QCOMPARE(m_data->count(), 3);
    const Answer yes(u"删除"_s, u"Y"_s);
    press(u"Ctrl+Del"_s);
    QCOMPARE(column(u"code"), (QStringList{ u"a"_s, u"c"_s }));
    QCOMPARE(view()->currentIndex().row(), 0);

    press(u"F2"_s);
    m_grid->onEnter = [](const QString &) { return QTest::qFail("nobody pressed Enter", __FILE__, __LINE__), true; };
    m_data->remove();
    QCOMPARE(m_data->state(), Dataset::State::Browse);
    QCOMPARE(column(u"code"), QStringList{ u"c"_s });
}

// Only what has changed is painted. What is changed, and in which order, is left to chance.
void GridTest::nothingShownIsOutOfDate()
{
    m_window->resize(330, 230); // some of it is out of sight
    QTest::qWait(0);
    m_grid->setFooter(true);
    m_grid->setTickKey(u"code"_s);
    m_grid->changeColumn(u"amount", [](GridColumn &column) { column.footer = GridColumn::Footer::Sum; });
    const auto amount = [this](int row) { return m_data->valueAt(row, u"amount").toDouble(); };
    m_grid->rowColour = [&](int row) { return amount(row) < amount(row + 1) ? QColor(Qt::yellow) : QColor(); };
    m_grid->textColour
        = [&](int, const QString &field) { return amount(0) > 5 && field == u"code" ? Qt::red : QColor(); };
    QRandomGenerator luck(quint32(qEnvironmentVariableIntValue("SEED")));
    const auto any = [&](int many) { return int(luck.bounded(many)); };
    const auto number = [&] { return QList{ 1.0, 2.0, 7.0, 1234567.0, 0.125 }.at(any(5)); };
    struct Step
    {
        QString name;
        std::function<void()> take;
    };
    const auto key = [](const QString &keys) { return Step{ keys, [keys] { press(keys); } }; };
    const QList<Step> steps{ { u"append"_s, [&] { m_data->append(); } },
        { u"append stored"_s,
            [&] {
                m_data->append();
                m_data->set({ { u"code"_s, QString::number(any(99)) }, { u"amount"_s, number() } });
                m_data->post();
            } },
        { u"change"_s, [&] { m_data->set(u"amount", number()); } }, { u"post"_s, [&] { m_data->post(); } },
        { u"cancel"_s, [&] { m_data->cancel(); } }, { u"remove"_s, [&] { m_data->remove(); } },
        { u"move"_s, [&] { m_data->moveTo(any(qMax(1, m_data->count()))); } },
        { u"filter"_s, [&] { m_data->setFilterText(any(2) ? u"1"_s : QString(), { u"code"_s }); } },
        { u"read only"_s, [&] { m_grid->setReadOnly(any(3) == 0); } },
        { u"frozen"_s, [&] { m_grid->setFrozen(any(2)); } },
        { u"numbers in sight"_s, [&] { m_grid->setNumbersInSight(any(2)); } },
        { u"column"_s, [&] { m_grid->changeColumn(u"price", [&](GridColumn &price) { price.visible = any(2); }); } },
        { u"several"_s, [&] { m_grid->setMultiSelect(any(2)); } }, { u"all"_s, [&] { m_grid->selectAll(); } },
        { u"width"_s, [&] { m_window->resize(330 + 40 * any(3), 230 + 30 * any(3)); } },
        { u"click"_s,
            [&] {
                click(m_grid, { any(300), any(150) });
            } },
        { u"wheel"_s, [&] { view()->verticalScrollBar()->setValue(any(9)); } },
        { u"sideways"_s, [&] { view()->horizontalScrollBar()->setValue(any(300)); } },
        { u"tick"_s, [&] { any(2) ? m_grid->tickAll() : m_grid->untickAll(); } },
        { u"elsewhere"_s, [&] { m_field->setFocus(); } }, key(u"Down"_s), key(u"Up"_s), key(u"Return"_s), key(u"Tab"_s),
        key(u"Escape"_s), key(u"End"_s), key(u"5"_s), key(u"Alt+Up"_s), key(u"Alt+Down"_s), key(u"PgUp"_s),
        key(u"Right"_s) };
    QStringList taken;
    for (int i = 0; i < 1500; ++i) {
        const Step &step = steps.at(any(int(steps.size())));
        taken += step.name;
        guarded(m_window.get(), step.take);
        const QRect wrong = outdated(m_window.get());
        QVERIFY2(wrong.isEmpty(), qPrintable(taken.mid(qMax(0, i - 9)).join(u'|')));
    }
}

void GridTest::drawnWithoutAScreen()
{
    Grid grid;
    grid.setDataset(m_data.get());
    grid.setColumns(m_grid->columns());
    QVERIFY(!grid.grab().isNull());
}

QTEST_MAIN(GridTest)
#include "GridTest.moc"
