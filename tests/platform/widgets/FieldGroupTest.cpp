/*
 * Drives a form of fields bound to a dataset with real keys and clicks, and compares the text in
 * the fields with the values in the row. What is typed stays in its field until the focus leaves
 * or the row is posted; it then passes the dataset's onTyped and is either stored or refused, and
 * a refused field takes the focus back. Much of this happens only after the event at hand, so many
 * checks wait with QTRY or a short qWait. An Answer made beforehand deals with the message that is
 * expected.
 */
#include "platform/data/Dataset.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/FieldForm.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Page.h"
#include "tests/support/TestUser.h"

#include <QAbstractItemView>
#include <QCheckBox>
#include <QCompleter>
#include <QPushButton>
#include <QTabWidget>
#include <QTest>

using namespace Qt::StringLiterals;

// A record dialog over two goods.
class FieldGroupTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { applyLook(*qApp); }
    void init();
    // The dialog goes first, while the dataset its fields are bound to still exists; init replaces
    // the dataset afterwards.
    void cleanup() { m_dialog.reset(); }

    void showsTheCurrentRow();
    void showsWhatWorkHasMadeOfTheRow();
    void writesWhenTheFocusLeaves();
    void refusedTextStays();
    void refusedTextMakesPlaceForNews();
    void commandsDontType();
    void listedValuesOnly();
    void marksAreKeptUnseen();
    void collectsBeforeSaving();
    void cancelMayBeClickedAllTheSame();
    void cancelledRowTakesBackWhatWasTyped();
    void keysWalkThroughAllPages();
    void enterLeadsOutOfTheLastField();
    void refusedAtTheEndOfAPage();
    void hooksAfterLeaving();
    void nothingBeginsBelowAMessage();
    void renewedWhenTheFocusIsThere();
    void knowsWhatIsNotStored();
    void moneyHasItsDecimals();
    void kindsStoreTheirText_data();
    void kindsStoreTheirText();
    void listAddsAndRemoves();
    void lookupFindsByAnyColumn();
    void oneClickLeavesAnOfferedList();
    void valuesAreFetchedWhenTheListDrops();

private:
    // Keys reach the focused widget of the active window, so tests that open another window or a
    // list must call this before they go on.
    static void activate(QWidget &window)
    {
        window.activateWindow();
        QTRY_COMPARE(QGuiApplication::focusWindow(), window.windowHandle());
    }
    FieldGroup &fields() { return m_form->fields(); }
    QWidget &widget(const QString &name) { return *m_form->field(name)->widget(); }

    // Declared before the dialog, so it is also destroyed after it.
    std::unique_ptr<Dataset> m_data;
    std::unique_ptr<Dialog> m_dialog;
    // Belongs to the dialog's layout, as the cancel button does to the dialog: both pointers are
    // valid only between init and cleanup.
    FieldForm *m_form;
    QPushButton *m_cancel;
};

