/*
 * Types the talk between a tab's page and the desktop process, so that both ends agree on channel
 * names and on what travels over each. The groups of names are spread into one table, whose
 * literal texts then serve as keys of two maps: question and answer for what pages ask, the
 * payload alone for what they are told. The helper types at the end read those maps, so a
 * channel's form is written once. A new event needs its name, its payload in `MainEvents` and a
 * place in `MAIN_EVENTS`, whose type refuses other channels but doesn't notice a missing one.
 */
import type { AgentCall, AgentPush } from "./agent";
import {
  AI_LINK_CHANNELS,
  type AiLinkAttach,
  type AiLinkCall,
  type AiLinkInstallAnswer,
  type AiLinkReply,
  type AiLinkSetupInfo,
} from "./ai-link";
import { APP_UPDATE_CHANNELS, type AppUpdateState } from "./app-update";
import type { ExportFormat, StillFormat } from "./export-files";
import { EXPORT_READBACK_CHANNELS } from "./export-readback";
import type { ExportStatusUpdate } from "./export-status";
import type {
  DesktopOrvelIdentity,
  OrvelDesktopState,
  OrvelDesktopView,
  OrvelLibraryPacket,
  OrvelLibraryRequest,
  OrvelLibraryStatus,
} from "./orvel-desktop";
import type { OrvelOrganiseIn, OrvelOrganiseOut } from "./orvel-organise";
import {
  type CursorSample,
  type NativeCaptureStart,
  type PointerAccess,
  RECORDER_CHANNELS,
  type RecorderArea,
  type RecorderAvailability,
  type RecorderSource,
} from "./recorder";
import type { RecorderActionEvent, RecorderOverlay, RecorderOverlayKind } from "./recorder-overlay";
import type { DesktopTabsState, LeaveResult, PrepareLeaveRequest } from "./tabs";
import type { VelkTheme } from "./theme";
import { WINDOW_THEME_CHANNELS, type WindowThemeReport } from "./window-theme";

/** The wires between a tab's page and the desktop process; each carries its own kind of envelope. */
export const MAIN_WIRE = {
  REQUEST: "main:request",
  RESPONSE: "main:response",
  EVENT: "main:event",
} as const;

/** Hands the command-line client's port and token to the active tab, outside the envelopes. */
export const CLI_WIRE = { CONNECT: "cli:connect" } as const;

/**
 * The asker sets `id`, and the response repeats it. `data` may be absent, since many channels have
 * `undefined` as their question.
 */
export interface MainRequestEnvelope {
  id: string;
  channel: string;
  data?: unknown;
}

/**
 * It names no channel, so `id` is the one thing that leads an answer back to its question.
 * Checking `ok` first tells the compiler whether `data` or `error` is there.
 */
export type MainResponseEnvelope =
  { id: string; ok: true; data?: unknown } | { id: string; ok: false; error: string };

/**
 * Has no `id`, because nothing answers an event; a page that has something to say in return sends
 * a request of its own.
 */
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

/**
 * Short for the keys below. An interface takes a computed key only if its type is a literal, which
 * holds here because every table that is shown ends in `as const`; a name widened to `string`
 * would not compile.
 */
const C = MAIN_CHANNELS;

/** On these the desktop process tells pages something; on all others pages ask, and it has a handler for each. */
export const MAIN_EVENTS: readonly MainEvent[] = [
  ...Object.values(SHELL_EVENTS),
  C.AI_LINK_CALL,
  C.AI_AGENT_PUSH,
  C.ORVEL_ORGANISE,
  C.APP_UPDATE_CHANGED,
  C.RECORDER_CURSOR,
  C.RECORDER_ACTION,
  C.RECORDER_NATIVE_ENDED,
  C.RECORDER_OPEN_REQUEST,
];

/**
 * Shared by the window's picture and the start of a ProRes film, which add their own fields to it.
 */
