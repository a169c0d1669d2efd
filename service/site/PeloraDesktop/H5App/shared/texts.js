// Every text of the pages, in the client's two languages.

const texts = {
    discover: ["发现音乐", "Discover"],
    forYou: ["为你推荐", "Made for you"],
    newAlbums: ["新碟上架", "New albums"],
    newSongs: ["新歌速递", "New songs"],
    playlists: ["歌单", "Playlists"],
    playlist: ["歌单", "Playlist"],
    album: ["专辑", "Album"],
    albums: ["专辑", "Albums"],
    artist: ["歌手", "Artist"],
    artists: ["歌手", "Artists"],
    songs: ["歌曲", "Songs"],
    song: ["歌曲", "Song"],
    comments: ["评论", "Comments"],
    yourComment: ["说说你的感受", "What do you think of it?"],
    send: ["发表", "Send"],
    commentFailed: ["评论没有发出去，请稍后再试", "Your comment wasn’t sent. Please try again later."],
    charts: ["排行榜", "Charts"],
    favourites: ["我的收藏", "Favourites"],
    local: ["本地歌曲", "Local songs"],
    recent: ["最近播放", "Recently played"],
    purchased: ["已购音乐", "Purchased"],
    search: ["搜索", "Search"],
    resultsFor: ["“{}”的搜索结果", "Results for “{}”"],
    nothingFound: ["没有找到相关内容，换个词试试", "Nothing found. Try another word."],
    playAll: ["播放全部", "Play all"],
    play: ["播放", "Play"],
    favourite: ["收藏", "Add to favourites"],
    unfavourite: ["取消收藏", "Remove from favourites"],
    count: ["{} 首歌曲", "{} songs"],
    emptyList: ["这里还没有歌曲", "No songs here yet"],
    emptyLocal: ["把歌曲拖进窗口就能播放", "Drop songs on the window to play them"],
    importFiles: ["导入歌曲", "Import songs"],
    importFolder: ["导入文件夹", "Import a folder"],
    scan: ["扫描音乐文件夹", "Scan the Music folder"],
    systemLibrary: ["系统音乐库", "System music library"],
    download: ["下载", "Download"],
    downloading: ["正在下载", "Downloading"],
    waiting: ["等待中", "Waiting"],
    paused: ["已暂停", "Paused"],
    failedDownload: ["下载失败", "Failed"],
    pause: ["暂停", "Pause"],
    resume: ["继续", "Go on"],
    pauseAll: ["全部暂停", "Pause all"],
    resumeAll: ["全部开始", "Start all"],
    reveal: ["在文件夹中显示", "Show in its folder"],
    remove: ["删除", "Delete"],
    removeForGood: ["再点一次，删除文件", "Click again to delete the file"],
    emptyRecent: ["听过的歌会出现在这里", "Songs you have heard appear here"],
    emptyPurchased: ["还没有购买过音乐", "You haven’t bought any music yet"],
    failed: ["加载失败，请检查网络后重试", "Couldn’t load this page. Check the network and try again."],
    retry: ["重试", "Try again"],
    newPlaylist: ["新建歌单", "New playlist"],
    editPlaylist: ["编辑歌单", "Edit playlist"],
    playlistName: ["歌单名称", "Name"],
    save: ["保存", "Save"],
    otherLanguage: ["English", "中文"],
};

const stored = localStorage.getItem("language");
const column = (stored ?? navigator.language).startsWith("zh") ? 0 : 1;
document.documentElement.lang = column ? "en" : "zh-CN";

/** The text in the reader's language, with {} filled in. */
export const t = (key, value) => texts[key][column].replace("{}", () => value);

/** Changes the language of all pages. */
export function switchLanguage() {
    localStorage.setItem("language", column ? "zh-CN" : "en");
    location.reload();
}

// Other pages stay alive behind the one on show.
addEventListener("storage", event => event.key === "language" && location.reload());
