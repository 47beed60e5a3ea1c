/*
 * Serves a page over HTTP that shows a desk's menus, dialogs and notifications and lets a person
 * act on them. The handler checks the key, passes posted actions through `readAction` and `act` to
 * the desk or the first pane, and answers GET requests with the page, the state or what is on the
 * disk. Nothing is pushed: the script in `PAGE` fetches the state twice a second and after its own
 * actions, and redraws when the text differs. A dialog ends when its posted answer settles the
 * desk's question, which then drops out of the state.
 */
import { timingSafeEqual } from "node:crypto";
import { existsSync, mkdirSync } from "node:fs";
import type { IncomingMessage, ServerResponse } from "node:http";
import { basename, isAbsolute } from "node:path";
import type { Desk } from "./desk";
import { isFileOfType, sendFile } from "./files";
import { createFolderReader } from "./folders";
import { urlOfRequest } from "./page-server";
import type { Pane } from "./pane";

/**
 * The handler keeps this object and reads its fields when requests come, so a new `behind` or
 * another first pane shows at the next fetch.
 */
export interface Surroundings {
  /**
   * Heads the section of the page that holds the window buttons.
   */
  readonly name: string;
  readonly dataFolder: string;
  /**
   * Only the first one is reported and acted on. The list may be empty: the state then has no
   * `window`, and a window action answers false.
   */
  readonly panes: readonly Pane[];
  /** A PNG of what the person was at when a dialog came. */
  behind: Uint8Array | null;
  /**
   * CSS text, called for at each page load and put at the start of the page's style element.
   */
  fontCss(): string;
}

/** What the desk page may ask for; tests send the same. */
type Action =
  | { do: "answer"; id?: string; answer: unknown }
  | { do: "choose"; where: "menu" | "tray"; path: string[] }
  | { do: "press"; keys: string }
  | { do: "notification"; id: string; how: "press" | "end" }
  | { do: "make folder"; path: string }
  | { do: "window"; act: "show" | "minimise" | "fullscreen" | "close" };

/**
 * Compared with the length of the text while it is being read. An answer to a file dialog holds
 * one path for each chosen file, so it grows with the folder: 10,000 paths of 100 characters, with
 * quotes and commas, come to about 1,030,000 and still fit.
 */
const MAX_ACTION_BYTES = 2_000_000;
/** What file dialogs show small pictures of. Drawings could hold programs. */
const SHOWN = ".png,.jpg,.jpeg,.webp,.avif,.gif,.bmp,video/*";

