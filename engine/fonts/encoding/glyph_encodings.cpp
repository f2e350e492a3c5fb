/*
 * Holds glyph names in the order of their codes or numbers, and answers lookups from code to name,
 * from name to code, and from two sets of pictorial signs to Unicode. The tables are plain strings
 * of words, which SplitWords cuts into views without copying. For the encodings, EncodingOf reads
 * a table into an Encoding when it is first needed and keeps it, so later calls only look things
 * up. The two lists without codes are split once in the same way and indexed directly. The names
 * handed out point into the constants and need no owner.
 */
#include "engine/fonts/encoding/glyph_encodings.h"

#include <charconv>
#include <mutex>
#include <optional>
#include <unordered_map>
#include <vector>

namespace tavro {

namespace {

// A number gives the code of the name behind it; the names after that follow on.
constexpr char kStandard[] =
    "32 space exclam quotedbl numbersign dollar percent ampersand quoteright parenleft parenright asterisk "
    "plus comma hyphen period slash zero one two three four five six seven eight nine colon semicolon less "
    "equal greater question at A B C D E F G H I J K L M N O P Q R S T U V W X Y Z bracketleft backslash "
    "bracketright asciicircum underscore quoteleft a b c d e f g h i j k l m n o p q r s t u v w x y z "
    "braceleft bar braceright asciitilde 161 exclamdown cent sterling fraction yen florin section currency "
    "quotesingle quotedblleft guillemotleft guilsinglleft guilsinglright fi fl 177 endash dagger daggerdbl "
    "periodcentered 182 paragraph bullet quotesinglbase quotedblbase quotedblright guillemotright ellipsis "
    "perthousand 191 questiondown 193 grave acute circumflex tilde macron breve dotaccent dieresis 202 ring "
    "cedilla 205 hungarumlaut ogonek caron emdash 225 AE 227 ordfeminine 232 Lslash Oslash OE ordmasculine "
    "241 ae 245 dotlessi 248 lslash oslash oe germandbls";
// The name "space" occurs twice, at 32 and at 202, where Mac OS Roman has its no-break space.
// Looking up the name gives 32, since the first place wins. From 128 on the names run without a
// gap to caron at 255, so a word added or lost in between would shift all those behind it.
constexpr char kMacRoman[] =
    "32 space exclam quotedbl numbersign dollar percent ampersand quotesingle parenleft parenright asterisk "
    "plus comma hyphen period slash zero one two three four five six seven eight nine colon semicolon less "
    "equal greater question at A B C D E F G H I J K L M N O P Q R S T U V W X Y Z bracketleft backslash "
    "bracketright asciicircum underscore grave a b c d e f g h i j k l m n o p q r s t u v w x y z braceleft "
    "bar braceright asciitilde 128 Adieresis Aring Ccedilla Eacute Ntilde Odieresis Udieresis aacute agrave "
    "acircumflex adieresis atilde aring ccedilla eacute egrave ecircumflex edieresis iacute igrave "
    "icircumflex idieresis ntilde oacute ograve ocircumflex odieresis otilde uacute ugrave ucircumflex "
    "udieresis dagger degree cent sterling section bullet paragraph germandbls registered copyright "
    "trademark acute dieresis notequal AE Oslash infinity plusminus lessequal greaterequal yen mu "
    "partialdiff summation product pi integral ordfeminine ordmasculine Omega ae oslash questiondown "
    "exclamdown logicalnot radical florin approxequal Delta guillemotleft guillemotright ellipsis space "
    "Agrave Atilde Otilde OE oe endash emdash quotedblleft quotedblright quoteleft quoteright divide lozenge "
    "ydieresis Ydieresis fraction currency guilsinglleft guilsinglright fi fl daggerdbl periodcentered "
    "quotesinglbase quotedblbase perthousand Acircumflex Ecircumflex Aacute Edieresis Egrave Iacute "
    "Icircumflex Idieresis Igrave Oacute Ocircumflex apple Ograve Uacute Ucircumflex Ugrave dotlessi "
    "circumflex tilde macron breve dotaccent ring cedilla hungarumlaut ogonek caron";
// No code from 32 to 255 is left without a name: bullet has its own place at 149 and also fills
// 127, 129, 141, 143, 144 and 157. The second "space" is at 160 and the second "hyphen" at 173;
// looking up these two names gives 32 and 45.
constexpr char kWinAnsi[] =
    "32 space exclam quotedbl numbersign dollar percent ampersand quotesingle parenleft parenright asterisk "
    "plus comma hyphen period slash zero one two three four five six seven eight nine colon semicolon less "
    "equal greater question at A B C D E F G H I J K L M N O P Q R S T U V W X Y Z bracketleft backslash "
    "bracketright asciicircum underscore grave a b c d e f g h i j k l m n o p q r s t u v w x y z braceleft "
    "bar braceright asciitilde bullet Euro bullet quotesinglbase florin quotedblbase ellipsis dagger "
    "daggerdbl circumflex perthousand Scaron guilsinglleft OE bullet Zcaron bullet bullet quoteleft "
    "quoteright quotedblleft quotedblright bullet endash emdash tilde trademark scaron guilsinglright oe "
    "bullet zcaron Ydieresis space exclamdown cent sterling currency yen brokenbar section dieresis "
    "copyright ordfeminine guillemotleft logicalnot hyphen registered macron degree plusminus twosuperior "
    "threesuperior acute mu paragraph periodcentered cedilla onesuperior ordmasculine guillemotright "
    "onequarter onehalf threequarters questiondown Agrave Aacute Acircumflex Atilde Adieresis Aring AE "
    "Ccedilla Egrave Eacute Ecircumflex Edieresis Igrave Iacute Icircumflex Idieresis Eth Ntilde Ograve "
    "Oacute Ocircumflex Otilde Odieresis multiply Oslash Ugrave Uacute Ucircumflex Udieresis Yacute Thorn "
    "germandbls agrave aacute acircumflex atilde adieresis aring ae ccedilla egrave eacute ecircumflex "
    "edieresis igrave iacute icircumflex idieresis eth ntilde ograve oacute ocircumflex otilde odieresis "
    "divide oslash ugrave uacute ucircumflex udieresis yacute thorn ydieresis";
// This encoding has many gaps, and a number is needed after each one. Semicolon is 59 and the next
// name is 61, so 60 stays without a name. Leaving out such a number would move every name up to
// the next number.
constexpr char kMacExpert[] =
    "32 space exclamsmall Hungarumlautsmall centoldstyle dollaroldstyle dollarsuperior ampersandsmall "
    "Acutesmall parenleftsuperior parenrightsuperior twodotenleader onedotenleader comma hyphen period "
    "fraction zerooldstyle oneoldstyle twooldstyle threeoldstyle fouroldstyle fiveoldstyle sixoldstyle "
    "sevenoldstyle eightoldstyle nineoldstyle colon semicolon 61 threequartersemdash 63 questionsmall 68 "
    "Ethsmall 71 onequarter onehalf threequarters oneeighth threeeighths fiveeighths seveneighths onethird "
    "twothirds 86 ff fi fl ffi ffl parenleftinferior 93 parenrightinferior Circumflexsmall hypheninferior "
    "Gravesmall Asmall Bsmall Csmall Dsmall Esmall Fsmall Gsmall Hsmall Ismall Jsmall Ksmall Lsmall Msmall "
    "Nsmall Osmall Psmall Qsmall Rsmall Ssmall Tsmall Usmall Vsmall Wsmall Xsmall Ysmall Zsmall "
    "colonmonetary onefitted rupiah Tildesmall 129 asuperior centsuperior 135 Aacutesmall Agravesmall "
    "Acircumflexsmall Adieresissmall Atildesmall Aringsmall Ccedillasmall Eacutesmall Egravesmall "
    "Ecircumflexsmall Edieresissmall Iacutesmall Igravesmall Icircumflexsmall Idieresissmall Ntildesmall "
    "Oacutesmall Ogravesmall Ocircumflexsmall Odieresissmall Otildesmall Uacutesmall Ugravesmall "
    "Ucircumflexsmall Udieresissmall 161 eightsuperior fourinferior threeinferior sixinferior eightinferior "
    "seveninferior Scaronsmall 169 centinferior twoinferior 172 Dieresissmall 174 Caronsmall osuperior "
    "fiveinferior 178 commainferior periodinferior Yacutesmall 182 dollarinferior 185 Thornsmall 187 "
    "nineinferior zeroinferior Zcaronsmall AEsmall Oslashsmall questiondownsmall oneinferior Lslashsmall 201 "
    "Cedillasmall 207 OEsmall figuredash hyphensuperior 214 exclamdownsmall 216 Ydieresissmall 218 "
    "onesuperior twosuperior threesuperior foursuperior fivesuperior sixsuperior sevensuperior ninesuperior "
    "zerosuperior 228 esuperior rsuperior tsuperior 233 isuperior ssuperior dsuperior 241 lsuperior "
    "Ogoneksmall Brevesmall Macronsmall bsuperior nsuperior msuperior commasuperior periodsuperior "
    "Dotaccentsmall Ringsmall";
// Greek letters lie on the codes of Latin ones, such as Alpha on 65 and Theta on 81. Names such as
// theta1 end in a digit, but they begin with a letter and are therefore not taken for codes. Code
// 45 is minus here, while it is hyphen in kStandard.
constexpr char kSymbol[] =
    "32 space exclam universal numbersign existential percent ampersand suchthat parenleft parenright "
    "asteriskmath plus comma minus period slash zero one two three four five six seven eight nine colon "
    "semicolon less equal greater question congruent Alpha Beta Chi Delta Epsilon Phi Gamma Eta Iota theta1 "
    "Kappa Lambda Mu Nu Omicron Pi Theta Rho Sigma Tau Upsilon sigma1 Omega Xi Psi Zeta bracketleft "
    "therefore bracketright perpendicular underscore radicalex alpha beta chi delta epsilon phi gamma eta "
    "iota phi1 kappa lambda mu nu omicron pi theta rho sigma tau upsilon omega1 omega xi psi zeta braceleft "
    "bar braceright similar 128 apple 160 Euro Upsilon1 minute lessequal fraction infinity florin club "
    "diamond heart spade arrowboth arrowleft arrowup arrowright arrowdown degree plusminus second "
    "greaterequal multiply proportional partialdiff bullet divide notequal equivalence approxequal ellipsis "
    "arrowvertex arrowhorizex carriagereturn aleph Ifraktur Rfraktur weierstrass circlemultiply circleplus "
    "emptyset intersection union propersuperset reflexsuperset notsubset propersubset reflexsubset element "
    "notelement angle gradient registerserif copyrightserif trademarkserif product radical dotmath "
    "logicalnot logicaland logicalor arrowdblboth arrowdblleft arrowdblup arrowdblright arrowdbldown lozenge "
    "angleleft registersans copyrightsans trademarksans summation parenlefttp parenleftex parenleftbt "
    "bracketlefttp bracketleftex bracketleftbt bracelefttp braceleftmid braceleftbt braceex 241 angleright "
    "integral integraltp integralex integralbt parenrighttp parenrightex parenrightbt bracketrighttp "
    "bracketrightex bracketrightbt bracerighttp bracerightmid bracerightbt";
// The numbers within the names do not follow the codes: a1 is 33 and a2 is 34, but then come a202
// at 35 and a3 at 36. DingbatToUnicode works from the place of a name in this table, so a change
// of order here also changes the characters it returns.
constexpr char kZapfDingbats[] =
    "32 space a1 a2 a202 a3 a4 a5 a119 a118 a117 a11 a12 a13 a14 a15 a16 a105 a17 a18 a19 a20 a21 a22 a23 "
    "a24 a25 a26 a27 a28 a6 a7 a8 a9 a10 a29 a30 a31 a32 a33 a34 a35 a36 a37 a38 a39 a40 a41 a42 a43 a44 a45 "
    "a46 a47 a48 a49 a50 a51 a52 a53 a54 a55 a56 a57 a58 a59 a60 a61 a62 a63 a64 a65 a66 a67 a68 a69 a70 a71 "
    "a72 a73 a74 a203 a75 a204 a76 a77 a78 a79 a81 a82 a83 a84 a97 a98 a99 a100 128 a89 a90 a93 a94 a91 a92 "
    "a205 a85 a206 a86 a87 a88 a95 a96 161 a101 a102 a103 a104 a106 a107 a108 a112 a111 a110 a109 a120 a121 "
    "a122 a123 a124 a125 a126 a127 a128 a129 a130 a131 a132 a133 a134 a135 a136 a137 a138 a139 a140 a141 "
    "a142 a143 a144 a145 a146 a147 a148 a149 a150 a151 a152 a153 a154 a155 a156 a157 a158 a159 a160 a161 "
    "a163 a164 a196 a165 a192 a166 a167 a168 a169 a170 a171 a172 a173 a162 a174 a175 a176 a177 a178 a179 "
    "a193 a180 a199 a181 a200 a182 241 a201 a183 a184 a197 a185 a194 a198 a186 a195 a187 a188 a189 a190 a191";
// Shares many names with kMacExpert but puts them at other codes: onequarter is 188 here and 71
// there. One table cannot stand in for the other.
constexpr char kCffExpert[] =
    "32 space exclamsmall Hungarumlautsmall 36 dollaroldstyle dollarsuperior ampersandsmall Acutesmall "
    "parenleftsuperior parenrightsuperior twodotenleader onedotenleader comma hyphen period fraction "
    "zerooldstyle oneoldstyle twooldstyle threeoldstyle fouroldstyle fiveoldstyle sixoldstyle sevenoldstyle "
    "eightoldstyle nineoldstyle colon semicolon commasuperior threequartersemdash periodsuperior "
    "questionsmall 65 asuperior bsuperior centsuperior dsuperior esuperior 73 isuperior 76 lsuperior "
    "msuperior nsuperior osuperior 82 rsuperior ssuperior tsuperior 86 ff fi fl ffi ffl parenleftinferior 93 "
    "parenrightinferior Circumflexsmall hyphensuperior Gravesmall Asmall Bsmall Csmall Dsmall Esmall Fsmall "
    "Gsmall Hsmall Ismall Jsmall Ksmall Lsmall Msmall Nsmall Osmall Psmall Qsmall Rsmall Ssmall Tsmall "
    "Usmall Vsmall Wsmall Xsmall Ysmall Zsmall colonmonetary onefitted rupiah Tildesmall 161 exclamdownsmall "
    "centoldstyle Lslashsmall 166 Scaronsmall Zcaronsmall Dieresissmall Brevesmall Caronsmall 172 "
    "Dotaccentsmall 175 Macronsmall 178 figuredash hypheninferior 182 Ogoneksmall Ringsmall Cedillasmall 188 "
    "onequarter onehalf threequarters questiondownsmall oneeighth threeeighths fiveeighths seveneighths "
    "onethird twothirds 200 zerosuperior onesuperior twosuperior threesuperior foursuperior fivesuperior "
    "sixsuperior sevensuperior eightsuperior ninesuperior zeroinferior oneinferior twoinferior threeinferior "
    "fourinferior fiveinferior sixinferior seveninferior eightinferior nineinferior centinferior "
    "dollarinferior periodinferior commainferior Agravesmall Aacutesmall Acircumflexsmall Atildesmall "
    "Adieresissmall Aringsmall AEsmall Ccedillasmall Egravesmall Eacutesmall Ecircumflexsmall Edieresissmall "
    "Igravesmall Iacutesmall Icircumflexsmall Idieresissmall Ethsmall Ntildesmall Ogravesmall Oacutesmall "
    "Ocircumflexsmall Otildesmall Odieresissmall OEsmall Oslashsmall Ugravesmall Uacutesmall "
    "Ucircumflexsmall Udieresissmall Yacutesmall Thornsmall Ydieresissmall";

// The place of a word is its string number (SID) in CFF, counted from 0: .notdef is 0, space is 1
// and A is 34. Words such as 001.000 begin with a digit and are strings like the others, so this
// list must not be read by Encoding, which would take them for codes.
constexpr char kCffStandardStrings[] =
    ".notdef space exclam quotedbl numbersign dollar percent ampersand quoteright parenleft parenright "
    "asterisk plus comma hyphen period slash zero one two three four five six seven eight nine colon "
    "semicolon less equal greater question at A B C D E F G H I J K L M N O P Q R S T U V W X Y Z "
    "bracketleft backslash bracketright asciicircum underscore quoteleft a b c d e f g h i j k l m n o p q r "
    "s t u v w x y z braceleft bar braceright asciitilde exclamdown cent sterling fraction yen florin "
    "section currency quotesingle quotedblleft guillemotleft guilsinglleft guilsinglright fi fl endash "
    "dagger daggerdbl periodcentered paragraph bullet quotesinglbase quotedblbase quotedblright "
    "guillemotright ellipsis perthousand questiondown grave acute circumflex tilde macron breve dotaccent "
    "dieresis ring cedilla hungarumlaut ogonek caron emdash AE ordfeminine Lslash Oslash OE ordmasculine ae "
    "dotlessi lslash oslash oe germandbls onesuperior logicalnot mu trademark Eth onehalf plusminus Thorn "
    "onequarter divide brokenbar degree thorn threequarters twosuperior registered minus eth multiply "
    "threesuperior copyright Aacute Acircumflex Adieresis Agrave Aring Atilde Ccedilla Eacute Ecircumflex "
    "Edieresis Egrave Iacute Icircumflex Idieresis Igrave Ntilde Oacute Ocircumflex Odieresis Ograve Otilde "
    "Scaron Uacute Ucircumflex Udieresis Ugrave Yacute Ydieresis Zcaron aacute acircumflex adieresis agrave "
    "aring atilde ccedilla eacute ecircumflex edieresis egrave iacute icircumflex idieresis igrave ntilde "
    "oacute ocircumflex odieresis ograve otilde scaron uacute ucircumflex udieresis ugrave yacute ydieresis "
    "zcaron exclamsmall Hungarumlautsmall dollaroldstyle dollarsuperior ampersandsmall Acutesmall "
    "parenleftsuperior parenrightsuperior twodotenleader onedotenleader zerooldstyle oneoldstyle twooldstyle "
    "threeoldstyle fouroldstyle fiveoldstyle sixoldstyle sevenoldstyle eightoldstyle nineoldstyle "
    "commasuperior threequartersemdash periodsuperior questionsmall asuperior bsuperior centsuperior "
    "dsuperior esuperior isuperior lsuperior msuperior nsuperior osuperior rsuperior ssuperior tsuperior ff "
    "ffi ffl parenleftinferior parenrightinferior Circumflexsmall hyphensuperior Gravesmall Asmall Bsmall "
    "Csmall Dsmall Esmall Fsmall Gsmall Hsmall Ismall Jsmall Ksmall Lsmall Msmall Nsmall Osmall Psmall "
    "Qsmall Rsmall Ssmall Tsmall Usmall Vsmall Wsmall Xsmall Ysmall Zsmall colonmonetary onefitted rupiah "
    "Tildesmall exclamdownsmall centoldstyle Lslashsmall Scaronsmall Zcaronsmall Dieresissmall Brevesmall "
    "Caronsmall Dotaccentsmall Macronsmall figuredash hypheninferior Ogoneksmall Ringsmall Cedillasmall "
    "questiondownsmall oneeighth threeeighths fiveeighths seveneighths onethird twothirds zerosuperior "
    "foursuperior fivesuperior sixsuperior sevensuperior eightsuperior ninesuperior zeroinferior oneinferior "
    "twoinferior threeinferior fourinferior fiveinferior sixinferior seveninferior eightinferior "
    "nineinferior centinferior dollarinferior periodinferior commainferior Agravesmall Aacutesmall "
    "Acircumflexsmall Atildesmall Adieresissmall Aringsmall AEsmall Ccedillasmall Egravesmall Eacutesmall "
    "Ecircumflexsmall Edieresissmall Igravesmall Iacutesmall Icircumflexsmall Idieresissmall Ethsmall "
    "Ntildesmall Ogravesmall Oacutesmall Ocircumflexsmall Otildesmall Odieresissmall OEsmall Oslashsmall "
    "Ugravesmall Uacutesmall Ucircumflexsmall Udieresissmall Yacutesmall Thornsmall Ydieresissmall 001.000 "
    "001.001 001.002 001.003 Black Bold Book Light Medium Regular Roman Semibold";
// The place of a word is the number of the glyph, from 0 on. The names follow kMacRoman for a long
// way, but with other numbers: A is 65 there and 36 here, Adieresis is 128 there and 98 here. The
// second blank has a name of its own, nonbreakingspace.
constexpr char kMacGlyphOrder[] =
    ".notdef .null nonmarkingreturn space exclam quotedbl numbersign dollar percent ampersand quotesingle "
    "parenleft parenright asterisk plus comma hyphen period slash zero one two three four five six seven "
    "eight nine colon semicolon less equal greater question at A B C D E F G H I J K L M N O P Q R S T U V W "
    "X Y Z bracketleft backslash bracketright asciicircum underscore grave a b c d e f g h i j k l m n o p q "
    "r s t u v w x y z braceleft bar braceright asciitilde Adieresis Aring Ccedilla Eacute Ntilde Odieresis "
    "Udieresis aacute agrave acircumflex adieresis atilde aring ccedilla eacute egrave ecircumflex edieresis "
    "iacute igrave icircumflex idieresis ntilde oacute ograve ocircumflex odieresis otilde uacute ugrave "
    "ucircumflex udieresis dagger degree cent sterling section bullet paragraph germandbls registered "
    "copyright trademark acute dieresis notequal AE Oslash infinity plusminus lessequal greaterequal yen mu "
    "partialdiff summation product pi integral ordfeminine ordmasculine Omega ae oslash questiondown "
    "exclamdown logicalnot radical florin approxequal Delta guillemotleft guillemotright ellipsis "
    "nonbreakingspace Agrave Atilde Otilde OE oe endash emdash quotedblleft quotedblright quoteleft "
    "quoteright divide lozenge ydieresis Ydieresis fraction currency guilsinglleft guilsinglright fi fl "
    "daggerdbl periodcentered quotesinglbase quotedblbase perthousand Acircumflex Ecircumflex Aacute "
    "Edieresis Egrave Iacute Icircumflex Idieresis Igrave Oacute Ocircumflex apple Ograve Uacute Ucircumflex "
    "Ugrave dotlessi circumflex tilde macron breve dotaccent ring cedilla hungarumlaut ogonek caron Lslash "
    "lslash Scaron scaron Zcaron zcaron brokenbar Eth eth Yacute yacute Thorn thorn minus multiply "
    "onesuperior twosuperior threesuperior onehalf onequarter threequarters franc Gbreve gbreve Idotaccent "
    "Scedilla scedilla Cacute cacute Ccaron ccaron dcroat";

// EncodingOf uses the value of a NamedEncoding as the index, so the order here has to be that of
// the enumerators. A table put in the wrong place would compile and give wrong names.
constexpr std::string_view kEncodings[] = {kStandard, kMacRoman,     kWinAnsi,  kMacExpert,
                                           kSymbol,   kZapfDingbats, kCffExpert};
// Also sizes the flags and results in EncodingOf, which thus grow along with the table.
constexpr size_t kEncodingCount = std::size(kEncodings);

// The words are views into the text, which must outlive them; the constants here do. Words must be
// parted by exactly one blank, also where a literal goes on in the next line. Two blanks would
// give an empty word, which shifts the numbers of a list and has no first character for Encoding
// to look at. Empty text gives no words.
std::vector<std::string_view> SplitWords(std::string_view text) {
    std::vector<std::string_view> words;
    while (!text.empty()) {
        // For the last word find returns npos, and the minimum turns that into the length of what
        // is left.
        const size_t end = std::min(text.find(' '), text.size());
        words.push_back(text.substr(0, end));
        // Takes the blank away together with the word, but no more than there is. From "fi fl" it
        // first removes three characters, then the last two.
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return words;
}

// One table read in both directions. A code has at most one name, while a name may have several
// codes, of which codes keeps the lowest in these tables.
struct Encoding {
    EncodingNames names;
    // The keys are views into the table's text, so the map holds no copies of the names.
    std::unordered_map<std::string_view, int32_t> codes;

    explicit Encoding(std::string_view text) {
        // Each of the tables begins with 32, so the codes below it get no name.
        uint32_t code = 0;
        for (std::string_view word : SplitWords(text)) {
            // The first character decides, and no glyph name in these tables begins with a digit.
            // The word is not checked for being empty, which is why SplitWords must not give an
            // empty one.
            if (word[0] >= '0' && word[0] <= '9') {
                // Sets the running code for the next name. In kStandard, fl is 175 and would be
                // followed by 176, but the number 177 puts endash there. from_chars takes the end
                // of the word, so the view needs no zero behind it.
                std::from_chars(word.data(), word.data() + word.size(), code);
            } else {
                // emplace leaves a name that is already known alone, so the first code stays. It
                // has to come before the next line, which moves the code on.
                codes.emplace(word, code);
                names[code++] = word;
            }
        }
    }
};

// Reads a table on its first use, from whichever thread that comes, and gives the same object ever
// after. The reference stays valid because an entry is not replaced once it is made.
const Encoding& EncodingOf(NamedEncoding encoding) {
    // One flag for each table, so that a thread which needs one encoding does not wait for the
    // reading of another.
    static std::once_flag reading[kEncodingCount];
    // Optional, because an Encoding cannot be made without its text, whereas the array has to
    // exist before the first table is read.
    static std::optional<Encoding> read[kEncodingCount];
    // The remainder keeps the index within the arrays whatever value the enumeration holds.
    const size_t index = static_cast<size_t>(encoding) % kEncodingCount;
    std::call_once(reading[index], [index] { read[index].emplace(kEncodings[index]); });
    return *read[index];
}

}  // namespace

// Codes that the table skips have no name set, so a caller has to expect places without one.
const EncodingNames& NamesOfEncoding(NamedEncoding encoding) {
    return EncodingOf(encoding).names;
}

int32_t CodeInEncoding(NamedEncoding encoding, std::string_view name) {
    const auto& codes = EncodingOf(encoding).codes;
    const auto found = codes.find(name);
    // -1 says that the encoding lacks the name. Names are compared exactly, so "a" and "A" are
    // different.
    return found == codes.end() ? -1 : found->second;
}

// Goes through the code in kZapfDingbats: the name gives the code, and the code gives the
// character, from a row of the list or else by a fixed distance. Returns 0 for a name that the
// table lacks.
uint32_t DingbatToUnicode(std::string_view name) {
    // Unicode has the glyphs in the order of their codes, except for those that it had elsewhere already.
    static constexpr struct {
        // A row covers the codes from first to last, both included, and the characters count up
        // along with them from the given one. The row from 0xAC to 0xB5 gives a120, at 0xAC,
        // U+2460 and a121 after it U+2461.
        int32_t first, last;
        uint32_t character;
    } kElsewhere[] = {
        {0x20, 0x20, 0x20},   {0x25, 0x25, 0x260E}, {0x2A, 0x2A, 0x261B}, {0x2B, 0x2B, 0x261E}, {0x48, 0x48, 0x2605},
        {0x6C, 0x6C, 0x25CF}, {0x6E, 0x6E, 0x25A0}, {0x73, 0x73, 0x25B2}, {0x74, 0x74, 0x25BC}, {0x75, 0x75, 0x25C6},
        {0x77, 0x77, 0x25D7}, {0x80, 0x8D, 0x2768}, {0xA8, 0xA8, 0x2663}, {0xA9, 0xA9, 0x2666}, {0xAA, 0xAA, 0x2665},
        {0xAB, 0xAB, 0x2660}, {0xAC, 0xB5, 0x2460}, {0xD5, 0xD5, 0x2192}, {0xD6, 0xD7, 0x2194},
    };
    const int32_t code = CodeInEncoding(NamedEncoding::ZapfDingbats, name);
    // Has to come before the arithmetic below, where -1 cast to an unsigned number would yield a
    // meaningless character.
    if (code < 0) return 0;
    // The rows go before the general rule, which would also give an answer for their codes, but a
    // wrong one: a4 at 0x25 would become U+2705 instead of U+260E.
    for (const auto& row : kElsewhere) {
        if (code >= row.first && code <= row.last) return row.character + static_cast<uint32_t>(code - row.first);
    }
    // The distance differs in the two halves of the code page, as the unused codes between them
    // have no counterpart in Unicode. a1 at 0x21 becomes U+2701, and a101 at 0xA1 becomes U+2761.
    return static_cast<uint32_t>(code) + (code < 0x80 ? 0x26E0 : 0x26C0);
}

// Takes the code itself, not a name. The signs lie elsewhere than in ZapfDingbats: 0x21 is U+270F
// here, while the same code there leads to U+2701. Neither function can replace the other.
uint32_t WingdingToUnicode(uint8_t code) {
    static constexpr struct {
        uint8_t code;
        // Sixteen bits are enough, as the characters listed are all below 0x10000. Several codes
        // may share one: 0x6F and 0x70 both give U+25A1, so the list cannot be turned round
        // without loss.
        uint16_t character;
    } kSigns[] = {
        {0x20, 0x0020}, {0x21, 0x270F}, {0x22, 0x2702}, {0x23, 0x2701}, {0x28, 0x260E}, {0x29, 0x2706}, {0x2A, 0x2709},
        {0x36, 0x231B}, {0x37, 0x2328}, {0x3E, 0x2707}, {0x3F, 0x270D}, {0x41, 0x270C}, {0x45, 0x261C}, {0x46, 0x261E},
        {0x47, 0x261D}, {0x48, 0x261F}, {0x4A, 0x263A}, {0x4C, 0x2639}, {0x4E, 0x2620}, {0x51, 0x2708}, {0x52, 0x263C},
        {0x54, 0x2744}, {0x56, 0x271E}, {0x58, 0x2720}, {0x59, 0x2721}, {0x5A, 0x262A}, {0x5B, 0x262F}, {0x5E, 0x2648},
        {0x5F, 0x2649}, {0x60, 0x264A}, {0x61, 0x264B}, {0x62, 0x264C}, {0x63, 0x264D}, {0x64, 0x264E}, {0x65, 0x264F},
        {0x66, 0x2650}, {0x67, 0x2651}, {0x68, 0x2652}, {0x69, 0x2653}, {0x6C, 0x25CF}, {0x6D, 0x274D}, {0x6E, 0x25A0},
        {0x6F, 0x25A1}, {0x70, 0x25A1}, {0x71, 0x2751}, {0x72, 0x2752}, {0x73, 0x25C6}, {0x74, 0x25C6}, {0x75, 0x25C6},
        {0x76, 0x2756}, {0x77, 0x25C6}, {0x78, 0x2327}, {0x7A, 0x2318}, {0x7B, 0x2740}, {0x7C, 0x273F}, {0x7D, 0x275D},
        {0x7E, 0x275E}, {0x80, 0x24EA}, {0x81, 0x2460}, {0x82, 0x2461}, {0x83, 0x2462}, {0x84, 0x2463}, {0x85, 0x2464},
        {0x86, 0x2465}, {0x87, 0x2466}, {0x88, 0x2467}, {0x89, 0x2468}, {0x8A, 0x2469}, {0x8B, 0x24FF}, {0x8C, 0x2776},
        {0x8D, 0x2777}, {0x8E, 0x2778}, {0x8F, 0x2779}, {0x90, 0x277A}, {0x91, 0x277B}, {0x92, 0x277C}, {0x93, 0x277D},
        {0x94, 0x277E}, {0x95, 0x277F}, {0x9E, 0x00B7}, {0x9F, 0x2022}, {0xA0, 0x25AA}, {0xA1, 0x25CB}, {0xA2, 0x25CB},
        {0xA4, 0x25C9}, {0xA5, 0x25CE}, {0xA7, 0x25AA}, {0xA8, 0x25FB}, {0xAA, 0x2726}, {0xAB, 0x2605}, {0xAC, 0x2736},
        {0xAD, 0x2734}, {0xAE, 0x2739}, {0xAF, 0x2735}, {0xB2, 0x2727}, {0xB5, 0x272A}, {0xB6, 0x2730}, {0xD5, 0x232B},
        {0xD6, 0x2326}, {0xD8, 0x27A2}, {0xDC, 0x27B2}, {0xDF, 0x2190}, {0xE0, 0x2192}, {0xE1, 0x2191}, {0xE2, 0x2193},
        {0xE3, 0x2196}, {0xE4, 0x2197}, {0xE5, 0x2199}, {0xE6, 0x2198}, {0xE8, 0x2794}, {0xEF, 0x21E6}, {0xF0, 0x21E8},
        {0xF1, 0x21E7}, {0xF2, 0x21E9}, {0xF3, 0x2B04}, {0xF4, 0x21F3}, {0xFB, 0x2717}, {0xFC, 0x2713}, {0xFD, 0x2612},
        {0xFE, 0x2611},
    };
    for (const auto& sign : kSigns) {
        if (sign.code == code) return sign.character;
    }
    // A code that is not listed, such as 0x24, has no character here. 0 is free to say so, since
    // no row leads to it.
    return 0;
}

// The number is that of the standard strings alone. In a CFF font, higher ones count on into the
// strings that the font brings along, so an empty result tells the caller to look there.
std::string_view CffStandardString(uint32_t sid) {
    // C++ lets one thread initialise a local static while others wait, so no flag is needed as in
    // EncodingOf.
    static const std::vector<std::string_view> strings = SplitWords(kCffStandardStrings);
    return sid < strings.size() ? strings[sid] : std::string_view();
}

// Index 36 gives "A" and index 0 gives ".notdef". An index past the list gives an empty view,
// which cannot be mistaken for a glyph, as no name in the list is empty.
std::string_view MacGlyphName(uint32_t index) {
    static const std::vector<std::string_view> names = SplitWords(kMacGlyphOrder);
    return index < names.size() ? names[index] : std::string_view();
}

}  // namespace tavro
