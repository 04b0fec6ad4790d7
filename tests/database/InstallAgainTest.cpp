#include "platform/data/DatabaseInstaller.h"
#include "tests/support/TestShop.h"

#include <QtTest>

using namespace Qt::StringLiterals;

class InstallAgainTest : public QObject
{
    Q_OBJECT

private slots:
    void changesNothing();
};

// A shop's structure, and what each of its tables holds.
static QStringList picture(Database &database)
{
    QStringList lines;
    for (const Rows::Row row : database.run(uR"(
        select concat_ws(' ', 'column', table_name, column_name, data_type, numeric_scale, column_default) as line
        from information_schema.columns where table_schema = 'public'
        union all select indexdef from pg_indexes where schemaname = 'public'
        union all select concat_ws(' ', conrelid::regclass, conname, pg_get_constraintdef(oid))
                  from pg_constraint where connamespace = 'public'::regnamespace
        union all select concat_ws(' ', viewname, definition) from pg_views where schemaname = 'public'
        union all select concat_ws(' ', oid::regprocedure, md5(prosrc)) from pg_proc where pronamespace = 'public'::regnamespace
        union all select concat_ws(' ', tgrelid::regclass, tgname) from pg_trigger where not tgisinternal
        union all select concat_ws(' ', 'rows', relname, query_to_xml(format(
                      'select count(*), md5(string_agg(t::text, '','' order by t::text)) from %I t', relname), true, true, '')::text)
                  from pg_class where relkind = 'r' and relnamespace = 'public'::regnamespace and relname not like 'installed%'
        order by 1)"_s))
        lines += row.text(u"line");
    return lines;
}

void InstallAgainTest::changesNothing()
{
    TestShop shop;
    const QStringList before = picture(shop.database());
    QVERIFY(before.size() > 5000);

    // As if an older program had installed it.
    shop.database().run(u"update installed_program set fingerprint = 'older'"_s);
    DatabaseInstaller(shop.database(), QDir(u":/database"_s)).bringUpToDate();

    const QStringList after = picture(shop.database());
    for (const QString &line : before)
        QVERIFY2(after.contains(line), qPrintable(u"gone: "_s + line));
    for (const QString &line : after)
        QVERIFY2(before.contains(line), qPrintable(u"new: "_s + line));
}

QTEST_GUILESS_MAIN(InstallAgainTest)
#include "InstallAgainTest.moc"
