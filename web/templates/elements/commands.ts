import {
  createOwnSteps,
  deleteEntity,
  detachComponent,
  type EditorWorld,
  entitySubtree,
  isLive,
  recordExchange,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { loadFontsOf } from "./deferred-work";
import { assetOfSource } from "./generate";
import { EntityRenderHost } from "./host";
import { renderProject } from "./module";
import { compileProgram } from "./program";
import { checkTransitions } from "./properties";
import { keepRunning, leave, nameProgram, rememberProgram } from "./running";
import { shareContent } from "./shared-content";

function requireLive(world: EditorWorld, eid: number): void {
  if (!isLive(world, eid)) throw new Error(`There is no node ${eid}.`);
}

/** Makes one step of an edit that waits in between; when that fails, nothing of it stays. */
async function inOneStep(
  { history }: EditorWorld,
  edit: (change: (work: () => void) => Promise<void>) => Promise<void>,
): Promise<void> {
  const own = createOwnSteps(history);
  const change = async (work: () => void) => {
    await history.whenFree();
    const before = history.newestSerial;
    history.transaction("Commit document", work);
    if (history.newestSerial !== before) own.join(history.newestSerial);
  };
  try {
    await edit(change);
  } catch (error) {
    await history.whenFree();
    if (own.takeBack()) throw error;
    throw new Error(`${(error as Error).message} Some of it was changed before, as undo tells.`);
  }
}

export interface ProgramToInsert {
  code: string;
  /** Without it the program makes scenes, which stand on the canvas. */
  parentId?: number | null;
  /** Counts from the rearmost child. */
  index?: number;
  /** It goes on changing what it made. Otherwise that stays as any other layer. */
  isRunning?: boolean;
}

/**
 * Renders a program's elements. What has to be loaded or made for them may take minutes: all becomes one step in the end,
 * whatever the person does meanwhile.
 */
export async function insertProgramNodes(
  world: EditorWorld,
  { code, parentId = null, index, isRunning = false }: ProgramToInsert,
): Promise<number[]> {
  if (parentId !== null) requireLive(world, parentId);
  const component = await compileProgram(code);
  if (parentId !== null) requireLive(world, parentId);
  const { history } = world;
  const host = new EntityRenderHost(world, { stage: parentId });
  let stop = () => {};
  try {
    stop = renderProject(component, host);
    history.untrack(() => host.settle());
    host.drawings.drawSurfaces();
    await host.commit();
    await history.whenFree();
  } catch (error) {
    history.untrack(() => {
      for (const eid of host.made) deleteEntity(world, eid);
      for (const eid of host.tree.replaced) detachComponent(world, eid, world.components.Deleted);
    });
    stop();
    host.release();
    throw error;
  }
  const name = nameProgram(world, host);
  history.untrack(() => shareContent(world, name, host.drawings.hosted));
  const inserted = host.tree.rootEntities;
  const made = inserted.flatMap((eid) => entitySubtree(world, eid)).filter((eid) => isLive(world, eid));
  history.transaction("Insert nodes", () => {
    recordExchange(world, "Insert nodes", { made, gone: host.tree.replaced });
    if (index !== undefined && parentId !== null) putAt(world, parentId, inserted, index);
  });
  const rendered = { name, code, host, stop };
  rememberProgram(world, rendered, isRunning);
  (isRunning ? keepRunning : leave)(world, rendered);
  await loadFontsOf(world, made);
  return inserted;
}

function putAt(world: EditorWorld, parent: number, moved: readonly number[], index: number): void {
  const order = stackingOrderOf(world, parent).filter((eid) => !moved.includes(eid));
  order.splice(index, 0, ...moved);
  for (const [place, eid] of order.entries()) setComponent(world, eid, world.components.ItemIndex, place);
}

/** Properties as programs give them, for the node with the id. */
export type NodePatch = { id: number } & Record<string, unknown>;

/** Changes nodes one after the other, each in a step of its own; with an unknown one among them, none. */
export async function patchProgramNodes(
  world: EditorWorld,
  patches: readonly NodePatch[],
): Promise<{ id: number }[]> {
  for (const { id } of patches) requireLive(world, id);
  for (const { id, ...props } of patches) {
    try {
      // What it shows is loaded or made before: meanwhile the person goes on working.
      if (props.src !== undefined) await assetOfSource(world, props.src);
      await inOneStep(world, async (edit) => {
        const host = new EntityRenderHost(world, { edit });
        await edit(() => {
          const node = host.element(id);
          for (const [name, value] of Object.entries(props)) host.setProperty(node, name, value);
          if (props.transition) checkTransitions(world, [id]);
        });
        await host.commit();
      });
      await loadFontsOf(world, [id]);
    } catch (error) {
      throw new Error(`Entity ${id}: ${(error as Error).message}`);
    }
  }
  return patches.map(({ id }) => ({ id }));
}
