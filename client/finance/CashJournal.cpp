/*
 * Runs the cash journal window: a tab of accounts with their balances, a query over the entries,
 * and a tab to keep the lists of names behind them. Lists and accounts share one set of functions,
 * which tell the two apart by the type number and pick the statement to match. A successful change
 * on the lists tab goes straight to the database, and the account tab is read again whenever it
 * becomes current. Entries refer to an account by index, so the name shown is looked up at query
 * time, also for accounts that were deleted.
 */
#include "client/finance/CashJournal.h"

#include "client/finance/CashEntries.h"
#include "client/query/QueryWindow.h"
#include "client/shell/Session.h"
#include "client/shell/text/Month.h"
#include "platform/data/Format.h"
#include "platform/widgets/CommandCheck.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QGridLayout>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QTabWidget>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

// --- the lists behind the entries ---

const QList<CashList> &cashLists()
{
    // The order matters: makeQuery takes the first list as the one of customers. The number of
    // each is what the rows of lsz_baseinfo carry as BaseInfoType.
    static const QList<CashList> lists{ { 4, u"客户名称列表"_s, u"MoneyUser"_s }, { 5, u"业务员列表"_s, u"MoneyMan"_s },
        { 2, u"款项类别"_s, u"MoneyType"_s }, { 1, u"收支种类"_s, u"MoneyReason"_s },
        { 3, u"款项凭证"_s, u"MoneyToken"_s } };
    return lists;
}

CashList cashAccounts() { return { 22, u"帐户名称列表"_s, {} }; }

// The type number decides alone, so no list of words may use 22.
static bool isAccounts(const CashList &list) { return list.type == cashAccounts().type; }

QStringList cashListValues(Session &session, const CashList &list)
{
    QStringList values;
    // The type is bound for both statements, though the one for accounts does not name it. The
    // order is that of the index, so a new value, which gets the highest, comes last.
    const QString statement = isAccounts(list)
        ? u"select AccountName as value from lsz_account order by AccountIndex"_s
        : u"select BaseInfoValue as value from lsz_baseinfo where BaseInfoType = :type order by BaseInfoIndex"_s;
    for (const Rows rows = session.database().run(statement, { { u"type"_s, list.type } }); const Rows::Row row : rows)
        values += row.text(u"value");
    return values;
}

// Adds a value, or gives an old one another name. Its entries follow an account, not its name; those of a deleted one
// belong to no other.
static void store(Session &session, const CashList &list, const QString &old, const QString &value)
{
    if (value.isEmpty())
        throw Refused(u"输入名称不能为空！"_s);
    // A value equal to the old name passes, so confirming a rename without a change is not refused
    // as a duplicate.
    if (value != old && cashListValues(session, list).contains(value))
        throw Refused(u"输入名称重复，请重新输入！"_s);
    // The new account index lies above both the accounts and the entries: with accounts up to 4
    // and entries that still name account 7, it is 8. Counting the accounts alone would give 5,
    // and old entries of a deleted account 5 would fall to the new one. PostgreSQL's greatest
    // skips nulls, so with both tables empty the 0 remains and the first index is 1.
    const QString add = isAccounts(list)
        ? u"insert into lsz_account (AccountIndex, AccountName, AccountBase, AccountType, AccountPower, je) "
          "select greatest(max(AccountIndex), (select max(MoneyAccount) from lsz_moneytable), 0) + 1, "
          ":value, 0, 2, '出纳', 0 from lsz_account"_s
        : u"insert into lsz_baseinfo (BaseInfoIndex, BaseInfoType, BaseInfoValue) "
          "select coalesce(max(BaseInfoIndex), 0) + 1, :type, :value from lsz_baseinfo"_s;
    const QString rename = isAccounts(list)
        ? u"update lsz_account set AccountName = :value where AccountName = :old"_s
        : u"update lsz_baseinfo set BaseInfoValue = :value where BaseInfoValue = :old"_s;
    // An empty old name means a new value; makeList relies on this by passing an empty text for
    // its add button.
    session.database().run(
        old.isEmpty() ? add : rename, { { u"value"_s, value }, { u"old"_s, old }, { u"type"_s, list.type } });
}

