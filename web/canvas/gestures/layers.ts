import { type GestureEvent, parseHudRegionId } from "@canvas/input";
import { playedFrames } from "@document/world/animation";
import {
  attachComponent,
  detachComponent,
  detachEverywhere,
  type EditorWorld,
  entityExists,
  hasComponent,
  notePictureChange,
} from "@document/world/core";
import { doubleClickLayer } from "./double-click";
import { handleMoveGesture } from "./move";
import { gestureServices } from "./rules";
import { clickToSelectOne, pickedLayer, pressLayer } from "./selection";

/** Presses on a layer: select it, then drag the selection. */
export function handleSelectGesture(world: EditorWorld, event: GestureEvent): void {
  const { target } = event;
  if (target.kind !== "entity") return;
  const layer = pickedLayer(world, target.id);
  if (event.type === "dragstart") pressLayer(world, layer, event);
  if (event.type === "dblclick") doubleClickLayer(world, target.id, event);
  else handleMoveGesture(world, event);
  if (event.type === "dragend" || event.type === "click") clickToSelectOne(world, layer, event);
  if (world.pointer.state === "lifted") world.cursor.update("default");
}

const labelEditors = new Set<(world: EditorWorld, eid: number) => void>();

/** Called to edit a scene's name where it stands. */
export function registerLabelEditor(edit: (world: EditorWorld, eid: number) => void): () => void {
  labelEditors.add(edit);
  return () => labelEditors.delete(edit);
}

/** Whoever points at what is drawn for an entity points at the entity. */
function followHover(world: EditorWorld, eid: number, { type }: GestureEvent): void {
  if (type !== "pointerenter" && type !== "pointerleave") return;
  const { Hovering } = world.components;
  detachEverywhere(world, Hovering, false);
  if (type === "pointerenter" && entityExists(world, eid)) attachComponent(world, eid, Hovering, false);
}

/** Presses on the name and the duration above a scene. */
export function handleChipGesture(world: EditorWorld, event: GestureEvent): void {
  const id = String(event.target.id);
  const eid = parseHudRegionId(id, "label") ?? parseHudRegionId(id, "duration");
  if (eid === null) return;
  followHover(world, eid, event);
  if (event.type === "dragstart") pressLayer(world, eid, event);
  if (event.type === "dblclick") {
    if (id.startsWith("label:")) for (const edit of labelEditors) edit(world, eid);
    return;
  }
  handleMoveGesture(world, event);
  if (event.type === "dragend" || event.type === "click") clickToSelectOne(world, eid, event);
}

/** The play buttons, the seek bar and the loudspeaker drawn on clips and scenes. */
export function handleTransportGesture(world: EditorWorld, event: GestureEvent): void {
  const id = String(event.target.id);
  const { Muted } = world.components;
  // The controls of a clip show only while it is pointed at: they must not go when the pointer reaches them.
  followHover(world, Number(id.split(":")[1]), event);
  const played = parseHudRegionId(id, "play") ?? parseHudRegionId(id, "clipplay");
  if (played !== null && event.type === "click") gestureServices.togglePlayback(world, played);
  const sounding = parseHudRegionId(id, "clipsound");
  if (sounding !== null && event.type === "click") {
    if (hasComponent(world, sounding, Muted)) detachComponent(world, sounding, Muted);
    else attachComponent(world, sounding, Muted);
  }
  const sought = parseHudRegionId(id, "clipseek");
  if (sought !== null && (event.type === "click" || event.type === "drag")) seekClip(world, sought, event);
  if (world.pointer.state === "lifted") world.cursor.update("default");
}

/** The pointer's place along the bar's upper edge is the place in the clip. Only computed times change. */
function seekClip(world: EditorWorld, eid: number, event: GestureEvent): void {
  if (event.target.kind !== "hud") return;
  const [from, to] = event.target.quad;
  const edge = { x: to.x - from.x, y: to.y - from.y };
  const length = edge.x ** 2 + edge.y ** 2;
  if (length === 0) return;
  const along = ((event.clientX - from.x) * edge.x + (event.clientY - from.y) * edge.y) / length;
  const { Computed } = world.components;
  const { start, end } = playedFrames(world, eid);
  const frame = start + Math.round(Math.min(1, Math.max(0, along)) * Math.max(0, end - start - 1));
  Computed.localTime[eid] = frame;
  Computed.localTimeInSeconds[eid] = frame / (world.frameRate || 30);
  notePictureChange();
}
