#include "client/retail/clinic/ClinicWindow.h"
#include "client/retail/clinic/MedicalRecords.h"
#include "client/retail/screen/BillScreen.h"
#include "client/retail/slips/Settlement.h"
#include "client/retail/slips/SlipStation.h"
#include "platform/widgets/Grid.h"
#include "tests/client/retail/OpenTill.h"

#include <QTabWidget>

// A doctor sees a patient, prescribes and keeps the case; the patient pays at a till.
class ClinicTest : public QObject, OpenTill
{
    Q_OBJECT

    std::unique_ptr<TFrmClinicDiagnose> clinic;

    // Asked for once, with the first drug that needs it.
    Answer diagnosis{ u"临床诊断"_s, [] {
                         type(u"咽炎"_s);
                         press(u"Return"_s);
                     } };

private slots:
    void initTestCase()
    {
        diagnosis.isForAll = true;
        session.database().run(u"insert into Base_Info_YiShi (YshID, YshCode, YshName) values ('D1', 'D1', :name)"_s,
            { { u"name"_s, session.user().name } });
    }

    void prescribed()
    {
        clinic = std::make_unique<TFrmClinicDiagnose>(session, ModuleCall{});
        clinic->resize(1366, 626);
        clinic->show();
        QVERIFY(QTest::qWaitForWindowActive(clinic.get()));
        clinic->setFocus();
        type(u"12000001000"_s); // her phone number
        press(u"Return"_s);
        scan(u"01010001"_s); // sold on prescription only, and this is one
        clinic->findChild<QWidget *>(u"CardCode"_s)->setFocus(); // a card was expected
        QTest::qWait(20);
        scan(u"01020011"_s);
        QTest::qWait(20);
        clinic->findChild<QWidget *>(u"CardName"_s)->setFocus(); // clicked
        scan(u"01040007"_s);
        const double prescribed
            = number(u"select coalesce(nullif(huiytj, 0), lshj) from spkfk where spbh = '01010001'"_s);
        QCOMPARE(clinic->prescription().lines().totals().paid, prescribed + 12.0 + 11.2); // for members
        picture(clinic.get(), u"clinic"_s);
        {
            const Answer prints(u"零售打印提示"_s, u"Esc"_s), handsOver(u"划价结账"_s);
            press(u"F12"_s);
        }
        QCOMPARE(value(u"select CardCode from tmp_pos_mast_hj"_s), u"6WWW00001"_s);
        QVERIFY(value(u"select chfdjbh from tmp_pos_mast_hj"_s).startsWith(u"CHF"));
        {
            const Answer hers(u"还是开给这位病人吗"_s);
            scan(u"01020011"_s);
        }
        QCOMPARE(clinic->prescription().lines().totals().paid, 12.0);
    }

