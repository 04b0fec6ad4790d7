#pragma once

#include "client/definitions/Scheme.h"
#include "platform/widgets/Message.h"

struct ChooserKind;
class QWidget;

// What can be chosen, and what may speak against it.
struct PickList
{
    QString name; // of the dialog
    Scheme scheme;
    QString layout; // under which its columns are kept
    bool several = false;
    std::function<void(const Values &row)> check = {}; // may throw Refused; then the list stays open
    std::function<bool(const Values &row)> offers = {}; // the others aren't shown
};

// The person at a window, as the rules behind it see her: the window asks with boxes and lists, a test answers by
// itself. What ends her action is thrown as Refused.
class Clerk
{
public:
    virtual ~Clerk() = default;
    virtual void tell(const QString &text, Sign sign = Sign::Warning, const QString &title = {}) = 0;
    virtual std::optional<bool> ask(const QString &text, const Question &question) = 0; // nothing: she left
    virtual QList<Values> choose(const PickList &list, const Rows &rows) = 0; // none: she left
    // Another document, and of its lines; the kind says what then happens to them. False when she left.
    virtual bool choose(const ChooserKind &kind) = 0;
    // One line of text. The check may throw Refused; then she can correct it. Nothing: she left.
    virtual std::optional<QString> write(const QString &title, const QString &label, const QString &text,
        const std::function<void(const QString &)> &check)
        = 0;
    // Who has signed, each with a password of her own. Empty: nobody.
    virtual QString sign() = 0;
    // What a window of its own opens over; null when nobody looks.
    virtual QWidget *window() = 0;
    // Where she goes on after a refusal.
    virtual void showHead(const QString &field) = 0;
    virtual void showColumn(const QString &column) = 0;
};
