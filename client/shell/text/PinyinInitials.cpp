/*
 * Walks through a text and strings its initials together. At each place the list of words with
 * special readings is tried first; what isn't in it goes character by character to initialOf(),
 * which handles ASCII, Greek letters and number signs itself and asks ICU's pinyin index for the
 * rest.
 */
#include "client/shell/text/PinyinInitials.h"

#include <QList>
#include <unicode/alphaindex.h>
#include <unicode/uchar.h>

using namespace Qt::StringLiterals;

namespace {

// Chinese sorted by pinyin falls into 26 letters.
class Letters
{
public:
    // If ICU can't build the index, m_index stays null and of() gives no letter for anything.
    Letters()
    {
        UErrorCode status = U_ZERO_ERROR;
        icu::AlphabeticIndex index(icu::Locale("zh", "CN", nullptr, "collation=pinyin"), status);
        m_index.reset(index.buildImmutableIndex(status));
    }

    QString of(char32_t character) const
    {
        UErrorCode status = U_ZERO_ERROR;
        const icu::UnicodeString text(static_cast<UChar32>(character));
        const auto *const letter = m_index ? m_index->getBucket(m_index->getBucketIndex(text, status)) : nullptr;
        // Characters that sort before, between or after the lettered groups land in buckets of
        // another type and give nothing.
        return letter && letter->getLabelType() == U_ALPHAINDEX_NORMAL
            ? QString(QChar(letter->getLabel().charAt(0))).toLower()
            : QString();
    }

private:
    std::unique_ptr<icu::AlphabeticIndex::ImmutableIndex> m_index;
};

struct Word
{
    QString word;
    QString initials;
};

// Words with several readings, as pharmacies read them. The first that fits counts.
const QList<Word> &wordsOfPharmacies()
{
    // Longer words have to stand before a shorter one that begins them: 咯血 gives kx, while 咯 alone
    // gives l.
    static const QList<Word> words{ { u"枸橼"_s, u"jy"_s }, { u"白术"_s, u"bz"_s }, { u"苍术"_s, u"cz"_s },
        { u"莪术"_s, u"ez"_s }, { u"阿胶"_s, u"ej"_s }, { u"重组"_s, u"cz"_s }, { u"重楼"_s, u"cl"_s },
        { u"重庆"_s, u"cq"_s }, { u"厦门"_s, u"xm"_s }, { u"生长"_s, u"sz"_s }, { u"咯血"_s, u"kx"_s },
        { u"蛤蟆"_s, u"hm"_s }, { u"西藏"_s, u"xz"_s }, { u"藏红花"_s, u"zhh"_s }, { u"藏青果"_s, u"zqg"_s },
        { u"参"_s, u"s"_s }, { u"芎"_s, u"x"_s }, { u"调"_s, u"t"_s }, { u"咳"_s, u"k"_s }, { u"长"_s, u"c"_s },
        { u"炔"_s, u"q"_s }, { u"曾"_s, u"z"_s }, { u"膀"_s, u"p"_s }, { u"咯"_s, u"l"_s }, { u"弹"_s, u"t"_s },
        { u"茄"_s, u"q"_s }, { u"沈"_s, u"s"_s }, { u"蛤"_s, u"g"_s }, { u"脯"_s, u"f"_s } };
    return words;
}

QString initialOf(char32_t character)
{
    static const Letters letters;
    // Ａ is 0xFF21, becomes 0x41 and goes on as an ordinary A.
    if (character >= 0xFF01 && character <= 0xFF5E) // wide forms of ASCII
        character -= 0xFEE0;
    // Spaces and control characters give nothing.
    if (character < 0x80)
        return character > u' ' && character < 0x7F ? QString(QChar(char16_t(character))).toLower() : QString();
    if (character >= 0x0391 && character <= 0x03C9) { // Α to ω, by their names: "GREEK SMALL LETTER ALPHA"
        char name[64] = "";
        UErrorCode status = U_ZERO_ERROR;
        u_charName(static_cast<UChar32>(character), U_UNICODE_CHAR_NAME, name, sizeof name, &status);
        // The fourth word of the name begins with the letter wanted: α gives a.
        return QString::fromLatin1(name).section(u' ', 3, 3).first(1).toLower();
    }
    // Of a number with several digits only the first counts: ⑫ gives 1.
    if (u_charType(character) == U_LETTER_NUMBER || u_charType(character) == U_OTHER_NUMBER) // Ⅲ, ③
        return QString::number(u_getNumericValue(character)).first(1);
    return letters.of(character);
}

} // namespace

QString GetPinyinInitials(const QString &text)
{
    QString initials;
    for (qsizetype i = 0; i < text.size();) {
        const auto known = std::find_if(wordsOfPharmacies().cbegin(), wordsOfPharmacies().cend(),
            [&](const Word &each) { return QStringView(text).sliced(i).startsWith(each.word); });
        if (known != wordsOfPharmacies().cend()) {
            initials += known->initials;
            i += known->word.size();
            continue;
        }
        // Characters beyond 16 bits take two places in the text and have to be read together.
        const bool isPair = text.at(i).isHighSurrogate() && i + 1 < text.size();
        initials += initialOf(isPair ? QChar::surrogateToUcs4(text.at(i), text.at(i + 1)) : text.at(i).unicode());
        i += isPair ? 2 : 1;
    }
    return initials;
}
