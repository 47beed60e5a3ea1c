import { deleteEntity, type EditorWorld, isLive } from "@engine/world/core";
import { EntityRenderHost, type MadeBefore } from "./host";
import { renderProject } from "./module";
import { compileProgram } from "./program";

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

const MOST_PROGRAMS = 50;
const storageKey = (projectId: string) => `velk.page-programs.${projectId}`;

function readPrograms(projectId: string): Remembered[] {
  try {
    const programs: Partial<Remembered>[] = JSON.parse(localStorage.getItem(storageKey(projectId)) ?? "[]");
    return programs.filter((program): program is Remembered => Array.isArray(program.nodes));
  } catch {
    return [];
  }
}

/** A program that has been rendered. */
export interface Rendered {
  code: string;
  host: EntityRenderHost;
  stop(): void;
}

/** Notes a program for when the project is opened again. One that made nothing but layers leaves all behind. */
export function rememberProgram(world: EditorWorld, { code, host }: Rendered, isRunning: boolean): void {
  if (!isRunning && !host.hosted.length) return;
  const nodes = host.made.map((eid) => world.durableIds.get(eid) ?? "");
  const programs = [...readPrograms(world.projectId), { code, nodes, isRunning }].slice(-MOST_PROGRAMS);
  try {
    localStorage.setItem(storageKey(world.projectId), JSON.stringify(programs));
  } catch (error) {
    console.warn("[velk] this program will be gone when the project is opened again", error);
  }
}

/** Ends a program whose layers stay. Its page content goes with the project. */
export function leave(world: EditorWorld, { host, stop }: Rendered): void {
  stop();
  const { hosted } = host;
  if (!hosted.length) return;
  const disposeAll = () => {
    for (const { source } of hosted) source.dispose();
  };
  // Copies of the layers show the same content.
  world.running.add({ advance: () => {}, runIn: async () => {}, stop: disposeAll });
}

/** Lets a program go on with the world's time, here and in films. */
export function keepRunning(world: EditorWorld, { code, host, stop }: Rendered): void {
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
      if (!before.some((eid) => typeof eid === "number")) return;
      copy.history.untrack(() => {
        for (const eid of host.madeLater) if (copies.has(eid)) deleteEntity(copy, copies.get(eid)!);
      });
      await runAgain(copy, { code, before, isRunning: true, frameRate });
    },
    stop(): void {
      world.running.delete(program);
      stop();
      for (const { source } of host.hosted) source.dispose();
    },
  };
  world.running.add(program);
}

/** Runs a program over the layers that it has made before. Those stay as they are until something new happens in it. */
async function runAgain(
  world: EditorWorld,
  program: { code: string; before: MadeBefore; isRunning: boolean; frameRate: number },
): Promise<void> {
  const { code, before, isRunning, frameRate } = program;
  const component = await compileProgram(code);
  const host = new EntityRenderHost(world, { before, frameRate });
  const stop = renderProject(component, host);
  try {
    world.history.untrack(() => host.settle());
    host.drawSurfaces();
    await host.commit();
  } catch (error) {
    stop();
    throw error;
  }
  (isRunning ? keepRunning : leave)(world, { code, host, stop });
}

/** Has the programs of an opened project run again. */
export async function resumePrograms(world: EditorWorld): Promise<void> {
  for (const { code, nodes, isRunning } of readPrograms(world.projectId)) {
    const living = new Map([...world.durableIds].map(([eid, id]) => [id, eid]));
    const before = nodes.map((id) => {
      const eid = living.get(id);
      return eid !== undefined && isLive(world, eid) ? eid : null;
    });
    if (before.every((eid) => eid === null)) continue;
    const { frameRate } = world;
    await runAgain(world, { code, before, isRunning, frameRate }).catch((error) =>
      console.error("[velk] a program could not go on", error),
    );
  }
}
