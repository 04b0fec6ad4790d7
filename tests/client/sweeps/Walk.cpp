/*
 * Opens one function of the client for each test row and goes through whatever comes up from
 * there, collecting faults on the way. walk() sets up shop, session and main window, and open()
 * gives the first command. From then on give() runs a command, visitNewWindows() hands what has
 * opened to visit(), and visit() looks, gives the window's own commands through give() again, and
 * leaves. Modal dialogs enter visit() from the side, through the Answer in walk(). All share
 * m_way, the captions that lead to the present place, and m_open, the windows being visited;
 * whoever adds to these takes it off again.
 */
#include "tests/client/sweeps/Walk.h"

#include "client/Windows.h"
#include "client/query/QueryWindow.h"
#include "client/shell/Login.h"
#include "platform/data/Statement.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/KeptKeys.h"
#include "platform/widgets/Look.h"

#include <QAbstractButton>
#include <QAction>
#include <QApplication>
#include <QDesktopServices>
#include <QDialog>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QScrollArea>
#include <QTabWidget>
#include <QTableView>
#include <QToolButton>

// What it remembers is nobody's business but a test's. Only an explicit instantiation may name what is private.
template <auto member> struct Opened
{
    // Instantiating the template defines this friend, and the declaration after it lets it be
    // called by name. As its return type is deduced, the instantiation has to stand before the
    // first call.
    friend auto &recalledBy(Database &database) { return database.*member; }
};
template struct Opened<&Database::m_recalled>;
auto &recalledBy(Database &database);

namespace {

// Compared with m_open, which counts the main window and the one being visited. A function's own
// page makes 2, so commands are still given three windows further on; beyond that, windows are
// only looked at and left.
constexpr int deepest = 5;

// Other programs, and the end of this one.
const QRegularExpression &notGiven()
{
    // The first group counts only at the start of a caption, with or without a space between its
    // characters; the last two count anywhere. leaveByButton() finds its way out by the same
    // captions, so one that is added here becomes an exit there too.
    static const QRegularExpression captions(u"^(退 ?出|关 ?闭|返 ?回|取 ?消|计算)|交班|重新登录"_s);
    return captions;
}

// A document or draft, into the window.
bool bringsRows(const QString &caption) { return caption.startsWith(u"提取") || caption.startsWith(u"打开"); }

struct Way
{
    QString caption;
    // An earlier command may delete it while the list is still being worked through; start() then
    // does nothing.
    QPointer<QObject> command; // QAction, QAbstractButton or QTableView
};

// Takes off the access key, in either kind of brackets, and a shortcut after a tab:
// "保存(&S)\tCtrl+S" becomes "保存". Captions are compared in this form.
QString plain(QString caption)
{
    static const QRegularExpression key(u"[(（]?&\\w[)）]?|\\t.*"_s);
    return caption.remove(key).simplified();
}

QList<Way> waysOn(const QWidget &window)
{
    QList<Way> ways;
    // An action with a menu would only open that menu, whose own actions are looked at by
    // themselves.
    for (QAction *const action : window.findChildren<QAction *>())
        if (!action->text().isEmpty() && !action->menu() && !action->isSeparator())
            ways += { plain(action->text()), action };
    for (auto *const button : window.findChildren<QAbstractButton *>()) {
        const auto *const tool = qobject_cast<const QToolButton *>(button);
        // A tool button with a default action would give the same command a second time.
        if (!button->text().isEmpty() && !button->isCheckable() && !(tool && (tool->defaultAction() || tool->menu())))
            ways += { plain(button->text()), button };
    }
    for (auto *const cells : window.findChildren<QTableView *>())
        ways += { u"Enter"_s, cells };
    const auto confirms
        = [](const Way &way) { return way.caption.startsWith(u"确") || way.caption.startsWith(u"保存"); };
    // What confirms comes last, as it may close the window and giveCommands() stops there. The
    // others keep their order.
    std::ranges::stable_partition(ways, [&](const Way &way) { return !confirms(way); });
    return ways;
}

// Null when it has closed.
QWidget *windowIn(QWidget *page)
{
    // A page may stand in a scroll area that outlasts the window within; a page without one is
    // returned as it is.
    const auto *const scrolled = qobject_cast<const QScrollArea *>(page);
    return scrolled ? scrolled->widget() : page;
}

// Looks at the state only now, since commands given before may have disabled or hidden this one. A
// table without rows is passed over.
void start(const Way &way)
{
    if (auto *const action = qobject_cast<QAction *>(way.command)) {
        if (action->isEnabled() && action->isVisible())
            action->trigger();
    } else if (auto *const button = qobject_cast<QAbstractButton *>(way.command)) {
        if (button->isEnabled() && button->isVisible())
            button->click();
    } else if (auto *const cells = qobject_cast<QTableView *>(way.command);
               cells && cells->isVisible() && cells->isEnabled() && cells->model() && cells->model()->rowCount() > 0) {
        cells->setFocus();
        press(u"Return"_s);
    }
}

} // namespace

