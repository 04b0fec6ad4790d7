#include "client/documents/SaveRoute.h"

#include "client/definitions/LineDates.h"
#include "client/documents/ChangedDocument.h"
#include "client/documents/SavedDocuments.h"
#include "client/documents/Signatures.h"
#include "client/documents/Verdict.h"
#include "client/shell/Period.h"
#include "client/shell/Session.h"
#include "client/shell/Supervisor.h"
#include "platform/data/Format.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Guard.h"

#include <QDate>

using namespace Qt::StringLiterals;

namespace {

struct LineNeed
{
    QString column, whenSwitchedOn, wrong, text; // `wrong`: the value that isn't allowed
    QString question = {}; // herbs and what is no drug may do without
    QString onlyWhen = {}; // and only where it can be typed
};

const QList<LineNeed> &lineNeeds()
{
    static const QList<LineNeed> needs{
        { u"hw"_s, {}, {}, u"货位不能为空，请检查!"_s },
        { u"pihao"_s, u"是否拦截批号"_s, {}, u"批号不能为空，请检查!"_s },
        { u"baozhiqi"_s, u"是否拦截生产日期"_s, {}, u"生产日期不能为空，请检查!"_s,
            u"生产日期不能为空，请检查,只提示不拦截!"_s },
        { u"sxrq"_s, u"是否拦截有效期"_s, {}, u"有效期不能为空，请检查!"_s,
            u"有效期不能为空，请检查，只提示不拦截!"_s },
        { u"gsp_check"_s, {}, u"未检"_s, u"检验标志有<未检>商品,请重新检验：在“检验结果”里按 F4 或双击选择"_s },
        { u"jshyy"_s, {}, {}, u"请填写不合格（拒收）的原因!"_s, {},
            u"(l.jshshl > 0 or to_jsonb(l) ->> 'gsp_check' = '不合格')"_s },
    };
    return needs;
}

} // namespace

SaveRoute::SaveRoute(OpenDocument &document, Clerk &clerk)
    : m_document(document)
    , m_definition(document.definition())
    , m_session(document.session())
    , m_database(document.session().database())
    , m_clerk(clerk)
{
}

Values SaveRoute::ofDocument(const Values &more) const
{
    Values values{ { u"gzid"_s, m_document.id() } };
    values.set(more);
    return values;
}

void SaveRoute::refuseAt(const QString &box, const QString &text, const QString &title) const
{
    m_clerk.showHead(box);
    throw Refused::titled(title, text);
}

// --- before anything is written ---

void SaveRoute::check()
{
    m_document.head().post(); // takes what is still being typed
    checkPartnerAndPlace();
    if (m_definition.hasLines()) {
        m_document.lines().settle();
        if (m_document.lines().isEmpty())
            throw Refused::titled(u"没有明细记录提示！"_s, u"明细表里没有记录，请填写商品后再结账"_s);
    }
    m_document.storeHead();
    checkRequired();
    checkDates();
    checkPayment();
    if (m_definition.hasLines())
        checkLines();
    checkPoints();
    verify();
}

void SaveRoute::checkPartnerAndPlace()
{
    const Dataset &head = m_document.head();
    const auto lacks = [&](QStringView box) { return head.has(box) && head.text(box).isEmpty(); };
    const bool isInside = m_definition.rule().text(u"partner") == u"store"; // a store need not be a partner
    if (lacks(u"danwbh"))
        refuseAt(u"danwbh"_s, isInside ? u"门店编号不能为空"_s : u"单位编号不能为空"_s);
    if (isInside ? lacks(u"to_fdbs") || lacks(u"from_fdbs") : head.has(u"danwbh") && lacks(u"dwbh"))
        refuseAt(head.has(u"danwbh") ? u"danwbh"_s : u"to_fdmch"_s, u"单位内码不能为空，请重新选择单位"_s);
    if (lacks(u"huowname") || lacks(u"hw"))
        refuseAt(u"huowname"_s, u"请先确定货位，然后再填写商品"_s, u"货位填写错误提示！"_s);
    if (lacks(u"dchwname") || lacks(u"dchw"))
        refuseAt(u"dchwname"_s, u"请先确定调出货位，然后再填写商品"_s, u"货位填写错误提示！"_s);
    if (lacks(u"drhwname") || lacks(u"drhw"))
        refuseAt(u"drhwname"_s, u"请先确定调入货位，然后再填写商品"_s, u"货位填写错误提示！"_s);
    if (head.has(u"dchw") && head.text(u"dchw") == head.text(u"drhw"))
        refuseAt(u"drhwname"_s, u"调入调出货位不能相同，请重新确定货位名称"_s, u"货位填写错误提示！"_s);
}