void FieldGroupTest::init()
{
    // The column names are in small letters, while the form asks for SPBH: names are matched
    // without regard to case.
    m_data = std::make_unique<Dataset>(
        QList<Dataset::Column>{ { u"spbh"_s }, { u"spmch"_s }, { u"shl"_s, Rows::Kind::Number }, { u"sxrq"_s },
            { u"ontime"_s }, { u"isjs"_s }, { u"beizhu"_s }, { u"gsp"_s }, { u"dw"_s } });
    for (const QString &name : { u"阿莫西林胶囊"_s, u"布洛芬缓释胶囊"_s }) {
        // The second row is appended last and stays the current one, so the tests begin with
        // 布洛芬缓释胶囊.
        m_data->append();
        m_data->set({ { u"spbh"_s, u"0101"_s }, { u"spmch"_s, name }, { u"shl"_s, 5 }, { u"isjs"_s, u"是"_s } });
        m_data->post();
    }
    m_dialog = std::make_unique<Dialog>(nullptr, u"商品"_s);
    // Two pages, and each kind of input that the tests need. The first field is read-only, so the
    // focus begins in spmch.
    m_form = new FieldForm(
        { { .name = u"SPBH"_s, .caption = u"编号"_s, .readOnly = true, .page = u"一"_s },
            { .name = u"spmch"_s, .caption = u"名称"_s, .required = true, .page = u"一"_s },
            { .name = u"shl"_s, .caption = u"数量(&K)："_s, .kind = FieldSpec::Number, .page = u"一"_s },
            { .name = u"sxrq"_s, .caption = u"效期"_s, .kind = FieldSpec::Date, .page = u"一"_s },
            { .name = u"ontime"_s, .caption = u"时间"_s, .kind = FieldSpec::Time, .page = u"二"_s },
            { .name = u"isjs"_s, .caption = u"现结"_s, .kind = FieldSpec::Check, .page = u"二"_s },
            { .name = u"dw"_s, .caption = u"单位"_s, .kind = FieldSpec::Choice, .page = u"二"_s },
            { .name = u"gsp"_s, .caption = u"范围"_s, .kind = FieldSpec::List, .page = u"二"_s },
            { .name = u"beizhu"_s, .caption = u"备注"_s, .kind = FieldSpec::Memo, .page = u"二"_s } },
        FieldForm::Dialog);
    m_dialog->content()->addWidget(m_form);
    m_dialog->addConfirm();
    m_cancel = m_dialog->addCancel();
    // From here on the fields follow the current row. The focus is set last, as it needs a window
    // that is visible and active.
    fields().bind(*m_data);
    m_dialog->resize(700, 500);
    m_dialog->show();
    activate(*m_dialog);
    fields().focusFirst();
}

void FieldGroupTest::showsTheCurrentRow()
{
    QCOMPARE(fields().text(u"spmch"), u"布洛芬缓释胶囊"_s);
    m_data->first();
    QCOMPARE(fields().text(u"SpMch"), u"阿莫西林胶囊"_s);
    m_data->set(u"spmch", u"头孢"_s);
    QCOMPARE(fields().text(u"spmch"), u"头孢"_s);
}

void FieldGroupTest::showsWhatWorkHasMadeOfTheRow()
{
    {
        // While this exists, changes of the row aren't shown at once but when events are
        // processed, or at the latest when it goes out of scope.
        const FieldGroup::Quiet quiet(fields());
        m_data->first();
        m_data->set(u"spmch", u"头孢"_s);
        QCOMPARE(fields().text(u"spmch"), u"布洛芬缓释胶囊"_s);
        QCoreApplication::processEvents(); // as a dialog does that asks something about it
        QCOMPARE(fields().text(u"spmch"), u"头孢"_s);
        m_data->cancel();
        // The cancel is held back like the changes before it, so the field still shows the
        // withdrawn name. The end of the block brings the stored one.
        QCOMPARE(fields().text(u"spmch"), u"头孢"_s);
    }
    QCOMPARE(fields().text(u"spmch"), u"阿莫西林胶囊"_s);
}

void FieldGroupTest::writesWhenTheFocusLeaves()
{
    QVERIFY(widget(u"spmch"_s).hasFocus());
    type(u"Aspirin"_s);
    // Typing alone doesn't touch the row.
    QCOMPARE(m_data->text(u"spmch"), u"布洛芬缓释胶囊"_s);
    m_data->set(u"shl", 7); // a change of the row leaves alone what is being typed
    QCOMPARE(fields().text(u"spmch"), u"Aspirin"_s);
    press(u"Tab"_s);
    QCOMPARE(m_data->text(u"spmch"), u"Aspirin"_s);
}

