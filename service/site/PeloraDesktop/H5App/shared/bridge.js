// The way between a page and the client around it.
//
// A page asks by navigating to a command URL; the client answers by calling
// window.LqHybrid. Commands that the client doesn't know are met with silence.

const waiting = new Map(); // by ticket
const listeners = new Map(); // by event
let lastTicket = 0;

const settle = which => (header, body) => {
    const ticket = String(header.ticket);
    waiting.get(ticket)?.[which](body);
    waiting.delete(ticket);
};

window.LqHybrid = {
    _handleSuccessMessageFromNative: settle("resolve"),
    _handleErrorMessageFromNative: settle("reject"),
    fireEvent: (name, payload) => listeners.get(name)?.forEach(listener => listener(payload)),
};

/** Runs a command that has no answer. Parameters without a value are left out. */
export function send(command, parameters = {}) {
    const query = Object.entries(parameters)
        .filter(([, value]) => value !== undefined && value !== null && value !== "")
        .map(pair => pair.map(encodeURIComponent).join("="))
        .join("&");
    // The client stops this before the page leaves.
    location.href = query ? `${command}?${query}` : command;
}

/** Runs a command and gives its answer; null when there is none in time. */
export function call(command, parameters = {}, patience = 10000) {
    const ticket = String(++lastTicket);
    return new Promise((resolve, reject) => {
        waiting.set(ticket, {resolve, reject});
        setTimeout(() => waiting.delete(ticket) && resolve(null), patience);
        send(command, {...parameters, ticket});
    });
}

/** Like call(), for what a page can't do without: no answer is an error. */
export async function ask(command, parameters, patience) {
    const answer = await call(command, parameters, patience);
    if (!answer)
        throw new Error("no answer");
    return answer;
}

/** Calls an API of the service, as the signed-in user. */
export const api = (name, model = {}) =>
    ask("lqhybrid://wexo/send", {api: `wexo.nimbara.${name}`, param: JSON.stringify(model)});

/** Hears of an event of the client from now on. */
export function on(event, listener) {
    if (!listeners.has(event)) {
        listeners.set(event, []);
        call("lqhybrid://event/subscribe", {eventName: event});
    }
    listeners.get(event).push(listener);
}
