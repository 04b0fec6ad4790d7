#include "client/shell/GoodsScan.h"

#include "client/shell/Session.h"
#include "platform/widgets/Field.h"
#include "platform/widgets/Grid.h"

#include <QAbstractItemView>
#include <QKeyEvent>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

GoodsScan goodsScan(Session &session, const QString &typed, const QKeyEvent &key)
{
    static const QRegularExpression endsInCode(u"\\d{12}$"_s);
    if ((key.key() != Qt::Key_Return && key.key() != Qt::Key_Enter) || !endsInCode.match(typed).hasMatch())
        return {};
    const Rows found = session.database().run(
        u"select sptm from spkfk where sptm in (right( :typed , 14), right( :typed , 13), right( :typed , 12)) "
        "and length(sptm) >= 12 order by length(sptm) desc limit 1"_s,
        { { u"typed"_s, typed } });
    if (found.isEmpty())
        return {};
    const QString code = found.first().text(u"sptm");
    return { code, typed.chopped(code.size()) };
}

// A click may have put the cursor into the middle of the text: the code stands before it.
GoodsScan goodsScan(Session &session, const Field &field, const QKeyEvent &key)
{
    const auto *const choice = qobject_cast<const QComboBox *>(field.widget());
    const auto *const line = choice ? choice->lineEdit() : qobject_cast<const QLineEdit *>(field.widget());
    if (!line)
        return goodsScan(session, field.text(), key);
    const QString text = line->text();
    GoodsScan scan = goodsScan(session, text.first(line->cursorPosition()), key);
    scan.before += text.sliced(line->cursorPosition());
    return scan;
}

QString takeGoodsScan(Session &session, Grid &grid, const QKeyEvent &key)
{
    constexpr auto unseen = "typedOverCell";
    const bool isText = !key.text().isEmpty() && key.text().at(0).isPrint();
    if (grid.view()->hasFocus()) { // a cell that can't be typed into shows nothing of it
        const QString typed = grid.property(unseen).toString();
        grid.setProperty(unseen, isText ? typed + key.text() : QString());
        return goodsScan(session, typed, key).code;
    }
    grid.setProperty(unseen, {});
    const GoodsScan scan = goodsScan(session, grid.typedText(), key);
    if (!scan.code.isEmpty())
        grid.setTypedText(scan.before.isEmpty() ? grid.dataset()->text(grid.currentField()) : scan.before);
    return scan.code;
}
