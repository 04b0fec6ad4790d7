#include "client/retail/screen/LookupDialogs.h"

#include "client/definitions/LookUp.h"
#include "client/retail/bill/Refusals.h"
#include "client/shell/GridLayouts.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Session.h"
#include "platform/data/Dataset.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QCheckBox>
#include <QShortcut>

using namespace Qt::StringLiterals;

namespace {

// Articles and batches for a line of the bill.
class TLs_Pos_SelectDBEditEh : public TFrmCommSelectDataSetRecord
{
public:
    TLs_Pos_SelectDBEditEh(QWidget *at, Session &session, const LineChoice &choice, const Dataset &line, Dataset &rows)
        : TFrmCommSelectDataSetRecord(
            at, session, rows, choice.scheme.code, u"资料选择框"_s, { .check = [this] { check(); } })
        , m_session(session)
        , m_choice(choice)
        , m_line(line)
        , m_rows(rows)
    {
        setWindowTitle(choice.scheme.title);
        resize(choice.scheme.size);
        grid().rowColour = [this](int row) {
            const QString colour = m_rows.textAt(row, u"__bcolor").remove(u'$'); // blue, green, red
            if (m_rows.textAt(row, u"CurrentState") == u"停售"_s)
                return QColor(Qt::red);
            return colour.isEmpty() || colour == u"FFFFFF" ? QColor() : look::colourOf(colour.toLongLong(nullptr, 16));
        };
        for (const QString &price : { u"lshj"_s, u"huiytj"_s })
            grid().changeColumn(price, [](GridColumn &column) { column.format = u"0.00##"_s; });
        grid().changeColumn(u"kcshl", [](GridColumn &column) { column.format = u"0.##"_s; });
        if (line.text(u"spid").isEmpty())
            return;
        auto *const all = new QCheckBox(u"显示全部批号(F6)"_s);
        all->setFocusPolicy(Qt::NoFocus);
        addAtRight(all);
        connect(all, &QCheckBox::toggled, this, [this](bool isOn) {
            if (isOn)
                guarded(this, [this] { showAllBatches(); });
        });
        connect(new QShortcut(Qt::Key_F6, this), &QShortcut::activated, all, &QCheckBox::toggle);
    }

private:
    void check()
    {
        if (m_rows.has(u"CurrentState") && m_rows.text(u"CurrentState") != u"合格"_s)
            throw Refused(lockedGoods + u'\n' + m_rows.text(u"CurrentState"));
        const QString left = m_rows.text(u"批次数量");
        const bool isBatch = m_rows.has(u"批次数量") && !m_rows.text(u"GuidPiCi").isEmpty();
        if (isBatch && (left.isEmpty() || left.toDouble() <= 0))
            tell(this, u"批次可销数量不足,请选择其他批号或者商品, \n只提示不拦截！"_s);
    }

    void showAllBatches()
    {
        m_rows.open(lookUp(m_session,
            { .hook = u"LS_hjAll"_s,
                .typed = m_choice.typed,
                .line = textOf(m_line),
                .missing = u"检索方案没有找到！请定义检索方案:"_s,
                .faulty = u"选择货位方案号时sql语句出错"_s })
                        .rows);
    }

    Session &m_session;
    const LineChoice &m_choice;
    const Dataset &m_line;
    Dataset &m_rows;
};

} // namespace

std::optional<Values> chooseForLine(QWidget *at, Session &session, const LineChoice &choice, const Dataset &line)
{
    Dataset rows(session.database());
    rows.open(choice.rows);
    TLs_Pos_SelectDBEditEh dialog(at, session, choice, line, rows);
    return dialog.pick() ? std::optional(rows.values()) : std::nullopt;
}

std::optional<Values> chooseForHead(QWidget *at, Session &session, const Scheme &scheme, const Rows &found)
{
    Dataset rows(session.database());
    rows.open(found);
    const KeptLayout layout{ KeptLayout::Schemes, scheme.code, scheme.title };
    QList<GridColumn> columns = layoutColumns(session, layout, &rows);
    for (GridColumn &column : columns)
        column.visible = column.visible && !scheme.hidden.contains(column.field, Qt::CaseInsensitive);
    RowPicker dialog(
        at, rows, { .title = scheme.title, .columns = columns, .storeLayout = [&](const QList<GridColumn> &) {
                       storeLayout(dialog.grid(), session, layout);
                   } });
    ApplyFldListCaptions(dialog.grid(), session);
    dialog.resize(scheme.size);
    return dialog.pick() ? std::optional(rows.values()) : std::nullopt;
}