// Stands for the programs that show files and pages of others.
class Elsewhere : public QObject
{
    Q_OBJECT

public slots:
    // Called by its name, which the constructor gives as a string; the two must agree.
    void show(const QUrl &) { }
};

// A screen that nobody looks at: windows are painted when a sweep asks for it only.
class DarkScreen : public QObject
{
    // True swallows the event. As the filter sits on the application, it reaches every window
    // while it is installed.
    bool eventFilter(QObject *, QEvent *event) override { return event->type() == QEvent::Expose; }
};

Walk::Walk()
{
    applyLook(*qApp);
    for (const char *const home : { "XDG_DATA_HOME", "XDG_CONFIG_HOME" }) // whose files others would wait for
        qputenv(home, folder.path().toUtf8());
    registerWindows(m_modules);
    setFaultLog([this](const QString &text, const QString &details) { fault(text + u' ' + details); });
    // Static because the URL handlers keep a bare pointer to it and don't own it.
    static Elsewhere elsewhere;
    for (const QString &scheme : { u"file"_s, u"http"_s, u"https"_s })
        QDesktopServices::setUrlHandler(scheme, &elsewhere, "show");
}

Walk::~Walk()
{
    // The one from the constructor holds this object, so it has to be replaced before the object
    // goes.
    setFaultLog([](const QString &, const QString &) {});
}

void Walk::addWindows()
{
    QTest::addColumn<QString>("function");
    const QString part = qEnvironmentVariable("PART", u"1/1"_s);
    Database busy(TestShop::server(u"busy"_s));
    int number = 0;
    for (const Rows::Row row :
        busy.run(u"select * from S_FunctionModuleList where RunModuleType = 'FRM' order by gnbh"_s))
        if (m_modules.find(row.text(u"RunModuleName"))
            && number++ % part.section(u'/', 1).toInt() == part.section(u'/', 0, 0).toInt() - 1)
            QTest::newRow(row.text(u"gnbh").toUtf8()) << row.text(u"gnbh");
}

QString Walk::preparedShop()
{
    // The first call for an original finds an empty entry and prepares it; later rows build their
    // shops from the same one.
    std::unique_ptr<TestShop> &prepared = m_prepared[original()];
    if (!prepared) {
        prepared = std::make_unique<TestShop>(original());
        prepared->warnOfNothing();
        prepareShop(*prepared);
    }
    return prepared->original();
}

