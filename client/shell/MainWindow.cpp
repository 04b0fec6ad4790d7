#include "client/shell/MainWindow.h"

#include "client/shell/BillBackups.h"
#include "client/shell/ChangeWatch.h"
#include "client/shell/DatabaseBackup.h"
#include "client/shell/DeviceDatabase.h"
#include "client/shell/Emblem.h"
#include "client/shell/GoodsScan.h"
#include "client/shell/Login.h"
#include "client/shell/Manual.h"
#include "client/shell/ModuleLibrary.h"
#include "client/shell/Rights.h"
#include "client/shell/ServerWatch.h"
#include "client/shell/Session.h"
#include "client/shell/StartPage.h"
#include "client/shell/SystemLog.h"
#include "exchange/nodes/MiddlewareSettings.h"
#include "platform/data/IniFile.h"
#include "platform/data/Soon.h"
#include "platform/widgets/Field.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Page.h"
#include "platform/widgets/Tree.h"
#include "platform/widgets/Unasked.h"

#include <QAbstractButton>
#include <QActionGroup>
#include <QApplication>
#include <QCloseEvent>
#include <QCoreApplication>
#include <QDesktopServices>
#include <QDialog>
#include <QDir>
#include <QHBoxLayout>
#include <QLabel>
#include <QMenu>
#include <QPainter>
#include <QProcess>
#include <QScopedValueRollback>
#include <QScrollArea>
#include <QShortcut>
#include <QSplitter>
#include <QTabBar>
#include <QTabWidget>
#include <QTimer>
#include <QToolButton>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

constexpr int mostPages = 10; // the start page is one of them

// Of their own, beside the client where somebody has installed them.
const QStringList programs{ u"VZ_Console"_s, u"GSP_DOC"_s };

// What is open is known by it: two windows may have one caption, and one module has many windows.
QString keyOf(const QString &module, const QString &parameter) { return module + u'/' + parameter; }

// The menu is as wide as the names that are open in it.
int menuWidth(Tree &menu)
{
    const QFontMetrics metrics = menu.fontMetrics();
    int widest = 0;
    for (QTreeWidgetItemIterator each(&menu); *each; ++each)
        if (const QRect row = menu.visualItemRect(*each); row.isValid())
            widest = std::max(widest, row.left() + metrics.horizontalAdvance((*each)->text(0)));
    return std::max(look::menuPanelWidth, widest + 2 * look::cellPadding + look::scrollBar);
}

// A window that needs more than a small screen has, or large letters leave, can be scrolled.
class Scrolled : public QScrollArea
{
public:
    explicit Scrolled(QWidget *window)
    {
        for (const char *const name : { "module", "function", "fillsWindow" })
            setProperty(name, window->property(name));
        setWindowTitle(window->windowTitle());
        setFrameShape(NoFrame);
        setWidgetResizable(true);
        setFocusPolicy(Qt::NoFocus);
        setAttribute(Qt::WA_DeleteOnClose);
        setWidget(window);
        setFocusProxy(window);
        connect(window, &QObject::destroyed, this, &QObject::deleteLater);
    }

protected:
    void closeEvent(QCloseEvent *event) override { event->setAccepted(!widget() || widget()->close()); }
};

constexpr QSize smallRoom(820, 430);

// By Alt+Q, as the start page says, also where the way out has another letter.
void letLeave(QWidget *window)
{
    static const QKeySequence key(u"Alt+Q"_s);
    const auto hasKey = [](const auto *each) { return each->shortcut() == key; };
    if (std::ranges::none_of(window->findChildren<QAction *>(), hasKey)
        && std::ranges::none_of(window->findChildren<QAbstractButton *>(), hasKey))
        QObject::connect(new QShortcut(key, window), &QShortcut::activated, window, &QWidget::close);
}

} // namespace