    // The case keeps its number and patient; the next one begins without them, and may start from what was written.
    void caseKept()
    {
        auto *const pages = clinic->findChild<QTabWidget *>();
        press(u"Ctrl+Tab"_s);
        QCOMPARE(pages->currentIndex(), 1);
        const auto write = [&](const QString &field, const QString &text) {
            pages->currentWidget()->findChild<QWidget *>(field)->setFocus();
            type(text);
        };
        write(u"ZhuSu"_s, u"headache"_s);
        write(u"TiWen"_s, u"38.5"_s);
        picture(clinic.get(), u"clinic-case"_s);
        {
            const Answer kept(u"保存成功"_s);
            press(u"Ctrl+S"_s);
        }
        QCOMPARE(clinic->findChild<Grid *>(u"cases"_s)->dataset()->count(), 1);
        const QString first = value(u"select chfdjbh from tmp_pos_mast_hj"_s),
                      stored = u"select CardCode || ' ' || ZhuSu || ' ' || TiWen from Clinic_PatientcaseHistory_Master "
                               "where chfdjbh %1 '"_s
            + first + u'\'';
        QCOMPARE(value(stored.arg(u"="_s)), u"6WWW00001 headache 38.5"_s);

        {
            const Answer whose(u"处方里是另一位顾客王秀英的商品"_s);
            press(u"Ctrl+N"_s); // her goods are still there, and hers
            QTest::qWait(20);
        }
        {
            const Answer whose(u"处方里是另一位顾客王秀英的商品"_s);
            type(u"6WWW00002"_s);
            press(u"Return"_s);
            QTest::qWait(20);
        }
        QCOMPARE(clinic->prescription().head().row().text(u"CardCode"), u"6WWW00001"_s);
        QCOMPARE(clinic->prescription().head().row().text(u"chfdjbh"), first);
        {
            const Answer whose(u"处方里是另一位顾客王秀英的商品"_s, [] {
                picture(QApplication::activeModalWidget(), u"clinic-before"_s);
                press(u"Return"_s);
            });
            press(u"Ctrl+N"_s);
            QTest::qWait(20);
        }
        type(u"6WWW00001"_s);
        press(u"Return"_s);
        picture(clinic.get(), u"clinic-history"_s);
        clinic->findChild<Grid *>(u"cases"_s)->onTaken();
        {
            const Answer kept(u"保存成功"_s);
            press(u"Ctrl+S"_s);
        }
        QCOMPARE(value(stored.arg(u"<>"_s)), u"6WWW00001 headache 38.5"_s);
        {
            const Answer stays(u"请将当前商品处理后再退出"_s);
            QVERIFY(!clinic->close());
            QTest::qWait(0);
        }
        clinic->prescription().giveUpGoods();
        QVERIFY(clinic->close());
    }

    void paidAtTheTill()
    {
        const QString number = value(u"select chfdjbh from tmp_pos_mast_hj"_s);
        clinic.reset();
        TLs_huajia_jiesuan cashier(session);
        cashier.show();
        QVERIFY(QTest::qWaitForWindowActive(&cashier));
        cashier.setFocus();
        type(value(u"select right(xiaoph, 4) from tmp_pos_mast_hj"_s));
        press(u"Return"_s);
        {
            const Answer prints(u"零售打印提示"_s, u"Esc"_s), checkout(u"收款结帐"_s, u"1, Return, Return, Return"_s),
                checks(u"审方药师"_s);
            press(u"Return"_s);
        }
        QCOMPARE(value(u"select CardCode || chfdjbh from retmast"_s), u"6WWW00001"_s + number);
        QCOMPARE(faults(), QString());
    }

    // Whose card code is typed over is another patient, also without Enter; the next one gets a case number of his own.
    void nextPatient()
    {
        clinic = std::make_unique<TFrmClinicDiagnose>(session, ModuleCall{});
        clinic->show();
        QVERIFY(QTest::qWaitForWindowActive(clinic.get()));
        clinic->setFocus();
        const QString renumber = u"update Base_Info_Card set CardCode = '%2' where CardCode = '%1'"_s;
        shop.database().run(renumber.arg(u"6WWW00001"_s, u"NEW1"_s));
        type(u"NEW1"_s);
        press(u"Return"_s);
        QCOMPARE(clinic->findChild<Grid *>(u"cases"_s)->dataset()->count(), 2); // hers
        shop.database().run(renumber.arg(u"NEW1"_s, u"6WWW00001"_s));
        scan(u"01020011"_s);
        clinic->setFocus();
        press(u"Ctrl+A"_s);
        type(u"6WWW00002"_s);
        {
            const Answer anew(u"请问是否刷新会员价"_s), done(u"价格刷新完成"_s), prints(u"零售打印提示"_s, u"Esc"_s),
                handsOver(u"划价结账"_s);
            press(u"F12"_s);
        }
        const QString number = value(u"select chfdjbh from tmp_pos_mast_hj where CardCode = '6WWW00002'"_s);
        QVERIFY(!number.isEmpty());
        const auto caseNumber = [&] { return clinic->prescription().head().row().text(u"chfdjbh"); };
        QCOMPARE(caseNumber(), number);
        clinic->setFocus();
        press(u"Ctrl+A"_s);
        type(u"6WWW00001"_s);
        press(u"Return"_s);
        QVERIFY(caseNumber() != number);
        clinic.reset();
    }

