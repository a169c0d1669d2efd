import {call, on, send} from "./bridge.js";
import {fill, gathered, h, icon, picture} from "./dom.js";
import {writeWhenNear} from "./rows.js";
import {t} from "./texts.js";

const waiting = 1001, running = 1003, failed = 1006; // of downloadStatus

export const downloadButton = songs =>
    h("button.quiet.download", {disabled: songs.length === 0,
                                click: () => send("lqcommand://download/add",
                                                  {songIds: songs.map(song => song.songId).join()})},
      t("download"));

const state = item => item.downloadStatus === running ? `${Math.round(item.progress * 100)}%`
    : t({[waiting]: "waiting", [failed]: "failedDownload"}[item.downloadStatus] ?? "paused");

function fillRow(row, item) {
    const isOn = item.downloadStatus === running || item.downloadStatus === waiting;
    const command = isOn ? "pause" : item.downloadStatus === failed ? "retry" : "start";
    const name = t(isOn ? "pause" : "resume");
    fill(row, {"data-download": item.songId}, h("img", {src: picture(item.albumLogo, 40), alt: ""}),
         h("span", {}, item.songName), h("progress", {value: item.progress, "aria-label": item.songName}),
         h("output", {}, state(item)),
         h("button", {click: () => send(`lqcommand://download/${command}`,
                                        {songIds: item.songId, songId: item.songId})}, name),
         h("button", {"aria-label": t("remove"), title: t("remove"),
                      // In the midst of a double click the next row comes below the pointer.
                      click: ({detail}) => detail > 1 || send("lqhybrid://download/remove", {songIds: item.songId})},
           icon("trash")));
}

const shown = ({songId, songName, albumLogo, downloadStatus}) =>
    JSON.stringify([songId, songName, albumLogo, downloadStatus]);

// Of thousands of downloads few change at a time: the rows of all others stay as they are.
function update(list, items) {
    const known = new Map([...list.children].map(row => [row.dataset.shown, row]));
    const rows = items.map(item => known.get(shown(item)) ?? h("li", {"data-shown": shown(item)}));
    const staying = new Set(rows);
    [...list.children].forEach(row => staying.has(row) || row.remove());
    rows.forEach((row, i) => list.children[i] === row || list.insertBefore(row, list.children[i] ?? null));
}

/** What is being downloaded, kept up to date; takes no room while that is nothing. */
export function downloads() {
    const place = h("section.downloads");
    let items = [];
    const list = writeWhenNear(h("ul"), (row, i) => fillRow(row, items[i]));
    const parts = [
        h("div.bar", {}, h("h2", {}, t("downloading")),
          h("div.tools", {}, ...[["resumeAll", "lqcommand://download/startAll"],
                                 ["pauseAll", "lqcommand://download/pauseAll"]].map(([text, command]) =>
              h("button.quiet", {click: () => { send(command); setTimeout(build, 200); }}, t(text))))),
        list];
    const build = async () => {
        const answer = await call("lqhybrid://download/getDownloadingItems");
        if (!answer) // in time
            return;
        items = answer;
        update(list, items);
        if (Boolean(items.length) !== Boolean(place.firstChild))
            place.replaceChildren(...items.length ? parts : []);
    };
    const change = gathered(build, 1000);
    on("DownloadingListChangedEvent", change);
    on("DownloadStatusChangedEvent", change);
    on("DownloadProgressEvent", event => event.downloadingInfos.forEach(info => {
        const item = place.querySelector(`[data-download="${info.songId}"]`);
        if (!item)
            return;
        item.querySelector("progress").value = info.progress;
        item.querySelector("output").firstChild.data = state({...info, downloadStatus: running});
    }));
    build();
    return place;
}
