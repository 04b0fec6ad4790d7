#include "client/stock/Stock.h"
#include "tests/client/worksheet/OpenSheets.h"

#include <QComboBox>

// The main window, as far as the list of open sheets needs it.
class Place : public QWidget, public Workplace
{
public:
    explicit Place(OpenSheets &sheets)
        : m_sheets(sheets)
    {
    }
    bool open(const QString &) override { return false; }
    void openModule(const QString &name, const QString &, const QString &parameter) override
    {
        opened = m_sheets.open(name, parameter);
    }
    bool closeOthers(QWidget *) override { return true; }
    void startAgain() override { }

    std::unique_ptr<WorkSheet> opened;

private:
    OpenSheets &m_sheets;
};

class OldCountSheetsTest : public QObject
{
    Q_OBJECT

private:
    OpenSheets sheets{ registerStock };
    QString place = sheets.value(
        u"select huowname from huoweizl join hwsp using (hw) group by 1 order by count(*) desc limit 1"_s);

    std::unique_ptr<QWidget> make(const QString &module)
    {
        const ModuleCall call{ .function = {}, .caption = {}, .parameter = u"324"_s };
        return std::unique_ptr<QWidget>(sheets.modules.find(module)->make(sheets.session, call));
    }

    static void print(const QString &name)
    {
        const Answer printed(u"打印预览"_s, [&] {
            picture(QApplication::activeModalWidget(), name);
            press(u"Alt+Q"_s);
        });
        press(u"Alt+P"_s);
    }

private slots:
    void made()
    {
        QVERIFY_THROWS_EXCEPTION(Refused, make(u"pd_select_frm"_s));
        const std::unique_ptr<QWidget> window = make(u"pd_create_frm"_s);
        window->resize(1170, 640);
        window->show();
        QVERIFY(QTest::qWaitForWindowActive(window.get()));
        window->setFocus();
        {
            const Answer refused(u"盘点货位不能为空"_s);
            press(u"Alt+S"_s);
        }
        type(place);
        press(u"Return"_s);
        type(u"ZZ"_s); // no such shelf
        press(u"Return"_s);
        QTest::qWait(10);
        {
            const Answer refused(u"没有盘点数据！"_s);
            press(u"Alt+S"_s);
        }
        auto *const shelf = window->findChild<QLineEdit *>(u"jwh"_s);
        shelf->setFocus();
        shelf->selectAll();
        press(u"Del, Return"_s);
        QTest::qWait(10);
        picture(window.get(), u"old-count"_s);
        print(u"old-count-paper"_s);
        const Answer saved(u"盘点数据保存完成！"_s);
        const Tomorrow tomorrow; // it has been open overnight
        press(u"Alt+S"_s);
        QCOMPARE(window->findChild<QLineEdit *>(u"rq"_s)->text(), sheets.session.today());
        QCOMPARE(
            sheets.value(u"select count(*) from pdmx join pdhz using (djbh) where pdhz.pdbz || pdmx.pdbz = '否否'"_s),
            sheets.value(u"select count(*) from sphwph join huoweizl using (hw) join spkfk g using (spid) "
                         "where huowname = '%1' and g.beactive = '是'"_s.arg(place)));
        QCOMPARE(sheets.value(u"select count(*) from dj_gzrec"_s), u"0"_s);
    }

    void countedAndPosted()
    {
        Place mainWindow(sheets);
        mainWindow.QWidget::show();
        QWidget *const list = make(u"pd_select_frm"_s).release();
        list->setParent(&mainWindow, Qt::Window);
        list->setAttribute(Qt::WA_DeleteOnClose);
        list->show();
        QVERIFY(QTest::qWaitForWindowActive(list));
        press(u"Return"_s);
        QTRY_VERIFY(mainWindow.opened);
        WorkSheet &sheet = *mainWindow.opened;
        sheet.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&sheet));

        const QString code = sheet.lines().textAt(3, u"spbh");
        const double book = sheet.lines().valueAt(3, u"zhmshl").toDouble();
        type(code);
        press(u"Return"_s);
        type(QString::number(book - 1));
        press(u"Return"_s);
        QVERIFY(qobject_cast<QLineEdit *>(QApplication::focusWidget())); // for the next scan
        press(u"Alt+R"_s);
        picture(&sheet, u"old-count-entry"_s);
        print(u"old-count-result"_s);
        QCOMPARE(sheets.value(u"select psshl from pdmx where pdbz = '是'"_s).toDouble(), 1.0);

        sheet.lines().locate({ { u"spbh"_s, code } });
        const User me = sheets.session.user();
        sheets.session.setUser({});
        {
            const Answer theirs(u"已由王丽华录入 %1，确定要改为 未盘点 吗？"_s.arg(book - 1), u"Escape"_s);
            press(u"Alt+V"_s);
        }
        sheets.session.setUser(me);
        press(u"Alt+V"_s); // taken back
        {
            const Answer nothing(u"商品全部都没有盘点"_s);
            press(u"Alt+W"_s);
        }
        sheet.lines().enter(u"shpshl", QString::number(book));

        {
            const QString other = sheet.lines().textAt(0, u"spid");
            sheet.lines().moveTo(0);
            sheet.lines().enter(u"shpshl", u"0"_s);
            const auto use = [&](const QString &is) {
                sheets.shop.database().run(u"update spkfk set beactive = :is where spid = :other"_s,
                    { { u"is"_s, is }, { u"other"_s, other } });
            };
            use(u"否"_s);
            const Answer off(u"已停用，库存不变"_s, u"N"_s);
            press(u"Alt+W"_s);
            use(u"是"_s);
        }
        const Answer sure(u"盘点表里还有未盘数据"_s, u"Tab, Return"_s);
        const Answer posted(u"盘点记帐完成"_s);
        press(u"Alt+W"_s);
        QCOMPARE(sheets.value(u"select pdbz from pdhz"_s), u"是"_s);
        QTRY_VERIFY(sheet.isHidden());

        // A colleague who still has it open, or in her list, is told.
        QVERIFY_THROWS_EXCEPTION(
            Refused, sheets.open(u"pd_putin_frm"_s, u"324 "_s + sheet.key().value(u"djbh").toString()));
        sheet.reload();
        QVERIFY_THROWS_EXCEPTION(Refused, sheet.lines().enter(u"shpshl", QString::number(book + 5)));
        sheet.lines().cancel();
    }
};

QTEST_MAIN(OldCountSheetsTest)
#include "OldCountSheetsTest.moc"
