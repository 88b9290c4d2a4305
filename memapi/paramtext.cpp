#include "memapi/paramtext.h"

#include <map>

QString storable(const QString& text) {
    // Letters without an accent to lose, and what word processors make of others.
    static const std::map<char16_t, const char*> nearest{
        {u'ß', "ss"}, {u'æ', "ae"}, {u'Æ', "AE"}, {u'œ', "oe"}, {u'Œ', "OE"}, {u'ø', "o"},
        {u'Ø', "O"},  {u'ł', "l"},  {u'Ł', "L"},  {u'đ', "d"},  {u'Đ', "D"},  {u'ð', "d"},
        {u'þ', "th"}, {u'ı', "i"},  {u'‘', "'"},  {u'’', "'"},  {u'“', "\""}, {u'”', "\""},
        {u'„', "\""}, {u'‐', "-"},  {u'–', "-"},  {u'—', "-"}};
    QString result;
    for (const QChar c : text.normalized(QString::NormalizationForm_KD)) {
        if (c.isMark() || c.isLowSurrogate() || c.category() == QChar::Other_Format) continue;
        if (const auto found = nearest.find(c.unicode()); found != nearest.end())
            result += found->second;
        else
            result += c.isSpace() ? u' ' : c < u' ' || c > u'~' ? u'?' : c;
    }
    return result;
}
