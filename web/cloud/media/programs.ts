import type { AssetRecord } from "@document/sources";
import {
  listMediaOfProject,
  openProjectDatabase,
  type ProjectDocument,
  programMatchesHash,
  readAssetText,
  TEXT_ASSETS,
} from "@document/store";
import { storeAssetFile } from "@picture/media/import/files";

/** Programs and transcripts whose files can't be read as they were written, by their ids. */
async function findBrokenPrograms(assets: Iterable<AssetRecord>): Promise<Map<string, AssetRecord>> {
  const carried = Array.from(assets).filter(({ type }) => TEXT_ASSETS.has(type));
  const texts = await Promise.all(carried.map(readAssetText));
  return new Map(carried.filter((_, at) => texts[at] === null).map((asset) => [asset.id, asset]));
}

async function rewriteProgramFile(projectId: string, asset: AssetRecord, text: string): Promise<void> {
  const content = new Blob([text], { type: asset.mimeType });
  const { handle } = await storeAssetFile(projectId, asset.id, asset.mimeType, content);
  // The record stays the same on every device; only the file is this one's.
  const { velkGap: _gap, ...whole } = asset;
  await (await openProjectDatabase(projectId)).put("assets", { ...whole, handle });
}

/**
 * Writes programs of templates and transcripts anew whose files this device lost or damaged. Each saved document carries
 * their texts; they are read one by one until nothing is missing.
 */
export async function restoreTemplatePrograms(
  projectId: string,
  savedDocuments: AsyncIterable<ProjectDocument>,
): Promise<void> {
  const broken = await findBrokenPrograms((await listMediaOfProject(projectId)).values());
  if (broken.size === 0) return;
  const count = broken.size;
  for await (const { assets } of savedDocuments) {
    for (const { record, inline } of assets) {
      const asset = broken.get(record.id);
      if (!asset || !inline || record.hash !== asset.hash) continue;
      if (!(await programMatchesHash(asset, inline.text))) continue;
      await rewriteProgramFile(projectId, asset, inline.text);
      broken.delete(asset.id);
    }
    if (broken.size === 0) break;
  }
  const lost =
    broken.size > 0 ? `, ${broken.size} with no intact copy (${[...broken.keys()].join(", ")})` : "";
  console.info(
    `[velk/cloud] ${projectId}: ${count - broken.size} template program(s) and transcript(s) restored from their saved copies${lost}`,
  );
}
