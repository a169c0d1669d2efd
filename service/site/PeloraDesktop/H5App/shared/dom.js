import {t} from "./texts.js";

/** An element: h("a.link", {href}, "text", child). Functions become listeners. */
export function h(selector, properties = {}, ...children) {
    const [tag, ...classes] = selector.split(".");
    const element = document.createElement(tag);
    element.classList.add(...classes);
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
    note: "M9 17.5V5.8l10-2v11.7M9 17.5a2.8 2.8 0 1 1-5.6 0 2.8 2.8 0 0 1 5.6 0zm10-2a2.8 2.8 0 1 1-5.6 0 2.8 2.8 0 0 1 5.6 0z",
};

export function icon(name) {
    const template = document.createElement("template");
    template.innerHTML = `<svg class="icon ${name}" viewBox="0 0 24 24" aria-hidden="true"><path d="${shapes[name]}"/></svg>`;
    return template.content.firstChild;
}

/** The service's picture in the size that is shown. */
export const picture = (url, side) => {
    const pixels = Math.round(side * devicePixelRatio);
    return `${url}@${pixels}w_${pixels}h_90q_1c_1e.jpg`;
};

export const empty = (text, ...actions) => h("div.empty", {}, icon("note"), h("p", {}, text), ...actions);

/** Shows what `build` makes, or that it couldn't. */
export async function show(build) {
    const main = document.querySelector("main") ?? document.body.appendChild(h("main"));
    // The client's own ring goes when the document is there; a page that was slow to come goes on with it at once.
    const patience = setTimeout(() => document.body.classList.add("waiting"), Math.max(500 - performance.now(), 0));
    try {
        main.replaceChildren(...[await build()].flat());
    } catch (problem) {
        console.log(String(problem));
        main.replaceChildren(empty(t("failed"), h("button.primary", {click: () => show(build)}, t("retry"))));
    }
    clearTimeout(patience);
    document.body.classList.remove("waiting");
    main.classList.add("ready");
}

export const parameter = name => new URLSearchParams(location.search).get(name) ?? "";
