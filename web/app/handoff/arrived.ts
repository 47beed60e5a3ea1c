import type { AssetRecord } from "@document/sources";
import { listMediaOfProject, openProjectDatabase, readRows } from "@document/store";

type RecordingPart = NonNullable<AssetRecord["velkRecording"]>["part"];

/** What a project on this device shows of a recording; nothing while some of its films have come without their layer. */
export async function arrivedRecordingParts(projectId: string, takeId: string): Promise<RecordingPart[]> {
  const assets = await listMediaOfProject(projectId);
  const films = [...assets.values()].filter(({ velkRecording }) => velkRecording?.take === takeId);
  if (!films.length) return [];
  const { rows: layers } = await readRows(await openProjectDatabase(projectId), "entities");
  const text = JSON.stringify(layers);
  return films.every(({ id }) => text.includes(id)) ? films.map((film) => film.velkRecording!.part) : [];
}