TClientMainFrm::TClientMainFrm(Session &session, const Modules &modules, SystemLog &log, const QString &title)
    : m_session(session)
    , m_modules(modules)
    , m_log(log)
{
    auto *const watch = new ChangeWatch(
        session, [this] { return titleInFront(); }, this);
    session.onLogged = [&log, still = QPointer(watch)](const QString &module, const QString &operation) {
        log.write(u"***%1-->%2***"_s.arg(operation, module));
        if (still)
            still->logged(operation);
    };
    setWindowTitle(title);
    resize(1366, 697);
    nameCodes(this, session);

    m_tabs = new QTabWidget;
    m_tabs->setObjectName(u"rzpgcntrl_Main"_s);
    m_tabs->setDocumentMode(true);
    m_tabs->setTabsClosable(true);
    m_tabs->addTab(new StartPage(session.title()), u"起始页"_s);
    m_tabs->tabBar()->setTabButton(0, QTabBar::RightSide, nullptr); // it stays
    connect(m_tabs, &QTabWidget::tabCloseRequested, this, [this](int page) { closeTab(page); });
    connect(m_tabs, &QTabWidget::currentChanged, this, [this] {
        showMenuPanel();
        focusPage();
    });

    m_splitter = new QSplitter;
    m_splitter->setChildrenCollapsible(false);
    m_splitter->addWidget(makeMenuPanel());
    m_splitter->addWidget(m_tabs);
    m_splitter->setStretchFactor(1, 1);
    m_splitter->setSizes({ menuWidth(*m_menu), 10000 });
    connect(m_splitter, &QSplitter::splitterMoved, this, [this](int width) { m_draggedTo = width; });

    auto *const all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->setSpacing(0);
    all->addWidget(makeBand());
    all->addWidget(m_splitter, 1);
    all->addWidget(look::makeLine(Qt::Horizontal));
    all->addWidget(makeStatusBar());

    showEdition();
    lookForUpdate();
    auto *const clock = new QTimer(this); // what others change counts here, too, while nobody asks for a setting
    connect(clock, &QTimer::timeout, this, [this] {
        guarded(this, [this] {
            showEdition();
            lookForUpdate();
        });
    });
    clock->start(1000);
    m_menu->setFocus();
    guarded(this, [this] { makeBillBackupFolder(m_session.today()); });
    if (m_session.isOn(u"器械UDI"_s, u"启用器械UDI"_s))
        soon(this, [this] { guarded(this, [this] { Get_Token(this, m_session); }); });
    qApp->installEventFilter(this);
    whenFree([this] { showWarnings(); });
    if (m_session.middleware() && m_session.middleware()->isRunning())
        tellOfNodes();
}

