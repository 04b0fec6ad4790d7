#include "client/basedata/BaseData.h"
#include "client/documents/DocumentForm.h"
#include "client/documents/Review.h"
#include "client/documents/Signatures.h"
#include "client/documents/commands/Commands.h"
#include "client/shell/Login.h"
#include "client/shell/Modules.h"
#include "client/shell/Passwords.h"
#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Scans.h"
#include "tests/client/documents/KeyedDocument.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QLineEdit>
#include <QListWidget>

using namespace Qt::StringLiterals;

// What others decide about a document: signatures in their stages, reviews, withdrawals.
class ApprovalTest : public QObject
{
    Q_OBJECT

private:
    TestShop shop;
    IniFile ini{ {} };
    Session session{ shop.database(), ini };

    Rows run(const QString &sql, const Values &values = {}) { return shop.database().run(sql, values); }

    static void fillRequired(KeyedDocument &keyed)
    {
        for (const Rows::Row box : keyed.definition.heads()) {
            const QString name = box.text(u"fieldname");
            if (box.text(u"isnull") != u"Y" || !keyed.document.text(name).isEmpty())
                continue;
            if (isSignature(box) || !box.text(u"onexitfunc").isEmpty())
                keyed.head.wanted(name);
            else
                keyed.type(name, box.text(u"fldtype") == u"实数" ? u"2"_s : u"样品"_s);
        }
    }

private slots:
    void initTestCase()
    {
        applyLook(*qApp);
        registerDocumentCommands();
        User user;
        user.name = u"陆子安"_s;
        user.level = u"总部"_s;
        user.department = u"采购部"_s;
        session.setUser(user);
        run(u"update S_Info_ZhiYuan set pass = :pass, isno_czy = '是' where ZhyName = '陆子安'"_s,
            { { u"pass"_s, storedPassword(u"secret"_s) } });
    }

    // What has a unit is a number, whatever column keeps it.
    void numbersWithUnits()
    {
        QCOMPARE(run(uR"(select string_agg(distinct fieldtitle, ' ') from kbxtable
                         where lx in ('B', 'L') and fieldtitle ~ '\((月|天|元|%)\)' and fldtype = '字符')"_s)
                     .value(0, 0)
                     .toString(),
            QString());
        Tdj_design_frm form(session, u"603"_s);
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        form.findChild<QLineEdit *>(u"youxq"_s)->setFocus();
        const Answer refused(u"“abc”不是数字"_s);
        type(u"abc"_s);
        press(u"Return"_s);
    }

    // By keyboard: the next stage can't change what was signed before, and signs with a password of its own.
    void signedInStages()
    {
        {
            KeyedDocument applied(session, u"603"_s);
            fillRequired(applied);
            applied.type(u"hshjj"_s, u"-5"_s);
            QVERIFY_THROWS_EXCEPTION(Refused, applied.save());
            applied.type(u"hshjj"_s, u"5"_s);
            QVERIFY_THROWS_EXCEPTION(Refused, applied.type(u"dwmch"_s, u"123"_s));
            applied.type(u"dwmch"_s, u"01010001"_s); // the code of a partner
            QCOMPARE(applied.document.text(u"dwmch"),
                run(u"select dwmch from mchk where danwbh = '01010001'"_s).first().text(u"dwmch"));
            applied.save();
        }
        Tdj_design_frm form(session, u"616"_s);
        form.resize(1170, 620);
        form.show();
        form.setFocus();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        {
            const Answer chosen(u"提取首营药品登记"_s, [] {
                picture(QApplication::activeModalWidget(), u"approval-source"_s);
                press(u"Return"_s);
            });
            form.findChild<QAction *>(u"dj_select_YP_GAA"_s)->trigger();
        }
        QCOMPARE(form.document().text(u"spmch"), u"样品"_s);
        QVERIFY(form.findChild<QLineEdit *>(u"spmch"_s)->isReadOnly());

        form.findChild<QLineEdit *>(u"YW_Opinion"_s)->setFocus();
        type(u"同意"_s);
        press(u"Return"_s);
        {
            const Answer signs(u"授权签字"_s, [] {
                picture(QApplication::activeModalWidget(), u"approval-signature"_s);
                const Answer wrong(u"口令错误,请重新输入"_s);
                type(u"guess"_s);
                press(u"Return, Return"_s);
                QTest::qWait(10);
                press(u"Ctrl+A"_s);
                type(u"secret"_s);
                press(u"Return, Return"_s);
            });
            press(u"F4"_s);
        }
        QCOMPARE(form.document().text(u"YW_Signature"), u"陆子安"_s);
        QCOMPARE(form.document().text(u"YW_SignatureDate"), session.today());
        picture(&form, u"approval-signed"_s);

        // It doesn't stand for an opinion that was changed afterwards.
        form.findChild<QLineEdit *>(u"YW_Opinion"_s)->setFocus();
        press(u"Ctrl+A"_s);
        type(u"不同意"_s);
        press(u"Return"_s);
        QTest::qWait(10);
        QCOMPARE(form.document().text(u"YW_Signature") + form.document().text(u"YW_SignatureDate"), QString());

        const Answer stays(u"没有保存，仍要退出吗"_s, u"N"_s);
        QVERIFY(!form.close());
    }

