/*
 * Tries the editable row set and the rounding function, the former against a running PostgreSQL
 * server. Each test gets new tables with the same three goods and a new Dataset, so hooks, sorting
 * and filters don't carry over. A change opens the current row for editing, posting or leaving the
 * row writes it, and a second connection looks at the table or changes it behind the Dataset's
 * back. The tests thus compare what the Dataset shows, what is stored and which exception lies
 * between them.
 */
#include "platform/data/Dataset.h"
#include "platform/data/Rounding.h"
#include "tests/support/TestShop.h"

#include <QSignalSpy>
#include <QTest>

using namespace Qt::StringLiterals;

// Three goods, a maker beside them, and another clerk who works on the same rows.
class DatasetTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void init();

    void readsAsPeopleDo();
    void walksAndFinds();
    void storesOneRow();
    void newRowTakesWhatTheDatabaseGives();
    void untouchedNewRowGoesAgain();
    void refusalKeepsTheRowOpen();
    void hookMayCancelThePost();
    void typedValues_data();
    void typedValues();
    void secondOfTwoUsersIsTold();
    void answerThatWasLost();
    void columnsOfOthersMeetWithoutQuarrel();
    void joinWritesToItsTable();
    void neverChangesTwoRows();
    void bufferIsWrittenWholeOrNotAtAll();
    void sortsAndFiltersWhatIsRead();
    void refreshKeepsTheRow();
    void refreshesOneRow();
    void followsWhatOthersHaveChanged();
    void firstRowTakesValuesAndDefaults();
    void copiesRowsByName();
    void rounds_data();
    void rounds();

private:
    QStringList column(const Dataset &data, QStringView name);
    QString stored(const QString &sql) { return m_shop->database().run(sql).first().text(u"it"); }

    std::unique_ptr<TestShop> m_shop;
    std::unique_ptr<Database> m_other;
    std::unique_ptr<Dataset> m_goods;
};

void DatasetTest::initTestCase()
{
    m_shop = std::make_unique<TestShop>(u"template1"_s);
    m_other = std::make_unique<Database>(m_shop->connection());
    // Lets a column's own type refuse a value with a message for the user, by way of the check on
    // the domain. Being strict, the function gives null for null, so an empty cost passes.
    m_shop->database().runScript(R"(
        create function refuse(why text, what numeric) returns boolean language plpgsql immutable strict as
            $$ begin raise exception using errcode = 'RF001', message = why, detail = '1'; end $$;
        create domain cost as numeric check (value >= 0 or refuse('less than nothing', value)))");
}

void DatasetTest::init()
{
    // Creating the tables anew also starts the ids at 1 again, which tests rely on. The trigger
    // fills "changed" on the server, so a test can see whether the Dataset reads back what it
    // didn't set itself. The long price is rounded to 12345678.9012, the twelve digits the column
    // can hold.
    m_shop->database().runScript(R"(
        drop table if exists goods, makers;
        create table makers (maker_id int primary key, name text);
        create table goods (id int generated always as identity primary key, code text not null, name text,
            price numeric(12,4) not null default 1, stock int, maker_id int, born date, changed text,
            paid cost);
        create or replace function note() returns trigger language plpgsql as
            $$ begin new.changed := new.code || '/' || new.price; return new; end $$;
        create trigger note before insert or update on goods for each row execute function note();
        insert into makers values (1, '安和'), (2, '北岭');
        insert into goods (code, name, price, stock, maker_id) values
            ('0102', '布洛芬', 12.8, 10, 2), ('0101', '阿莫西林', 123456789012.1234 / 10000, 5, 1), ('0103', null, 3.5, null, 1);
    )");
    m_goods = std::make_unique<Dataset>(m_shop->database());
    // Names the table that posts and removals write to; the query alone only reads.
    m_goods->setTarget(u"goods"_s);
    m_goods->open(u"select * from goods order by id"_s);
}

QStringList DatasetTest::column(const Dataset &data, QStringView name)
{
    QStringList texts;
    for (int row = 0; row < data.count(); ++row)
        texts += data.textAt(row, name);
    return texts;
}

