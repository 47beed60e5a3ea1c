import { AI_LINK_CHANNELS } from "./ai-link";
import { APP_UPDATE_CHANNELS } from "./app-update";
import { EXPORT_READBACK_CHANNELS } from "./export-readback";
import { RECORDER_CHANNELS } from "./recorder";
import { WINDOW_THEME_CHANNELS } from "./window-theme";

/** The wires between a tab's page and the desktop process; each carries its own kind of envelope. */
export const MAIN_WIRE = {
  REQUEST: "main:request",
  RESPONSE: "main:response",
  EVENT: "main:event",
} as const;

/** Hands the command-line client's port and token to the active tab, outside the envelopes. */
export const CLI_WIRE = { CONNECT: "cli:connect" } as const;

export interface MainRequestEnvelope {
  id: string;
  channel: string;
  data?: unknown;
}

export type MainResponseEnvelope =
  { id: string; ok: true; data?: unknown } | { id: string; ok: false; error: string };

export interface MainEventEnvelope {
  channel: string;
  data?: unknown;
}

/** What pages ask of the desktop process. */
const SHELL_REQUESTS = {
  APP_OPEN_EXTERNAL: "app:open-external",
  AUTH_GET_PENDING_CALLBACK: "auth:get-pending-callback",
  WINDOW_IS_FULLSCREEN: "window:is-fullscreen",
  WINDOW_CAPTURE: "window:capture",
  FILE_TRANSFER: "file:transfer",
  FILE_WRITE_OPEN: "file:write-open",
  FILE_WRITE_CHUNK: "file:write-chunk",
  FILE_WRITE_CLOSE: "file:write-close",
  FILE_WRITE_ABORT: "file:write-abort",
  COLLABORATION_FETCH: "collaboration:fetch",
  ORVEL_FETCH: "orvel:fetch",
  ORVEL_CANCEL: "orvel:cancel",
  ORVEL_DESKTOP_OPEN: "orvel-desktop:open",
  ORVEL_DESKTOP_AUTHORIZE: "orvel-desktop:authorize",
  ORVEL_DESKTOP_SYNC: "orvel-desktop:sync",
  ORVEL_DESKTOP_THEME: "orvel-desktop:theme",
  ORVEL_DESKTOP_DISPOSE: "orvel-desktop:dispose",
  ORVEL_DESKTOP_CLOSE: "orvel-desktop:close",
  ORVEL_DESKTOP_CLEAR_OWNER: "orvel-desktop:clear-owner",
  ORVEL_DESKTOP_LIBRARY_RESULT: "orvel-desktop:library-result",
  ORVEL_DESKTOP_LIBRARY_PACKET: "orvel-desktop:library-packet",
  ORVEL_PLATFORM_FETCH: "orvel:platform-fetch",
  ORVEL_PLATFORM_CANCEL: "orvel:platform-cancel",
  HEADLESS_GET_MODE: "headless:get-mode",
  LOGS_GET: "logs:get",
  TABS_STATE: "tabs:state",
  TABS_DID_PAINT: "tabs:did-paint",
  TABS_CREATE: "tabs:create",
  TABS_ACTIVATE: "tabs:activate",
  TABS_CLOSE: "tabs:close",
  TABS_MOVE: "tabs:move",
  TABS_UPDATE: "tabs:update",
  TABS_NAVIGATE: "tabs:navigate",
  TABS_LEAVE_RESULT: "tabs:leave-result",
  TABS_PREPARE_ALL: "tabs:prepare-all",
  EXPORT_SAVE_DIALOG: "velk:export-save-dialog",
  EXPORT_VIDEO_SAVE_DIALOG: "velk:export-video-save-dialog",
  EXPORT_FOLDER_DIALOG: "velk:export-folder-dialog",
  EXPORT_FREE_NAME: "velk:export-free-name",
  EXPORT_RELEASE_GRANT: "velk:export-release-grant",
  EXPORT_STATUS: "velk:export-status",
  EXPORT_REVEAL: "velk:export-reveal",
  PRORES_AVAILABLE: "velk:prores-available",
  PRORES_START: "velk:prores-start",
  PRORES_AUDIO_CHUNK: "velk:prores-audio-chunk",
  PRORES_FRAME: "velk:prores-frame",
  PRORES_FINISH: "velk:prores-finish",
  PRORES_ABORT: "velk:prores-abort",
  MEDIA_MAKE_PLAYABLE: "velk:make-playable",
} as const;

/** What the desktop process tells pages. */
const SHELL_EVENTS = {
  AUTH_CALLBACK: "auth:callback",
  WINDOW_FULLSCREEN_CHANGE: "window:fullscreen-change",
  HEADLESS_MODE: "headless:mode",
  TABS_CHANGED: "tabs:changed",
  TABS_PREPARE_LEAVE: "tabs:prepare-leave",
  TABS_NOTICE: "tabs:notice",
  TABS_FOCUS_TITLEBAR: "tabs:focus-titlebar",
  ORVEL_DESKTOP_STATE: "orvel-desktop:state",
  ORVEL_DESKTOP_NAVIGATE: "orvel-desktop:navigate",
  ORVEL_DESKTOP_THEME_CHANGED: "orvel-desktop:theme-changed",
  ORVEL_DESKTOP_LIBRARY_REQUEST: "orvel-desktop:library-request",
  ORVEL_DESKTOP_LIBRARY_CANCEL: "orvel-desktop:library-cancel",
  EXPORT_CANCEL: "velk:export-cancel",
} as const;

/** Every channel of the bridge. A request has one handler in the desktop process; an event only goes to pages. */
export const MAIN_CHANNELS = {
  ...RECORDER_CHANNELS,
  ...AI_LINK_CHANNELS,
  ...APP_UPDATE_CHANNELS,
  ...WINDOW_THEME_CHANNELS,
  ...EXPORT_READBACK_CHANNELS,
  ...SHELL_REQUESTS,
  ...SHELL_EVENTS,
} as const;

export type MainChannel = (typeof MAIN_CHANNELS)[keyof typeof MAIN_CHANNELS];

/** On these the desktop process tells pages something; on all others pages ask, and it has a handler for each. */
export const MAIN_EVENTS = [
  ...Object.values(SHELL_EVENTS),
  MAIN_CHANNELS.AI_LINK_CALL,
  MAIN_CHANNELS.AI_AGENT_PUSH,
  MAIN_CHANNELS.ORVEL_ORGANISE,
  MAIN_CHANNELS.APP_UPDATE_CHANGED,
  MAIN_CHANNELS.RECORDER_CURSOR,
  MAIN_CHANNELS.RECORDER_ACTION,
  MAIN_CHANNELS.RECORDER_NATIVE_ENDED,
  MAIN_CHANNELS.RECORDER_OPEN_REQUEST,
] as const;
export type MainEvent = (typeof MAIN_EVENTS)[number];
export type MainRequest = Exclude<MainChannel, MainEvent>;

/** What the bridge script gives to a tab's page as `window.desktop`; an ordinary browser has none. */
export interface DesktopBridge {
  /** The path of a file that the person chose; "" when it has none on disk. */
  getPathForFile(file: File): string;
  /** "darwin", "win32" or another system's own name. */
  platform: string;
  /** This page is a tab of the application's window. */
  tabs: boolean;
  send(wire: string, payload: unknown): void;
  /** Answers the function that stops listening. */
  on(wire: string, callback: (payload: never) => void): () => void;
}
