import {
  attachComponent,
  ChildOf,
  type Component,
  type ComponentName,
  childrenInOrder,
  type EditorWorld,
  hasComponent,
  noneOf,
  PaintKind,
  parentOf,
  queryEntities,
  setComponent,
} from "../core";
import { frameReference, referencedFrameKey } from "./template-media";

/** What copying a template and bringing one up to date have in common: both build it anew. */

interface TemplateRecord {
  name: string;
  params: Record<string, unknown>;
  images: readonly string[];
  host?: "layer";
}

/** Running rebuilds of copied templates. */
const cloneJobs = new Set<Promise<unknown>>();

export function trackTemplateClone<T>(job: Promise<T>): Promise<T> {
  cloneJobs.add(job);
  const done = () => void cloneJobs.delete(job);
  job.then(done, done);
  return job;
}

/** Runs `work` once the rebuilds under way have settled: undo must not take back half of one. */
export function afterTemplateClones(work: () => void): void {
  if (cloneJobs.size) void Promise.allSettled(cloneJobs).then(work);
  else work();
}

export const copyPresetRecord = ({ name, params }: TemplateRecord) => ({
  slug: "copy",
  name,
  params,
  thumb: "",
  thumbDur: 0,
});

const imageParams = new Set(["storyAvatar", "postFace1Asset", "postFace2Asset", "postFace3Asset"]);
/** Parameters of templates that hold an image, besides the list of images. */
export const TEMPLATE_IMAGE_PARAMS: ReadonlySet<string> = imageParams;
export function registerTemplateImageParams(names: Iterable<string>): void {
  for (const name of names) imageParams.add(name);
}

/** The keys of the frames that a template shows. */
export const templateImageKeys = ({ images, params }: TemplateRecord): string[] =>
  [...images, ...[...imageParams].map((name) => params[name])].flatMap(
    (image) => referencedFrameKey(image) ?? [],
  );

/** The record with the frames it shows exchanged for others. */
export function remapTemplateImages<Header extends TemplateRecord>(
  header: Header,
  keys: ReadonlyMap<string, string>,
): Header {
  if (!keys.size) return header;
  const remap = <T>(image: T): T | string => {
    const mapped = keys.get(referencedFrameKey(image) ?? "");
    return mapped === undefined ? image : frameReference(mapped);
  };
  const params = { ...header.params };
  for (const name of imageParams) if (name in params) params[name] = remap(params[name]);
  return { ...header, params, images: header.images.map(remap) };
}

const childList =
  (name: "Paint" | "Shadow" | "Effect") =>
  (world: EditorWorld, layer: number): number[] => {
    const found = childrenInOrder(world, layer, [world.components[name] as Component]);
    const { Paint } = world.components;
    return name === "Paint" ? found.filter((fill) => Paint[fill] !== PaintKind.SURFACE) : found;
  };
export const fillsOf = childList("Paint");
export const shadowsOf = childList("Shadow");
export const effectsOf = childList("Effect");

/** Gives the fills of a rebuilt copy the opacity and visibility of the original's. */
export function copyFillState(world: EditorWorld, source: number, copy: number): void {
  const { Appearance, Hidden } = world.components;
  const copies = fillsOf(world, copy);
  for (const [at, fill] of fillsOf(world, source).entries()) {
    const own = copies[at];
    if (own === undefined) return;
    if (hasComponent(world, fill, Appearance)) {
      setComponent(world, own, Appearance, { opacity: Appearance.opacity[fill] ?? 1 });
    }
    if (hasComponent(world, fill, Hidden)) attachComponent(world, own, Hidden);
  }
}

/** The frame into which a copied template layer is rebuilt; null for the canvas itself. */
export function cloneTargetFrame(
  world: EditorWorld,
  source: number | null,
  copy: number,
  rebuilt: ReadonlyMap<number, number>,
): number | null {
  const frame = parentOf(world, copy) ?? (source === null ? null : parentOf(world, source));
  if (frame === null) return null;
  const replacement = parentOf(world, copy) === null ? undefined : rebuilt.get(frame);
  return replacement ?? (hasComponent(world, frame, world.components.Deleted) ? null : frame);
}

export function cloneHostKind(
  world: EditorWorld,
  item: { sourceEid: number | null; header: TemplateRecord },
): "layer" | "scene" {
  if (item.sourceEid === null) return item.header.host ?? "scene";
  return hasComponent(world, item.sourceEid, world.components.Scene) ? "scene" : "layer";
}

/** A frame's own settings, which stay when its template is built anew. */
export const FRAME_STATE_COMPONENTS = {
  tags: ["Hidden", "Expanded", "IsMask"],
  values: ["Name", "Rotation", "UniformScale", "CornerRadius", "Blur", "ClipHeight", "PlaybackRate"],
  records: [
    "ExportSettings",
    "Workarea",
    "Appearance",
    "Scale",
    "Skew",
    "Anchor",
    "Flip",
    "Effect",
    "Shadow",
    "Stroke",
    "MixedCornerRadius",
    "Constraint",
    "Playback",
    "LayoutGuides",
  ],
} as const satisfies Record<string, readonly ComponentName[]>;

/** What a person added to a template and would lose if it were built anew in its place. */
export const UPDATE_IN_PLACE_BLOCKERS = {
  hasOwnKeyframes(world: EditorWorld, eid: number): boolean {
    const { KeyframeTrack, Deleted } = world.components;
    return queryEntities(world, [KeyframeTrack, noneOf(Deleted), ChildOf(eid)]).some(
      (track) => !KeyframeTrack.property[track]?.startsWith("velk:"),
    );
  },
  hasNonSolidBackground(world: EditorWorld, eid: number): boolean {
    const fills = fillsOf(world, eid);
    return fills.length > 1 || fills.some((fill) => world.components.Paint[fill] !== PaintKind.SOLID);
  },
};

/** Resolves as soon as no button is held on the canvas. */
export async function waitForPointerRelease({ world }: { world: EditorWorld }): Promise<void> {
  while (world.pointer.state === "pressed") await new Promise(requestAnimationFrame);
}