QWidget *TClientMainFrm::makeBand()
{
    auto *const band = new QWidget;
    band->setProperty("band", true);
    band->setFixedHeight(look::bandHeight);
    auto *const row = new QHBoxLayout(band);
    row->setContentsMargins(12, 0, 12, 0);
    row->setSpacing(0);

    QPixmap emblem(QSize(20, 20) * devicePixelRatio());
    emblem.setDevicePixelRatio(devicePixelRatio());
    emblem.fill(Qt::transparent);
    QPainter painter(&emblem);
    paintEmblem(painter, QRectF(0, 0, 20, 20));
    painter.end();
    auto *const picture = new QLabel;
    picture->setPixmap(emblem);
    row->addWidget(picture);
    row->addSpacing(8);

    const auto button = [&](const QString &caption, const std::function<void()> &work) {
        auto *const button = new QToolButton;
        button->setText(caption);
        button->setAutoRaise(true);
        button->setFocusPolicy(Qt::TabFocus);
        if (work)
            connect(button, &QToolButton::clicked, this, [this, work] { guarded(this, work); });
        row->addWidget(button);
        return button;
    };
    const auto menu = [&](const QString &caption) {
        QToolButton *const opener = button(caption, {});
        opener->setPopupMode(QToolButton::InstantPopup);
        opener->setMenu(new QMenu(opener));
        connect(opener->menu(), &QMenu::aboutToHide, opener, [opener] { // Qt doesn't tell it that the mouse has left
            opener->setAttribute(Qt::WA_UnderMouse, opener->rect().contains(opener->mapFromGlobal(QCursor::pos())));
        });
        return opener->menu();
    };
    const auto entry = [&](QMenu *menu, const QString &caption, const std::function<void()> &work) {
        QAction *const action = menu->addAction(caption);
        connect(action, &QAction::triggered, this, [this, work] { guarded(this, work); });
        return action;
    };

    QMenu *const mode = menu(u"菜单模式"_s);
    auto *const modes = new QActionGroup(mode);
    modes
        ->addAction(entry(mode, u"经典模式"_s,
            [this] {
                m_isClassic = true;
                showMenuPanel();
            }))
        ->setCheckable(true);
    modes
        ->addAction(entry(mode, u"导航模式"_s,
            [this] {
                m_isClassic = false;
                showMenuPanel();
            }))
        ->setCheckable(true);
    modes->actions().first()->setChecked(true);
    QMenu *const all = menu(u"主菜单"_s);
    connect(all, &QMenu::aboutToShow, this, [this, all] {
        qDeleteAll(all->findChildren<QMenu *>(Qt::FindDirectChildrenOnly));
        all->clear();
        addEntries(*all, *m_menu->invisibleRootItem());
    });
    m_navigation = all->parentWidget();
    m_navigation->hide();
    button(u"更换密码"_s, [this] { openModule(u"FrmChangePassword"_s, u"更换密码"_s); });
    const QString log = u"FrmSystemOperationLog"_s;
    const bool mayKeep = mayBackUp(m_session);
    button(u"数据备份"_s, [this] { openModule(u"VZDataBackupForm"_s, u"数据备份"_s); })->setEnabled(mayKeep);
    button(u"操作日志"_s, [this, log] { openFromMenu(log); })->setEnabled(hasInMenu(m_session, log));
    QMenu *const help = menu(u"帮助"_s);
    m_ofMaker += entry(help, u"帮助文件"_s, [this] { showManual(this); });
    m_ofMaker += entry(help, u"官方网站"_s, [this] {
        const QString address = m_session.setting(u"系统信息"_s, u"官方网址"_s);
        if (address.isEmpty())
            throw Refused(u"还没有设置官方网址。"_s);
        if (!QDesktopServices::openUrl(QUrl::fromUserInput(address)))
            throw Refused(u"这台电脑没有浏览器可以打开网址："_s + address);
    });
    m_ofMaker += entry(help, u"关于..."_s, [this] { openModule(u"Frmabout"_s, u"关于"_s); });
    entry(help, u"恢复备份"_s, [this] {
        m_session.ini().set(u"备份控制"_s, u"退出软件提示备份"_s, u"是"_s);
        m_session.ini().save();
        tell(this, u"以后退出软件时会提示备份数据。"_s, Sign::Info);
    })->setEnabled(mayKeep);
    button(u"退出"_s, [this] { close(); });

    row->addStretch();
    const Branch &branch = m_session.branch();
    row->addWidget(look::makeLabel(branch.company.isEmpty() ? branch.name : branch.company, look::Text::Value));
    return band;
}

