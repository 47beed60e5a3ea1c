import { getProjectEntry, openProjectDatabase, readRows } from "@engine/store";

/** Whether a project on this device shows a recording. One whose films alone have come doesn't. */
export async function hasRecordingArrived(projectId: string, takeId: string): Promise<boolean> {
  if (!(await getProjectEntry(projectId))) return false;
  const database = await openProjectDatabase(projectId);
  const { rows: assets } = await readRows(database, "assets");
  const films = assets.filter(({ velkRecording }) => velkRecording?.take === takeId);
  if (!films.length) return false;
  const { rows: layers } = await readRows(database, "entities");
  const text = JSON.stringify(layers);
  return films.every(({ id }) => text.includes(id));
}
