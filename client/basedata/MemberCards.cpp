#include "client/basedata/MemberCards.h"

#include "client/shell/Passwords.h"
#include "client/shell/RecordForm.h"
#include "client/shell/Session.h"
#include "client/shell/Supervisor.h"
#include "platform/data/Dataset.h"
#include "platform/data/Format.h"
#include "platform/widgets/Message.h"

#include <QApplication>

using namespace Qt::StringLiterals;

namespace {

// Until the member chooses her own.
void givePassword(const Session &session, const QString &id)
{
    const QString password = session.setting(u"零售控制"_s, u"会员卡初始密码"_s);
    if (!password.isEmpty())
        session.database().run(u"update Base_Info_Card set mima = :mima where CardID = :id"_s,
            { { u"mima"_s, storedPassword(password) }, { u"id"_s, id } });
}

// That of its class, where the shop has named one like a type.
void giveType(Session &session, Dataset &card)
{
    const QString type = session.database()
                             .run(u"select FlName from S_Info_Flfamx where ID = :FlfaID"_s, card.values())
                             .first()
                             .text(u"FlName");
    if (fieldValues(session, u"CardType"_s).contains(type))
        card.set(u"CardType", type);
}

QString whatIsOnIt(const Session &session, const Dataset &card)
{
    const Rows now = session.database().run(
        u"select ye, jifen from Base_Info_Card where CardID = :CardID and (ye <> 0 or jifen <> 0)"_s, card.values());
    return now.isEmpty() ? QString()
                         : u"卡上还有储值 %1 元、积分 %2，删除后不能再使用。"_s.arg(
                             asMoney(now.first().number(u"ye")), formatted(now.first().number(u"jifen")));
}

// What opens its money to somebody who couldn't spend it before.
QString opens(const Session &session, const Dataset &card)
{
    const Rows stored = session.database().run(
        u"select AskPassword, IsNo_blocked, CardCode, ye <> 0 or jifen <> 0 as is_worth from Base_Info_Card "
        "where CardID = :CardID"_s,
        card.values());
    if (stored.isEmpty())
        return {};
    const Rows::Row before = stored.first();
    QStringList what;
    if (before.isYes(u"AskPassword") && !card.isYes(u"AskPassword"))
        what += u"取消会员卡密码"_s;
    if (before.isYes(u"IsNo_blocked") && !card.isYes(u"IsNo_blocked"))
        what += u"解冻会员卡"_s;
    if (before.value(u"is_worth").toBool()
        && before.text(u"CardCode").compare(card.text(u"CardCode"), Qt::CaseInsensitive) != 0)
        what += u"原卡号 %1 的储值和积分转到新卡号"_s.arg(before.text(u"CardCode"));
    return what.join(u'、');
}

} // namespace

MasterListKind memberCards(Session &session)
{
    return { .table = u"Base_Info_Card"_s,
        .first = MasterListKind::First::Few,
        .codes = MasterListKind::Codes::AtOnce,
        .followsRow = true,
        .search = u"Info_Card_zjm"_s,
        .dialogTitle = u"卡信息快速录入维护"_s,
        .onNewRow = [&session](Dataset &card) { giveType(session, card); },
        .needsLeave = [&session](const Dataset &card) { return opens(session, card); },
        .beforeSave =
            [](const Dataset &card) {
                if (!isAge(card.text(u"age")))
                    throw Refused(u"年龄填写有误，请重新填写"_s);
            },
        .alsoAdd = [&session](const QString &id) { givePassword(session, id); },
        .beforeDelete =
            [&session](const Dataset &card) {
                if (!whatIsOnIt(session, card).isEmpty())
                    needSupervisor(
                        QApplication::activeWindow(), session, u"Ls_Pos"_s, u"删除会员卡 "_s + card.text(u"CardCode"));
            },
        .isLost = [&session](const Dataset &card) { return whatIsOnIt(session, card); } };
}
