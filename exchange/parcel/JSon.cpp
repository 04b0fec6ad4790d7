#include "exchange/parcel/JSon.h"

#include "exchange/parcel/JSonTokener.h"
#include "exchange/parcel/Parcel.h"
#include "platform/data/Files.h"

#include <QFile>
#include <QLocale>
#include <cmath>

using namespace Qt::StringLiterals;

static const TJSonValue NoValue;

ParseException::ParseException(const QString &text, qsizetype position)
    : ParcelError(text + u"\r\n error no caracter : "_s + QString::number(position))
{
}

// --- printing ---

// Other programs drop raw line feeds when they read, and know no other escapes than these.
static QString quoted(const QString &text)
{
    QString result = u"\""_s;
    QChar before;
    for (const QChar letter : text) {
        switch (letter.unicode()) {
        case u'"':
        case u'\\':
            result += u'\\' + QString(letter);
            break;
        case u'/':
            result += before == u'<' ? u"\\/"_s : u"/"_s;
            break;
        case u'\t':
            result += u"\\t"_s;
            break;
        case u'\n':
            result += u"\\n"_s;
            break;
        case u'\f':
            result += u"\\f"_s;
            break;
        case u'\r':
            result += u"\\r"_s;
            break;
        default:
            if (letter < u' ')
                result += u"\\u%1"_s.arg(letter.unicode(), 4, 16, QChar(u'0'));
            else
                result += letter;
        }
        before = letter;
    }
    return result + u'"';
}

// The fewest digits that read back as the same number.
static QString numberText(double number)
{
    const double size = std::abs(number);
    const bool ordinary = size == 0 || (size >= 1e-5 && size < 1e15);
    return QString::number(number, ordinary ? 'f' : 'g', QLocale::FloatingPointShortest);
}

// `items` between the brackets: in one line without a step; with it one a line, and a single one beside them.
static QString bracketed(const QStringList &items, QChar open, QChar close, int step, int indent)
{
    if (step == 0 || items.size() < 2)
        return open + items.join(u',') + close;
    const QString line = u"\r\n"_s + QString(indent + step, u' ');
    return open + line + items.join(u',' + line) + u"\r\n"_s + QString(indent, u' ') + close;
}

static QString printed(const TJSon &object, int step, int indent)
{
    const int inner = object.Length() < 2 ? indent : indent + step;
    QStringList items;
    for (const TJSon::Member &member : object)
        items += quoted(member.key) + (step == 0 ? u":"_s : u": "_s) + member.value.print(step, inner);
    return bracketed(items, u'{', u'}', step, indent);
}

static QString printed(const TJSonArray &array, int step, int indent)
{
    const int inner = array.length() < 2 ? indent : indent + step;
    QStringList items;
    for (const TJSonValue &value : array)
        items += value.print(step, inner);
    return bracketed(items, u'[', u']', step, indent);
}

template <class Container> static QString formatted(const Container &container, int format)
{
    constexpr int step = 3;
    return format == Compact ? container.toString() : container.ToString3(step, format == Indented ? 0 : step);
}

// --- values ---

TJSonValue::TJSonValue(double value)
    : m_value(std::isfinite(value) ? value : 0)
{
}

bool TJSonValue::isNumber() const
{
    return std::holds_alternative<qint64>(m_value) || std::holds_alternative<double>(m_value);
}

std::optional<bool> TJSonValue::toBoolean() const
{
    if (const bool *value = std::get_if<bool>(&m_value))
        return *value;
    if (text() && text()->compare(u"true", Qt::CaseInsensitive) == 0)
        return true;
    if (text() && text()->compare(u"false", Qt::CaseInsensitive) == 0)
        return false;
    return {};
}

std::optional<double> TJSonValue::toDouble() const
{
    if (const qint64 *whole = std::get_if<qint64>(&m_value))
        return double(*whole);
    if (const double *number = std::get_if<double>(&m_value))
        return *number;
    bool ok = false;
    const double number = text() ? text()->toDouble(&ok) : 0;
    return ok ? std::optional(number) : std::nullopt;
}

