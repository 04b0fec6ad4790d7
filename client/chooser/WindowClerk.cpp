#include "client/chooser/WindowClerk.h"

#include "client/chooser/Chooser.h"
#include "client/definitions/PickDialog.h"
#include "client/shell/SignatureDialog.h"

WindowClerk::WindowClerk(QWidget &at, Session &session, const Definition *document)
    : m_at(at)
    , m_session(session)
    , m_document(document)
{
}

void WindowClerk::tell(const QString &text, Sign sign, const QString &title) { ::tell(&m_at, text, sign, title); }

std::optional<bool> WindowClerk::ask(const QString &text, const Question &question)
{
    return askOrLeave(&m_at, text, question);
}

QList<Values> WindowClerk::choose(const PickList &list, const Rows &rows)
{
    return pickFromList(&m_at, m_session, list, rows, m_document);
}

bool WindowClerk::choose(const ChooserKind &kind) { return ::choose(&m_at, m_session, kind).has_value(); }

std::optional<QString> WindowClerk::write(
    const QString &title, const QString &label, const QString &text, const std::function<void(const QString &)> &check)
{
    return askText(&m_at, title, label, text, check);
}

QString WindowClerk::sign() { return signature(&m_at, m_session); }

void WindowClerk::showHead(const QString &field)
{
    if (toHead)
        toHead(field);
}

void WindowClerk::showColumn(const QString &column)
{
    if (toColumn)
        toColumn(column);
}