void DatasetTest::readsAsPeopleDo()
{
    // Names are found in any case, and the zeros that the column type adds to 12.8000 are not
    // shown.
    QCOMPARE(m_goods->text(u"PRICE"), u"12.8"_s);
    QCOMPARE(m_goods->number(u"price"), 12.8);
    // An unknown column reads as empty text instead of failing. A null gives empty text or 0, so
    // only value() tells it from a real 0.
    QCOMPARE(m_goods->text(u"nowhere"), QString());
    m_goods->last();
    QCOMPARE(m_goods->text(u"name"), QString());
    QCOMPARE(m_goods->integer(u"stock"), 0);
    QCOMPARE(m_goods->value(u"stock"), QVariant());
}

void DatasetTest::walksAndFinds()
{
    QStringList codes;
    for (m_goods->first(); !m_goods->atEnd(); m_goods->next())
        codes += m_goods->text(u"code");
    QCOMPARE(codes, (QStringList{ u"0102"_s, u"0101"_s, u"0103"_s }));

    // All the given values must match. A search without success leaves the current row where it
    // was.
    QVERIFY(m_goods->locate({ { u"Code"_s, u"0101"_s }, { u"price"_s, u"12345678.9012"_s } }));
    QCOMPARE(m_goods->currentRow(), 1);
    QVERIFY(!m_goods->locate({ { u"code"_s, u"0109"_s } }));
    QCOMPARE(m_goods->currentRow(), 1);

    QSignalSpy moves(m_goods.get(), &Dataset::currentRowChanged);
    // Each change is posted as the walk leaves its row. The null stock counts as 0 and becomes 1,
    // and afterwards the row that was current is current again.
    m_goods->eachRow([&] { m_goods->set(u"stock", m_goods->integer(u"stock") + 1); });
    QCOMPARE(moves.count(), 1); // for the fields, when all is done
    QCOMPARE(moves.first().first().toInt(), 1);
    QCOMPARE(stored(u"select string_agg(cast(stock as text), ' ' order by id) it from goods"_s), u"11 6 1"_s);

    m_goods->open(u"select * from goods where false"_s);
    // Without rows there is no current row, so loops that run until atEnd() do nothing.
    QVERIFY(m_goods->atEnd());
    QCOMPARE(m_goods->currentRow(), -1);
}

void DatasetTest::storesOneRow()
{
    m_goods->moveTo(1);
    // Setting a value opens the row by itself. The sum on the server is still 10 + 5 until the row
    // is left.
    m_goods->set(u"stock", 7);
    QCOMPARE(m_goods->state(), Dataset::State::Edit);
    QCOMPARE(stored(u"select cast(sum(stock) as text) it from goods"_s), u"15"_s);
    // Moving on posts the row. Only the changed column is new, and the long price keeps all its
    // digits.
    m_goods->next();
    QCOMPARE(m_goods->state(), Dataset::State::Browse);
    QCOMPARE(stored(u"select string_agg(stock || '/' || price, ' ' order by id) it from goods"_s),
        u"10/12.8000 7/12345678.9012"_s);

    m_goods->set(u"name", u"x"_s);
    m_goods->cancel();
    QCOMPARE(m_goods->value(u"name"), QVariant());
    m_goods->remove();
    // Removing the last of three rows makes the one before it current.
    QCOMPARE(m_goods->currentRow(), 1);
    QCOMPARE(stored(u"select count(*) it from goods"_s), u"2"_s);
}

void DatasetTest::newRowTakesWhatTheDatabaseGives()
{
    // What the hook fills in doesn't count as touched; only what comes after it does.
    m_goods->onNewRow = [this] { m_goods->set(u"maker_id", 2); };
    m_goods->append();
    QVERIFY(!m_goods->isTouched());
    m_goods->set(u"code", u"0104"_s);
    // An empty text for a date is stored as null, since no date could be made of it.
    m_goods->set(u"born", u""_s);
    m_goods->post();
    // Id, default price and the trigger's text come back with the post, without reading the table
    // again.
    QCOMPARE(m_goods->integer(u"id"), 4);
    QCOMPARE(m_goods->text(u"changed"), u"0104/1.0000"_s);
    // Empty means 0 here, because null is not allowed in this column.
    m_goods->set(u"price", u""_s); // the column must have a value
    m_goods->post();
    QCOMPARE(m_goods->text(u"changed"), u"0104/0.0000"_s);
    QCOMPARE(
        stored(u"select maker_id || coalesce(cast(born as text), '-') it from goods where code = '0104'"_s), u"2-"_s);
}