std::optional<qint64> TJSonValue::whole(double (*how)(double)) const
{
    if (const qint64 *whole = std::get_if<qint64>(&m_value))
        return *whole;
    bool ok = false;
    const qint64 whole = text() ? text()->toLongLong(&ok) : 0;
    if (ok)
        return whole;
    constexpr double limit = 9.2e18;
    const std::optional<double> number = toDouble();
    return number && std::abs(*number) < limit ? std::optional(qint64(how(*number))) : std::nullopt;
}

std::optional<qint64> TJSonValue::toInteger() const { return whole(std::trunc); }

std::optional<qint64> TJSonValue::toRounded() const { return whole(std::nearbyint); }

QString TJSonValue::kind() const
{
    static const char *const names[]
        = { "nil", "__NULL", "_Boolean", "_Integer", "_Double", "_String", "TJSon", "TJSonArray" };
    return QString::fromLatin1(names[m_value.index()]);
}

QString TJSonValue::toString() const { return text() ? *text() : print(); }

QString TJSonValue::print(int step, int indent) const
{
    if (isNull())
        return u"null"_s;
    if (text())
        return quoted(*text());
    if (object())
        return printed(*object(), step, indent);
    if (array())
        return printed(*array(), step, indent);
    if (const bool *value = std::get_if<bool>(&m_value))
        return *value ? u"true"_s : u"false"_s;
    if (const qint64 *whole = std::get_if<qint64>(&m_value))
        return QString::number(*whole);
    return numberText(std::get<double>(m_value));
}

bool TJSonValue::operator==(const TJSonValue &other) const
{
    if (isNull() || other.isNull())
        return isNull() && other.isNull();
    if (isNumber() && other.isNumber() && m_value.index() != other.m_value.index())
        return toDouble() == other.toDouble();
    return m_value == other.m_value;
}

// --- what objects and arrays have in common ---

static QString place(QStringView key) { return u"TJSon["_s + quoted(key.toString()) + u']'; }

static QString place(int index) { return u"TJSonArray["_s + QString::number(index) + u']'; }

static double numberAt(const TJSonValue &value, const auto &key)
{
    if (const auto number = value.toDouble())
        return *number;
    throw NumberFormatException(place(key) + u" is not a number."_s);
}

static qint64 wholeAt(const std::optional<qint64> &whole, const auto &key)
{
    if (whole)
        return *whole;
    throw NumberFormatException(place(key) + u" is not a number."_s);
}

static int intAt(const std::optional<qint64> &whole, const auto &key)
{
    const qint64 number = wholeAt(whole, key);
    return int(wholeAt(number == int(number) ? whole : std::nullopt, key));
}

static int intOr(const TJSonValue &value, int otherwise)
{
    bool ok = false;
    const int written = value.text() ? value.text()->toInt(&ok) : 0;
    if (ok)
        return written;
    const qint64 number = value.isNumber() ? value.toInteger().value_or(otherwise) : otherwise;
    return number == int(number) ? int(number) : otherwise;
}

template <class Container> static Container fileContent(const QString &name, bool mustExist, quint16 codePage)
{
    if (!QFile::exists(name)) {
        if (mustExist)
            throw ParcelError(u"File not found!"_s);
        return {};
    }
    const auto content = readFile(name);
    if (!content)
        throw ParcelError(u"Read from file error!"_s);
    try {
        return Container(fromCodePage(*content, codePage));
    } catch (const ParseException &error) {
        throw ParcelError(u"Read from file error: ParseException-"_s + error.text());
    }
}

static QString goodsText(const TParcel &parcel, QStringView name)
{
    const bool unicode = parcel.GetGoodsType(name) == int(GoodsType::String);
    return unicode ? parcel.GetStringGoods(name) : fromCodePage(parcel.GetAnsiStringGoods(name));
}

