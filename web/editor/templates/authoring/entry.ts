import { copySubtree } from "@canvas/offline/copy";
import { getEntityPixelSize } from "@document/commands";
import { boundsAtRest } from "@document/transforms";
import { type EditorWorld, parentOf, sceneAround } from "@document/world/core";
import type { EntityRow } from "@document/world/rows";
import type { TemplateParams } from "@document/world/templates";
import { notices } from "@ground/page";
import { CATALOGUE } from "@templates/catalogue";
import { REEL_FAMILY } from "@templates/catalogue/arrivals";
import type { ReelParams } from "@templates/catalogue/arrived-reel";
import { DOCK_PLACE_KEY, fitParams } from "@templates/catalogue/fit";
import { FAMILIES } from "@templates/families/index";
import { shownParams, shownTemplate, withBackdrop } from "@templates/programs";
import { TEMPLATE_CODEGEN_VERSION } from "@templates/programs/version";
import { isTypeReel } from "@templates/reels/resize";
import type { PresetEntry } from "./service";

const nameOf = (world: EditorWorld, host: number) => world.components.Name[host]?.trim() || "New preset";

/** The name as it stands in addresses and file names. */
export function presetSlug(name: string): string {
  const plain = name.normalize("NFKD").replace(/[\u0300-\u036f]/g, "");
  const slug = plain.toLowerCase().replace(/[^a-z\d]+/g, "-");
  const letters = slug.replace(/^-+|-+$/g, "");
  // Names in other scripts have none of these letters.
  const own = letters || `t-${[...name].map((letter) => letter.codePointAt(0)!.toString(36)).join("")}`;
  return own.slice(0, 80).replace(/-+$/, "");
}

/** One that is called like a template of the application takes its place. */
export const presetSlugOf = (world: EditorWorld, host: number): string =>
  presetSlug(`${isTypeReel(world, host) ? `${REEL_FAMILY} ` : ""}${nameOf(world, host)}`);

/** The settings of a template with its keyframes, and with what lies behind it. */
export function presetParamsFor(world: EditorWorld, host: number): TemplateParams {
  const shown = shownParams(world, host);
  const params = withBackdrop(world, host, shown);
  const isUsual = !params.fadeGradient && params.fadeBg === (shown.fadeBg ?? "#000000");
  return isUsual ? shown : params;
}

/** The layers of a reel without its pictures and templates, which belong to this project. */
function describeReel(world: EditorWorld, frame: number): ReelParams {
  const { Computed } = world.components;
  const { rows } = copySubtree(world, frame);
  const left = new Set<number>();
  for (const row of rows) {
    const isOwn = row.AssetId !== undefined || row.MountScript !== undefined;
    if (isOwn || (row.ChildOf !== undefined && left.has(row.ChildOf))) left.add(row.eid);
  }
  const kept = rows.filter(({ eid }) => !left.has(eid)).map(({ Key: _, ...row }) => row as EntityRow);
  return {
    ...{ root: frame, rows: kept },
    seconds: ((Computed.end[frame] ?? 0) - (Computed.start[frame] ?? 0)) / world.frameRate,
    still: (Computed.localTime[frame] ?? 0) / world.frameRate,
  };
}

function wholeSize(world: EditorWorld, entity: number) {
  const { width, height } = getEntityPixelSize(world, entity);
  return { width: Math.round(width), height: Math.round(height) };
}

/** A template or type reel of this project, as a preset that everybody can place. */
export async function describePreset(world: EditorWorld, host: number): Promise<PresetEntry> {
  const name = nameOf(world, host);
  const entry = {
    ...{ slug: presetSlugOf(world, host), name, thumb: "", thumbDur: 0 },
    frame: wholeSize(world, host),
    minCodegen: TEMPLATE_CODEGEN_VERSION,
  };
  if (isTypeReel(world, host)) {
    const beside = CATALOGUE.find(({ frame, slug }) => frame && slug.startsWith(REEL_FAMILY))?.key;
    return { ...entry, family: REEL_FAMILY, beside, params: describeReel(world, host) };
  }
  const family = FAMILIES.get(shownTemplate(world, host)?.template ?? "");
  if (!family) throw new Error("This template can’t be shown, so it can’t be saved.");
  const contents = await family.load();
  const params = fitParams(family, contents, presetParamsFor(world, host));
  // Phones stand with phones, and prints with prints.
  const like = contents.presets.find((preset) => preset.params.device === params.device);
  const beside = CATALOGUE.find((listed) => listed.family === family && listed.slug === like?.slug)?.key;
  const around = family.bringsFrame?.(params) ? sceneAround(world, parentOf(world, host)) : null;
  if (around === null) return { ...entry, family: family.id, beside, params };
  // Such a template is only a part of its frame, though a group may lie between them.
  const [own, frame] = [boundsAtRest(world, host), boundsAtRest(world, around)];
  const place = { x: own.minX - frame.minX, y: own.minY - frame.minY, ...entry.frame };
  return {
    ...{ ...entry, family: family.id, beside },
    frame: wholeSize(world, around),
    params: { ...params, [DOCK_PLACE_KEY]: place },
  };
}

/** For a preset that is to come with the next release. */
export async function copyPresetEntry(world: EditorWorld, host: number): Promise<void> {
  const { family, slug, name, thumb, thumbDur, frame, params } = await describePreset(world, host);
  const text = JSON.stringify({ slug, name, thumb, thumbDur, frame, params }, null, 2);
  try {
    await navigator.clipboard.writeText(text);
    const where = `Paste it into the list of presets of ${family}, and check that no other template has the slug ${slug}.`;
    notices.success("Preset entry copied", where);
  } catch {
    console.info(text);
    notices.error("Couldn’t reach the clipboard", "Copy it from the console instead.");
  }
}