void Walk::walk()
{
    QFETCH(const QString, function);
    shop = std::make_unique<TestShop>(preparedShop());
    ini = std::make_unique<IniFile>(folder.filePath(u"Software_Set.ini"_s));
    session = std::make_unique<Session>(shop->database(), *ini);
    if (m_user.id.isEmpty()) // a login takes its time
        m_user = checkedLogin(*session, loginName(), u"secret"_s);
    session->setUser(m_user);
    m_log = std::make_unique<SystemLog>(folder.filePath(u"logs"_s));
    prepare();
    // Only after prepare(), so that nothing it has reported counts against this row.
    m_faults.clear();
    m_way.clear();
    m_visited = 0;
    {
        // A modal dialog holds up the command that has opened it, so visitNewWindows(), which
        // comes after the command, would be too late for it.
        Answer anything{ QString(), [this] { visit(QApplication::activeModalWidget()); } };
        anything.isForAll = true;
        anything.mustBeAsked = false;
        DarkScreen screen;
        if (!paintsAlways())
            qApp->installEventFilter(&screen);
        client = std::make_unique<TClientMainFrm>(*session, m_modules, *m_log, session->title());
        client->show();
        QVERIFY(QTest::qWaitForWindowActive(client.get()));
        open(function);
        m_way += titleOf(function);
        conclude();
        // Before the session that it uses, and while questions on closing are still answered.
        client.reset();
        QTest::qWait(1); // for what is told soon
    }
    session.reset();
    shop.reset();
    // Only at the end, so that one fault doesn't hide those that follow, and those from closing
    // count too.
    if (!m_faults.isEmpty())
        QFAIL(qPrintable(u'\n' + m_faults.join(u'\n')));
}

// What a client remembers is void when its tables tell of a change. All that it has asked must come of such tables.
void Walk::checkRecalled()
{
    static const QRegularExpression value(u"\\$\\d+"_s);
    // Kept over all rows, so each statement is examined once in a run.
    static QStringList checked;
    Database &database = shop->database();
    // The view must not get into a transaction of the program's own; a later look makes up for it.
    if (database.isBusy() || database.inTransaction())
        return;
    for (const QString &known : recalledBy(database).keys()) {
        const QString sql = known.section(QChar(0), 0, 0); // without its values
        if (checked.contains(sql))
            continue;
        checked += sql;
        // A view can't have parameters, so "id = $1" becomes "id = null". Only what the statement
        // depends on matters, not what it finds.
        const QString statement = QString::fromUtf8(parsed(sql).text).replace(value, u"null"_s);
        database.run(u"create temp view recalled as "_s + statement);
        // PostgreSQL notes in pg_depend what the rule behind a view uses. This lists the relations
        // among them without a tell_clients trigger, leaving out the view itself, and every
        // function, as a function has no trigger that could tell.
        for (const Rows silent = database.run(uR"(
                select coalesce(c.relname, f.proname) as name
                from pg_rewrite r join pg_depend d on d.objid = r.oid
                left join pg_class c on d.refclassid = 'pg_class'::regclass and c.oid = d.refobjid and c.oid <> r.ev_class
                    and not exists (select from pg_trigger t where t.tgrelid = c.oid and t.tgname = 'tell_clients')
                left join pg_proc f on d.refclassid = 'pg_proc'::regclass and f.oid = d.refobjid
                where r.ev_class = 'recalled'::regclass and coalesce(c.relname, f.proname) is not null)"_s);
             const Rows::Row each : silent)
            fault(u"recalls, but nobody tells of "_s + each.text(u"name"));
        database.run(u"drop view recalled"_s);
    }
}

void Walk::fault(const QString &text)
{
    // A fault with a reason is one that is accepted: it is shown when WAYS is set, but doesn't
    // fail the row. The same text in the same place is kept once.
    const QString all = way() + u": "_s + text, reason = reasonFor(way(), text);
    if (!reason.isEmpty() && qEnvironmentVariableIsSet("WAYS"))
        qInfo().noquote() << u"right as it is:"_s << all << u'(' + reason + u')';
    if (!m_faults.contains(all) && reason.isEmpty())
        m_faults += all;
}

void Walk::open(const QString &function)
{
    // Starts anew with the main window, which visitNewWindows() would otherwise take for a new
    // one.
    m_open = { client.get() };
    give(client.get(), titleOf(function), [&] { client->open(function); });
}

QString Walk::titleOf(const QString &function)
{
    return shop->database()
        .run(u"select gnmch from S_FunctionModuleList where gnbh = :function"_s, { { u"function"_s, function } })
        .first()
        .text(u"gnmch");
}

