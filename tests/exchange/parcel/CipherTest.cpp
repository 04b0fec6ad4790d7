/*
 * Checks a Blowfish class, a keyed hex text cipher and RSA on texts. Fixed pairs of plain and
 * cipher text pin the format, so that data written elsewhere stays readable, and round trips cover
 * lengths and bytes the pairs leave out. A TFish object carries key, mode, IV and the state of the
 * chain from call to call, so the tests set them in that order and load the IV again before they
 * start a chain anew.
 */
#include "exchange/parcel/Fish.h"
#include "exchange/parcel/HexCipher.h"
#include "exchange/parcel/Rsa.h"

#include <QBuffer>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

static QByteArray hex(const char *digits) { return QByteArray::fromHex(digits); }

// Takes the first 8 bytes of a view that may be longer. A shorter one would be read past its end,
// as copy_n does not check.
static TFish::Block block(QByteArrayView bytes)
{
    TFish::Block block;
    std::copy_n(bytes.begin(), block.size(), block.begin());
    return block;
}

class CipherTest : public QObject
{
    Q_OBJECT

private slots:
    void publishedBlocks_data();
    void publishedBlocks();
    void publishedChains_data();
    void publishedChains();
    void padsAndWritesTexts();
    void throughStreamsAndFiles();
    void refusals();
    void hexText();
    void rsaText();
    void newKeysWork();
};

void CipherTest::publishedBlocks_data()
{
    QTest::addColumn<QByteArray>("key");
    QTest::addColumn<QByteArray>("plain");
    QTest::addColumn<QByteArray>("cipher");
    const auto row = [](const char *key, const char *plain, const char *cipher) {
        QTest::newRow(key) << hex(key) << hex(plain) << hex(cipher);
    };
    row("ffffffffffffffff", "ffffffffffffffff", "51866fd5b85ecb8a");
    row("3000000000000000", "1000000000000001", "7d856f9a613063f2");
    row("0123456789abcdef", "1111111111111111", "61f9c3802281b096");
    // Keys of 1, 2 and 24 bytes: Blowfish repeats a short key until its key schedule is filled.
    row("f0", "fedcba9876543210", "f9c8424217d94371");
    row("f0e1", "fedcba9876543210", "e95dd8df2feb1ab6");
    row("f0e1d2c3b4a5968778695a4b3c2d1e0f0011223344556677", "fedcba9876543210", "05044b62fa52d080");
}

void CipherTest::publishedBlocks()
{
    QFETCH(QByteArray, key);
    QFETCH(QByteArray, plain);
    QFETCH(QByteArray, cipher);
    TFish fish;
    fish.InitialiseString(key);
    // No mode is set, so no IV is needed and the same object can decipher at once.
    QCOMPARE(fish.EncBlock(block(plain)), block(cipher));
    QCOMPARE(fish.DecBlock(block(cipher)), block(plain));
}

void CipherTest::publishedChains_data()
{
    QTest::addColumn<int>("mode");
    QTest::addColumn<QByteArray>("cipher");
    QTest::newRow("CBC") << int(TFish::CBC) << hex("6b77b4d63006dee605b156e27403979358deb9e7154616d9");
    QTest::newRow("CFB") << int(TFish::CFB) << hex("e73214a2822139caf26ecf6d2eb9e76e3da3de04d1517200");
    // CFB and OFB agree in the first 8 bytes, where both xor the text with the enciphered IV. They
    // part from the second block on: CFB feeds back the cipher text, OFB the key stream.
    QTest::newRow("OFB") << int(TFish::OFB) << hex("e73214a2822139ca62b343cc5b65587310dd908d0c241b22");
}