QWidget *TClientMainFrm::makeMenuPanel()
{
    m_menuPanel = new QWidget;
    m_menuPanel->setMinimumWidth(50);
    auto *const column = new QVBoxLayout(m_menuPanel);
    column->setContentsMargins({});
    column->setSpacing(0);
    QLabel *const title = look::makeLabel(u"主菜单"_s, look::Text::Label);
    title->setFixedHeight(look::toolbar - 1);
    title->setContentsMargins(12, 0, 0, 0);
    m_menu = new Tree(look::menuTreeRow);
    m_menu->setObjectName(u"tvMenuTree"_s);
    m_menu->setExpandsOnDoubleClick(false); // activating a group does it
    column->addWidget(title);
    column->addWidget(look::makeLine(Qt::Horizontal));
    column->addWidget(m_menu, 1);
    new QShortcut(
        QKeySequence::NextChild, m_menu, this,
        [this] { // within the windows Qt does the same
            m_tabs->setCurrentIndex((m_tabs->currentIndex() + 1) % m_tabs->count());
        },
        Qt::WidgetShortcut);
    for (const auto signal : { &QTreeWidget::itemExpanded, &QTreeWidget::itemCollapsed })
        connect(m_menu, signal, this, [this] {
            m_splitter->setSizes({ std::max(menuWidth(*m_menu), m_draggedTo), 10000 });
        });
    connect(m_menu, &QTreeWidget::itemActivated, this, [this] { guarded(this, [this] { runMenuItem(); }); });
    return m_menuPanel;
}

// Whoever comes to a window works on where she left it; beside the start page waits the menu.
void TClientMainFrm::focusPage()
{
    QWidget *const page = m_tabs->currentWidget();
    if (m_tabs->currentIndex() == 0)
        m_menu->setFocus();
    else if (page && !page->isAncestorOf(focusWidget()))
        (page->focusWidget() ? page->focusWidget() : page)->setFocus();
}

// A till needs all the room.
void TClientMainFrm::showMenuPanel()
{
    m_navigation->setVisible(!m_isClassic);
    const QWidget *const page = m_tabs->currentWidget();
    const bool isShown = m_isClassic && !(page && page->property("fillsWindow").toBool());
    if (isShown != m_menuPanel->isHidden())
        return;
    if (!isShown)
        m_widths = m_splitter->sizes();
    m_menuPanel->setVisible(isShown);
    if (isShown)
        m_splitter->setSizes(m_widths); // as the user had it
}

