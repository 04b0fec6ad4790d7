#include "client/finance/CashEntries.h"

#include "client/finance/CashJournal.h"
#include "client/query/QueryWindow.h"
#include "client/shell/BookingNote.h"
#include "client/shell/CodeNumbers.h"
#include "client/shell/Period.h"
#include "client/shell/Session.h"
#include "client/shell/text/PinyinInitials.h"
#include "platform/data/Format.h"
#include "platform/widgets/CommandCheck.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

// What an entry is for. The fields are named like the inputs of the function that writes it.
struct EntryKind
{
    QString title;
    QString series;
    QString function;
    QList<FieldSpec> fields;
    QString first; // where she begins
    Values more = {};
};

FieldSpec listed(const QString &name, const QString &caption)
{
    return { .name = name, .caption = caption, .kind = FieldSpec::Choice };
}

const FieldSpec day{
    .name = u"MoneyRecordTime"_s, .caption = u"录入时间"_s, .kind = FieldSpec::Date, .required = true
};
const FieldSpec amount{ .name = u"amount"_s, .caption = u"金额"_s, .kind = FieldSpec::Number, .required = true };

EntryKind formOf(bool isIncome)
{
    FieldSpec customer = listed(u"MoneyUser"_s, u"客户名称"_s);
    customer.required = true;
    return { .title = isIncome ? u"财务收入单(新增)"_s : u"财务支出单(新增)"_s,
        .series = isIncome ? u"LSR"_s : u"LSC"_s,
        .function = u"write_cash_entry"_s,
        .fields = { day, customer, listed(u"MoneyMan"_s, u"业务员"_s), listed(u"MoneyReason"_s, u"收支种类"_s),
            listed(u"MoneyType"_s, u"款项类别"_s), listed(u"MoneyToken"_s, u"款项凭证"_s), amount,
            { .name = u"MoneyRemark"_s, .caption = u"摘要"_s, .width = 2 } },
        .first = customer.name,
        .more = { { u"is_income"_s, isIncome } } };
}

EntryKind transfer()
{
    FieldSpec target = listed(u"target"_s, u"调出至"_s);
    target.required = true;
    target.listedOnly = true;
    return { .title = u"财务平调单(新增)"_s,
        .series = u"LSP"_s,
        .function = u"transfer_cash"_s,
        .fields = { target, day, amount, { .name = u"MoneyRemark"_s, .caption = u"备注"_s } },
        .first = target.name };
}

Values accountRow(Session &session, const QVariant &account, const QString &column = u"AccountIndex"_s)
{
    const Rows rows = session.database().run(
        u"select AccountName, je from lsz_account where %1 = :account"_s.arg(column), { { u"account"_s, account } });
    if (rows.isEmpty())
        throw Refused(u"帐户已经删除，请重新打开财务流水帐"_s);
    return rows.first().values();
}

// Asks before an account has less than nothing.
void checkRest(QWidget *at, const Values &account, double moved)
{
    const double has = account.value(u"je").toDouble(), rest = has + moved;
    if (rest < std::min(has, 0.0)
        && !ask(at,
            u"帐户“%1”里只有 %2 元，保存后余额是 %3 元。\n确定要保存吗？"_s.arg(
                account.value(u"AccountName").toString(), asMoney(has), asMoney(rest))))
        throw Refused();
}

