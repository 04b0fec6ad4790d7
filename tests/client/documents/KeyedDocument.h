#pragma once

#include "client/documents/DocumentCommand.h"
#include "client/documents/HeadEntry.h"
#include "client/documents/LineEntry.h"
#include "client/documents/SaveRoute.h"
#include "client/shell/Session.h"

#include <QTest>

// Takes the first row that nothing speaks against, says yes, and remembers what it was told.
class TestClerk : public Clerk
{
public:
    void tell(const QString &text, Sign, const QString &) override { said += text; }
    std::optional<bool> ask(const QString &text, const Question &) override
    {
        said += text;
        return answer;
    }
    QList<Values> choose(const PickList &list, const Rows &rows) override
    {
        lists += list.name;
        if (list.several) {
            QList<Values> chosen;
            for (const Rows::Row row : rows) {
                if (chosen.size() == several || (suits && !suits(row)))
                    continue;
                if (list.check)
                    list.check(row.values());
                chosen += row.values();
            }
            return chosen;
        }
        for (const Rows::Row row : rows) {
            if ((suits && !suits(row)) || (list.offers && !list.offers(row.values())))
                continue;
            try {
                if (list.check)
                    list.check(row.values());
                return { row.values() };
            } catch (const Refused &refused) {
                said += refused.text;
            }
        }
        return {};
    }
    // Takes the first document that suits, with all its lines.
    bool choose(const ChooserKind &kind) override
    {
        lists += kind.name;
        Values fields = kind.initial;
        for (const FieldSpec &field : kind.fields)
            fields.set(field.name, field.name == u"number" ? number : kind.initial.value(field.name).toString());
        const Rows heads = kind.heads(fields);
        for (const Rows::Row head : heads) {
            if (suits && !suits(head))
                continue;
            Values known = fields;
            known.set(head.values());
            Chosen chosen{ .head = head.values(), .heads = { head.values() }, .lines = {}, .fields = fields };
            if (kind.lines)
                for (const Rows rows = kind.lines(known); const Rows::Row line : rows)
                    chosen.lines += line.values();
            if (kind.take)
                kind.take(chosen);
            return true;
        }
        said += kind.none;
        return false;
    }
    std::optional<QString> write(const QString &, const QString &, const QString &text,
        const std::function<void(const QString &)> &check) override
    {
        static int last = 0;
        const QString unique = written.isEmpty() ? text + QString::number(++last) : written;
        check(unique);
        return unique;
    }
    QString sign() override { return signer; }
    QWidget *window() override { return nullptr; }
    void showHead(const QString &field) override { at = field; }
    void showColumn(const QString &column) override { at = column; }

    std::optional<bool> answer = true;
    int several = 2; // so many of a list from which she may take them
    std::function<bool(const Rows::Row &row)> suits; // otherwise any row does
    QString number; // typed where a list of documents is searched by it
    QString written; // otherwise something new each time
    QStringList said, lists;
    QString signer = QStringLiteral("陆子安");
    QString at; // where she was sent
};

// A document keyed in without a window.
class KeyedDocument
{
public:
    KeyedDocument(Session &session, const QString &type)
        : definition(session, type)
        , document(session, definition)
    {
        document.beginFirst();
    }

    void type(const QString &box, const QString &text)
    {
        if (!document.head().has(box))
            return;
        document.head().set(box, text);
        head.typed(box);
    }
    void typeCell(const QString &column, const QString &text) { document.lines().enter(column, text); }

    void command(const QString &name) { QVERIFY2(runDocumentCommand(name, document, clerk), qPrintable(name)); }

    QString save()
    {
        const QString number = SaveRoute(document, clerk).save();
        document.discard();
        return number;
    }

    TestClerk clerk;
    Definition definition;
    OpenDocument document;
    LineEntry lines{ document, clerk };
    HeadEntry head{ document, clerk };
};
