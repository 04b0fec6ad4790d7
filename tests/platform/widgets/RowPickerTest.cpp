#include "platform/widgets/RowPicker.h"

#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QPushButton>
#include <QTest>

using namespace Qt::StringLiterals;

class RowPickerTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { applyLook(*qApp); }
    void init();

    void picks_data();
    void picks();
    void exactCodeNeedsNoList_data();
    void exactCodeNeedsNoList();
    void checkMayRefuse();
    void hiddenFiguresTellNothing();
    void ticksOutliveTheSearch();
    void keysAfterAClick();
    void emptyListGivesNothing();
    void nobodyChoosesForAClosedWindow();

private:
    RowPicker::Options options()
    {
        return { .title = u"选择商品"_s,
            .columns = { { .field = u"code"_s, .title = u"编号"_s }, { .field = u"name"_s, .title = u"名称"_s } } };
    }

    std::unique_ptr<Dataset> m_data;
};

void RowPickerTest::init()
{
    m_data = std::make_unique<Dataset>(QList<Dataset::Column>{ { u"code"_s }, { u"name"_s } });
    for (const char16_t *const row : { u"c3", u"a1", u"b2", u"a4" }) {
        const QStringView text(row);
        m_data->append();
        m_data->set({ { u"code"_s, text.toString() }, { u"name"_s, u"药"_s + text.at(1) } });
        m_data->post();
    }
    m_data->first();
}

void RowPickerTest::picks_data()
{
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("keys");
    QTest::addColumn<bool>("isChosen");
    QTest::addColumn<QString>("code");

    QTest::newRow("first") << u""_s << u"Return"_s << true << u"c3"_s;
    QTest::newRow("by arrow") << u""_s << u"Down, Down, Return"_s << true << u"b2"_s;
    QTest::newRow("by text") << u"A"_s << u"Return"_s << true << u"a1"_s;
    QTest::newRow("by text and arrow") << u"a"_s << u"Down, Return"_s << true << u"a4"_s;
    QTest::newRow("by Chinese") << u"药2"_s << u"Return"_s << true << u"b2"_s;
    QTest::newRow("left") << u""_s << u"Down, Esc"_s << false << u"a1"_s;
}

void RowPickerTest::picks()
{
    QFETCH(QString, typed);
    QFETCH(QString, keys);
    const Answer user(u"选择商品"_s, [&] {
        type(typed);
        press(keys);
    });
    QTEST(RowPicker(nullptr, *m_data, options()).pick(), "isChosen");
    QTEST(m_data->text(u"code"), "code");
    QCOMPARE(m_data->count(), 4); // nothing of the search remains
}

// What was typed means one row, or it opens the list.
void RowPickerTest::exactCodeNeedsNoList_data()
{
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("code");
    QTest::newRow("code") << u"B2"_s << u"b2"_s;
    QTest::newRow("name") << u"药4"_s << u"a4"_s;
    QTest::newRow("beginning") << u"a"_s << QString();
}

void RowPickerTest::exactCodeNeedsNoList()
{
    QFETCH(QString, code);
    QFETCH(QString, typed);
    RowPicker::Options options = this->options();
    options.typed = typed;
    std::optional<Answer> list;
    if (code.isEmpty())
        list.emplace(u"选择商品"_s, u"Down, Return"_s);
    QVERIFY(RowPicker(nullptr, *m_data, options).pick());
    QCOMPARE(m_data->text(u"code"), code.isEmpty() ? u"a1"_s : code);
}

void RowPickerTest::checkMayRefuse()
{
    RowPicker::Options options = this->options();
    options.check = [this] {
        if (m_data->text(u"code") == u"c3")
            throw Refused(u"此商品已停售"_s);
    };
    const Answer refusal(u"停售"_s);
    const Answer user(u"选择商品"_s, u"Return, Down, Return"_s);
    QVERIFY(RowPicker(nullptr, *m_data, options).pick());
    QCOMPARE(m_data->text(u"code"), u"a1"_s);
}

void RowPickerTest::hiddenFiguresTellNothing()
{
    m_data = std::make_unique<Dataset>(
        QList<Dataset::Column>{ { u"code"_s }, { .name = u"cost"_s, .kind = Rows::Kind::Number } });
    m_data->append();
    m_data->set({ { u"code"_s, u"c3"_s }, { u"cost"_s, 12.5 } });
    m_data->post();
    RowPicker::Options options = this->options();
    options.columns = { { .field = u"code"_s }, { .field = u"cost"_s, .visible = false } };
    const Answer refusal(u"没有可以选择的记录"_s);
    const Answer user(u"选择商品"_s, [] {
        type(u"12.5"_s);
        press(u"Return, Esc"_s);
    });
    QVERIFY(!RowPicker(nullptr, *m_data, options).pick());
}

void RowPickerTest::keysAfterAClick()
{
    RowPicker::Options options = this->options();
    options.storeLayout = [](const QList<GridColumn> &) {};
    const Answer user(u"选择商品"_s, [] {
        for (const QPushButton *const button : QApplication::activeModalWidget()->findChildren<QPushButton *>())
            if (button->text() == u"设置网格宽度"_s)
                click(button, button->rect().center());
        press(u"Down, Return"_s);
    });
    QVERIFY(RowPicker(nullptr, *m_data, options).pick());
    QCOMPARE(m_data->text(u"code"), u"a1"_s);
}

void RowPickerTest::ticksOutliveTheSearch()
{
    RowPicker::Options options = this->options();
    options.tickKey = u"code"_s;
    RowPicker picker(nullptr, *m_data, options);
    const Answer user(u"选择商品"_s, [] {
        press(u"Space"_s);
        type(u"b"_s); // goes to the search by itself
        press(u"Return"_s);
    });
    QVERIFY(picker.pick());
    QStringList ticked;
    picker.grid().eachTickedRow([&] { ticked += m_data->text(u"code"); });
    QCOMPARE(ticked, QStringList{ u"c3"_s });
}

void RowPickerTest::emptyListGivesNothing()
{
    m_data->setFilterText(u"none"_s, { u"code"_s });
    const Answer refusal(u"没有可以选择的记录"_s);
    const Answer user(u"选择商品"_s, u"Return, Esc"_s);
    QVERIFY(!RowPicker(nullptr, *m_data, options()).pick());
}

void RowPickerTest::nobodyChoosesForAClosedWindow()
{
    QWidget window;
    QVERIFY_THROWS_EXCEPTION(Refused, RowPicker(&window, *m_data, options()).pick());
}

QTEST_MAIN(RowPickerTest)
#include "RowPickerTest.moc"