QWidget *Walk::openAgain()
{
    // Opens without visiting, so the caller has the window to itself. The first tab doesn't count
    // as a window; with that one in front the result is null.
    QFETCH(const QString, function);
    guarded(client.get(), [&] { client->open(function); });
    QTest::qWait(1);
    wake(*client);
    auto *const pages = client->findChild<QTabWidget *>(u"rzpgcntrl_Main"_s);
    return pages->currentIndex() > 0 ? windowIn(pages->currentWidget()) : nullptr;
}

Walk::OtherClient::OtherClient(Walk &sweep)
    : walk(sweep)
    , database(walk.shop->connection())
    , session(database, *walk.ini, u"other"_s)
{
    session.setUser(walk.m_user);
    window = std::make_unique<TClientMainFrm>(session, walk.m_modules, *walk.m_log, session.title());
    // Known from the start, so that the sweep doesn't visit the second main window.
    walk.m_open += window.get();
    window->show();
}

Walk::OtherClient::~OtherClient()
{
    // The window goes before the session it uses. Its entry in m_open turns null by that, which is
    // what the next line removes.
    window.reset();
    walk.m_open.removeAll(nullptr);
}

QWidget *Walk::OtherClient::page()
{
    QFETCH(const QString, function);
    auto *const pages = window->findChild<QTabWidget *>(u"rzpgcntrl_Main"_s);
    // Opens the function on the first call only; later ones return the page in front.
    if (pages->currentIndex() <= 0) {
        window->open(function);
        QTest::qWait(1);
    }
    return pages->currentIndex() > 0 ? windowIn(pages->currentWidget()) : nullptr;
}

void Walk::openElsewhere(const std::function<void(QWidget &)> &look)
{
    OtherClient other(*this);
    if (QWidget *const window = other.page())
        look(*window);
}

// Whatever opens is visited, and closed again.
void Walk::give(QWidget *window, const QString &caption, const std::function<void()> &command)
{
    m_way += caption;
    if (qEnvironmentVariableIsSet("WAYS"))
        qInfo().noquote() << way();
    const int before = ownQuestions();
    const QPointer<QWidget> still(window);
    do {
        guarded(window, command);
        QTest::qWait(1); // for what is told soon
    } while (again() && still);
    // Counted before the new windows are visited, so that their questions aren't put down to this
    // command.
    gave(ownQuestions() - before);
    visitNewWindows();
    // The list is emptied first, so each name is handled once. A name under which nothing was
    // written is passed over.
    for (const QString &file : std::exchange(m_files, {}))
        if (QFileInfo::exists(file))
            wrote(file);
    m_way.removeLast();
}

void Walk::visitNewWindows()
{
    const auto newOne = [this]() -> QWidget * {
        auto *const pages = client->findChild<QTabWidget *>(u"rzpgcntrl_Main"_s);
        for (int page = pages->count() - 1; page > 0; --page)
            if (QWidget *const window = windowIn(pages->widget(page)); window && !m_open.contains(window)) {
                pages->setCurrentIndex(page); // it may have opened behind another one
                return window;
            }
        for (QWidget *const each : QApplication::topLevelWidgets())
            if (each->isVisible() && !each->isModal() && each->windowType() == Qt::Window && !m_open.contains(each))
                return each;
        return nullptr;
    };
    // visit() takes the window off m_open again, so this ends only because leave() closes it or,
    // failing that, hides it.
    while (QWidget *const window = newOne())
        visit(window);
}

