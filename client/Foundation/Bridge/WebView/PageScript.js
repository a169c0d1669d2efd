// Runs in every frame before the page's own scripts.
(() => {
    // A page without one of its scripts may stay empty; the client asks for this when it has loaded.
    addEventListener("error", event => {
        if (event.target.localName === "script")
            window.pontelScriptFailed = true;
    }, true);

    // The engine forgets where a page that was placed, not loaded, had gone by its own
    // history: each way back or forward leads to the address it began with.
    const part = url => new URL(url).hash;
    let left = location.href;
    window.navigation?.addEventListener("currententrychange", event => left = event.from?.url ?? left);
    window.addEventListener("popstate", () => {
        const url = window.navigation?.currentEntry?.url;
        if (!url || url === location.href)
            return;
        const change = {oldURL: left, newURL: url};
        const isTold = part(left) !== part(location.href);
        history.replaceState(history.state, "", url);
        if (!isTold && part(change.oldURL) !== part(url))
            setTimeout(() => window.dispatchEvent(new HashChangeEvent("hashchange", change)));
    });

    const say = console.log.bind(console);
    window.webkit = {messageHandlers: {style: {postMessage: () => say("pontel:style:")}}};
})();
