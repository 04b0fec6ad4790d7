#include "client/documents/Verdict.h"

#include "platform/data/Database.h"

using namespace Qt::StringLiterals;

QString judgement(Database &database, const QString &function, const Values &values)
{
    const QString answer = database.callDeclared(function, values).first().text(u"strresult");
    return answer == u"OK" ? QString() : answer;
}

Values knownValues(const Values &values)
{
    Values known;
    for (const Values::Value &each : values)
        if (each.value.isValid() && !each.value.isNull())
            known.set(each.name, each.value);
    return known;
}
