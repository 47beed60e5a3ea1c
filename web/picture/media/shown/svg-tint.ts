import { type AssetRecord, readAssetFile } from "@document/sources";
import type { EditorWorld } from "@document/world/core";
import { normalizeCssColor } from "@ground/page/css-colour";
import { assetOf } from "./slots";

export interface SvgTint {
  /** Drawn in one colour, so that another can take its place. */
  tintable: boolean;
  /** Whether it shows a colour that it was given, as some do that are no longer offered one. */
  isShown: boolean;
  color: string;
}

const BLACK = "#000000";
const CLEAR = "rgba(0, 0, 0, 0)";
const NOT_TINTABLE: SvgTint = { tintable: false, isShown: false, color: BLACK };
const MAX_BYTES = 2_000_000;
const SHAPES = new Set(["path", "rect", "circle", "ellipse", "polygon", "polyline", "text"]);
/** They tell what is seen of others. Their own colours never are. */
const STENCILS = "clipPath, mask";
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
  const painted = paintedColors(await file.text());
  if (!painted || painted.named.size > 1) return NOT_TINTABLE;
  const [color = BLACK] = painted.named;
  return { tintable: color === BLACK || !painted.hasUnnamed, isShown: true, color };
}

/** The colours that a drawing names, and whether others in it are black; null when it paints with more than plain colours. */
function paintedColors(svg: string): { named: Set<string>; hasUnnamed: boolean } | null {
  const page = new DOMParser().parseFromString(svg, "image/svg+xml");
  if (
    page.querySelector("parsererror, image, linearGradient, radialGradient, pattern, foreignObject, filter")
  ) {
    return null;
  }
  const named = new Set<string>();
  let hasUnnamed = false;
  const note = (value: string | null) => {
    const text = (value ?? "").trim().toLowerCase();
    const color = text === "currentcolor" ? BLACK : normalizeCssColor(text);
    if (color && color !== CLEAR) named.add(color);
  };
  const declarations = /(?:^|[\s;{])(?:fill|stroke|color|stop-color)\s*:\s*([^;}!]+)/gi;
  const hasRules = page.querySelector("style") !== null;
  for (const element of page.querySelectorAll("*")) {
    if (element.closest(STENCILS)) continue;
    note(element.getAttribute("fill"));
    note(element.getAttribute("stroke"));
    const styles = element.tagName === "style" ? element.textContent : element.getAttribute("style");
    for (const [, value] of (styles ?? "").matchAll(declarations)) note(value!);
    if (SHAPES.has(element.tagName) && !isFillTold(element, hasRules)) hasUnnamed = true;
  }
  return { named, hasUnnamed };
}

/** Whether a shape's fill is named anywhere. Without that it is black. */
function isFillTold(shape: Element, hasRules: boolean): boolean {
  for (let at: Element | null = shape; at; at = at.parentElement) {
    if (at.hasAttribute("fill") || /(^|[\s;])fill\s*:/i.test(at.getAttribute("style") ?? "")) return true;
    // Others bring a fill to what is drawn there, and rules to whom they name.
    if (at.tagName === "defs" || at.tagName === "symbol") return true;
    if (hasRules && (at.hasAttribute("class") || at.hasAttribute("id"))) return true;
  }
  return false;
}