    // Whoever types one text after the other doesn't type into the checks between them.
    void enterPassesChecks()
    {
        Tdj_design_frm form(session, u"600"_s);
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        form.findChild<QLineEdit *>(u"dwmch"_s)->setFocus();
        type(u"甲"_s);
        press(u"Return"_s);
        QTRY_COMPARE(QApplication::focusWidget()->objectName(), u"shh"_s);
        form.document().discard();
    }

    // A wrong date stays, to be put right, whatever is scanned while its message is open.
    void scannedOverAWrongDate()
    {
        Tdj_design_frm form(session, u"600"_s);
        nameScans(&form, [](const QString &code) { return code == u"6999007000172" ? u"商品"_s : QString(); });
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        auto *const date = form.findChild<QLineEdit *>(u"yyzzyxq"_s);
        for (const QString &code : { u"6999007000172"_s, u"6901234567892"_s, u"81122330000000000001"_s }) {
            date->setFocus();
            date->selectAll();
            type(u"20991331"_s);
            const Answer refused(u"%1 不能录入到这里"_s.arg(code)), wrong(u"日期填写有误"_s, [&] {
                QTest::qWait(10);
                type(code);
                press(u"Return, Return"_s);
            });
            press(u"Return"_s);
            QTRY_COMPARE(date->text(), u"20991331"_s);
            QTest::qWait(100);
            QCOMPARE(date->text(), u"20991331"_s);
        }
        form.document().discard();
    }

    // A saved registration that is taken up to be changed doesn't replace another one that is being typed unasked.
    void typedBeforeAChange()
    {
        KeyedDocument saved(session, u"603"_s);
        fillRequired(saved);
        saved.save();
        KeyedDocument typed(session, u"603"_s);
        typed.type(u"spmch"_s, u"板蓝根颗粒"_s);
        typed.clerk.answer = false;
        QVERIFY_THROWS_EXCEPTION(Refused, typed.command(u"kpdanjuxg"_s));
        QCOMPARE(typed.document.text(u"spmch"), u"板蓝根颗粒"_s);
        typed.clerk.answer = true;
        typed.command(u"kpdanjuxg"_s);
        QCOMPARE(typed.document.text(u"spmch"), u"样品"_s);
        typed.clerk.said.clear();
        typed.command(u"kpdanjuxg"_s); // nothing was typed since
        QCOMPARE(typed.clerk.said, QStringList());
        typed.document.discard();
    }

