#include "client/documents/DocumentView.h"

#include "client/documents/DrawnLines.h"
#include "client/documents/HeadWords.h"
#include "client/documents/ShownTotals.h"
#include "client/shell/Session.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"

#include <QLabel>

using namespace Qt::StringLiterals;

DocumentView::DocumentView(Session &session, const QString &type)
    : m_session(session)
    , m_saved(session, type)
    , m_lines(session.database())
    , m_notes(look::makeLabel({}, look::Text::Note))
{
    QList<FieldSpec> boxes = definition().fields(u"BCLSP", [](const Rows::Row &box) {
        const bool isNumber = box.text(u"lx") == u"B" && box.text(u"fldtype") == u"实数";
        return box.text(u"lx") == u"C" ? FieldSpec::Check : isNumber ? FieldSpec::Number : FieldSpec::Text;
    });
    boxes.removeIf([this](const FieldSpec &box) { return isSum(definition().head(box.name)); });
    for (FieldSpec &box : boxes) {
        box.readOnly = true;
        box.required = false;
    }
    auto *const head = new FieldForm(boxes, FieldForm::Head); // as it was keyed in
    add(head);
    drawLines(session, definition(), head);
    m_boxes = &head->fields();
    m_notes->setObjectName(u"notes"_s);
    m_notes->setContentsMargins(look::windowEdge, 0, look::windowEdge, 8);
    add(m_notes);
    if (!definition().hasLines())
        return;
    m_grid = new Grid;
    m_grid->setObjectName(u"DBGridEh1"_s);
    m_grid->setColumns(definition().columns());
    m_grid->freezeTo(u"spmch"_s); // of which goods a line is
    m_grid->setFooter(false); // the totals stand below
    m_grid->setReadOnly(true);
    m_grid->setDataset(&m_lines);
    setContent(m_grid);
    add(m_totals = new TotalsPanel(shownTotals(m_session, definition())));
    setFocusProxy(m_grid);
}

void DocumentView::show(const QString &number)
{
    const Values head = m_saved.head(number);
    if (head.isEmpty())
        throw Refused(u"没有找到单据"_s + number);
    m_head = head;
    m_boxes->setValues(m_head);
    m_reversals = m_session.database().run(
        u"select chonghdjbh, chonghRowGuid from ywmxk where djbh = :djbh and chonghdjbh <> '' order by dj_sn"_s,
        { { u"djbh"_s, number } });
    QStringList notes;
    if (const QString reversed = m_head.value(u"chonghdjbh").toString(); !reversed.isEmpty())
        notes += u"冲红 "_s + reversed;
    QStringList reversals;
    for (const Rows::Row line : m_reversals)
        reversals += line.text(u"chonghdjbh");
    reversals.removeDuplicates();
    if (!reversals.isEmpty())
        notes += u"已冲红：%1"_s.arg(reversals.join(u'、'));
    if (m_saved.definition().rule().text(u"partner") == u"store")
        notes += m_session.database().call(u"document_way"_s, { { u"djbh"_s, number } }).first().text(u"document_way");
    notes.removeAll(QString());
    m_notes->setText(notes.join(u"    "_s));
    m_notes->setVisible(!notes.isEmpty());
    if (!m_grid)
        return;
    m_lines.open(m_saved.lines(number));
    const Values totals = m_saved.totals(number);
    m_totals->show(totals);
    m_head.set(totals);
}

QString DocumentView::reversal() const
{
    QString number;
    for (const Rows::Row line : m_reversals) {
        number = line.text(u"chonghdjbh");
        if (line.text(u"chonghRowGuid") == m_lines.text(u"RowGuid"))
            break;
    }
    return number;
}

PrintedDocument DocumentView::printed() const
{
    PrintedDocument printed{ .definition = definition(), .head = {}, .lines = m_grid };
    for (const Values::Value &value : m_head)
        if (const QString caption = headCaption(definition(), value.name); !caption.isEmpty())
            printed.head += { value.name, caption, value.value.toString().trimmed() };
    return printed;
}
