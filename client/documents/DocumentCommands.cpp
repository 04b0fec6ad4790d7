#include "client/documents/DocumentForm.h"

#include "client/documents/DocumentCommand.h"
#include "client/documents/ExitDialog.h"
#include "client/documents/SaveRoute.h"
#include "client/documents/Signatures.h"
#include "client/shell/BillBackups.h"
#include "client/shell/Calculator.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/widgets/Commands.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Progress.h"

#include <QAction>

using namespace Qt::StringLiterals;

void Tdj_design_frm::run(const QString &name)
{
    static const QHash<QString, void (Tdj_design_frm::*)()> works{
        { u"Msave_dj"_s, &Tdj_design_frm::save },
        { u"Mdel_dj"_s, &Tdj_design_frm::discard },
        { u"Mdj_over"_s, &Tdj_design_frm::leave },
        { u"calculator"_s, &Tdj_design_frm::calculator },
        { u"savegridwidth"_s, &Tdj_design_frm::keepWidths },
        { u"printview"_s, &Tdj_design_frm::preview },
        { u"printdesg"_s, &Tdj_design_frm::design },
        { u"printdesg_Cold"_s, &Tdj_design_frm::designColdChain },
    };
    const bool discards = name == u"Mdel_dj" || name == u"Mdj_over";
    const QStringList signatures = ownSignatures(m_document);
    if (!discards)
        m_head->fields().collect(); // what is still being typed, and what it stands for
    if (name == u"Msave_dj")
        requireAgain(signatures);
    if (const auto work = works.value(name))
        return (this->*work)();
    const Dataset &lines = m_document.lines();
    const auto lastLine = [&lines] { return lines.textAt(lines.count() - 1, u"RowGuid"); };
    const QString last = lastLine();
    if (!runDocumentCommand(name, m_document, m_clerk))
        sayNotYet(commands().action(name)->text());
    if (m_head->field(u"isjs"))
        keepPayment();
    m_document.keepHead();
    if (m_grid) // what is taken back gets no further lines
        m_grid->setMayAppend(m_definition.mayAppend() && m_document.reversed.isEmpty());
    if (!m_definition.hasLines() || lastLine() != last)
        goToGap();
}

// Nobody saves without a signature that she still sees.
void Tdj_design_frm::requireAgain(const QStringList &signatures)
{
    for (const QString &box : signatures)
        if (m_document.text(box).isEmpty()) {
            showHead(box);
            throw Refused(m_definition.head(box).text(u"fieldtitle") + u"后又修改了单据，请重新签字"_s);
        }
}

// What a source didn't know: in the head first, then in the lines.
void Tdj_design_frm::goToGap()
{
    for (const Field *const field : m_head->missing())
        if (!field->isReadOnly())
            return showHead(field->name());
    if (!m_definition.hasLines()) {
        if (const Field *const field = firstToFill())
            showHead(field->name());
        return;
    }
    Dataset &lines = m_document.lines();
    m_grid->setFocus();
    for (int row = 0; row < lines.count(); ++row)
        if (const QString column = gapIn(row); !column.isEmpty()) {
            lines.moveTo(row);
            return m_grid->setCurrentField(column);
        }
}

QString Tdj_design_frm::gapIn(int row)
{
    QStringList typed{ m_definition.switchValue(u"nextrow_dyjdzd", u"spbh"_s), u"pihao"_s }; // and where Enter stops
    for (const Rows::Row column : m_definition.lines())
        typed += column.text(u"nextfldname");
    for (const GridColumn &column : m_grid->columns())
        if (const QString text = m_document.lines().textAt(row, column.field);
            column.editable && typed.contains(column.field) && (text.isEmpty() || text == u"0"))
            return column.field;
    return {};
}

void Tdj_design_frm::sayNotYet(const QString &caption) { throw Refused(u"“%1”还不能使用。"_s.arg(caption)); }

// --- saving, discarding, leaving ---