QWidget *TClientMainFrm::makeStatusBar()
{
    auto *const bar = new QWidget;
    bar->setFixedHeight(look::statusBar);
    auto *const row = new QHBoxLayout(bar);
    row->setContentsMargins(12, 0, 12, 0);
    row->setSpacing(28);
    const auto say = [&](const QString &text) {
        QLabel *const label = look::makeLabel(text, look::Text::Small);
        row->addWidget(label);
        label->setHidden(text.isEmpty());
        return label;
    };
    const QString phone = m_session.setting(u"系统信息"_s, u"技术服务电话"_s);
    say(u"当前用户: "_s + m_session.user().name);
    QLabel *const day = say(u"日期: "_s + m_session.today());
    auto *const clock = new QTimer(day); // some clients run through the night
    connect(clock, &QTimer::timeout, day, [this, day] { day->setText(u"日期: "_s + m_session.today()); });
    clock->start(60'000);
    say(m_session.isDeviceEdition() ? u"技术服务中心"_s : phone.isEmpty() ? QString() : u"技术服务电话: "_s + phone);
    QLabel *const network = say(u"网络状态: 正常"_s);
    auto *const minutes = new QTimer(network);
    connect(minutes, &QTimer::timeout, this, &TClientMainFrm::noteLines);
    minutes->start(60'000);
    new ServerWatch(m_session.database().connection(), network, [network, minutes](bool isThere) {
        isThere ? minutes->start() : minutes->stop();
        network->setText(isThere ? u"网络状态: 正常"_s : u"网络状态: 断开，连不上数据库服务器"_s);
        look::setText(network, isThere ? look::Text::Small : look::Text::Wrong);
    });
    m_outdated = say(u"数据库已由新程序升级，请关闭程序后重新打开"_s);
    m_outdated->setObjectName("outdated");
    look::setText(m_outdated, look::Text::Wrong);
    m_outdated->hide();
    row->addStretch();
    say(m_session.setting(u"系统信息"_s, u"版权说明"_s));
    say(u"版本号: V202411"_s);
    say(u"我们一直在努力..."_s);
    return bar;
}

QString TClientMainFrm::whyNothingIsAllowed()
{
    const Rows roles = m_session.database().run(
        u"select from S_JueSe_UserList where ZhyID = :user"_s, { { u"user"_s, m_session.user().id } });
    return roles.isEmpty()
        ? u"您还没有角色，所以菜单是空的。\n请系统管理员在“角色管理”里把您加入一个角色，然后重新登录。"_s
        : u"您的角色还没有权限，所以菜单是空的。\n请系统管理员在“角色管理”里点“功能权限”，给它加入权限组，然后重新登录。"_s;
}

// The tree puts parents first by itself and leaves out what hangs on nothing, so one bad row costs nobody the menu.
void TClientMainFrm::fillMenu()
{
    const Rows rows = m_session.database().run(uR"(
        select m.* from S_MainMenu m
        where (:administrator = '是' or exists (
                select from S_PermissionMenu p join S_JueSe_QuanXianList r using (qxID) join S_JueSe_UserList u using (jsID)
                where p.ID = m.ID and u.ZhyID = :user))
          and (:hides = '否' or not exists (
                select from unnest(:hidden ::text[]) h where h in (m.ID, m.PID)))
          and not exists (
                select from S_FunctionModuleList f
                where f.gnbh = m.gnbh and f.RunModuleType = 'EXE' and f.RunModuleName <> all (string_to_array(:programs, ',')))
        order by NodeAbsoluteIndex)"_s,
        { { u"administrator"_s, m_session.user().isAdministrator ? u"是"_s : u"否"_s },
            { u"user"_s, m_session.user().id }, { u"hides"_s, m_session.isDeviceEdition() ? u"是"_s : u"否"_s },
            { u"programs"_s, QDir(QCoreApplication::applicationDirPath()).entryList(programs, QDir::Files).join(u',') },
            { u"hidden"_s,
                u"{\"{35297460-A927-4E3C-84C4-BB26F178E594}\",\"{B4635F38-B31A-4829-83A4-01F6EF335797}\","
                "\"{FFC8BC71-0A85-4B82-9CB0-EF22072D0740}\",\"{731921F1-9D96-4576-B8DE-4B716E0BFD72}\"}"_s } });
    for (const QString &orphan : m_menu->fill(treeRows(rows, u"ID", u"PID", u"MenuName")))
        m_log.write(u"菜单项没有上级菜单，没有显示: "_s + orphan);
    if (m_menu->topLevelItemCount() == 0)
        tellSoon(this, whyNothingIsAllowed());
    if (m_menu->topLevelItemCount() > 0)
        m_menu->setCurrentItem(m_menu->topLevelItem(0));
}

void TClientMainFrm::showEdition()
{
    if (m_isForDevices == m_session.isDeviceEdition())
        return;
    m_isForDevices = m_session.isDeviceEdition();
    for (QAction *const action : std::as_const(m_ofMaker))
        action->setVisible(!*m_isForDevices);
    fillMenu();
}

// A newer program has brought the database up to date: this one may no longer fit it.
void TClientMainFrm::lookForUpdate()
{
    Database &database = m_session.database();
    const int notices = database.notices(u"remembered"_s);
    if (notices == m_notices || database.isBusy())
        return;
    m_notices = notices;
    const QString program = database.installedProgram();
    if (database.connection().program.isEmpty())
        database.expectProgram(program);
    m_outdated->setVisible(program != database.connection().program);
}

// What an older program can neither store nor finish any more doesn't keep it open.
bool TClientMainFrm::mayLeaveOutdated()
{
    return !m_outdated->isHidden()
        && ask(this, u"数据库已由新程序升级，这个窗口可能不能再保存。\n仍要退出，用新程序继续吗？"_s,
            { .sign = Sign::Warning });
}

// That the other shops are reached: how long they haven't been is known by this alone. And whether the server's clock
// has been corrected: some tills run for days.
void TClientMainFrm::noteLines()
{
    Database &database = m_session.database();
    if (database.isBusy() || database.inTransaction())
        return;
    try {
        database.call(u"note_lines"_s);
        const Rows wrong = database.run(
            u"select where abs(extract(epoch from cast(day_in(0) as date) + localtime - cast(:now as timestamp))) > 60"_s,
            { { u"now"_s, m_session.now() } });
        if (!wrong.isEmpty())
            m_session.setUser(User(m_session.user())); // who reads all anew, as at the login
    } catch (const DatabaseFault &) { // nobody has asked for it
    }
}

void TClientMainFrm::runMenuItem()
{
    const QTreeWidgetItem *const item = m_menu->currentItem();
    if (item && item->childCount() > 0)
        m_menu->setExpanded(m_menu->currentIndex(), !item->isExpanded());
    else if (item && Tree::hidden(item).value(u"NodeLeaf").toInt() == 1)
        openFromMenu(Tree::hidden(item).value(u"gnbh").toString().trimmed());
}

// The same as menus, for those who want the room of the tree.
void TClientMainFrm::addEntries(QMenu &menu, const QTreeWidgetItem &group)
{
    for (int i = 0; i < group.childCount(); ++i) {
        QTreeWidgetItem *const item = group.child(i);
        if (item->childCount() > 0)
            addEntries(*menu.addMenu(item->text(0)), *item);
        else
            connect(menu.addAction(item->text(0)), &QAction::triggered, this, [this, item] {
                m_menu->setCurrentItem(item);
                guarded(this, [this] { runMenuItem(); });
            });
    }
}

// What she may open can have changed since the menu was made.
void TClientMainFrm::openFromMenu(const QString &function)
{
    checkInMenu(m_session, function);
    open(function);
}

bool TClientMainFrm::comesToFront(const QString &key)
{
    if (QApplication::activeModalWidget()) // it would be out of reach behind it
        return false;
    for (int page = 0; page < m_tabs->count(); ++page)
        if (m_tabs->widget(page)->property("module") == key) {
            m_tabs->setCurrentIndex(page);
            focusPage(); // it may have been in front already
            return true;
        }
    return false;
}

bool TClientMainFrm::open(const QString &function)
{
    if (m_isOpening) // a second double click while a window is being made
        return false;
    const QScopedValueRollback opening(m_isOpening, true);
    checkStillAllowed(m_session);

    const Rows all = m_session.database().recall(u"select * from S_FunctionModuleList"_s);
    int place = 0;
    while (place < all.count() && all[place].text(u"gnbh") != function)
        ++place;
    if (place == all.count())
        throw Refused(u"没找到运行模块,请检查运行模块!"_s);
    const Rows::Row row = all[place];
    const ModuleCall call{
        .function = row.text(u"gnbh"), .caption = row.text(u"gnmch"), .parameter = row.text(u"RunPara")
    };

    if (comesToFront(keyOf(row.text(u"RunModuleName"), call.parameter)))
        return true;
    if (m_tabs->count() >= mostPages)
        throw Refused(u"已经达到允许打开最大页数,请关掉一个再试打开新页!"_s);
    m_session.log(call.caption, u"开始进入"_s);
    return RunModule(call, row.text(u"RunModuleType"), row.text(u"RunModuleName"));
}

bool TClientMainFrm::RunModule(const ModuleCall &call, const QString &type, const QString &name)
{
    if (type == u"EXE"_s)
        return startProgram(name);
    const QString key = keyOf(name, call.parameter);
    if (comesToFront(key))
        return true;
    if (type == u"DLL"_s) {
        QWidget *const window = LoadDllModule(name, m_session, call);
        window->setWindowTitle(call.caption);
        place(window, Opens::Tab, key);
        return true;
    }
    if (type != u"FRM"_s)
        throw Refused(u"无效的运行模块类型!"_s);

    const Modules::Module *const module = m_modules.find(name);
    if (!module)
        throw Refused(u"没有找到"_s + name + u"模块！\n“"_s + call.caption + u"”现在还不能使用。"_s);
    QWidget *const window = module->make(m_session, call);
    window->setWindowTitle(call.caption);
    if (hasInMenu(m_session, call.function))
        window->setProperty("function", call.function);
    place(window, module->opens, key);
    return true;
}

// What she may do can have changed since she opened the window. What mustn't be left half done is ended all the same.
void TClientMainFrm::checkCommand(const QWidget *window) const
{
    for (; window && !window->property("function").isValid(); window = window->parentWidget())
        if (window->property("mustEnd").toBool())
            return;
    if (!window) // what stands over a page belongs to it
        window = m_tabs->currentWidget();
    if (!window || !window->property("function").isValid() || window->property("mustEnd").toBool()
        || m_session.database().isBusy())
        return;
    checkStillAllowed(m_session);
    checkInMenu(m_session, window->property("function").toString());
}

void TClientMainFrm::place(QWidget *window, Opens opens, const QString &key)
{
    QWidget *const over = QApplication::activeModalWidget();
    if (auto *const dialog = dynamic_cast<QDialog *>(window)) {
        const std::unique_ptr<QDialog> owner(dialog);
        dialog->setParent(over ? over : this, dialog->windowFlags());
        dialog->exec();
    } else if (over || opens == Opens::Modal) {
        showOver(over ? over : this, window);
    } else if (opens == Opens::Window) {
        window->setParent(this, Qt::Window);
        window->setAttribute(Qt::WA_DeleteOnClose);
        window->show();
    } else {
        window->setProperty("module", key);
        window->setAttribute(Qt::WA_DeleteOnClose); // a window that closes itself takes its tab along
        if (window->property("fillsWindow").toBool())
            window->setMinimumWidth(1); // the menu isn't squeezed beside other pages
        letLeave(window);
        const QSize least = window->minimumSizeHint();
        const bool fits = least.boundedTo(smallRoom) == least;
        m_tabs->setCurrentIndex(m_tabs->addTab(fits ? window : new Scrolled(window), window->windowTitle()));
        window->setFocus();
        if (QWidget *const first = window->focusWidget())
            focusToRetype(first); // what is typed replaces the date that it begins with
    }
}

void TClientMainFrm::openModule(const QString &name, const QString &caption, const QString &parameter)
{
    RunModule({ .function = name, .caption = caption, .parameter = parameter }, u"FRM"_s, name);
}

Workplace *Workplace::of(QWidget *window)
{
    while (window && !dynamic_cast<Workplace *>(window))
        window = window->parentWidget();
    return dynamic_cast<Workplace *>(window);
}

bool TClientMainFrm::startProgram(const QString &name)
{
    if (!programs.contains(name))
        throw Refused(u"没有找到"_s + name + u"程序！"_s);
    const QString program = QCoreApplication::applicationDirPath() + u'/' + name;
    if (!QProcess::startDetached(program, {}))
        throw Refused(u"不能启动程序，请检查它是否已安装："_s + program);
    return true;
}

QString TClientMainFrm::titleInFront() const
{
    const QWidget *const dialog = QApplication::activeModalWidget();
    return dialog && !dialog->windowTitle().isEmpty() ? dialog->windowTitle() : m_tabs->tabText(m_tabs->currentIndex());
}

bool TClientMainFrm::closeTab(int page)
{
    return page > 0 && m_tabs->widget(page)->close(); // it may ask, and stay
}

bool TClientMainFrm::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::Hide && qobject_cast<QDialog *>(object))
        QTimer::singleShot(100, this, [this] { giveFocusBack(); });
    if (event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress)
        m_sinceHand.start();
    return false;
}

