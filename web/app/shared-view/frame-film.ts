import type { EditorEngine } from "@canvas/run";
import { boundsOfEntities } from "@document/camera";
import { type EditorWorld, hasComponent, stackingOrderOf } from "@document/world/core";
import { isPhoneBrowser } from "../root/device";

/** The name of a film stands above it. */
const PHONE_MARGINS = { above: 32, below: 12, beside: 12 };
const MARGINS = { above: 40, below: 24, beside: 24 };
const NO_MARGINS = { above: 0, below: 0, beside: 0 };

/** Whether the open film has the view for itself: a computer has room for all that stand on the canvas, a phone hasn't. */
export function showsOneFilm(world: EditorWorld): boolean {
  const { Scene } = world.components;
  const films = stackingOrderOf(world, null).filter((eid) => hasComponent(world, eid, Scene));
  return world.selection.scene !== null && (films.length === 1 || isPhoneBrowser());
}

/** Shows the film, or all of them, as large as there is room; a full screen shows the open one alone. */
export function frameFilm({ world, camera }: EditorEngine, isFullScreen = false): void {
  const { scene } = world.selection;
  const isAlone = scene !== null && (isFullScreen || showsOneFilm(world));
  const rect = boundsOfEntities(world, isAlone ? [scene] : stackingOrderOf(world, null));
  if (!rect) return;
  const margins = isFullScreen ? NO_MARGINS : isPhoneBrowser() ? PHONE_MARGINS : MARGINS;
  camera.centerRect(rect, { ...margins, largestZoom: Number.POSITIVE_INFINITY });
}