/** Answers the desk page, its state, its actions and, for its file dialogs, what a folder holds. */
export function serveDesk(key: string, desk: Desk, around: Surroundings) {
  const wanted = Buffer.from(key);
  // Made once for the handler, so all folder requests share one reader. It gets a function instead
  // of the path, so `dataFolder` is looked up when the reader calls it.
  const readFolder = createFolderReader(() => around.dataFolder);
  return async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    const url = urlOfRequest(request);
    const given = Buffer.from(url?.searchParams.get("key") ?? "");
    // Answers in full and ends the response, so each way through the handler may call it only
    // once. `no-store` matters because the state and the picture behind a dialog change under the
    // same address. The key is part of the page's address, and `no-referrer` keeps that address
    // out of the Referer header of requests the page makes.
    const send = (status: number, type: string, body: string | Uint8Array) =>
      response
        .writeHead(status, {
          "Content-Type": type,
          "Cache-Control": "no-store",
          "Referrer-Policy": "no-referrer",
        })
        .end(body);
    // The order of the tests matters. Without a `url` there is no path to look at below, and
    // `timingSafeEqual` throws when its buffers differ in length, so the lengths are compared
    // first. They are lengths in bytes, since both sides are buffers by then.
    if (!url || given.length !== wanted.length || !timingSafeEqual(given, wanted)) {
      return void send(403, "text/plain", "");
    }
    const json = (value: unknown) => void send(200, "application/json", JSON.stringify(value));
    if (request.method === "POST" && url.pathname === "/~desk/act") {
      const action = await readAction(request);
      // Two kinds of failure look different to the caller. A body that is no action gets a 400,
      // while an action that found nothing to act on gets a 200 with `false`. The page ignores
      // that result and fetches the state again either way.
      return action ? json(act(desk, around, action)) : void send(400, "text/plain", "");
    }
    // A POST to any path other than the one for actions ends here too, so everything below only
    // reads.
    if (request.method !== "GET") return void send(405, "text/plain", "");
    // The page's script takes the key from its own address and adds it to its requests. A `dialog`
    // parameter makes no difference here: the script reads it and then shows the open questions
    // only, over the picture from `/~desk/behind`.
    if (url.pathname === "/~desk") {
      // The replacement is a function because a plain string would have patterns such as `$&` in
      // the font CSS expanded. A string as the search text replaces the first match only, which is
      // the page's one style element.
      const page = PAGE.replace("<style>", (start) => start + around.fontCss());
      return void send(200, "text/html; charset=utf-8", page);
    }
    // Fetched every 500 ms by each open page, so building it should stay cheap and must not change
    // anything.
    if (url.pathname === "/~desk/state") return json(stateOf(desk, around));
    // Without a picture the request matches nothing further down and ends in the 404, which leaves
    // the page with its plain background.
    if (url.pathname === "/~desk/behind" && around.behind) return void send(200, "image/png", around.behind);
    const path = url.searchParams.get("path") ?? "";
    // A new dialog first asks for an empty path, and later for the folder a person goes to. The
    // page adds `glance` when it needs the files of a folder chosen with Ctrl without going there;
    // the reader's last argument is then false. The page takes a null result as a folder that is
    // not there.
    if (url.pathname === "/~desk/folder")
      return json(
        await readFolder(path, url.searchParams.get("accept") ?? "", !url.searchParams.has("glance")),
      );
    // All three conditions must hold, or the request goes on to the last 404: a relative
    // `takes/1.png` fails, and so does `/takes/notes.txt`. The type is judged by the name alone,
    // without its folders. The `#t=0.5` that the page adds for films is a fragment, which browsers
    // do not send, so it never becomes part of `path`.
    if (url.pathname === "/~desk/picture" && isAbsolute(path) && isFileOfType(basename(path), SHOWN)) {
      // A true result means that the response has been dealt with. Only a false one leaves it open
      // for the 404 below.
      if (await sendFile(request, response, path, { "Cache-Control": "no-store" })) return;
      return void send(404, "text/plain", "");
    }
    // Asked just before a save dialog answers. On `true` the page turns its button into "Replace"
    // and wants a second press with the same name. A relative path is `false` without a look at
    // the disk.
    if (url.pathname === "/~desk/exists") return json(isAbsolute(path) && existsSync(path));
    send(404, "text/plain", "");
  };
}

/**
 * The page compares the JSON text of this with the last one and redraws on any difference, so a
 * value that changes at every call, such as a time, would make it redraw twice a second. Without a
 * pane `window` is undefined, and `JSON.stringify` leaves it out. A `progress` of null or
 * undefined hides the bar, whereas 0 shows an empty one.
 */
const stateOf = (desk: Desk, { name, panes }: Surroundings) => ({
  name,
  ...desk.state(),
  window: panes[0] && {
    visible: panes[0].visible,
    fullscreen: panes[0].fullscreen,
    progress: panes[0].progress,
  },
});

/**
 * Gives null for a body that is too long, is not JSON, or is not an object with a `do`. The fields
 * beside `do` are not compared with the type, so code that uses them has to expect other kinds of
 * values.
 */
async function readAction(request: IncomingMessage): Promise<Action | null> {
  let text = "";
  for await (const piece of request) {
    text += piece;
    // Tested after each piece and not at the end, so a long body is given up once it passes the
    // limit and is not gathered whole.
    if (text.length > MAX_ACTION_BYTES) return null;
  }
  try {
    const action: unknown = JSON.parse(text);
    // `typeof null` is "object" and `in` throws on null, so the first test is needed for a body of
    // `null`. An array such as `[1]` is an object but has no `do`, and gives null. An unknown `do`
    // passes here and ends in the default case of `act`.
    return action && typeof action === "object" && "do" in action ? (action as Action) : null;
  } catch {
    return null;
  }
}

