/*
 * Draws the windows that lie over a recorded screen and turns clicks and keys in them into
 * actions. Each state that arrives is kept in `last` and painted into whichever elements the
 * current document has. A click mostly just sends an action, and the picture changes when the next
 * state comes; only the menu of a field opens and closes by itself. `bar`, the helpers and the
 * contract are joined as source text, so a name from module scope would be undefined when the
 * script runs.
 */
import type { RecorderSetup, SetupOption } from "@contracts/recorder-overlay";
import { RECORDER_MENU_COLUMNS, RECORDER_OVERLAY_WIRE } from "@contracts/recorder-overlay";
import type { BridgeGround } from "../../ground";
import { icon } from "../../velk/recorder/icons";

/** What a window over the recorded screen shows, already cleaned. */
export interface OverlayMessage {
  kind: "setup" | "countdown" | "bar";
  /**
   * Any number below 1 is shown as "Go".
   */
  count: number;
  elapsedMs: number;
  /**
   * Also decides whether the next press of the pause button sends "resume" or "pause".
   */
  paused: boolean;
  /**
   * With null the row keeps what was painted last.
   */
  setup: RecorderSetup | null;
  /** Above the row of the set-up bar. */
  note: string;
  /** How to end the recording where no bar may show. */
  hint: string;
}

/** "65:03"; minutes are not wrapped into hours. */
function clockText(ms: unknown): string {
  // 3903000 ms gives 3903 seconds and so "65:03"; 59999 ms is still "0:59". Negative or non-finite
  // input counts as 0.
  const seconds = typeof ms === "number" && Number.isFinite(ms) ? Math.max(0, Math.floor(ms / 1000)) : 0;
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
}

/**
 * Fractions are cut down before the test, so 1.9 shows "1" and 0.9 shows "Go".
 */
function countText(count: unknown): string {
  const whole = typeof count === "number" && Number.isFinite(count) ? Math.floor(count) : 0;
  return whole > 0 ? String(whole) : "Go";
}

/**
 * Goes through JSON.stringify on its way into the script, so it can hold plain data but no
 * functions.
 */
const CONTRACT = {
  wire: RECORDER_OVERLAY_WIRE,
  removeIcon: icon("closeSmall"),
  checkIcon: icon("check"),
  columns: RECORDER_MENU_COLUMNS,
};

