import { listMediaOfProject, openProjectDatabase, readRows } from "@engine/store";

/** Whether a project on this device shows a recording. One whose films alone have come doesn't. */
export async function hasRecordingArrived(projectId: string, takeId: string): Promise<boolean> {
  const assets = await listMediaOfProject(projectId);
  const films = [...assets.values()].filter(({ velkRecording }) => velkRecording?.take === takeId);
  if (!films.length) return false;
  const { rows: layers } = await readRows(await openProjectDatabase(projectId), "entities");
  const text = JSON.stringify(layers);
  return films.every(({ id }) => text.includes(id));
}
