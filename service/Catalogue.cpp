/*
 * Holds the invented music in fixed tables and hands out read-only access to them. Identifiers tie
 * the tables together: a song names its album, an album its artist, and lists and charts name
 * songs, so song 1025 leads to album 17 and on to artist 3. Nothing here checks these links, so a
 * new entry must name identifiers that exist.
 */
#include "Catalogue.h"

namespace service {

namespace {

// An identifier must be unique within its table, for find() takes the first match and would never
// reach a second.
constexpr Artist artistList[] = {
    {1, "七号渡口放映队"}, {2, "Ollie Vantreeve"}, {3, "沈未晴舟"}, {4, "The Quillmark Five"}};

constexpr Album albumList[] = {{11, "雨伞收集者", 1},   {12, "Tide Table for Beginners", 2},
                               {13, "山那边的邮差", 3}, {14, "Folded Twice", 4},
                               {15, "夜车慢慢开", 1},   {16, "North-facing Window", 2},
                               {17, "橱窗之外", 3}};

// Lengths are those that make-song gives each identifier.
constexpr Song songList[] = {{1001, "积水里的鞋", 11, 48},
                             {1002, "伞骨第七根", 11, 56},
                             {1003, "第三个路口右转", 11, 64},
                             {1004, "霓虹说明书", 11, 72},
                             {1005, "Low Water Etiquette", 12, 48},
                             {1006, "Eleven Buoys", 12, 56},
                             {1007, "Salt, Rope, Repeat", 12, 64},
                             {1008, "Tide Table for Beginners", 12, 72},
                             {1009, "山那边的邮差", 13, 48},
                             {1010, "松针电报", 13, 56},
                             {1011, "写了一半的长信", 13, 64},
                             {1012, "归途少一站", 13, 72},
                             {1013, "Envelope No. 9", 14, 48},
                             {1014, "Ink the Colour of Tuesday", 14, 56},
                             {1015, "Postcards from the Pantry", 14, 64},
                             {1016, "Sender Unknown, Try Next Door", 14, 72},
                             {1017, "四号站台的猫", 15, 48},
                             {1018, "窗外第九盏灯", 15, 56},
                             {1019, "下一站没有名字", 15, 64},
                             {1020, "黎明提前到站", 15, 72},
                             {1021, "Frost on the Teaspoons", 16, 48},
                             {1022, "Kettle in B Flat", 16, 56},
                             {1023, "Long Shadows, Short People", 16, 64},
                             {1024, "North-facing Window", 16, 72},
                             {1025, "借来的月亮", 17, 48, Terms::Members},
                             {1026, "橱窗里的留声机", 17, 56, Terms::Buyers},
                             {1027, "撕掉的第七页", 17, 64, Terms::Nobody},
                             {1028, "晚风不收门票", 17, 72}};

} // namespace

// Album 17 has one song for each of the Terms; 1028 names none and gets Free from the default in
// Song. The span points to static data, so pointers that find() makes from it stay good.
std::span<const Song> songs() {
    return songList;
}

std::span<const Album> albums() {
    return albumList;
}

std::span<const Artist> artists() {
    return artistList;
}

// Built at the first call. The language lets one thread do so while others wait, so several may
// call this at once.
const std::vector<EditorsList>& editorsLists() {
    static const std::vector<EditorsList> lists{
        {601, "雨天", "窗外有雨，屋里有歌", {1002, 1003, 1018, 1022, 1023}},
        {602, "深夜书桌", "不打扰思路的旋律", {1009, 1010, 1014, 1019, 1021, 1008}},
        {603, "Sunday, slowly", "Coffee first, plans later", {1022, 1005, 1015, 1013, 1006}},
        {604, "通勤路上", "从第一站听到最后一站", {1017, 1004, 1019, 1020, 1001, 1016}},
        {605, "By the water", "Tides, ropes and harbour lights", {1005, 1006, 1007, 1008, 1001}},
        {606, "写给远方", "一封没有寄出的信", {1011, 1012, 1013, 1014, 1015, 1016}},
        {607, "Northern lights", "For long evenings", {1024, 1023, 1021, 1020, 1018}},
        {608, "山里的风", "离城市远一点", {1009, 1010, 1012, 1002}}};
    return lists;
}

// By reference, as pointers that find() makes from a temporary copy would dangle.
const std::vector<Chart>& charts() {
    static const std::vector<Chart> list{
        {701, "热歌榜", {1001, 1008, 1017, 1004, 1024, 1011, 1002, 1020, 1014, 1006}},
        {702, "新歌榜", {1024, 1023, 1022, 1021, 1020, 1019, 1018, 1017, 1016, 1015}}};
    return list;
}

} // namespace service