static void remove(Session &session, const CashList &list, const QString &value)
{
    // Deleting and keeping the name happen in one statement, so an account cannot vanish without
    // its row in lsz_former_account, from which cashEntries still names it. The balance is tested
    // inside the delete, not beforehand; an account with je = 12.50 yields no row, nothing is
    // affected, and that is the sign to refuse.
    if (isAccounts(list)
        && session.database()
                .run(uR"(
                with gone as (delete from lsz_account where AccountName = :value and je = 0 returning AccountIndex, AccountName)
                insert into lsz_former_account select * from gone
                on conflict (AccountIndex) do update set AccountName = excluded.AccountName)"_s,
                    { { u"value"_s, value } })
                .affected()
            == 0)
        throw Refused(u"帐户还有余额，不能删除。请先平调到其他帐户。"_s);
    if (!isAccounts(list))
        session.database().run(u"delete from lsz_baseinfo where BaseInfoType = :type and BaseInfoValue = :value"_s,
            { { u"type"_s, list.type }, { u"value"_s, value } });
}

// --- the window ---

TCW_LiuShuiZhang_Frm::TCW_LiuShuiZhang_Frm(Session &session)
    : m_session(session)
{
    setObjectName(u"TCW_LiuShuiZhang_Frm"_s);
    setWindowTitle(u"财务流水帐"_s);
    auto *const pages = new QTabWidget;
    pages->addTab(makeAccounts(), u"帐户状况"_s);
    pages->addTab(makeQuery(), u"流水帐查询"_s);
    pages->addTab(makeLists(), u"资料设置"_s);
    // Page numbers follow the order of the addTab calls above. The connection is made after them,
    // so the signal for the first tab goes unheard and the constructor fills the accounts itself
    // at the end.
    connect(pages, &QTabWidget::currentChanged, this, [this](int page) {
        guarded(this, [&] { page == 0 ? showAccounts() : page == 1 ? m_entries->run() : void(); });
    });
    setContent(pages);
    setFocusProxy(pages);
    showAccounts();
}

QWidget *TCW_LiuShuiZhang_Frm::makeAccounts()
{
    auto *const page = new QWidget;
    auto *const rows = new QVBoxLayout(page);
    rows->setContentsMargins(look::dialogEdge, look::dialogEdge, look::dialogEdge, look::dialogEdge);
    m_accounts = new QGridLayout;
    m_accounts->setSpacing(look::buttonGap);
    rows->addLayout(m_accounts);
    rows->addStretch();
    auto *const below = new QHBoxLayout;
    rows->addLayout(below);
    auto *const exit = new QPushButton(u"退出(&T)"_s);
    connect(exit, &QPushButton::clicked, this, &Page::leave);
    below->addWidget(exit);
    below->addStretch();
    below->addWidget(m_total = look::makeLabel({}, look::Text::Total));
    return page;
}

// Rebuilds the buttons from the database, one for each account, and adds up the total from the
// same rows, so that the balances and the sum always agree.
void TCW_LiuShuiZhang_Frm::showAccounts()
{
    // takeAt hands over the layout item, which has to be deleted here; the button inside is a
    // separate object. It goes by deleteLater because this may run inside the click of that very
    // button.
    while (const QLayoutItem *const item = m_accounts->takeAt(0)) {
        item->widget()->deleteLater();
        delete item;
    }
    const Rows accounts
        = m_session.database().run(u"select AccountIndex, AccountName, je from lsz_account order by AccountIndex"_s);
    double total = 0;
    for (const Rows::Row account : accounts) {
        auto *const button = new QPushButton(
            u"帐户名称：%1　　帐户金额：%2"_s.arg(account.text(u"AccountName"), asMoney(account.number(u"je"))));
        button->setMinimumHeight(3 * look::gridRow);
        // Index and row are copied, since the rows read here are gone by the time of a click.
        connect(
            button, &QPushButton::clicked, this, [this, index = account.integer(u"AccountIndex"), at = account.row] {
                guarded(this, [&] { openCashAccount(this, m_session, index); });
                // The account may have changed while it was open, so the balances are read again,
                // under a guard of their own.
                guarded(this, [&] { showAccounts(); });
                // The clicked button has been replaced by now, so the focus goes to the new one in
                // the same place. There is none if the list became shorter.
                if (const QLayoutItem *const same = m_accounts->itemAt(at))
                    same->widget()->setFocus();
            });
        m_accounts->addWidget(button, account.row / 2, account.row % 2);
        total += account.number(u"je");
    }
    m_total->setText(u"总金额：%1 元"_s.arg(asMoney(total)));
}