void FieldGroupTest::refusedTextStays()
{
    // The dataset asks this function before it stores what was typed: a returned value is taken,
    // an exception refuses it and leaves the old value.
    m_data->onTyped = [](const QString &column, const QVariant &typed) -> std::optional<QVariant> {
        if (column == u"shl" && typed.toDouble() > 100)
            throw Refused(u"-1 太大"_s); // as of a table, which doesn't know what it is called
        return typed;
    };
    fields().focus(*m_form->field(u"shl"));
    type(u"500"_s);
    for (const QString &key : { u"Return"_s, u"Tab"_s }) { // each time anew
        // The field puts its own caption before the message, without the key and the colon:
        // 数量(&K)： becomes 数量.
        const Answer answer(u"数量 -1 太大"_s);
        press(key);
        QTRY_VERIFY(widget(u"shl"_s).hasFocus());
        QVERIFY(m_form->field(u"shl")->isRefused());
        QCOMPARE(fields().text(u"shl"), u"500"_s);
        // The field keeps the 500 to be corrected, the row keeps its 5.
        QCOMPARE(m_data->number(u"shl"), 5);
    }
    type(u"50"_s); // in its place
    // The first new character already takes the mark of refusal away, before the value is checked
    // again.
    QVERIFY(!m_form->field(u"shl")->isRefused());
    press(u"Return"_s);
    QCOMPARE(m_data->number(u"shl"), 50);

    // A fault of the database is handled like a refusal: the text must not be lost because the
    // server was silent.
    m_data->onTyped = [](const QString &, const QVariant &) -> std::optional<QVariant> {
        throw DatabaseFault(u"服务器没有回答"_s, u"timeout"_s);
    };
    fields().focus(*m_form->field(u"shl"));
    type(u"60"_s);
    const Answer away(u"服务器没有回答"_s);
    press(u"Return"_s);
    QTRY_VERIFY(widget(u"shl"_s).hasFocus());
    QVERIFY(m_form->field(u"shl")->isRefused());
    QCOMPARE(fields().text(u"shl"), u"60"_s);
}

// A command fills in what was mistyped. The rest of the row, and the same value once more, leave the text to be
// corrected.
void FieldGroupTest::refusedTextMakesPlaceForNews()
{
    m_data->onTyped
        = [](const QString &, const QVariant &) -> std::optional<QVariant> { throw Refused(u"没有找到"_s); };
    const Field &amount = *m_form->field(u"shl");
    // The second round sets an empty value, which counts as news as well and clears the field.
    for (const QVariant &news : { QVariant(7), QVariant() }) {
        fields().focus(*m_form->field(u"shl"));
        type(u"500"_s);
        const Answer answer(u"没有找到"_s);
        press(u"Return"_s);
        QTRY_VERIFY(amount.isRefused());
        // The value of shl is the one it has already, and only beizhu may differ, so the mistyped
        // 500 stays.
        m_data->set({ { u"shl"_s, m_data->value(u"shl") }, { u"beizhu"_s, news } });
        QCOMPARE(amount.text(), u"500"_s);
        QVERIFY(amount.isRefused());
        m_data->set(u"shl", news);
        QCOMPARE(amount.text(), news.toString());
        QVERIFY(!amount.isRefused());
        // Ends this round, so that the next one begins with nothing left over to store.
        m_data->settle(); // it isn't taken for typed any more
    }
}

// Alt with a letter is a command. It types nothing, also when there is no such command.
void FieldGroupTest::commandsDontType()
{
    // One field each of the kinds line, choice and memo, as they take their keys through different
    // widgets.
    for (const QString &name : { u"spmch"_s, u"dw"_s, u"beizhu"_s }) {
        fields().focus(*m_form->field(name));
        // Sent with the text "w", as some systems deliver Alt with a letter; a field that looks
        // only at the text would type it.
        QTest::sendKeyEvent(QTest::Click, m_dialog->windowHandle(), Qt::Key_W, u"w"_s, Qt::AltModifier);
        QVERIFY(!m_form->field(name)->isModified());
    }
    press(u"Alt+K"_s); // the key in a caption
    QVERIFY(widget(u"shl"_s).hasFocus());
}

