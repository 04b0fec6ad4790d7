#include "client/retail/bill/PayableBill.h"

#include "client/retail/bill/Tenders.h"
#include "platform/data/Json.h"
#include "platform/data/Rounding.h"

using namespace Qt::StringLiterals;

PayableBill::PayableBill(Database &database, const QString &serial, const QList<Query> &also)
    : head(database)
    , lines(database)
    , tenders(database)
{
    const Values bill{ { u"lshh"_s, serial } };
    const QList<Query> asked{ { u"select * from tmp_pos_mast where lshh = :lshh"_s, bill },
        { u"select * from tmp_pos_mxls where lshh = :lshh order by plh, RowID"_s, bill },
        { u"select j.*, z.kind from tmp_pos_jels j join zhbuzl z using (jsfsid) where j.lshh = :lshh order by j.RowID"_s,
            bill },
        { u"select z.* from tmp_pos_jels j join zhbuzl z using (jsfsid) where j.lshh = :lshh"_s, bill } };
    answers = database.runTogether(asked + also);
    head.open(asked[0], answers[0]);
    lines.open(asked[1], answers[1]);
    tenders.open(asked[2], answers[2]);
    ways = answers[3];
    answers = answers.sliced(asked.size());
}

double PayableBill::sum(QStringView column) const
{
    double sum = 0;
    for (int row = 0; row < lines.count(); ++row)
        sum += lines.valueAt(row, column).toDouble();
    return sum;
}

QString PayableBill::keep(const Values &totals)
{
    head.set(totals);
    head.post();
    QJsonObject said;
    for (const Values::Value &total : totals)
        said.insert(total.name, head.text(total.name));
    return asText(said);
}

Values PayableBill::paidWith(const Tenders &amounts)
{
    QJsonArray given;
    int count = 0;
    for (int row = 0; row < tenders.count(); ++row) {
        given += rowAsJson(tenders, row);
        count += tenders.valueAt(row, u"sshje").toDouble() != 0 || tenders.textAt(row, u"kind") == Tenders::cash;
    }
    const QString said
        = keep({ { u"shkje"_s, amounts.tendered() }, { u"sshje"_s, amounts.due() }, { u"zhaol"_s, amounts.change() },
            { u"moling"_s, amounts.roundOff() }, { u"yhje"_s, amounts.rebate() }, { u"ysje"_s, amounts.listed() },
            { u"zhkje"_s, rounded(amounts.listed() - amounts.due()) }, { u"jels_count"_s, count } });
    return { { u"lshh"_s, serial() }, { u"head"_s, said }, { u"tenders"_s, asText(given) } };
}
