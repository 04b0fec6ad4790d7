#include "client/documents/HeadEntry.h"

#include "client/documents/DocumentCommand.h"
#include "client/documents/GoodsChoice.h"
#include "client/documents/Pull.h"
#include "client/documents/Signatures.h"
#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

void HeadEntry::Edtexit(const QString &box)
{
    const QString partner = m_document.text(u"dwbh");
    if (!belongsToSignature(m_document.definition(), box))
        dropOwnSignatures(m_document); // they don't stand for what has just been typed
    const QString hook = m_document.definition().head(box).text(u"onexitfunc");
    if (m_document.text(box).isEmpty() || !runCommand(box, hook))
        m_lookUp.typed(box);
    finish(box, partner);
}

void HeadEntry::EdtDblClick(const QString &box)
{
    const QString hook = m_document.definition().head(box).text(u"ondblfunc");
    if (hook.isEmpty() || runCommand(box, hook))
        return;
    const QString partner = m_document.text(u"dwbh");
    m_lookUp.wanted(box);
    dropOwnSignatures(m_document);
    finish(box, partner);
}

void HeadEntry::finish(const QString &box, const QString &partner)
{
    m_document.SaveValue_tmp_dj_mast();
    if ((box != u"danwbh" && box != u"dwmch") || m_document.text(box).isEmpty())
        return;
    checkPartner();
    if (m_document.text(u"dwbh") != partner)
        GoodsChoice(m_document, m_clerk).changePartner(partner);
}

// False when the hook names a list.
bool HeadEntry::runCommand(const QString &box, const QString &hook)
{
    if (hook == u"getdate") // dates have a calendar of their own
        return true;
    if (hook == u"getqianming") {
        sign(box);
        return true;
    }
    return runDocumentCommand(hook, m_document, m_clerk, box);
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