void DatasetTest::untouchedNewRowGoesAgain()
{
    m_goods->moveTo(1);
    m_goods->onNewRow = [this] { m_goods->set(u"code", u"new"_s); };
    m_goods->append();
    // The first new row was never touched, so it makes way for the second: three goods and one new
    // row. Moving away drops that one as well.
    m_goods->append();
    QCOMPARE(m_goods->count(), 4);
    m_goods->moveTo(0);
    QCOMPARE(m_goods->count(), 3);
    m_goods->append();
    m_goods->cancel();
    // Cancelling a new row returns to the row that was current before it.
    QCOMPARE(m_goods->currentRow(), 0);

    // A hook that throws must not leave half a row behind, so the count, the current row and the
    // state are as before.
    m_goods->onNewRow = [] { throw Refused(); };
    QVERIFY_THROWS_EXCEPTION(Refused, m_goods->append());
    QCOMPARE(m_goods->count(), 3);
    QCOMPARE(m_goods->currentRow(), 0);
    QCOMPARE(m_goods->state(), Dataset::State::Browse);
}

void DatasetTest::refusalKeepsTheRowOpen()
{
    m_goods->beforePost = [this] {
        if (m_goods->integer(u"stock") < 0)
            throw Refused(u"库存不能为负数"_s);
    };
    m_goods->set(u"stock", -1);
    // Moving, appending and sorting all have to post the open row first. As that is refused, none
    // of them may happen, and the typed value stays for correction.
    QVERIFY_THROWS_EXCEPTION(Refused, m_goods->moveTo(2));
    QVERIFY_THROWS_EXCEPTION(Refused, m_goods->append());
    QVERIFY_THROWS_EXCEPTION(Refused, m_goods->sortBy({ { u"code"_s } }));
    QCOMPARE(m_goods->currentRow(), 0);
    QCOMPARE(m_goods->count(), 3);
    QCOMPARE(m_goods->integer(u"stock"), -1);

    m_goods->set(u"stock", 3);
    // Too large for an int column, whose limit is 2147483647. A refusal by the server has to leave
    // the row open just as one by the hook does.
    m_goods->set(u"maker_id", u"99999999999"_s); // the server refuses it
    QVERIFY_THROWS_EXCEPTION(DatabaseFault, m_goods->post());
    QCOMPARE(m_goods->state(), Dataset::State::Edit);
    m_goods->set(u"maker_id", 1);
    m_goods->post();
    QCOMPARE(stored(u"select stock it from goods where code = '0102'"_s), u"3"_s);
}

void DatasetTest::hookMayCancelThePost()
{
    int stored = 0;
    m_goods->afterPost = [&] { ++stored; };
    // The row is gone when the hook returns, so the post has to stop there: nothing is inserted
    // and afterPost isn't called.
    m_goods->beforePost = [this] { m_goods->cancel(); };
    m_goods->append();
    m_goods->set(u"code", u"0109"_s);
    m_goods->post();
    QCOMPARE(m_goods->count(), 3);
    QCOMPARE(stored, 0);
}

void DatasetTest::typedValues_data()
{
    QTest::addColumn<QString>("column");
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("taken"); // nothing: refused

    QTest::newRow("number") << u"price"_s << u"12.5"_s << u"12.5"_s;
    QTest::newRow("wide digits") << u"price"_s << u" １２．５０"_s << u"12.5"_s;
    // Has 18 digits, more than a double keeps, so it must travel as text. The value is only
    // entered and not posted, as the column itself couldn't hold it.
    QTest::newRow("more digits than a double has")
        << u"price"_s << u"12345678901234.5678"_s << u"12345678901234.5678"_s;
    QTest::newRow("no number") << u"price"_s << u"12,5"_s << QString();
    QTest::newRow("infinite") << u"price"_s << u"inf"_s << QString();
    // A negative number is forbidden by the column's domain alone, so the type of the column has
    // to be asked and not just whether this is a number.
    QTest::newRow("not what the column takes") << u"paid"_s << u"-5"_s << QString();
    QTest::newRow("part of a box") << u"stock"_s << u"1.5"_s << QString();
    QTest::newRow("text stays as it is") << u"code"_s << u"0012.50"_s << u"0012.50"_s;
    QTest::newRow("rewritten by the hook") << u"name"_s << u"abc"_s << u"ABC"_s;
    QTest::newRow("reckoned with by the hook") << u"paid"_s << u"１,２００"_s << u"1200"_s;
    QTest::newRow("stored by the hook itself") << u"changed"_s << u"x"_s << u"taken over"_s;
}