void SaveRoute::checkRequired()
{
    for (const Rows::Row box : m_definition.heads()) {
        if (!u"BL"_s.contains(box.text(u"lx")))
            continue;
        const QString text = m_document.text(box.text(u"fieldname"));
        const bool isRequired = box.text(u"isnull") == u"Y";
        if (isRequired && text.isEmpty()) {
            const bool isPulled = !m_definition.hasLines() && box.text(u"canedit") != u"Y" && !isSignature(box);
            refuseAt(box.text(u"fieldname"),
                box.text(u"fieldtitle") + u"不能为空"_s + (isPulled ? u"，请先用“提取单据”选择"_s : QString()));
        }
        if (m_definition.hasLines() || text.isEmpty() || box.text(u"fldtype") != u"实数")
            continue; // an approval has its quantity and its prices in the head
        if (const double number = text.toDouble(); number < 0 || (isRequired && number == 0))
            refuseAt(
                box.text(u"fieldname"), box.text(u"fieldtitle") + (isRequired ? u"必须大于零"_s : u"不能小于零"_s));
    }
}

void SaveRoute::checkDates()
{
    const auto dayIn = [this](QStringView box) { return QDate::fromString(m_document.text(box), Qt::ISODate); };
    const auto isSure = [this](const QString &question) { return m_clerk.ask(question, {}) == true; };
    for (const auto &[box, daysAhead] : { std::pair(u"rq"_s, 7), std::pair(u"dhrq"_s, 366) }) {
        const bool isKept = !m_document.replaced.isEmpty() && !m_document.typedInto.contains(box); // from the saved one
        if (!isKept
            && !isMeant(m_session, m_definition.head(box).text(u"fieldtitle"), m_document.text(box), isSure, daysAhead))
            refuseAt(box, {});
    }
    if (dayIn(u"dhrq").isValid() && dayIn(u"dhrq") < dayIn(u"rq"))
        refuseAt(u"dhrq"_s, u"交货日期不能早于单据日期"_s);
    const QString ends = m_document.text(u"sxrq"); // of the batch that an approval is about
    if (m_document.text(u"yuanyin") == u"已过期" && m_document.source.isEmpty() && !ends.isEmpty()
        && expiryOf(lineDate(ends, DateForm::Month).first, m_session.now().date(), 0, 0) != Expiry::Over
        && !isSure(u"批号 %1 有效期至 %2，还没有过期，确定原因是“已过期”吗？"_s.arg(m_document.text(u"pihao"), ends)))
        refuseAt(u"yuanyin"_s, {});
    if (!isAge(m_document.text(u"gouyr_age")))
        refuseAt(u"gouyr_age"_s, u"年龄填写有误，请重新填写"_s);
    if (const QString ended = endedPapers(m_document); !ended.isEmpty() && ownSignatures(m_document).isEmpty()
        && !isSure(ended + u"\n仍要保存吗？"_s)) // who signs was asked
        throw Refused();
}

void SaveRoute::checkPayment()
{
    if (!m_document.head().isYes(u"isjs") || !m_document.reversed.isEmpty())
        return; // what is taken back goes where it came from
    if (m_document.head().has(u"jsfsbh") && m_document.text(u"jsfsbh").isEmpty())
        refuseAt(u"jsfsmch"_s, u"现结时请先选择结算方式"_s);
    const double paid = m_document.text(u"sjsz").toDouble();
    if (m_document.head().has(u"sjsz") && paid == 0)
        refuseAt(u"sjsz"_s, u"结算时实际收支不能为零，请重新确定"_s, u"结算金额填写错误提示！"_s);
    if (paid < 0 && m_document.reversed.isEmpty())
        refuseAt(u"sjsz"_s, u"实结金额不能小于零，请重新填写"_s, u"结算金额填写错误提示！"_s);
}

