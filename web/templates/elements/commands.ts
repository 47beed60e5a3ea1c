import { type EditorWorld, entitySubtree, isLive, setComponent, stackingOrderOf } from "@engine/world/core";
import { loadFontsOf } from "./deferred-work";
import { EntityRenderHost } from "./host";
import { renderProject } from "./module";
import { rememberPageContent } from "./page-content";
import { compileProgram } from "./program";

function requireLive(world: EditorWorld, eid: number): void {
  if (!isLive(world, eid)) throw new Error(`There is no node ${eid}.`);
}

/** Makes one step of an edit that waits in between; when that fails, nothing of it stays. */
async function inOneStep<T>(world: EditorWorld, edit: () => Promise<T>): Promise<T> {
  const { history } = world;
  await history.whenFree();
  const before = history.newestSerial;
  try {
    const result = await edit();
    history.velkFoldSince(before);
    return result;
  } catch (error) {
    await history.whenFree();
    history.velkFoldSince(before);
    if (history.newestSerial !== before) {
      history.undo();
      history.dropRedoBranch();
    }
    throw error;
  }
}

/** Renders a program's elements once under a layer, or scenes on the canvas. They stay as any others. */
export async function insertProgramNodes(
  world: EditorWorld,
  { code, parentId = null, index }: { code: string; parentId?: number | null; index?: number },
): Promise<number[]> {
  if (parentId !== null) requireLive(world, parentId);
  const component = await compileProgram(code);
  const host = new EntityRenderHost(world, parentId);
  await inOneStep(world, async () => {
    if (parentId !== null) requireLive(world, parentId);
    let stop = () => {};
    try {
      world.history.transaction("Insert nodes", () => {
        stop = renderProject(component, host);
        if (index !== undefined && parentId !== null) putAt(world, parentId, host.rootEntities, index);
        host.drawSurfaces();
      });
      await host.commit();
    } finally {
      stop();
    }
  });
  rememberPageContent(world, code, host);
  const inserted = host.rootEntities;
  await loadFontsOf(
    world,
    inserted.flatMap((eid) => entitySubtree(world, eid)),
  );
  return inserted;
}

/** Counts from the rearmost child. */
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
      const host = new EntityRenderHost(world);
      await inOneStep(world, async () => {
        world.history.transaction("patching node", () => {
          const node = host.element(id);
          for (const [name, value] of Object.entries(props)) host.setProperty(node, name, value);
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
