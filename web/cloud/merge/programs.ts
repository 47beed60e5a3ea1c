import { sha256Hex } from "@engine/basics";
import type { DocumentAsset, EntityRecord, EntityRecords } from "@engine/store";

import { type Fields, mergeSettings } from "@engine/store/shared";

import { generateTemplateProgram, parseTemplateHeader, type TemplateHeader } from "@templates/programs/text";
import { FAMILIES } from "@templates/registry/families";

/** A version of the project: its layers, and the media with their texts. */
export interface Version {
  records: EntityRecords;
  assets: readonly DocumentAsset[];
}

function mergeTemplates(
  base: TemplateHeader,
  preferred: TemplateHeader,
  other: TemplateHeader,
): TemplateHeader {
  const { params, images, ...rest } = mergeSettings(
    base as unknown as Fields,
    preferred as unknown as Fields,
    other as unknown as Fields,
  ) as unknown as TemplateHeader;
  return { ...rest, params, images };
}

const programOf = (record: EntityRecord | undefined) =>
  (record?.properties.MountScript as { scriptAssetId?: string } | undefined)?.scriptAssetId ?? "";

/** Ids of media are as long as those that the application makes up; this one is the same on every device. */
const idFrom = (hash: string) =>
  btoa(
    String.fromCharCode(
      ...hash
        .slice(0, 32)
        .match(/../g)!
        .map((byte) => Number.parseInt(byte, 16)),
    ),
  )
    .replaceAll("+", "-")
    .replaceAll("/", "_")
    .slice(0, 21);

/**
 * Merges the settings of templates that both sides changed. Each of them is a program of its own; the merged one is a
 * new one, which the answer holds.
 */
export async function mergePrograms(
  merged: Map<string, EntityRecord>,
  [base, preferred, other]: readonly [Version, Version, Version],
): Promise<DocumentAsset[]> {
  const added: DocumentAsset[] = [];
  for (const record of [...merged.values()]) {
    if (!programOf(record)) continue;
    const found = [base, preferred, other].map(({ records, assets }) => {
      const id = programOf(records.get(record.id));
      const asset = assets.find((one) => one.record.id === id);
      return { id, asset, template: asset?.inline ? parseTemplateHeader(asset.inline.text) : null };
    });
    const [before, here, there] = found as [(typeof found)[0], (typeof found)[0], (typeof found)[0]];
    if (new Set(found.map(({ id }) => id)).size < 3) continue;
    if (!before.template || !here.template || !there.template || !here.asset) continue;
    const family = FAMILIES.get(here.template.template);
    if (!family || found.some(({ template }) => template?.template !== family.id)) continue;
    const template = mergeTemplates(before.template, here.template, there.template);
    const { Key, Delay, MountScript } = record.properties;
    const text = generateTemplateProgram(template, {
      key: (Key as string | undefined) ?? "",
      loopSec: family.loopSec(template.params),
      startFrames: Delay as number | undefined,
    });
    const digest = await sha256Hex(text);
    const hash = `script:${digest}`;
    const known = [...preferred.assets, ...other.assets, ...added].find(
      (asset) => asset.record.hash === hash,
    );
    const id = known?.record.id ?? idFrom(digest);
    if (!known || !added.includes(known)) {
      const { size, ...file } = here.asset.record;
      const own = { ...file, id, hash, name: `${id}.js`, size: new TextEncoder().encode(text).length };
      added.push(known ?? { record: own, inline: { text } });
    }
    const properties = {
      ...record.properties,
      MountScript: { ...(MountScript as object), scriptAssetId: id },
    };
    merged.set(record.id, { ...record, properties });
  }
  return added;
}