/** Runs as a text beside each of the three documents, so it may use nothing but its arguments. */
function bar(
  ground: BridgeGround,
  { wire, removeIcon, checkIcon, columns }: typeof CONTRACT,
  clock: (ms: unknown) => string,
  count: (count: unknown) => string,
) {
  // Returns null for an id that this document lacks, which is normal here, as one script serves
  // documents with different elements.
  const find = <T extends HTMLElement = HTMLElement>(id: string) => document.getElementById(id) as T | null;
  // Leaves the `value` key out altogether when there is none.
  const send = (action: string, value?: string) =>
    ground.send(wire.action, value === undefined ? { action } : { action, value });
  // Click handlers read this at the moment of the click, so they act on the newest state and not
  // on the one they were wired up with.
  let last: OverlayMessage | null = null;
  // Whether the source picker is open as of the last painted set-up. A click doesn't change it; it
  // only asks for a change.
  let picking = false;

  // Leaves an equal text alone, so states that arrive often don't replace text nodes for nothing.
  const write = (id: string, text: string) => {
    const place = find(id);
    if (place && place.textContent !== text) place.textContent = text;
  };
  const disable = (id: string, on: boolean) => {
    const control = find<HTMLButtonElement>(id);
    if (control) control.disabled = on;
  };
  // Without a source the image is hidden but keeps its old `src`. An equal source isn't assigned
  // again, which would load the picture anew.
  const show = (image: HTMLImageElement, source: string | undefined) => {
    image.hidden = !source;
    if (source && image.src !== source) image.src = source;
  };

  // For a container, the JSON text of what its children were last built from. An equal text means
  // that the children can stay, along with their focus and handlers.
  const built = new WeakMap<Element, string>();
  /** The field whose list stands open above the row. */
  let opened: string | null = null;
  // What each field's menu offers, by the field's id. `fillField` writes it, and `fillMenu` and
  // `openMenu` read it.
  const lists = new Map<string, { options: SetupOption[]; value: string }>();
  // Brings the menu in line with `opened` and `lists`: hides or shows it, marks the field it
  // belongs to, and rebuilds the choices only when the field, its options or its value differ from
  // the last build.
  const fillMenu = () => {
    const menu = find("menu");
    const list = lists.get(opened ?? "");
    if (!menu) return;
    menu.hidden = !list;
    for (const id of lists.keys()) find(id)?.setAttribute("aria-expanded", String(id === opened));
    const choices = find("choices")!;
    const text = JSON.stringify([opened, list]);
    if (!list || built.get(choices) === text) return;
    // Has to be asked before the children are replaced, because removing the focused button drops
    // the focus.
    const hadFocus = choices.contains(document.activeElement);
    built.set(choices, text);
    write("menu-title", find(opened!)!.dataset.name!);
    // Fixed for the handlers below, since `opened` may have changed by the time a choice is
    // clicked.
    const id = opened!;
    choices.replaceChildren(
      ...list.options.map(({ value, label }) => {
        const button = document.createElement("button");
        button.setAttribute("role", "option");
        button.setAttribute("aria-selected", String(value === list.value));
        const name = document.createElement("span");
        name.className = "cut";
        name.textContent = label;
        // Setting innerHTML wipes the button, so the name goes in afterwards. The label itself is
        // set as text and is never parsed as markup.
        button.innerHTML = checkIcon;
        button.prepend(name);
        button.onclick = () => {
          send(id, value);
          openMenu(null);
        };
        return button;
      }),
    );
    if (hadFocus) focusChoice();
  };
  // Prefers the selected choice and falls back to the first one, when the current value isn't
  // among the options.
  const focusChoice = () =>
    (
      find("choices")?.querySelector<HTMLElement>("[aria-selected=true]") ??
      find("choices")?.querySelector("button")
    )?.focus();
  // Opens the menu of one field, or closes it with null. `opened` has to change before `fillMenu`,
  // which reads it, and the focus moves last, when the choices exist and are visible. On closing,
  // the focus returns to the field that had been open.
  const openMenu = (id: string | null) => {
    const before = opened;
    opened = id;
    fillMenu();
    // The menu and the source picker aren't meant to stand open together, so opening one asks for
    // the other to close.
    if (id && picking) send("picker", "closed");
    // Tells the number of rows the menu needs: 7 options in 3 columns give 3, and a closed menu
    // gives 0.
    ground.send(wire.menu, id ? Math.ceil((lists.get(id)?.options.length ?? 0) / columns) : 0);
    if (id) focusChoice();
    else if (before) find(before)?.focus();
  };
  // Moves the focus through the choices as through a grid: left and right go by one, up and down
  // by a whole row.
  const moveFocus = (event: KeyboardEvent) => {
    const steps: Record<string, number> = {
      ArrowLeft: -1,
      ArrowRight: 1,
      ArrowUp: -columns,
      ArrowDown: columns,
    };
    const step = steps[event.key];
    const choices = [...(find("choices")?.querySelectorAll("button") ?? [])];
    const at = choices.indexOf(document.activeElement as HTMLButtonElement);
    // Other keys have no step, and a focus outside the choices gives -1; both keep their usual
    // effect.
    if (!step || at < 0) return;
    event.preventDefault();
    // Past either end there is no button, so the focus stays where it is instead of wrapping
    // round.
    choices[at + step]?.focus();
  };

  // Shows a field's current choice and stores its options for the menu. The options must be stored
  // before the menu is refreshed, since `fillMenu` takes them from `lists`.
  const fillField = (id: string, options: SetupOption[], value: string, disabled: boolean) => {
    const button = find(id);
    if (!button) return;
    // A value that isn't among the options leaves the label blank.
    const label = options.find((option) => option.value === value)?.label ?? "";
    const place = button.querySelector(".cut")!;
    if (place.textContent !== label) place.textContent = label;
    button.title = label;
    button.setAttribute("aria-label", `${button.dataset.name}: ${label}`);
    disable(id, disabled);
    lists.set(id, {
      options: options.map((option) => ({ value: option.value, label: option.label })),
      value,
    });
    if (opened !== id) return;
    // A field that gets disabled while its menu is open must close it, or its choices could still
    // be clicked.
    if (disabled) openMenu(null);
    else fillMenu();
  };

  // Builds a tile with its picture hidden. `fillGrid` adds the thumbnail and the selection later,
  // finding the tile's source through `data-value`.
  const tile = (option: SetupOption) => {
    const button = document.createElement("button");
    button.className = option.kind === "area" ? "tile area" : "tile";
    button.title = option.label;
    button.dataset.value = option.value;
    button.setAttribute("role", "option");
    const shot = document.createElement("span");
    shot.className = "shot";
    const picture = new Image();
    picture.alt = "";
    picture.hidden = true;
    shot.append(picture);
    const name = document.createElement("span");
    name.className = "name";
    if (option.icon) {
      const mark = new Image();
      mark.alt = "";
      mark.src = option.icon;
      name.append(mark);
    }
    const label = document.createElement("span");
    label.className = "cut";
    label.textContent = option.label;
    name.append(label);
    button.append(shot, name);
    button.onclick = () => {
      send("source", option.value);
      send("picker", "closed");
    };
    return button;
  };
  const heading = (text: string, span: number) => {
    const title = document.createElement("h3");
    title.textContent = text;
    title.style.gridColumn = `span ${span}`;
    return title;
  };
  // Lists the saved sizes in one cell that spans the given columns, or a hint on how to save one
  // when the list is empty.
  const presetList = (presets: { value: string; label: string }[], span: number) => {
    const list = document.createElement("div");
    list.className = "saved";
    list.style.gridColumn = `span ${span}`;
    if (!presets.length) {
      const hint = document.createElement("p");
      hint.textContent = "Choose Area, then press the bookmark beside its size to keep it here.";
      list.append(hint);
    }
    for (const { value, label } of presets) {
      const row = document.createElement("div");
      row.className = "preset";
      const use = document.createElement("button");
      use.textContent = label;
      use.title = `Record ${label}`;
      use.onclick = () => {
        send("preset", `use:${value}`);
        send("picker", "closed");
      };
      const remove = document.createElement("button");
      remove.className = "remove";
      remove.title = "Remove";
      remove.setAttribute("aria-label", `Remove ${label}`);
      remove.innerHTML = removeIcon;
      // Unlike using a size, removing one leaves the picker open.
      remove.onclick = () => send("preset", `delete:${value}`);
      row.append(use, remove);
      list.append(row);
    }
    return list;
  };
  // Here `columns` is the number of columns of this section and hides the menu's constant of the
  // same name. The minimum of 0 lets a column shrink below the width of a long label.
  const section = (columns: number, ...content: HTMLElement[]) => {
    const tiles = document.createElement("div");
    tiles.className = "tiles";
    tiles.style.gridTemplateColumns = `repeat(${columns}, minmax(0, 1fr))`;
    tiles.append(...content);
    return tiles;
  };

  // Works in two steps: the tiles are rebuilt only when the sources or saved sizes change, while
  // selection and thumbnails are updated on every call.
  const fillGrid = ({ sources, sourceId, areaPresets }: RecorderSetup) => {
    const grid = find("grid");
    if (!grid) return;
    // Thumbnails are left out, and an icon counts only as present or absent, so a fresh thumbnail
    // doesn't rebuild the grid under the pointer.
    const text = JSON.stringify([
      sources.map(({ value, label, kind, icon }) => [value, label, kind, !!icon]),
      areaPresets,
    ]);
    if (built.get(grid) !== text) {
      built.set(grid, text);
      const areas = sources.filter(({ kind }) => kind === "area");
      const windows = sources.filter(({ kind }) => kind === "window");
      // Whatever is neither an area nor a window counts as a screen, also a source without a kind.
      const screens = sources.filter(({ kind }) => kind !== "area" && kind !== "window");
      const taken = screens.length + areas.length;
      // Saved sizes fill up a row of four but get at least one column: one screen and one area
      // leave 2, five tiles still leave 1. Without an area source they aren't shown.
      const saved = areaPresets && areas.length ? Math.max(1, 4 - taken) : 0;
      const sections: HTMLElement[] = [];
      if (taken) {
        const headings = [
          ...(screens.length ? [heading("Screens", screens.length)] : []),
          ...(areas.length ? [heading("Area", areas.length)] : []),
          ...(saved ? [heading("Saved sizes", saved)] : []),
        ];
        // The headings have a row of their own.
        const spare = Math.max(4, taken + saved) - taken - saved;
        // Two screens alone take 2 of 4 columns, so an empty heading spans the other 2. Without it
        // the first tiles would slip into the row of headings.
        if (spare) headings.push(heading("", spare));
        const lists = saved ? [presetList(areaPresets!, saved)] : [];
        sections.push(
          section(Math.max(4, taken + saved), ...headings, ...[...screens, ...areas].map(tile), ...lists),
        );
      }
      if (windows.length)
        sections.push(
          section(4, heading(["Windows", last?.hint].filter(Boolean).join(" · "), 4), ...windows.map(tile)),
        );
      grid.replaceChildren(...sections);
    }
    // Tiles may be older than this state, so each looks up its current option by value.
    const options = new Map(sources.map((option) => [option.value, option]));
    for (const button of grid.querySelectorAll<HTMLElement>(".tile")) {
      const option = options.get(button.dataset.value!);
      button.setAttribute("aria-selected", String(option?.value === sourceId));
      show(button.querySelector<HTMLImageElement>(".shot img")!, option?.thumbnail);
    }
  };

  // Paints the set-up bar. It takes most elements for granted, which holds because `paint` calls
  // it only in a document with a "row".
  const paintSetup = (setup: RecorderSetup) => {
    const root = document.documentElement;
    const { sources, sourceId, busy, mode } = setup;
    // Set before the fields are filled, because a field that opens or closes its menu reads it. A
    // busy bar, or one without sources, never counts as picking.
    picking = setup.picking && !busy && sources.length > 0;
    root.dataset.picking = String(picking);
    const chosen = sources.find(({ value }) => value === sourceId);
    root.dataset.area = String(chosen?.kind === "area");
    const source = find("source")!;
    source.setAttribute("aria-expanded", String(picking));
    source.title = chosen?.label ?? "";
    disable("source", busy || !sources.length);
    write("source-label", chosen?.label ?? (sources.length ? "Choose a screen" : "No screens found"));
    show(find<HTMLImageElement>("source-thumb")!, chosen?.thumbnail);
    // The grid is left as it is while the picker is closed.
    if (picking) fillGrid(setup);

    fillField("target", setup.targets, setup.target, busy);
    // Without a list of devices the field still offers a plain off and on.
    const microphones = setup.microphones.length
      ? setup.microphones
      : [
          { value: "off", label: "No microphone" },
          { value: "on", label: "Microphone" },
        ];
    find("microphone-field")!.dataset.on = String(setup.microphone);
    // A named input wins; otherwise the value is "on" or "off", which matches the two options made
    // above.
    fillField("microphone", microphones, setup.microphoneInput || (setup.microphone ? "on" : "off"), busy);
    const listen = find("listen")!;
    listen.setAttribute("aria-pressed", String(!!setup.listeningTo));
    listen.title = setup.listeningTo ? `Listening to ${setup.listeningTo}` : "Test the microphone";
    disable("listen", busy || !setup.microphone);
    write("note", last?.note ?? "");
    const cameras = setup.cameras ?? [];
    const cameraInput = setup.cameraInput ?? "off";
    Object.assign(find("camera-field")!.dataset, {
      offered: String(cameras.length > 0),
      on: String(cameraInput !== "off"),
    });
    if (cameras.length) fillField("camera", cameras, cameraInput, busy);

    root.dataset.mode = mode;
    // Turns true 60 ms after the first painted set-up and then stays. Paints within that time only
    // set the same value again.
    if (!root.dataset.ready) setTimeout(() => (root.dataset.ready = "true"), 60);
    for (const kind of ["video", "image"]) {
      find(`mode-${kind}`)!.setAttribute("aria-checked", String(mode === kind));
      disable(`mode-${kind}`, busy);
    }
    const word = mode === "image" ? "Screenshot" : "Record";
    disable("record", busy || !sourceId);
    find("record")!.title = setup.shortcut ? `${word} (${setup.shortcut})` : word;
    write("record-label", busy ? (mode === "image" ? "Capturing…" : "Starting…") : word);
  };

  const paint = (state: OverlayMessage) => {
    last = state;
    // The elements may not be parsed yet. The state is already kept, and `wireUp` paints it once
    // they are.
    if (document.readyState === "loading") return;
    write("count", count(state.count));
    write("clock", clock(state.elapsedMs));
    write("hint", state.hint);
    const pause = find("pause");
    if (pause) {
      document.documentElement.dataset.paused = String(state.paused);
      pause.title = state.paused ? "Resume" : "Pause";
      pause.setAttribute("aria-label", pause.title);
    }
    if (state.setup && find("row")) paintSetup(state.setup);
  };

  const wireUp = () => {
    // These ids are at the same time the names of the actions they send.
    for (const id of ["stop", "discard", "record", "close"]) {
      find(id)?.addEventListener("click", () => send(id));
    }
    find("pause")?.addEventListener("click", () => send(last?.paused ? "resume" : "pause"));
    find("listen")?.addEventListener("click", () =>
      send("microphone-test", last?.setup?.listeningTo ? "off" : "on"),
    );
    // Closes an open field menu first, then asks for the opposite of the picker's painted state.
    find("source")?.addEventListener("click", () => {
      if (opened) openMenu(null);
      send("picker", picking ? "closed" : "open");
    });
    for (const kind of ["video", "image"]) {
      find(`mode-${kind}`)?.addEventListener("click", () => send("mode", kind));
    }
    // A second press on the open field closes it, and a press on another field moves the menu
    // there.
    for (const id of ["target", "microphone", "camera"]) {
      find(id)?.addEventListener("click", () => openMenu(opened === id ? null : id));
    }
    find("menu")?.addEventListener("keydown", moveFocus);
    // Escape goes back one step at a time: first the menu, then the picker, then the bar itself.
    // Documents without the row ignore it.
    addEventListener("keydown", ({ key }) => {
      if (key !== "Escape" || !find("row")) return;
      if (opened) openMenu(null);
      else if (picking) send("picker", "closed");
      else send("close");
    });
    // Only the primary button on a spot without controls drags the window, and the countdown can't
    // be dragged at all.
    addEventListener("pointerdown", ({ target, button }) => {
      const isControl = target instanceof Element && target.closest("button, #grid, #choices");
      if (button === 0 && !isControl && !find("count")) ground.drag();
    });
    if (last) paint(last);
  };

  // The sound level goes straight into a style property and skips `paint`, so it needs no full
  // state.
  ground.on(wire.level, (level) => find("listen")?.style.setProperty("--level", String(level)));
  ground.on(wire.state, (state) => paint(state as OverlayMessage));
  if (document.readyState === "loading") addEventListener("DOMContentLoaded", wireUp);
  else wireUp();
}

/** The script of the set-up bar, the countdown and the record bar. */
export const BAR_SCRIPT = `(ground) => (${bar})(ground, ${JSON.stringify(CONTRACT)}, ${clockText}, ${countText})`;
