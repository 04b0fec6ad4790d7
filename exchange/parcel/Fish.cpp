#include "exchange/parcel/Fish.h"

#include <QBuffer>
#include <QFile>
#include <QSaveFile>
#include <algorithm>

using namespace Qt::StringLiterals;

constexpr qsizetype BlockSize = BLOWFISH_BLOCK_SIZE;
constexpr qsizetype ChunkSize = 4096;
constexpr char Alphabet[] = "+-0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";

static QByteArray encoded(QByteArrayView bytes)
{
    QByteArray text;
    quint32 bits = 0;
    int count = 0;
    for (const char byte : bytes) {
        bits = bits << 8 | quint8(byte);
        for (count += 8; count >= 6; count -= 6)
            text.append(Alphabet[bits >> (count - 6) & 63]);
    }
    if (count > 0)
        text.append(Alphabet[bits << (6 - count) & 63]);
    return text;
}

static QByteArray decoded(QByteArrayView text)
{
    QByteArray bytes;
    quint32 bits = 0;
    int count = 0;
    for (const char letter : text) {
        const char *at = std::find(Alphabet, Alphabet + 64, letter);
        if (at == Alphabet + 64)
            throw ParcelError(u"Blowfish: Error converting from Base64 - invalid character"_s);
        bits = bits << 6 | quint32(at - Alphabet);
        count += 6;
        if (count >= 8) {
            count -= 8;
            bytes.append(char(bits >> count));
        }
    }
    return bytes;
}

// Appends 1 to 8 bytes that each tell their number. There is room for them.
static qsizetype pad(char *bytes, qsizetype size)
{
    const qsizetype padding = BlockSize - size % BlockSize;
    std::fill_n(bytes + size, padding, char(padding));
    return size + padding;
}

static TFish::Block combined(const TFish::Block &one, const TFish::Block &other)
{
    TFish::Block result;
    std::transform(one.begin(), one.end(), other.begin(), result.begin(), std::bit_xor<char>());
    return result;
}

void TFish::InitialiseString(QByteArrayView key)
{
    if (key.isEmpty() || key.size() > MaxKeySize)
        throw EKeyError(u"Blowfish: Key must be between 1 and 56 bytes"_s);
    blowfish_set_key(&m_key, key.size(), reinterpret_cast<const uint8_t *>(key.data()));
    m_hasKey = true;
}

void TFish::LoadIVString(QByteArrayView vector)
{
    Block block = {};
    for (qsizetype i = 0; i < vector.size(); ++i)
        block[i % BlockSize] ^= vector[i];
    m_vector = block;
}

void TFish::Burn()
{
    std::fill_n(reinterpret_cast<volatile char *>(&m_key), sizeof m_key, 0);
    m_hasKey = false;
    m_vector.reset();
}

void TFish::requireReady() const
{
    if (!m_hasKey)
        throw EKeyError(u"Blowfish: Key not set"_s);
    if (m_mode != ECB && !m_vector)
        throw EKeyError(u"Blowfish: IV not set"_s);
}

TFish::Block TFish::enciphered(Block block) const
{
    auto *bytes = reinterpret_cast<uint8_t *>(block.data());
    if (m_order == BlockOrder::Backward)
        std::reverse(block.begin(), block.end());
    blowfish_encrypt(&m_key, BlockSize, bytes, bytes);
    if (m_order == BlockOrder::Backward)
        std::reverse(block.begin(), block.end());
    return block;
}

TFish::Block TFish::deciphered(Block block) const
{
    auto *bytes = reinterpret_cast<uint8_t *>(block.data());
    if (m_order == BlockOrder::Backward)
        std::reverse(block.begin(), block.end());
    blowfish_decrypt(&m_key, BlockSize, bytes, bytes);
    if (m_order == BlockOrder::Backward)
        std::reverse(block.begin(), block.end());
    return block;
}

TFish::Block TFish::EncBlock(const Block &plain)
{
    requireReady();
    switch (m_mode) {
    case ECB:
        return enciphered(plain);
    case CBC:
        return *(m_vector = enciphered(combined(plain, *m_vector)));
    case CFB:
        return *(m_vector = combined(plain, enciphered(*m_vector)));
    case OFB:
        return combined(plain, *(m_vector = enciphered(*m_vector)));
    }
    Q_UNREACHABLE();
}

TFish::Block TFish::DecBlock(const Block &cipher)
{
    requireReady();
    switch (m_mode) {
    case ECB:
        return deciphered(cipher);
    case CBC:
        return combined(deciphered(cipher), *std::exchange(m_vector, cipher));
    case CFB:
        return combined(cipher, enciphered(*std::exchange(m_vector, cipher)));
    case OFB:
        return combined(cipher, *(m_vector = enciphered(*m_vector)));
    }
    Q_UNREACHABLE();
}

