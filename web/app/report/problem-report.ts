/*
 * Builds the diagnostic report and sends it or saves it. buildProblemReport gathers environment,
 * project, console lines, action trail and screenshot; for a download it adds the document whole,
 * for sending attachDocument puts it in plain, compressed or as a note on why it is missing.
 * fitProblemReport then cuts the JSON towards the budget, and that text goes through
 * sendProblemReport with the person's description. downloadProblemReport applies no budget. A
 * document or picture that can't be had becomes a note or null, so that the rest still gets
 * through.
 */
import { reportProblem } from "@contracts/reports";
import {
  countProjectContents,
  exportProjectDocument,
  listRemoteMappings,
  type ProjectDocument,
} from "@document/store";
import type { EditorWorld } from "@document/world/core";
import { downloadFile } from "@ground/desktop";
import { isDesktopApp, tellablePath } from "@ground/page";
import { BUILD } from "@ground/settings";
import { ask, type StudioApiError } from "@service/studio";
import { actionTrailLines } from "./action-trail";
import { consoleTail } from "./console-tail";

/** Characters that the receiving service takes. */
const REPORT_BUDGET = 900_000;
/**
 * Up to this length the document stays readable JSON if the room allows it; a longer one is
 * compressed.
 */
const INLINE_DOCUMENT = 200_000;
/** Room for the few fields that are only known at the end. */
const MARGIN = 200;
const PRODUCTS = ["studio", "stock", "orvel", "production"];
const PICTURE = { width: 720, quality: 0.72, background: "#171717" };

/** Who reports. */
export interface ReportSender {
  userId: string;
}

/**
 * The document is here in one of three ways: as document, as documentGzip with its encoding and
 * original length, or as a documentNote telling why it is missing. Without a world there is none
 * of them.
 */
export interface DiagnosticReport {
  app: "velk-studio";
  reportVersion: 2;
  createdAt: string;
  buildSha: string;
  desktop: boolean;
  user: { isAuthenticated: boolean; userId: string | null };
  env: ReturnType<typeof describeEnvironment>;
  path: string;
  project: ({ id: string } & ReturnType<typeof countProjectContents>) | null;
  document: ProjectDocument | null;
  documentNote: string | null;
  documentGzip?: string;
  documentEncoding?: "gzip+base64";
  documentChars?: number;
  consoleTail: readonly string[];
  actionTrail: readonly string[];
  screenshot: string | null;
  screenshotNote?: string;
}

function describeGraphics(): { supported: boolean; renderer: string | null } {
  const context = document.createElement("canvas").getContext("webgl2");
  if (!context) return { supported: false, renderer: null };
  const names = context.getExtension("WEBGL_debug_renderer_info");
  const renderer = names ? String(context.getParameter(names.UNMASKED_RENDERER_WEBGL)) : null;
  // Browsers keep only a limited number of WebGL contexts alive and may drop an older one for a
  // new one, so this one is given back at once.
  context.getExtension("WEBGL_lose_context")?.loseContext();
  return { supported: true, renderer };
}

const describeEnvironment = () => ({
  userAgent: navigator.userAgent,
  language: navigator.language,
  devicePixelRatio,
  screen: { width: screen.width, height: screen.height },
  viewport: { width: innerWidth, height: innerHeight },
  webgl: describeGraphics(),
});

async function takePicture(source: HTMLCanvasElement | null): Promise<string | null> {
  if (!source?.width) return null;
  try {
    // Only ever shrinks: 1440 by 900 gives 0.5 and so 720 by 450, while 600 wide stays 600.
    const scale = Math.min(1, PICTURE.width / source.width);
    const canvas = document.createElement("canvas");
    canvas.width = Math.max(1, Math.round(source.width * scale));
    // A very wide, flat source could otherwise round to a height of 0.
    canvas.height = Math.max(1, Math.round(source.height * scale));
    const context = canvas.getContext("2d");
    if (!context) return null;
    // JPEG has no transparency, so see-through parts get this colour instead of black.
    context.fillStyle = PICTURE.background;
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.drawImage(source, 0, 0, canvas.width, canvas.height);
    return canvas.toDataURL("image/jpeg", PICTURE.quality);
  } catch {
    return null;
  }
}

async function gzipBase64(text: string): Promise<string | null> {
  if (typeof CompressionStream !== "function") return null;
  const packed = new Blob([text]).stream().pipeThrough(new CompressionStream("gzip"));
  const bytes = new Uint8Array(await new Response(packed).arrayBuffer());
  let binary = "";
  // Spreading all bytes into one call could exceed the engine's limit on arguments, hence chunks
  // of 32,768.
  for (let at = 0; at < bytes.length; at += 32_768) {
    binary += String.fromCharCode(...bytes.subarray(at, at + 32_768));
  }
  return btoa(binary);
}

