// The functions that form designers write into a field's scripts when a format, a range or a sum is chosen for it.
// Their names and arguments are fixed by the forms that exist.
(function (doc) {
    'use strict';
    const dateFormats = ['m/d', 'm/d/yy', 'mm/dd/yy', 'mm/yy', 'd-mmm', 'd-mmm-yy', 'dd-mmm-yy', 'yy-mm-dd', 'mmm-yy',
                         'mmmm-yy', 'mmm d, yyyy', 'mmmm d, yyyy', 'm/d/yy h:MM tt', 'm/d/yy HH:MM'];
    const timeFormats = ['HH:MM', 'h:MM tt', 'HH:MM:ss', 'h:MM:ss tt'];
    // Postal code, long postal code, telephone number, social security number; the longer mask first.
    const specialMasks = [['99999'], ['99999-9999'], ['(999) 999-9999', '999-9999'], ['999-99-9999']];
    const plainNumber = /^[-+]?(\d+\.?\d*|\.\d+)(e[-+]?\d+)?$/i;
    const simpleNumber = /^-?\d+(\.\d\d?)?$/;  // in every style the same
    const sum = numbers => numbers.reduce((a, b) => a + b, 0);
    const calculations = {
        SUM: sum,
        AVG: numbers => sum(numbers) / numbers.length,
        PRD: numbers => numbers.reduce((a, b) => a * b),
        MIN: numbers => Math.min(...numbers),
        MAX: numbers => Math.max(...numbers),
    };

    const typed = () => String(event.value ?? '').trim();
    const isCommitted = () => event.willCommit && typed() !== '';
    function refuse(message) {
        formHost.tell(message);
        event.rc = false;
    }
    const refuseFormat = format => refuse(`This field takes ${format}.`);

    // By the numbers that formats have for them: 1,234.56  1234.56  1.234,56  1234,56  1'234.56
    const hasDecimalComma = formHost.hasDecimalComma = style => style === 2 || style === 3;
    const currencies = '(?:[A-Z]{0,3}\\p{Sc}|EUR|USD|GBP|CHF|JPY|CNY|INR|CAD|AUD|NZD|BRL|MXN|ZAR|SEK|NOK|DKK|ISK|PLN|CZK|' +
                       'HUF|RON|BGN|TRY|UAH|RUB|ILS|SGD|HKD|KRW|kr\\.?|zł|Kč|Ft|Fr\\.|Rs\\.?|lei|\u0001)';
    const minus = '[-\u2010-\u2015\u2212]';
    const amount = new RegExp(`^(${minus}|\\+)?${currencies}?(${minus}|\\+)?([\\d.,'’ ]*\\d[.,]?)(?:(?<=[.,])${minus}+)?` +
                              `(%?)${currencies}?(${minus})?$`, 'iu');

    // The whole part of an amount without what stands between its thousands; null when that does not fit.
    function withoutThousands(text) {
        const between = text.match(/\D/)?.[0];
        if (between === undefined) return text;
        const groups = text.split(between), last = groups.pop(), first = groups.shift();
        const isGrouped = last.length === 3 && /^[1-9]\d{0,2}$/.test(first) &&
                          (groups.every(group => group.length === 3) || groups.every(group => group.length === 2));
        return isGrouped && /^\d+$/.test(groups.join('') + last) ? first + groups.join('') + last : null;
    }
    // An amount as people and programs write it, as a plain number: with a point and nothing else between its digits.
    // Null when it is none, or could be two. `style` decides what "1.500" is.
    function plainAmount(value, style, currency = '') {
        let text = String(value ?? '').replace(/[\s\u00A0\u2000-\u200A\u202F]+/g, ' ').trim();
        if (currency) text = text.replace(currency, '\u0001');
        const isBracketed = /^\(.*\)$/.test(text);
        if (isBracketed) text = text.slice(1, -1);
        const parts = text.replace(/ *(\D) */g, (all, sign) => sign === ' ' || /\d \d/.test(all) ? all : sign).match(amount);
        if (!parts) return null;
        const signs = [parts[1], parts[2], parts[5]].filter(Boolean), digits = parts[3];
        if (signs.length + isBracketed > 1) return null;
        const separators = digits.match(/[.,]/g) ?? [], kind = separators[separators.length - 1];
        const place = digits.lastIndexOf(kind), before = digits.slice(0, place), after = digits.slice(place + 1);
        let hasDecimals = kind !== undefined && separators.filter(each => each === kind).length === 1;
        if (hasDecimals && separators.length === 1 && after.length === 3 && /^[1-9]\d{0,2}$/.test(before)) {
            hasDecimals = (kind === ',') === hasDecimalComma(style);
        }
        const whole = withoutThousands(hasDecimals ? before : digits);
        if (whole === null || (hasDecimals && /\D/.test(after))) return null;
        const number = (whole || '0') + (hasDecimals && after ? '.' + after : '');
        const sign = isBracketed || (signs.length && signs[0] !== '+') ? '-' : '';
        return sign + (parts[4] ? String(Number((number / 100).toPrecision(15))) : number);
    }
    formHost.readAmount = text => {
        const [value, style, currency] = JSON.parse(text);
        return plainAmount(value, style, currency.trim());
    };
    const styleOfForm = () => formHost.style() ?? undefined;

    function toNumber(value, style) {
        if (typeof value === 'number') return value;
        const text = String(value ?? '').trim(), plain = plainNumber.test(text) ? text : plainAmount(text, style);
        return plain === null ? null : Number(plain);
    }
    const AFMakeNumber = value => toNumber(value, styleOfForm());
    // The number that a field holds, or null. With a format, after a calculation and in what can be chosen, numbers are
    // plain; elsewhere "1.500" is what somebody has typed.
    formHost.amount = function (field) {
        const {value, style, isCalculated, items, buttons} = formHost.record(field.name);
        if (simpleNumber.test(value)) return Number(value);
        const isPlain = plainNumber.test(value) && (style !== undefined || isCalculated || items || buttons);
        const text = isPlain ? value : plainAmount(value, style ?? styleOfForm());
        return text === null ? null : Number(text);
    };
    // In a sum, a cell without digits is nothing: it is empty, ticked or struck out. Of "10 h" the 10 counts. What can't be
    // read leaves the total empty, and is told once.
    const told = new Map();
    const incomplete = new Set();  // the totals that are empty for that reason, so those that count them are as well
    function addend(field) {
        const {buttons, style} = formHost.record(field.name), text = field.valueAsString.trim();
        if (text === '' && incomplete.has(field.name)) return NaN;
        const amount = formHost.amount(field);
        if (amount !== null || buttons || !/\d/.test(text)) return amount ?? 0;
        const amongWords = text.match(/^(?:\p{L}[\p{L}. ]* )?([-+\u2212]?\d[\d.,'’]*)(?: ?\p{L}[\p{L}./ ]*)?$/u)?.[1];
        const number = amongWords && plainAmount(amongWords, style ?? styleOfForm());
        if (number) return Number(number);
        if (told.get(field.name) !== text) formHost.tell(`"${text}" in the field ${field.name} is no number, so its total stays empty.`);
        told.set(field.name, text);
        return NaN;
    }
    function AFMakeArrayFromList(list) {
        return typeof list === 'string' ? list.split(',').map(name => name.trim()) : Array.from(list);
    }
    function AFExtractNums(text) {
        return String(text).replace(/^[.,]/, '0$&').match(/\d+/g);
    }
    function AFMergeChange(from = event) {
        const value = String(from.value);
        return from.willCommit ? value : value.slice(0, from.selStart) + from.change + value.slice(from.selEnd);
    }

    function AFNumber_Format(decimals, separatorStyle, negativeStyle, currencyStyle, currency = '', currencyFirst) {
        const number = toNumber(event.value, separatorStyle);
        if (number === null || !isFinite(number)) {
            if (/^-?(NaN|Infinity)$/.test(typed())) event.value = '';  // of a division by an empty field
            return;
        }
        const digits = util.printf(`%,${separatorStyle | 0}.${decimals | 0}f`, Math.abs(number));
        const text = currencyFirst ? currency + digits : digits + currency;
        // Styles 1 and 3 are red. The colour of a field stays as it is, so style 1 keeps its minus.
        const isNegative = number < 0 && /[1-9]/.test(digits);
        event.value = !isNegative ? text : negativeStyle >= 2 ? `(${text})` : '-' + text;
    }
    // The value is kept as a plain number, however the field's style writes one.
    function AFNumber_Keystroke(decimals, separatorStyle, negativeStyle, currencyStyle, currency) {
        if (!isCommitted()) return;
        // With a decimal point, "1,5" may be a slip for 1.5 or for 1,500.
        const isDoubtful = !hasDecimalComma(separatorStyle) && /^\D*\d+,(\d{0,2}|\d{4,})\D*$/.test(typed());
        if (isDoubtful) return refuseFormat('a number with a decimal point, like 1234.56');
        const text = plainAmount(typed(), separatorStyle, String(currency ?? '').trim());
        if (text === null) return refuseFormat('a number');
        event.value = text;
    }
    function AFPercent_Format(decimals, separatorStyle, signFirst) {
        const number = toNumber(event.value, separatorStyle);
        if (number === null) return AFNumber_Format(decimals, separatorStyle);
        event.value = number * 100;
        AFNumber_Format(decimals, separatorStyle, 0, 0, '%', signFirst);
    }
    function AFPercent_Keystroke(decimals, separatorStyle) {
        const isPercent = isCommitted() && typed().includes('%');
        AFNumber_Keystroke(decimals, separatorStyle, 0, 0, '%');
        if (isPercent && event.rc) event.value = Number((event.value / 100).toPrecision(15));
    }

    function AFParseDateEx(text, format) {
        return util.scand(format, text);
    }
    function AFDate_FormatEx(format) {
        const date = util.scand(format, typed());
        if (date) event.value = util.printd(format, date);
    }
    // The value is kept as the field shows it.
    function AFDate_KeystrokeEx(format) {
        if (!isCommitted()) return;
        const date = util.scand(format, typed());
        if (!date) return refuseFormat(`a date or time in the form ${format}`);
        event.value = util.printd(format, date);
    }

    // A telephone number may come with the code of the masks' country.
    const withoutCountry = kind => typed().replace(kind === 2 ? /^\+?1\D*(?=(\d\D*){10}$)/ : '', '');
    function specialMask(kind) {
        const count = text => text.replace(/\D/g, '').length, digits = count(withoutCountry(kind));
        return /\p{L}/u.test(typed()) ? undefined : specialMasks[kind]?.find(mask => count(mask) === digits);
    }
    function AFSpecial_Format(kind) {
        if (specialMask(kind)) event.value = util.printx(specialMask(kind), withoutCountry(kind));
    }
    function AFSpecial_Keystroke(kind) {
        if (isCommitted() && specialMasks[kind] && !specialMask(kind)) refuseFormat(`the form ${specialMasks[kind][0]}`);
    }
    // 9 stands for a digit, A for a letter, O for either and X for anything. The other signs need not be typed.
    function AFSpecial_KeystrokeEx(mask) {
        if (!isCommitted() || !mask) return;
        const takes = {9: /\d/, A: /\p{L}/u, O: /[\p{L}\d]/u, X: /[^]/};
        const rest = [...String(event.value)];
        let result = '';
        for (const sign of mask) {
            if (sign in takes && !(rest.length && takes[sign].test(rest[0]))) return refuseFormat(`the form ${mask}`);
            result += sign in takes || rest[0] === sign ? rest.shift() : sign;
        }
        if (rest.length) return refuseFormat(`the form ${mask}`);
        event.value = result;
    }

    function AFRange_Validate(hasLeast, least, hasMost, most) {
        const number = AFMakeNumber(event.value);
        if (number === null || !((hasLeast && number < least) || (hasMost && number > most))) return;
        refuseFormat(!hasMost ? `a number of at least ${least}`
                     : !hasLeast ? `a number of at most ${most}` : `a number from ${least} to ${most}`);
    }

    function AFSimple(name, a, b) {
        return calculations[name]([a, b].map(value => value === '' ? 0 : AFMakeNumber(value) ?? NaN));
    }
    function AFSimple_Calculate(name, list) {
        const fields = AFMakeArrayFromList(list).flatMap(each => getField(each)?.getArray() ?? []);
        if (!fields.length) return;  // on a page that was taken out of its form, the number stays
        const result = Number(calculations[name](fields.map(addend)).toPrecision(15));
        if (isNaN(result)) incomplete.add(event.targetName);
        else incomplete.delete(event.targetName);
        event.value = isFinite(result) ? result : '';
    }

    const functions = {
        AFMakeNumber, AFMakeArrayFromList, AFExtractNums, AFMergeChange, AFNumber_Format, AFNumber_Keystroke,
        AFPercent_Format, AFPercent_Keystroke, AFParseDateEx, AFDate_FormatEx, AFDate_KeystrokeEx, AFSpecial_Format,
        AFSpecial_Keystroke, AFSpecial_KeystrokeEx, AFRange_Validate, AFSimple, AFSimple_Calculate,
        AFDate_Format: index => AFDate_FormatEx(dateFormats[index] ?? index),
        AFDate_Keystroke: index => AFDate_KeystrokeEx(dateFormats[index] ?? index),
        AFTime_Format: index => AFDate_FormatEx(timeFormats[index] ?? index),
        AFTime_Keystroke: index => AFDate_KeystrokeEx(timeFormats[index] ?? index),
        AFTime_FormatEx: AFDate_FormatEx,
        AFTime_KeystrokeEx: AFDate_KeystrokeEx,
    };
    for (const name in functions) doc[name] = formHost.quietly(functions[name]);
})(this);