/**
 * Carries out one action and tells whether there was something to act on: an open question, an
 * enabled menu item, a held key, a notification or a pane. False is an ordinary outcome, as when
 * two pages show the same question and the other has answered it.
 */
function act(desk: Desk, { panes }: Surroundings, action: Action): boolean {
  const [pane] = panes;
  switch (action.do) {
    case "answer":
      // The page names its question by id; without one the desk takes its oldest. Null cancels.
      // The desk brings the value into the form the asker waits for: in a message with two
      // buttons, place 5 counts as the last one, 1.
      return desk.answer(action.answer, action.id);
    case "choose":
      // The path has one name for each menu level. The page builds it from an item's id, or its
      // label where there is no id, and the desk accepts a label even for an item that has an id.
      return desk.choose(action.where, action.path);
    case "press":
      // Runs the function kept for this key and is false when no one holds it. The text must equal
      // the one it was held under, letter for letter.
      return desk.press(action.keys);
    case "notification":
      // "press" tells the listeners and then ends the notification, so both ways remove it from
      // the state.
      return desk.pressNotification(action.id, action.how);
    case "make folder":
      // `isAbsolute` throws on anything but a string, hence `String`. The value itself goes on
      // unconverted: an array holding an absolute path passes this test, but `mkdirSync` refuses
      // it and the answer is false.
      return isAbsolute(String(action.path)) && makeFolder(action.path);
    case "window":
      // Tested in this case only, because the other actions need the desk or the disk and work
      // without a window.
      if (!pane) return false;
      // The page has one button for both directions, so the pane's present state decides: a pane
      // that is not fullscreen becomes so, and the other way round. In the branches below, any
      // `act` that is not named shows the pane, as "show" itself does.
      if (action.act === "fullscreen") pane.setFullscreen(!pane.fullscreen);
      else if (action.act === "close") pane.close();
      else if (action.act === "minimise") pane.minimise();
      else pane.show();
      // Says that there was a pane to act on, not what became of it.
      return true;
    default:
      return false;
  }
}

function makeFolder(path: string): boolean {
  try {
    // Makes the last folder of the path only: without `recursive` it throws when the parent is
    // missing or the path already exists, and both come out as false. The page goes to the path
    // whatever the answer, so the name of an existing folder leads there too.
    mkdirSync(path);
    return true;
  } catch {
    // The reason is dropped here, so a caller cannot tell a folder that exists from one that may
    // not be made.
    return false;
  }
}

