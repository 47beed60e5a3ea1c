import { deleteEntity, type EditorWorld, findLiving } from "@document/world/core";
import { notices } from "@ground/page";
import { nanoid } from "nanoid";
import { EntityRenderHost, type MadeBefore } from "./host";
import { renderProject } from "./module";
import { compileProgram } from "./program";
import { isContentShown, shareContent } from "./shared-content";

/**
 * Programs that go on running, and elements of the page, are no part of a project's document. This device remembers the
 * programs that made them, outside of all projects: text that comes along with a project never runs.
 */
interface Remembered {
  code: string;
  /** The lasting ids of what its elements have made, in their order. */
  nodes: string[];
  /** Whether it goes on, or only shows page content. */
  isRunning: boolean;
}

/** Of those whose layers are gone: who deletes them may take it back. */
const MOST_UNUSED = 50;
const storageKey = (projectId: string) => `velk.page-programs.${projectId}`;

function readPrograms(projectId: string): Remembered[] {
  try {
    const programs: Partial<Remembered>[] = JSON.parse(localStorage.getItem(storageKey(projectId)) ?? "[]");
    return programs.filter((program): program is Remembered => Array.isArray(program.nodes));
  } catch {
    return [];
  }
}

/** What a program's content is called in the project. */
export const nameProgram = (world: EditorWorld, { made }: EntityRenderHost): string =>
  world.durableIds.get(made[0] ?? -1) ?? nanoid();

/** A program that has been rendered. */
export interface Rendered {
  name: string;
  code: string;
  host: EntityRenderHost;
  stop(): void;
}

/** Notes a program for when the project is opened again. One that made nothing but layers leaves all behind. */
export function rememberProgram(world: EditorWorld, { code, host }: Rendered, isRunning: boolean): void {
  if (!isRunning && !host.drawings.hosted.length) return;
  const nodes = host.made.map((eid) => world.durableIds.get(eid) ?? "");
  const programs = [...readPrograms(world.projectId), { code, nodes, isRunning }];
  const find = findLiving(world);
  const unused = programs.filter((one) => !isNeeded(world, one, find));
  const store = (forgotten: readonly Remembered[]) => {
    const kept = programs.filter((one) => !forgotten.includes(one));
    localStorage.setItem(storageKey(world.projectId), JSON.stringify(kept));
  };
  try {
    store(unused.slice(0, -MOST_UNUSED));
  } catch {
    try {
      store(unused);
    } catch (error) {
      console.warn("[velk] a program could not be remembered", error);
      const { Name } = world.components;
      const name = host.tree.rootEntities.map((eid) => Name[eid]).find(Boolean) ?? "This layer";
      notices.warning(
        `“${name}” will be empty when the project is opened again`,
        "This device has no room to remember the program that draws it.",
      );
    }
  }
}

/** Whether something of it is still in the project, be it a copy. */
const isNeeded = (world: EditorWorld, { nodes }: Remembered, find: ReturnType<typeof findLiving>): boolean =>
  nodes.some((id) => find(id) !== null) || isContentShown(world, nodes[0] ?? "");

/** Ends a program whose layers stay. Its page content goes with the project. */
export function leave(world: EditorWorld, { host, stop }: Rendered): void {
  stop();
  if (!host.drawings.hosted.length) return;
  // Layers in films show the same content.
  world.running.add({ advance: () => {}, runIn: async () => {}, stop: () => host.release() });
}

/** Lets a program go on with the world's time, here and in films. */
export function keepRunning(world: EditorWorld, { name, code, host, stop }: Rendered): void {
  host.isRunning = true;
  const { frameRate } = world;
  const program = {
    advance(): void {
      try {
        host.advanceTicker();
      } catch (error) {
        // A film must not go on without it.
        if (world.mode !== "realtime") throw error;
        world.running.delete(program);
        console.error("[velk] a program has stopped", error);
      }
    },
    async runIn(copy: EditorWorld, copies: ReadonlyMap<number, number>): Promise<void> {
      const before = host.madeIn(copies);
      if (!before.some((eid) => typeof eid === "number") && !isContentShown(copy, name)) return;
      copy.history.untrack(() => {
        for (const eid of host.madeLater) if (copies.has(eid)) deleteEntity(copy, copies.get(eid)!);
      });
      await runAgain(copy, { name, code, before, isRunning: true, frameRate });
    },
    stop(): void {
      world.running.delete(program);
      stop();
      host.release();
    },
  };
  world.running.add(program);
}

/** Runs a program over the layers that it has made before. Those stay as they are until something new happens in it. */
async function runAgain(
  world: EditorWorld,
  program: { name: string; code: string; before: MadeBefore; isRunning: boolean; frameRate: number },
): Promise<void> {
  const { name, code, before, isRunning, frameRate } = program;
  const component = await compileProgram(code);
  const host = new EntityRenderHost(world, { before, frameRate });
  let stop = () => {};
  try {
    stop = renderProject(component, host);
    world.history.untrack(() => {
      host.settle();
      shareContent(world, name, host.drawings.hosted);
    });
    host.drawings.drawSurfaces();
    await host.commit();
  } catch (error) {
    // What it has drawn by then still shows.
    leave(world, { name, code, host, stop });
    throw error;
  }
  (isRunning ? keepRunning : leave)(world, { name, code, host, stop });
}

/** Has the programs of an opened project run again. */
export async function resumePrograms(world: EditorWorld): Promise<void> {
  for (const program of readPrograms(world.projectId)) {
    const find = findLiving(world);
    if (!isNeeded(world, program, find)) continue;
    const { code, nodes, isRunning } = program;
    const { frameRate } = world;
    const again = { name: nodes[0] ?? "", code, before: nodes.map(find), isRunning, frameRate };
    await runAgain(world, again).catch((error) => console.error("[velk] a program could not go on", error));
  }
}