// A location comes with its batch where none can be typed. A request has neither: only the store that ships knows them.
QString SaveRoute::whereTyped(const QString &column) const
{
    if (column != u"hw")
        return column;
    return m_definition.line(u"huowname").text(u"canedit") == u"Y" ? u"huowname"_s : u"pihao"_s;
}

void SaveRoute::checkLines()
{
    QList<LineNeed> needs;
    QList<Query> questions;
    for (const LineNeed &need : lineNeeds()) {
        const bool isOn = need.whenSwitchedOn.isEmpty()
            || m_session.ini().value(u"界面控制", need.whenSwitchedOn, u"是"_s) == u"是";
        const bool isTyped = need.onlyWhen.isEmpty() || m_definition.line(need.column).text(u"canedit") == u"Y";
        if (!isOn || !isTyped || !m_document.lines().has(need.column)
            || !m_document.lines().has(whereTyped(need.column)))
            continue;
        needs += need;
        questions
            += { uR"(
            select l.dj_sn, goods_label(l.spid) as goods,
                   coalesce(g.pizhwh like '%国药准字%' or not (g.chflx in ('中药饮片', '非药品')
                       or g.gsp_yshshx in ('中药', '医疗器械', '非药品') or g.businessscope like '%医疗器械'), true) as is_medicine
            from %1 l left join spkfk g on g.spid = l.spid
            where l.gzid = :gzid and coalesce(l.%2, '') = :wrong and %3 order by is_medicine desc, l.dj_sn limit 1)"_s
                       .arg(m_definition.workTable(), need.column, need.onlyWhen.isEmpty() ? u"true"_s : need.onlyWhen),
                   ofDocument({ { u"wrong"_s, need.wrong } }) };
    }
    if (needs.isEmpty())
        return;
    for (QList<Rows> answers = m_database.runTogether(questions); const LineNeed &need : std::as_const(needs)) {
        const Rows wrong = answers.takeFirst();
        if (wrong.isEmpty())
            continue;
        const bool mayLack = !need.question.isEmpty() && !wrong.first().value(u"is_medicine").toBool();
        const bool isTyped = m_definition.line(need.column).text(u"canedit") == u"Y"; // else it is as the stock has it
        if (mayLack && !isTyped)
            continue;
        if (mayLack
            && m_clerk.ask(need.question + u'\n' + wrong.first().text(u"goods") + u"\n确定要保存吗？"_s, {}) == true)
            continue;
        m_document.lines().locate({ { u"dj_sn"_s, wrong.first().value(u"dj_sn") } });
        m_clerk.showColumn(whereTyped(need.column));
        throw mayLack ? Refused() : Refused(need.text);
    }
}

// They pay at the till.
void SaveRoute::checkPoints()
{
    const Dataset &lines = m_document.lines();
    double change = 0;
    for (int row = 0; lines.has(u"jifenzj") && row < lines.count(); ++row)
        change += lines.valueAt(row, u"jifenzj").toDouble();
    mayChangeCard(
        m_clerk.window(), m_session, u"%1 积分加减 %2"_s.arg(m_definition.title(), formatted(change)), change);
}

void SaveRoute::verify()
{
    Values values = knownValues(m_document.lines().values());
    values.set(m_session.context());
    values.set(ofDocument({ { u"djlx"_s, m_definition.type() }, { u"djbs"_s, m_definition.prefix() },
        { u"dwbh"_s, m_document.text(u"dwbh") }, { u"djbh_tiqu"_s, m_document.source } }));
    if (const QString notice = judgement(m_database, u"SPBill_Verify_Save"_s, values); !notice.isEmpty())
        m_clerk.tell(notice);
}

// It stays when it is taken up, and somebody else may have finished it meanwhile.
void SaveRoute::checkDraft()
{
    const Rows drafts = m_database.run(
        u"select c.caogsm, c.savedas from dj_gzrec r join %1 c on c.plh = r.draft where r.gzid = :gzid"_s.arg(
            m_document.drafts()),
        ofDocument());
    const QString saved = drafts.first().text(u"savedas");
    if (!saved.isEmpty() && !SavedDocuments::typeOf(m_session, saved).isEmpty()
        && m_clerk.ask(
               u"草稿“%1”已保存为单据 %2，确定要再保存一张吗？"_s.arg(drafts.first().text(u"caogsm"), saved), {})
            != true)
        throw Refused();
}

// --- the save ---

