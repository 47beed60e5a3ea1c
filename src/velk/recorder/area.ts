/*
 * Connects the recorder's page to the parts that do the work: overlays, the list of sources,
 * filming and the pointer feed. Each request passes through forTabs, which admits only the main
 * frame of a page the app window owns, and the payload is then checked field by field. The usual
 * path is to list sources, select one, and then film it through the engine's screen request or a
 * native capture. Handlers that leave something running for a page register it with watch, so that
 * it ends with the page.
 */
import { MAIN_CHANNELS as C } from "@contracts/channels";
import {
  cleanRecorderArea,
  isRecorderCaptureToken,
  isRecorderSourceId,
  type PointerAccess,
  RECORDER_BRIDGE_VERSION,
} from "@contracts/recorder";
import {
  cleanRecorderSetup,
  isRecorderCameraId,
  RECORDER_AREA_WIRE,
  RECORDER_OVERLAY_WIRE,
  type RecorderOverlay,
  type RecorderPhase,
  setupText,
} from "@contracts/recorder-overlay";
import type { PageView } from "../../ground";
import type { RequestHandler } from "../../main/main-bridge";
import { fieldsOf } from "../../request-data";
import type { DesktopApp, DesktopArea } from "../area";
import { watchPages } from "../pages";
import { resolveFfmpeg } from "../prores/encoder";
import { Filming } from "./filming";
import { captureAddon } from "./native-capture";
import { RecorderOverlays } from "./overlays";
import { PointerFeed } from "./pointer-feed";
import { RecorderSources } from "./sources";
import { windowNumber } from "./windows";

/**
 * Typed as unknown so that includes takes any value from a page, while satisfies still has the
 * compiler check each name against RecorderPhase.
 */
const PHASES: readonly unknown[] = [
  "idle",
  "preparing",
  "audio-check",
  "countdown",
  "recording",
  "finishing",
] satisfies RecorderPhase[];

/** What a page wants to be seen on the screen, as far as it makes sense. */
function overlayState(payload: unknown): RecorderOverlay {
  const asked = (payload && typeof payload === "object" ? payload : {}) as Record<string, unknown>;
  // A setup that cleans to null also loses its kind: the next line then falls through to "none",
  // so a setup overlay is never shown without its contents.
  const setup = asked.kind === "setup" ? cleanRecorderSetup(asked.setup) : null;
  const kind = asked.kind === "countdown" || asked.kind === "bar" ? asked.kind : setup ? "setup" : "none";
  const sourceId = isRecorderSourceId(asked.sourceId) ? asked.sourceId : null;
  // Whatever is no finite number counts as zero. A count of 3.7 thus becomes 3, 75 becomes 60, and
  // both -2 and the text "5" become 0.
  const number = (value: unknown) => (typeof value === "number" && Number.isFinite(value) ? value : 0);
  // An area only goes with a whole screen; for a window, or with no valid source, it is dropped.
  const area = sourceId?.startsWith("screen:") ? cleanRecorderArea(asked.area) : null;
  return {
    kind,
    sourceId,
    count: Math.min(60, Math.max(0, Math.floor(number(asked.count)))),
    elapsedMs: Math.max(0, number(asked.elapsedMs)),
    ...(kind === "bar" && asked.paused === true && { paused: true }),
    ...(PHASES.includes(asked.phase) && { phase: asked.phase as RecorderPhase }),
    ...(setup && { setup }),
    ...(area && { area }),
    ...(kind !== "none" &&
      isRecorderCameraId(asked.camera) && {
        camera: asked.camera,
        cameraLabel: setupText(asked.cameraLabel),
      }),
  };
}