void CipherTest::publishedChains()
{
    QFETCH(int, mode);
    QFETCH(QByteArray, cipher);
    TFish fish;
    fish.InitialiseString(hex("0123456789abcdeff0e1d2c3b4a59687"));
    fish.SetCipherMode(TFish::TCipherMode(mode));
    fish.LoadIVString(hex("fedcba9876543210"));
    const QByteArray plain = "7654321 Now is the time ";
    // The 24 bytes fill three blocks, so padding adds a fourth; the expected text ends before it.
    QCOMPARE(fish.EncMemory(plain).first(24), cipher);

    // Enciphering has moved the chain on, so deciphering must start from the IV again. The loop
    // then relies on DecBlock to carry the chain between calls.
    fish.LoadIVString(hex("fedcba9876543210"));
    for (qsizetype at = 0; at < plain.size(); at += 8)
        QCOMPARE(fish.DecBlock(block(cipher.sliced(at))), block(plain.sliced(at)));
    // The MAC is the last cipher block of the chain, in capital hex digits.
    if (mode == TFish::CBC)
        QCOMPARE(fish.CBCMACString(), "58DEB9E7154616D9");
}

void CipherTest::padsAndWritesTexts()
{
    TFish fish;
    fish.InitialiseString("key");
    QCOMPARE(fish.EncString({}), QByteArray());
    QCOMPARE(fish.DecString({}), QByteArray());
    // 8 bytes are padded to 16, and 16 bytes make 22 characters of Base64 without the closing
    // equal signs.
    QCOMPARE(fish.EncString("12345678").size(), 22);
    for (int length = 1; length <= 20; ++length) {
        // The bytes hold the length of the text, so a short text looks like padding that stores
        // its own count, and must still come back whole.
        const QByteArray plain(length, char(length));
        QCOMPARE(fish.DecString(fish.EncString(plain)), plain);
    }
    fish.SetStringMode(TFish::smNormal);
    QCOMPARE(fish.EncString("12345678").size(), 16);
}

void CipherTest::throughStreamsAndFiles()
{
    TFish fish;
    fish.InitialiseString("key");
    // Lengths on both sides of 4096 and at whole blocks. A full block gets 8 bytes more, so 4095
    // grows to 4096 but 4096 to 4104; an empty input stays empty.
    for (const int length : { 0, 1, 4088, 4095, 4096, 4097, 8192 }) {
        const QByteArray plain(length, 'x');
        const QByteArray cipher = fish.EncMemory(plain);
        QCOMPARE(cipher.size(), length == 0 ? 0 : length / 8 * 8 + 8);
        QByteArray streamed;
        QBuffer input;
        input.setData(plain);
        QBuffer output(&streamed);
        QVERIFY(input.open(QIODevice::ReadOnly) && output.open(QIODevice::WriteOnly));
        fish.EncStream(input, output);
        QCOMPARE(streamed, cipher);
        QCOMPARE(fish.DecMemory(cipher), plain);
    }

    const QTemporaryDir folder;
    const auto file = [&](const QString &name) { return folder.filePath(name); };
    QVERIFY_THROWS_EXCEPTION(EFileError, fish.EncFile(file(u"none"_s), file(u"b"_s)));
    QFile plain(file(u"a"_s));
    QVERIFY(plain.open(QIODevice::WriteOnly) && plain.write("content") == 7);
    // Closed first, so that the content is on disk before EncFile opens the file by name.
    plain.close();
    fish.EncFile(file(u"a"_s), file(u"b"_s));
    fish.DecFile(file(u"b"_s), file(u"a"_s));
    QVERIFY(plain.open(QIODevice::ReadOnly));
    QCOMPARE(plain.readAll(), "content");
    QVERIFY_THROWS_EXCEPTION(EFileError, fish.EncFile(file(u"a"_s), file(u"none/b"_s)));
}

// Returns the text of the expected exception, or "done" if the work went through. Exceptions of an
// unrelated type pass on and fail the test.
template <class Exception> static QString refusal(const std::function<void()> &work)
{
    try {
        work();
    } catch (const Exception &refused) {
        return refused.text();
    }
    return u"done"_s;
}