// --- arrays ---

TJSonArray::TJSonArray(std::initializer_list<TJSonValue> values)
    : m_values(values)
{
}

TJSonArray::TJSonArray(QStringView text)
    : TJSonArray(TJSonTokener(text).array())
{
}

TJSonArray TJSonArray::fromFile(const QString &fileName, bool mustExist, quint16 codePage)
{
    return fileContent<TJSonArray>(fileName, mustExist, codePage);
}

TJSonArray TJSonArray::fromParcel(const TParcel &parcel, QStringView name)
{
    return TJSonArray(goodsText(parcel, name));
}

int TJSonArray::length() const { return int(m_values.size()); }

const TJSonValue *TJSonArray::begin() const { return m_values.constData(); }

const TJSonValue *TJSonArray::end() const { return begin() + length(); }

const TJSonValue &TJSonArray::opt(int index) const
{
    return index >= 0 && index < length() ? m_values[index] : NoValue;
}

const TJSonValue &TJSonArray::get(int index) const
{
    const TJSonValue &value = opt(index);
    if (value.isEmpty())
        throw NoSuchElementException(place(index) + u" not found."_s);
    return value;
}

QString TJSonArray::getString(int index) const { return get(index).toString(); }

bool TJSonArray::getBoolean(int index) const
{
    if (const auto value = get(index).toBoolean())
        return *value;
    throw ClassCastException(place(index) + u" not a Boolean."_s);
}

double TJSonArray::getDouble(int index) const { return numberAt(get(index), index); }

int TJSonArray::getInt(int index) const { return intAt(get(index).toInteger(), index); }

qint64 TJSonArray::getInt64(int index) const
{
    const TJSonValue &value = get(index);
    return wholeAt(value.isNumber() ? value.toRounded() : value.toInteger(), index);
}

const TJSon &TJSonArray::getJSon(int index) const
{
    if (const TJSon *object = get(index).object())
        return *object;
    throw NoSuchElementException(place(index) + u" is not a TJSon is "_s + get(index).kind());
}

const TJSonArray &TJSonArray::getJSonArray(int index) const
{
    if (const TJSonArray *array = get(index).array())
        return *array;
    throw NoSuchElementException(place(index) + u" is not a TJSonArray."_s);
}

bool TJSonArray::isNull(int index) const { return opt(index).isNull(); }

QString TJSonArray::optString(int index, const QString &otherwise) const
{
    return opt(index).isEmpty() ? otherwise : opt(index).toString();
}

bool TJSonArray::optBoolean(int index, bool otherwise) const { return opt(index).toBoolean().value_or(otherwise); }

double TJSonArray::optDouble(int index, double otherwise) const { return opt(index).toDouble().value_or(otherwise); }

int TJSonArray::optInt(int index, int otherwise) const { return intOr(opt(index), otherwise); }

const TJSon *TJSonArray::optJSon(int index) const { return opt(index).object(); }

const TJSonArray *TJSonArray::optJSonArray(int index) const { return opt(index).array(); }

void TJSonArray::put(const TJSonValue &value) { m_values.append(value); }

void TJSonArray::put(int index, const TJSonValue &value)
{
    if (index < 0)
        throw NoSuchElementException(place(index) + u" not found."_s);
    const TJSonValue kept = value; // may lie in this array
    if (index >= length())
        m_values.resize(index + 1);
    m_values[index] = kept;
}

int TJSonArray::appendJSonArray(const TJSonArray &other)
{
    const int count = other.length();
    m_values += other.m_values;
    return count;
}

QString TJSonArray::join(const QString &separator) const
{
    QStringList texts;
    for (const TJSonValue &value : m_values)
        texts += value.print();
    return texts.join(separator);
}

TJSon TJSonArray::toJSon(const QStringList &names) const
{
    TJSon object;
    for (int i = 0; i < names.size(); ++i)
        object.Put(names[i], opt(i));
    return object;
}

