/*
 * Describes finished, failed and cancelled exports to the account of the signed-in user, and sets
 * the making of copies going. The record functions gather size, length, templates and outcome, and
 * all of them pass through sendExportRecord, which completes the record in the background and
 * sends it. The id in the answer then ties the copy to its record, made by the desktop process if
 * it accepts the job and by the page queue otherwise. Only a saved film can bring a copy.
 */
import { addExport, type ExportRecord } from "@contracts/exports";
import { getProjectName, isProjectId } from "@document/store";
import type { EditorWorld } from "@document/world/core";
import { factsOfFormat } from "@export/formats";
import { sceneFrameRange } from "@export/offline/range";
import { type ExportConfig, fitExportSize, type StillFormat, usesDeviceEncoder } from "@export/settings";
import { exportErrorMessage, sceneLabel } from "@export/status";
import type { FileTarget } from "@export/targets";
import { isDesktopApp } from "@ground/page";
import { BUILD } from "@ground/settings";
import { currentUser } from "@service/session";
import { ask } from "@service/studio";
import { copySourceOf, createExportCopyJob, type ExportCopyMaker } from "./copy";
import { queuePageExportCopy } from "./page-queue";
import { listExportTemplates, type UsedTemplate } from "./templates";

type ClientInfo = NonNullable<ExportRecord["client"]>;

export type ExportFacts = Pick<
  ExportRecord,
  "width" | "height" | "fps" | "durationSec" | "bytes" | "files"
> & {
  sceneName?: string;
  kind?: ExportRecord["kind"];
  format?: ExportRecord["format"];
};

const LONGEST_NAME = 120;
const LONGEST_ERROR = 500;

/**
 * Rounds to the given number of decimals: 29.97003 with 3 becomes 29.97, and 12.3456 with 2
 * becomes 12.35. Null, undefined, NaN and infinite values all become null.
 */
const numberOr = (value: number | null | undefined, digits = 0): number | null =>
  typeof value === "number" && Number.isFinite(value)
    ? Math.round(value * 10 ** digits) / 10 ** digits
    : null;

/**
 * Unknown facts are sent as null, not as guesses: a project id that isn't valid, a blank project
 * name, sizes that aren't finite. An empty scene name is left out altogether.
 */
export const buildExportRecord = (
  projectId: string,
  projectName: string,
  { sceneName, kind = "video", format = "mp4", width, height, fps, durationSec, bytes, files }: ExportFacts,
  isDesktop: boolean,
  version: string,
): ExportRecord => ({
  projectId: isProjectId(projectId) ? projectId : null,
  projectName: projectName.trim().slice(0, LONGEST_NAME) || null,
  ...(sceneName && { sceneName: sceneName.slice(0, LONGEST_NAME) }),
  kind,
  format,
  width: numberOr(width),
  height: numberOr(height),
  fps: numberOr(fps, 3),
  durationSec: numberOr(durationSec, 2),
  bytes,
  files,
  platform: isDesktop ? "desktop" : "web",
  version,
});

/** The graphics card by the name that it gives itself. */
function readGpuName(): string | null {
  // Answers null where WebGL or the extension is lacking, and also when asking throws, so the
  // record goes out without a name.
  try {
    const gl = document.createElement("canvas").getContext("webgl");
    const names = gl?.getExtension("WEBGL_debug_renderer_info");
    const name = names && gl?.getParameter(names.UNMASKED_RENDERER_WEBGL);
    // Gives the context back at once, because browsers allow only a limited number and the editor
    // may need them.
    gl?.getExtension("WEBGL_lose_context")?.loseContext();
    return typeof name === "string" && name ? name.slice(0, 200) : null;
  } catch {
    return null;
  }
}

/**
 * Fields that only some browsers have, hence optional; each is checked before it is used.
 */
type Device = Navigator & {
  deviceMemory?: number;
  userAgentData?: { getHighEntropyValues(hints: string[]): Promise<{ architecture?: string }> };
};

const isAmount = (value: unknown): value is number => Number.isFinite(value) && Number(value) > 0;

async function readClientInfo(): Promise<ClientInfo | null> {
  if (typeof document === "undefined") return null;
  const { hardwareConcurrency, deviceMemory, userAgentData } = navigator as Device;
  // Where userAgentData is missing the whole chain is skipped and told is undefined; a refusal
  // gives null. Both leave the architecture out.
  const told = await userAgentData?.getHighEntropyValues(["architecture"]).catch(() => null);
  const gpu = readGpuName();
  const info = {
    ...(gpu && { gpu }),
    ...(isAmount(hardwareConcurrency) && { cores: hardwareConcurrency }),
    ...(isAmount(deviceMemory) && { memGb: deviceMemory }),
    ...(told?.architecture && { arch: told.architecture }),
  };
  // Null instead of an empty object, so the record carries no client field at all.
  return Object.keys(info).length > 0 ? info : null;
}
/**
 * Holds the promise, not its result, so calls that overlap share one reading and the graphics card
 * is asked once per page.
 */
let clientInfo: Promise<ClientInfo | null> | undefined;
/** Of this device, as far as its browser tells. */
export const collectClientInfo = (): Promise<ClientInfo | null> => (clientInfo ??= readClientInfo());