void Walk::visit(QWidget *window)
{
    if (!window)
        return;
    if (auto *const files = qobject_cast<QFileDialog *>(window))
        return chooseFile(*files);
    const int before = ownQuestions();
    const QPointer<QWidget> still(window);
    // A title that repeats the last step is left out, so a function whose window bears its name
    // appears once. value() copes with an empty way.
    const bool isOnWay = !window->windowTitle().isEmpty() && m_way.value(m_way.size() - 1) != window->windowTitle()
        && !isMessage(*window);
    if (isOnWay)
        m_way += window->windowTitle();
    m_open += still;
    look(window);
    if (!still || !still->isVisible()) {
        // left by what the sweep has pressed
    } else if (window->windowTitle() == u"锁定工作站") {
        type(u"secret"_s);
        press(u"Return"_s);
    } else if (isLeaving || isMessage(*window)) {
        answer(window);
        if (still && still->isVisible() && !isMessage(*window)) // not asked whether to leave
            window->close();
    } else {
        const QString kind = QString::fromLatin1(window->metaObject()->className()) + window->windowTitle();
        if (m_open.size() <= deepest && !known.contains(kind) && goesOn(*window)) {
            // Noted before its commands are given, or a window that opens another of its kind
            // would go on doing so down to the deepest level.
            known += kind;
            giveCommands(window);
        }
        if (still && still->isVisible() && seesFilled() && bringsRows(m_way.constLast()))
            takeOffered(*window);
        if (still)
            leave(window);
    }
    // If the window has been deleted, both this pointer and its entry are null, and one null entry
    // goes.
    m_open.removeOne(still);
    if (isOnWay)
        m_way.removeLast();
    // Sums up what was asked during visits. A modal window is visited in the middle of a command
    // whose questions give() is counting.
    m_visited += ownQuestions() - before;
}

// A desktop gives the focus back when a message has closed.
void Walk::wake(QWidget &window)
{
    if (window.isActiveWindow())
        return;
    window.activateWindow();
    QTest::qWait(1);
}

void Walk::look(QWidget *window)
{
    const QPointer<QWidget> still(window);
    QTest::qWait(1);
    const auto isBusy = [](QWidget *each) {
        const auto *const query = dynamic_cast<const QueryWindow *>(each);
        return query && query->isBusy();
    };
    // A window that has closed counts as ready, or the wait would run its full 20 seconds.
    const auto isReady
        = [&] { return !still || (!isBusy(still) && std::ranges::none_of(still->findChildren<QWidget *>(), isBusy)); };
    const auto waitForRows = [&] {
        if (!QTest::qWaitFor(isReady, 20000))
            fault(u"still reads its rows"_s);
    };
    waitForRows();
    if (!still)
        return;
    wake(*window);
    static int number = 0;
    // The number runs on over all rows, so pictures sort in the order they were taken: 7 gives
    // "0007". A slash in a caption would make a folder of it.
    picture(window, u"%1 %2"_s.arg(++number, 4, 10, QChar(u'0')).arg(way().replace(u'/', u'-')));
    // After the wait for rows, since it does nothing while the database is busy.
    checkRecalled();
    if (still) // what is told meanwhile may close it
        see(*window);
    if (!still)
        return;
    // The window has been seen as it opened, so this starts with the second tab.
    for (const QPointer<QTabWidget> pages : window->findChildren<QTabWidget *>())
        for (int page = 1; pages && page < pages->count(); ++page) {
            m_way += pages->tabText(page);
            pages->setCurrentIndex(page);
            QTest::qWait(1);
            waitForRows();
            if (still)
                see(*window);
            m_way.removeLast();
        }
}

void Walk::giveCommands(QWidget *window)
{
    const QPointer<QWidget> still(window);
    // The list is made once; buttons that a command adds later are not in it.
    for (const Way &way : waysOn(*window)) {
        if (!still || !still->isVisible())
            return;
        if (!way.command || way.caption.contains(notGiven()))
            continue;
        // Before each command, as the one before may have emptied the boxes. Filling may itself
        // close the window, hence the check that follows.
        fill(*window);
        if (still && way.command)
            give(window, way.caption, [&] { start(way); });
        const auto *const button = qobject_cast<QAbstractButton *>(way.command);
        if (const QString now = button ? plain(button->text()) : QString(); !now.isEmpty() && now != way.caption)
            give(window, now, [&] { start(way); }); // 修改 is 保存 by now
        if (still && still->isVisible() && seesFilled() && bringsRows(way.caption)) {
            m_way += way.caption;
            wake(*window);
            QTest::qWait(1);
            see(*window);
            m_way.removeLast();
        }
    }
}

