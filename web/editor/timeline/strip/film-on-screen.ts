/*
 * Finds what the first image slot of a device template shows in the selected scene, be it a video,
 * an image or another scene, and writes the timing of that slot. contentOnTimeline does the
 * finding and keeps its last answer per world. setScreenVideoTiming takes such a record but uses
 * only its host, and reads the current params again when it edits.
 */
import { entityDisplayName, findEntityByKey, referencedFrameKey } from "@document/commands";
import type { AssetRecord } from "@document/sources";
import { type EditorWorld, hasComponent } from "@document/world/core";
import type { SlotTrim } from "@document/world/templates";
import { FAMILIES } from "@templates/families/index";
import { editTemplate, shownTemplate } from "@templates/programs";
import { readSlotTrims, writeSlotTrims } from "@templates/slots/edits";
import type { ScreenFilm } from "@templates/slots/screen-times";

/** What the device of the frame on the timeline shows. */
export interface ScreenContent extends ScreenFilm {
  host: number;
  name: string;
  kind: "video" | "image" | "scene";
  asset: AssetRecord | null;
  /**
   * Null for videos and images, and also for a scene whose key finds no entity. Such content keeps
   * the kind "scene" and the plain name "Scene".
   */
  scene: number | null;
}

const DEVICES = "mockup01";
/**
 * Keyed weakly, so an entry does not keep its world alive.
 */
const last = new WeakMap<EditorWorld, { state: readonly unknown[]; content: ScreenContent }>();

const secondsOf = (world: EditorWorld, eid: number) =>
  (world.components.Computed.duration[eid] ?? 0) / world.frameRate;

/** The same record until something about it changes. */
export function contentOnTimeline(world: EditorWorld): ScreenContent | null {
  const { scene: host } = world.selection;
  if (host === null || hasComponent(world, host, world.components.Deleted)) return null;
  const template = shownTemplate(world, host);
  const family = template?.template === DEVICES ? FAMILIES.get(DEVICES) : undefined;
  if (!template || !family) return null;
  const { params, images } = template;
  // A device with exactly one slot passes, and so does one with labelled slots, whatever their
  // number. From here on only the first image counts.
  if (family.slots?.(params) !== 1 && !family.slotLabels?.(params).length) return null;
  const [image = ""] = images;
  const key = referencedFrameKey(image);
  const scene = key === null ? null : findEntityByKey(world, key);
  const asset = world.assets.get(image) ?? null;
  const total = secondsOf(world, host);
  // Compared place by place with Object.is, so the order and length of this list must be the same
  // in each call. The last place is false when there is no scene.
  const state = [host, params, image, scene, asset, total, scene !== null && secondsOf(world, scene)];
  const known = last.get(world);
  if (known?.state.every((value, at) => Object.is(value, state[at]))) return known.content;

  const kind =
    key !== null ? "scene" : asset?.type === "VIDEO" ? "video" : asset?.type === "IMAGE" ? "image" : null;
  // A video without a length gives null. An image has length 0 here, and so takes the total below:
  // in a frame of 5 s its seconds are 5.
  const length = kind === "video" ? (asset?.duration ?? 0) : scene !== null ? secondsOf(world, scene) : 0;
  if (kind === null || (kind === "video" && !length)) return null;
  const content: ScreenContent = {
    host,
    kind,
    scene,
    asset,
    total,
    name: asset?.name ?? (scene === null ? "Scene" : entityDisplayName(world, scene)),
    seconds: length || total,
    trim: kind === "image" ? null : readSlotTrims(params, 1)[0],
  };
  last.set(world, { state, content });
  return content;
}

/**
 * The with call copies the trims and replaces the first, so those of the other images are kept. A
 * null trim is written in its place.
 */
export const setScreenVideoTiming = (
  world: EditorWorld,
  { host }: ScreenContent,
  trim: SlotTrim | null,
  label: string,
): boolean =>
  editTemplate(world, host, label, ({ params, images }) => ({
    params: writeSlotTrims(params, readSlotTrims(params, images.length).with(0, trim)),
  }));