    // Papers that have ended are asked about by whoever registers the firm, and by each who signs for it.
    void endedPapers()
    {
        KeyedDocument applied(session, u"600"_s);
        applied.type(u"wtsyxq"_s, u"2020-01-31"_s);
        fillRequired(applied);
        applied.clerk.answer = false;
        QVERIFY_THROWS_EXCEPTION(Refused, applied.save());
        QVERIFY2(applied.clerk.said.last().contains(u"委托书有效期至 2020-01-31"_s),
            qPrintable(applied.clerk.said.join(u' ')));
        applied.clerk.answer = true;
        const QString number = applied.save();
        KeyedDocument approved(session, u"602"_s);
        approved.clerk.suits = [&](const Rows::Row &row) { return row.text(u"djbh") == number; };
        approved.command(u"dj_select_QY_GPK"_s);
        approved.clerk.answer = false;
        approved.head.wanted(u"YW_Signature"_s);
        QCOMPARE(approved.document.text(u"YW_Signature"), QString());
        approved.clerk.answer = true;
        approved.head.wanted(u"YW_Signature"_s);
        QCOMPARE(approved.document.text(u"YW_Signature"), u"陆子安"_s);
        approved.document.discard();
    }

    // The supplier of a new drug is found by a part of his code or letters, and his papers are looked at.
    void supplierOfADrug()
    {
        run(u"update mchk set yyzzyxq = '2020-01-31', zjm = 'lcxx' where danwbh = '01010002'"_s);
        run(u"update mchk set zjm = 'lcyy' where danwbh = '01010001'"_s);
        KeyedDocument drug(session, u"603"_s);
        drug.clerk.suits = [](const Rows::Row &row) { return row.text(u"danwbh") == u"01010002"; };
        drug.type(u"dwmch"_s, u"lc"_s);
        QCOMPARE(drug.document.text(u"dwmch"),
            run(u"select dwmch from mchk where danwbh = '01010002'"_s).first().text(u"dwmch"));
        QVERIFY2(drug.clerk.said.join(u' ').contains(u"有效期至 2020-01-31"_s), qPrintable(drug.clerk.said.join(u' ')));
        drug.document.discard();
        run(u"update mchk set yyzzyxq = '2098-12-31' where danwbh = '01010002'"_s);
    }

    // Two take up the same registration; only one approval comes of it. Once that is deleted, there can be another one.
    void takenOnce()
    {
        KeyedDocument registered(session, u"603"_s);
        fillRequired(registered);
        registered.save();
        KeyedDocument first(session, u"616"_s), second(session, u"616"_s);
        for (KeyedDocument *const keyed : { &first, &second }) {
            keyed->command(u"dj_select_YP_GAA"_s);
            keyed->type(u"YW_Opinion"_s, u"同意"_s);
            keyed->head.wanted(u"YW_Signature"_s);
        }
        const Values approval{ { u"number"_s, first.save() } };
        QVERIFY_THROWS_EXCEPTION(Refused, second.save());
        KeyedDocument changed(session, u"616"_s);
        changed.command(u"kpdanjuxg"_s);
        changed.type(u"YW_Opinion"_s, u"不同意"_s);
        changed.head.wanted(u"YW_Signature"_s);
        changed.save();
        const QString log
            = run(u"select UserOperation from S_Logs order by RowID desc limit 1"_s).first().text(u"UserOperation");
        QVERIFY2(log.contains(u"“同意”改为“不同意”"), qPrintable(log)); // an inspector asks who it was
        QVERIFY_THROWS_EXCEPTION(Refused, second.save());
        run(u"delete from GSP_ShouYingYaoPin_YeWuShenHe where djbh = :number"_s, approval);
        second.save();
    }

