#include "client/documents/HeadEntry.h"

#include "client/documents/DocumentCommand.h"
#include "client/documents/Pull.h"
#include "client/documents/Signatures.h"
#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

void HeadEntry::Edtexit(const QString &box)
{
    if (m_document.text(box).isEmpty())
        return;
    if (!belongsToSignature(m_document.definition(), box))
        dropOwnSignatures(m_document); // they don't stand for what has just been typed
    edit_data_select(box, m_document.definition().head(box).text(u"onexitfunc"));
    m_document.SaveValue_tmp_dj_mast();
    if (box == u"danwbh" || box == u"dwmch")
        checkPartner();
}

void HeadEntry::EdtDblClick(const QString &box)
{
    edit_data_select(box, m_document.definition().head(box).text(u"ondblfunc"));
}

void HeadEntry::edit_data_select(const QString &box, const QString &hook)
{
    if (hook.isEmpty() || hook == u"getdate") // dates have a calendar of their own
        return;
    if (hook == u"getqianming")
        return sign(box);
    dropOwnSignatures(m_document);
    if (runDocumentCommand(hook, m_document, m_clerk, box))
        return;
    const Scheme scheme = schemeOf(m_document.session().database(), hook);
    if (scheme.statement.isEmpty())
        throw Refused::titled(u"错误提示！"_s, u"检索方案没有找到！请定义检索方案"_s + scheme.code);
    Rows rows;
    try {
        rows = StatementValues(m_document.session())
                   .withFields(u"hz"_s, [this](const QString &field) { return m_document.text(field); })
                   .otherwise(m_document.text(box) + u'%')
                   .runFirstWithRows(scheme.statement);
    } catch (const DatabaseFault &fault) {
        throw DatabaseFault(u"sql方案有错，请检查："_s + scheme.statement, fault.details, fault.sqlState);
    }
    if (rows.isEmpty()) {
        m_document.head().set(box, QString());
        throw Refused::titled(u"选择提示"_s, u"没有可选记录，记录数为零！"_s);
    }
    QList<Values> chosen{ rows.first().values() };
    if (rows.count() > 1)
        chosen = m_clerk.choose({ .name = u"Tdj_SelectEdit_Frm"_s,
                                    .scheme = scheme,
                                    .layout = m_document.definition().type() + u'_' + box + u"_shang"_s },
            rows);
    if (chosen.isEmpty())
        throw Refused(); // what was typed isn't anybody yet
    copyHead(m_document, chosen.first());
}

void HeadEntry::sign(const QString &box)
{
    const QString name = m_clerk.sign();
    if (name.isEmpty())
        return;
    m_document.head().set({ { box, name }, { box + u"Date"_s, m_document.session().today() } });
    m_document.SaveValue_tmp_dj_mast();
}

// As soon as a partner is chosen: certificates that have ended, or end soon.
void HeadEntry::checkPartner()
{
    const Rows objections = m_document.session().database().callDeclared(u"SPBill_Verify_GSP_DanWei"_s,
        { { u"djlxbs"_s, m_document.definition().type() }, { u"gzid"_s, m_document.gzid() },
            { u"fieldname"_s, u"dwbh"_s }, { u"dwbh"_s, m_document.text(u"dwbh") } });
    QString notice;
    for (const Rows::Row objection : objections) {
        const QString text = objection.text(u"caption") + objection.text(u"PromptMessage");
        if (objection.text(u"holdup") == u"1")
            throw Refused(text);
        if (notice.isEmpty() && objection.text(u"holdup") == u"0")
            notice = text;
    }
    if (!notice.isEmpty())
        m_clerk.tell(notice);
}
