#include "client/shell/RecordedAnswers.h"

#include "exchange/parcel/Parcel.h"
#include "platform/data/Files.h"

#include <QJsonDocument>
#include <QRegularExpression>
#include <thread>

using namespace Qt::StringLiterals;

namespace {

bool fits(const TJSon *when, const QJsonObject &said)
{
    return !when || std::all_of(when->begin(), when->end(), [&](const TJSon::Member &wanted) {
        return QRegularExpression::fromWildcard(wanted.value.toString())
            .match(said.value(wanted.key).toString())
            .hasMatch();
    });
}

TParcel filledIn(const TJSon &reply, const QJsonObject &said)
{
    TParcel parcel;
    for (const TJSon::Member &value : reply) {
        QString text = value.value.toString();
        for (auto word = said.begin(); word != said.end(); ++word)
            text.replace(u'{' + word.key() + u'}', word.value().toString());
        parcel.set(value.key, text);
    }
    return parcel;
}

} // namespace

RecordedAnswers::RecordedAnswers(const QString &file, const QString &memory)
    : m_answers(TJSon::fromFile(file, true, 65001))
    , m_memory(m_answers.Has(u"same") ? memory : QString())
{
    if (!m_memory.isEmpty())
        m_said = QJsonDocument::fromJson(readFile(m_memory).value_or(QByteArray())).object();
}

TParcel RecordedAnswers::operator()(const QString &function, const TParcel &request)
{
    int after = 0;
    const TParcel reply = answer(function, request, after);
    std::this_thread::sleep_for(std::chrono::milliseconds(after)); // others are answered meanwhile
    return reply;
}

TParcel RecordedAnswers::answer(const QString &function, const TParcel &request, int &after)
{
    const std::lock_guard turn(m_turn);
    QString about;
    if (!m_memory.isEmpty())
        for (const QString &name : m_answers.GetString(u"same").split(u' '))
            about = about.isEmpty() ? request.text(name) : about;
    QJsonObject said = m_said.value(about).toObject();
    static const QRegularExpression secret(u"key|secret"_s, QRegularExpression::CaseInsensitiveOption);
    for (const Goods &goods : request)
        if (!goods.name.contains(secret)) // what was said is kept in a file
            said.insert(goods.name, goods.value().toString());
    const TJSonArray *const answers = m_answers.OptJSonArray(function);
    for (int place = 0; answers && place < answers->length(); ++place) {
        const TJSon &each = answers->getJSon(place);
        const QString given = u"given "_s + function + QString::number(place);
        const int times = said.value(given).toInt();
        if (!fits(each.OptJSon(u"when"), said) || (each.Has(u"times") && times >= each.GetInt(u"times")))
            continue;
        said.insert(given, times + 1);
        m_said.insert(about, said);
        if (!about.isEmpty())
            writeFile(m_memory, QJsonDocument(m_said).toJson());
        after = each.OptInt(u"after");
        return filledIn(each.GetJSon(u"reply"), said);
    }
    return { { u"msg_code"_s, QString() }, { u"msg_info"_s, u"没有这个请求的记录: "_s + function } };
}