    // She has gone with her slip, and the next one has no card.
    void nextPatientWithoutCard()
    {
        shop.database().run(u"update Base_Info_Card set birthday = '%1' where CardCode = '6WWW00001'"_s.arg(
            QDate::fromString(session.today(), Qt::ISODate).addYears(-40).addDays(1).toString(Qt::ISODate)));
        clinic = std::make_unique<TFrmClinicDiagnose>(session, ModuleCall{});
        clinic->show();
        QVERIFY(QTest::qWaitForWindowActive(clinic.get()));
        clinic->setFocus();
        scan(u"6WWW00001"_s);
        QCOMPARE(clinic->findChild<QLineEdit *>(u"age"_s)->text(), u"39"_s);
        scan(u"01020011"_s);
        {
            const Answer prints(u"零售打印提示"_s, u"Esc"_s), handsOver(u"划价结账"_s);
            press(u"F12"_s);
        }
        const Dataset &head = clinic->prescription().head().row();
        const QString number = head.text(u"chfdjbh");
        {
            const Answer another(u"还是开给这位病人吗"_s, u"N"_s);
            scan(u"01020011"_s);
        }
        QCOMPARE(clinic->prescription().lines().totals().paid, 12.6); // without a card
        QCOMPARE(head.text(u"CardCode"), QString());
        QVERIFY(head.text(u"chfdjbh") != number);
        clinic->prescription().giveUpGoods();
        clinic.reset();
    }

    // Enter in the empty box goes on, and finds neither a card nor an article.
    void patientWithoutCard()
    {
        clinic = std::make_unique<TFrmClinicDiagnose>(session, ModuleCall{});
        clinic->show();
        QVERIFY(QTest::qWaitForWindowActive(clinic.get()));
        clinic->findChild<QTabWidget *>()->setCurrentIndex(1);
        clinic->setFocus();
        press(u"Return, Return"_s);
        QCOMPARE(clinic->focusWidget()->objectName(), u"IsNo_ChuZhen"_s);
        clinic.reset();
    }

    // Whose goods wait keeps the number, and who has no card gets one of his own.
    void numberOfEach()
    {
        clinic = std::make_unique<TFrmClinicDiagnose>(session, ModuleCall{});
        clinic->show();
        QVERIFY(QTest::qWaitForWindowActive(clinic.get()));
        const auto prescribe = [&](const QString &card) {
            clinic->setFocus();
            press(u"Ctrl+A, Delete"_s);
            type(card);
            press(u"Tab"_s);
            scan(u"01020011"_s);
            return clinic->prescription().head().row().text(u"chfdjbh");
        };
        const auto putAside = [] {
            const Answer remark(u"零售挂账备注"_s);
            press(u"F10"_s);
        };
        QSet<QString> numbers{ prescribe(u"6WWW00001"_s) };
        putAside();
        numbers += prescribe(u"6WWW00002"_s);
        putAside();
        numbers += prescribe({});
        putAside();
        numbers += prescribe(u"6WWW00001"_s);
        QCOMPARE(numbers.size(), 4);
        clinic->prescription().giveUpGoods();
        {
            const Answer list(u"零售挂账单提取"_s, u"Down, Return"_s), whose(u"处方里是另一位顾客李国华的商品"_s);
            press(u"F10"_s); // and the doctor reads whose they are
            QTest::qWait(20);
        }
        QCOMPARE(clinic->prescription().head().row().text(u"CardCode"), u"6WWW00002"_s);
        clinic->prescription().giveUpGoods();
        clinic.reset();
    }