void Tdj_design_frm::save()
{
    QString number;
    {
        const Progress progress(this, u"正在组织数据，请稍后......"_s);
        number = SaveRoute(m_document, m_clerk).save();
    }
    showSaved(number);
    Tdj_exit_frm next(this, m_document, m_grid);
    if (WhatNext(answerOf(&next)) == WhatNext::New)
        return startAnew();
    m_document.discard();
    close();
}

// As it was stored: the posting has chosen batches and worked out the sums.
void Tdj_design_frm::showSaved(const QString &number)
{
    const Rows paid = m_session.database().run(
        u"select cast(nullif(fieldvalue, '') as numeric) as sjsz from tmp_dj_mast where gzid = :gzid and fieldname = 'sjsz'"_s,
        { { u"gzid"_s, m_document.id() } });
    m_document.head().set({ { u"djbh"_s, number }, { u"sjsz"_s, asMoney(paid.first().number(u"sjsz")) } });
    if (m_definition.hasLines()) {
        m_document.readLines();
        m_document.storeHead(); // what is printed: returns are negative by now
        backUpBill(m_session.today(), number, u"mxls"_s, m_document.lines());
    }
    Dataset head(m_session.database());
    head.open(
        u"select * from tmp_dj_mast where gzid = :gzid order by gzid, fieldname"_s, { { u"gzid"_s, m_document.id() } });
    backUpBill(m_session.today(), number, u"mast"_s, head);
}

void Tdj_design_frm::startAnew()
{
    m_document.discard();
    m_definition.readSwitches();
    m_document.beginNext();
    m_head->fields().bind(m_document.head()); // what was still being typed has gone with the old one
    if (m_grid)
        m_grid->setMayAppend(m_definition.mayAppend());
    if (m_head->field(u"isjs"))
        payAtOnce();
    if (Field *const field = firstToFill())
        m_head->fields().focus(*field);
}

void Tdj_design_frm::discard()
{
    const QString &saved = m_document.replaced;
    const QString question
        = saved.isEmpty() ? u"确定要删除当前单据吗?"_s : u"放弃对%1的修改吗？已保存的单据不会删除。"_s.arg(saved);
    if (m_document.isBlank() || ask(this, question))
        startAnew();
}

void Tdj_design_frm::leave()
{
    QString question = u"您确定要退出单据吗?"_s;
    if (m_document.comesBack())
        question += u"\n没有保存的明细会删除；要留着下次继续，请点页签上的“×”"_s;
    if (isBegun() && !ask(this, question))
        return;
    m_document.discard();
    close();
}

// --- tools ---

void Tdj_design_frm::calculator() { startCalculator(m_session); }

void Tdj_design_frm::keepWidths()
{
    if (!m_grid)
        throw Refused(u"这种单据没有明细"_s);
    m_definition.keepWidths(m_grid->columns());
    tell(this, u"单据明细字段宽度保存成功！"_s, Sign::Info);
}

void Tdj_design_frm::setPlaceOfAll()
{
    const QString code = m_definition.switchValue(u"ZhengDan_set_hw");
    const auto [scheme, places] = lookUp(m_session,
        { .hook = code,
            .typed = m_document.lines().text(u"huowname") + u'%',
            .head = textOf(m_document.head()),
            .line = textOf(m_document.lines()) });
    const QList<Values> chosen = m_clerk.choose(
        { .name = u"TFrmdjsheji_hdshdhw"_s, .scheme = scheme, .layout = m_definition.key() + code }, places);
    if (!chosen.isEmpty())
        m_lineEntry.setPlace(chosen.first());
}

// --- printing ---

Report Tdj_design_frm::report(Templates templates)
{
    m_document.head().post();
    m_document.lines().settle();
    m_document.storeHead();
    return documentReport(m_session, printed(m_document, m_grid), templates);
}

void Tdj_design_frm::preview() { report(hasColdLines(m_grid) ? Templates::All : Templates::Ordinary).preview(this); }

void Tdj_design_frm::design() { report(Templates::All).design(this); }

void Tdj_design_frm::designColdChain() { report(Templates::ColdChain).design(this); }