/** Answers the recorder's page: what can be recorded, what has been chosen, where the pointer is. */
export function recorderArea({ ground, bridge, pane, tabs, ownsContents }: DesktopApp): DesktopArea {
  const overlays = new RecorderOverlays({
    ground,
    mainWindow: pane,
    emit: (page, event) => bridge.emit(page, C.RECORDER_ACTION, event),
  });
  const sources = new RecorderSources(ground.screens);
  const filming = new Filming({
    ground,
    // Asked anew for each native start, so the ffmpeg lookup waits until a page really wants to
    // film.
    addon: () => (ground.filmsItself ? captureAddon(resolveFfmpeg(ground.facts.appFolder)) : null),
    onNativeEnded: (page, token) =>
      bridge.emit(page, C.RECORDER_NATIVE_ENDED, { token, message: "The screen stopped sharing." }),
  });
  let pointer: { owner: PageView; stop(): void } | null = null;
  // With an owner, only that page's feed is stopped; without one, whichever runs. The variable is
  // cleared before stop is called, so a second call finds nothing to stop.
  const stopPointer = (owner?: PageView) => {
    if (!pointer || (owner && pointer.owner !== owner)) return;
    const { stop } = pointer;
    pointer = null;
    stop();
  };

  const watch = watchPages((page: PageView) => {
    filming.stopFollowing(page);
    filming.deselect(page);
    stopPointer(page);
    filming.stopNative(page);
    overlays.releaseOverlays(page);
  });
  ground.life.onAskedToQuit(() => {
    overlays.end();
    stopPointer();
    filming.stopNative();
    filming.deselect();
  });

  // Wraps a handler so that it throws before reading any data when the window is missing, the
  // caller is a subframe, or the view has gone or belongs elsewhere.
  const forTabs =
    <Answer>(answer: (data: unknown, page: PageView) => Answer): RequestHandler<Answer> =>
    (data, { view, mainFrame }) => {
      if (!pane() || !mainFrame || view.gone || !ownsContents(view)) {
        throw new Error("Recording is only available in the app window.");
      }
      return answer(data, view);
    };
  const pointerAccess: PointerAccess = ground.filmsItself ? "granted" : "unsupported";

  return {
    start() {
      const store = ground.store();
      store.onWire(RECORDER_OVERLAY_WIRE.action, (message, from) => overlays.hear(message, from));
      store.onWire(RECORDER_OVERLAY_WIRE.menu, (rows, from) => overlays.makeRoom(rows, from));
      store.onWire(RECORDER_AREA_WIRE.action, (message, from) => overlays.surroundings.hear(message, from));
      // A subframe is passed on as null, which matches no owner: it gets no screen, yet its
      // request still uses up the choice.
      store.chooseScreen = ({ view, mainFrame }) =>
        filming.takeScreen(mainFrame ? view : null, (source) => sources.isListed(source));
    },
    handlers: {
      [C.RECORDER_AVAILABLE]: forTabs(() => ({
        available: true,
        version: RECORDER_BRIDGE_VERSION,
        platform: ground.facts.platform,
        systemAudio: false,
        pointer: pointerAccess,
      })),

      [C.RECORDER_OVERLAY]: forTabs(async (data, page) => {
        watch(page);
        const state = overlayState(data);
        tabs()?.updateRecording(page, state);
        // A state without a phase counts as idle. Following a window then stops, unless the setup
        // says it is busy.
        const isFilming = ["preparing", "audio-check", "countdown", "recording"].includes(
          state.phase ?? "idle",
        );
        if (!isFilming && !state.setup?.busy) filming.stopFollowing(page);
        return { shown: await overlays.applyOverlay(state, page) };
      }),
      [C.RECORDER_MICROPHONE_LEVEL]: forTabs((data, page) => {
        const { level } = fieldsOf(data);
        return { shown: typeof level === "number" && overlays.showMicrophoneLevel(level, page) };
      }),
      [C.RECORDER_STOP_ACTIVE]: forTabs(() => tabs()?.stopRecording()),
      [C.RECORDER_SHORTCUT]: forTabs(async (data, page) => {
        if (fieldsOf(data).enabled !== true) {
          overlays.disarmShortcut(page);
          return { accelerator: null };
        }
        watch(page);
        return { accelerator: await overlays.armShortcut(page) };
      }),

      [C.RECORDER_SOURCES]: forTabs(async (data) => {
        const { kinds } = fieldsOf(data);
        return { sources: await sources.list(Array.isArray(kinds) ? kinds : []) };
      }),
      [C.RECORDER_SELECT]: forTabs(async (data, page) => {
        const id = fieldsOf(data).id ?? null;
        if (id === null) {
          filming.deselect(page);
          return { selected: false, bounds: null };
        }
        if (!isRecorderSourceId(id)) throw new Error("Choose a screen or window to record.");
        const source = sources.find(id);
        tabs()?.claimRecording(page);
        const screen = await sources.partOf(id, source);
        // The id is kept as the window's name only where windowNumber finds a number in it;
        // filming follows a source that has such a name.
        filming.select({ source, screen, owner: page, window: windowNumber(id) && id });
        watch(page);
        // Called without a page before arming, so that the shortcut passes from whichever page
        // held it to this one.
        overlays.disarmShortcut();
        await overlays.armShortcut(page);
        return { selected: true, bounds: { ...screen.bounds } };
      }),

      [C.RECORDER_CURSOR_START]: forTabs(async (_, page) => {
        tabs()?.claimRecording(page);
        // There is one feed for all pages, so a new start ends the one before, even another
        // page's.
        stopPointer();
        watch(page);
        const letSleep = ground.desk.stayAwake();
        // This looks at the film already begun, so the page must have been given its screen first;
        // otherwise, or for a window, nothing is watched.
        const stopWatching = filming.watchScreen(page);
        const feed = new PointerFeed(page, (samples) => bridge.emit(page, C.RECORDER_CURSOR, { samples }));
        // Set before the feed's start is awaited, so that a stop or a page's end in the meantime
        // reaches the feed, the screen watch and the wake lock.
        pointer = {
          owner: page,
          stop() {
            feed.stop();
            stopWatching();
            letSleep();
          },
        };
        // placeOf undoes the moves of a filmed window, so samples stay in the place where the
        // window was when chosen.
        const isKnown = await feed.start(ground.screens, (at) => filming.placeOf(at));
        return { started: true, pointer: isKnown ? "granted" : "unsupported" };
      }),
      [C.RECORDER_CURSOR_STOP]: forTabs((_, page) => stopPointer(page)),

      [C.RECORDER_NATIVE_START]: forTabs((data, page) => {
        const { token, area } = fieldsOf(data);
        return isRecorderCaptureToken(token)
          ? filming.startNative(page, token, cleanRecorderArea(area))
          : { started: false };
      }),
      [C.RECORDER_NATIVE_STOP]: forTabs((data, page) => {
        const { token } = fieldsOf(data);
        if (isRecorderCaptureToken(token)) filming.stopNative(page, token);
      }),
    },
  };
}
