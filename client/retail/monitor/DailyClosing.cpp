#include "client/retail/monitor/DailyClosing.h"

#include "client/shell/Session.h"
#include "client/worksheet/Hold.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Progress.h"

#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

constexpr int portion = 10; // bills; a payment may have to wait for the goods of a portion

} // namespace

TLs_riqing_Frm::TLs_riqing_Frm(Session &session)
    : Dialog(nullptr, u"零售日清"_s)
    , m_session(session)
    , m_state(look::makeLabel(u"准备日清......"_s, look::Text::Message))
{
    content()->addWidget(look::makeLabel(u"零售日清结账"_s, look::Text::Heading));
    content()->addSpacing(look::fieldGap);
    content()->addWidget(m_state);
    content()->addStretch();
    QPushButton *const start = addButton(u"开始零售日清(&S)"_s, [this] { closeDay(); });
    start->setDefault(true);
    addCancel(u"退出(&Q)"_s);
    setMinimumWidth(400);
}

void TLs_riqing_Frm::closeDay()
{
    const QString warning = u"开始数据结帐，冲减库存，数据多就慢，耐心等候，服务器内存越大越快!"_s;
    if (!ask(this, warning, { .title = u"日清提示"_s }))
        return;
    m_state->setText(u"正在进行日清......"_s);
    try {
        Progress progress(this, m_state->text());
        Database &database = m_session.database();
        Hold closing(database);
        if (!closing.take(u"retail day closing"_s))
            throw Refused(u"另一台电脑正在做零售日清，请等它完成"_s);
        Values values = m_session.context();
        values.set(u"jzid"_s, u"***********"_s);
        values.set(u"most"_s, portion);
        const int waiting = database.run(u"select count(*) from pos_mast"_s).first().value(0).toInt();
        int closed = 0, last = 0;
        do {
            progress.step(std::min(closed, waiting), waiting);
            last = database.callDeclared(u"close_bills"_s, values).first().value(0).toInt();
            closed += last;
        } while (last == portion);
        values.set(u"closed"_s, closed);
        database.callDeclared(u"SBP_ls_rq"_s, values);
    } catch (...) {
        m_state->setText(u"日清没有完成，可以再试一次，不会重复扣减"_s);
        throw;
    }
    m_state->setText(u"恭喜,日清成功......"_s);
}
