// Of lists with thousands of rows only those near the sight are written; the others are
// blank until they come there. All rows of a list have one height, from the style sheet.

const writers = new WeakMap(); // by list
const reach = 1000; // pixels above and below the window

function writeNearby() {
    const nearby = [...document.querySelectorAll(".rows")].map(list => {
        const {top, height} = list.getBoundingClientRect();
        const rowAt = y => Math.max(0, Math.ceil((y - top) / height * list.children.length));
        return {list, from: rowAt(-reach), to: rowAt(innerHeight + reach)};
    }).filter(({from, to}) => from < to);
    for (const {list, from, to} of nearby)
        Array.prototype.slice.call(list.children, from, to) // not all of thousands
            .forEach((row, i) => row.firstChild || writers.get(list)(row, from + i));
    changes.takeRecords(); // its own
}

const changes = new MutationObserver(writeNearby);
changes.observe(document, {childList: true, subtree: true});
addEventListener("scroll", writeNearby, {passive: true});
addEventListener("resize", writeNearby);

/** Has the blank rows of a list written by `write(row, place)` when they come near; also those put into it later. */
export function writeWhenNear(list, write) {
    list.classList.add("rows");
    writers.set(list, write);
    return list;
}