    // A written prescription is filled in the clinic, too. The next goods belong to the case again.
    void writtenPrescription()
    {
        shop.database().run(u"insert into GSP_ChuFang_hz (djbh, rq) values ('CFD1', '2026-12-31')"_s);
        shop.database().run(u"insert into GSP_ChuFang_mx (djbh, dj_sn, spid, shl, hshj) "
                            "select 'CFD1', 1, spid, 1, lshj from spkfk where spbh = '01010001'"_s);
        clinic = std::make_unique<TFrmClinicDiagnose>(session, ModuleCall{});
        clinic->show();
        QVERIFY(QTest::qWaitForWindowActive(clinic.get()));
        clinic->setFocus();
        scan(u"6WWW00001"_s);
        {
            const Answer list(u"处方药录入"_s);
            press(u"Ctrl+L"_s);
        }
        {
            const Answer prints(u"零售打印提示"_s, u"Esc"_s), handsOver(u"划价结账"_s);
            press(u"F12"_s);
        }
        QCOMPARE(
            value(u"select s.CardCode || p.is_zx from tmp_pos_mast_hj s join GSP_ChuFang_hz p on p.djbh = s.chfdjbh"_s),
            u"6WWW00001是"_s);
        QVERIFY(clinic->prescription().head().row().text(u"chfdjbh").startsWith(u"CHF"));

        const TLs_pos_huajia station(session, ModuleCall{}); // beside it, with a shift of its own
        QCOMPARE(
            value(u"select biaoshi from retskyls order by djbh desc, guard_sn desc offset 1 limit 1"_s), QString());
        clinic.reset();
    }

    // The doctor adds something to the slip of a customer without a card. His patient doesn't get the points.
    void slipOfSomebodyElse()
    {
        clinic = std::make_unique<TFrmClinicDiagnose>(session, ModuleCall{});
        clinic->show();
        QVERIFY(QTest::qWaitForWindowActive(clinic.get()));
        clinic->setFocus();
        const auto handOver = [] {
            const Answer prints(u"零售打印提示"_s, u"Esc"_s), handsOver(u"划价结账"_s);
            press(u"F12"_s);
        };
        press(u"Tab"_s);
        scan(u"01020011"_s);
        handOver();
        const QString slip = value(u"select max(xiaoph) from tmp_pos_mast_hj"_s);
        clinic->setFocus();
        scan(u"6WWW00001"_s);
        shop.database().run(u"update tmp_pos_mast_hj set chfdjbh = ''"_s); // it came from the counter
        {
            const Answer sure(u"确定要修改零售划价单"_s, u"O"_s), slips(u"零售划价单提取"_s),
                whose(u"处方里是另一位顾客的商品"_s);
            press(u"F9"_s);
            QTest::qWait(20);
        }
        scan(u"01020003"_s);
        {
            const Answer sure(u"确定要修改零售划价单"_s, u"O"_s);
            handOver();
        }
        QCOMPARE(value(u"select CardCode || sshje from tmp_pos_mast_hj where xiaoph = '%1'"_s.arg(slip)), u"19.4"_s);
        clinic.reset();
    }

