// What the scripts of a form find around them. The document is the global object. Nothing here leads out of the
// interpreter: the engine hands in the fields, and asks afterwards what is to become of them.
var event, getField, getNthFieldName, resetForm, app, console, formHost;

(function (doc) {
    'use strict';
    const {parse, stringify} = JSON, {askUser} = doc;
    delete doc.askUser;
    // By name, what is known of each field: its value, and what pdfSetFormScriptValues lists. Texts are read when a
    // script asks for a field. `before` is what the script has overwritten: what it did counts only when it is handed
    // in again.
    let records, unread, changed, before, alerts, log, fields, style, about = {properties: {}};

    const nothing = function () {};
    const functions = names => Object.fromEntries(names.split(' ').map(name => [name, nothing]));
    const hidden = 1, visible = 0;
    const allRecords = () => {
        if (unread.length) style = undefined;
        while (unread.length) Object.assign(records, parse(unread.shift()));
        return records;
    };
    function recordOf(name) {
        const known = allRecords()[name];
        if (typeof known === 'object') return known;
        return known === undefined ? {value: ''} : (records[name] = {value: known});
    }
    const namesBelow = name => Object.keys(allRecords()).filter(each => each.startsWith(name + '.'));
    // A text that looks like a number is one only when nothing is lost: no zero at the front, no plus, no digit.
    function numberOrText(text) {
        const number = /^-?(0|[1-9]\d*)(\.\d+)?$/.test(text) ? Number(text) : NaN;
        return String(number) === text.replace(/\.0+$|(\.\d*[1-9])0+$/, '$1') ? number : text;
    }
    // The result of a division by an empty field is none, and 0.1 + 0.2 is 0.3.
    function textOf(value) {
        if (typeof value !== 'number' || Number.isInteger(value)) return String(value ?? '');
        return isFinite(value) ? String(Number(value.toPrecision(15))) : '';
    }
    // What somebody types into a field without a format is read as the form writes numbers. Where decimals have a comma,
    // a fourth one says that 1.125 is not 1125.
    function textFor(value, name) {
        const text = textOf(value), {style, isCalculated, items, buttons} = name in allRecords() ? recordOf(name) : {};
        const isTyped = style === undefined && !isCalculated && !items && !buttons;
        const isMistakable = typeof value === 'number' && isTyped && /^-?[1-9]\d{0,2}\.\d{3}$/.test(text) &&
                             formHost.hasDecimalComma(formHost.style());
        return isMistakable ? text + '0' : text;
    }
    const isOff = text => ['', 'Off', '0', 'false'].includes(text);

    // What the last expression has found stands in RegExp.$1 and its like. Only scripts of the form count there.
    let found = null;
    const {exec} = RegExp.prototype;
    RegExp.prototype.exec = function (text) {
        const match = exec.call(this, text);
        found = match ?? found;
        return match;
    };
    const ofMatch = {
        lastMatch: match => match[0], lastParen: match => match[match.length - 1], input: match => match.input,
        leftContext: match => match.input.slice(0, match.index),
        rightContext: match => match.input.slice(match.index + match[0].length),
    };
    for (let i = 1; i < 10; ++i) ofMatch['$' + i] = match => match[i];
    for (const name in ofMatch) Object.defineProperty(RegExp, name, {get: () => (found && ofMatch[name](found)) ?? ''});
    const quietly = call => typeof call !== 'function' ? call : function (...values) {
        const kept = found;
        try {
            return call.apply(this, values);
        } finally {
            found = kept;
        }
    };

    class Field {
        constructor(name) { Object.assign(this, {name, doc, required: false, userName: ''}); }

        // Does something to the field, or to all below it: what the engine is told, and what scripts see from now on.
        change(kind, words, now) {
            for (const {name} of this.getArray()) {
                const record = recordOf(name);
                if (!(name in before)) before[name] = {...record};
                changed.delete(name + '\n' + kind);  // what was done last is reported last
                changed.set(name + '\n' + kind, [name, kind, ...words.map(String)]);
                Object.assign(record, now(record));
            }
        }
        get type() { return recordOf(this.name).type ?? 'text'; }
        get page() { return recordOf(this.name).page ?? 0; }  // from 0; of several boxes, a list
        get valueAsString() { return String(recordOf(this.name).value); }
        // Scripts add values up with "+", so a number has to be one.
        get value() {
            const {value, style} = recordOf(this.name);
            if (Array.isArray(value)) return value;
            return (style === undefined ? null : formHost.amount(this)) ?? numberOrText(value);
        }
        set value(value) {
            const texts = [value].flat().map(each => textFor(each, this.name));
            this.change('value', texts, ({items, buttons, value}) => {
                const places = items && texts.map(text => items.findIndex(item => item.includes(text)));
                if (!buttons) return {value: texts.length > 1 ? texts : texts[0] ?? '', on: places?.filter(i => i >= 0)};
                let place = buttons.indexOf(texts[0]);
                if (place < 0 && isOff(texts[0])) return {value: 'Off', on: []};
                if (place < 0 && buttons.length === 1) place = 0;
                return place < 0 ? {value} : {value: buttons[place], on: [place]};
            });
        }
        get defaultValue() { return recordOf(this.name).initial ?? ''; }

        get display() { return recordOf(this.name).display ?? visible; }
        set display(display) { this.change('display', [Number(display)], () => ({display: Number(display)})); }
        get hidden() { return this.display === hidden; }
        set hidden(on) { this.display = on ? hidden : visible; }
        get readonly() { return !!recordOf(this.name).readonly; }
        set readonly(on) { this.change('readonly', [!!on], () => ({readonly: !!on})); }

        // An item is a text, or what is shown and what is stored.
        setItems(items) {
            const offered = Array.from(items, item => [item].flat().map(String)).map(([text, stored = text]) => [stored, text]);
            this.change('items', offered.flat(), ({items, on, value}) => {
                if (!items) return {};
                const chosen = (on ?? []).map(i => items[i]?.[0]), still = offered.map(([stored]) => chosen.includes(stored));
                const values = offered.filter((item, i) => still[i]).map(([stored]) => stored);
                return {
                    items: offered, on: [...still.keys()].filter(i => still[i]),
                    value: !chosen.length ? value : values.length > 1 ? values : values[0] ?? '',
                };
            });
        }
        clearItems() { this.setItems([]); }
        changeItems(change) {
            const items = (recordOf(this.name).items ?? []).map(([stored, text]) => [text, stored]);
            change(items);
            this.setItems(items);
        }
        insertItemAt(text, stored = text, index = 0) {
            this.changeItems(items => items.splice(index < 0 ? items.length : index, 0, [text, stored]));
        }
        deleteItemAt(index = this.currentValueIndices) {
            this.changeItems(items => items.splice([index].flat()[0], 1));
        }
        get numItems() { return recordOf(this.name).items?.length ?? 0; }
        getItemAt(index, asExported = true) {
            const {items = []} = recordOf(this.name);
            return items[index < 0 ? items.length - 1 : index]?.[asExported ? 0 : 1] ?? '';
        }
        get currentValueIndices() {
            const {on = []} = recordOf(this.name);
            return on.length > 1 ? on : on[0] ?? -1;
        }
        set currentValueIndices(indices) { this.choose([indices].flat().map(Number)); }
        choose(on) {
            this.change('choose', on, ({items, buttons}) => {
                const values = on.map(i => items?.[i]?.[0] ?? buttons?.[i] ?? '');
                return {on, value: values.length > 1 ? values : values[0] ?? (buttons ? 'Off' : '')};
            });
        }

        getArray() { return this.name in allRecords() ? [this] : namesBelow(this.name).map(getField); }
        isBoxChecked(button) { return recordOf(this.name).on?.includes(button) ?? false; }
        checkThisBox(button, on = true) { if (on !== this.isBoxChecked(button)) this.choose(on ? [button] : []); }
        get exportValues() { return recordOf(this.name).buttons ?? []; }
    }
    for (const [name, its] of Object.entries(Object.getOwnPropertyDescriptors(Field.prototype))) {
        if (name === 'constructor') continue;
        for (const kind of ['get', 'set', 'value']) if (its[kind]) its[kind] = quietly(its[kind]);
        Object.defineProperty(Field.prototype, name, its);
    }
    // What scripts can't do here ends none of them.
    Object.assign(Field.prototype, functions('setFocus setAction buttonSetCaption buttonSetIcon buttonImportIcon ' +
                                             'setLock signatureSetSeedValue setExportValues signatureSign'));

    getField = function (name) {
        name = String(name);
        if (!fields.has(name) && (name in allRecords() || namesBelow(name).length)) fields.set(name, new Field(name));
        if (!fields.has(name)) changed.set(name, [name, 'missed']);
        return fields.get(name) ?? null;
    };
    getNthFieldName = index => Object.keys(allRecords()).sort()[index] ?? null;
    Object.defineProperty(doc, 'numFields', {get: () => Object.keys(allRecords()).length});
    // The value that has just been typed is not lost to a script that clears the others.
    resetForm = function (names) {
        const meant = names?.length ? [names].flat().map(getField) : Object.keys(allRecords()).map(getField);
        for (const field of meant.flatMap(each => each?.getArray() ?? [])) {
            if (field.name === event.targetName) continue;
            field.value = field.defaultValue;
            changed.delete(field.name + '\nvalue');
            field.change('reset', [], nothing);
        }
    };

    app = {
        viewerType: 'Reader', viewerVariation: 'Reader', viewerVersion: 11, formsVersion: 11, platform: 'UNIX',
        language: 'ENU',
        // What asks for more than OK waits for the user's answer.
        alert(message, icon = 0, buttons = 0) {
            const {cMsg = message, nIcon = icon, nType = buttons} = Object(message);
            if (Number(nType)) return askUser(String(cMsg), Number(nIcon), Number(nType));
            formHost.tell('The form says: ' + cMsg);
            return 1;
        },
        response: () => null, popUpMenu: () => null, popUpMenuEx: () => null,
        ...functions('beep setTimeOut setInterval clearTimeOut clearInterval execMenuItem launchURL addMenuItem ' +
                     'addToolButton removeToolButton'),
    };
    console = {println: text => { log.push(String(text)); }, show: nothing, hide: nothing, clear: nothing};
    Object.assign(doc, {
        global: functions('setPersistent subscribe'),
        ...functions('calculateNow gotoNamedDest syncAnnotScan print getURL scroll selectPageNthWord setPageAction ' +
                     'spawnPageFromTemplate'),
        getTemplate: () => null, getAnnots: () => null, getOCGs: () => null,
        display: {visible, hidden, noPrint: 2, noView: 3},
        border: {s: 'solid', d: 'dashed', b: 'beveled', i: 'inset', u: 'underline'},
        font: {Helv: 'Helvetica', HelvB: 'Helvetica-Bold', Times: 'Times-Roman', Cour: 'Courier'},
        color: {
            transparent: ['T'], black: ['G', 0], white: ['G', 1], dkGray: ['G', 0.25], gray: ['G', 0.5],
            ltGray: ['G', 0.75], red: ['RGB', 1, 0, 0], green: ['RGB', 0, 1, 0], blue: ['RGB', 0, 0, 1],
            cyan: ['CMYK', 1, 0, 0, 0], magenta: ['CMYK', 0, 1, 0, 0], yellow: ['CMYK', 0, 0, 1, 0],
            equal: (a, b) => String(a) === String(b),
        },
        style: {ch: 'check', cr: 'cross', di: 'diamond', ci: 'circle', st: 'star', sq: 'square'},
        highlight: {n: 'none', i: 'invert', p: 'push', o: 'outline'},
        zoomtype: {
            none: 'NoVary', fitP: 'FitPage', fitW: 'FitWidth', fitH: 'FitHeight', fitV: 'FitVisibleWidth',
            pref: 'Preferred', refW: 'ReflowWidth',
        },
    });

    formHost = {
        setValues(text) {
            records = Object.create(null);
            before = Object.create(null);
            unread = text ? [text] : [];
        },
        // The document's own properties are its global variables. Where its scripts have made others of them, these stay.
        setDocument(text) {
            if (text === about.text) return;
            const {numPages, path, info} = parse(text || '{}');
            const now = {numPages, path, documentFileName: path.split('/').pop(), URL: 'file://' + path, info};
            for (const key in info) now[key.toLowerCase()] = info[key];
            for (const name in now) if (doc[name] === about.properties[name]) doc[name] = now[name];
            about = {text, properties: now};
        },
        begin(changes) {
            Object.assign(records, before);
            if (changes) unread.push(changes);
            before = Object.create(null);
            changed = new Map();
            fields = new Map();
            alerts = [];
            log = [];
            event = {
                type: 'Field', value: '', rc: true, willCommit: false, change: '', changeEx: '', selStart: 0, selEnd: 0,
                commitKey: 0, target: null, source: null,
                get targetName() { return this.target?.name ?? ''; },
            };
        },
        event() {  // how a field's script has left it
            const text = value => event.name === 'Format' ? textOf(value) : textFor(value, event.targetName);
            return stringify([[String(!!event.rc), textOf(event.change), ...[event.value].flat().map(text)]]);
        },
        changes: () => stringify([...changed.values()]),
        record: recordOf,
        // The first of all number formats says how the form writes numbers.
        style() {
            allRecords();
            if (style === undefined) {
                style = Object.values(records).find(record => record.style !== undefined)?.style ?? null;
            }
            return style;
        },
        quietly,
        tell: text => { alerts.push(text); },
        alerts: () => alerts.join('\n'),
        console: () => log.join('\n'),
    };
})(this);
