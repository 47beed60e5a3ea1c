import { type DocumentAsset, isSameJson } from "@document/store";
import type { EntityRow } from "@document/world/rows";
import { sha256Hex } from "@ground/basics";
import { programIdOf } from "@picture/media/import/script";
import { FAMILIES } from "@templates/families/index";
import {
  componentOf,
  generateTemplateProgram,
  parseTemplateHeader,
  settingsIn,
  type TemplateHeader,
} from "@templates/programs/text";

// The settings of templates are merged like those of any layer. Versions that an earlier application saved have them in
// the programs of the templates alone, and whoever still has one open reads nothing else.

const programOf = ({ MountScript }: EntityRow) =>
  (MountScript as { scriptAssetId?: string } | undefined)?.scriptAssetId ?? "";

const settingsOf = ({ Template }: EntityRow) =>
  Template as (ReturnType<typeof componentOf> & { program: string }) | undefined;

function readPrograms(assets: readonly DocumentAsset[]) {
  const texts = new Map(assets.map(({ record, inline }) => [record.id, inline?.text]));
  return (id: string): TemplateHeader | null => parseTemplateHeader(texts.get(id) ?? "");
}

/** Gives templates the settings that only their programs tell. */
export function readSettings(rows: readonly EntityRow[], assets: readonly DocumentAsset[]): EntityRow[] {
  const read = readPrograms(assets);
  return rows.map((row) => {
    const program = programOf(row);
    if (!program || settingsOf(row)?.program === program) return row;
    const template = read(program);
    return template ? { ...row, Template: { ...componentOf(template), program } } : row;
  });
}

/** Has the program of each template say what the merge made of its settings. Answers the new ones. */
export async function writePrograms(
  merged: EntityRow[],
  sides: readonly (readonly EntityRow[])[],
  assets: readonly DocumentAsset[],
): Promise<DocumentAsset[]> {
  const read = readPrograms(assets);
  const added = new Map<string, DocumentAsset>();
  const hadSettings = new Set(
    sides.flatMap((side) => side.flatMap((row) => (row.Template ? row.velkEntityId! : []))),
  );
  for (const [at, row] of merged.entries()) {
    const { Template, ...properties } = row;
    const settings = settingsOf(row);
    const before = programOf(row);
    const said = read(before);
    const former = assets.find((asset) => asset.record.id === before);
    const family = FAMILIES.get(settings?.family ?? "");
    if (!settings || !said || !former || !family) continue;
    const { family: template, name } = settings;
    const { params, images } = settingsIn(settings.params);
    const text = generateTemplateProgram(
      { ...said, template, name, params, images },
      {
        key: (properties.Key as string | undefined) ?? "",
        loopSec: family.loopSec(params),
        startFrames: properties.Delay as number | undefined,
      },
    );
    const { version: _then, ...content } = said;
    const { version: _now, ...next } = parseTemplateHeader(text)!;
    let program = before;
    if (!isSameJson(content, next)) {
      const digest = await sha256Hex(text);
      const hash = `script:${digest}`;
      const known = assets.find((asset) => asset.record.hash === hash);
      program = known?.record.id ?? programIdOf(digest);
      const { size: _size, ...file } = former.record;
      const size = new TextEncoder().encode(text).length;
      const own = { ...file, id: program, hash, name: `${program}.js`, size };
      added.set(program, known ?? { record: own, inline: { text } });
    }
    // Nobody but the merge may have needed the settings.
    merged[at] = {
      ...properties,
      MountScript: { ...(properties.MountScript as object), scriptAssetId: program },
      ...(hadSettings.has(row.velkEntityId!) && { Template: { ...settings, program } }),
    };
  }
  return [...added.values()];
}