    // An approval that was for the wrong registration is changed to another one.
    void movedToAnotherSource()
    {
        QStringList registered;
        for (int i = 0; i < 2; ++i) {
            KeyedDocument applied(session, u"600"_s);
            fillRequired(applied);
            registered += applied.save();
        }
        const auto open = [&] {
            return run(u"select string_agg(djbh, ' ' order by djbh) as open from GSP_ShouYingQiYe_DengJi "
                       "where is_zx = '否' and djbh = any (string_to_array(:all, ' '))"_s,
                { { u"all"_s, registered.join(u' ') } })
                .first()
                .text(u"open");
        };
        const auto approve = [&](const QString &source, const QString &change) {
            KeyedDocument approval(session, u"602"_s);
            if (!change.isEmpty())
                approval.command(change);
            approval.clerk.suits = [&source](const Rows::Row &row) { return row.text(u"djbh") == source; };
            approval.command(u"dj_select_QY_GPK"_s);
            fillRequired(approval);
            approval.head.wanted(u"YW_Signature"_s);
            approval.save();
        };
        approve(registered.first(), {});
        QCOMPARE(open(), registered.last());
        approve(registered.last(), u"kpdanjuxg"_s);
        QCOMPARE(open(), registered.first());

        KeyedDocument changed(session, u"602"_s), again(session, u"602"_s); // what was put aside is of that one, too
        changed.command(u"kpdanjuxg"_s);
        changed.command(u"savecaogao"_s);
        again.command(u"restcaogao"_s);
        fillRequired(again);
        QVERIFY_THROWS_EXCEPTION(Refused, again.save());
    }

    // Two go on with one draft: the second is told, and doesn't register the same drug or supplier again.
    void draftSavedByTwo_data()
    {
        QTest::addColumn<QString>("type");
        QTest::newRow("drug") << u"603"_s;
        QTest::newRow("supplier") << u"600"_s;
    }
    void draftSavedByTwo()
    {
        QFETCH(QString, type);
        KeyedDocument begun(session, type), first(session, type), second(session, type);
        fillRequired(begun);
        begun.command(u"savecaogao"_s);
        for (KeyedDocument *const keyed : { &first, &second })
            keyed->command(u"restcaogao"_s);
        const QString number = first.save();
        second.clerk.answer = false;
        QVERIFY_THROWS_EXCEPTION(Refused, second.save());
        QVERIFY2(second.clerk.said.last().contains(number), qPrintable(second.clerk.said.last()));
    }

    // Rejected goods are kept in one table from stage to stage: what isn't decided there yet doesn't untick the
    // consent. Nobody decides on more of them than there are.
    void decidedInTheNextStage()
    {
        KeyedDocument found(session, u"620"_s), again(session, u"620"_s), decided(session, u"621"_s);
        for (KeyedDocument *const keyed : { &found, &again }) {
            fillRequired(*keyed);
            const Values batch{ { u"batch"_s, keyed->document.text(u"GuidPiCi") } };
            keyed->document.head().set(
                u"shl", run(u"select shl from batches_left where GuidPiCi = :batch"_s, batch).first().number(u"shl"));
        }
        found.save();
        QCOMPARE(run(u"select state from batches_left where GuidPiCi = :batch"_s,
                     { { u"batch"_s, found.document.text(u"GuidPiCi") } })
                     .first()
                     .text(u"state"),
            u"不合格"_s);
        QVERIFY2(found.clerk.said.last().contains(u"停止销售"_s), qPrintable(found.clerk.said.last()));
        QVERIFY_THROWS_EXCEPTION(Refused, again.save());
        decided.command(u"dj_select_YP_GBF"_s);
        QCOMPARE(decided.document.text(u"spmch"), found.document.text(u"spmch"));
        QCOMPARE(decided.document.text(u"GSP_Agree_QS"), u"是"_s);

        decided.document.head().set({ { u"GSP_Agree_QS"_s, u"否"_s }, { u"GSP_Disagree_QS"_s, u"是"_s } });
        fillRequired(decided);
        const double confirmed = decided.document.head().number(u"shl");
        decided.document.head().set(u"shl", confirmed + 1);
        QVERIFY_THROWS_EXCEPTION(Refused, decided.save());
        decided.document.head().set(u"shl", confirmed);
        decided.save();
        QVERIFY2(!decided.clerk.said.last().contains(u"报损单"_s), qPrintable(decided.clerk.said.last()));
        KeyedDocument destroyed(session, u"622"_s); // not without consent
        destroyed.command(u"dj_select_YP_GBC"_s);
        QCOMPARE(destroyed.document.text(u"spmch"), QString());
        run(u"update GSP_bhgyp_shenpi set GSP_Agree_QS = '是'"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, again.save()); // they wait for it in this stage now
        run(u"update GSP_bhgyp_shenpi set shl = 2"_s);
        again.document.head().set(u"shl", confirmed - 2);
        again.save();
    }

