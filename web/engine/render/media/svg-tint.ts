import { type AssetRecord, readAssetFile } from "@engine/media/source";
import type { EditorWorld } from "@engine/world/core";
import { assetOf } from "./slots";

export interface SvgTint {
  /** Drawn in one colour, so that another can take its place. */
  tintable: boolean;
  color: string;
}

const NOT_TINTABLE: SvgTint = { tintable: false, color: "#000000" };
const MAX_BYTES = 2_000_000;
const NO_PAINT = new Set(["", "none", "transparent", "inherit", "initial", "unset", "context-fill"]);
const tints = new WeakMap<AssetRecord, Promise<SvgTint>>();

/** Whether the picture of a fill is a drawing of one colour, and which. Never rejects. */
export const detectSvgTint = (world: EditorWorld, eid: number): Promise<SvgTint> =>
  svgTintOf(assetOf(world, eid));

export function svgTintOf(asset: AssetRecord | null | undefined): Promise<SvgTint> {
  if (asset?.mimeType !== "image/svg+xml") return Promise.resolve(NOT_TINTABLE);
  let tint = tints.get(asset);
  if (!tint) tints.set(asset, (tint = detect(asset).catch(() => NOT_TINTABLE)));
  return tint;
}

/** For an asset whose file can be read now. */
export const forgetSvgTint = (asset: AssetRecord | undefined): void => void (asset && tints.delete(asset));

async function detect(asset: AssetRecord): Promise<SvgTint> {
  const file = await readAssetFile(asset);
  if (file.size > MAX_BYTES) return NOT_TINTABLE;
  const colors = paintedColors(await file.text());
  return colors && colors.size <= 1 ? { tintable: true, color: [...colors][0] ?? "#000000" } : NOT_TINTABLE;
}

/** The colours that a drawing names; null when it paints with more than plain colours. */
function paintedColors(svg: string): Set<string> | null {
  const page = new DOMParser().parseFromString(svg, "image/svg+xml");
  if (
    page.querySelector("parsererror, image, linearGradient, radialGradient, pattern, foreignObject, filter")
  ) {
    return null;
  }
  const colors = new Set<string>();
  const note = (value: string | null) => {
    const color = (value ?? "").trim().toLowerCase();
    if (!NO_PAINT.has(color) && !color.startsWith("url("))
      colors.add(color === "currentcolor" ? "#000000" : color);
  };
  const declarations = /(?:^|[\s;{])(?:fill|stroke|color|stop-color)\s*:\s*([^;}!]+)/gi;
  for (const element of page.querySelectorAll("*")) {
    note(element.getAttribute("fill"));
    note(element.getAttribute("stroke"));
    const styles = element.tagName === "style" ? element.textContent : element.getAttribute("style");
    for (const [, value] of (styles ?? "").matchAll(declarations)) note(value!);
  }
  return colors;
}