void FieldGroupTest::listedValuesOnly()
{
    auto &choice = static_cast<ChoiceField &>(widget(u"dw"_s));
    // Without this, a choice also takes text that isn't in its list, as the row "choice, typed"
    // further below shows.
    choice.setListedOnly(true);
    choice.valuesWanted = [] { return QStringList{ u"是"_s, u"No"_s }; };
    fields().focus(choice);
    {
        const Answer refusal(u"不在列表中"_s);
        type(u"w"_s);
        press(u"Return"_s);
        QTRY_VERIFY(choice.hasFocus());
    }
    QCOMPARE(m_data->text(u"dw"), QString());
    press(u"F4"_s); // to the list, without another refusal
    QVERIFY(choice.view()->isVisible());
    choice.hidePopup();
    activate(*m_dialog);
    fields().focus(choice);
    type(u"no"_s);
    press(u"Return"_s);
    // "no" finds the entry in spite of its small letter, and the spelling of the list is stored.
    QCOMPARE(m_data->text(u"dw"), u"No"_s);
}

void FieldGroupTest::marksAreKeptUnseen()
{
    auto &choice = static_cast<ChoiceField &>(widget(u"dw"_s));
    // What follows the @ belongs to the value but isn't shown. The user sees 银卡, the row holds
    // 银卡@price2.
    choice.setValues({ u"银卡@price2"_s, u"金卡@price3"_s });
    m_data->set(u"dw", u"老卡@price4"_s); // no longer in the list
    QCOMPARE(choice.currentText(), u"老卡"_s);
    // Collecting a field that nobody touched must not cut the value down to the part that is
    // shown.
    m_data->collect();
    QCOMPARE(m_data->text(u"dw"), u"老卡@price4"_s);
    fields().focus(choice);
    press(u"Ctrl+A"_s);
    type(u"金卡"_s);
    // The typed name is looked up in the list and gets its mark back from there.
    QCOMPARE(fields().text(u"dw"), u"金卡@price3"_s); // as a dialog without rows asks for it
    m_data->collect();
    QCOMPARE(m_data->text(u"dw"), u"金卡@price3"_s);
    QCOMPARE(choice.currentText(), u"金卡"_s);
}

// As with a shortcut: the focus stays where it is.
void FieldGroupTest::collectsBeforeSaving()
{
    type(u"Aspirin"_s);
    // Posting collects the text of the focused field first; otherwise a save by shortcut would
    // miss what was typed last.
    m_data->post();
    QCOMPARE(m_data->text(u"spmch"), u"Aspirin"_s);

    fields().focus(*m_form->field(u"sxrq"));
    type(u"1399"_s);
    const Answer answer(u"yyyy-mm-dd"_s);
    // guarded shows the refusal as a message and returns false, so the caller learns that nothing
    // was posted.
    QVERIFY(!guarded(m_dialog.get(), [&] { m_data->post(); }));
    // The focus is put back by a later event, so it has to be given time before it is checked.
    QTest::qWait(10);
    QTRY_VERIFY(widget(u"sxrq"_s).hasFocus());
    QVERIFY(m_form->field(u"sxrq")->isRefused());
}

void FieldGroupTest::cancelMayBeClickedAllTheSame()
{
    fields().focus(*m_form->field(u"sxrq"));
    type(u"abc"_s);
    // Leaving the date for any other place would refuse "abc". No Answer is prepared here, as the
    // cancel button must be reached without a message.
    click(m_cancel, m_cancel->rect().center()); // without a message
    QTest::qWait(10);
    QVERIFY(!m_dialog->isVisible());
}

void FieldGroupTest::cancelledRowTakesBackWhatWasTyped()
{
    m_data->set(u"shl", 9);
    type(u"Aspirin"_s);
    // Cancelling drops both the stored change of shl and the name that is still only typed.
    m_data->cancel();
    QCOMPARE(fields().text(u"spmch"), u"布洛芬缓释胶囊"_s);
    QVERIFY(!m_form->field(u"spmch")->isModified());
}

