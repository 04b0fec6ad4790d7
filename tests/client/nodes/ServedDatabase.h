#pragma once

#include "exchange/parcel/Compression.h"
#include "exchange/parcel/Parcel.h"
#include "platform/data/Database.h"

using namespace Qt::StringLiterals;

// What the plug-in of a node does to its database.
class ServedDatabase
{
public:
    explicit ServedDatabase(const Connection &connection)
        : m_database(connection)
    {
    }

    TParcel answer(const TParcel &question)
    {
        TParcel reply{ { u"Successful"_s, true } };
        const QString table = question.text(u"TableName");
        switch (question.integer(u"TaskId")) {
        case 7:
            reply.set(u"Dataset"_s, tableOf(run(question)));
            break;
        case 14:
            reply.set(u"RecordsAffected"_s, run(question).affected());
            break;
        case 17:
            reply.set(u"StreamData"_s,
                m_database
                    .run(u"select %1 from %2 where %3"_s.arg(
                        question.text(u"BlobFieldName"), table, question.text(u"LocateCondition")))
                    .value(0, 0));
            break;
        case 28: {
            ParcelTable rows;
            question.GetCDSGoods(u"Dataset", rows);
            m_database.run(u"delete from %1 where %2"_s.arg(table, question.text(u"RemoveCondition")));
            for (const ParcelTable::Row row : rows)
                change(table, row, int(rows.columns().size()), 2);
            break;
        }
        case 36: {
            ParcelTable rows;
            question.GetCDSGoods(u"DeltaData", rows);
            const int state = int(rows.columns().size()) - 1;
            for (const ParcelTable::Row row : rows)
                change(table, row, state, row.value(state).toInt());
            break;
        }
        case 37: {
            const TParcel tasks = question.parcel(u"BatchTasks");
            m_database.transaction([&] {
                for (int i = 1; i <= question.integer(u"TaskCount"); ++i)
                    answer(tasks.parcel(u"Task%1"_s.arg(i)));
            });
            break;
        }
        default:
            return { { u"Successful"_s, false }, { u"RemoteError"_s, u"unknown task"_s } };
        }
        return reply;
    }

private:
    Rows run(const TParcel &question)
    {
        Values values;
        for (const TParcel names = question.parcel(u"Parameters"); const Goods &each : names)
            values.set(each.name, each.value());
        return m_database.run(question.text(u"Sql"), values);
    }

    static ParcelTable tableOf(const Rows &rows)
    {
        QList<ParcelTable::Column> columns;
        for (const QString &column : rows.columns())
            columns += { .name = column, .type = ftWideString };
        ParcelTable table(columns);
        for (const Rows::Row row : rows) {
            QVariantList all;
            for (int i = 0; i < columns.size(); ++i)
                all += row.text(columns.at(i).name);
            table.append(all);
        }
        return table;
    }

    void change(const QString &table, const ParcelTable::Row &row, int columns, int state)
    {
        Values values;
        QStringList names, marks;
        for (int i = 0; i < columns; ++i) {
            if (row.value(i).isNull())
                continue;
            names += row.table->columns().at(i).name;
            marks += u':' + names.last();
            values.set(names.last(), row.value(i));
        }
        const QString what = state == 2 ? u"insert into %1 (%2) values (%3)"_s
            : state == 3                ? u"delete from %1 where RowGuid = :RowGuid"_s
            : state == 1                ? u"update %1 set (%2) = (%3) where RowGuid = :RowGuid"_s
                                        : QString();
        if (!what.isEmpty())
            m_database.run(QString(what)
                               .replace(u"%1"_s, table)
                               .replace(u"%2"_s, names.join(u", "))
                               .replace(u"%3"_s, marks.join(u", ")),
                values);
    }

    Database m_database;
};

// Nothing when the task is for somebody else.
inline std::optional<TParcel> answerOf(const Connection &connection, const TParcel &task)
{
    TParcel question;
    if (task.integer(u"TaskId") != 53 || task.GetEncryptStringGoods(u"PluginId") != "RemoteUniDac"
        || !question.UnzipFromStream(task.GetBinaryGoods(u"InParcelStream")))
        return {};
    TParcel reply;
    try {
        reply = ServedDatabase(connection).answer(question);
    } catch (const DatabaseFault &fault) {
        reply = { { u"Successful"_s, false }, { u"RemoteError"_s, QString::fromUtf8(fault.what()) } };
    }
    return TParcel{ { u"ProcessResult"_s, true }, { u"OutParcelStream"_s, zipped(reply.SaveToStream()) } };
}

// Which of a node's databases is asked for.
inline QString databaseIn(const TParcel &task)
{
    TParcel question;
    question.UnzipFromStream(task.GetBinaryGoods(u"InParcelStream"));
    return question.text(u"DatabaseId");
}
