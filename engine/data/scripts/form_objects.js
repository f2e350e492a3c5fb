// What the scripts of a form find around them. The document is the global object. Nothing here leads out of the
// interpreter: the engine hands in the values of the fields, and asks afterwards what has become of them.
var event, getField, getNthFieldName, resetForm, app, console, formHost;

(function (doc) {
    'use strict';
    const {parse, stringify} = JSON;
    // Texts are read when a script asks for a field. `before` is what the script has overwritten: what it did counts
    // only when it is handed in again.
    let values, unread, changed, before, alerts, log, fields;

    const nothing = function () {};
    const allValues = () => {
        while (unread.length) Object.assign(values, parse(unread.shift()));
        return values;
    };
    const namesBelow = name => Object.keys(allValues()).filter(each => each.startsWith(name + '.'));

    class Field {
        constructor(name) {
            Object.assign(this, {name, doc, display: 0, hidden: false, readonly: false, required: false});
        }
        get valueAsString() { return allValues()[this.name] ?? ''; }
        // Scripts add values up with "+", so one that looks like a number has to be one.
        get value() {
            const text = this.valueAsString;
            return /^\s*[-+]?(\d+\.?\d*|\.\d+)\s*$/.test(text) ? Number(text) : text;
        }
        set value(value) {
            const text = String(value ?? '');
            for (const {name} of this.getArray()) {
                if (!(name in changed)) before[name] = allValues()[name];
                allValues()[name] = changed[name] = text;
            }
        }
        getArray() { return this.name in allValues() ? [this] : namesBelow(this.name).map(getField); }
        isBoxChecked() { return this.valueAsString !== '' && this.valueAsString !== 'Off'; }
        checkThisBox(widget, on = true) { if (on !== this.isBoxChecked()) this.value = on ? 'Yes' : 'Off'; }
        setFocus() {}
    }

    getField = function (name) {
        name = String(name);
        if (!fields.has(name) && (name in allValues() || namesBelow(name).length)) fields.set(name, new Field(name));
        return fields.get(name) ?? null;
    };
    getNthFieldName = index => Object.keys(allValues()).sort()[index] ?? null;
    Object.defineProperty(doc, 'numFields', {get: () => Object.keys(allValues()).length});
    resetForm = nothing;

    app = {
        viewerType: 'Reader', viewerVariation: 'Reader', viewerVersion: 11, formsVersion: 11, platform: 'UNIX',
        language: 'ENU',
        alert(message) {
            alerts.push(String(message?.cMsg ?? message));
            return 1;
        },
        beep: nothing, response: () => null, setTimeOut: nothing, setInterval: nothing, clearTimeOut: nothing,
        clearInterval: nothing,
    };
    console = {println: text => { log.push(String(text)); }, show: nothing, hide: nothing, clear: nothing};
    Object.assign(doc, {
        calculateNow: nothing, info: {}, global: {},
        display: {visible: 0, hidden: 1, noPrint: 2, noView: 3},
        border: {s: 'solid', d: 'dashed', b: 'beveled', i: 'inset', u: 'underline'},
        font: {Helv: 'Helvetica', HelvB: 'Helvetica-Bold', Times: 'Times-Roman', Cour: 'Courier'},
        color: {
            transparent: ['T'], black: ['G', 0], white: ['G', 1], dkGray: ['G', 0.25], gray: ['G', 0.5],
            ltGray: ['G', 0.75], red: ['RGB', 1, 0, 0], green: ['RGB', 0, 1, 0], blue: ['RGB', 0, 0, 1],
            cyan: ['CMYK', 1, 0, 0, 0], magenta: ['CMYK', 0, 1, 0, 0], yellow: ['CMYK', 0, 0, 1, 0],
            equal: (a, b) => String(a) === String(b),
        },
    });

    formHost = {
        setValues(text) {
            values = Object.create(null);
            before = Object.create(null);
            unread = text ? [text] : [];
        },
        begin(changes) {
            Object.assign(values, before);
            if (changes) unread.push(changes);
            before = Object.create(null);
            changed = Object.create(null);
            fields = new Map();
            alerts = [];
            log = [];
            event = {
                type: 'Field', value: '', rc: true, willCommit: false, change: '', changeEx: '', selStart: 0, selEnd: 0,
                commitKey: 0, target: null, source: null,
                get targetName() { return this.target?.name ?? ''; },
            };
        },
        fields: () => stringify(changed),
        alerts: () => alerts.join('\n'),
        console: () => log.join('\n'),
    };
})(this);