    // Drugs on prescription leave with a case of their patient, also those that have waited while somebody else came.
    void caseOfDrugs()
    {
        clinic = std::make_unique<TFrmClinicDiagnose>(session, ModuleCall{});
        clinic->show();
        QVERIFY(QTest::qWaitForWindowActive(clinic.get()));
        shop.database().run(u"delete from tmp_pos_mast_hj"_s);
        Answer prints(u"零售打印提示"_s, u"Esc"_s);
        prints.isForAll = true;
        const auto handOver = [] {
            const Answer handsOver(u"划价结账"_s);
            press(u"F12"_s);
        };
        const auto find = [&](const QString &card) {
            clinic->setFocus();
            press(u"Ctrl+A"_s);
            type(card);
            press(u"Return"_s);
        };
        const QString cases = u"select string_agg(concat_ws(' ', s.CardCode, c.CardCode, c.ShenHeRen <> ''), ', ' "
                              "order by s.xiaoph) from tmp_pos_mast_hj s "
                              "left join Clinic_PatientcaseHistory_Master c using (chfdjbh)"_s;
        press(u"Tab"_s);
        scan(u"01020011"_s); // anybody may have this
        handOver();
        scan(u"01010001"_s);
        {
            const Answer whose(u"会员卡号不允许为空"_s);
            press(u"F12"_s);
        }
        {
            const Answer anew(u"请问是否刷新会员价"_s), done(u"价格刷新完成"_s);
            type(u"6WWW00001"_s); // where it is asked for
            press(u"Return"_s);
        }
        clinic->findChild<QWidget *>(u"ShenHeRen"_s)->setProperty("text", u"系统管理员"_s);
        {
            const Answer who(u"开方医师"_s);
            handOver();
        }
        QCOMPARE(value(cases), u", 6WWW00001 6WWW00001 t"_s);

        find(u"6WWW00002"_s);
        scan(u"01010001"_s);
        {
            const Answer remark(u"零售挂账备注"_s);
            press(u"F10"_s);
        }
        QCOMPARE(value(u"select count(*) from gz_pos_mast m join Clinic_PatientcaseHistory_Master c "
                       "using (chfdjbh, CardCode) where CardCode = '6WWW00002'"_s),
            u"1"_s); // a till may take it up
        shop.database().run(u"update gz_pos_mast set chfdjbh = ''"_s); // as if it came from the counter
        find(u"6WWW00001"_s);
        {
            const Answer list(u"零售挂账单提取"_s), whose(u"处方里是另一位顾客李国华的商品"_s);
            press(u"F10"_s);
            QTest::qWait(20);
        }
        handOver();
        QCOMPARE(value(cases), u", 6WWW00001 6WWW00001 t, 6WWW00002 6WWW00002 t"_s);
        clinic.reset();

        const auto addMore = [this] { // others sell what she has prescribed, and no more
            {
                const Answer sure(u"确定要修改零售划价单"_s, u"O"_s), list(u"零售划价单提取"_s);
                press(u"F9"_s);
            }
            {
                const Answer tooMany(u"没有开这么多"_s);
                scan(u"01010001"_s);
            }
            const Answer another(u"此处方药必须凭医师处方购买"_s);
            scan(u"01010003"_s);
        };
        {
            TLs_pos_huajia station(session, ModuleCall{});
            station.show();
            QVERIFY(QTest::qWaitForWindowActive(&station));
            station.setFocus();
            addMore();
            QCOMPARE(station.lines().totals().count, 1);
            station.giveUpGoods();
            {
                const Answer sure(u"确定要修改零售划价单"_s, u"O"_s),
                    list(u"零售划价单提取"_s, u"Down, Down, Return"_s);
                press(u"F9"_s); // without a case as yet
            }
            QCOMPARE(station.lines().rows().text(u"spbh"), u"01020011"_s);
            {
                const Answer another(u"此处方药必须凭医师处方购买"_s);
                scan(u"01010003"_s);
            }
            QCOMPARE(station.lines().totals().count, 1);
            station.giveUpGoods();
            const Answer warned(u"处方药"_s); // the cashier asks for the prescription
            scan(u"01010003"_s);
            QCOMPARE(station.lines().totals().count, 1);
            station.giveUpGoods();
        }
        open();
        addMore();
        {
            const Answer sure(u"确定要删除"_s, u"Y"_s);
            press(u"Up, Ctrl+Del"_s);
        }
        scan(u"01010001"_s); // after all
        QCOMPARE(till->lines().totals().count, 1);
        till->giveUpGoods();
        till.reset();

        shop.database().run(
            u"update Clinic_PatientcaseHistory_Master set ShenHeRen = '' where CardCode = '6WWW00002'"_s);
        TLs_huajia_jiesuan cashier(session);
        cashier.show();
        QVERIFY(QTest::qWaitForWindowActive(&cashier));
        cashier.setFocus();
        type(value(u"select right(xiaoph, 4) from tmp_pos_mast_hj where CardCode = '6WWW00002'"_s));
        press(u"Return"_s);
        const Answer stopped(u"此处方药必须凭医师处方购买"_s), list(u"处方药录入"_s, u"Esc"_s);
        press(u"Return"_s);
    }

