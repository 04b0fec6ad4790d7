#pragma once

#include "client/definitions/Clerk.h"

class Definition;
class Session;

// Whoever sits at a window: it asks her with message boxes, lists and dialogs of its own.
class WindowClerk : public Clerk
{
public:
    // With the definition of a document, lists look as its lines do.
    WindowClerk(QWidget &at, Session &session, const Definition *document = nullptr);

    void tell(const QString &text, Sign sign, const QString &title) override;
    std::optional<bool> ask(const QString &text, const Question &question) override;
    QList<Values> choose(const PickList &list, const Rows &rows) override;
    bool choose(const ChooserKind &kind) override;
    std::optional<QString> write(const QString &title, const QString &label, const QString &text,
        const std::function<void(const QString &)> &check) override;
    QString sign() override;
    QWidget *window() override { return &m_at; }

    std::function<void(const QString &name)> toHead, toColumn; // take her there
    void showHead(const QString &field) override;
    void showColumn(const QString &column) override;

private:
    QWidget &m_at;
    Session &m_session;
    const Definition *m_document;
};
