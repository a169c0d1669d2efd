import {call, on, send} from "./bridge.js";
import {fill, h, icon, picture} from "./dom.js";
import {writeWhenNear} from "./rows.js";
import {t} from "./texts.js";

let playing = {}; // the song, as the client names it
let favourites = new Set();

const clock = milliseconds => {
    const seconds = Math.round(milliseconds / 1000);
    return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
};

function mark(rows = document.querySelectorAll("[data-song], [data-audio]")) {
    for (const row of rows) {
        // A song of this machine may also come from the network, and is then known by its other number.
        row.toggleAttribute("data-playing", row.dataset.audio && playing.audioId > 0
                                                ? row.dataset.audio === String(playing.audioId)
                                                : playing.songId > 0 && row.dataset.song === String(playing.songId));
        const button = row.querySelector(".favourite");
        const isFavourite = favourites.has(row.dataset.song);
        button?.setAttribute("aria-pressed", isFavourite);
        button?.setAttribute("aria-label", t(isFavourite ? "unfavourite" : "favourite"));
    }
}

async function fetchFavourites() {
    const answer = await call("lqhybrid://song/getFavoriteIds");
    favourites = new Set((answer?.ids ?? []).map(String));
    mark();
}

let followed = false;
function follow() {
    if (followed)
        return mark();
    followed = true;
    const showPlaying = song => {
        playing = song ?? {};
        mark();
    };
    on("PlayItemChangedEvent", event => showPlaying(event.currentSong));
    on("PlayerStatusChangedEvent", event =>
        document.documentElement.toggleAttribute("data-paused", event.status !== "play"));
    on("SongFavoriteChangedEvent", fetchFavourites);
    call("lqhybrid://player/status").then(status => {
        showPlaying(status?.currentSong);
        document.documentElement.toggleAttribute("data-paused", status?.status !== "play");
    });
    fetchFavourites();
}

let lastWish = 0;

/** Plays these songs, beginning with one of them. */
export function play(songs, first = songs[0]) {
    ++lastWish;
    if (first?.audioId) // on this machine
        send("lqcommand://player/play",
             {playlist: "mainlist", audioIds: songs.map(song => song.audioId).join(), audioId: first.audioId});
    else if (first)
        send("lqcommand://player/play",
             {playlist: "mainlist", songIds: songs.map(song => song.songId).join(), songId: first.songId});
}

/** Plays songs that are still on their way, unless others were chosen meanwhile. */
export async function playOnceThere(songs) {
    const wish = ++lastWish;
    const there = await songs;
    if (wish === lastWish)
        play(there);
}

export const playAllButton = songs =>
    h("button.primary", {click: () => play(songs), disabled: songs.length === 0}, icon("play"), t("playAll"));

function toggleFavourite(song) {
    const isFavourite = favourites.has(String(song.songId));
    call(`lqhybrid://song/${isFavourite ? "unfavorite" : "favorite"}`, {ids: song.songId}).then(fetchFavourites);
}

// Also from album to album, where a page shows several lists.
function beside(row, step) {
    const rows = [...document.querySelectorAll(".song")];
    return rows[rows.indexOf(row) + step];
}

// On a row, not on what is in it: Return plays, the arrows go to the next one.
function rowKey(event, playIt) {
    const {target, currentTarget: row, key} = event;
    if (target !== row)
        return;
    if (key === "Enter")
        playIt();
    const step = {ArrowDown: 1, ArrowUp: -1}[key];
    const next = step && beside(row, step);
    if (next) {
        event.preventDefault();
        next.focus();
    }
}

const link = (page, id, text) => id > 0 ? h("a", {href: `../${page}/index.html?id=${id}`}, text) : text ?? "";
// Among the favourites the next song comes below the pointer in the midst of a double click.
const favouriteButton = song =>
    h("button.favourite", {click: ({detail}) => detail > 1 || toggleFavourite(song)}, icon("heart"));

function fillRow(row, songs, place, actions) {
    const song = songs[place];
    return fill(row, {"data-song": song.songId, "data-audio": song.audioId,
                      dblclick: event => event.target.closest("button") || play(songs, song),
                      keydown: event => rowKey(event, () => play(songs, song))},
                h("span.place", {}, h("i", {}, String(place + 1)), h("span.bars", {}, h("b"), h("b"), h("b")),
                  h("button", {"aria-label": `${t("play")} ${song.songName}`, click: () => play(songs, song)},
                    icon("play"))),
                h("img", {src: picture(song.albumLogo, 40), alt: "", loading: "lazy"}),
                h("span.name", {title: song.songName}, song.songName),
                h("span.by", {}, link("artist-detail", song.artistId, song.artistName)),
                h("span.on", {}, link("album-detail", song.albumId, song.albumName)),
                actions(song),
                h("time", {}, clock(song.length)));
}

let soon;

// Once the rows are in the page; all lists of a page together, since each asks for all rows.
function followSoon() {
    clearTimeout(soon);
    soon = setTimeout(follow);
}

// The keyboard comes to them first, and they are written then.
const blankRows = songs => songs.map(() => h("li.song", {tabindex: 0}));

/** Songs in rows; a double click plays the list from there. */
export function songList(songs, {compact = false, actions = favouriteButton} = {}) {
    followSoon();
    const list = writeWhenNear(h("ol.songs", {}, blankRows(songs)),
                               (row, place) => mark([fillRow(row, songs, place, actions)]));
    list.classList.toggle("compact", compact);
    return list;
}

// After some have come or gone.
const renumber = list =>
    [...list.children].forEach((row, place) => row.querySelector(".place i")?.replaceChildren(place + 1));

/** Puts songs before all others of a list that stands, into its rows and into `songs`, which they play. */
export function prepend(list, songs, added) {
    songs.unshift(...added);
    list.prepend(...blankRows(added));
    renumber(list);
}

/** Takes songs out in the same way. */
export function takeOut(list, songs, isGone) {
    const rows = [...list.children];
    for (let place = rows.length - 1; place >= 0; --place) {
        if (!isGone(songs[place]))
            continue;
        songs.splice(place, 1);
        const row = rows[place];
        if (row.contains(document.activeElement))
            (beside(row, 1) ?? beside(row, -1))?.focus();
        row.remove();
    }
    if (songs.length < rows.length)
        renumber(list);
}