QString TJSonArray::toString() const { return printed(*this, 0, 0); }

QString TJSonArray::ToString3(int step, int indent) const { return printed(*this, step, indent); }

bool TJSonArray::SaveToFile(const QString &fileName, int format, quint16 codePage) const
{
    return writeFile(fileName, toCodePage(formatted(*this, format), codePage));
}

bool TJSonArray::SaveToParcel(TParcel &parcel, const QString &name, int format) const
{
    return parcel.PutAnsiStringGoods(name, toCodePage(formatted(*this, format)));
}

bool TJSonArray::operator==(const TJSonArray &other) const { return m_values == other.m_values; }

// --- objects ---

TJSon::TJSon(std::initializer_list<Member> members)
{
    for (const Member &member : members)
        Put(member.key, member.value);
}

TJSon::TJSon(const TJSon &other, const QStringList &keys)
{
    for (const QString &key : keys)
        PutOpt(key, other.Opt(key));
}

TJSon::TJSon(QStringView text)
{
    if (!text.isEmpty())
        *this = TJSonTokener(text).object();
}

TJSon TJSon::fromFile(const QString &fileName, bool mustExist, quint16 codePage)
{
    return fileContent<TJSon>(fileName, mustExist, codePage);
}

TJSon TJSon::fromParcel(const TParcel &parcel, QStringView name) { return TJSon(goodsText(parcel, name)); }

int TJSon::Length() const { return int(m_members.size()); }

const TJSon::Member *TJSon::begin() const { return m_members.constData(); }

const TJSon::Member *TJSon::end() const { return begin() + Length(); }

int TJSon::indexOf(QStringView key) const
{
    for (int i = 0; i < Length(); ++i)
        if (key.compare(m_members[i].key, Qt::CaseInsensitive) == 0)
            return i;
    return -1;
}

const TJSonValue &TJSon::Opt(QStringView key) const
{
    const int index = indexOf(key);
    return index < 0 ? NoValue : m_members[index].value;
}

const TJSonValue &TJSon::Get(QStringView key) const
{
    if (!Has(key))
        throw NoSuchElementException(place(key) + u" not found."_s);
    return Opt(key);
}

QString TJSon::GetString(QStringView key) const { return Get(key).toString(); }

bool TJSon::GetBoolean(QStringView key) const
{
    if (const auto value = Get(key).toBoolean())
        return *value;
    throw ClassCastException(place(key) + u" is not a Boolean."_s);
}

double TJSon::GetDouble(QStringView key) const { return numberAt(Get(key), key); }

int TJSon::GetInt(QStringView key) const
{
    const TJSonValue &value = Get(key);
    return intAt(value.isNumber() ? value.toInteger() : value.toRounded(), key);
}

qint64 TJSon::getInt64(QStringView key) const { return wholeAt(Get(key).toRounded(), key); }

const TJSon &TJSon::GetJSon(QStringView key) const
{
    if (const TJSon *object = Get(key).object())
        return *object;
    throw NoSuchElementException(place(key) + u" is not a TJSon."_s);
}

const TJSonArray &TJSon::GetJSonArray(QStringView key) const
{
    if (const TJSonArray *array = Get(key).array())
        return *array;
    throw NoSuchElementException(place(key) + u" is not a TJSonArray."_s);
}

bool TJSon::IsNull(QStringView key) const { return Opt(key).isNull(); }

QString TJSon::OptString(QStringView key, const QString &otherwise) const
{
    return Has(key) ? Opt(key).toString() : otherwise;
}

bool TJSon::OptBoolean(QStringView key, bool otherwise) const { return Opt(key).toBoolean().value_or(otherwise); }

double TJSon::OptDouble(QStringView key, double otherwise) const { return Opt(key).toDouble().value_or(otherwise); }

int TJSon::OptInt(QStringView key, int otherwise) const { return intOr(Opt(key), otherwise); }

const TJSon *TJSon::OptJSon(QStringView key) const { return Opt(key).object(); }

