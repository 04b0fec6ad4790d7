/*
 * Asks for printer, pages and copies in one form and turns the answers into a PrintChoice. The
 * confirm handler fills the choice and throws Refused for values out of range; the choice is
 * returned only when the dialog was accepted.
 */
#include "platform/reports/PrintDialog.h"

#include "platform/data/Errors.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/FieldForm.h"

#include <QBoxLayout>

using namespace Qt::StringLiterals;

std::optional<PrintChoice> askHowToPrint(QWidget *at, const PrintedReport &report, int currentPage)
{
    const QStringList names = printers();
    if (names.isEmpty())
        throw Refused(u"没有可用的打印机，请先在系统里安装打印机。"_s);
    // These two captions are also the values that the handler compares with. The user counts pages
    // from 1, currentPage from 0.
    const QString all = u"全部（%1 页）"_s.arg(report.pages.size()),
                  current = u"当前页（第 %1 页）"_s.arg(currentPage + 1);

    Dialog dialog(at, u"打印"_s);
    FieldForm form(
        { { .name = u"printer"_s, .caption = u"打印机"_s, .kind = FieldSpec::Choice, .width = 2, .values = names },
            { .name = u"pages"_s,
                .caption = u"页码范围"_s,
                .kind = FieldSpec::Choice,
                .width = 2,
                .values = { all, current } },
            { .name = u"copies"_s, .caption = u"份数"_s, .kind = FieldSpec::Number } },
        FieldForm::Dialog);
    FieldGroup &fields = form.fields();
    const QString usual = printerFor(report);
    fields.setValues({ { u"printer"_s, usual }, { u"pages"_s, all }, { u"copies"_s, 1 } });
    dialog.content()->addWidget(&form);
    dialog.resize(400, 224);

    PrintChoice choice;
    dialog.addConfirm(u"打印(&P)"_s, [&] {
        fields.collect();
        choice.printer = fields.text(u"printer");
        choice.copies = fields.text(u"copies").toInt();
        const QString pages = fields.text(u"pages");
        // Text that is neither caption is read as a range: "2-5" gives 2 and 5, and "3" has a
        // single part, which is both first and last.
        const QStringList range = pages.split(u'-');
        choice.from = pages == all ? 1 : pages == current ? currentPage + 1 : range.first().toInt();
        choice.to = pages == all ? int(report.pages.size()) : pages == current ? currentPage + 1 : range.last().toInt();
        // toInt() gives 0 for what is no number, so words and empty fields are refused here and
        // below.
        if (choice.copies < 1 || choice.copies > 999)
            throw Refused(u"份数请填 1 到 999。"_s);
        if (choice.from < 1 || choice.to < choice.from || choice.to > report.pages.size())
            throw Refused(u"页码范围请填成“3”或“2-5”这样，最多到第 %1 页。"_s.arg(report.pages.size()));
    });
    dialog.addCancel();
    return dialog.exec() == QDialog::Accepted ? std::optional(choice) : std::nullopt;
}