void DatasetTest::typedValues()
{
    QFETCH(QString, column);
    QFETCH(QString, typed);
    QFETCH(QString, taken);
    // The hook gives back the value to take, or nothing when it has set the row itself. Columns it
    // has no interest in must be returned as they were typed.
    m_goods->onTyped = [this](const QString &column, const QVariant &typed) -> std::optional<QVariant> {
        if (column == u"name")
            return typed.toString().toUpper();
        if (column == u"paid")
            return typed.toDouble();
        if (column != u"changed")
            return typed;
        m_goods->set(u"changed", u"taken over"_s);
        return {};
    };
    if (taken.isNull()) {
        QVERIFY_THROWS_EXCEPTION(Refused, m_goods->enter(column, typed));
        // A refused entry leaves the row as if nothing had been typed.
        QVERIFY(!m_goods->isTouched());
    } else {
        m_goods->enter(column, typed);
        QCOMPARE(m_goods->text(column), taken);
    }
}

void DatasetTest::secondOfTwoUsersIsTold()
{
    const int stock = m_goods->integer(u"stock");
    // Stock is set to the value it already has, and that still counts as set. The second post
    // therefore writes 10 over the other user's 99.
    m_goods->set({ { u"price"_s, 20 }, { u"stock"_s, stock } }); // one follows from the other
    m_other->run(u"update goods set price = 30, stock = 99, name = '布洛芬片' where code = '0102'"_s);
    // The first post writes nothing and throws, but it reads the row anew. Columns that were not
    // set take the other user's values, and the next post is measured against those.
    QVERIFY_THROWS_EXCEPTION(RowChanged, m_goods->post());
    QCOMPARE(stored(u"select price it from goods where code = '0102'"_s), u"30"_s);
    QCOMPARE(m_goods->number(u"price"), 20.0); // what was typed stays, the rest is new
    QCOMPARE(m_goods->text(u"name"), u"布洛芬片"_s);

    m_goods->post(); // now knowingly
    QCOMPARE(
        stored(u"select trim_scale(price) || '/' || stock it from goods where code = '0102'"_s), u"20/%1"_s.arg(stock));

    // A row that was deleted can't be updated. The edit stays open, so what was typed isn't lost.
    m_goods->set(u"price", 21);
    m_other->run(u"delete from goods where code = '0102'"_s);
    QVERIFY_THROWS_EXCEPTION(Refused, m_goods->post());
    QCOMPARE(m_goods->state(), Dataset::State::Edit);
}

// The server has stored it, and the user, who can't know, posts once more: no other user is to blame.
void DatasetTest::answerThatWasLost()
{
    m_goods->set(u"price", 20);
    // Stands in for the user's own earlier post. The stored 20.00 has to count as equal to 20, so
    // the values are compared as numbers and not as text.
    m_other->run(u"update goods set price = 20.00 where code = '0102'"_s);
    QVERIFY_THROWS_EXCEPTION(
        ConnectionLost, m_shop->database().run(u"select pg_terminate_backend(pg_backend_pid())"_s));
    m_goods->post();
    QCOMPARE(m_goods->state(), Dataset::State::Browse);

    m_goods->set(u"price", 21);
    // The stored value is neither the old one nor the wanted 21, so this time somebody else did
    // change it.
    m_other->run(u"update goods set price = 22 where code = '0102'"_s);
    QVERIFY_THROWS_EXCEPTION(RowChanged, m_goods->post());
}

// Though each post sets the same column, and what it sets follows from what others may have changed.
void DatasetTest::columnsOfOthersMeetWithoutQuarrel()
{
    // Run with the old stock of 10 this gives "10 x", just what the other user stored. The
    // expected "99 x" shows that the hook runs again once the row has been read anew.
    m_goods->beforePost = [this] { m_goods->set(u"name", u"%1 x"_s.arg(m_goods->integer(u"stock"))); };
    m_other->run(u"update goods set stock = 99, name = '10 x' where code = '0102'"_s);
    m_goods->set(u"price", 20);
    m_goods->post();
    QCOMPARE(stored(u"select name || trim_scale(price) it from goods where stock = 99"_s), u"99 x20"_s);
}

