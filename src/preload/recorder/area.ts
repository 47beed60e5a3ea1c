/*
 * Builds the script with which a person picks a recording area on a window that covers a display.
 * Pointer, fields and keys change a local area at once, which is painted and then reported to the
 * process as text. The process answers with whole views, and these replace the local area only
 * when no drag is under way and no report is still waiting to come back. The selector and its
 * geometry are both sent as source text, so they get constants and each other as arguments.
 */
import { type AreaScreen, RECORDER_AREA_MIN, type RecorderArea } from "@contracts/recorder";
import {
  type AreaPreset,
  RECORDER_AREA_WIRE,
  RECORDER_BAR_MARGIN,
  RECORDER_SETUP_HEIGHT,
} from "@contracts/recorder-overlay";
import type { BridgeGround } from "../../ground";
import { type AreaField, areaGeometry } from "./area-geometry";

/** What the window that covers a display shows; it is already clean. */
export interface AreaView {
  screen: AreaScreen;
  area: RecorderArea;
  /** Recorded pixels in a point. */
  pixelScale: number;
  presets: AreaPreset[];
  safeTop: number;
}

const PANEL_GAP = 12;
const CONTRACT = {
  wire: RECORDER_AREA_WIRE,
  smallest: RECORDER_AREA_MIN,
  gap: PANEL_GAP,
  barStrip: RECORDER_BAR_MARGIN + RECORDER_SETUP_HEIGHT + PANEL_GAP,
};

/**
 * Every move is worked out from the area and the point at the press, not from the previous move.
 * Clamping therefore doesn't add up, and Escape can put the starting area back.
 */
interface Drag {
  kind: "move" | "resize" | "draw";
  handle: string;
  from: { x: number; y: number };
  start: RecorderArea;
}

