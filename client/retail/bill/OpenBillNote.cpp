#include "client/retail/bill/OpenBillNote.h"

#include "client/retail/bill/SoldBill.h"
#include "client/retail/bill/TillSettings.h"
#include "client/shell/Session.h"
#include "platform/data/Files.h"
#include "platform/data/Format.h"

#include <QHash>

using namespace Qt::StringLiterals;

namespace {

QString amount(const Rows::Row &row, QStringView column) { return asMoney(row.number(column)); }

QHash<const OpenBillNote *, QString> onScreens;

} // namespace

const QString OpenBillNote::file = u"未完成单据.txt"_s;

OpenBillNote::OpenBillNote(const TillSettings &settings)
    : m_settings(settings)
    , m_file(settings.folder + u'/' + settings.ownFile(file))
    , m_till(settings.folder + u'/' + settings.ownFile(u"till.lock"_s))
{
    m_isOurs = m_till.take();
}

OpenBillNote::~OpenBillNote()
{
    if (onScreens.take(this) != m_kept) // that one is over, and the cashier has seen it
        drop();
}

bool OpenBillNote::isOnScreen(const QString &serial) { return onScreens.values().contains(serial); }

void OpenBillNote::show(const QString &serial) { onScreens[this] = serial; }

void OpenBillNote::keep(const QString &serial)
{
    show(serial);
    if (m_isOurs && std::exchange(m_kept, serial) != serial)
        overwriteFile(m_file, serial.toUtf8());
}

void OpenBillNote::drop()
{
    m_kept.clear();
    if (m_isOurs)
        overwriteFile(m_file, {});
}

QString OpenBillNote::whatBecameOfIt(Session &session) const
{
    const QString serial = m_isOurs ? QString::fromUtf8(readFile(m_file).value_or(QByteArray())).trimmed() : QString();
    if (serial.isEmpty())
        return {};
    if (isPaid(session, serial)) {
        const SoldBill bill = findBill(session, serial);
        composeReceipt(m_settings, bill);
        const Rows::Row head = bill.head.first();
        return u"上次程序中断前，单据 %1 已经收款成功：实收 %2 元，收款 %3 元，找零 %4 元。\n需要小票时，请用“重复打印最后一张小票”。"_s
            .arg(head.text(u"djbh"), amount(head, u"sshje"), amount(head, u"shkje"), amount(head, u"zhaol"));
    }
    const Rows slip
        = session.database().run(u"select xiaoph, s.sshje, w.lshh is not null as waits from Retail_Mast_huajia s "
                                 "left join tmp_pos_mast_hj w using (lshh, xiaoph) where lshh = :lshh"_s,
            { { u"lshh"_s, serial } });
    if (!slip.isEmpty()) // most are paid long before the computer is started again
        return slip.first().value(u"waits").toBool()
            ? u"上次程序中断前，划价单 %1 已经交出：实收 %2 元，请到收款台结算。"_s.arg(
                slip.first().text(u"xiaoph"), amount(slip.first(), u"sshje"))
            : QString();
    if (isPaidByPhone(session, serial))
        return {}; // money may have moved: the till asks for it
    const Rows left = session.database().run(uR"(
        select count(distinct spid) as count, coalesce(sum(sshje), 0) as sshje,
               (select s.xiaoph from tmp_pos_mast m join tmp_pos_mast_hj s on s.xiaoph = m.xiaoph_old where m.lshh = :lshh) as slip
        from tmp_pos_mxls where lshh = :lshh)"_s,
        { { u"lshh"_s, serial } });
    session.database().run(u"update tmp_pos_mast set chfdjbh = '' where lshh = :lshh"_s,
        { { u"lshh"_s, serial } }); // it may be filled anew
    if (left.first().integer(u"count") == 0)
        return {};
    if (const QString taken = left.first().text(u"slip"); !taken.isEmpty())
        return u"上次程序中断时，划价单 %1 还没有改完或收款。它和提取以前一样，请重新提取。"_s.arg(taken);
    return u"上次程序中断时，有一单还没有收款：%1 种商品，共 %2 元。这一单没有入账，库存没有变化，请重新录入。"_s.arg(
        left.first().text(u"count"), amount(left.first(), u"sshje"));
}
