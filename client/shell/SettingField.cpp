#include "client/shell/SettingField.h"

#include "client/shell/Secrets.h"
#include "platform/data/Joined.h"

using namespace Qt::StringLiterals;

void keepSetting(Session &session, const QString &section, const QString &name, Field &field, bool isSecret)
{
    const QString now
        = session
              .database() // not what the session remembers: it may be on its way
              .run(u"select setting(:section, :name) as value"_s, { { u"section"_s, section }, { u"name"_s, name } })
              .first()
              .text(u"value");
    try {
        field.join(isSecret ? deciphered(session, now) : now);
    } catch (const RowChanged &) {
        if (isSecret)
            throw changedByOthers({}); // without saying to what
        throw;
    }
    if (!field.hasChanges())
        return;
    if (isSecret)
        storeSecretSetting(session, section, name, field.text());
    else
        session.changeSetting(section, name, field.text());
}
