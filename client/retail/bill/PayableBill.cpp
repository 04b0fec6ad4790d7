#include "client/retail/bill/PayableBill.h"

using namespace Qt::StringLiterals;

PayableBill::PayableBill(Database &database, const QString &lshh)
    : head(database)
    , lines(database)
    , tenders(database)
{
    const Values bill{ { u"lshh"_s, lshh } };
    head.open(u"select * from tmp_pos_mast where lshh = :lshh"_s, bill);
    lines.open(u"select * from tmp_pos_mxls where lshh = :lshh order by plh, RowID"_s, bill);
    tenders.open(
        u"select j.*, z.kind from tmp_pos_jels j join zhbuzl z using (jsfsid) where j.lshh = :lshh order by j.RowID"_s,
        bill);
}

// In one statement, which a bound dataset would need two for.
void PayableBill::storeHead(Database &database, const Values &totals)
{
    head.set(totals);
    head.post();
    Values stored{ { u"lshh"_s, lshh() }, { u"idcardName"_s, head.text(u"idcardName") } }; // who owes it, perhaps
    QString columns = u"idcardName = :idcardName"_s;
    for (const Values::Value &total : totals) {
        stored.set(total.name, total.value);
        columns += u", %1 = :%1"_s.arg(total.name);
    }
    database.run(u"update tmp_pos_mast set %1 where lshh = :lshh"_s.arg(columns), stored);
}

double PayableBill::sum(QStringView column) const
{
    double sum = 0;
    for (int row = 0; row < lines.count(); ++row)
        sum += lines.valueAt(row, column).toDouble();
    return sum;
}

void closePrescription(Database &database, const PayableBill &bill)
{
    if (bill.head.text(u"chfdjbh").isEmpty())
        return;
    const bool goesOn = !bill.head.text(u"xiaoph_old").isEmpty() || !bill.head.text(u"lshh_hj").isEmpty();
    database.call(u"close_prescription"_s, { { u"lshh"_s, bill.lshh() }, { u"goes_on"_s, goesOn } });
}
