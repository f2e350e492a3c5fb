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
        app.alert(message);
        event.rc = false;
    }
    const refuseFormat = format => refuse(`This field takes ${format}.`);

    function AFMakeNumber(value) {
        if (typeof value === 'number') return value;
        const text = String(value ?? '').trim().replace(',', '.');
        return plainNumber.test(text) ? Number(text) : null;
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
        const number = AFMakeNumber(event.value);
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
        let text = typed().replace(String(currency ?? '').trim(), '').trim();
        if (separatorStyle === 2 || separatorStyle === 3) {
            if (/^[-+]?[1-9]\d{0,2}(\.\d{3})+(,\d*)?$/.test(text)) text = text.replace(/\./g, '');
            text = text.replace(',', '.');
        } else if (/^[-+]?[1-9]\d{0,2}([,']\d{3})+(\.\d*)?$/.test(text)) {
            text = text.replace(/[,']/g, '');
        }
        if (!plainNumber.test(text)) return refuseFormat('a number');
        // Three decimals get a fourth, or the point would be read as one of thousands when the value is edited again.
        event.value = (separatorStyle === 2 || separatorStyle === 3) && /\.\d{3}$/.test(text) ? text + '0' : text;
    }
    function AFPercent_Format(decimals, separatorStyle, signFirst) {
        const number = AFMakeNumber(event.value);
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
    function AFDate_KeystrokeEx(format) {
        if (isCommitted() && !util.scand(format, typed())) refuseFormat(`a date or time in the form ${format}`);
    }

    function specialMask(kind) {
        const count = text => text.replace(/\D/g, '').length;
        return /\p{L}/u.test(typed()) ? undefined : specialMasks[kind]?.find(mask => count(mask) === count(typed()));
    }
    function AFSpecial_Format(kind) {
        if (specialMask(kind)) event.value = util.printx(specialMask(kind), typed());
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
        return calculations[name]([Number(a), Number(b)]);
    }
    function AFSimple_Calculate(name, list) {
        const fields = AFMakeArrayFromList(list).flatMap(each => getField(each)?.getArray() ?? []);
        const numbers = fields.map(field => AFMakeNumber(field.value) ?? 0);
        // When its fields have gone with their page, the number stays.
        if (numbers.length) event.value = Number(calculations[name](numbers).toPrecision(15));
    }

    Object.assign(doc, {
        AFMakeNumber, AFMakeArrayFromList, AFExtractNums, AFMergeChange, AFNumber_Format, AFNumber_Keystroke,
        AFPercent_Format, AFPercent_Keystroke, AFParseDateEx, AFDate_FormatEx, AFDate_KeystrokeEx, AFSpecial_Format,
        AFSpecial_Keystroke, AFSpecial_KeystrokeEx, AFRange_Validate, AFSimple, AFSimple_Calculate,
        AFDate_Format: index => AFDate_FormatEx(dateFormats[index] ?? index),
        AFDate_Keystroke: index => AFDate_KeystrokeEx(dateFormats[index] ?? index),
        AFTime_Format: index => AFDate_FormatEx(timeFormats[index] ?? index),
        AFTime_Keystroke: index => AFDate_KeystrokeEx(timeFormats[index] ?? index),
        AFTime_FormatEx: AFDate_FormatEx,
        AFTime_KeystrokeEx: AFDate_KeystrokeEx,
    });
})(this);
