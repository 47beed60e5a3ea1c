import { storeAssetFile } from "@engine/media/import/files";
import {
  listMediaOfProject,
  openProjectDatabase,
  type ProjectDocument,
  programMatchesHash,
  readProgramText,
  TEXT_ASSETS,
} from "@engine/store";

/**
 * Writes programs of templates and transcripts anew whose files this device lost or damaged. Each saved document carries
 * their texts; they are read one by one until nothing is missing.
 */
export async function restoreTemplatePrograms(
  projectId: string,
  savedDocuments: AsyncIterable<ProjectDocument>,
): Promise<void> {
  const carried = [...(await listMediaOfProject(projectId)).values()].filter(({ type }) =>
    TEXT_ASSETS.has(type),
  );
  const texts = await Promise.all(carried.map(readProgramText));
  const broken = new Map(carried.filter((_, at) => texts[at] === null).map((asset) => [asset.id, asset]));
  if (broken.size === 0) return;
  const count = broken.size;
  for await (const { assets } of savedDocuments) {
    for (const { record, inline } of assets) {
      const asset = broken.get(record.id);
      if (!asset || !inline || record.hash !== asset.hash) continue;
      if (!(await programMatchesHash(asset, inline.text))) continue;
      const content = new Blob([inline.text], { type: asset.mimeType });
      const { handle } = await storeAssetFile(projectId, asset.id, asset.mimeType, content);
      // The record stays the same on every device; only the file is this one's.
      const { velkGap: _gap, ...whole } = asset;
      await (await openProjectDatabase(projectId)).put("assets", { ...whole, handle });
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
