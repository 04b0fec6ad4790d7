#pragma once

#include "client/cards/MemberCard.h"
#include "client/shell/Report.h"
#include "platform/widgets/Page.h"

// What a window does with one member's card.
struct CardWork
{
    QString name; // of the window
    CardSearch search;
    QString draft = {}; // stands for the number until there is one
    QList<FieldSpec> fields = {}; // besides those of the card
    Values initial = {};
    QString first = {}; // gets the focus when the card is known
    QStringList last = {}; // Enter goes from them to 保存; Tab to what may be typed besides
    QString question = {}; // before anything else
    QString reportCode = {}; // without it nothing is printed
    QStringList printed = {}; // name#caption of what templates know
    // Checks what was typed and posts it. What it returns is the number.
    std::function<QString(class CardWindow &)> post;
    std::function<void(class CardWindow &)> onPosted = {}; // in place of the dialog after a save
};

class CardWindow : public Page
{
public:
    CardWindow(Session &session, const CardWork &work);

    Session &session() const { return m_session; }
    FieldGroup &fields() { return m_form->fields(); }
    QString text(QStringView field) { return fields().text(field); }
    double number(QStringView field) { return text(field).toDouble(); }
    [[noreturn]] void refuse(QStringView field, const QString &text); // and goes there
    // Posts under a key that stays the same until the amounts are gone from the window. Pressed again after an answer,
    // or the card after it, got lost, it counts once. What it returns is the key.
    QString postOnce(const std::function<QString()> &draw, const std::function<void(const QString &key)> &post);

private:
    void save();
    void empty(); // what was typed besides the card
    bool hasTyped();
    void preview();
    Report report();

    Session &m_session;
    const CardWork m_work;
    FieldForm *m_form;
    QString m_key, m_keyCard; // for postOnce()
    std::optional<Report> m_receipt;
};
