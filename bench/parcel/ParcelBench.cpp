// Packs and reads parcels with a table of 10,000 rows, beside a plain copy of the same bytes.

#include "exchange/parcel/MemTable.h"
#include "exchange/parcel/Parcel.h"

#include <QElapsedTimer>
#include <algorithm>
#include <cstdio>
#include <functional>

using namespace Qt::StringLiterals;

constexpr int RowCount = 10'000;

// The middle one of many runs, in microseconds.
static double measured(const std::function<void()> &work)
{
    QList<qint64> times;
    for (int run = 0; run < 201; ++run) {
        QElapsedTimer timer;
        timer.start();
        work();
        times.append(timer.nsecsElapsed());
    }
    std::ranges::sort(times);
    return times[times.size() / 2] / 1000.0;
}

static void print(const char *what, double time, double copy)
{
    std::printf("  %-34s %8.0f us   %5.2f times the speed of copying\n", what, time, copy / time);
}

static void report(const char *name, const TParcel &packed, const std::function<TParcel()> &pack,
    const std::function<qint64(const TParcel &)> &open)
{
    const QByteArray form = packed.SaveToStream();
    const double copy = measured([&] { QByteArray(form.constData(), form.size()); });
    std::printf("%s, %d rows, %lld bytes; a copy takes %.0f us\n", name, RowCount, qint64(form.size()), copy);
    print("pack: table to bytes", measured([&] { pack().SaveToStream(); }), copy);
    print("read: bytes to table", measured([&] {
        TParcel parcel;
        if (!parcel.LoadFromStream(form) || open(parcel) != RowCount)
            std::abort();
    }),
        copy);
}

static QVariantList goods(int number)
{
    return { u"SPH%1"_s.arg(number, 8, 10, QChar(u'0')), u"阿莫西林胶囊"_s, u"0.25g*24粒"_s, u"华北制药"_s, u"盒"_s,
        number, number * 0.01, QDate(2024, 1, 1).addDays(number % 700), true, u"国药准字H13020726"_s };
}

static const QList<ParcelTable::Column> Columns{ { u"spid"_s, ftString, 11 }, { u"spmch"_s, ftString, 60 },
    { u"shpgg"_s, ftString, 40 }, { u"shpchd"_s, ftString, 40 }, { u"dw"_s, ftString, 8 }, { u"kcshl"_s, ftInteger },
    { u"lshj"_s, ftFloat }, { u"sxrq"_s, ftDate }, { u"beactive"_s, ftBoolean }, { u"pizhwh"_s, ftString, 40 } };

int main()
{
    ParcelTable table(Columns);
    const double filling = measured([&] {
        table = ParcelTable(Columns);
        for (int i = 0; i < RowCount; ++i)
            table.append(goods(i));
    });
    const TParcel parcel{ { u"rows"_s, table } };
    report(
        "dataset", parcel,
        [&] {
            return TParcel{ { u"rows"_s, table } };
        },
        [](const TParcel &parcel) { return parcel.table(u"rows").count(); });
    const double walking = measured([&] {
        qint64 letters = 0;
        for (const auto row : table)
            for (int i = 0; i < Columns.size(); ++i)
                letters += row.value(i).toString().size();
        if (letters == 0)
            std::abort();
    });
    std::printf("  filling it from values %.0f us, reading every value as text %.0f us\n", filling, walking);

    TMemTable records;
    for (const ParcelTable::Column &column : Columns)
        records.AddFieldDef(column.name, column.type, column.size);
    records.Open();
    for (int i = 0; i < RowCount; ++i) {
        records.Append();
        for (int field = 0; field < Columns.size(); ++field)
            records.setValue(field, goods(i)[field]);
        records.Post();
    }
    const auto pack = [&] {
        TParcel parcel;
        parcel.PutMTabGoods(u"rows"_s, records);
        return parcel;
    };
    report("memory table", pack(), pack, [](const TParcel &parcel) {
        TMemTable table;
        return parcel.GetMTabGoods(u"rows", table) ? table.RecordCount() : 0;
    });
}