void FieldGroupTest::keysWalkThroughAllPages()
{
    // The widgets carry their field's name as object name, which makes the way of the focus
    // readable.
    const auto place = [] { return QApplication::focusWidget()->objectName(); };
    QStringList places;
    // From spmch, the first Return leads to shl and Down to sxrq. The next Return crosses to the
    // second page, where Up goes back from isjs to ontime before Return goes on to the memo.
    for (const QString &key : u"Return Down Return Down Up Return Return Return Return"_s.split(u' ')) {
        press(key);
        places += place();
    }
    QCOMPARE(places.join(u' '), u"shl sxrq ontime isjs ontime isjs dw gsp beizhu"_s);
    QCOMPARE(m_form->findChild<QTabWidget *>()->currentIndex(), 1);
    // In a memo Return belongs to the text, so Tab is the way out.
    press(u"Return"_s); // a new line
    QCOMPARE(place(), u"beizhu"_s);
    press(u"Tab"_s);
    QVERIFY(qobject_cast<QPushButton *>(QApplication::focusWidget()));
}

void FieldGroupTest::enterLeadsOutOfTheLastField()
{
    // Memo is left out, since Return makes a new line there.
    for (const FieldSpec::Kind kind : { FieldSpec::Text, FieldSpec::Number, FieldSpec::Choice, FieldSpec::Date,
             FieldSpec::Check, FieldSpec::Lookup, FieldSpec::Picked }) {
        Dialog dialog(nullptr, u"添加资料文件"_s);
        auto *const form = new FieldForm({ { .name = u"last"_s, .kind = kind } }, FieldForm::Dialog);
        dialog.content()->addWidget(form);
        const QPushButton *const next = dialog.addConfirm();
        dialog.show();
        activate(dialog);
        form->fields().focusFirst();
        press(u"Return"_s);
        // Return must stop at the button and not press it. The kind is added to the message
        // because the loop would otherwise not tell which one failed.
        QVERIFY2(next->hasFocus(), qPrintable(QString::number(kind)));
    }
}

// The first field of the next page was to get the focus.
void FieldGroupTest::refusedAtTheEndOfAPage()
{
    const auto *const pages = m_form->findChild<QTabWidget *>();
    fields().focus(*m_form->field(u"sxrq"));
    type(u"abc"_s);
    // The function runs while the message is open and looks at the pages behind it: they must not
    // have turned before the date was accepted.
    const Answer answer(u"yyyy-mm-dd"_s, [&] {
        QCOMPARE(pages->currentIndex(), 0);
        press(u"Return"_s);
    });
    press(u"Return"_s);
    QTRY_VERIFY(widget(u"sxrq"_s).hasFocus());
    QCOMPARE(pages->currentIndex(), 0);
}

// They run when the focus has gone on, so they may open dialogs and send it elsewhere.
void FieldGroupTest::hooksAfterLeaving()
{
    QStringList left;
    // Called with the field that was left and whether its text was changed; + and - record that.
    fields().onLeave = [&](Field &field, bool changed) {
        left += field.name() + (changed ? u"+"_s : u"-"_s);
        // A refusal from here comes when the focus is already in the next field, and must bring it
        // back and mark the field like one from the dataset.
        if (changed && field.text() == u"x"_s)
            throw Refused(u"没有可选记录"_s);
    };
    press(u"Return"_s);
    press(u"Up"_s);
    type(u"x"_s);
    const Answer answer(u"没有可选记录"_s);
    press(u"Return"_s);
    QTRY_VERIFY(widget(u"spmch"_s).hasFocus());
    QVERIFY(m_form->field(u"spmch")->isRefused());
    // spmch is left unchanged, then shl by Up, and then spmch again with the x in it.
    QCOMPARE(left, QStringList({ u"spmch-"_s, u"shl-"_s, u"spmch+"_s }));
}