// The condition is put into the statement as SQL text, while values in it stay named parameters
// for the caller to supply. Both joins are left joins, so an entry stays in the list even if its
// account is gone. The name is then taken in turn from the account, from the former account with
// (已删除) added, or is just 已删除; a missing former name makes the joined text null, which is why
// coalesce goes on to the last.
QueryList cashEntries(const QString &condition)
{
    const QColor yellow(255, 255, 0);
    // Money columns look alike but for the footer: receipts and payments can be added up, whereas
    // a sum over the balances of successive entries would mean nothing.
    const auto amount = [&](const QString &field, const QString &title, GridColumn::Footer footer) {
        return GridColumn{
            .field = field, .title = title, .width = 86, .format = u"0.00"_s, .colour = yellow, .footer = footer
        };
    };
    return { .statement
        = u"select m.*, coalesce(a.AccountName, f.AccountName || '(已删除)', '已删除') as AccountName "
          "from lsz_moneytable m left join lsz_account a on a.AccountIndex = m.MoneyAccount "
          "left join lsz_former_account f on f.AccountIndex = m.MoneyAccount where %1 order by m.MoneyIndex"_s.arg(
              condition),
        .layout = { KeptLayout::OwnColumns, u"lsz_moneytable"_s },
        .columns = { { u"MoneyCreateTime"_s, u"日期"_s, 88 }, { u"MoneyIndex"_s, u"记录号"_s, 54 },
            { u"MoneySerial"_s, u"单据编号"_s, 104 }, { u"AccountName"_s, u"帐户名"_s, 90 },
            { u"MoneyUser"_s, u"客户名称"_s, 150 }, { u"MoneyRemark"_s, u"备注"_s, 110 },
            amount(u"MoneyIn"_s, u"收入"_s, GridColumn::Footer::Sum),
            amount(u"MoneyOut"_s, u"支出"_s, GridColumn::Footer::Sum),
            amount(u"MoneySum"_s, u"余额"_s, GridColumn::Footer::None), { u"MoneyMan"_s, u"业务员"_s, 64 },
            { u"MoneyReason"_s, u"收支种类"_s, 90 }, { u"MoneyType"_s, u"款项类别"_s, 70 },
            { u"MoneyRecordTime"_s, u"录入时间"_s, 88 }, { u"MoneyToken"_s, u"凭证"_s, 70 },
            { u"MoneyPower"_s, u"操作员"_s, 64 } },
        .key = { u"MoneyIndex"_s } };
}

QWidget *TCW_LiuShuiZhang_Frm::makeQuery()
{
    const auto box = [](const QString &name, const QString &caption, FieldSpec::Kind kind) {
        return QueryBox{ .field = { .name = name, .caption = caption, .kind = kind } };
    };
    // The names of the boxes are the parameters in the condition below, so both must be changed
    // together.
    QueryBox start = box(u"start_rq"_s, u"开始日期："_s, FieldSpec::Date),
             end = box(u"end_rq"_s, u"结束日期："_s, FieldSpec::Date),
             account = box(u"account"_s, u"帐户名称："_s, FieldSpec::Choice),
             user = box(u"customer"_s, u"客户名称："_s, FieldSpec::Choice);
    start.start = firstOfMonth(m_session.today());
    end.start = lastOfMonth(m_session.today());
    user.matches = QueryBox::Beginning; // also one who is no longer in the list
    // An empty account box matches every entry, as '' is in the list. A chosen name is compared
    // with existing accounts alone, so entries of deleted ones show up just with the box empty.
    // The customer is made '' when null, because null like '%' is not true and would drop the
    // entry.
    m_entries = new QueryWindow(m_session,
        { .title = u"流水帐明细综合查询"_s,
            .boxes = { start, end, account, user },
            .pages = { { .lists
                = { cashEntries(u"m.MoneyCreateTime between :start_rq and :end_rq and "
                                ":account in ('', a.AccountName) and coalesce(m.MoneyUser, '') like :customer"_s) } } },
            .commands = { { .caption = u"开始查询(&C)"_s, .name = u"query"_s, .isMain = true },
                { .caption = u"导出数据到Excel表格"_s, .name = u"export"_s },
                { .caption = u"退出(&T)"_s, .name = u"leave"_s, .startsGroup = true } } });
    // The field gets a function instead of fixed values, so whatever was changed on the lists tab
    // is found at its next call. The list is copied into it, as the argument does not outlive this
    // setup.
    const auto offer = [this](const QString &name, const CashList &list) {
        static_cast<ChoiceField *>(m_entries->fields()->field(name))->valuesWanted
            = [this, list] { return cashListValues(m_session, list); };
    };
    offer(u"account"_s, cashAccounts());
    offer(u"customer"_s, cashLists().first());
    return m_entries;
}

