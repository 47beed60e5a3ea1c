import { copiesOfProject } from "@cloud/sync";
import {
  countProjectContents,
  createProjectStore,
  type DocumentSnapshot,
  dropProjectDatabase,
} from "@document/store";
import { createEditorWorld, createInertStore, type EditorWorld } from "@document/world/core";
import { renderSceneThumbnailJpeg } from "@editor/canvas/scene-thumbnail";
import { createTurns } from "@ground/page";
import { removeAssetFiles } from "@picture/media/import";
import type { V1ImportPlan } from "../read/record";
import { createPuller, type ImportLibrary, uploadCopies } from "./media";
import { buildTemplatePlan } from "./plan";
// What texts and templates do in a world.
import "@cloud/media/fonts";
import "@editor/canvas/scene-renderer";
import "@canvas/run/parts";
import "@templates/programs";

/** Pixels between two templates. */
const PLAN_GAP = 240;
const SETTLE_ROUNDS = 40;

/** One template could not be built; the others may be without it. */
export class TemplateBuildError extends Error {
  override name = "TemplateBuildError";
  constructor(
    readonly index: number,
    override readonly cause: unknown,
  ) {
    super(`template ${index + 1} could not be built: ${cause}`);
  }
}

interface Wanted {
  projectId: string;
  userId: string;
  library: ImportLibrary;
  signal?: AbortSignal;
}

export interface BuiltProject {
  assets: EditorWorld["assets"];
  /** What lists show of it. */
  picture: Blob | null;
}

/** Forgets a project that never was whole, with its files. */
export async function discardProject(projectId: string): Promise<void> {
  await dropProjectDatabase(projectId);
  await removeAssetFiles(projectId);
}

/** Reads a project from this device until nothing of it changes any more. */
async function settleImportedWorld(
  world: EditorWorld,
  readLocal: () => Promise<DocumentSnapshot>,
): Promise<DocumentSnapshot> {
  let before = "";
  for (let round = 0; round < SETTLE_ROUNDS; round++) {
    await world.store.queue.drain();
    const snapshot = await readLocal();
    if (snapshot.sha256 === before) return snapshot;
    before = snapshot.sha256;
  }
  throw new Error(`document did not settle after ${SETTLE_ROUNDS} rounds`);
}

/** Says what would be missing on another device. */
function checkDocument({ document }: DocumentSnapshot, plans: number, pulled: ReadonlySet<string>): void {
  const { scenes } = countProjectContents(document);
  if (scenes < Math.max(1, plans))
    throw new Error(`settled document has ${scenes} scene(s) for ${plans} template(s)`);
  const found = new Map(document.assets.map((asset) => [asset.record.id, asset]));
  const lost = [...pulled].filter((id) => !found.has(id));
  if (lost.length) throw new Error(`pulled asset(s) ${lost.join(", ")} missing from the settled document`);
  const local = [...pulled].map((id) => found.get(id)!).filter(({ remote, gap }) => !remote || gap);
  if (local.length) {
    const told = local.map(({ record, gap }) => `${record.id} (${gap?.reason ?? "no-remote"})`).join(", ");
    throw new Error(`pulled asset(s) travelled without a valid cloud remote: ${told}`);
  }
  const odd = document.assets.filter(
    ({ record, inline, gap }) => !pulled.has(record.id) && (record.type !== "SCRIPT" || !inline || gap),
  );
  if (odd.length) {
    const told = odd.map(
      ({ record, gap }) => `${record.id} (${[record.type, gap?.reason].filter(Boolean).join(", ")})`,
    );
    throw new Error(`settled document carries unexpected or unreadable assets: ${told.join(", ")}`);
  }
}

/**
 * Builds a project on this device in which the templates stand side by side, beside whatever the page shows. Its files
 * are in the account already.
 */
export async function buildDocument(
  plans: readonly V1ImportPlan[],
  { projectId, userId, library, signal }: Wanted,
): Promise<BuiltProject> {
  if (!plans.length) throw new Error("buildDocument called with no plans");
  await discardProject(projectId);
  const audio = new OfflineAudioContext(1, 1, 44_100) as unknown as AudioContext;
  const { queue } = createProjectStore(projectId);
  // Without a stored view it opens with all of it in sight.
  const { worldState } = createInertStore();
  const world = createEditorWorld(projectId, audio, { db: queue.db, queue, worldState });
  // Nobody watches it: nothing in it needs to be drawn.
  world.mode = "offline-video";
  const { assets } = world;
  const files = createPuller(world, signal);
  const giveTurn = createTurns();
  try {
    let x = 0;
    let first: number | undefined;
    for (const [index, plan] of plans.entries()) {
      await giveTurn();
      signal?.throwIfAborted();
      try {
        const frame = await buildTemplatePlan({ world, plan, library, files, signal }, { x, y: 0 });
        first ??= frame;
      } catch (error) {
        signal?.throwIfAborted();
        throw new TemplateBuildError(index, error);
      }
      x += plan.frame.width + PLAN_GAP;
    }
    const copies = copiesOfProject(projectId, userId, { signal, made: { name: "", assets } });
    let snapshot = await settleImportedWorld(world, copies.readLocal);
    if (await uploadCopies(world, snapshot, library, signal)) snapshot = await copies.readLocal();
    checkDocument(snapshot, plans.length, files.pulled);
    const middle = Math.floor((world.components.Computed.end[first!] ?? 0) / 2);
    const picture = await renderSceneThumbnailJpeg(world, first!, middle).catch(() => null);
    return { assets, picture };
  } finally {
    queue.close();
  }
}