void DatasetTest::joinWritesToItsTable()
{
    m_goods->open(
        u"select m.name, g.code as goods_code, g.price * 2 as double_price, m.maker_id, g.id, g.name as title "
        "from makers m join goods g using (maker_id) order by g.id"_s);
    // Both tables have a name, and this one was read from makers. It must not end up in goods,
    // while goods_code and title go to the columns they were read from, code and name.
    m_goods->set(u"name", u"not of this table"_s);
    m_goods->set(u"goods_code", u"0199"_s);
    m_goods->set(u"title", u"新名"_s);
    m_goods->post();
    QCOMPARE(stored(u"select code || name it from goods order by id"_s), u"0199新名"_s);
    QCOMPARE(stored(u"select string_agg(name, ' ' order by maker_id) it from makers"_s), u"安和 北岭"_s);

    // The stock shown here is calculated, though it bears the name of a real column. Posting a
    // change to it fails instead of writing a value that may mean something else.
    m_goods->open(u"select id, code, nullif(stock, 0) as stock from goods order by id"_s);
    m_goods->set(u"stock", 7);
    QVERIFY_THROWS_EXCEPTION(DatabaseFault, m_goods->post());
}

void DatasetTest::neverChangesTwoRows()
{
    // Two of the goods share maker 1, so this key doesn't single out a row. An update or delete
    // that hits both must fail and be taken back.
    m_goods->setTarget(u"goods"_s, { u"maker_id"_s });
    m_goods->last();
    m_goods->set(u"name", u"x"_s);
    // Makes the old name null in all rows, so that comparing old values can't tell the two goods
    // apart either. A count of 0 names then proves that nothing was written.
    m_other->run(u"update goods set name = null"_s);
    QVERIFY_THROWS_EXCEPTION(DatabaseFault, m_goods->post());
    QCOMPARE(stored(u"select count(name) it from goods"_s), u"0"_s);
    m_goods->cancel();
    QVERIFY_THROWS_EXCEPTION(DatabaseFault, m_goods->remove());
    QCOMPARE(stored(u"select count(*) it from goods"_s), u"3"_s);
}

void DatasetTest::bufferIsWrittenWholeOrNotAtAll()
{
    // From here on posts and removals only gather in memory, so the sum on the server stays 15
    // until applyChanges().
    m_goods->setBuffered(true);
    m_goods->set(u"stock", 1);
    m_goods->moveTo(1);
    m_goods->remove();
    m_goods->append();
    m_goods->set(u"code", u"0105"_s);
    m_goods->post();
    QCOMPARE(stored(u"select sum(stock) it from goods"_s), u"15"_s);

    m_other->run(u"update goods set stock = 50 where code = '0102'"_s);
    // One conflict stops the whole batch: the removal and the new row are not stored either, which
    // leaves 3 rows and 50 + 5 = 55. The row in conflict becomes the current one.
    QVERIFY_THROWS_EXCEPTION(RowChanged, m_goods->applyChanges());
    QCOMPARE(stored(u"select count(*) || '/' || sum(stock) it from goods"_s), u"3/55"_s);
    QCOMPARE(m_goods->text(u"code"), u"0102"_s); // the row to look at

    m_goods->applyChanges();
    QVERIFY(!m_goods->hasChanges());
    // Stock 1 was kept for 0102, 0101 is gone, and a missing stock reads as 0, hence the digit
    // after each code.
    QCOMPARE(stored(u"select string_agg(code || coalesce(stock, 0), ' ' order by id) it from goods"_s),
        u"01021 01030 01050"_s);
    m_goods->last();
    // Compared with the highest id and not with 4, because the attempt that was taken back may
    // have used up a number.
    QCOMPARE(m_goods->text(u"id"), stored(u"select max(id) it from goods"_s));
}

