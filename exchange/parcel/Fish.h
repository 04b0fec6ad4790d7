#pragma once

#include "exchange/parcel/Errors.h"

#include <QByteArray>
#include <array>
#include <nettle/blowfish.h>
#include <optional>

class QIODevice;

class EKeyError : public ParcelError
{
    using ParcelError::ParcelError;
};
class EInputError : public ParcelError
{
    using ParcelError::ParcelError;
};
class EFileError : public ParcelError
{
    using ParcelError::ParcelError;
};

// Blowfish with the padding, the chaining and the text form that peers use. Everything throws when it can't be done.
class TFish
{
public:
    using Block = std::array<char, BLOWFISH_BLOCK_SIZE>;
    static constexpr int MaxKeySize = BLOWFISH_MAX_KEY_SIZE;

    enum TCipherMode { ECB, CBC, CFB, OFB };
    enum TStringMode { smEncode, smNormal }; // as text, or as bytes
    enum class BlockOrder { Forward, Backward }; // some peers read the bytes of a block from its end

    explicit TFish(BlockOrder order = BlockOrder::Forward)
        : m_order(order)
    {
    }
    ~TFish() { Burn(); }

    void InitialiseString(QByteArrayView key); // 1 to MaxKeySize bytes
    void LoadIVString(QByteArrayView vector);
    void Burn(); // forgets the key

    void SetCipherMode(TCipherMode mode) { m_mode = mode; }
    TCipherMode GetCipherMode() const { return m_mode; }
    void SetStringMode(TStringMode mode) { m_stringMode = mode; }
    TStringMode GetStringMode() const { return m_stringMode; }

    Block EncBlock(const Block &plain);
    Block DecBlock(const Block &cipher);

    // A wrong key or damaged text shows only by chance.
    QByteArray EncString(QByteArrayView plain);
    QByteArray DecString(QByteArrayView cipher);

    // From the start of the input to the start of the output.
    void EncStream(QIODevice &input, QIODevice &output);
    void DecStream(QIODevice &input, QIODevice &output);
    void EncFile(const QString &input, const QString &output);
    void DecFile(const QString &input, const QString &output);
    QByteArray EncMemory(QByteArrayView plain);
    QByteArray DecMemory(QByteArrayView cipher);

    Block CBCMACBlock() const; // the last block of what was enciphered in CBC mode
    QByteArray CBCMACString() const;

private:
    using Work = void (TFish::*)(QIODevice &, QIODevice &);
    void throughFiles(Work work, const QString &input, const QString &output);
    void requireReady() const;
    Block enciphered(Block block) const;
    Block deciphered(Block block) const;
    void encipher(char *blocks, qsizetype size);
    void decipher(char *blocks, qsizetype size);

    blowfish_ctx m_key = {};
    bool m_hasKey = false;
    std::optional<Block> m_vector;
    TCipherMode m_mode = ECB;
    TStringMode m_stringMode = smEncode;
    BlockOrder m_order;
};