interface Size {
  width: number;
  height: number;
}
export interface LogEntry {
  /** Milliseconds since 1970. */
  ts: number;
  /**
   * Any text: the type sets no list of levels, so a reader has to cope with one it doesn't know.
   */
  level: string;
  message: string;
  source: string;
}

/** A file as it was when it was saved. */
interface SavedFile {
  path: string;
  /**
   * Together with `mtimeMs` it tells whether the file at this path is still the one that was
   * saved; a read-back takes the same pair as `expect`.
   */
  size: number;
  mtimeMs: number;
}
/** A small copy of a film that is still to be made for an account. */
type ExportCopy = SavedFile & { noteId: number; userId: string };
/** What the desktop process asks a service in the person's name. */
interface ServiceQuestion {
  method: "GET" | "POST";
  path: string;
  accessToken: string;
  body?: string;
}
/**
 * The page picks the `id` before it asks, so it can cancel while the answer is still on its way.
 */
type OrvelQuestion = ServiceQuestion & { id: string };
interface OrvelAnswer {
  status: number;
  /** "" when it isn't told. */
  contentType: string;
  /** Whom the answer is for. */
  viewerId: string | null;
  /**
   * Raw bytes, unlike the collaboration answer's text, so pictures and other binary content
   * survive the trip unchanged.
   */
  bytes: Uint8Array;
}

/** Question and answer of each channel on which pages ask. Whoever answers checks the question: it comes from outside. */
export interface MainRequests {
  /**
   * Each entry is a pair, question first and answer second; `MainQuestion` and `MainAnswer` read
   * it by the indexes 0 and 1, so the order matters. `undefined` as the question lets the caller
   * leave the argument out.
   */
  [C.APP_OPEN_EXTERNAL]: [{ url: string }, undefined];
  [C.AUTH_GET_PENDING_CALLBACK]: [undefined, string | null];
  [C.HEADLESS_GET_MODE]: [undefined, boolean];
  [C.LOGS_GET]: [undefined, readonly LogEntry[]];
  [C.WINDOW_IS_FULLSCREEN]: [undefined, boolean];
  [C.WINDOW_CAPTURE]: [undefined, Size & { base64: string }];
  [C.WINDOW_THEME]: [WindowThemeReport, undefined];
  [C.APP_UPDATE_STATE]: [undefined, AppUpdateState];
  [C.APP_UPDATE_LATER]: [undefined, undefined];
  [C.APP_UPDATE_RESTART]: [undefined, undefined];

  [C.TABS_STATE]: [undefined, DesktopTabsState];
  [C.TABS_DID_PAINT]: [undefined, undefined];
  [C.TABS_CREATE]: [{ route: string }, number];
  /**
   * `id` has to be written even when it is undefined, so forgetting it doesn't compile. That fits
   * `nextDesktopTabId`, which gives undefined for an empty list.
   */
  [C.TABS_ACTIVATE]: [{ id: number | undefined; focusTitlebar?: boolean }, undefined];
  [C.TABS_CLOSE]: [{ id: number }, undefined];
  [C.TABS_MOVE]: [{ id: number; index: number }, undefined];
  [C.TABS_UPDATE]: [{ route: string; title?: string }, undefined];
  [C.TABS_NAVIGATE]: [{ route: string }, number];
  /**
   * The page's reply to the event `TABS_PREPARE_LEAVE`, sent as a request because events can't be
   * answered; `requestId` tells which leave it is about.
   */
  [C.TABS_LEAVE_RESULT]: [{ requestId: string; result: LeaveResult }, undefined];
  [C.TABS_PREPARE_ALL]: [undefined, boolean];