/** One page without a build of its own. All texts reach it as text, never as markup. */
const PAGE = /* html */ `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<link rel="icon" href="data:,">
<title>Velk desk</title>
<style>
  :root { color-scheme: light dark; font: 450 12px/16px Velk, Inter, system-ui, sans-serif;
    --ground: light-dark(#fafafa, #121212); --card: light-dark(#f4f4f4, #1a1a1a); --line: light-dark(#e0e0e0, #2a2a2a);
    --text: light-dark(#1a1a1a, #ededed); --muted: light-dark(#5c5c5c, #a0a0a0); --hover: light-dark(#d9e8f9, #222f3e);
    --button: light-dark(#e8e8e8, #2a2a2a); --field: light-dark(#ececec, #242424); --ring: light-dark(#0173d9, #008cff); }
  body { margin: 0; background: var(--ground); color: var(--text); }
  main { max-width: 480px; margin: 8vh auto; padding: 0 16px; }
  .over { height: 100vh; background: center / cover; }
  .over main { box-sizing: border-box; height: 100%; max-width: none; margin: 0; padding-top: 12vh; background: #0006; }
  .over section { max-width: 448px; margin: 0 auto 16px; box-shadow: 0 16px 48px #0006; }
  section { background: var(--card); border: 1px solid var(--line); border-radius: 12px; padding: 16px; margin-bottom: 16px; }
  h1 { font-size: 13px; line-height: 20px; font-weight: 600; margin: 0 0 4px; }
  h2 { font-size: 12px; font-weight: 400; color: var(--muted); margin: 8px 0 4px; }
  p { margin: 4px 0; color: var(--muted); white-space: pre-wrap; overflow-wrap: anywhere; }
  p[role=alert] { color: var(--text); } p:empty { display: none; }
  button, input { font: inherit; box-sizing: border-box; min-height: 28px; border-radius: 6px; border: 0; color: inherit; }
  button { padding: 6px 12px; background: var(--button); }
  button:hover { background: light-dark(#dfdfdf, #333); } button:disabled { opacity: .5; pointer-events: none; }
  button:focus-visible { outline: 1px solid var(--ring); outline-offset: 1px; }
  button.main { background: #0173d9; color: #fff; } button.main:hover { background: #0169cd; }
  input { width: 100%; padding: 0 8px; background: var(--field); }
  input:focus-visible { outline: 1px solid var(--ring); outline-offset: -1px; }
  progress { appearance: none; width: 100%; height: 4px; }
  ::-webkit-progress-bar { background: var(--field); } ::-webkit-progress-value { background: var(--ring); }
  .row { display: flex; gap: 8px; justify-content: flex-end; margin-top: 16px; flex-wrap: wrap; }
  .row .aside { margin-inline: -12px auto; background: none; color: var(--muted); }
  .list { max-height: 38vh; overflow: auto; display: grid; margin: 8px -9px; padding: 1px; scrollbar-width: thin; }
  .list:last-child { margin-bottom: -8px; }
  .list h2 { padding: 0 8px; }
  .list button { display: flex; gap: 8px; padding: 6px 8px; text-align: start; background: none; overflow-wrap: anywhere; }
  .list button:hover, .list button[aria-pressed=true] { background: var(--hover); }
  .list button:focus-visible { outline-offset: -1px; }
  .list kbd { font: inherit; color: var(--muted); margin-inline-start: auto; }
  .list .file { align-items: center; padding-block: 4px; }
  .file .look { flex: none; width: 36px; height: 24px; border-radius: 3px; background: var(--field); object-fit: cover; }
  .file .name { flex: 1; } .file .facts { color: var(--muted); white-space: nowrap; font-variant-numeric: tabular-nums; }
  .folder::before { content: ""; flex: none; width: 16px; height: 16px; background: var(--muted);
    mask: url('data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" fill="none" stroke="%23000" stroke-width="1.5"><path d="M3.75 6A2.25 2.25 0 0 1 6 3.75H9.15a2.25 2.25 0 0 1 1.88 1L11.85 6a1.5 1.5 0 0 0 1.24 .75H18A2.25 2.25 0 0 1 20.25 9v9A2.25 2.25 0 0 1 18 20.25H6A2.25 2.25 0 0 1 3.75 18z"/></svg>') center / 16px; }
</style>
<main></main>
<script type="module">
const key = new URLSearchParams(location.search).get("key");
const dialogOnly = new URLSearchParams(location.search).has("dialog");
const ask = async (path, more = "", init) => (await fetch("/~desk/" + path + "?key=" + key + more, init)).json();
const act = (action) => ask("act", "", { method: "POST", body: JSON.stringify(action) }).then(refresh);
const make = (tag, props = {}, ...children) => {
  const element = Object.assign(document.createElement(tag), props);
  element.append(...children);
  return element;
};
const button = (text, onclick, props = {}) => make("button", { textContent: text, onclick, type: "button", ...props });
const main = document.querySelector("main");
if (dialogOnly) {
  document.body.className = "over";
  document.body.style.backgroundImage = "url(/~desk/behind?key=" + key + ")";
}

async function fileDialog(question) {
  const { kind, many } = question;
  const answer = (value) => act({ do: "answer", id: question.id, answer: value });
  const endings = question.filter?.extensions ?? [];
  const sizeText = (bytes) => bytes < 1e6 ? Math.max(1, Math.round(bytes / 1e3)) + " KB" : (bytes / 1e6).toFixed(1) + " MB";
  const dateText = (time) => new Date(time).toLocaleDateString(undefined, { day: "numeric", month: "short", year: "numeric" });
  /** Where a stretch chosen with Shift begins. */
  let anchor = null;
  const accept = question.accept ?? endings.map((one) => "." + one).join();
  const chosen = new Set();
  let folder;
  let replaces = "";
  let showsAll = false;
  let typed = "";
  let typedAt = 0;
  const at = (entry) => (folder.path.endsWith("/") ? folder.path : folder.path + "/") + entry;

  const path = make("input", { ariaLabel: "Folder", spellcheck: false });
  const list = make("div", { className: "list" });
  const field = make("input", { value: question.name ?? "", ariaLabel: "File name" });
  const hint = make("p", { role: "alert" });
  const done = button("", finish, { className: "main" });
  const fresh = make("input", { placeholder: "New folder", ariaLabel: "New folder" });
  const others = button("", () => { showsAll = !showsAll; fill(); }, { className: "aside" });
  const all = button("Select all", () => chooseAll(), { hidden: true });
  // Only what is looked at is read.
  const looks = new IntersectionObserver((seen) => {
    for (const { target, isIntersecting } of seen) {
      if (isIntersecting && !target.src) target.src = target.dataset.src;
    }
  });

  /** Goes to a folder, or to a file by its path from the root, from home or from here; answers that file's name. */
  async function show(wanted) {
    const whole = !folder || /^([\\/~]|[a-z]:)/i.test(wanted) ? wanted : at(wanted);
    const found = await ask("folder", "&accept=" + encodeURIComponent(accept) + "&path=" + encodeURIComponent(whole));
    const { name, isThere } = found?.asked ?? {};
    if (!found || (name && kind !== "save" && !isThere)) {
      hint.textContent = "“" + wanted + "” isn’t there.";
      return;
    }
    folder = found;
    if (name && kind === "files") return answer([at(name)]);
    if (kind === "save" && (name || field.value.includes("/"))) field.value = name ?? question.name;
    replaces = "";
    fill();
    if (name) field.focus();
    else if (box.isConnected) list.querySelector("button")?.focus();
    return name;
  }
  function fill() {
    path.value = folder.path;
    typed = "";
    chosen.clear();
    const files = kind === "folder" ? [] : folder.files;
    const more = files.filter(({ fits }) => !fits).length;
    others.hidden = !more;
    others.textContent = showsAll ? "Fitting files only" : "Show " + more + " other " + (more === 1 ? "file" : "files");
    list.replaceChildren(
      ...(folder.parent === folder.path ? [] : [button("Up", () => show(folder.parent), { className: "folder" })]),
      ...folder.folders.map(folderRow),
      ...files.filter(({ fits }) => fits || showsAll).map(fileRow),
    );
    anchor = null;
    all.hidden = kind !== "files" || !many || fileRows().length < 2;
    list.scrollTop = 0;
    draw();
  }
  const fileRows = () => [...list.querySelectorAll(".file")];
  function mark(row, isOn) {
    if (isOn) chosen.add(row.dataset.path);
    else chosen.delete(row.dataset.path);
    row.ariaPressed = String(isOn);
  }
  function chooseAll() {
    for (const row of fileRows()) mark(row, true);
    draw();
    done.focus();
  }
  /** A press opens a folder; with Ctrl it is chosen, with all that fits in it. */
  function folderRow(entry) {
    const row = button(entry, (event) => {
      if (kind !== "files" || !many || !(event.ctrlKey || event.metaKey)) return show(at(entry));
      mark(row, !chosen.has(row.dataset.path));
      draw();
    }, { className: "folder" });
    row.dataset.path = at(entry);
    row.dataset.folder = "";
    return row;
  }
  function lookOf({ name }) {
    const isFilm = /\\.(mp4|m4v|mov|webm|mkv)$/i.test(name);
    const look = make(isFilm ? "video" : "img", isFilm ? { preload: "metadata", muted: true } : { alt: "" });
    look.className = "look";
    look.dataset.src = "/~desk/picture?key=" + key + "&path=" + encodeURIComponent(at(name)) + (isFilm ? "#t=0.5" : "");
    if (isFilm || /\\.(png|jpe?g|webp|avif|gif|bmp)$/i.test(name)) looks.observe(look);
    return look;
  }
  function fileRow(entry) {
    const file = at(entry.name);
    const row = button("", (event) => {
      if (kind === "save") {
        field.value = entry.name;
        replaces = "";
      } else {
        if (!many) for (const other of list.children) if (other !== row && chosen.has(other.dataset.path)) mark(other, false);
        const rows = fileRows();
        const from = many && event.shiftKey ? rows.indexOf(anchor) : -1;
        const [first, last] = [from, rows.indexOf(row)].sort((a, b) => a - b);
        if (from >= 0) for (const one of rows.slice(first, last + 1)) mark(one, true);
        else mark(row, !chosen.has(file));
        anchor = row;
      }
      draw();
    }, { className: "file" });
    row.dataset.path = file;
    row.append(lookOf(entry), make("span", { className: "name", textContent: entry.name }),
      make("span", { className: "facts", textContent: sizeText(entry.bytes) + " · " + dateText(entry.modified) }));
    if (kind === "files") {
      row.ondblclick = () => { chosen.add(file); finish(); };
      row.onkeydown = (event) => {
        if (event.key !== "Enter") return;
        event.preventDefault();
        row.ondblclick();
      };
    }
    return row;
  }
  function draw() {
    hint.textContent = replaces && "“" + replaces + "” already exists. Do you want to replace it?";
    const files = chosen.size > 1 ? "Open " + chosen.size : "Open";
    done.textContent = { save: replaces ? "Replace" : "Save", folder: question.button, files }[kind];
    done.disabled = kind === "files" && !chosen.size;
  }
  async function chosenFiles() {
    const folders = new Set([...list.querySelectorAll("[data-folder]")].map((row) => row.dataset.path));
    const files = [];
    for (const path of chosen) {
      const held = folders.has(path) && (await ask("folder", "&glance&accept=" + encodeURIComponent(accept) + "&path=" + encodeURIComponent(path)));
      files.push(...(held ? held.files.filter(({ fits }) => fits).map(({ name }) => held.path + "/" + name) : [path]));
    }
    return files;
  }
  async function finish() {
    if (kind === "folder") return answer(folder.path);
    if (kind === "files") return chosen.size ? answer(await chosenFiles()) : undefined;
    let file = field.value.trim();
    if (!file) return field.focus();
    if (/[\\/]/.test(file)) {
      file = await show(file);
      if (!file) return;
    }
    if (endings.length && !endings.some((one) => file.toLowerCase().endsWith("." + one))) file += "." + endings[0];
    // The list is as old as the look at the folder, and lacks hidden files.
    const isThere = await ask("exists", "&path=" + encodeURIComponent(at(file)));
    if (!isThere || replaces === file) return answer(at(file));
    replaces = field.value = file;
    draw();
  }
  field.oninput = () => { replaces = ""; draw(); };
  // An answer of "false" would swallow the key.
  field.onkeydown = (event) => { if (event.key === "Enter") finish(); };
  fresh.onkeydown = async (event) => {
    const name = fresh.value.trim();
    if (event.key !== "Enter" || !name || /[\\/]/.test(name)) return;
    fresh.value = "";
    await act({ do: "make folder", path: at(name) });
    show(at(name));
  };

  path.onkeydown = (event) => { if (event.key === "Enter" && path.value.trim()) show(path.value.trim()); };

  /** Letters jump to the first entry that begins with them. */
  const walk = (event) => {
    if (event.target.tagName === "INPUT") return;
    if ((event.ctrlKey || event.metaKey) && event.key.toLowerCase() === "a") {
      event.preventDefault();
      if (!all.hidden) chooseAll();
    }
    if (event.ctrlKey || event.metaKey || event.altKey) return;
    const rows = [...list.children];
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step) {
      event.preventDefault();
      return rows[rows.indexOf(document.activeElement) + step]?.focus();
    }
    const isOn = event.timeStamp - typedAt < 1000;
    if (event.key.length > 1 || (event.key === " " && !isOn)) return;
    event.preventDefault();
    typed = (isOn ? typed : "") + event.key.toLowerCase();
    typedAt = event.timeStamp;
    rows.find((row) => row.textContent.toLowerCase().startsWith(typed))?.focus();
  };

  const title = { save: "Save as", folder: question.title, files: many ? "Choose files" : "Choose a file" }[kind];
  const cancel = () => answer(null);
  const box = make("section", { role: "dialog", ariaLabel: title },
    make("h1", { textContent: title }), path, list,
    ...(kind === "save" ? [field] : kind === "folder" ? [fresh] : []), hint,
    make("div", { className: "row" }, others, all, button("Cancel", cancel), done));
  box.onkeydown = (event) => (event.key === "Escape" ? cancel() : walk(event));
  box.begin = () => {
    if (kind !== "save") return done.disabled ? list.firstElementChild?.focus() : done.focus();
    field.focus();
    // The ending stays when the person types another name.
    field.setSelectionRange(0, field.value.lastIndexOf(".") > 0 ? field.value.lastIndexOf(".") : field.value.length);
  };
  await show("");
  return box;
}

function messageDialog(question) {
  const buttons = question.buttons.map((text, place) =>
    button(text, () => act({ do: "answer", id: question.id, answer: place }), place ? {} : { className: "main" }));
  return make("section", { role: "alertdialog", begin: () => buttons[0].focus() },
    make("h1", { textContent: question.message }),
    make("p", { textContent: question.detail ?? "" }),
    make("div", { className: "row" }, ...buttons.toReversed()));
}

const menuButtons = (where, items, path = []) =>
  (items ?? []).flatMap((item) => {
    if (item.separator || item.role) return [];
    const here = [...path, item.id ?? item.label];
    if (item.items) return [make("h2", { textContent: item.label }), ...menuButtons(where, item.items, here)];
    const entry = button(item.label, () => act({ do: "choose", where, path: here }), { disabled: item.enabled === false });
    if (item.keys) entry.append(make("kbd", { textContent: item.keys }));
    return [entry];
  });

/** Each question keeps its dialog, with what the person has done in it, while other things change. */
const dialogs = new Map();
let shown = "";
async function refresh() {
  const state = await ask("state");
  const text = JSON.stringify(dialogOnly ? state.questions : state);
  if (text === shown) return;
  shown = text;
  const parts = await Promise.all(state.questions.map((one) => {
    if (!dialogs.has(one.id)) dialogs.set(one.id, one.kind === "message" ? messageDialog(one) : fileDialog(one));
    return dialogs.get(one.id);
  }));
  if (!dialogOnly) {
    const section = (title, ...children) => parts.push(make("section", {}, make("h1", { textContent: title }), ...children));
    const line = (text) => make("p", { textContent: text });
    const windowAct = (text, what) => button(text, () => act({ do: "window", act: what }));
    section(state.name,
      ...(state.window?.progress != null ? [make("progress", { value: state.window.progress })] : []),
      make("div", { className: "row" }, windowAct("Show", "show"), windowAct("Minimize", "minimise"),
        windowAct("Full screen", "fullscreen"), windowAct("Close window", "close")));
    if (state.menu) section("Menu", make("div", { className: "list" }, ...menuButtons("menu", state.menu)));
    if (state.tray) section(state.tray.hint, make("div", { className: "list" }, ...menuButtons("tray", state.tray.menu)));
    if (state.notifications.length) section("Notifications", ...state.notifications.map((one) =>
      make("div", {}, make("h2", { textContent: one.title }), line(one.body), make("div", { className: "row" },
        button("Dismiss", () => act({ do: "notification", id: one.id, how: "end" })),
        button("Open", () => act({ do: "notification", id: one.id, how: "press" }))))));
    if (state.keys.length) section("Global keys", ...state.keys.map((one) => button(one, () => act({ do: "press", keys: one }))));
    if (state.downloads.length) section("Downloads", ...state.downloads.map(line));
  }
  const [first] = state.questions.length ? parts : [];
  const isNew = first && !first.isConnected;
  const focused = document.activeElement;
  main.replaceChildren(...parts);
  if (isNew) first.begin();
  else focused?.focus();
}
refresh();
setInterval(refresh, 500);
</script>
</html>`;
