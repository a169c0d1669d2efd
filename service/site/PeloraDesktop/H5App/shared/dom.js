import {t} from "./texts.js";

/** An element: h("a.link", {href}, "text", child). Functions become listeners. */
export function h(selector, properties = {}, ...children) {
    const [tag, ...classes] = selector.split(".");
    const element = document.createElement(tag);
    element.classList.add(...classes);
    return fill(element, properties, ...children);
}

/** Gives an element that stands properties and children, as h() does. */
export function fill(element, properties, ...children) {
    for (const [name, value] of Object.entries(properties)) {
        if (typeof value === "function")
            element.addEventListener(name, value);
        else if (value !== undefined && value !== false)
            element.setAttribute(name, value === true ? "" : value);
    }
    element.append(...children.flat().filter(child => child !== null && child !== undefined));
    return element;
}

const shapes = {
    play: "M8 5.5v13a.8.8 0 0 0 1.2.7l10.4-6.5a.8.8 0 0 0 0-1.4L9.2 4.8A.8.8 0 0 0 8 5.5z",
    heart: "M12 20.3 4.6 13a4.9 4.9 0 0 1 0-7 4.9 4.9 0 0 1 7 0l.4.5.4-.5a4.9 4.9 0 0 1 7 0 4.9 4.9 0 0 1 0 7z",
    folder: "M3 6.5A1.5 1.5 0 0 1 4.5 5h4.6l2 2.2h8.4A1.5 1.5 0 0 1 21 8.7v8.8a1.5 1.5 0 0 1-1.5 1.5h-15A1.5 1.5 0 0 1 3 17.5z",
    trash: "M5 7h14M9.5 7V4.8h5V7M6.8 7l.9 12.2h8.6L17.2 7M10.3 10.5v5.2M13.7 10.5v5.2",
    note: "M9 17.5V5.8l10-2v11.7M9 17.5a2.8 2.8 0 1 1-5.6 0 2.8 2.8 0 0 1 5.6 0zm10-2a2.8 2.8 0 1 1-5.6 0 2.8 2.8 0 0 1 5.6 0z",
};

export function icon(name) {
    const template = document.createElement("template");
    template.innerHTML = `<svg class="icon ${name}" viewBox="0 0 24 24" aria-hidden="true"><path d="${shapes[name]}"/></svg>`;
    return template.content.firstChild;
}

/** The service's picture in the size that is shown; covers of the user's own files as they are. */
export const picture = (url, side) => {
    if (!url?.startsWith("http"))
        return url;
    const pixels = Math.round(side * devicePixelRatio);
    return `${url}@${pixels}w_${pixels}h_90q_1c_1e.jpg`;
};

// The service's default cover, for when the service can't be reached.
const noCover = "data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 100 100' " +
    "fill='rgb(153,153,153)'><path d='M40 30 68 24V62H64V35L44 39V68H40z'/>" +
    "<ellipse cx='37' cy='68' rx='7' ry='5.5'/><ellipse cx='61' cy='62' rx='7' ry='5.5'/></svg>";
addEventListener("error", ({target}) => {
    if (target instanceof HTMLImageElement)
        target.src = noCover;
}, true);

export const empty = (text, ...actions) => h("div.empty", {}, icon("note"), h("p", {}, text), ...actions);

/** An action of a form; while one is under way, another click or Return does nothing. */
export function submission(action) {
    let isUnderWay = false;
    return async event => {
        event.preventDefault();
        if (isUnderWay)
            return;
        isUnderWay = true;
        try {
            await action();
        } finally {
            isUnderWay = false;
        }
    };
}

/** Acts at once, then at most once in `pause` ms, and not while the page is out of sight: for what comes in swarms. */
export function gathered(action, pause) {
    let isWanted = false, isPausing = false;
    const act = () => {
        if (!isWanted || isPausing || document.hidden)
            return;
        isWanted = false;
        isPausing = true;
        setTimeout(() => { isPausing = false; act(); }, pause);
        action();
    };
    document.addEventListener("visibilitychange", act);
    return () => { isWanted = true; act(); };
}

export const parameter = name => new URLSearchParams(location.search).get(name) ?? "";

// The client loads pages anew for whoever goes back to them; they stand where they were left.
const visit = [location.pathname, parameter("id"), parameter("query")].join();
let leftAt = parameter("stopLogHistory") === "1" ? Number(sessionStorage.getItem(visit)) : 0;
addEventListener("pagehide", () => sessionStorage.setItem(visit, scrollY));

let lastShow = 0;

/** Shows what `build` makes, or that it couldn't. What was asked for last counts, not what is answered last. */
export async function show(build) {
    const number = ++lastShow;
    document.onvisibilitychange = null;
    const main = document.querySelector("main") ?? document.body.appendChild(h("main"));
    // The client's own ring goes when the document is there; a page that was slow to come goes on with it at once.
    const patience = setTimeout(() => document.body.classList.add("waiting"), Math.max(500 - performance.now(), 0));
    let content;
    try {
        content = [await build()].flat();
    } catch (problem) {
        console.log(String(problem));
        content = null;
    }
    clearTimeout(patience);
    if (number !== lastShow)
        return;
    if (content) {
        // The keyboard stays at its place in a list that is made anew.
        const rows = main.getElementsByClassName("song");
        const place = [...rows].indexOf(document.activeElement?.closest(".song"));
        main.replaceChildren(...content);
        rows[Math.min(place, rows.length - 1)]?.focus({preventScroll: true});
        if (leftAt)
            scrollTo(0, leftAt);
        leftAt = 0;
    } else {
        main.replaceChildren(empty(t("failed"), h("button.primary", {click: () => show(build)}, t("retry"))));
        // Whoever comes back to the page would press the button.
        document.onvisibilitychange = () => document.hidden || show(build);
    }
    document.body.classList.remove("waiting");
    main.classList.add("ready");
}