QString SaveRoute::save()
{
    // The answer of an earlier try got lost: the stock is taken already, so no check may be asked again.
    const QList<Rows> known
        = m_database.runTogether({ { u"select djbh from dj_gzrec where gzid = :gzid"_s, ofDocument() },
            { u"select from djsavetb where djlx = :type"_s, { { u"type"_s, m_definition.type() } } } });
    if (const QString saved = known.first().first().text(u"djbh"); !saved.isEmpty())
        return saved;
    if (known.last().isEmpty())
        throw Refused(u"这种单据没有定义保存步骤，不能保存"_s);
    try {
        return checkAndStore();
    } catch (Refused &refused) { // several lines may have the same goods and batch
        if (refused.line.isEmpty() || !m_document.lines().locate({ { u"RowGuid"_s, refused.line } }))
            throw;
        m_clerk.showColumn(u"shl"_s);
        refused.text = u"第 %1 行：%2"_s.arg(m_document.lines().currentRow() + 1).arg(refused.text);
        throw;
    }
}

QString SaveRoute::checkAndStore()
{
    check();
    checkDraft();
    const QString &replaced = m_document.replaced;
    if (!replaced.isEmpty()
        && m_clerk.ask(u"重新修改单据将删除%1里老数据，并将修改后的数据重新保存到%1单据里"_s.arg(replaced), {}) != true)
        throw Refused();
    try {
        return storeSigned();
    } catch (const Refused &refused) {
        m_session.WriteErrorMessage(m_document.id(), replaced, refused.text, u"单据保存"_s);
        throw;
    } catch (const DatabaseFault &fault) {
        m_session.WriteErrorMessage(m_document.id(), replaced, fault.text + fault.details, u"单据保存"_s);
        throw;
    }
}

// What a lost connection let somebody else change meanwhile isn't overwritten.
void SaveRoute::checkChangedAlone()
{
    const QString &replaced = m_document.replaced;
    const Values lock = ofDocument({ { u"number"_s, replaced } });
    if (!replaced.isEmpty()
        && m_database.run(u"select from tmp_dj_baohu where xgdjbh = :number and gzid = :gzid for update"_s, lock)
               .isEmpty())
        throw Refused(replaced
            + (m_definition.hasCommand(u"savecaogao"_s) ? u"已由别人修改，请保存草稿后重新提取单据核对"_s
                                                        : u"已由别人修改，请退出后重新打开，再修改一次"_s));
}

// Refusal 8 names goods that were judged as not to be sold (released_goods): whoever carries them doesn't decide that.
QString SaveRoute::storeSigned()
{
    try {
        return store();
    } catch (const Refused &refused) {
        if (refused.code != u"8")
            throw;
        needQualitySupervisor(m_clerk.window(), m_session, refused.text);
        m_database.run(u"select set_document_head(:gzid, jsonb_build_object('released', cast(:goods as text)))"_s,
            ofDocument({ { u"goods"_s, refused.text } }));
    }
    return store();
}

QString SaveRoute::store()
{
    QString number;
    std::optional<ChangedDocument> changed;
    if (!m_document.replaced.isEmpty())
        changed.emplace(m_session, m_definition.type(), m_document.replaced);
    m_database.transaction([&] {
        checkChangedAlone();
        const Values document = ofDocument({ { u"djlx"_s, m_definition.type() }, { u"fdbs"_s, m_session.branch().id },
            { u"mkbh"_s, Session::moduleCode() }, { u"djbh_tiqu"_s, m_document.source },
            { u"replaces"_s, m_document.replaced }, { u"reverses"_s, m_document.reversed } });
        const QList<Rows> stored = m_database.runTogether(
            { { u"select djbh from store_document(gzid => :gzid, djlx => :djlx, fdbs => :fdbs, mkbh => :mkbh, "
                "djbh_tiqu => :djbh_tiqu, replaces => :replaces, reverses => :reverses)"_s,
                  document },
                { u"update %1 c set savedas = r.djbh from dj_gzrec r where r.gzid = :gzid and c.plh = r.draft"_s.arg(
                      m_document.drafts()),
                    document } });
        number = stored.first().first().text(u"djbh");
    });
    if (changed)
        guarded(m_clerk.window(), [&] { changed->log(); }); // the document is stored
    else
        m_session.log(m_definition.title(), u"保存: "_s + number);
    return number;
}