    // What was written for one patient is neither lost nor stored for the next one.
    void caseNotStored()
    {
        clinic = std::make_unique<TFrmClinicDiagnose>(session, ModuleCall{});
        clinic->show();
        QVERIFY(QTest::qWaitForWindowActive(clinic.get()));
        const auto find = [&](const QString &card) {
            clinic->setFocus();
            press(u"Ctrl+A"_s);
            type(card);
            press(u"Return"_s);
        };
        find(u"6WWW00001"_s);
        const QString number = clinic->prescription().head().row().text(u"chfdjbh");
        press(u"Ctrl+Tab"_s);
        auto *const complaint = clinic->findChild<QPlainTextEdit *>(u"ZhuSu"_s);
        complaint->setFocus();
        type(u"cough"_s);
        {
            const Answer stays(u"还没有保存"_s);
            find(u"6WWW00002"_s);
        }
        QCOMPARE(complaint->toPlainText(), u"cough"_s);
        QCOMPARE(clinic->prescription().head().row().text(u"CardCode"), u"6WWW00001"_s);
        {
            const Answer lost(u"还没有保存"_s, u"Y"_s);
            find(u"6WWW00002"_s);
        }
        QCOMPARE(complaint->toPlainText(), QString());
        QVERIFY(clinic->prescription().head().row().text(u"chfdjbh") != number);
        clinic.reset();
    }

    // Nobody has the next card. The doctor reads whose prescription it still is, and what she scans then is hers.
    void unknownCard()
    {
        clinic = std::make_unique<TFrmClinicDiagnose>(session, ModuleCall{});
        clinic->resize(1366, 626);
        clinic->show();
        QVERIFY(QTest::qWaitForWindowActive(clinic.get()));
        clinic->setFocus();
        scan(u"6WWW00001"_s);
        clinic->setFocus();
        press(u"Ctrl+A"_s);
        {
            const Answer none(u"处方仍开给 王秀英（6WWW00001）"_s);
            scan(u"6WWW99999"_s);
            QTest::qWait(20);
        }
        scan(u"01020011"_s);
        QTest::qWait(20);
        const auto *const card = clinic->findChild<QLineEdit *>(u"CardCode"_s);
        QCOMPARE(card->text(), u"6WWW00001"_s);
        QCOMPARE(clinic->prescription().head().row().text(u"CardCode"), u"6WWW00001"_s);
        clinic->setFocus();
        press(u"Ctrl+A"_s);
        {
            const Answer none(u"处方仍开给"_s);
            scan(u"6WWW99999"_s);
            QTest::qWait(20);
        }
        {
            const Answer anew(u"请问是否刷新会员价"_s), done(u"价格刷新完成"_s);
            scan(u"6WWW00002"_s); // the right one replaces it, and the goods are for whom it belongs to
            QTest::qWait(20);
        }
        QCOMPARE(clinic->prescription().head().row().text(u"CardCode"), u"6WWW00002"_s);
        clinic->prescription().giveUpGoods();
        clinic.reset();
    }

    void medicalRecord()
    {
        shop.database().run(u"insert into lscard (cardid, kkhcode, kkhname, isdj) values ('C1', '1301', 'Wang', '否'), "
                            "('C2', '1302', 'Li', '是')"_s);
        TBingLi_gl_Frm window(session);
        window.resize(1170, 600);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        window.setFocus();
        type(u"1302"_s);
        {
            const Answer frozen(u"此卡已冻结"_s);
            press(u"Alt+A"_s);
        }
        press(u"Ctrl+A"_s);
        type(u"130"_s);
        press(u"Return"_s);
        picture(&window, u"medical-record"_s);
        const Answer kept(u"保存成功"_s);
        press(u"Alt+A"_s);
        QCOMPARE(value(u"select cardid || dj_sn from binglimxls"_s), u"C11"_s);
        press(u"Ctrl+A"_s);
        const Tomorrow tomorrow; // it has been open overnight
        type(u"6WWW00001"_s); // a card of today
        const Answer also(u"保存成功"_s);
        press(u"Alt+A"_s);
        QCOMPARE(value(u"select rq from binglimxls join Base_Info_Card using (cardid)"_s), session.today());
    }
};

QTEST_MAIN(ClinicTest)
#include "ClinicTest.moc"
