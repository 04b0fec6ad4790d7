#include "client/documents/HeadEntry.h"

#include "client/documents/DocumentCommand.h"
#include "client/documents/GoodsChoice.h"
#include "client/documents/Pull.h"
#include "client/documents/Signatures.h"
#include "client/shell/Session.h"

using namespace Qt::StringLiterals;

void HeadEntry::typed(const QString &box)
{
    remember();
    m_document.typedInto.insert(box.toLower());
    if (!belongsToSignature(m_document.definition(), box))
        dropOwnSignatures(m_document); // they don't stand for what has just been typed
    const QString hook = m_document.definition().head(box).text(u"onexitfunc");
    if (m_document.text(box).isEmpty() || !runCommand(box, hook))
        m_lookUp.typed(box);
    finish(box);
}

void HeadEntry::wanted(const QString &box)
{
    const QString hook = m_document.definition().head(box).text(u"ondblfunc");
    if (hook.isEmpty() || runCommand(box, hook))
        return;
    remember();
    m_lookUp.wanted(box);
    m_document.typedInto.insert(box.toLower());
    dropOwnSignatures(m_document);
    finish(box);
}

// Also when a look-up has failed or a partner was refused in between, the lines know whom they were for.
void HeadEntry::remember()
{
    for (const auto &[box, kept] : { std::pair(u"dwbh"_s, &m_partner), std::pair(u"hw"_s, &m_place) })
        if (const QString now = m_document.text(box); !now.isEmpty() && now != m_refused)
            *kept = now;
}

void HeadEntry::finish(const QString &box)
{
    m_document.storeHead();
    if (m_document.text(box).isEmpty())
        return;
    if (box == u"huowname")
        followPlace();
    if (box != u"danwbh" && box != u"dwmch")
        return;
    m_refused = m_document.text(u"dwbh");
    checkPartner();
    m_refused.clear();
    if (m_document.text(u"dwbh") != m_partner)
        GoodsChoice(m_document, m_clerk).changePartner(m_partner);
}

// Goods that come in go to the place in the head, also those that were there before it; not those that were given a
// place of their own.
void HeadEntry::followPlace()
{
    if (!LineKind(m_document.definition().rule().values()).comesIn || m_document.lines().isEmpty())
        return;
    m_document.lines().settle();
    const Rows moved = m_document.session().database().run(uR"(
        update %1 l set hw = h.hw, hwbh = h.hwbh, huowname = h.huowname from huoweizl h
        where h.hw = :place and l.gzid = :gzid and coalesce(l.hw, '') in ('', :before))"_s.arg(
                                                               m_document.definition().workTable()),
        { { u"place"_s, m_document.text(u"hw") }, { u"before"_s, m_place }, { u"gzid"_s, m_document.id() } });
    if (moved.affected() > 0)
        m_document.lines().refresh();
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
    if (const QString ended = endedPapers(m_document);
        !ended.isEmpty() && m_clerk.ask(ended + u"\n仍要签字吗？"_s, {}) != true)
        return;
    const QString name = m_clerk.sign();
    if (name.isEmpty())
        return;
    m_document.head().set({ { box, name }, { box + u"Date"_s, m_document.session().today() } });
    m_document.storeHead();
}

// As soon as a partner is chosen: certificates that have ended, or end soon.
void HeadEntry::checkPartner()
{
    const Rows objections = m_document.session().database().callDeclared(u"SPBill_Verify_GSP_DanWei"_s,
        { { u"djlxbs"_s, m_document.definition().type() }, { u"gzid"_s, m_document.id() },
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