  [C.FILE_TRANSFER]: [{ selector: string; absolutePath: string }, undefined];
  /**
   * Starts a write in pieces: the `id` that comes back is what chunk, close and abort name. A
   * write ends with either close or abort.
   */
  [C.FILE_WRITE_OPEN]: [{ path: string; exclusive?: boolean; atomic?: boolean }, { id: string }];
  /**
   * `position` says where these bytes go, so a chunk describes itself and doesn't lean on those
   * sent before it.
   */
  [C.FILE_WRITE_CHUNK]: [{ id: string; data: Uint8Array; position: number }, undefined];
  /**
   * The size may be missing, so a caller that wants to compare it with what it sent must handle
   * undefined.
   */
  [C.FILE_WRITE_CLOSE]: [{ id: string }, { size: number } | undefined];
  [C.FILE_WRITE_ABORT]: [{ id: string }, undefined];
  /**
   * A null `path` means there is nowhere to write, so the page has to stop there and not open a
   * file.
   */
  [C.EXPORT_SAVE_DIALOG]: [{ suggestedName: string }, { path: string | null }];
  [C.EXPORT_VIDEO_SAVE_DIALOG]: [
    { suggestedName: string; format: ExportFormat | StillFormat },
    { path: string | null },
  ];
  [C.EXPORT_FOLDER_DIALOG]: [undefined, { path: string | null }];
  /**
   * `stem` and `ext` come apart so that something can be put between them when the name is taken;
   * the answer holds the name alone for display and the full path for writing.
   */
  [C.EXPORT_FREE_NAME]: [
    { folder: string; stem: string; ext: string; style?: "dash" | "paren" | "copy" },
    { name: string; path: string },
  ];
  [C.EXPORT_RELEASE_GRANT]: [{ path: string }, undefined];
  [C.EXPORT_STATUS]: [ExportStatusUpdate, undefined];
  [C.EXPORT_REVEAL]: [{ path: string }, boolean];
  /**
   * Reads a saved file in slices. One answer holds at most `EXPORT_READBACK_MAX_SLICE`, 8 MiB, so
   * a film of 20 MiB takes at least three reads: 8, 8 and 4. Passing the first answer's size and
   * time as `expect` ties later slices to the same file. The caller must handle null, and also an
   * answer without `data`.
   */
  [C.EXPORT_READ_BACK]: [
    { path: string; start?: number; end?: number; expect?: Omit<SavedFile, "path"> },
    (Omit<SavedFile, "path"> & { data?: Uint8Array }) | null,
  ];
  [C.EXPORT_COPY_ADD]: [ExportCopy, boolean];
  /**
   * Asked per account, since each copy carries the `userId` it is made for. Null leaves nothing to
   * do; otherwise the copy's `noteId` is what `EXPORT_COPY_DONE` reports on.
   */
  [C.EXPORT_COPY_NEXT]: [{ userId: string }, ExportCopy | null];
  [C.EXPORT_COPY_DONE]: [{ noteId: number; outcome: "done" | "retry" | "busy" }, undefined];
  [C.EXPORT_COPY_BUSY]: [undefined, boolean];
  [C.PRORES_AVAILABLE]: [undefined, boolean];
  /**
   * Opens a film and gives the `id` for its audio chunks, frames, finish and abort. Size, rate,
   * alpha and sound are told once here, as the later messages carry bare bytes.
   */
  [C.PRORES_START]: [
    Size & { path: string; fps: number; alpha: boolean; audio: boolean; audioBitrate: number },
    { id: string },
  ];
  [C.PRORES_AUDIO_CHUNK]: [{ id: string; data: Uint8Array }, undefined];
  /**
   * Carries neither a number nor a time, so the order of sending is all that places a frame;
   * frames must go out one after another.
   */
  [C.PRORES_FRAME]: [{ id: string; data: Uint8Array }, undefined];
  [C.PRORES_FINISH]: [{ id: string }, { size: number } | undefined];
  [C.PRORES_ABORT]: [{ id: string }, undefined];
  /** Null where nothing here can do it. */
  [C.MEDIA_MAKE_PLAYABLE]: [{ path: string; keepsPicture: boolean }, string | null];