    // The reason was picked wrong, or the date of the batch is.
    void notExpiredYet()
    {
        KeyedDocument found(session, u"620"_s);
        fillRequired(found);
        found.document.head().set({ { u"yuanyin"_s, u"已过期"_s }, { u"sxrq"_s, u"2098-12"_s } });
        found.clerk.answer = false;
        QVERIFY_THROWS_EXCEPTION(Refused, found.save());
        QVERIFY2(found.clerk.said.last().contains(u"2098-12，还没有过期"_s), qPrintable(found.clerk.said.last()));
    }

    // Rejected goods are carried away freely, but sold again only when somebody signs who judges goods.
    void soldAgain()
    {
        for (const QString &staff : { u"zly"_s, u"spy"_s })
            storePassword(shop.database(),
                run(u"select ZhyID from S_Info_ZhiYuan where LoginName = :staff"_s, { { u"staff"_s, staff } })
                    .first()
                    .text(u"ZhyID"),
                staff);
        const auto carry = [](KeyedDocument &move, const QString &from, const QString &to) {
            move.type(u"dchwname"_s, from);
            move.type(u"drhwname"_s, to);
            move.document.lines().append();
            move.typeCell(u"spbh"_s, u"01020001"_s);
            move.typeCell(u"shl"_s, u"2"_s);
            move.document.lines().post();
            move.save();
        };
        KeyedDocument away(session, u"314"_s);
        carry(away, u"营业大厅"_s, u"不合格品区"_s);
        KeyedDocument back(session, u"314"_s);
        {
            const Answer leaves(u"高级口令认证"_s, u"Esc"_s);
            QVERIFY_THROWS_EXCEPTION(Refused, carry(back, u"不合格品区"_s, u"营业大厅"_s));
        }
        const Answer signs(u"高级口令认证"_s, [] {
            const auto sign = [](const QString &staff) {
                press(u"Ctrl+A"_s);
                type(staff);
                press(u"Return"_s);
                type(staff);
                press(u"Return, Return"_s);
            };
            {
                const Answer keeper(u"请质量管理人员来授权"_s);
                sign(u"zly"_s);
                QTest::qWait(10);
            }
            sign(u"spy"_s);
        });
        back.save();
    }

    // What a shop has added to a form: words that only stand there, a frame behind the boxes.
    void drawnByTheShop()
    {
        run(u"insert into kbxtable (djlx, lx, fieldname, fieldtitle, fieldwidth) values ('602', 'P', 'words', '说明', 3)"_s);
        run(u"insert into linetab (djlx, lx, sposx, sposy, lrbwidth, lrbheight, linewidth) values ('602', 'R', 2, 1, 300, 60, 2)"_s);
        Tdj_design_frm form(session, u"602"_s);
        form.resize(1170, 620);
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        auto *const words = form.findChild<QLineEdit *>(u"words"_s);
        QVERIFY(words);
        QCOMPARE(words->text(), u"零"_s);
        QVERIFY(words->isReadOnly());
        QWidget *head = words;
        while (!dynamic_cast<FieldForm *>(head))
            head = head->parentWidget();
        QCOMPARE(head->grab().toImage().pixelColor(150, 3), look::ink);
        picture(&form, u"approval-drawn"_s);
    }

