#pragma once

#include <QString>
#include <stdexcept>

// What the user asked for isn't allowed. The text is for the user; without one the action just ends.
class Refused : public std::exception
{
public:
    Refused() = default;
    explicit Refused(const QString &text, const QString &code = {})
        : text(text)
        , code(code)
        , m_what(text.toUtf8())
    {
    }
    static Refused titled(const QString &title, const QString &text)
    {
        Refused refused(text);
        refused.title = title;
        return refused;
    }

    const char *what() const noexcept override { return m_what.constData(); }

    QString text;
    QString code; // of a database function; see refuse() there
    QString line; // of an open document that it speaks of: its RowGuid
    QString title; // of the message, when it has one of its own

private:
    QByteArray m_what = "refused";
};

// The sqlState when a newer program has taken away what this one needs.
const auto outdatedProgram = QStringLiteral("outdated");

// A fault of ours or of the server. The text is a sentence for the user, the details are for the log.
class DatabaseFault : public std::runtime_error
{
public:
    DatabaseFault(const QString &text, const QString &details, const QString &sqlState = {})
        : std::runtime_error(details.toStdString())
        , text(text)
        , details(details)
        , sqlState(sqlState)
    {
    }
    // In the words of who needs the statement, unless that isn't what is wrong.
    DatabaseFault saying(const QString &other) const
    {
        return DatabaseFault(sqlState == outdatedProgram ? text : other, details, sqlState);
    }

    QString text;
    QString details;
    QString sqlState;
};

// The server is gone. Whether the last command was carried out is unknown when it had been sent.
class ConnectionLost : public DatabaseFault
{
public:
    using DatabaseFault::DatabaseFault;

    bool isStarting = false; // the server is there and will soon answer
};

// Somebody else has changed or deleted the row meanwhile; nothing was overwritten.
class RowChanged : public Refused
{
public:
    using Refused::Refused;
};
