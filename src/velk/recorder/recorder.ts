/*
 * Gives a tab's page its recorder: the page lists sources, chooses one, films it and follows the
 * pointer. A choice waits in selection until the engine asks for a screen or the native capture
 * starts, and begin then makes it the film. The handlers share this state in one closure, so there
 * is one choice, one native capture and one pointer session for the whole app, each with the page
 * that owns it. When that page goes, reloads or moves, release ends what it owned and leaves the
 * rest alone.
 */
import { MAIN_CHANNELS, type MainRequest } from "@contracts/channels";
import {
  cleanRecorderArea,
  isRecorderCaptureToken,
  isRecorderSourceId,
  type NativeCaptureStart,
  RECORDER_BRIDGE_VERSION,
  RECORDER_CURSOR_BATCH,
  RECORDER_CURSOR_INTERVAL_MS,
  RECORDER_THUMBNAIL_WIDTH,
  type RecorderAvailability,
  type RecorderSource,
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
import {
  type Ground,
  type PageView,
  type Pane,
  type PointerSample,
  type Rect,
  type ScreenFacts,
  type Sender,
  scaled,
  screenAround,
  type WindowFacts,
} from "../../ground";
import type { MainBridge } from "../../main/main-bridge";
import { velkFontCss } from "./documents";
import { captureAddon, type NativeCapture, placeInFilm, startNativeCapture } from "./native-capture";
import { RecorderOverlays } from "./overlays";
import { filmedPart, followWindow, raiseWindow, windowNumber } from "./windows";

const SOURCES_DEADLINE_MS = 30_000;
/**
 * The pause between two looks, and so roughly how long a film goes on after its screen has gone.
 */
const LOOK_FOR_SCREEN_MS = 1000;
const LAST_PICTURE_MS = 250;
/**
 * The list is of unknown so that includes takes a value straight from a page. satisfies checks
 * that each entry is a phase, not that none is left out: a new phase has to be added here too, or
 * overlayState drops it.
 */
const PHASES: readonly unknown[] = [
  "idle",
  "preparing",
  "audio-check",
  "countdown",
  "recording",
  "finishing",
] satisfies RecorderPhase[];

/**
 * What the recorder needs from the app around it: which page may record, and who is recording now.
 */
export interface RecorderHost {
  ground: Ground;
  /** Holds the fonts of the built pages. */
  assetsFolder: string;
  /** The path of `ffmpeg`, where there is one. */
  encoder(): string | undefined;
  /**
   * While this is null, the handlers below refuse their requests.
   */
  mainWindow(): Pane | null;
  /** The page is one of the application's tabs and shows its pages. */
  ownsContents(page: PageView): boolean;
  /** Throws while another tab records. */
  claimRecording(page: PageView): void;
  /**
   * Gets the cleaned state, before anything of it is drawn.
   */
  updateRecording(page: PageView, overlay: RecorderOverlay): void;
  /** Asks the tab that records to end it. */
  stopRecording(): void;
}

/** What a page wants to be seen on the screen, as far as it makes sense. */
function overlayState(payload: unknown): RecorderOverlay {
  // Nothing from the page is taken as it is. A payload that isn't an object counts as empty and so
  // as a wish to show nothing.
  const asked = (payload && typeof payload === "object" ? payload : {}) as Record<string, unknown>;
  const setup = asked.kind === "setup" ? cleanRecorderSetup(asked.setup) : null;
  // A set-up that didn't survive the cleaning falls to none, so the kind is never setup without a
  // setup beside it.
  const kind = asked.kind === "countdown" || asked.kind === "bar" ? asked.kind : setup ? "setup" : "none";
  const sourceId = isRecorderSourceId(asked.sourceId) ? asked.sourceId : null;
  // Strings, NaN and infinite numbers become 0, which keeps the limits below meaningful.
  const number = (value: unknown) => (typeof value === "number" && Number.isFinite(value) ? value : 0);
  // An area is measured within a screen, so it is dropped for a window or for no source.
  const area = sourceId?.startsWith("screen:") ? cleanRecorderArea(asked.area) : null;
  // Optional fields are left out rather than set to undefined. A count of 3.7 becomes 3, one of 75
  // becomes 60 and one of -1 becomes 0. A pause belongs to the bar alone, and a camera to any kind
  // but none.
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

/**
 * A chosen source together with the page that chose it.
 */
interface Selection {
  /** As it was listed. */
  source: ScreenFacts | WindowFacts;
  /** The part of the desktop that is filmed; that of a window goes with it. */
  screen: ScreenFacts;
  owner: PageView;
  /**
   * The whole source id, such as window:77:0, or null for a screen. It decides whether the film is
   * followed.
   */
  window: string | null;
}

/** Answers the recorder's page: what can be recorded, what has been chosen, where the pointer is. */
export function registerRecorderHandlers(bridge: MainBridge, host: RecorderHost): void {
  const { ground } = host;
  const C = MAIN_CHANNELS;
  const overlays = new RecorderOverlays({
    ground,
    mainWindow: host.mainWindow,
    emit: (page, channel, data) => bridge.emit(page, channel, data),
    fontCss: () => velkFontCss(host.assetsFolder),
  });
  /** Of the newest listing; a choice from an older one holds no longer. */
  let listed = new Map<string, ScreenFacts | WindowFacts>();
  // Chosen, but perhaps not filmed yet.
  let selection: Selection | null = null;
  // The film that began last. It isn't cleared when the film ends, so whoever reads it compares
  // the owner or looks at movedTo first.
  let filmed: Selection | null = null;
  /** Where the filmed window is, once it has moved. */
  let movedTo: Rect | null = null;
  // Does nothing while no window is followed, so it may be called at any time.
  let stopFollowing = () => {};
  let native: NativeCapture | null = null;
  let pointer: { owner: PageView; stop(): void } | null = null;
  // Holds pages weakly, and keeps a page from getting the same listeners twice.
  const watched = new WeakSet<PageView>();

  ground.store().onWire(RECORDER_OVERLAY_WIRE.action, (message, from) => overlays.hear(message, from));
  ground
    .store()
    .onWire(RECORDER_AREA_WIRE.action, (message, from) => overlays.surroundings.hear(message, from));
  ground.store().chooseScreen = ({ view, mainFrame }) => {
    // Whoever asks uses up the choice.
    const chosen = selection;
    selection = null;
    // Compares the object itself, not its id. If the page chose a screen and then listed just
    // windows, the choice is no longer among them and the request is refused.
    const isCurrent = chosen && [...listed.values()].includes(chosen.source);
    if (!isCurrent || !mainFrame || chosen.owner !== view) return null;
    begin(chosen);
    return chosen.screen;
  };
  // Both ways of filming come through here, so a window is followed whichever of them is used.
  const begin = (chosen: Selection) => {
    filmed = chosen;
    if (chosen.window) followFilmed(chosen, chosen.window);
  };
  // Without arguments it stops whatever runs. An owner or token that is given has to match, so a
  // late stop for an old capture can't end the one that replaced it.
  const stopNativeCapture = (owner?: PageView, token?: string) => {
    if (!native || (owner && native.owner !== owner) || (token && native.token !== token)) return;
    native.stop();
    native = null;
  };
  /** There is nothing left to film. */
  const endFilm = (page: PageView) => {
    if (page.gone) return;
    page.endFilms();
    if (native?.owner !== page) return;
    // The token has to be read before the stop, which clears native. It tells the page which
    // capture has ended.
    const { token } = native;
    stopNativeCapture();
    bridge.emit(page, C.RECORDER_NATIVE_ENDED, { token, message: "The screen stopped sharing." });
  };
  const followFilmed = ({ screen, owner }: Selection, sourceId: string) => {
    // One window is followed at a time. This also forgets where the last one had moved to.
    stopFollowing();
    const stop = followWindow(ground.screens, sourceId, async (now) => {
      if (owner.gone) return stopFollowing();
      if (now === "closed") {
        // Null means that there is no place to film any more. It is said at once, while the film
        // itself ends a little later.
        owner.moveFilms(null);
        if (native?.owner === owner) native.move(null);
        // Its last picture is still on its way into the film.
        setTimeout(endFilm, LAST_PICTURE_MS, owner);
        return;
      }
      // Empty while the window is minimised. movedTo then keeps the last place, and the films are
      // told null.
      const part = now && filmedPart(now, await ground.screens.all());
      if (part) movedTo = part;
      // What lies behind a minimised window is nobody's film.
      const pixels = part && scaled(part, screen.scale);
      // The engine's film keeps its size and is only moved. The native capture gets the whole
      // rectangle, as it can also take in a new size.
      owner.moveFilms(pixels && { x: pixels.x, y: pixels.y });
      if (native?.owner === owner) native.move(pixels);
    });
    // Replaces itself with an empty function, so that a second call can't stop anything twice.
    // Clearing movedTo makes placeOf pass positions through unchanged again.
    stopFollowing = () => {
      stop();
      movedTo = null;
      stopFollowing = () => {};
    };
  };
  /** The engine films the whole desktop, so nobody else notices that one of its screens has gone or moved. */
  const watchScreen = ({ screen, owner }: Selection) => {
    // The bounds as text, so that a move or a new size counts the same as a screen that has gone.
    const place = JSON.stringify(screen.bounds);
    const timer = setInterval(async () => {
      // A failed look proves nothing about the screen, so the film goes on until the next one.
      const screens = await ground.screens.all().catch(() => null);
      const isThere = ({ id, bounds }: ScreenFacts) => id === screen.id && JSON.stringify(bounds) === place;
      if (!screens || screens.some(isThere)) return;
      clearInterval(timer);
      endFilm(owner);
    }, LOOK_FOR_SCREEN_MS);
    return () => clearInterval(timer);
  };

  // With an owner, it leaves another page's session alone; without one, it ends the session that
  // runs.
  const stopPointer = (owner?: PageView) => {
    if (!pointer || (owner && pointer.owner !== owner)) return;
    const { stop } = pointer;
    // Cleared first, so that a second call finds nothing left to stop.
    pointer = null;
    stop();
  };
  // Each line checks the owner or passes the page on, so a tab that closes can't end the recording
  // of another.
  const release = (page: PageView) => {
    if (filmed?.owner === page) stopFollowing();
    if (selection?.owner === page) selection = null;
    stopPointer(page);
    stopNativeCapture(page);
    overlays.releaseOverlays(page);
  };
  const watch = (page: PageView) => {
    if (watched.has(page)) return;
    watched.add(page);
    // A page that is being left still speaks until the next one is there.
    const ends = [page.onGone, page.onProcessGone, page.onNewDocument, page.onMoved];
    for (const left of ends) left(() => release(page));
  };
  // Checks at each request, not once, that the sender is the main frame of a living page in one of
  // the app's tabs. The page itself is handed to the answer, so a handler never takes an owner
  // from the data.
  const handle = (channel: MainRequest, answer: (data: unknown, page: PageView) => unknown) =>
    bridge.handle(channel, (data, { view, mainFrame }: Sender) => {
      if (!host.mainWindow() || !mainFrame || view.gone || !host.ownsContents(view)) {
        throw new Error("Recording is only available in the app window.");
      }
      return answer(data, view);
    });

  const availability: RecorderAvailability = {
    available: true,
    version: RECORDER_BRIDGE_VERSION,
    platform: ground.facts.platform,
    systemAudio: false,
    pointer: "unsupported",
  };
  // The pointer is looked up at each request, since filmsItself is read from the ground and may
  // differ from the last time.
  handle(C.RECORDER_AVAILABLE, async () => ({
    ...availability,
    pointer: ground.filmsItself ? "granted" : "unsupported",
  }));
  handle(C.RECORDER_POINTER_ACCESS, () => ({ pointer: ground.filmsItself ? "granted" : "unsupported" }));

  handle(C.RECORDER_OVERLAY, async (data, page) => {
    // Comes before anything is drawn, so that the overlays go when the page does.
    watch(page);
    const state = overlayState(data);
    host.updateRecording(page, state);
    // A missing phase counts as idle. A film that is finishing no longer needs its window, so it
    // isn't among these; a busy set-up does, and the next line spares it.
    const isFilming = ["preparing", "audio-check", "countdown", "recording"].includes(state.phase ?? "idle");
    if (!isFilming && !state.setup?.busy && filmed?.owner === page) stopFollowing();
    return { shown: await overlays.applyOverlay(state, page) };
  });
  handle(C.RECORDER_STOP_ACTIVE, () => host.stopRecording());
  handle(C.RECORDER_SHORTCUT, async (data, page) => {
    // Anything but a plain true disarms, an empty payload too.
    if ((data as { enabled?: unknown } | null)?.enabled !== true) {
      overlays.disarmShortcut(page);
      return { accelerator: null };
    }
    watch(page);
    return { accelerator: await overlays.armShortcut(page) };
  });

  handle(C.RECORDER_SOURCES, async (data) => {
    const kinds = (data as { kinds?: unknown } | null)?.kinds;
    // Unknown kinds are dropped, and nothing left means both. So ["window"] lists windows alone,
    // while no payload and ["other"] list everything.
    const wanted = Array.isArray(kinds) ? kinds.filter((kind) => kind === "screen" || kind === "window") : [];
    const asked = (kind: string) => !wanted.length || wanted.includes(kind);
    return { sources: await inTime(listSources(asked("screen"), asked("window"))) };
  });
  const listSources = async (withScreens: boolean, withWindows: boolean): Promise<RecorderSource[]> => {
    const screens = withScreens ? await ground.screens.all() : [];
    // A failure to read the windows costs just the windows. One to read the screens fails the
    // whole listing.
    const windows = withWindows ? await ground.screens.windows().catch(() => []) : [];
    const pictureOf = async (taken: Promise<Uint8Array | null>) => {
      // A picture that can't be taken becomes null, and the source is still offered.
      const picture = await taken.catch(() => null);
      return picture && `data:image/png;base64,${Buffer.from(picture).toString("base64")}`;
    };
    const side = RECORDER_THUMBNAIL_WIDTH;
    // The pictures are taken side by side, yet the order stays: screens first, then windows. The
    // facts travel with each source, so that the listing can be kept by id.
    const entries = await Promise.all([
      ...screens.map(async (screen, index) => {
        const source: RecorderSource = {
          id: `screen:${screen.id}:0`,
          kind: "screen",
          name: screens.length > 1 ? `Screen ${index + 1}` : "Entire screen",
          thumbnail: await pictureOf(ground.screens.thumbnail(screen, side)),
          appIcon: null,
          bounds: { ...screen.bounds },
          scaleFactor: screen.scale,
        };
        return { source, facts: screen };
      }),
      ...windows.map(async (window) => {
        const source: RecorderSource = {
          id: `window:${window.id}:0`,
          kind: "window",
          name: window.name,
          thumbnail: window.onScreen
            ? await pictureOf(ground.screens.windowThumbnail(window.id, side))
            : null,
          appIcon: null,
          bounds: null,
          scaleFactor: 1,
        };
        return { source, facts: window };
      }),
    ]);
    // Replaced as a whole, and only once the pictures are there. Until then, choices are still
    // made from the older listing.
    listed = new Map(entries.map(({ source, facts }) => [source.id, facts]));
    return entries.map(({ source }) => source);
  };
  /** The part of the desktop that shows a source, which is in front then. */
  const partOf = async (id: string, source: ScreenFacts | WindowFacts): Promise<ScreenFacts> => {
    // Only the facts of a screen have a scale. A screen needs no raising.
    if ("scale" in source) return source;
    // The order matters: the window is raised first, and the screens are read after it, so that
    // its bounds are matched with the screens as they are then.
    const [bounds, screens] = [await raiseWindow(ground.screens, id), await ground.screens.all()];
    if (!bounds) throw new Error("That screen or window is no longer available. Choose again.");
    // Id and scale come from the screen around the window, but the bounds are those of the
    // window's filmed part.
    return { ...screenAround(screens, bounds), bounds: filmedPart(bounds, screens) };
  };

  handle(C.RECORDER_SELECT, async (data, page) => {
    const id = (data as { id?: unknown } | null)?.id ?? null;
    // No id takes the choice back, though not one that another page has made.
    if (id === null) {
      if (selection?.owner === page) selection = null;
      return { selected: false, bounds: null };
    }
    if (!isRecorderSourceId(id)) throw new Error("Choose a screen or window to record.");
    const source = listed.get(id);
    if (!source) throw new Error("That screen or window is no longer available. Choose again.");
    // Comes before the window is raised and the shortcut moved, so a tab that is refused disturbs
    // nothing.
    host.claimRecording(page);
    const screen = await partOf(id, source);
    // Set only after partOf has succeeded. If the window is gone, an earlier choice stays as it
    // was.
    selection = { source, screen, owner: page, window: windowNumber(id) && id };
    watch(page);
    // Takes the shortcut from whoever has it, then gives it to the page that chose.
    overlays.disarmShortcut();
    await overlays.armShortcut(page);
    return { selected: true, bounds: { ...screen.bounds } };
  });

  /** Where a place on the desktop would be had the filmed window stayed as it was. */
  const placeOf = ({ x, y }: { x: number; y: number }) => {
    if (!movedTo || !filmed) return { x, y };
    const { bounds } = filmed.screen;
    // The engine's pictures only go with it.
    const shown = native ? placeInFilm(movedTo, bounds) : { x: 0, y: 0, width: movedTo.width };
    // How much smaller or larger the window appears in the film than it is. A window 1600 wide
    // that is shown 800 wide gives 0.5.
    const by = shown.width / movedTo.width;
    // For the engine, a window filmed from x 302 that now lies at 402 with the same width turns a
    // pointer at 450 into 302 + 0 + 48 = 350, the place it has in the picture.
    return { x: bounds.x + shown.x + (x - movedTo.x) * by, y: bounds.y + shown.y + (y - movedTo.y) * by };
  };
  handle(C.RECORDER_CURSOR_START, async (_, page) => {
    host.claimRecording(page);
    // Ends any earlier session, whoever owned it, as there is room for one.
    stopPointer();
    watch(page);
    const letSleep = ground.desk.stayAwake();
    // Needs a film that has already begun. A window isn't watched here, since followFilmed notices
    // when it closes.
    const stopWatching = filmed?.owner === page && !filmed.window ? watchScreen(filmed) : null;
    let samples: PointerSample[] = [];
    // Empties the list even when the page has gone, so that nothing piles up for it.
    const send = () => {
      if (samples.length && !page.gone) bridge.emit(page, C.RECORDER_CURSOR, { samples });
      samples = [];
    };
    let end: (() => void) | null = null;
    const session = {
      owner: page,
      // The pointer is let go before the last batch is sent, so that no sample arrives behind it.
      // The batch that wasn't full yet would be lost without that send.
      stop() {
        end?.();
        send();
        stopWatching?.();
        letSleep();
      },
    };
    // Known before the wait below, so that a stop which comes meanwhile finds the session.
    pointer = session;
    // Without a pointer the session still stands: it keeps the computer awake and watches the
    // screen until it is stopped.
    end = await ground.screens
      .followPointer(RECORDER_CURSOR_INTERVAL_MS, (sample) => {
        samples.push({ ...sample, ...placeOf(sample) });
        if (samples.length >= RECORDER_CURSOR_BATCH) send();
      })
      .catch(() => null);
    // It may have ended while it began.
    if (pointer !== session) end?.();
    return { started: true, pointer: end ? "granted" : "unsupported" };
  });
  handle(C.RECORDER_CURSOR_STOP, (_, page) => stopPointer(page));

  handle(C.RECORDER_NATIVE_START, (data, page): NativeCaptureStart => {
    const { token, area } = (data ?? {}) as { token?: unknown; area?: unknown };
    const addon = ground.filmsItself ? captureAddon(host.encoder()) : null;
    // The page then asks the engine, so that the choice still holds.
    if (!addon || selection?.owner !== page || !isRecorderCaptureToken(token)) return { started: false };
    // An older capture ends only once the new one is sure to be tried; the refusals above leave it
    // running.
    stopNativeCapture();
    const { bounds, scale } = selection.screen;
    const inside = cleanRecorderArea(area);
    // The area counts from the corner of the screen, the capture from that of the desktop. An area
    // at 0,20 on a screen at 1920,0 begins at 1920,20. Without an area the whole chosen part is
    // filmed.
    const part = inside ? { ...inside, x: bounds.x + inside.x, y: bounds.y + inside.y } : bounds;
    native = startNativeCapture(addon, ground.disk, { owner: page, token, part: scaled(part, scale) });
    begin(selection);
    const { width, height, frameRate, address } = native;
    return { started: true, width, height, frameRate, address };
  });
  handle(C.RECORDER_NATIVE_STOP, (data, page) => {
    const token = (data as { token?: unknown } | null)?.token;
    // The check matters: with no token, stopNativeCapture would end the page's capture whatever
    // its token is.
    if (isRecorderCaptureToken(token)) stopNativeCapture(page, token);
  });

  // Called without an owner, so that whatever still runs ends, whichever page began it.
  ground.life.onAskedToQuit(() => {
    overlays.end();
    stopPointer();
    stopNativeCapture();
    selection = null;
  });
}

/**
 * The first of the two to settle decides. The work isn't cancelled at the deadline, so a listing
 * that comes late still takes its place in listed. Clearing the timer keeps it from running on
 * after an answer.
 */
function inTime<T>(work: Promise<T>): Promise<T> {
  let timer: NodeJS.Timeout;
  const late = new Promise<never>((_, failed) => {
    timer = setTimeout(() => failed(new Error("Listing screens took too long.")), SOURCES_DEADLINE_MS);
  });
  return Promise.race([work, late]).finally(() => clearTimeout(timer));
}
