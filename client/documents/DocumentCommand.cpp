#include "client/documents/DocumentCommand.h"

using namespace Qt::StringLiterals;

static QHash<QString, DocumentCommand> &commands()
{
    static QHash<QString, DocumentCommand> commands;
    return commands;
}

void addDocumentCommand(const QString &name, const DocumentCommand &command) { commands().insert(name, command); }

bool runDocumentCommand(const QString &name, OpenDocument &document, Clerk &clerk, const QString &box)
{
    if (const DocumentCommand command = commands().value(name)) {
        command(document, clerk, box);
        return true;
    }
    for (auto each = commands().cbegin(); each != commands().cend(); ++each) {
        if (!each.key().endsWith(u'_') || !name.startsWith(each.key()))
            continue;
        const DocumentCommand command = *each; // which may add others
        command(document, clerk, name.mid(each.key().size()));
        return true;
    }
    return false;
}