// The message may ask about what would begin something else.
void FieldGroupTest::nothingBeginsBelowAMessage()
{
    QStringList entered;
    fields().onEnter = [&](const Field &field) { entered += field.name(); };
    const Answer answer(u"还要再录一件吗"_s, [&] {
        // Gives the pending event its chance: if onEnter could run below the message, the list
        // wouldn't be empty here.
        QTest::qWait(10);
        QCOMPARE(entered, QStringList());
        press(u"Return"_s);
    });
    fields().focus(*m_form->field(u"shl"));
    tell(m_dialog.get(), u"还要再录一件吗"_s);
    // Put off, not dropped: it comes once, after the message has been closed.
    QTRY_COMPARE(entered, QStringList{ u"shl"_s });
}

// What is typed next replaces the text, as it would have replaced the one before.
void FieldGroupTest::renewedWhenTheFocusIsThere()
{
    // Sets the text of shl when shl has the focus already. The new text must be selected like the
    // old one, or typing 50 would add to the 12.
    fields().onLeave = [&](const Field &, bool) { fields().setText(u"shl", u"12"_s); };
    press(u"Return"_s);
    QTRY_COMPARE(fields().text(u"shl"), u"12"_s);
    type(u"50"_s);
    QCOMPARE(fields().text(u"shl"), u"50"_s);
}

// Leaving a field stores nothing yet.
void FieldGroupTest::knowsWhatIsNotStored()
{
    const auto retype = [&](const QString &text) {
        fields().focus(*m_form->field(u"spmch"));
        type(text);
        press(u"Tab"_s);
    };
    QVERIFY(!fields().hasChanges());
    retype(u"Aspirin"_s);
    // The name is in the row by now, but the row isn't posted, and that is what counts.
    QVERIFY(fields().hasChanges());
    m_data->post();
    QVERIFY(!fields().hasChanges());
    retype(u"Ibuprofen"_s);
    m_data->cancel();
    QVERIFY(!fields().hasChanges());
    m_data->append();
    // A new row without input is nothing that could be lost.
    QVERIFY(!fields().hasChanges());

    Page page; // nothing is bound here, and only a command stores it
    FieldGroup &typed = page.addFields({ { .name = u"je"_s }, { .name = u"beizhu"_s } });
    typed.setText(u"je", u"0"_s);
    // Makes the page watch these fields, with their present text as the stored one: je counts as
    // changed when it differs from "0".
    page.keepTyped(typed);
    page.show();
    activate(page);
    typed.focusFirst();
    type(u"5"_s);
    press(u"Tab"_s);
    {
        const Answer stays(u"还没有保存"_s);
        // close() asks first and returns false when the page stays open.
        QVERIFY(!page.close());
    }
    activate(page); // the fixture's window is open, too
    typed.focusFirst();
    type(u"0"_s); // as it was
    press(u"Tab"_s);
    // The text is compared, not the fact that somebody typed, so a return to 0 is no change.
    QVERIFY(!page.hasChanges());
    typed.focusFirst();
    type(u"5"_s);
    // Takes the 5 as stored, so the page closes without a question.
    typed.setStored();
    QVERIFY(page.close());
}

