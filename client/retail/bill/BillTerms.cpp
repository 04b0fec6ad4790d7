#include "client/retail/bill/BillTerms.h"

#include "client/promotions/kinds/PromotionKind.h"
#include "client/retail/bill/RetailProfile.h"
#include "client/shell/Session.h"
#include "platform/data/Json.h"

using namespace Qt::StringLiterals;

namespace {

// Sales that older programs have made keep promotions whose time was over, too, and which hid all but those for a time.
bool isOver(const QJsonValue &promotion, const QString &time)
{
    const QString until = promotion[u"until"].toString();
    return promotion[u"kind"].toInt() == TimeLimited && !until.isEmpty()
        && (time < promotion[u"from"].toString() || time > until);
}

// In the order of their fields.
Article articleOf(const QJsonValue &said, const QString &time)
{
    const auto number = [](const QJsonValue &of, const QString &name) { return of[name].toDouble(); };
    Article article{ number(said, u"list"_s), number(said, u"member"_s), number(said, u"day"_s),
        said[u"joinsCardRate"].toBool(), said[u"isSpecial"].toBool(), said[u"isHerb"].toBool() };
    bool isHidden = false;
    for (const QJsonValue &each : said[u"promotions"].toArray()) {
        isHidden = isHidden || isOver(each, time);
        if (!isHidden || (each[u"kind"].toInt() == TimeLimited && !isOver(each, time)))
            article.promotions += { each[u"kind"].toInt(), number(each, u"price"_s), number(each, u"quantity"_s),
                number(each, u"amount"_s), number(each, u"gift"_s), number(each, u"rate"_s), each[u"name"].toString() };
    }
    for (const QJsonValue &each : said[u"limits"].toArray())
        (each[u"cxts"].toInt() > 0 ? article.daysLimit : article.dayLimit) = Limit{ each[u"cxts"].toInt(),
            number(each, u"quantity"_s), number(each, u"cxjg"_s), number(each, u"bought"_s), each[u"last"].toString() };
    const QVariantMap bundles = said[u"bundles"].toObject().toVariantMap();
    for (auto bundle = bundles.begin(); bundle != bundles.end(); ++bundle)
        for (const QVariantMap parts = bundle->toMap(); const QString &part : parts.keys())
            article.bundles[bundle.key()][part]
                = { parts[part].toMap()[u"pieces"_s].toDouble(), parts[part].toMap()[u"price"_s].toDouble() };
    if (said.toObject().contains(u"most"))
        article.most = number(said, u"most"_s);
    if (said.toObject().contains(u"rebatedFrom"))
        article.rebatedFrom = number(said, u"rebatedFrom"_s);
    return article;
}

} // namespace

BillTerms::BillTerms(const Session &session, const RetailProfile &profile)
    : m_session(session)
    , m_said{ { u"givesPartsOfGifts"_s, profile.givesPartsOfGifts } }
{
}

void BillTerms::begin()
{
    forget();
    m_said.remove(u"time");
}

void BillTerms::forget()
{
    m_said.remove(u"articles");
    m_isRead = false;
}

Query BillTerms::offers(const QString &articles, const Buyer &buyer, const Values &more) const
{
    const bool hasLevels = m_session.isOn(u"零售控制"_s, u"启用会员等级对应等级会员价"_s);
    Values values = more;
    values.set({ { u"card"_s, buyer.cardId },
        { u"level"_s, hasLevels ? buyer.level.section(u'@', 1, 1).trimmed() : QString() },
        { u"day"_s, m_session.today() }, { u"time"_s, m_said[u"time"].toString() },
        { u"fdbs"_s, m_session.branch().id } });
    return {
        u"select cast(till_offers(%1, :card, :level, :time, :fdbs) as text) as said, cast(large_bills(:day, :fdbs) as text) as rewards"_s
            .arg(articles),
        values
    };
}

