import { openTakeDirectory, readFile, takeFiles } from "./directory";
import { deleteTake } from "./files";
import { holdsOnlyCountdown } from "./recover";
import { listTakes, type TakeRecord } from "./take-record";
import { readTakeCamera } from "./writer";

async function hasFilm({ id }: TakeRecord): Promise<boolean> {
  const directory = await openTakeDirectory();
  const film = await readFile(directory, takeFiles.raw(id, "webm"));
  return !!(film ?? (await readFile(directory, takeFiles.chunk(id, 0))))?.size;
}

/**
 * The recordings of these people that never reached a project, and still can. Removes what is left of others.
 * `arrivedParts` looks into the project of one that was on its way when the application ended.
 */
export async function takesLeftBehind(
  ownerIds: readonly string[],
  arrivedParts: (projectId: string, takeId: string) => Promise<readonly ("screen" | "camera")[]>,
): Promise<TakeRecord[]> {
  const left: TakeRecord[] = [];
  for (const take of await listTakes()) {
    if (take.active || !ownerIds.includes(take.ownerId)) continue;
    const isOnItsWay = take.awaitingStudio && take.projectId !== undefined;
    const arrived = isOnItsWay ? await arrivedParts(take.projectId!, take.id).catch(() => []) : [];
    const lacksCamera =
      arrived.length > 0 && !arrived.includes("camera") && (await readTakeCamera(take.id)) !== null;
    const isOver =
      take.delivered ||
      (await holdsOnlyCountdown(take).catch(() => false)) ||
      (arrived.length > 0 && !lacksCamera);
    if (isOver) await deleteTake(take.id).catch(() => {});
    else if (lacksCamera) left.push({ ...take, lacksCamera });
    else if ((!take.complete || take.awaitingStudio || take.lacksCamera) && (await hasFilm(take)))
      left.push(take);
  }
  return left;
}
