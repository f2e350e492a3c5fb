// The object "util" of form scripts: numbers, dates and masked texts, written and read.
var util = (function () {
    'use strict';
    // The months from January and the days from Sunday on: the forms' own language first, then what people type.
    const languages = [
        ['January February March April May June July August September October November December',
         'Sunday Monday Tuesday Wednesday Thursday Friday Saturday'],
        ['Januar Februar März April Mai Juni Juli August September Oktober November Dezember',
         'Sonntag Montag Dienstag Mittwoch Donnerstag Freitag Samstag'],
        ['janvier février mars avril mai juin juillet août septembre octobre novembre décembre',
         'dimanche lundi mardi mercredi jeudi vendredi samedi'],
        ['enero febrero marzo abril mayo junio julio agosto septiembre octubre noviembre diciembre',
         'domingo lunes martes miércoles jueves viernes sábado'],
        ['gennaio febbraio marzo aprile maggio giugno luglio agosto settembre ottobre novembre dicembre',
         'domenica lunedì martedì mercoledì giovedì venerdì sabato'],
        ['januari februari maart april mei juni juli augustus september oktober november december',
         'zondag maandag dinsdag woensdag donderdag vrijdag zaterdag'],
        ['janeiro fevereiro março abril maio junho julho agosto setembro outubro novembro dezembro',
         'domingo segunda terça quarta quinta sexta sábado'],
        ['stycznia lutego marca kwietnia maja czerwca lipca sierpnia września października listopada grudnia',
         'niedziela poniedziałek wtorek środa czwartek piątek sobota'],
    ].map(names => names.map(each => each.split(' ')));
    const languageOfDate = new WeakMap();
    const bare = text => text.toLowerCase().normalize('NFD').replace(/\p{M}/gu, '');
    // By style: what stands between thousands, and before the decimals.
    const separators = [[',', '.'], ['', '.'], ['.', ','], ['', ','], ["'", '.']];
    const dateTokens = /\\.|m{1,4}|d{1,4}|yyyy|yy|HH?|hh?|MM?|ss?|tt?/g;
    const pad = (number, length) => String(number).padStart(length, '0');

    // Without its sign. Halves round up as they are written: 1.005 is a little less than that in binary.
    function digits(number, decimals, style) {
        const [between, point] = separators[style] ?? separators[0];
        const size = Math.abs(number), scale = 10 ** decimals;
        const rounded = size * scale < 1e14 ? Math.round(Number((size * scale).toPrecision(15))) / scale : size;
        const [whole, fraction] = rounded.toFixed(decimals).split('.');
        return whole.replace(/\B(?=(\d{3})+$)/g, between) + (fraction ? point + fraction : '');
    }

    function printf(format, ...values) {
        const conversions = /%(?:,(\d))?([-+ 0#]*)(\d*)(?:\.(\d+))?([dfsx%])/g;
        return String(format).replace(conversions, (all, style = 1, flags, width, precision, kind) => {
            if (kind === '%') return '%';
            const value = values.shift(), number = Number(value) || 0;
            let sign = '', text = String(value);
            if (kind === 'x') text = (number >>> 0).toString(16).toUpperCase();
            if (kind === 'd') text = digits(Math.trunc(number), 0, style);
            if (kind === 'f') text = digits(number, Number(precision ?? 6), style);
            if (kind === 'd' || kind === 'f') {
                sign = number < 0 && /[1-9]/.test(text) ? '-' : flags.includes('+') ? '+' : flags.includes(' ') ? ' ' : '';
            }
            if (flags.includes('-')) return (sign + text).padEnd(width);
            return flags.includes('0') ? sign + text.padStart(width - sign.length, '0') : (sign + text).padStart(width);
        });
    }

    function printd(format, date) {
        if (!(date instanceof Date) || isNaN(date)) throw new RangeError('util.printd: this is no date');
        const [months, days] = languageOfDate.get(date) ?? languages[0];
        const numbered = ['D:yyyymmddHHMMss', 'yyyy.mm.dd HH:MM:ss', 'm/d/yy h:MM:ss tt'];
        return String(typeof format === 'number' ? numbered[format] : format).replace(dateTokens, token => {
            const length = token.length;
            const name = (names, index) => {
                if (length > 3) return names[index];
                const isShared = names.filter(each => each.startsWith(names[index].slice(0, 3))).length > 1;
                return names[index].slice(0, isShared ? 4 : 3);  // juin, juil
            };
            switch (token[0]) {
                case 'y': return pad(date.getFullYear(), 4).slice(-length);
                case 'm': return length > 2 ? name(months, date.getMonth()) : pad(date.getMonth() + 1, length);
                case 'd': return length > 2 ? name(days, date.getDay()) : pad(date.getDate(), length);
                case 'H': return pad(date.getHours(), length);
                case 'h': return pad(date.getHours() % 12 || 12, length);
                case 'M': return pad(date.getMinutes(), length);
                case 's': return pad(date.getSeconds(), length);
                case 't': return (date.getHours() < 12 ? 'am' : 'pm').slice(0, length);
                default: return token[1];
            }
        });
    }

    // The format says in which order the numbers come; what stands between them is up to whoever types them.
    function scand(format, text) {
        text = String(text);
        let order = (String(format).match(dateTokens) ?? []).filter(token => /^(y|m|dd?$|H|h|M|s)/.test(token));
        if (/^\s*\d{4}-\d\d?-\d/.test(text)) order = ['yyyy', 'm', 'd', 'H', 'M', 's'];
        const parts = {};
        let half = '', language;
        for (const word of bare(text).match(/\p{L}+/gu) ?? []) {
            const begins = name => word.length >= 3 && bare(name).startsWith(word);
            const named = languages.find(([months]) => months.some(begins));
            const isOther = /^(st|nd|rd|th|t|m|de|den|of)$/.test(word) || bare(String(format)).includes(word) ||
                            languages.some(([, days]) => days.some(begins));
            if (named) {
                const matching = named[0].filter(begins);
                if (matching.length > 1) return null;
                parts.m = named[0].indexOf(matching[0]) + 1;
                language = named;
            } else if (/^[ap]m?$/.test(word)) half = word[0];
            else if (!isOther) return null;
        }
        if (parts.m) order = order.filter(token => token[0] !== 'm');
        let numbers = text.match(/\d+/g) ?? [];
        if (numbers.length === 1 && order.length > 1 && numbers[0].length > 2) {
            const run = numbers[0];
            let place = 0;
            numbers = order.map(token => run.slice(place, place += token === 'yyyy' ? 4 : 2)).filter(Boolean);
            if (place < run.length) return null;
        }
        const hasDate = order.some(token => /^[ymd]/.test(token));
        // More than the format shows may be given: a year, or the seconds.
        for (const more of hasDate ? ['y', 'H', 'M', 's'] : ['M', 's']) {
            if (!order.some(token => token[0] === more || (more === 'H' && token[0] === 'h'))) order.push(more);
        }
        if (!numbers.length || numbers.length > order.length) return null;
        numbers.forEach((number, i) => {
            const key = order[i][0] === 'h' ? 'H' : order[i][0];
            parts[key] = Number(number) + (key !== 'y' || number.length > 2 ? 0 : number < 50 ? 2000 : 1900);
        });
        if (order.some(token => /^[md]/.test(token) && !(token[0] in parts))) return null;
        if (half && parts.H <= 12) parts.H = parts.H % 12 + (half === 'p' ? 12 : 0);

        const today = new Date();
        const {y = today.getFullYear(), m = hasDate ? 1 : today.getMonth() + 1, d = hasDate ? 1 : today.getDate(),
               H = 0, M = 0, s = 0} = parts;
        const date = new Date(y, m - 1, d, H, M, s);
        const exists = date.getFullYear() === y && date.getMonth() === m - 1 && date.getDate() === d;
        if (language) languageOfDate.set(date, language);
        return exists && H < 24 && M < 60 && s < 60 ? date : null;
    }

    // In the mask, 9 takes the next digit, A a letter, X either, ? anything and * the rest; < > = set the case.
    function printx(mask, source) {
        const takes = {9: /\d/, A: /\p{L}/u, X: /[\p{L}\d]/u, '?': /[^]/};
        const rest = [...String(source)];
        let result = '', inCase = text => text;
        for (const sign of String(mask).match(/\\[^]|[^]/g) ?? []) {
            if (sign === '<') inCase = text => text.toLowerCase();
            else if (sign === '>') inCase = text => text.toUpperCase();
            else if (sign === '=') inCase = text => text;
            else if (sign === '*') result += inCase(rest.splice(0).join(''));
            else if (!(sign in takes)) result += sign.slice(-1);
            else {
                while (rest.length && !takes[sign].test(rest[0])) rest.shift();
                if (!rest.length) break;
                result += inCase(rest.shift());
            }
        }
        return result;
    }

    const functions = {printf, printd, scand, printx};
    for (const name in functions) functions[name] = formHost.quietly(functions[name]);
    return functions;
})();