/** Puts the document into the room that the rest leaves; else says why it is missing. */
async function attachDocument(
  report: DiagnosticReport,
  document: ProjectDocument,
): Promise<DiagnosticReport> {
  const text = JSON.stringify(document);
  // With 100,000 characters in the rest, 900,000 - 100,000 - 200 leaves 799,800. A rest over the
  // budget leaves 0, not a negative number.
  const room = Math.max(0, REPORT_BUDGET - JSON.stringify(report).length - MARGIN);
  if (text.length <= Math.min(INLINE_DOCUMENT, room)) return { ...report, document };
  const packed = await gzipBase64(text);
  const omitted = (why: string) => ({
    ...report,
    documentNote: `project file omitted (${text.length} chars, ${why})`,
  });
  if (packed === null) return omitted("and this browser cannot compress it");
  // Base64 needs no escaping in JSON, so its length is what it takes up there.
  if (packed.length > room) return omitted(`${packed.length} compressed > ${room} left in the report`);
  return { ...report, documentGzip: packed, documentEncoding: "gzip+base64", documentChars: text.length };
}

/** What helps to understand a problem. Holds no media files. */
export async function buildProblemReport(
  world: EditorWorld | null,
  userId: string | null,
  mode: "send" | "download",
): Promise<DiagnosticReport> {
  let document: ProjectDocument | null = null;
  let documentNote: string | null = null;
  if (world) {
    try {
      const { projectId, assets } = world;
      // Failing to list the mappings doesn't stop the export; it goes on with none.
      const remotes = await listRemoteMappings(projectId).catch(() => new Map());
      ({ document } = await exportProjectDocument({ projectId, assets: [...assets.values()], remotes }));
    } catch (error) {
      // A failed export costs only the document and the project counts; its message takes their
      // place.
      documentNote = error instanceof Error ? error.message : String(error);
    }
  }
  const report: DiagnosticReport = {
    app: "velk-studio",
    reportVersion: 2,
    createdAt: new Date().toISOString(),
    buildSha: BUILD.commit,
    desktop: isDesktopApp(),
    user: { isAuthenticated: userId !== null, userId },
    env: describeEnvironment(),
    path: tellablePath(location.pathname + location.search + location.hash),
    project: world && document && { id: world.projectId, ...countProjectContents(document) },
    document: null,
    documentNote,
    consoleTail: [...consoleTail()],
    actionTrail: actionTrailLines(),
    screenshot: await takePicture(world?.canvas ?? null),
  };
  if (!document) return report;
  return mode === "download" ? { ...report, document } : attachDocument(report, document);
}

/** The report as JSON of at most `budget` characters, where leaving things out can achieve that. */
export function fitProblemReport(report: DiagnosticReport, budget = REPORT_BUDGET): string {
  let text = JSON.stringify(report);
  // Replaces report and text together, so each later check measures what is left. The caller's
  // object stays as it was.
  const shorten = (change: Partial<DiagnosticReport>) => {
    report = { ...report, ...change };
    text = JSON.stringify(report);
  };
  if (text.length > budget && (report.document || report.documentGzip)) {
    // For a compressed document this is the length before compression.
    const length = report.documentChars ?? JSON.stringify(report.document).length;
    shorten({
      document: null,
      documentGzip: undefined,
      documentEncoding: undefined,
      documentChars: undefined,
      documentNote: `project file omitted (report over ${budget} chars, file ${length} chars)`,
    });
  }
  if (text.length > budget && report.screenshot) {
    shorten({ screenshot: null, screenshotNote: "screenshot omitted (report too large)" });
  }
  // Both lists shrink step by step, keeping the newest lines, and stop at the first size that
  // fits.
  for (const kept of [20, 5, 0]) {
    if (text.length <= budget) break;
    // slice(-kept) would return the whole list for 0; counting from the length gives an empty one.
    const last = (lines: readonly string[]) => lines.slice(lines.length - Math.min(kept, lines.length));
    shorten({ consoleTail: last(report.consoleTail), actionTrail: last(report.actionTrail) });
  }
  return text;
}

/** Saves the whole report, with the project's document, as a file. */
export async function downloadProblemReport(
  world: EditorWorld | null,
  userId: string | null,
  message = "",
): Promise<void> {
  const report = await buildProblemReport(world, userId, "download");
  // An empty message spreads to nothing, so the file then has no message field.
  const text = JSON.stringify({ ...(message && { message }), ...report }, null, 2);
  // Colons aren't allowed in file names everywhere; 19 characters keep the time down to the
  // second.
  const name = `velk-report-${report.createdAt.replace(/[:.]/g, "-").slice(0, 19)}.json`;
  await downloadFile(new Blob([text], { type: "application/json" }), name);
}

/** Hands a description with its report to the service. Rejects with a sentence for the person. */
export async function sendProblemReport(
  sender: ReportSender,
  message: string,
  diagnostic: string,
): Promise<void> {
  // A hash like "#/studio/x?y" counts as "/studio/x"; without a hash the pathname is taken.
  const path = tellablePath(location.hash.slice(1).split("?")[0] || location.pathname);
  const product = PRODUCTS.find((name) => path.startsWith(`/${name}`)) ?? "general";
  const body = { kind: "problem" as const, message: message.trim(), diagnostic, path, product };
  // A lost sign-in is told by its kind, the other cases by their HTTP status.
  await ask(reportProblem, { body, ownerId: sender.userId }).catch(({ kind, status }: StudioApiError) => {
    if (kind === "unauthenticated") throw new Error("Please sign in again to send a report.");
    if (status === 429) throw new Error("That’s plenty for now — thank you! Try again in a bit.");
    if (status === 503) throw new Error("Nobody reads reports here yet. You can keep it as a file.");
    throw new Error("Couldn’t send right now. Please try again.");
  });
}
