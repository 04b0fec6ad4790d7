#include "client/retail/refunds/RefundLines.h"

#include "client/shell/GridLayouts.h"
#include "client/shell/Session.h"
#include "platform/data/Json.h"
#include "platform/widgets/Commands.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"

#include <QLabel>
#include <QToolBar>

using namespace Qt::StringLiterals;

namespace {

class TFrmLs_pos_refundSelect : public Dialog
{
public:
    TFrmLs_pos_refundSelect(QWidget *at, Session &session, const Rows &found)
        : Dialog(at, u"零售退货选择"_s)
        , m_session(session)
        , m_rows(session.database())
        , m_grid(new Grid(this))
        , m_commands(this)
    {
        const KeptLayout layout{ KeptLayout::Lists, u"Ls_pos_refundSelect"_s, u"零售退货选择"_s };
        m_rows.open(found);
        m_grid->setReadOnly(true);
        m_grid->setTickKey(u"RowGuid"_s);
        m_grid->setDataset(&m_rows);
        applyLayout(*m_grid, session, layout);
        m_grid->onTicked = [this] { showCount(); };
        m_commands.add({ .caption = u"全选(&A)"_s, .work = [this] { m_grid->tickAll(); } });
        m_commands.add({ .caption = u"全不选(&U)"_s, .work = [this] { m_grid->untickAll(); } });
        m_commands.add(
            { .caption = u"设置网格宽度"_s, .work = [=, this] { storeLayout(*m_grid, m_session, layout); } });

        setEdges(0);
        content()->setSpacing(0);
        content()->addWidget(m_commands.makeToolBar());
        content()->addWidget(m_grid, 1);
        addAtLeft(m_count = look::makeLabel({}));
        addConfirm(u"确  定(&Z)"_s, [this] { keep(); });
        addCancel(u"取 消(&X)"_s);
        resize(1190, 560);
        m_grid->setFocus();
        showCount();
    }

private:
    QString ticked() const
    {
        QJsonArray lines;
        for (int row = 0; row < m_rows.count(); ++row)
            if (m_grid->ticks().contains(m_rows.textAt(row, u"RowGuid")))
                lines += rowAsJson(m_rows, row);
        return asText(lines);
    }

    void showCount() { m_count->setText(u"共 %1 项被选择"_s.arg(m_grid->ticks().size())); }

    void keep()
    {
        if (m_grid->ticks().isEmpty())
            throw Refused(u"没选择，无输出。\n请先按空格键勾选要退的商品。"_s);
        const Values chosen{ { u"lines"_s, ticked() }, { u"client"_s, m_session.clientId() } };
        m_session.database().runTogether({ { uR"(
            insert into temp_posRefundmxls
            select r.* from jsonb_array_elements(cast(:lines as jsonb)) l,
                jsonb_populate_record(null::temp_posRefundmxls, l || jsonb_build_object(
                    'rowguid', new_guid(), 'clientid', cast(:client as text))) r
            where not exists (select from temp_posRefundmxls t -- chosen before
                              where (t.clientid, t.xiaoph, t.plh) = (r.clientid, r.xiaoph, r.plh)))"_s,
                                               chosen },
            { uR"(
            select refuse(6, '一次只能退同一张小票的商品，现在选了 ' || string_agg(distinct xiaoph, '、'))
            from temp_posRefundmxls where clientid = :client having count(distinct xiaoph) > 1)"_s,
                chosen } });
    }

    Session &m_session;
    Dataset m_rows;
    Grid *m_grid;
    Commands m_commands;
    QLabel *m_count;
};

} // namespace

bool chooseRefundLines(QWidget *at, Session &session, const Rows &found)
{
    return TFrmLs_pos_refundSelect(at, session, found).exec() == QDialog::Accepted;
}