void CipherTest::refusals()
{
    TFish fish;
    QCOMPARE(refusal<EKeyError>([&] { fish.EncString("x"); }), u"Blowfish: Key not set"_s);
    const QString length = u"Blowfish: Key must be between 1 and 56 bytes"_s;
    QCOMPARE(refusal<EKeyError>([&] { fish.InitialiseString({}); }), length);
    QCOMPARE(refusal<EKeyError>([&] { fish.InitialiseString(QByteArray(57, 'k')); }), length);
    fish.InitialiseString(QByteArray(56, 'k'));
    QCOMPARE(refusal<ParcelError>([&] { fish.DecString("*"); }),
        u"Blowfish: Error converting from Base64 - invalid character"_s);
    QCOMPARE(refusal<EInputError>([&] { fish.DecString("abc"); }), u"Blowfish: Input not valid - too short"_s);
    QVERIFY_THROWS_EXCEPTION(EInputError, fish.DecMemory("123456789"));
    QCOMPARE(refusal<EKeyError>([&] { fish.CBCMACBlock(); }), u"Blowfish: Mode must be CBC for CBCMAC"_s);
    // Key and mode are now in place, which leaves the IV as the missing piece.
    fish.SetCipherMode(TFish::CBC);
    QCOMPARE(refusal<EKeyError>([&] { fish.EncString("x"); }), u"Blowfish: IV not set"_s);
    fish.Burn();
    QCOMPARE(refusal<EKeyError>([&] { fish.EncString("x"); }), u"Blowfish: Key not set"_s);
}

void CipherTest::hexText()
{
    // 10 + 41 = 51, xor 6b = 3a; 3a + 42 = 7c, xor 6b = 17.
    QCOMPARE(Decrypt("103A17", "k"), "AB");

    // Zero is left out because it does not survive this cipher: it comes back as ff, as checked
    // below.
    QByteArray all;
    for (int byte = 1; byte < 256; ++byte)
        all.append(char(byte));
    QSet<QByteArray> texts;
    for (int i = 0; i < 2000; ++i) {
        const QByteArray text = Encrypt(all, "some key");
        QCOMPARE(Decrypt(text, "some key"), all);
        texts.insert(text);
    }
    // The same text enciphers differently through its random first byte. That allows at most 256
    // variants, and 2000 rounds meet nearly all of them.
    QVERIFY(texts.size() > 200);
    QCOMPARE(Decrypt(Encrypt(QByteArray(1, '\0'), "k"), "k"), "\xff");
    QCOMPARE(Encrypt({}, "k"), QByteArray());
    for (const char *wrong : { "10", "103", "10zz", "10 3a" })
        QVERIFY_THROWS_EXCEPTION(ParcelError, Decrypt(wrong, "k"));
}

void CipherTest::rsaText()
{
    // Modulus 61 * 53: blocks of 11 plain and 12 cipher bits.
    QCOMPARE(RsaEncrypt("A", "17", "3233"), "ay");
    // Unlike in the two ciphers above, an empty text still gives characters. A zero byte counts as
    // text too.
    QCOMPARE(RsaEncrypt({}, "17", "3233"), "bkc");
    QCOMPARE(RsaEncrypt(QByteArray("A\0B", 3), "17", "3233"), "A3Q8qqy");
    // 2753 undoes 17, since 17 * 2753 = 46801 = 15 * 3120 + 1, with 3120 = 60 * 52.
    for (const QByteArray &plain : { QByteArray("A"), QByteArray(), QByteArray("\0\0x\0", 4), QByteArray("密码") })
        QCOMPARE(RsaDecrypt(RsaEncrypt(plain, "17", "3233"), "2753", "3233"), plain);
    for (const char *wrong : { "", "x", "-5", "1" })
        QVERIFY_THROWS_EXCEPTION(ParcelError, RsaEncrypt("A", "17", wrong));
}

void CipherTest::newKeysWork()
{
    const RsaKeys keys = newRsaKeys();
    const QByteArray text = RsaEncrypt("数据库密码", keys.publicExponent, keys.modulus);
    QCOMPARE(RsaDecrypt(text, keys.privateExponent, keys.modulus), "数据库密码");
    // Two calls must not yield the same pair.
    QVERIFY(newRsaKeys().modulus != keys.modulus);
}

QTEST_GUILESS_MAIN(CipherTest)
#include "CipherTest.moc"
