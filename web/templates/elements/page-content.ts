import { createOfflineWorld } from "@engine/render/offline";
import {
  attachComponent,
  type EditorWorld,
  hasComponent,
  isLive,
  notePictureChange,
} from "@engine/world/core";
import { CanvasPaintSource } from "./canvas-paint";
import { EntityRenderHost } from "./host";
import { renderProject } from "./module";
import { compileProgram } from "./program";

/**
 * Elements of the page are no part of a project's document. This device remembers the programs that made them, outside
 * of all projects: text that comes along with a project never runs.
 */
type Source = EntityRenderHost["hosted"][number]["source"];

interface Remembered {
  code: string;
  /** The lasting ids of the paints that show them, in the order in which the program makes them. */
  paints: string[];
}

const MOST_PROGRAMS = 50;
const storageKey = (projectId: string) => `velk.page-programs.${projectId}`;

function readPrograms(projectId: string): Remembered[] {
  try {
    return JSON.parse(localStorage.getItem(storageKey(projectId)) ?? "[]");
  } catch {
    return [];
  }
}

/** The content of each paint of an open project, by the paint's lasting id. */
const shown = new WeakMap<EditorWorld, Map<string, Source>>();

/** Gives paints their content, also again after an undo has taken it along. */
function showContent(world: EditorWorld): void {
  const { HtmlHost, SurfaceHost } = world.components;
  const sources = shown.get(world);
  for (const [eid, id] of world.durableIds) {
    const source = sources?.get(id);
    const hosts = source instanceof CanvasPaintSource ? SurfaceHost : HtmlHost;
    if (!source || !isLive(world, eid) || hasComponent(world, eid, hosts)) continue;
    attachComponent(world, eid, hosts, false);
    hosts[eid] = source;
    notePictureChange();
  }
}

function keepContent(world: EditorWorld, id: string, source: Source): void {
  let sources = shown.get(world);
  if (!sources) {
    sources = new Map();
    shown.set(world, sources);
    world.history.velkOnReplayed(() => showContent(world));
  }
  sources.set(id, source);
}

/** Notes what a program has made of page content, for when the project is opened again. */
export function rememberPageContent(world: EditorWorld, code: string, host: EntityRenderHost): void {
  const { hosted } = host;
  if (!hosted.length) return;
  const paints = hosted.map(({ paint }) => world.durableIds.get(paint) ?? "");
  for (const [at, { source }] of hosted.entries()) keepContent(world, paints[at]!, source);
  const programs = [...readPrograms(world.projectId), { code, paints }].slice(-MOST_PROGRAMS);
  try {
    localStorage.setItem(storageKey(world.projectId), JSON.stringify(programs));
  } catch (error) {
    console.warn("[velk] page content will be gone when the project is opened again", error);
  }
}

/** Makes the page content of an opened project again. Its layers stay as they are. */
export async function restorePageContent(world: EditorWorld): Promise<void> {
  for (const { code, paints } of readPrograms(world.projectId)) {
    const living = new Set([...world.durableIds].flatMap(([eid, id]) => (isLive(world, eid) ? [id] : [])));
    if (!paints.some((id) => living.has(id) && !shown.get(world)?.has(id))) continue;
    try {
      const component = await compileProgram(code);
      // What else the program makes is there already.
      const { mode, frameRate } = world;
      const aside = createOfflineWorld(world, world.audio, { mode, frameRate });
      const host = new EntityRenderHost(aside, null, "aside");
      const stop = renderProject(component, host);
      host.drawSurfaces();
      stop();
      for (const [at, { source }] of host.hosted.entries()) {
        if (living.has(paints[at] ?? "")) keepContent(world, paints[at]!, source);
        else source.dispose();
      }
    } catch (error) {
      console.error("[velk] page content could not be made again", error);
    }
  }
  showContent(world);
}
