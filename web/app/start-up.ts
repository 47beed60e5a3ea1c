import { installPreferenceSync } from "@cloud/preferences";
import { desktopBridge } from "@ground/desktop";
import { loadPart, preferMemoryForCanvases } from "@ground/page";
import { ANALYTICS_URL } from "@ground/settings";
import { captureTeamInviteFromUrl, currentUser, serviceOrigin } from "@service/session";
import { listNotedProjects } from "@service/session/project-access";
import { installActionTrail } from "./report/action-trail";
import { installConsoleCapture } from "./report/console-tail";
import { installUserIdentification } from "./start/analytics";
import { watchDiskSpace } from "./start/disk-space";
import { installErrorReporter } from "./start/error-reporter";
import { installDailyPing } from "./start/install-ping";
import { installTemplateImport } from "./template-import/schedule";

const UPKEEP_AFTER_MS = 3000;

type PermissionQuery = (mode?: unknown) => Promise<PermissionState>;

/** A desktop application may ask for a file again without a click; a refusal means that a click is needed. */
function askForFilesAtOnce() {
  const handles = globalThis.FileSystemHandle?.prototype as unknown as Record<string, PermissionQuery>;
  const request = handles?.requestPermission;
  if (!request) return;
  handles.queryPermission = function (this: unknown, mode) {
    return request.call(this, mode).catch(() => "prompt" as const);
  };
}

function refuseStrayFiles(event: DragEvent) {
  const isFileField = event.target instanceof HTMLInputElement && event.target.type === "file";
  if (event.defaultPrevented || isFileField || !event.dataTransfer?.types.includes("Files")) return;
  event.preventDefault();
  event.dataTransfer.dropEffect = "none";
}

/** Errors of somebody with an account reach whoever runs the service that has it. Others stay on this device. */
const findErrorService = () => ANALYTICS_URL ?? (currentUser() && `${serviceOrigin()}/analytics`);

/** Waits until the page has drawn what the person came for. */
function startUpkeepLater() {
  setTimeout(async () => {
    const [{ startLocalUpkeep }, { startAccountSync }] = await loadPart(() =>
      Promise.all([import("@cloud/upkeep"), import("@cloud/sync")]),
    );
    startLocalUpkeep();
    startAccountSync();
    if (desktopBridge()) {
      (await import("@export/history/desktop-queue")).startCopyDrain();
      (await import("@ai/assistant/chat/host/deleted-projects")).deleteChatsWithProjects();
    }
    if (localStorage.getItem("savedColors") ?? localStorage.getItem("savedGradients")) {
      (await import("@cloud/preferences/legacy-colours")).importLegacySavedColours();
    }
  }, UPKEEP_AFTER_MS);
}

/** What a page needs before it draws anything. None of it may keep the page from starting. */
export function startPageServices(): void {
  const steps = [
    installTemplateImport,
    captureTeamInviteFromUrl,
    preferMemoryForCanvases,
    watchDiskSpace,
    installUserIdentification,
    installDailyPing,
    () => void listNotedProjects().catch((error) => console.error("[velk/start]", error)),
    installPreferenceSync,
    installConsoleCapture,
    installActionTrail,
    startUpkeepLater,
    () => installErrorReporter(findErrorService),
  ];
  for (const step of steps) {
    try {
      step();
    } catch (error) {
      console.warn("[velk/start]", error);
    }
  }
  // The editor's own menus take the right button; the browser's would cover them. They stay closed when the
  // event was stopped before it reached them, so this listens last.
  window.addEventListener("contextmenu", (event) => event.preventDefault());
  // The browser would open a file that is dropped where nothing takes it, in place of the page.
  for (const type of ["dragover", "drop"] as const) window.addEventListener(type, refuseStrayFiles);
  const desktop = desktopBridge();
  if (!desktop) return;
  document.documentElement.dataset.platform = desktop.platform;
  askForFilesAtOnce();
}
