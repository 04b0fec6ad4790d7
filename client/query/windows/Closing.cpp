#include "client/query/windows/Closing.h"

#include "client/shell/Session.h"
#include "client/shell/text/Month.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Progress.h"

#include <QPlainTextEdit>

using namespace Qt::StringLiterals;

Tcw_ymjz_frm::Tcw_ymjz_frm(Session &session)
    : m_session(session)
    , m_steps(new QPlainTextEdit)
{
    setWindowTitle(u"月末结转"_s);
    setCommands({ { .caption = u"开始结转(&Z)"_s, .work = [this] { closeBooks(); }, .isMain = true },
        { .caption = u"退出(&Q)"_s, .work = [this] { leave(); }, .startsGroup = true } });
    m_fields = &addFields({ { .name = u"jzrq"_s, .caption = u"关帐日期"_s, .kind = FieldSpec::Date, .width = 3 },
        { .name = u"beizhu"_s, .caption = u"结转备注"_s, .width = 9 } });
    m_fields->setText(u"jzrq", session.today());
    m_fields->onLeave = [this](Field &field, bool changed) {
        if (changed && field.name() == u"jzrq")
            tellBefore();
    };
    keepTyped([this] { return m_fields->field(u"beizhu")->hasChanges(); });
    m_steps->setReadOnly(true);
    m_steps->setFocusPolicy(Qt::ClickFocus);
    setContent(m_steps);
    setFocusProxy(m_fields->fields().constFirst()->widget());
}

// Other windows have posted bills meanwhile.
void Tcw_ymjz_frm::showEvent(QShowEvent *event)
{
    Page::showEvent(event);
    guarded(this, [this] { tellBefore(); });
}

// What the closing will take, and what it will leave to the next one.
void Tcw_ymjz_frm::tellBefore()
{
    m_steps->clear();
    const QString day = m_fields->text(u"jzrq");
    const Rows before = m_session.database().run(uR"(
        select l.nian, l.yue, l.jzrq, w.bills,
               least((select min(rq) from splsk where yjzh = '否' and rq <= :day),
                     (select min(rq) from zhbuzhye where yjzh = '否' and rq <= :day)) as begins
        from (select count(*) as bills from pos_mast where rq <= :day) w
        left join (select * from jzlsk order by jzrq desc, jzhh desc limit 1) l on true)"_s,
        { { u"day"_s, day } });
    const Rows::Row row = before.first();
    if (!row.text(u"jzrq").isEmpty())
        m_steps->appendPlainText(
            u"上次结转：%1年%2月，关帐日期 %3"_s.arg(row.text(u"nian"), row.text(u"yue"), row.text(u"jzrq")));
    const QString begins = row.text(u"begins");
    m_steps->appendPlainText(begins.isEmpty()
            ? u"到 %1 为止没有要结转的单据"_s.arg(day)
            : u"本次将结转 %1 至 %2 过账的单据，记为%3年%4月"_s.arg(begins, day, day.left(4), day.sliced(5, 2)));
    m_waiting = row.integer(u"bills") > 0
        ? u"注意：还有 %1 张零售单据没有日结过账，现在结转，它们将算入下一次结转。零售日清要在关帐日期当天或以前做。"_s
              .arg(row.text(u"bills"))
        : QString();
    if (!m_waiting.isEmpty())
        m_steps->appendPlainText(m_waiting);

    // Not the rest of a month that was closed before its end: that belongs to the next one.
    const QString closed = row.text(u"nian") + u'-' + row.text(u"yue");
    const QString open = begins.left(7) == closed ? firstOfNextMonth(begins) : begins;
    m_openMonth = !open.isEmpty() && open.left(7) < day.left(7)
        ? u"%1年%2月还没有结转，现在结转，它就并入%3月。要单独结转它，请把关帐日期改为 %4。"_s.arg(
            open.left(4), open.sliced(5, 2), day.sliced(5, 2), lastOfMonth(open))
        : QString();
    if (!m_openMonth.isEmpty())
        m_steps->appendPlainText(m_openMonth);
}

// Nobody but a person can say whether the server's clock was ahead then or is behind now.
void Tcw_ymjz_frm::settleDays()
{
    Database &database = m_session.database();
    const Rows server = database.run(u"select day_ahead() as ahead, to_char(now(), 'yyyy-mm-dd') as today"_s);
    const QString ahead = server.first().text(u"ahead");
    if (ahead.isEmpty())
        return;
    const bool isRight = ask(this,
        u"帐上已有 %1 的业务或结转，服务器的日期却是 %2。今天是 %2 吗？\n"
        "是：服务器的时钟以前快了。那时的业务改记到实际日期，提前结转的月份重新打开。\n否：请先校正服务器的日期。"_s
            .arg(ahead, server.first().text(u"today")));
    if (!isRight)
        throw Refused();
    database.call(u"mend_days"_s);
    m_session.log(windowTitle(), u"服务器的日期已更正，提前的业务改记到 %1 为止"_s.arg(server.first().text(u"today")));
}

void Tcw_ymjz_frm::closeBooks()
{
    m_fields->collect();
    settleDays();
    tellBefore();
    m_steps->appendPlainText(u"开始结转-->>"_s);
    const QString day = m_fields->text(u"jzrq");
    if (day.isEmpty())
        throw Refused(u"关帐日期不能为空!"_s);
    QStringList question{ u"关帐日期 %1 算作%2年%3月的结转，结转后不能撤销。"_s.arg(
        day, day.left(4), day.sliced(5, 2)) };
    if (day != lastOfMonth(day))
        question += u"%1 还不是月底，到这个月月底就不能再结转了。"_s.arg(day);
    if (!m_waiting.isEmpty())
        question += m_waiting;
    if (!m_openMonth.isEmpty())
        question += m_openMonth;
    if (!ask(this, question.join(u'\n') + u"\n确定要结转吗？"_s)) {
        m_steps->appendPlainText(u"已取消，没有结转"_s);
        throw Refused();
    }
    const Progress progress(this, u"正在月末结转..."_s);
    m_session.database().call(u"ymjz_proc"_s,
        { { u"jzrq"_s, day }, { u"nian"_s, day.left(4) }, { u"yue"_s, day.sliced(5, 2) },
            { u"beizhu"_s, m_fields->text(u"beizhu") }, { u"on_rq"_s, u"是"_s } });
    m_session.log(windowTitle(), u"结转 %1 年 %2 月，关帐日期 %3"_s.arg(day.left(4), day.sliced(5, 2), day));
    m_fields->setStored();
    m_steps->appendPlainText(u"结转完成!"_s);

    // The menu opens the reports of the last month, which is another one now.
    for (QWidget *const page : window()->findChildren<QWidget *>())
        if (page->property("module") == u"ymjz_report_frm/"_s)
            page->close();
}