void DatasetTest::sortsAndFiltersWhatIsRead()
{
    // Views keep such an index, so it has to follow its row through sorting and become invalid
    // when a filter hides the row.
    const QPersistentModelIndex marked = m_goods->index(0, 1);
    m_goods->sortBy({ { u"name"_s } });
    // Nulls come first. The names stand in order of pronunciation, since by character code the
    // last two would change places.
    QCOMPARE(column(*m_goods, u"name"), (QStringList{ QString(), u"阿莫西林"_s, u"布洛芬"_s }));
    QCOMPARE(m_goods->text(u"code"), u"0102"_s); // still the current row
    QCOMPARE(marked.row(), 2);
    m_goods->sortBy({ { u"maker_id"_s }, { u"price"_s, Qt::DescendingOrder } });
    // Both goods of maker 1 come first, the dearer one ahead of the other because price runs
    // downwards.
    QCOMPARE(column(*m_goods, u"code"), (QStringList{ u"0101"_s, u"0103"_s, u"0102"_s }));

    m_goods->setFilterText(u"010"_s, { u"code"_s, u"name"_s });
    m_goods->setFilterText(u"莫"_s, { u"name"_s });
    QCOMPARE(column(*m_goods, u"code"), QStringList{ u"0101"_s });
    QVERIFY(!marked.isValid());
    m_goods->set(u"name", u"阿司匹林"_s);
    m_goods->reopen(); // unstored, so it finds the row again
    QCOMPARE(m_goods->count(), 1);
    m_goods->setFilterText({}, { u"name"_s });
    // The filter gets a row number among all rows read, shown or not, so it must ask
    // sourceValue(). The price of over twelve million drops out.
    m_goods->setFilter([this](int row) { return m_goods->sourceValue(row, u"price").toDouble() < 100; });
    QCOMPARE(column(*m_goods, u"code"), (QStringList{ u"0103"_s, u"0102"_s }));
    // Without a filter and a sort order the rows return to the order in which they were read.
    m_goods->setFilter({});
    m_goods->sortBy({});
    QCOMPARE(column(*m_goods, u"code"), (QStringList{ u"0102"_s, u"0101"_s, u"0103"_s }));
}

void DatasetTest::refreshKeepsTheRow()
{
    m_goods->moveTo(1);
    m_goods->set(u"stock", 8);
    // With this row gone, 0101 moves from place 1 to place 0. The refresh has to find it by its
    // key and keep the unstored stock of 8.
    m_other->run(u"delete from goods where code = '0102'"_s);
    m_goods->refresh();
    QCOMPARE(m_goods->text(u"code"), u"0101"_s);
    QCOMPARE(m_goods->integer(u"stock"), 8);
    for (const QString &order : { u"desc"_s, u"asc"_s }) {
        // Opening with rows already read finds the current goods again wherever the new order puts
        // them.
        m_goods->open(m_other->run(u"select * from goods order by code "_s + order));
        QCOMPARE(m_goods->text(u"code"), u"0101"_s);
    }
    m_goods->last();
    m_goods->open(m_other->run(u"select * from goods where code <> '%1' order by code"_s.arg(m_goods->text(u"code"))));
    QCOMPARE(m_goods->currentRow(), 0); // the answer to another question
    m_goods->open(u"select * from goods order by code"_s);
    m_other->run(u"delete from goods"_s);
    m_goods->refresh();
    QCOMPARE(m_goods->currentRow(), -1);
}

void DatasetTest::refreshesOneRow()
{
    m_goods->open(u"select id, name, maker_id from goods where maker_id = :maker order by name desc"_s,
        { { u"maker"_s, 1 } }); // null comes first
    // Joining text to null gives null, so the goods without a name still have none.
    m_other->run(u"update goods set name = name || '胶囊'"_s);
    m_other->run(u"insert into goods (code, name, maker_id) values ('0104', '板蓝根', 1)"_s);
    // The row is read through the same query and replaced where it stands. Goods 4 are not there
    // yet and are added at the end, not at their place in the order. Goods 1 belong to maker 2, so
    // the query doesn't give them, and the current row stays.
    QVERIFY(m_goods->refreshRow({ { u"id"_s, 2 } }));
    QCOMPARE(m_goods->text(u"name"), u"阿莫西林胶囊"_s);
    QVERIFY(m_goods->refreshRow({ { u"id"_s, 4 } }));
    QCOMPARE(m_goods->text(u"name"), u"板蓝根"_s);
    QVERIFY(!m_goods->refreshRow({ { u"id"_s, 1 } })); // somebody else makes it
    QCOMPARE(column(*m_goods, u"id"), (QStringList{ u"3"_s, u"2"_s, u"4"_s }));
    QCOMPARE(m_goods->currentRow(), 2);
}