// When a message and its dialog close together, no desktop does it; some have no window manager. Whoever went on to
// another program stays there.
void TClientMainFrm::giveFocusBack()
{
    const bool isHere = m_sinceHand.isValid() && !m_sinceHand.hasExpired(1000);
    QWidget *const dialog = QApplication::activeModalWidget();
    if (isHere && !QApplication::activeWindow() && !QApplication::activePopupWidget())
        (dialog ? dialog : this)->activateWindow();
}

// Not at once, and never where somebody works or goes through the menu: her next keys would be lost.
void TClientMainFrm::whenFree(const std::function<void()> &work)
{
    constexpr int rest = 3000;
    QTimer::singleShot(rest, this, [this, work] {
        if (m_tabs->currentIndex() > 0 || QApplication::activeModalWidget() || QApplication::activePopupWidget()
            || m_session.database().isBusy() || (m_sinceHand.isValid() && !m_sinceHand.hasExpired(rest)))
            return whenFree(work);
        const Unasked box;
        guarded(this, work);
        if (box.isToRepeat())
            whenFree(work);
    });
}

void TClientMainFrm::tellOfNodes()
{
    whenFree([this] {
        const ClientMiddleware &middleware = *m_session.middleware();
        if (middleware.hasFailed())
            tell(this, u"连接中间件失败！"_s, Sign::Info);
        else if (!middleware.UserConn.Connected)
            tellOfNodes();
    });
}