    // Three people agree to a new drug, each with what the ones before have signed; then it becomes an article.
    // Who delivers a new drug has a name, however often it is tried to save without one.
    void deliveredByANumber()
    {
        Tdj_design_frm form(session, u"603"_s);
        form.resize(1170, 620);
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        for (const Definition definition(session, u"603"_s); const Rows::Row box : definition.heads())
            if (box.text(u"isnull") == u"Y" && form.document().text(box.text(u"fieldname")).isEmpty())
                form.document().head().set(box.text(u"fieldname"), u"清咽滴丸"_s);
        form.findChild<QWidget *>(u"businessscope"_s)->setFocus();
        {
            const Answer scopes(u"字段值列表"_s, [] {
                const auto *const list = QApplication::activeModalWidget()->findChild<QListWidget *>();
                QTRY_COMPARE(list->currentItem()->text(), u"化学药"_s); // what opens the list is looked for there
                press(u"Space, Home, Space, Return"_s);
            });
            type(u"化"_s);
        }
        const QString scope = form.document().text(u"businessscope"_s); // a drug has only one, the last that was ticked
        QVERIFY2(!scope.isEmpty() && !scope.contains(u'&') && scope != u"化学药", qPrintable(scope));
        form.findChild<QWidget *>(u"dwmch"_s)->setFocus();
        press(u"Ctrl+A"_s);
        type(u"hd3"_s);
        for (int i = 0; i < 2; ++i) {
            const Answer unknown(u"没有编号为“hd3”的单位"_s);
            press(u"Alt+S"_s);
        }
        press(u"Ctrl+A, Del"_s);
        {
            const Answer all(u"供货单位"_s, u"Return"_s); // for another one
            press(u"F4"_s);
        }
        QCOMPARE(form.document().text(u"dwmch"),
            run(u"select dwmch from mchk where danwbh = '01010001'"_s).first().text(u"dwmch"));
        picture(&form, u"new-drug"_s);
        QVERIFY(run(u"select from GSP_ShouYingYaoPin_Info where dwmch = 'hd3'"_s).isEmpty());
    }

    // Lists of goods are searched by their letters, too.
    void rejectedByItsLetters()
    {
        Tdj_design_frm form(session, u"620"_s);
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        form.findChild<QWidget *>(u"spbh"_s)->setFocus();
        const QString letters = run(u"select zjm from spkfk where spbh = '01020003'"_s).first().text(u"zjm");
        {
            const Answer list(u"不合格商品"_s, [&] {
                type(letters);
                press(u"Return"_s);
            });
            press(u"F4"_s);
        }
        QCOMPARE(form.document().text(u"spbh"), u"01020003"_s);
        form.document().discard();
    }

    void newDrug()
    {
        QString before;
        const auto stage = [&](const QString &type, const QString &source, const QString &signer) {
            KeyedDocument keyed(session, type);
            keyed.clerk.signer = signer;
            keyed.clerk.suits = [&](const Rows::Row &row) { return row.text(u"djbh") == before; };
            if (!source.isEmpty())
                keyed.command(u"dj_select_YP_"_s + source);
            for (const Rows::Row box : keyed.definition.heads()) {
                const QString name = box.text(u"fieldname");
                if (!keyed.document.text(name).isEmpty())
                    continue;
                if (isSignature(box))
                    keyed.head.wanted(name);
                else if (box.text(u"isnull") == u"Y")
                    keyed.type(name, u"清咽滴丸"_s);
            }
            before = keyed.save();
        };
        stage(u"603"_s, {}, u"采购甲"_s);
        stage(u"616"_s, u"GAA"_s, u"业务乙"_s);
        stage(u"617"_s, u"GAB"_s, u"质管丙"_s);
        stage(u"618"_s, u"GAC"_s, u"负责人丁"_s);
        QCOMPARE(run(u"select concat_ws(' ', CG_Signature, YW_Signature, QC_Signature, QS_Signature, GSP_Agree_QS) "
                     "as signed from GSP_ShouYingYaoPin_Info where djbh = :number"_s,
                     { { u"number"_s, before } })
                     .first()
                     .text(u"signed"),
            u"采购甲 业务乙 质管丙 负责人丁 是"_s);

        Modules modules;
        registerBaseData(modules);
        const std::unique_ptr<QWidget> goods(
            modules.find(u"FrmInfo_ShangPin"_s)->make(session, { {}, {}, u"spkfk"_s }));
        goods->resize(1170, 620);
        goods->show();
        QVERIFY(QTest::qWaitForWindowActive(goods.get()));
        const Answer agreed(u"首营药品审批表"_s);
        const Answer entry(u"信息快速录入维护"_s, [] { // none of them has said what it costs
            for (const QString &price : { u"零售价"_s, u"含税进价"_s }) {
                const Answer missing(price + u":不允许为空！"_s);
                press(u"Ctrl+S"_s);
                type(u"12.5"_s);
            }
            press(u"Ctrl+S"_s);
        });
        press(u"F6"_s);
        QCOMPARE(run(u"select count(*) as made from spkfk where spmch = '清咽滴丸' and isno_ShouYing = '是'"_s)
                     .first()
                     .integer(u"made"),
            1);
    }