void enter(QWidget *at, Session &session, int account, const EntryKind &kind)
{
    Database &database = session.database();
    const QString name = accountRow(session, account).value(u"AccountName").toString();
    const QString number = nextNumber(session, kind.series);
    Dialog dialog(at, kind.title);
    QList<FieldSpec> specs{ { .name = u"serial"_s, .caption = u"单据编号"_s, .readOnly = true },
        { .name = u"name"_s, .caption = kind.series == u"LSP" ? u"由"_s : u"帐户名称"_s, .readOnly = true } };
    auto *const form = new FieldForm(specs + kind.fields, FieldForm::Dialog);
    FieldGroup &fields = form->fields();
    fields.setValues({ { u"serial"_s, number }, { u"name"_s, name }, { u"MoneyRecordTime"_s, session.today() },
        { u"amount"_s, u"0.00"_s } });
    for (const CashList &list : cashLists())
        if (auto *const choice = dynamic_cast<ChoiceField *>(fields.field(list.column)))
            choice->setValues(cashListValues(session, list));
    if (auto *const target = dynamic_cast<ChoiceField *>(fields.field(u"target"))) {
        QStringList others = cashListValues(session, cashAccounts());
        others.removeAll(name);
        target->setValues(others);
        target->mnemonicOf = GetPinyinInitials;
    }
    dialog.content()->addWidget(form);
    dialog.addConfirm(u"确定(&Z)"_s, [&] {
        fields.collect();
        for (Field *const missing : form->missing()) {
            fields.focus(*missing);
            throw Refused(missing->caption() + u"不能为空！"_s);
        }
        if (fields.text(u"amount").toDouble() == 0) {
            fields.focus(*fields.field(u"amount"));
            throw Refused(u"金额不能为零，请重新输入"_s);
        }
        checkDay(&dialog, session, fields, day.name);
        const double moved = fields.text(u"amount").toDouble();
        checkRest(&dialog, accountRow(session, account), kind.more.value(u"is_income").toBool() ? moved : -moved);
        if (const QString target = fields.text(u"target"); !target.isEmpty())
            checkRest(&dialog, accountRow(session, target, u"AccountName"_s), moved);
        Values values = session.context();
        values.set(fields.values());
        values.set(kind.more);
        values.set(u"account"_s, account);
        bookNoted(session, dialog.windowTitle() + u' ' + fields.text(u"amount") + u" 元"_s,
            [&] { database.callDeclared(kind.function, values); });
        tell(&dialog, u"存盘完成！"_s, Sign::Info);
    });
    dialog.addCancel();
    dialog.keepTyped(fields);
    dialog.resize(720, dialog.sizeHint().height());
    fields.focus(*fields.field(kind.first)); // the day is today's
    dialog.exec();
}

void showToday(QWidget *at, Session &session, int account)
{
    const Values now = accountRow(session, account);
    QueryList entries = cashEntries(u"m.MoneyAccount = :account::integer and m.MoneyCreateTime = :today"_s);
    QueryKind kind{ .title = u"当日流水帐明细查询"_s,
        .boxes = {},
        .pages = { { .lists
            = { { .statement = u"select a.AccountName, a.je as balance, "
                               "(select coalesce(sum(m.MoneyIn), 0) from lsz_moneytable m where "
                               "m.MoneyAccount = a.AccountIndex and m.MoneyCreateTime = :today) as "
                               "MoneyIn from lsz_account a where a.AccountIndex = :account::integer"_s,
                    .layout = { KeptLayout::OwnColumns, u"lsz_today"_s },
                    .columns = { { u"AccountName"_s, u"帐户名称"_s }, { u"balance"_s, u"帐户余额"_s, 100, u"0.00"_s },
                        { u"MoneyIn"_s, u"当日汇总"_s, 100, u"0.00"_s } },
                    .isFigures = true },
                entries } } },
        .commands = { { .caption = u"导出数据到Excel表格"_s, .name = u"export"_s },
            { .caption = u"退出(&Q)"_s, .name = u"leave"_s } },
        .runsAtOnce = true,
        .given = { { u"account"_s, account } } };
    showOver(at, new QueryWindow(session, kind));
}

} // namespace

void openCashAccount(QWidget *at, Session &session, int account)
{
    Dialog dialog(at, u"帐户录入"_s);
    QLabel *const name = look::makeLabel({}, look::Text::Heading),
                  *const balance = look::makeLabel({}, look::Text::Total);
    dialog.content()->addWidget(name);
    dialog.content()->addWidget(balance);
    const auto show = [&] {
        const Values now = accountRow(session, account);
        name->setText(u"帐户名称："_s + now.value(u"AccountName").toString());
        balance->setText(u"帐户金额："_s + asMoney(now.value(u"je").toDouble()));
    };
    show();
    const auto add = [&](const QString &caption, const std::function<void()> &work) {
        auto *const button = new QPushButton(caption);
        button->setMinimumSize(260, look::confirmButton);
        QObject::connect(button, &QPushButton::clicked, &dialog, [&dialog, work, show] {
            commanded(&dialog, [&] {
                work();
                show();
            });
        });
        dialog.content()->addWidget(button);
    };
    add(u"收入(&R)"_s, [&] { enter(&dialog, session, account, formOf(true)); });
    add(u"支出(&C)"_s, [&] { enter(&dialog, session, account, formOf(false)); });
    add(u"平调(&P)"_s, [&] { enter(&dialog, session, account, transfer()); });
    add(u"当日查询(&F)"_s, [&] { showToday(&dialog, session, account); });
    dialog.addCancel(u"退出(&X)"_s);
    dialog.exec();
}