void TFish::encipher(char *blocks, qsizetype size)
{
    Block block;
    for (char *at = blocks; at < blocks + size; at += BlockSize) {
        std::copy_n(at, BlockSize, block.begin());
        std::ranges::copy(EncBlock(block), at);
    }
}

void TFish::decipher(char *blocks, qsizetype size)
{
    if (size % BlockSize != 0)
        throw EInputError(u"Blowfish: Input not valid - ends inside a block"_s);
    Block block;
    for (char *at = blocks; at < blocks + size; at += BlockSize) {
        std::copy_n(at, BlockSize, block.begin());
        std::ranges::copy(DecBlock(block), at);
    }
}

QByteArray TFish::EncString(QByteArrayView plain)
{
    const QByteArray cipher = EncMemory(plain);
    return m_stringMode == smEncode ? encoded(cipher) : cipher;
}

QByteArray TFish::DecString(QByteArrayView cipher)
{
    requireReady();
    if (cipher.isEmpty())
        return {};
    QByteArray plain = m_stringMode == smEncode ? decoded(cipher) : cipher.toByteArray();
    if (plain.size() < BlockSize)
        throw EInputError(u"Blowfish: Input not valid - too short"_s);
    decipher(plain.data(), plain.size());
    const int padding = plain.back();
    plain.chop(padding >= 1 && padding <= BlockSize ? padding : 1);
    return plain;
}

QByteArray TFish::EncMemory(QByteArrayView plain)
{
    requireReady();
    if (plain.isEmpty())
        return {};
    QByteArray cipher(plain.size() + BlockSize, Qt::Uninitialized);
    std::ranges::copy(plain, cipher.data());
    cipher.truncate(pad(cipher.data(), plain.size()));
    encipher(cipher.data(), cipher.size());
    return cipher;
}

QByteArray TFish::DecMemory(QByteArrayView cipher)
{
    QByteArray plain;
    QByteArray bytes = QByteArray::fromRawData(cipher.data(), cipher.size());
    QBuffer input(&bytes);
    QBuffer output(&plain);
    input.open(QIODevice::ReadOnly);
    output.open(QIODevice::WriteOnly);
    DecStream(input, output);
    return plain;
}

static void write(QIODevice &output, const char *bytes, qsizetype size)
{
    if (output.write(bytes, size) != size)
        throw EFileError(u"Blowfish: Error writing output file"_s);
}

void TFish::EncStream(QIODevice &input, QIODevice &output)
{
    requireReady();
    input.seek(0);
    output.seek(0);
    if (input.atEnd())
        return;
    char chunk[ChunkSize + BlockSize];
    qsizetype size = ChunkSize;
    while (size >= ChunkSize) {
        size = qMax<qsizetype>(0, input.read(chunk, ChunkSize));
        const qsizetype whole = size < ChunkSize ? pad(chunk, size) : size;
        encipher(chunk, whole);
        write(output, chunk, whole);
    }
}

void TFish::DecStream(QIODevice &input, QIODevice &output)
{
    requireReady();
    input.seek(0);
    output.seek(0);
    char chunk[ChunkSize];
    while (!input.atEnd()) {
        qsizetype size = qMax<qsizetype>(0, input.read(chunk, ChunkSize));
        decipher(chunk, size);
        if (input.atEnd() && size > 0)
            size -= qMin<qsizetype>(size, quint8(chunk[size - 1]));
        write(output, chunk, size);
    }
}

void TFish::throughFiles(Work work, const QString &input, const QString &output)
{
    requireReady();
    QFile from(input);
    if (!from.open(QIODevice::ReadOnly))
        throw EFileError(u"Blowfish: Input file not found"_s);
    QSaveFile to(output);
    if (!to.open(QIODevice::WriteOnly | QIODevice::Unbuffered))
        throw EFileError(u"Blowfish: Could not open output file"_s);
    (this->*work)(from, to);
    if (!to.commit())
        throw EFileError(u"Blowfish: Error writing output file"_s);
}

void TFish::EncFile(const QString &input, const QString &output) { throughFiles(&TFish::EncStream, input, output); }

void TFish::DecFile(const QString &input, const QString &output) { throughFiles(&TFish::DecStream, input, output); }

TFish::Block TFish::CBCMACBlock() const
{
    requireReady();
    if (m_mode != CBC)
        throw EKeyError(u"Blowfish: Mode must be CBC for CBCMAC"_s);
    return *m_vector;
}

QByteArray TFish::CBCMACString() const
{
    const Block mac = CBCMACBlock();
    return QByteArray(mac.data(), mac.size()).toHex().toUpper();
}