void TClientMainFrm::showWarnings()
{
    noteLines(); // nobody has since the last client was closed
    const Rows answer = m_session.database().call(u"GSP_sxrq180"_s, { { u"tmpzydengji"_s, m_session.user().level } });
    const QString state = answer.first().text(u"ZhuangTai");
    if (state != u"锁定"_s && state != u"提示"_s)
        return;
    const Modules::Module *const center = m_modules.find(u"FrmRemindsCenter"_s);
    if (!center)
        return tell(this, answer.first().text(u"MsgCation"), Sign::Warning);
    const ModuleCall call{ .function = {}, .caption = u"预警中心"_s, .parameter = state };
    QWidget *const window = center->make(m_session, call);
    window->setWindowTitle(call.caption);
    place(window, center->opens, u"FrmRemindsCenter"_s);
}

bool TClientMainFrm::closeOthers(QWidget *asking)
{
    for (int page = m_tabs->count() - 1; page > 0; --page) {
        QWidget *const other = m_tabs->widget(page);
        if (other == asking || other->isAncestorOf(asking))
            continue;
        m_tabs->setCurrentIndex(page); // one that asks is seen
        if (!closeTab(page))
            return false;
    }
    return true;
}

void TClientMainFrm::startAgain()
{
    m_startsAgain = true;
    soon(this, [this] { close(); });
}

void TClientMainFrm::closeEvent(QCloseEvent *event)
{
    event->ignore();
    if (!m_startsAgain && !ask(this, u"确定要退出系统吗？"_s, { .buttons = Question::OkCancel }))
        return;
    for (int page = m_tabs->count() - 1; page > 0; --page) { // a closed one goes only later
        m_tabs->setCurrentIndex(page); // one that asks is seen
        if (!closeTab(page) && !mayLeaveOutdated()) {
            m_startsAgain = false;
            return;
        }
    }
    qApp->setProperty("startsAgain", m_startsAgain); // when this run has ended
    guarded(this, [this] {
        removeOldBillBackups(std::min(m_session.now().date(), QDate::currentDate())); // either clock may be ahead
        const IniFile &ini = m_session.ini();
        if (ini.value(u"备份控制", u"退出软件提示备份") != u"是")
            return;
        const QString folder = ini.value(u"备份控制", u"备份路径");
        if (mayBackUp(m_session))
            openModule(u"VZDataBackupForm"_s, u"数据备份"_s);
        else if (!folder.isEmpty() && !m_startsAgain) // whoever closes the shop: it is kept where others have decided
            backUp(this, m_session, folder);
    });
    event->accept();
}
