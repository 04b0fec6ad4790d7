/*
 * Enciphers bytes with RSA in blocks of binary digits, writes the result as letters, reads it
 * back, and makes key pairs. RsaEncrypt sets a marker in front of the digits and cuts them into
 * blocks one digit shorter than the modulus; raised turns each into a block of full length.
 * RsaDecrypt goes the same way backwards and finds the plain bytes behind the marker. Keys are
 * checked and turned into numbers before they are used.
 */
#include "exchange/parcel/Rsa.h"

#include "exchange/parcel/Errors.h"

#include <QRandomGenerator>
#include <gmpxx.h>
#include <nettle/rsa.h>

using namespace Qt::StringLiterals;

// All steps work on texts of binary digits, so the blocks needn't end where bytes do.

constexpr char Alphabet[] = "aAbBcCdDeEfFgGhHiIjJkKlLmMnNoOpPqQrRsStTuUvVwWxXyYzZ0123456789+=";
static const QByteArray Start = "111"; // keeps the zeros at the front of the plain bytes

// The highest digit comes first: 5 with a count of 8 gives 00000101.
static QByteArray digits(quint32 value, int count)
{
    QByteArray bits;
    while (--count >= 0)
        bits.append(value >> count & 1 ? '1' : '0');
    return bits;
}

static QByteArray digitsOf(QByteArrayView bytes)
{
    QByteArray bits;
    for (const char byte : bytes)
        bits += digits(quint8(byte), 8);
    return bits;
}

static QByteArray filledInFront(const QByteArray &bits, qsizetype unit)
{
    // Ten digits with a unit of 8 get 6 zeros; a length that already fits, 0 included, gets none.
    const qsizetype missing = (unit - bits.size() % unit) % unit;
    return QByteArray(missing, '0') + bits;
}

static QByteArray bytesOf(const QByteArray &bits)
{
    QByteArray bytes;
    for (qsizetype at = 0; at + 8 <= bits.size(); at += 8)
        bytes.append(char(bits.sliced(at, 8).toInt(nullptr, 2)));
    return bytes;
}

static QByteArray withoutZerosInFront(const QByteArray &bits)
{
    const qsizetype first = bits.indexOf('1');
    // Of nothing but zeros one is kept, and an empty text stays empty.
    return first < 0 ? bits.right(1) : bits.sliced(first);
}

static QByteArray letters(QByteArray bits)
{
    bits.append((6 - bits.size() % 6) % 6, '0');
    QByteArray text;
    for (qsizetype at = 0; at < bits.size(); at += 6)
        text.append(Alphabet[bits.sliced(at, 6).toInt(nullptr, 2)]);
    return text;
}

static QByteArray digitsOfLetters(QByteArrayView text)
{
    QByteArray bits;
    for (const char letter : text) {
        // A character outside the alphabet, such as a line break, is skipped.
        const qsizetype value = QByteArrayView(Alphabet).indexOf(letter);
        if (value >= 0)
            bits += digits(value, 6);
    }
    return bits;
}

static mpz_class keyNumber(const QByteArray &text)
{
    // Checked beforehand, since mpz_class would answer a bad text with an exception of its own. An
    // empty text and a sign are refused, too.
    const bool decimal = !text.isEmpty()
        && std::all_of(text.begin(), text.end(), [](char digit) { return digit >= '0' && digit <= '9'; });
    if (!decimal)
        throw ParcelError(u"An RSA key consists of decimal numbers"_s);
    return mpz_class(text.toStdString(), 10);
}

// Each block of `from` digits raised to the exponent, written with `to` digits.
static QByteArray raised(
    const QByteArray &bits, qsizetype from, qsizetype to, const mpz_class &exponent, const mpz_class &modulus)
{
    QByteArray result;
    for (qsizetype at = 0; at < bits.size(); at += from) {
        // sliced needs whole blocks, so callers first fill the digits up to a multiple of from.
        mpz_class block(bits.sliced(at, from).toStdString(), 2);
        if (block != 0)
            mpz_powm(block.get_mpz_t(), block.get_mpz_t(), exponent.get_mpz_t(), modulus.get_mpz_t());
        // get_str leaves out zeros in front. They are put back because the next block must start
        // at a multiple of to.
        result += filledInFront(QByteArray::fromStdString(block.get_str(2)), to);
    }
    return result;
}

static qsizetype lengthOf(const mpz_class &modulus)
{
    const qsizetype length = mpz_sizeinbase(modulus.get_mpz_t(), 2);
    // With a single bit the plain blocks would have 0 digits, and the loop in raised would never
    // move on.
    if (length < 2)
        throw ParcelError(u"An RSA modulus has at least 2 bits"_s);
    return length;
}

QByteArray RsaEncrypt(QByteArrayView plain, const QByteArray &exponent, const QByteArray &modulus)
{
    const mpz_class n = keyNumber(modulus);
    const qsizetype length = lengthOf(n);
    // A block of length - 1 digits is always smaller than the modulus, so raising it loses
    // nothing.
    const QByteArray bits = filledInFront(Start + digitsOf(plain), length - 1);
    const QByteArray cipher = raised(bits, length - 1, length, keyNumber(exponent), n);
    return letters(filledInFront(withoutZerosInFront(cipher), 8));
}

QByteArray RsaDecrypt(QByteArrayView text, const QByteArray &exponent, const QByteArray &modulus)
{
    const mpz_class n = keyNumber(modulus);
    const qsizetype length = lengthOf(n);
    QByteArray cipher = digitsOfLetters(text);
    // letters fills the last letter with zeros, which go here. A cipher of 2048 digits takes 342
    // letters, which give 2052 digits, and 4 are cut.
    cipher.chop(cipher.size() % 8);
    if (cipher.isEmpty())
        return {};
    cipher = filledInFront(withoutZerosInFront(cipher), length);
    const QByteArray bits = raised(cipher, length, length - 1, keyNumber(exponent), n);
    // Only filling zeros stand in front of the marker, so its first appearance is the right one.
    // Without any, the result is empty.
    const qsizetype start = bits.indexOf(Start);
    if (start < 0)
        return {};
    return bytesOf(filledInFront(bits.sliced(start + Start.size()), 8));
}

static void randomBytes(void *, size_t length, uint8_t *bytes)
{
    std::generate_n(bytes, length, [] { return uint8_t(QRandomGenerator::system()->generate()); });
}

RsaKeys newRsaKeys()
{
    constexpr unsigned bits = 2048;
    rsa_public_key open;
    rsa_private_key secret;
    rsa_public_key_init(&open);
    rsa_private_key_init(&secret);
    // The exponent is set before the call because a last argument of 0 tells nettle to use the one
    // it finds there.
    mpz_set_ui(open.e, 65537);
    const bool made = rsa_generate_keypair(&open, &secret, nullptr, randomBytes, nullptr, nullptr, bits, 0);
    const auto decimal = [](const mpz_t number) { return QByteArray::fromStdString(mpz_class(number).get_str()); };
    // The numbers are copied into texts before they are cleared, and clearing comes before the
    // throw, so a failure leaks nothing.
    const RsaKeys keys{ decimal(open.n), decimal(open.e), decimal(secret.d) };
    rsa_private_key_clear(&secret);
    rsa_public_key_clear(&open);
    if (!made)
        throw ParcelError(u"No RSA keys could be made"_s);
    return keys;
}