  [C.RECORDER_AVAILABLE]: [undefined, RecorderAvailability];
  [C.RECORDER_OPEN]: [undefined, undefined];
  [C.RECORDER_OPEN_PENDING]: [undefined, { pending: boolean }];
  /**
   * The whole question may be left out, as its type includes undefined.
   */
  [C.RECORDER_SOURCES]: [
    { kinds: readonly RecorderSource["kind"][] } | undefined,
    { sources: RecorderSource[] },
  ];
  /**
   * `id` may be null, so a call can also name no source. `bounds` may be null even if `selected`
   * is true, so check it on its own.
   */
  [C.RECORDER_SELECT]: [
    { id: string | null; audio?: boolean },
    { selected: boolean; bounds: RecorderArea | null },
  ];
  [C.RECORDER_OVERLAY]: [RecorderOverlay, { shown: RecorderOverlayKind }];
  /** Between 0 and 1; answers whether anybody sees it. */
  [C.RECORDER_MICROPHONE_LEVEL]: [{ level: number }, { shown: boolean }];
  [C.RECORDER_SHORTCUT]: [{ enabled: boolean }, { accelerator: string | null }];
  [C.RECORDER_STOP_ACTIVE]: [undefined, undefined];
  /**
   * There is no `started: false`: a failed start can only show as an error response. The samples
   * themselves arrive by the event `RECORDER_CURSOR`.
   */
  [C.RECORDER_CURSOR_START]: [undefined, { started: true; pointer: PointerAccess }];
  [C.RECORDER_CURSOR_STOP]: [undefined, undefined];
  /**
   * The page chooses the `token` and stops with the same one. `RECORDER_NATIVE_ENDED` carries a
   * token too, so a late ending of an earlier recording can be told from the current one.
   */
  [C.RECORDER_NATIVE_START]: [{ token: string; area: RecorderArea | null }, NativeCaptureStart];
  [C.RECORDER_NATIVE_STOP]: [{ token: string }, undefined];

  /** Each method has its own form: `AgentMethods`. */
  [C.AI_AGENT_CALL]: [AgentCall, unknown];
  [C.AI_LINK_ATTACH]: [AiLinkAttach, undefined];
  /**
   * Answers the event `AI_LINK_CALL`, with that call's `id`; without it the result could not be
   * matched to its asker.
   */
  [C.AI_LINK_REPLY]: [AiLinkReply, undefined];
  [C.AI_LINK_SETUP]: [undefined, AiLinkSetupInfo];
  [C.AI_LINK_INSTALL_CLAUDE]: [undefined, AiLinkInstallAnswer];

  /**
   * The protocol goes out as a number and comes back as text or null, so the two can't be compared
   * without converting.
   */
  [C.COLLABORATION_FETCH]: [
    ServiceQuestion & { protocol: number },
    { status: number; body: string; protocol: string | null },
  ];
  [C.ORVEL_FETCH]: [OrvelQuestion, OrvelAnswer];
  [C.ORVEL_CANCEL]: [{ id: string }, undefined];
  [C.ORVEL_PLATFORM_FETCH]: [OrvelQuestion, OrvelAnswer];
  [C.ORVEL_PLATFORM_CANCEL]: [{ id: string }, undefined];
  /**
   * The page's half of a conversation whose other half is the event `ORVEL_ORGANISE`; both carry
   * an `id` beside the message.
   */
  [C.ORVEL_ORGANISE_SEND]: [{ id: string; message: OrvelOrganiseIn }, boolean];
  [C.ORVEL_DESKTOP_OPEN]: [
    DesktopOrvelIdentity & { viewer: { id: string }; theme: VelkTheme; returnTo: string },
    OrvelDesktopView,
  ];
  [C.ORVEL_DESKTOP_AUTHORIZE]: [{ id: string }, undefined];
  [C.ORVEL_DESKTOP_SYNC]: [{ id: string; identity: DesktopOrvelIdentity; viewer: { id: string } }, undefined];
  [C.ORVEL_DESKTOP_THEME]: [{ id: string; theme: VelkTheme }, undefined];
  [C.ORVEL_DESKTOP_DISPOSE]: [{ id: string }, undefined];
  [C.ORVEL_DESKTOP_CLOSE]: [{ id: string }, boolean];
  [C.ORVEL_DESKTOP_CLEAR_OWNER]: [{ userId: string }, undefined];
  /**
   * The event `ORVEL_DESKTOP_LIBRARY_REQUEST` asks, packets carry the content, and
   * `ORVEL_DESKTOP_LIBRARY_RESULT` gives the status. `id` and `request` go with each, so several
   * requests can run side by side.
   */
  [C.ORVEL_DESKTOP_LIBRARY_PACKET]: [{ id: string; request: string; packet: OrvelLibraryPacket }, boolean];
  [C.ORVEL_DESKTOP_LIBRARY_RESULT]: [{ id: string; request: string; status: OrvelLibraryStatus }, undefined];
}

