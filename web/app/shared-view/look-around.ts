import { enterFocus, exitFocus, focusedScene } from "@canvas/focus";
import { settleEdits } from "@canvas/gestures";
import { findTopHitRegion, parseHudRegionId } from "@canvas/input";
import { togglePlayback } from "@document/clips";
import { useLiveValue } from "@document/live";
import {
  activateScene,
  EditorTool,
  type EditorWorld,
  hasComponent,
  sceneOf,
  stackingOrderOf,
} from "@document/world/core";
import { createEffect, onCleanup, untrack } from "solid-js";

/** What presses do where the film is what one came for. */
export interface Watching {
  /** The open film was pressed. */
  onFilm(): void;
  /** The corners at a film's name were pressed. */
  onCorners(scene: number): void;
}

/**
 * What a press does that doesn't move the view: it opens a scene on the timeline, plays it, or shows it alone. Nothing of
 * that is an edit.
 */
function pressCanvas(world: EditorWorld, { clientX, clientY }: MouseEvent, watching?: Watching): void {
  const box = world.canvas?.getBoundingClientRect();
  if (!box) return;
  const region = findTopHitRegion(world, {
    clientX: (clientX - box.left) * world.resolution,
    clientY: (clientY - box.top) * world.resolution,
  });
  if (!region) return;
  const { target } = region;
  if (target.kind === "entity") {
    const pressed = sceneOf(world, target.id) ?? world.selection.scene;
    if (pressed === world.selection.scene) watching?.onFilm();
    else activateScene(world, pressed);
    return;
  }
  const played = parseHudRegionId(target.id, "play");
  const alone = parseHudRegionId(target.id, "focus");
  const scene = played ?? alone ?? parseHudRegionId(target.id, "label");
  if (scene === null) return;
  activateScene(world, scene);
  if (played !== null) togglePlayback(world, played);
  if (alone === null) return;
  if (watching) watching.onCorners(alone);
  else if (focusedScene(world) === alone) exitFocus(world);
  else enterFocus(world, alone);
}

/** Opens the first scene on the timeline where none is open: the film may come only after the page, from somebody else. */
function keepSceneOpen(world: EditorWorld): void {
  const { Scene } = world.components;
  const waiting = useLiveValue(
    () =>
      world.selection.scene === null
        ? (stackingOrderOf(world, null).find((eid) => hasComponent(world, eid, Scene)) ?? null)
        : null,
    null,
  );
  createEffect(() => {
    const scene = waiting();
    if (scene !== null) activateScene(world, scene);
  });
}

const STILL_PX = 3;

/**
 * Lets somebody look around on the canvas in `stage` who may change nothing, until the calling owner ends: each step in
 * the document is taken back then.
 */
export function lookAround(world: EditorWorld, stage: HTMLElement, watching?: Watching): void {
  const { selection, history } = world;
  // What somebody was typing until now would be taken back with its step.
  untrack(() => settleEdits(world));
  const tool = selection.tool;
  // With the hand, presses move the view and never meet a layer.
  selection.tool = EditorTool.HAND;
  history.lockWhile(() => true);
  keepSceneOpen(world);
  const listening = new AbortController();
  const { signal } = listening;
  let from = { x: 0, y: 0 };
  stage.addEventListener(
    "pointerdown",
    ({ clientX, clientY }) => {
      from = { x: clientX, y: clientY };
    },
    { signal },
  );
  stage.addEventListener(
    "click",
    (event) => {
      if (event.target !== world.canvas) return;
      if (Math.hypot(event.clientX - from.x, event.clientY - from.y) > STILL_PX) return;
      pressCanvas(world, event, watching);
    },
    { signal },
  );
  onCleanup(() => {
    listening.abort();
    selection.tool = tool;
    history.lockWhile(() => false);
  });
}