// Also in a window without a row. How it is shown is no change, and costs no digit.
void FieldGroupTest::moneyHasItsDecimals()
{
    Page page;
    FieldGroup &fields = page.addFields({ { .name = u"ye"_s, .caption = u"余额:"_s, .kind = FieldSpec::Number },
        { .name = u"lshj"_s, .caption = u"零售价"_s, .kind = FieldSpec::Number },
        { .name = u"shl"_s, .caption = u"数量"_s, .kind = FieldSpec::Number } });
    const auto shown = [&] { return fields.text(u"ye") + u' ' + fields.text(u"lshj") + u' ' + fields.text(u"shl"); };
    fields.setValues({ { u"ye"_s, 12.8 }, { u"lshj"_s, u"0.06255"_s }, { u"shl"_s, 3 } });
    // Amounts of money are filled up to two decimals but not rounded to them, so 0.06255 stays
    // whole. The quantity gets none.
    QCOMPARE(shown(), u"12.80 0.06255 3"_s);
    page.show();
    activate(page);
    fields.focusFirst();
    // The same numbers typed again, 12.8 where 12.80 is shown, must not count as a change.
    for (const QString &typed : { u"12.8"_s, u"0.06255"_s, u"3"_s }) {
        type(typed);
        press(u"Return"_s);
    }
    QCOMPARE(shown(), u"12.80 0.06255 3"_s);
    QVERIFY(!fields.hasChanges());

    Dataset card(
        { { u"ye"_s, Rows::Kind::Number }, { u"lshj"_s, Rows::Kind::Number }, { u"shl"_s, Rows::Kind::Number } });
    card.append();
    card.set({ { u"ye"_s, u"5"_s }, { u"lshj"_s, u"1.5"_s }, { u"shl"_s, u"1.5"_s } });
    card.post();
    fields.bind(card);
    // Bound fields follow the same rule, here with numbers that come from the row.
    QCOMPARE(shown(), u"5.00 1.50 1.5"_s);
    fields.focusFirst();
    for (const QString &name : { u"ye"_s, u"shl"_s }) { // one has the keys already
        const QWidget *const field = fields.field(name)->widget();
        // A click selects the whole number, also in the field that has the focus already.
        // Otherwise the 50 would land among the digits of 5.00.
        click(field, { field->width() - 12, field->height() / 2 }); // among its decimals
        type(u"50"_s);
        press(u"Return"_s);
    }
    QCOMPARE(shown(), u"50.00 1.50 50"_s);
    fields.focusFirst();
    type(u"6901234567890"_s); // scanned
    // Thirteen digits in an amount come from a scanner that was aimed at the wrong field, and are
    // refused with this message.
    const Answer refusal(u"刚才扫入的是条码"_s);
    press(u"Return"_s);
    // The row holds the plain 50 from before; the .00 exists only in the field.
    QCOMPARE(card.text(u"ye"), u"50"_s);
}

void FieldGroupTest::kindsStoreTheirText_data()
{
    QTest::addColumn<QString>("name");
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("stored");
    QTest::newRow("text without blanks") << u"spmch"_s << u" Aspirin "_s << u"Aspirin"_s;
    QTest::newRow("number with wide digits") << u"shl"_s << u"１２.5"_s << u"12.5"_s;
    QTest::newRow("date") << u"sxrq"_s << u"20281231"_s << u"2028-12-31"_s;
    // Three digits are no full time. The expected text is empty because the row had none before.
    QTest::newRow("time") << u"ontime"_s << u"930"_s << QString(); // refused
    // Here the second column is the name of a key, not text: Space turns the 是 from init into 否.
    QTest::newRow("check") << u"isjs"_s << u"Space"_s << u"否"_s;
    QTest::newRow("choice, typed") << u"dw"_s << u"box"_s << u"box"_s;
}

void FieldGroupTest::kindsStoreTheirText()
{
    QFETCH(QString, name);
    QFETCH(QString, typed);
    fields().focus(*m_form->field(name));
    // Filled only for the time, since no other row of the table expects a message.
    std::optional<Answer> refusal;
    if (name == u"ontime")
        refusal.emplace(u"HH:MM:SS"_s);
    if (name == u"isjs")
        press(typed);
    else
        type(typed);
    press(u"Return"_s);
    QTest::qWait(10);
    QTEST(m_data->text(name), "stored");
}