// All that a chooser has, as it suggests.
void Walk::takeOffered(QWidget &window)
{
    for (QAction *const action : window.findChildren<QAction *>())
        if (plain(action->text()) == u"全部选择")
            action->trigger();
    // Returns after the first, because the click may delete the window and the other buttons with
    // it.
    for (QPushButton *const button : window.findChildren<QPushButton *>())
        if (button->isDefault() && !button->text().contains(notGiven()))
            return button->click();
}

// False where no button leads out.
bool Walk::leaveByButton(QWidget &window)
{
    const QList<QPushButton *> buttons = window.findChildren<QPushButton *>();
    const auto leads = [](const QPushButton *each) {
        return each->isVisible() && each->isEnabled() && each->focusPolicy() != Qt::NoFocus
            && each->text().contains(notGiven());
    };
    const auto out = std::ranges::find_if(buttons, leads);
    if (!qobject_cast<QDialog *>(&window) || out == buttons.end())
        return false;
    // Context of the connections below: they end with this function, so later clicks on these
    // buttons are no faults.
    const QObject pressed;
    for (const QPushButton *const each : buttons)
        if (each != *out)
            QObject::connect(each, &QPushButton::clicked, &pressed,
                [this, text = u"Enter on %1 presses %2"_s.arg(plain((*out)->text()), plain(each->text()))] {
                    fault(text);
                });
    wake(window);
    (*out)->setFocus(Qt::TabFocusReason);
    // By key rather than by click, to find out whether Return on the focused button presses that
    // one or another, such as the default.
    press(u"Return"_s);
    return true;
}

void Walk::leave(QWidget *window)
{
    const QPointer<QWidget> still(window);
    (void)QTest::qWaitFor([] { return !KeptKeys::isTyping(); });
    // Makes answer() take the first button instead of the default one until this returns.
    const QScopedValueRollback leaving(isLeaving, true);
    bool isGone = !still;
    for (int attempt = 0; !isGone && attempt < 3; ++attempt) { // who has been told what is wrong in a box tries again
        const bool isClosed = leaveByButton(*window) || window->close();
        // A second if the window has agreed to close, a tenth if it has refused.
        isGone = QTest::qWaitFor([&] { return !still || !still->isVisible(); }, isClosed ? 1000 : 100);
    }
    QTest::qWait(1); // until it is deleted
    if (isGone)
        return;
    fault(u"can't be left"_s);
    window->hide();
    window->deleteLater();
}

// As the program suggests; who leaves, leaves.
void Walk::answer(QWidget *message)
{
    if (qEnvironmentVariableIsSet("WAYS"))
        qInfo().noquote() << way() + u": "_s + message->accessibleDescription();
    const QList<QPushButton *> buttons = message->findChildren<QPushButton *>();
    // One button only, and return at once, as the click may delete the message.
    for (QPushButton *const button : buttons)
        if (isLeaving ? button == buttons.first() : button->isDefault())
            return button->click();
    if (!buttons.isEmpty()) // no longer the default one when another had the focus
        buttons.first()->click();
}

void Walk::chooseFile(QFileDialog &dialog)
{
    // Qt's own dialog lets files be deleted and renamed unless it is read-only. It also has to be
    // that one for the box below to be found.
    if (!dialog.testOption(QFileDialog::ReadOnly) || !dialog.testOption(QFileDialog::DontUseNativeDialog))
        fault(u"can delete files"_s);
    if (dialog.acceptMode() != QFileDialog::AcceptSave)
        return dialog.reject();
    // Keeps the suggested ending: the third file, offered as "list.xls", becomes "3.xls". give()
    // passes it to wrote() once the command is done.
    m_files += folder.filePath(u"%1.%2"_s.arg(++m_fileCount).arg(dialog.selectedFiles().value(0).section(u'.', -1)));
    dialog.findChild<QLineEdit *>(u"fileNameEdit"_s)->setText(m_files.last());
    // accept() is protected in QFileDialog but public in QDialog; being virtual, it still runs the
    // file dialog's own.
    static_cast<QDialog &>(dialog).accept();
}

#include "Walk.moc"