/** Runs as a text beside the document, so it may use nothing but its arguments. */
function areaSelector(
  ground: BridgeGround,
  { wire, smallest, gap, barStrip }: typeof CONTRACT,
  makeGeometry: typeof areaGeometry,
) {
  const SEND_MS = 50;
  // How long an unanswered report may hold off other areas; this is checked only when a new view
  // arrives.
  const ECHO_MS = 1000;
  const CLICK = 4;
  const FIELDS: AreaField[] = ["width", "height", "x", "y"];
  const geometry = makeGeometry(smallest, gap, barStrip);
  const find = <T extends HTMLElement = HTMLElement>(id: string) => document.getElementById(id) as T;
  // Serves as the form on the wire, as the value of a preset and for comparing areas, so the order
  // must stay: "100,200,640,480" is x, y, width, height.
  const textOf = ({ x, y, width, height }: RecorderArea) => [x, y, width, height].join(",");

  let view: AreaView | null = null;
  let area: RecorderArea | null = null;
  let drag: Drag | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** What was sent last and hasn't come back: until then older views move nothing. */
  let echo: { text: string; at: number } | null = null;

  const report = () => {
    // A report made at once takes the place of one that was still waiting.
    clearTimeout(timer);
    timer = undefined;
    if (!area) return;
    echo = { text: textOf(area), at: Date.now() };
    ground.send(wire.action, { area: echo.text });
  };
  const reportSoon = () => {
    // The first call sets the timer and later ones join it, so a drag sends at most once in 50 ms,
    // with the area as it is by then.
    timer ??= setTimeout(report, SEND_MS);
  };

  const paintPresets = ({ presets }: AreaView, current: string) => {
    const isKept = presets.some(({ value }) => value === current);
    const save = find("save");
    save.setAttribute("aria-pressed", String(isKept));
    save.title = isKept ? "Remove this saved size" : "Save this size";
    save.setAttribute("aria-label", save.title);
    const menu = find<HTMLSelectElement>("presets");
    const built = JSON.stringify(presets);
    // The options are rebuilt only when the list has changed, because painting also happens on
    // every move of a drag.
    if (menu.dataset.built !== built) {
      menu.dataset.built = built;
      const placeholder = new Option(presets.length ? "Saved sizes" : "No saved sizes", "");
      placeholder.disabled = true;
      menu.replaceChildren(placeholder, ...presets.map(({ value, label }) => new Option(label, value)));
    }
    menu.disabled = !presets.length;
    menu.value = isKept ? current : "";
  };

  const paint = () => {
    // A view can arrive before the document is parsed; wireUp paints it then.
    if (!view || !area || document.readyState === "loading") return;
    const { x, y, width, height } = area;
    Object.assign(find("frame").style, {
      left: `${x}px`,
      top: `${y}px`,
      width: `${width}px`,
      height: `${height}px`,
    });
    for (const name of FIELDS) {
      const field = find<HTMLInputElement>(name);
      // The focused field keeps what is being typed and is brought up to date when it loses focus.
      if (field !== document.activeElement) field.value = String(area[name]);
    }
    const pixels = geometry.areaPixels(area, view.pixelScale);
    const label = find("pixels");
    // Shown only when the film's size differs from the area's: 640 by 480 at a scale of 2 reads
    // "1280 × 960 px".
    label.hidden = pixels.width === width && pixels.height === height;
    label.textContent = label.hidden ? "" : `${pixels.width} × ${pixels.height} px`;
    paintPresets(view, textOf(area));
    const panel = find("panel");
    // Measured after the presets are painted, since they can change the panel's width. The
    // fallbacks serve while it has no layout.
    const size = { width: panel.offsetWidth || 320, height: panel.offsetHeight || 40 };
    const at = geometry.areaPanelAt(area, size, view.screen, view.safeTop);
    Object.assign(panel.style, { left: `${at.x}px`, top: `${at.y}px` });
  };

  const commit = (name: AreaField) => {
    const field = find<HTMLInputElement>(name);
    const value = geometry.parseAreaField(field.value);
    if (!view || !area) return;
    if (value !== null) area = geometry.typedArea(area, name, value, view.screen);
    // Shows the number that was really taken, which clamping may have changed. Text that is no
    // whole number gives way to the old value, and nothing is reported.
    field.value = String(area[name]);
    paint();
    if (value !== null) report();
  };

  const wireField = (name: AreaField) => {
    const field = find<HTMLInputElement>(name);
    field.addEventListener("change", () => commit(name));
    field.addEventListener("focus", () => field.select());
    field.addEventListener("blur", paint);
    field.addEventListener("keydown", (event) => {
      const steps = { ArrowUp: 1, ArrowDown: -1 }[event.key];
      if (event.key === "Enter") {
        commit(name);
        field.select();
      } else if (event.key === "Escape") field.blur();
      else if (steps && view && area) {
        const value = geometry.parseAreaField(field.value) ?? area[name];
        // With a step of 2, Shift and the up arrow add 20. Unreadable text counts from the area's
        // present value.
        field.value = String(value + steps * (view.screen.step ?? 1) * (event.shiftKey ? 10 : 1));
        commit(name);
      } else return;
      event.preventDefault();
      // Without this, Escape in a field would also reach the window's listener and close the
      // selector.
      event.stopPropagation();
    });
  };

  const press = (event: PointerEvent) => {
    const target = event.target as Element;
    if (event.button !== 0 || target.closest("#panel")) return;
    // A number that was just typed belongs to the area as it was before the press.
    (document.activeElement as HTMLElement | null)?.blur?.();
    if (!view || !area) return;
    const handle = target.closest<HTMLElement>("[data-handle]")?.dataset.handle ?? "";
    const from = { x: event.clientX, y: event.clientY };
    const kind = handle ? "resize" : target.closest("#frame") ? "move" : "draw";
    drag = { kind, handle, from, start: area };
    if (kind === "draw") area = geometry.drawArea(from, from, view.screen);
    document.documentElement.setPointerCapture(event.pointerId);
    event.preventDefault();
    paint();
  };
  const follow = (event: PointerEvent) => {
    if (!drag || !view) return;
    const { kind, handle, from, start } = drag;
    const [dx, dy] = [event.clientX - from.x, event.clientY - from.y];
    if (kind === "move") area = geometry.moveArea(start, dx, dy, view.screen);
    else if (kind === "resize") area = geometry.resizeArea(start, handle, dx, dy, view.screen);
    else area = geometry.drawArea(from, { x: event.clientX, y: event.clientY }, view.screen);
    paint();
    // An area being drawn may still be smaller than allowed, so it is reported only on release,
    // once clamped.
    if (kind !== "draw") reportSoon();
  };
  const release = () => {
    if (!drag || !view || !area) return;
    // Under 4 points both ways is a click, which brings back the area from before the press.
    const isClick = drag.kind === "draw" && area.width < CLICK && area.height < CLICK;
    area = isClick ? drag.start : geometry.clampArea(area, view.screen);
    drag = null;
    paint();
    report();
  };

  const wireUp = () => {
    for (const name of FIELDS) wireField(name);
    find("save").addEventListener("click", () => {
      if (!area || !view) return;
      const text = textOf(area);
      // The button toggles: a size already among the presets is deleted, any other is saved.
      const kind = view.presets.some(({ value }) => value === text) ? "delete" : "save";
      ground.send(wire.action, { preset: `${kind}:${text}` });
    });
    const menu = find<HTMLSelectElement>("presets");
    menu.addEventListener("change", () => {
      // A report still waiting would overwrite the chosen preset, and a pending echo would hold
      // off the area that comes with it.
      clearTimeout(timer);
      timer = undefined;
      echo = null;
      if (menu.value) ground.send(wire.action, { preset: `use:${menu.value}` });
      menu.blur();
    });
    addEventListener("pointerdown", press);
    addEventListener("pointermove", follow);
    addEventListener("pointerup", release);
    addEventListener("pointercancel", release);
    addEventListener("keydown", ({ key }) => {
      if (key !== "Escape") return;
      // Escape closes the selector only when nothing is being dragged. During a drag it restores
      // the starting area and reports it, since moves may already have been sent.
      if (!drag) return ground.send(wire.action, { close: true });
      area = drag.start;
      drag = null;
      paint();
      report();
    });
    paint();
  };

  ground.on(wire.state, (told) => {
    view = told as AreaView;
    if (echo && (textOf(view.area) === echo.text || Date.now() - echo.at > ECHO_MS)) echo = null;
    // The rest of the view, such as presets and scale, is taken even while its area is held off.
    if (!drag && !echo) area = view.area;
    paint();
  });
  if (document.readyState === "loading") addEventListener("DOMContentLoaded", wireUp);
  else wireUp();
}

export const AREA_SCRIPT = `(ground) => (${areaSelector})(ground, ${JSON.stringify(CONTRACT)}, ${areaGeometry})`;
