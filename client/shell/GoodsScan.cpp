#include "client/shell/GoodsScan.h"

#include "client/shell/Session.h"
#include "platform/widgets/FieldGroup.h"
#include "platform/widgets/Scans.h"

using namespace Qt::StringLiterals;

static const QString card = u"会员卡"_s, article = u"商品"_s;

static QString nameOf(Session &session, const QString &code)
{
    if (code.isEmpty()) // as the barcode of many articles is
        return {};
    return session.database()
        .run(uR"(
            select case when exists (select from Base_Info_Card where CardCode = upper(:code) or PhoneNumber = :code) then :card
                        when exists (select from spkfk where :code in (sptm, spbh)) then :article else '' end as name)"_s,
            { { u"code"_s, code }, { u"card"_s, card }, { u"article"_s, article } })
        .first()
        .text(u"name");
}

void takeGoodsScans(QWidget *window, Session &session, const std::function<void(const QString &barcode)> &add,
    const std::function<bool()> &mayAdd, const std::function<bool(const QString &code)> &knows)
{
    takeKnownScans(window, add, [&session, mayAdd, knows](const QString &code) {
        if (knows && knows(code))
            return true;
        return mayAdd()
            && !session.database()
                    .run(u"select from spkfk where sptm = :code limit 1"_s, { { u"code"_s, code } })
                    .isEmpty();
    });
}

bool isCard(Session &session, const QString &code) { return nameOf(session, code) == card; }

bool isArticle(Session &session, const QString &code) { return nameOf(session, code) == article; }

void acceptBarcodes(const FieldGroup &fields)
{
    for (const QStringView name : { u"sptm", u"cpbs" })
        if (Field *const field = fields.field(name))
            acceptScans(field->widget());
}

void nameCodes(QWidget *window, Session &session)
{
    nameScans(window, [&session](const QString &code) { return nameOf(session, code); });
}