void BillTerms::hear(const Rows &said)
{
    QJsonObject known = m_said.take(u"articles").toObject();
    const QJsonObject news = QJsonDocument::fromJson(said.first().text(u"said").toUtf8()).object();
    for (auto article = news.begin(); article != news.end(); ++article)
        if (!known.contains(article.key())) {
            known[article.key()] = *article;
            m_terms.articles[article.key()] = articleOf(*article, m_said[u"time"].toString());
        }
    m_said[u"articles"] = known;
    const QJsonArray largeBills = QJsonDocument::fromJson(said.first().text(u"rewards").toUtf8()).array();
    m_isRead = m_isRead && largeBills == m_said[u"largeBills"].toArray();
    m_said[u"largeBills"] = largeBills;
}

Query BillTerms::offersOf(const QString &code, const Buyer &buyer) const
{
    return offers(u"goods_of_code(:code)"_s, buyer, { { u"code"_s, code } });
}

void BillTerms::know(const QSet<QString> &articles, const Buyer &buyer)
{
    const int edition // neither part goes back
        = int(m_session.now().date().toJulianDay()) + m_session.database().notices(u"remembered"_s);
    const bool hasChanged = std::exchange(m_edition, edition) != edition;
    if (hasChanged && !std::exchange(m_hasChanged, true))
        m_before = m_terms;
    const bool lowestWins = m_session.isOn(u"零售控制"_s, u"会员日折扣价高于会员价使用会员价"_s);
    if (hasChanged || buyer != m_terms.buyer || lowestWins != m_terms.lowestMemberPriceWins)
        forget();
    if (hasChanged || !m_said.contains(u"time"))
        m_said[u"time"] = m_session.now().toString(u"yyyy-MM-ddHH:mm:ss"_s);
    if (!m_isRead) {
        m_said[u"buyer"]
            = QJsonObject{ { u"card"_s, buyer.cardId }, { u"rate"_s, buyer.rate }, { u"level"_s, buyer.level },
                  { u"doctorRate"_s, buyer.doctorRate ? QJsonValue(*buyer.doctorRate) : QJsonValue() } };
        m_said[u"lowestMemberPriceWins"] = lowestWins;
    }
    const QJsonObject known = m_said[u"articles"].toObject();
    QJsonArray unknown;
    for (const QString &article : articles)
        if (!known.contains(article))
            unknown += article;
    if (!unknown.isEmpty()) {
        const Query asked = offers(u"array(select jsonb_array_elements_text(cast(:articles as jsonb)))"_s, buyer,
            { { u"articles"_s, asText(unknown) } });
        hear(m_session.database().run(asked.sql, asked.values));
    }
    if (!std::exchange(m_isRead, true))
        m_terms = read(m_said);
}

QString BillTerms::kept(const BillPrice &bill) const
{
    QJsonObject kept = m_said;
    QJsonArray rebates;
    for (const Rebate &each : bill.rebates)
        rebates += QJsonObject{ { u"youxj"_s, each.priority }, { u"money"_s, each.money }, { u"remark"_s, each.text } };
    kept[u"rebates"] = rebates;
    const auto isOffered = [](const Priced &line) {
        return promotionKind(line.kind).kind != ListPrice || line.limited != 0 || line.isMade;
    };
    const bool isPlain = rebates.isEmpty() && bill.gifts.isEmpty() && std::ranges::none_of(bill.lines, isOffered);
    return isPlain ? QString() : asText(kept);
}

Terms BillTerms::read(const QJsonObject &said)
{
    const QJsonObject who = said[u"buyer"].toObject();
    Terms terms{ .buyer
        = { .cardId = who[u"card"].toString(), .rate = who[u"rate"].toDouble(), .level = who[u"level"].toString() },
        .lowestMemberPriceWins = said[u"lowestMemberPriceWins"].toBool(),
        .givesPartsOfGifts = said[u"givesPartsOfGifts"].toBool() };
    if (who[u"doctorRate"].isDouble())
        terms.buyer.doctorRate = who[u"doctorRate"].toDouble();
    const QJsonObject articles = said[u"articles"].toObject();
    for (auto article = articles.begin(); article != articles.end(); ++article)
        terms.articles[article.key()] = articleOf(*article, said[u"time"].toString());
    for (const QJsonValue &each : said[u"largeBills"].toArray())
        terms.largeBills += { each[u"priority"].toInt(), each[u"name"].toString(), each[u"reached"].toDouble(),
            each[u"off"].toDouble(), each[u"rate"].toDouble() };
    return terms;
}
