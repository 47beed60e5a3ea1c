/*
 * Puts the AI button on frame labels and keeps which frame's menu is open. The menu component
 * reads that state through openMenu and ends it through closeFrameMenu; a click on the button or
 * the command starts it. Both ways in depend on at least one running offer from offerFrameMenus.
 */
import { labelFrame, registerLabelChip } from "@canvas/hud";
import { registerCommands } from "@document/commands";
import {
  addTagRaw,
  detachEverywhere,
  type EditorWorld,
  type GestureEvent,
  isLive,
} from "@document/world/core";
import { createSignal } from "solid-js";

/** In pixels of the page. */
export interface PageBox {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** The frame whose menu is open, and where its button stands. */
const [openMenu, setOpenMenu] = createSignal<{ frame: number; box: PageBox } | null>(null);

export { openMenu };

const BUTTON_WIDTH = 20;
/** The press that closes a menu must not open it again, however long it lasts. */
const REOPEN_MS = 400;
/**
 * These values match no frame and no time, so the very first press can open a menu.
 */
let lastClosed = { frame: -1, at: Number.NEGATIVE_INFINITY };
/**
 * Set when the button is pressed and read when the click follows.
 */
let hasJustClosed = false;
/**
 * A count and not a flag, so that one offer can end while another still holds.
 */
let menus = 0;

/** The buttons are there while something answers them. */
export function offerFrameMenus(): () => void {
  menus++;
  // To be called once for each offer, as every call lowers the count.
  return () => {
    menus--;
    closeFrameMenu();
  };
}

export function closeFrameMenu(): void {
  const menu = openMenu();
  // Closing when nothing is open must not renew the time of the last real closing.
  if (menu) lastClosed = { frame: menu.frame, at: performance.now() };
  setOpenMenu(null);
}

function openFrameMenu(
  world: EditorWorld,
  frame: number,
  corners: readonly { x: number; y: number }[],
): void {
  const { left = 0, top = 0 } = world.canvas?.getBoundingClientRect() ?? {};
  // From canvas pixels to page pixels: at a resolution of 2, with the canvas 50 from the left, a
  // corner at 300 lands at 200.
  const xs = corners.map(({ x }) => left + x / world.resolution);
  const ys = corners.map(({ y }) => top + y / world.resolution);
  const [x, y] = [Math.min(...xs), Math.min(...ys)];
  setOpenMenu({ frame, box: { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y } });
}

function handleFrameAiButton(world: EditorWorld, { type, target }: GestureEvent): void {
  // "ai:12" gives 12; any other target gives NaN and is left alone.
  const frame = Number(target.kind === "hud" ? /^ai:(\d+)$/.exec(target.id)?.[1] : undefined);
  if (target.kind !== "hud" || Number.isNaN(frame)) return;
  const { Hovering } = world.components;
  if (type === "pointerenter") {
    detachEverywhere(world, Hovering, false);
    if (isLive(world, frame)) addTagRaw(world, frame, Hovering);
    world.cursor.update("pointer");
  } else if (type === "pointerleave") {
    detachEverywhere(world, Hovering, false);
    world.cursor.update("default");
  } else if (type === "pointerdown") {
    // Decided at the press, since the menu may close on that very press. Closed at 1000 ms,
    // pressed at 1005 and released at 1900, it stays closed.
    hasJustClosed = lastClosed.frame === frame && performance.now() - lastClosed.at < REOPEN_MS;
  } else if (type === "click") {
    if (openMenu()?.frame === frame) closeFrameMenu();
    else if (!hasJustClosed) openFrameMenu(world, frame, target.quad);
  }
}

/** The large star of the sparkle that stands for AI everywhere, and its small one. */
const SPARKLE = new Path2D(
  "M10.5 3.75c.6 5.63 2.62 7.65 8.25 8.25-5.63.6-7.65 2.62-8.25 8.25C9.9 14.62 7.88 12.6 2.25 12c5.63-.6 7.65-2.62 8.25-8.25zM18.75 2.25v4.5M16.5 4.5H21",
);

registerLabelChip({
  id: "ai",
  width: BUTTON_WIDTH,
  isShown: () => menus > 0,
  draw(context) {
    context.translate(3, 1);
    // The star is drawn on a grid of 24 and shrinks to 14 pixels, which leaves 3 on either side of
    // the button's 20.
    context.scale(14 / 24, 14 / 24);
    context.lineWidth = 2;
    context.lineCap = context.lineJoin = "round";
    context.stroke(SPARKLE);
  },
  callback: handleFrameAiButton,
});

registerCommands([
  {
    name: "frame-ai",
    label: "Ask AI about this scene…",
    // Also ensures that perform finds a scene, which it takes for granted.
    enabled: ({ selection }) => menus > 0 && selection.scene !== null,
    perform(world) {
      const frame = world.selection.scene!;
      // A single point, the right end of the label, so the menu's box has no width or height.
      const { x, y, width } = labelFrame(world, frame);
      // Once the menu that asked for it has closed.
      setTimeout(() => openFrameMenu(world, frame, [{ x: x + width * world.resolution, y }]));
    },
  },
]);