const TJSonArray *TJSon::OptJSonArray(QStringView key) const { return Opt(key).array(); }

void TJSon::Put(const QString &key, const TJSonValue &value)
{
    const int index = indexOf(key);
    if (value.isEmpty())
        Remove(key);
    else if (index < 0)
        m_members.append({ key, value });
    else
        m_members[index].value = TJSonValue(value); // it may lie inside the old one
}

void TJSon::PutOpt(const QString &key, const TJSonValue &value)
{
    if (!value.isEmpty())
        Put(key, value);
}

void TJSon::Accumulate(const QString &key, const TJSonValue &value)
{
    if (!Has(key))
        return Put(key, value);
    TJSonArray values = Opt(key).array() ? *Opt(key).array() : TJSonArray{ Opt(key) };
    values.put(value);
    Put(key, values);
}

TJSonValue TJSon::Remove(QStringView key)
{
    const int index = indexOf(key);
    if (index < 0)
        return {};
    return m_members.takeAt(index).value;
}

void TJSon::RemoveByKeyHeader(QStringView prefix)
{
    m_members.removeIf([prefix](const Member &member) { return member.key.startsWith(prefix); });
}

void TJSon::Clean() { m_members.clear(); }

void TJSon::SetAsString(QStringView text)
{
    Clean();
    if (text.size() >= 3)
        *this = TJSon(text);
}

void TJSon::AssignTo(TJSon &target) const
{
    for (const Member &member : m_members)
        target.Put(member.key, member.value);
}

QStringList TJSon::Keys() const
{
    QStringList keys;
    for (const Member &member : m_members)
        keys += member.key;
    return keys;
}

TJSonArray TJSon::Names() const
{
    TJSonArray names;
    for (const Member &member : m_members)
        names.put(member.key);
    return names;
}

QString TJSon::GetKeyByIndex(int index) const { return Keys().value(index); }

QString TJSon::GetValByIndex(int index) const
{
    return index >= 0 && index < Length() ? m_members[index].value.toString() : QString();
}

QString TJSon::KeyByVal(QStringView text) const
{
    for (const Member &member : m_members)
        if (member.value.toString() == text)
            return member.key;
    return {};
}

TJSonArray TJSon::ToJSonArray(const QStringList &keys) const
{
    TJSonArray values;
    for (const QString &key : keys)
        values.put(Opt(key));
    return values;
}

QString TJSon::GetCascadeValue(const QStringList &path) const
{
    const TJSon *object = this;
    for (const QString &key : path.first(qMax<qsizetype>(0, path.size() - 1)))
        if (object)
            object = object->OptJSon(key);
    return object && !path.isEmpty() ? object->OptString(path.last()) : QString();
}

void TJSon::SetCascadeValue(const QString &text, const QStringList &path)
{
    if (path.size() < 2)
        return path.isEmpty() ? void() : Put(path.first(), text);
    TJSon inner = OptJSon(path.first()) ? *OptJSon(path.first()) : TJSon();
    inner.SetCascadeValue(text, path.sliced(1));
    Put(path.first(), inner);
}

TJSon TJSon::GetDiffFrom(const TJSon &source) const
{
    TJSon difference;
    for (const Member &member : source)
        if (member.value.toString() != OptString(member.key))
            difference.Put(member.key, member.value.toString());
    return difference;
}

QString TJSon::toString() const { return printed(*this, 0, 0); }

QString TJSon::ToString3(int step, int indent) const { return printed(*this, step, indent); }

bool TJSon::SaveToFile(const QString &fileName, int format, quint16 codePage) const
{
    return writeFile(fileName, toCodePage(formatted(*this, format), codePage));
}

bool TJSon::SaveToParcel(TParcel &parcel, const QString &name, int format) const
{
    return parcel.PutStringGoods(name, formatted(*this, format));
}

bool TJSon::operator==(const TJSon &other) const { return m_members == other.m_members; }