QWidget *TCW_LiuShuiZhang_Frm::makeLists()
{
    auto *const page = new QWidget;
    auto *const grid = new QGridLayout(page);
    grid->setContentsMargins(look::windowEdge, look::windowEdge, look::windowEdge, look::windowEdge);
    grid->setSpacing(look::buttonGap);
    const QList<CashList> lists = QList<CashList>{ cashAccounts() } + cashLists();
    for (int i = 0; i < lists.size(); ++i)
        grid->addWidget(makeList(lists.at(i)), i / 3, i % 3);
    return page;
}

// Builds one panel whose buttons share a path: the work runs, then the values are read anew. The
// small functions below are copied into the handlers because they are used long after this method
// has returned.
QWidget *TCW_LiuShuiZhang_Frm::makeList(const CashList &list)
{
    auto *const panel = new QWidget;
    auto *const grid = new QGridLayout(panel);
    grid->setContentsMargins({});
    auto *const values = new QListWidget;
    values->addItems(cashListValues(m_session, list));
    grid->addWidget(look::makeLabel(list.title), 0, 0, 1, 3);
    grid->addWidget(values, 1, 0, 1, 3);
    const auto current = [values] { return values->currentItem() ? values->currentItem()->text() : QString(); };
    const auto add = [=, this](int place, const QString &caption, const std::function<void()> &work) {
        auto *const button = new QPushButton(caption);
        connect(button, &QPushButton::clicked, this, [=, this] {
            // A Refused from the work skips the two lines that refill, so the list and its
            // selection stay as they were. Saying no to the deletion is no refusal: the work
            // returns and the list is read again.
            commanded(this, [&] {
                work();
                values->clear();
                values->addItems(cashListValues(m_session, list));
            });
        });
        grid->addWidget(button, 2, place);
        return button;
    };
    // The inner function holds the old name by reference and so may be called just while askText
    // runs.
    const auto name = [this, list](const QString &old) {
        askText(this, u"增加基本资料"_s, u"请输入名称："_s, old,
            [&](const QString &typed) { store(m_session, list, old, typed); });
    };
    const auto chosen = [current] {
        if (current().isEmpty())
            throw Refused(u"请先选择一项"_s);
        return current();
    };
    add(0, u"新增"_s, [name] { name({}); });
    QPushButton *const change = add(1, u"修改"_s, [name, chosen] { name(chosen()); });
    QPushButton *const removal = add(2, u"删除"_s, [this, list, chosen] {
        // Taken once before the question, so the value that is asked about is the one deleted.
        const QString value = chosen();
        if (!ask(this, u"您确定要删除吗？\n"_s + value))
            return;
        remove(m_session, list, value);
        tell(this, u"已经删除!"_s, Sign::Info);
    });
    // Both need a current item. The handler gets null when there is none, which switches them off
    // again.
    for (QPushButton *const ofOne : { change, removal }) {
        ofOne->setEnabled(false);
        ofOne->setToolTip(u"请先选择一项"_s);
        connect(values, &QListWidget::currentItemChanged, ofOne, [ofOne](auto *item) { ofOne->setEnabled(item); });
    }
    return panel;
}
