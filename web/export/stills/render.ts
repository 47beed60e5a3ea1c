import { createImageEncoder, UnseenError } from "@canvas/offline";
import { ChildOf, type EditorWorld, noneOf, PaintKind, queryEntities } from "@document/world/core";
import { type StillImageSettings, stillFormatHasAlpha, stillFormatHasQuality } from "@export/settings";
import { stillFormatMime } from "@export/targets";
import { isScene, velkStillFrameOf } from "./members";

export interface RenderedStill {
  blob: Blob;
  width: number;
  height: number;
}

/** A scene's own fills that can be seen. */
function backgroundLayersOf(world: EditorWorld, scene: number): number[] {
  const { Computed, Deleted, Hidden, Paint, Stroke } = world.components;
  return queryEntities(world, [Paint, noneOf(Deleted, Hidden, Stroke), ChildOf(scene)]).filter(
    (fill) => (Computed.opacity[fill] ?? 1) > 0,
  );
}

export const hasBackgroundFills = (world: EditorWorld, scene: number): boolean =>
  backgroundLayersOf(world, scene).length > 0;

/** The colour that shows where a format without transparency would have nothing. */
function sceneMatteColor(world: EditorWorld, scene: number): string {
  const { Color, Computed, Paint } = world.components;
  const opacityOf = (fill: number) => Computed.opacity[fill] ?? 1;
  const [fill] = backgroundLayersOf(world, scene)
    .filter((layer) => Paint[layer] === PaintKind.SOLID)
    .sort((a, b) => opacityOf(b) - opacityOf(a));
  const colour = (fill === undefined ? undefined : Color[fill]) ?? 0xffffff;
  return `#${colour.toString(16).padStart(6, "0").toUpperCase()}`;
}

/** Such as a layer that grows out of nothing, with the playhead where it begins. */
const NOTHING_SEEN = "Nothing of it can be seen at this moment. Move the playhead, then try again.";

/** A picture of a scene or layer, as the canvas shows it now or at a frame of its own, at a scale or a height in pixels. */
export async function renderStill(
  world: EditorWorld,
  eid: number,
  settings: StillImageSettings,
  { frame, ...size }: { resolution?: number; scale?: number; frame?: number },
): Promise<RenderedStill> {
  const { format, quality, transparent } = settings;
  const hasAlpha = stillFormatHasAlpha(format);
  const isWhole = isScene(world, eid);
  const encoder = await createImageEncoder(world, {
    eid,
    frames: [frame ?? velkStillFrameOf(world, eid)],
    ...size,
    type: stillFormatMime(format),
    quality: stillFormatHasQuality(format) ? quality / 100 : undefined,
    matte: hasAlpha ? undefined : isWhole ? sceneMatteColor(world, eid) : "#FFFFFF",
    omitRootFills: hasAlpha && isWhole && transparent && hasBackgroundFills(world, eid),
    blob: true,
    strictMedia: true,
  }).catch((error) => {
    throw error instanceof UnseenError ? new Error(NOTHING_SEEN) : error;
  });
  const result = await encoder.render();
  if (result.type === "canceled") throw new Error("The export was canceled");
  if (result.type === "error") throw result.error;
  const [image] = result.data;
  if (!image?.blob) throw new Error("The renderer returned no image");
  return { blob: image.blob, width: image.width!, height: image.height! };
}