void FieldGroupTest::listAddsAndRemoves()
{
    auto &list = static_cast<ListField &>(widget(u"gsp"_s));
    list.valuesWanted = [] { return QStringList{ u"中成药"_s, u"抗生素"_s }; };
    fields().focus(list);
    // Ins fetches the offered values and adds both; the text joins them with &.
    press(u"Ins"_s);
    QCOMPARE(list.text(), u"中成药&抗生素"_s);
    list.setCurrentRow(0);
    // The two answers are used in their order: the first Del is declined and leaves both values,
    // the second is confirmed with O and removes the selected one.
    const Answer no(u"确定删除吗?"_s), yes(u"确定删除吗?"_s, u"O"_s);
    press(u"Del"_s);
    QCOMPARE(list.values().size(), 2);
    press(u"Del"_s);
    press(u"Tab"_s);
    // The list is stored like other fields, when the focus leaves it.
    QCOMPARE(m_data->text(u"gsp"), u"抗生素"_s);
}

void FieldGroupTest::lookupFindsByAnyColumn()
{
    auto *lookup = new LookupField(u"dw"_s);
    m_dialog->content()->addWidget(lookup);
    fields().add(lookup);
    // A widget added to a visible window is shown by a later event, and a hidden one can't take
    // the focus.
    QTest::qWait(0);
    fields().focus(*lookup);
    {
        // F4 on a lookup without rows explains itself instead of opening an empty list.
        const Answer empty(u"列表里还没有内容"_s);
        press(u"F4"_s);
    }
    lookup->setRows({ u"编号"_s, u"名称"_s },
        { { u"A-01"_s, u"yiyao"_s }, { u"A-02"_s, u"lengcang"_s }, { u"B-01"_s, u"yinliang"_s } });
    // Found in the names of the first and the third row, though the field's own text is the number
    // in the first column. One Down therefore leads to B-01.
    type(u"yi"_s);
    QWidget *list = lookup->findChild<QCompleter *>()->popup();
    QVERIFY(list->isVisible());
    QTest::keyClick(list, Qt::Key_Down);
    QTest::keyClick(list, Qt::Key_Return);
    QCOMPARE(lookup->text(), u"B-01"_s);
    QCOMPARE(lookup->row().value(1), u"yinliang"_s);
    QVERIFY(lookup->isModified());
}

void FieldGroupTest::oneClickLeavesAnOfferedList()
{
    auto *const lookup = new LookupField(u"dw"_s);
    lookup->setRows({ u"名称"_s }, { { u"yiyao"_s } });
    auto *const check = new QCheckBox(u"全部"_s);
    m_dialog->content()->addWidget(check); // the list opens on the other side
    m_dialog->content()->addWidget(lookup);
    QTest::qWait(0);
    lookup->setFocus();
    type(u"yi"_s);
    const QWidget *const list = lookup->findChild<QCompleter *>()->popup();
    QVERIFY(list->isVisible());
    // The same click must close the list and reach the box. If the list swallowed it, the user
    // would have to click twice.
    click(check, { 8, check->height() / 2 });
    QVERIFY(!list->isVisible());
    QVERIFY(check->isChecked());
}

void FieldGroupTest::valuesAreFetchedWhenTheListDrops()
{
    auto &choice = static_cast<ChoiceField &>(widget(u"dw"_s));
    int asked = 0;
    choice.valuesWanted = [&] {
        ++asked;
        return QStringList{ u"盒"_s, u"瓶"_s };
    };
    fields().focus(choice);
    // The focus alone must not fetch anything, as the values may cost a query.
    QCOMPARE(asked, 0);
    choice.setProperty("required", true);
    // An empty required choice isn't left by Return: it drops its list, and that is when the
    // values are asked for.
    press(u"Return"_s);
    QCOMPARE(asked, 1);
    QVERIFY(choice.view()->isVisible());
    // The first entry is current in the open list, so Return takes 盒.
    QTest::keyClick(choice.view(), Qt::Key_Return);
    QCOMPARE(choice.text(), u"盒"_s);
    activate(*m_dialog); // offscreen, a closed list doesn't give the focus back
    // With a value in it, the second Return leaves the field and stores the text.
    press(u"Return"_s);
    QCOMPARE(m_data->text(u"dw"), u"盒"_s);
}

QTEST_MAIN(FieldGroupTest)
#include "FieldGroupTest.moc"