/** Tells the account of an export, and has its copy made. Runs by itself: no export waits for it or fails by it. */
export function sendExportRecord(
  world: EditorWorld,
  facts: ExportFacts,
  copy: ExportCopyMaker | null,
  templates: Promise<readonly UsedTemplate[]>,
  extras: Pick<ExportRecord, "renderMs" | "status" | "error"> = {},
): void {
  // Read while the file is fresh, before a later export replaces it.
  void copy?.pin();
  // Taken before any waiting, so the record goes to the user who exported even if another signs in
  // meanwhile. Without a user nothing is sent.
  const ownerId = currentUser()?.id;
  if (!ownerId) return;
  const send = async () => {
    const { projectId } = world;
    const name = isProjectId(projectId) ? await getProjectName(projectId) : "";
    const client = await collectClientInfo();
    // A failed search for templates costs only the list, not the record.
    const used = await templates.catch(() => []);
    const record = {
      ...buildExportRecord(projectId, name, facts, isDesktopApp(), BUILD.version),
      ...(client && { client }),
      ...(used.length > 0 && { templates: used }),
      ...extras,
      copy: copy ? ("coming" as const) : ("none" as const),
    };
    const { id, copies } = await ask(addExport, { body: record, ownerId });
    // A copy needs a record to belong to: it goes on only if the answer has copies set and its id
    // is a whole number from 1 up.
    if (!copy || !copies || !Number.isSafeInteger(id) || id < 1) return;
    // A job without handoff yields undefined here, which leads to the page queue just like a
    // refusal.
    if (!(await copy.handoff?.(id))) queuePageExportCopy(id, copy);
  };
  send().catch((error) => console.info("The account wasn’t told of an export:", error));
}

/**
 * The length is counted at the world's own frame rate, whatever the film was exported with: 300
 * frames at 60 last 5 seconds, also in a film of 30 fps.
 */
function factsOf(
  world: EditorWorld,
  scene: number,
  config: ExportConfig,
): Omit<ExportFacts, "bytes" | "files"> {
  const { width, height } = world.components.Computed;
  const lines = config.video?.resolution ?? 1080;
  const size = fitExportSize(width[scene] ?? 0, height[scene] ?? 0, lines);
  // Falsy for a format without pictures and when no size could be fitted; width and height are
  // null then.
  const hasPicture = factsOfFormat(config.format).hasPicture && size;
  return {
    sceneName: sceneLabel(world, scene),
    format: config.format,
    width: hasPicture ? size.width : null,
    height: hasPicture ? size.height : null,
    fps: config.video?.fps ?? world.frameRate,
    durationSec: sceneFrameRange(world, scene).frames / world.frameRate,
  };
}

/** After a film was saved. */
export function recordVideoExport(
  world: EditorWorld,
  scene: number,
  config: ExportConfig,
  bytes: number | undefined,
  target: FileTarget,
  renderMs: number,
): void {
  // Formats for which usesDeviceEncoder answers false count as unreadable. They get no source, and
  // the record says "none" for the copy.
  const source = copySourceOf(target, !usesDeviceEncoder(config.format, config.video?.codec));
  sendExportRecord(
    world,
    { ...factsOf(world, scene, config), bytes: bytes ?? null, files: 1 },
    source && createExportCopyJob(source),
    listExportTemplates(world, [scene]),
    { renderMs },
  );
}

/** After one that failed or was cancelled. */
export function recordUnfinishedVideoExport(
  world: EditorWorld,
  scene: number,
  config: ExportConfig,
  status: "failed" | "canceled",
  error: unknown,
  renderMs: number,
): void {
  // Nothing was saved, so there is no copy and no size in bytes. An error text goes along with
  // "failed" alone; a cancelled export has none.
  sendExportRecord(
    world,
    { ...factsOf(world, scene, config), bytes: null, files: null },
    null,
    listExportTemplates(world, [scene]),
    {
      renderMs,
      status,
      ...(status === "failed" && { error: exportErrorMessage(error).slice(0, LONGEST_ERROR) }),
    },
  );
}

/** Pictures that were saved together, described by the first of them; null for those that failed. */
export interface SavedStills {
  width: number;
  height: number;
  bytes: number;
  files: number;
}

/**
 * Null for saved means that the export failed: the measures become null, and status and error are
 * added.
 */
export function recordStillExport(
  world: EditorWorld,
  entities: readonly number[],
  format: StillFormat,
  saved: SavedStills | null,
  renderMs: number,
  error?: unknown,
): void {
  const nothing = { width: null, height: null, bytes: null, files: null };
  const [only, ...others] = entities;
  // A name is given only for a single picture. Several together, or one without a name, end with
  // an empty string, which the record leaves out.
  const sceneName = others.length ? "" : (world.components.Name[only!] ?? "").trim();
  sendExportRecord(
    world,
    { sceneName, kind: "image", format, fps: null, durationSec: null, ...(saved ?? nothing) },
    null,
    listExportTemplates(world, entities),
    {
      renderMs,
      ...(!saved && { status: "failed", error: exportErrorMessage(error).slice(0, LONGEST_ERROR) }),
    },
  );
}