// Views hear of what looks otherwise, and of nothing else.
void DatasetTest::followsWhatOthersHaveChanged()
{
    // Brings a column that the Dataset doesn't have, which must neither disturb it nor count as a
    // change.
    const auto now = [this] { return m_other->run(u"select *, 1 as more from goods order by id"_s); };
    m_goods->moveTo(2);
    QSignalSpy changes(m_goods.get(), &QAbstractItemModel::dataChanged);
    m_goods->follow(now());
    QCOMPARE(changes.count(), 0);
    m_other->run(u"update goods set name = '' where name is null"_s); // another value, though it looks the same
    m_other->run(u"insert into goods (code) values ('0104')"_s);
    m_goods->follow(now());
    // One signal for the changed row only; the added row is not a change of data. The current row
    // stays the third.
    QCOMPARE(changes.count(), 1);
    QCOMPARE(changes.first().first().toModelIndex().row(), 2);
    QCOMPARE(m_goods->value(u"name"), QVariant(QString(u""_s)));
    QCOMPARE(column(*m_goods, u"code"), (QStringList{ u"0102"_s, u"0101"_s, u"0103"_s, u"0104"_s }));
    QCOMPARE(m_goods->currentRow(), 2);

    m_goods->open(u"select name, code from goods order by id"_s); // its columns stand elsewhere
    QCOMPARE(m_goods->text(u"code"), u"0102"_s);
    QVERIFY(!m_goods->has(u"stock"));
}

// Values make the first row, and its defaults are set on the way.
void DatasetTest::firstRowTakesValuesAndDefaults()
{
    Dataset rows({ { u"code"_s }, { u"name"_s } });
    rows.onNewRow = [&] { rows.set({ { u"name"_s, u"new"_s } }); };
    rows.set({ { u"code"_s, u"1"_s } });
    QCOMPARE(rows.text(u"code") + rows.text(u"name"), u"1new"_s);
}

void DatasetTest::copiesRowsByName()
{
    m_goods->moveTo(1);
    // The copy belongs to the caller and has lost its tie to the table, so a post on it changes
    // nothing but the copy.
    const std::unique_ptr<Dataset> copy(m_goods->detached());
    copy->set(u"name", u"only here"_s);
    copy->post();
    QCOMPARE(stored(u"select name it from goods where code = '0101'"_s), u"阿莫西林"_s);

    Dataset parcel({ { u"CODE"_s }, { u"price"_s }, { u"Stock"_s, Rows::Kind::Number }, { u"other"_s } });
    parcel.append();
    // Only columns that both sides have are copied, whatever the case of their names; "other"
    // stays empty.
    parcel.copyRow(*copy);
    QCOMPARE(parcel.text(u"price"), u"12345678.9012"_s);
    QCOMPARE(parcel.number(u"stock"), 5.0);
    m_goods->append();
    // The excluded stock stays null and reads as 0, the digit at the end of the expected text. The
    // price arrives unharmed after passing through two other row sets.
    m_goods->copyRow(parcel, { u"stock"_s });
    m_goods->post();
    QCOMPARE(stored(u"select code || '/' || price || coalesce(stock, 0) it from goods order by id desc"_s),
        u"0101/12345678.90120"_s);
}

void DatasetTest::rounds_data()
{
    QTest::addColumn<double>("value");
    QTest::addColumn<int>("decimals");
    QTest::addColumn<double>("result");

    QTest::newRow("a half that its double is below") << 1.005 << 2 << 1.01;
    QTest::newRow("away from zero") << -2.675 << 2 << -2.68;
    // Misses the half by 0.00001. Whatever allowance is made for inexact doubles must be smaller
    // than that.
    QTest::newRow("just below a half stays") << 1.00499 << 2 << 1.0;
    // The product is slightly below 3.45 as a double, while a person reckoning by hand would round
    // 3.45 up to 3.5.
    QTest::newRow("price times quantity") << 1.15 * 3 << 1 << 3.5;
    QTest::newRow("whole numbers") << 2.5 << 0 << 3.0;
    QTest::newRow("large") << 99999999.995 << 2 << 100000000.0;
}

void DatasetTest::rounds()
{
    QFETCH(double, value);
    QFETCH(int, decimals);
    QTEST(rounded(value, decimals), "result");
}

QTEST_GUILESS_MAIN(DatasetTest)
#include "DatasetTest.moc"