/** What the desktop process tells pages, by channel. */
export interface MainEvents {
  [C.AUTH_CALLBACK]: { url: string };
  /**
   * Only ever says that the mode is on; a page that needs a yes or no asks `HEADLESS_GET_MODE`.
   */
  [C.HEADLESS_MODE]: { active: true };
  [C.WINDOW_FULLSCREEN_CHANGE]: { fullscreen: boolean };
  [C.APP_UPDATE_CHANGED]: AppUpdateState;
  [C.TABS_CHANGED]: DesktopTabsState;
  [C.TABS_PREPARE_LEAVE]: PrepareLeaveRequest;
  [C.TABS_NOTICE]: { message: string };
  [C.TABS_FOCUS_TITLEBAR]: undefined;
  [C.EXPORT_CANCEL]: undefined;
  [C.RECORDER_OPEN_REQUEST]: undefined;
  [C.RECORDER_ACTION]: RecorderActionEvent;
  [C.RECORDER_CURSOR]: { samples: CursorSample[] };
  [C.RECORDER_NATIVE_ENDED]: { token: string; message: string };
  [C.AI_AGENT_PUSH]: AgentPush;
  [C.AI_LINK_CALL]: AiLinkCall;
  [C.ORVEL_ORGANISE]: { id: string; message: OrvelOrganiseOut };
  [C.ORVEL_DESKTOP_STATE]: OrvelDesktopState;
  [C.ORVEL_DESKTOP_NAVIGATE]: { id: string; route: string };
  [C.ORVEL_DESKTOP_THEME_CHANGED]: { id: string; theme: VelkTheme };
  [C.ORVEL_DESKTOP_LIBRARY_REQUEST]: OrvelLibraryRequest & { id: string };
  [C.ORVEL_DESKTOP_LIBRARY_CANCEL]: { id: string; request: string };
}

export type MainRequest = keyof MainRequests;
export type MainEvent = keyof MainEvents;
/**
 * For "file:write-open" this is `{ id: string }`, the second half of that channel's pair.
 */
export type MainAnswer<Channel extends MainRequest> = MainRequests[Channel][1];
/** What follows the channel; nothing has to where it says all. */
export type MainQuestion<Channel extends MainRequest> = undefined extends MainRequests[Channel][0]
  ? [data?: MainRequests[Channel][0]]
  : [data: MainRequests[Channel][0]];

/** What the bridge script gives to a tab's page as `window.desktop`; an ordinary browser has none. */
export interface DesktopBridge {
  /** The path of a file that the person chose; "" when it has none on disk. */
  getPathForFile(file: File): string;
  /** "darwin", "win32" or another system's own name. */
  platform: string;
  /** This page is a tab of the application's window. */
  tabs: boolean;
  /**
   * Returns nothing: the answer to a request comes over `MAIN_WIRE.RESPONSE`, so a page has to
   * listen there with `on` before it sends.
   */
  send(wire: string, payload: unknown): void;
  /** Answers the function that stops listening. */
  on(wire: string, callback: (payload: never) => void): () => void;
}
