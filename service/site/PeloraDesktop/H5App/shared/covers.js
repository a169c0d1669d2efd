import {api} from "./bridge.js";
import {downloadButton} from "./downloads.js";
import {empty, h, icon, picture} from "./dom.js";
import {playAllButton, playOnceThere, songList} from "./songs.js";
import {t} from "./texts.js";

/** What a cover stands for: where it leads and which songs it plays. */
export const kinds = {
    collect: {
        page: "playlist-detail",
        id: item => item.listId,
        name: item => item.collectName,
        logo: item => item.collectLogo,
        line: item => item.description ?? t("count", item.songCount),
        songs: async id => (await api("music.list.collectservice.getcollectsongs", {listId: id})).songs,
    },
    album: {
        page: "album-detail",
        id: item => item.albumId,
        name: item => item.albumName,
        logo: item => item.albumLogo,
        line: item => item.artistName,
        songs: async id => (await api("music.albumservice.getalbumdetail", {albumId: id})).songs,
    },
    artist: {
        page: "artist-detail",
        id: item => item.artistId,
        name: item => item.artistName,
        logo: item => item.artistLogo,
        line: () => "",
        songs: async id => (await api("music.artistservice.getartistdetail", {artistId: id})).songs,
    },
};

/** Covers in a grid that fills the window's width. */
export function coverGrid(kind, items) {
    return h("ul.covers", {"data-kind": Object.keys(kinds).find(name => kinds[name] === kind)}, items.map(item => {
        const id = kind.id(item);
        return h("li", {},
                 h("a", {href: `../${kind.page}/index.html?id=${id}`},
                   h("img", {src: picture(kind.logo(item), 180), alt: "", loading: "lazy"}),
                   h("strong", {}, kind.name(item)), h("span", {}, kind.line(item))),
                 h("button", {"aria-label": `${t("play")} ${kind.name(item)}`,
                              click: () => playOnceThere(kind.songs(id))}, icon("play")));
    }));
}

export const section = (title, ...content) => h("section", {}, h("h2", {}, title), ...content);

/** The page of one cover: what it is, and its songs. */
export function detail({label, logo, name, line, songs, more = []}) {
    return [
        h("header.detail", {}, h("img", {src: picture(logo, 180), alt: ""}),
          h("div", {}, h("small", {}, label), h("h1", {}, name), h("p", {}, line || t("count", songs.length)),
            h("div.tools", {}, playAllButton(songs), downloadButton(songs)))),
        songs.length ? songList(songs) : empty(t("emptyList")),
        ...more,
    ];
}