    void reviewedAndWithdrawn()
    {
        const auto saved = [this] {
            KeyedDocument order(session, u"110"_s);
            order.type(u"danwbh"_s, u"01010001"_s);
            order.document.lines().append();
            order.typeCell(u"spbh"_s, u"01010001"_s);
            order.typeCell(u"shl"_s, u"5"_s);
            order.typeCell(u"hshj"_s, u"8"_s);
            order.document.lines().post();
            return order.save();
        };
        const QString number = saved();
        saved();
        const auto state = [&] {
            return run(u"select concat_ws(' ', shenhe, is_zx, shenhr) as state from jxddhz where djbh = :number"_s,
                { { u"number"_s, number } })
                .first()
                .text(u"state");
        };

        ReviewWindow review(session, reviewKind(session, u"SH_CGDD"_s));
        review.resize(1170, 620);
        review.show();
        QVERIFY(QTest::qWaitForWindowActive(&review));
        QCOMPARE(review.left().dataset()->count(), 2);
        auto *const wanted = review.findChild<QLineEdit *>(u"djbh"_s);
        wanted->setText(u"XSF"_s);
        QVERIFY(review.left().dataset()->isEmpty());
        wanted->setText(number.right(4));
        picture(&review, u"review"_s);
        const auto command = [](QWidget &window, const QString &caption) {
            for (QAction *const action : window.findChildren<QAction *>())
                if (action->text().startsWith(caption))
                    return action->trigger();
            QFAIL(qPrintable(caption));
        };
        run(u"update jxddhz set hsje = 4000 where djbh = :number"_s, { { u"number"_s, number } }); // by somebody else
        review.left().setFocus();
        review.left().tickAll();
        {
            const Answer looksAgain(number + u" 已被别人修改"_s);
            command(review, u"审核通过"_s);
        }
        QCOMPARE(state(), u"否 否"_s);
        wanted->clear();
        review.left().dataset()->first(); // looked at, not ticked
        command(review, u"审核通过"_s);
        QCOMPARE(state(), u"是 否 陆子安"_s);
        QCOMPARE(review.left().dataset()->count(), 1);
        session.changeSetting(u"采购收货单"_s, u"只提取已审核单据"_s, u"是"_s);
        KeyedDocument arrival(session, u"111"_s); // the other one waits for its review
        arrival.command(u"dj_tiqu_TQ_JHF"_s);
        QCOMPARE(arrival.document.lines().text(u"xgdjbh"), number);
        arrival.document.discard();
        review.right().tickAll();
        command(review, u"撤消审核"_s);
        QCOMPARE(state(), u"否 否 陆子安"_s);
        QVERIFY(review.left().ticks().isEmpty());

        ReviewWindow deletion(session, deletionKind(session, u"SC_DD"_s));
        deletion.show();
        deletion.left().dataset()->locate({ { u"djbh"_s, number } });
        command(deletion, u"删除单据"_s);
        QCOMPARE(state(), u"否 作废 陆子安"_s);
        {
            const Answer sure(u"确定永久删除此单吗?"_s, u"Y"_s);
            command(deletion, u"永久删除单据"_s);
        }
        QCOMPARE(state(), QString());
        QTRY_COMPARE(run(u"select string_agg(left(UserOperation, 4), ' ' order by RowID) as acts from S_Logs "
                         u"where UserOperation like '%' || :number"_s,
                         { { u"number"_s, number } })
                         .first()
                         .text(u"acts"),
            u"保存:  审核通过 撤消审核 删除单据 永久删除"_s);
    }
};

QTEST_MAIN(ApprovalTest)
#include "ApprovalTest.moc"
