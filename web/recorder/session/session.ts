import {
  areaPresetLabel,
  areaScreen,
  clampRecorderArea,
  defaultRecorderArea,
  parseAreaPresetAction,
  parseRecorderArea,
  RECORDER_AREA_PREFIX,
  RECORDER_AREA_PRESET_LIMIT,
  type RecorderArea,
  type RecorderSource,
  recorderAreaValue,
} from "@contracts/recorder";
import type { RecorderActionEvent } from "@contracts/recorder-overlay";
import type { HandedOffRecording } from "@engine/page";
import type { RecordingEdit } from "@templates/families/recording/edit";
import { createStore, unwrap } from "solid-js/store";
import {
  type RecordingSession as ActiveTake,
  armRecorderShortcut,
  CaptureError,
  type CursorRecorder,
  createCursorRecorder,
  datedTitle,
  defaultCaptureSource,
  isCaptureSupported,
  listCameras,
  listCaptureSources,
  listMicrophones,
  messageOf,
  normaliseCropArea,
  type OpenedCapture,
  onRecorderAction,
  openNativeScreenCapture,
  openScreenCapture,
  recorderAvailability,
  selectCaptureSource,
  takeScreenshot,
} from "../capture";
import { askForRecordingFile } from "../delivery/save-file";
import { renderForStudio, renderScreen, type StudioFilm } from "../delivery/studio";
import { isRenderSupported, type RenderedFile } from "../render";
import {
  listTakes,
  pruneTakeOutputs,
  readTakeCamera,
  recoverTake,
  withTakeLock,
  writeTakeRecord,
} from "../takes";
import { createOpenTake } from "./open-take";
import { connectedCamera, createOverlay, resolvedTarget } from "./overlay";
import { cornerOf, recorderPreferences as kept } from "./preferences";
import { FIRST_STATE, type ProjectChoice, type RecorderState, type StudioTarget } from "./state";

const REFRESH_MS = 1500;
const CLOCK_MS = 250;
const COUNT_MS = 1000;
const MOST_PROJECTS = 12;
const LONGEST_NAME = 120;

/** A project that waits for a recording. */
export interface Destination {
  projectId: string;
  progress(fraction: number): void;
  /** Answers whether the camera's film is missing there. */
  deliver(recording: HandedOffRecording): Promise<{ cameraLeftOut: boolean }>;
  withdraw(): void;
}

export interface SessionHost {
  /** The person's projects, the last used first. */
  projects(signal: AbortSignal): Promise<ProjectChoice[]>;
  openDestination(takeId: string, project: ProjectChoice | null): Promise<Destination>;
  track(event: string, properties: Record<string, unknown>): void;
}

const later = (ms: number) => new Promise<void>((done) => setTimeout(done, ms));

/** Leads one person's recording from the set-up bar to the project that gets it. */
export class RecorderSession {
  readonly state: RecorderState;
  private readonly set: (patch: Partial<RecorderState>) => void;
  private readonly overlay = createOverlay();
  private readonly take;
  private readonly stops: (() => void)[] = [];
  private disposed = false;

  private preparing: AbortController | null = null;
  private capture: OpenedCapture | null = null;
  private cursor: CursorRecorder | null = null;
  private active: ActiveTake | null = null;
  private clock: ReturnType<typeof setInterval> | undefined;
  /** Raised by whatever ends a countdown. */
  private countdowns = 0;
  private fromBar: StudioTarget | null = null;
  private refreshing: Promise<void> | null = null;
  private finishing: Promise<void> | null = null;
  private rendering: AbortController | null = null;
  /** It may have taken an hour to make: whoever sends it to a project once more doesn't wait again. */
  private film: { edit: RecordingEdit; content: StudioFilm } | null = null;
  private projectList: AbortController | null = null;

  constructor(
    readonly ownerId: string,
    private readonly host: SessionHost,
  ) {
    const [state, setState] = createStore<RecorderState>({
      ...FIRST_STATE,
      microphone: kept.microphone(),
      camera: kept.camera(),
      mode: kept.captureMode(),
      studioTarget: kept.studioTarget(),
    });
    this.state = state;
    this.set = (patch) => {
      if (this.disposed) return;
      setState(patch);
      void this.overlay.push(state);
    };
    this.take = createOpenTake(
      {
        document: () => unwrap(state).document,
        setDocument: (document) => setState({ document, isRendered: false }),
        isBusy: () => state.busy,
      },
      ownerId,
    );
    void this.start();
  }

  get edits() {
    return this.take.edits;
  }

  get supported(): boolean {
    return isCaptureSupported() && isRenderSupported();
  }

  get hasActiveWork(): boolean {
    return !["idle", "editing"].includes(this.state.phase) || this.state.renderFraction !== null;
  }

  get hasWorkToKeep(): boolean {
    return this.hasActiveWork || this.state.busy || this.take.writer.hasUnsaved();
  }

  private async start() {
    await pruneTakeOutputs().catch(() => {});
    await this.refreshTakes();
    const desktop = await recorderAvailability();
    if (this.disposed) return;
    if (!desktop) {
      this.fail("Recorder could not connect to the desktop capture service. Reopen Recorder and try again.");
      // Else this session would stay, and take up the next press in vain.
      this.set({ ready: true });
      return;
    }
    this.stops.push(onRecorderAction((event) => this.act(event)));
    const refreshDevices = () => void this.refreshDevices();
    navigator.mediaDevices.addEventListener("devicechange", refreshDevices);
    addEventListener("focus", refreshDevices);
    const keep = () => void this.take.writer.bestEffort();
    addEventListener("pagehide", keep);
    this.stops.push(() => {
      navigator.mediaDevices.removeEventListener("devicechange", refreshDevices);
      removeEventListener("focus", refreshDevices);
      removeEventListener("pagehide", keep);
    });
    this.set({ desktop, ready: true });
    await this.refreshSources();
    const shortcut = await armRecorderShortcut(true);
    if (this.disposed) void armRecorderShortcut(false);
    this.set({ shortcut });
  }

  private fail(error: string, more: Partial<RecorderState> = {}) {
    // A sentence on a hidden page helps nobody.
    this.set({ ...more, error, barOpen: false, picking: false });
  }

  dismissError(): void {
    this.set({ error: null });
  }

  dismissEnd(): void {
    this.set({ endedBecause: null });
  }

  async refreshTakes(): Promise<void> {
    const takes = await listTakes(this.ownerId).catch(() => []);
    this.set({ takes });
  }

  // ---- The set-up bar

  openBar(): void {
    const { desktop, phase, barOpen } = this.state;
    if (!desktop || phase !== "idle" || barOpen) return;
    this.set({ error: null, barOpen: true });
    void this.refreshSources();
    void this.refreshDevices();
    this.projectList?.abort();
    const request = new AbortController();
    this.projectList = request;
    this.host.projects(request.signal).then(
      (projects) => !request.signal.aborted && this.set({ projects: projects.slice(0, MOST_PROJECTS) }),
      () => {},
    );
  }

  closeBar(): void {
    if (!this.state.barOpen) return;
    this.projectList?.abort();
    this.fromBar = null;
    this.set({ barOpen: false, picking: false });
  }

  private refreshSources(): Promise<void> {
    this.refreshing ??= this.readSources().finally(() => {
      this.refreshing = null;
    });
    return this.refreshing;
  }

  private async readSources() {
    try {
      const sources = await listCaptureSources();
      const sourceId = defaultCaptureSource(sources, this.state.sourceId);
      this.set({ sources, sourceId, ...(sourceId !== this.state.sourceId && { area: null }) });
    } catch (error) {
      this.fail(messageOf(error, "Could not list screens."));
    }
    if (this.state.picking && !this.disposed) {
      setTimeout(() => this.state.picking && void this.refreshSources(), REFRESH_MS);
    }
  }

  private async refreshDevices() {
    const [microphones, cameras] = await Promise.all([listMicrophones(), listCameras()]);
    this.set({ microphones, cameras });
  }

  private chooseArea({ id, bounds, scaleFactor }: RecorderSource, wanted: RecorderArea) {
    if (!bounds) return;
    const area = clampRecorderArea(wanted, areaScreen(bounds, scaleFactor));
    kept.keepArea(id, area);
    this.set({ sourceId: id, area });
  }

  private chooseSource(value: string) {
    const id = value.startsWith(RECORDER_AREA_PREFIX) ? value.slice(RECORDER_AREA_PREFIX.length) : value;
    const source = this.state.sources.find((known) => known.id === id);
    if (!source) return;
    if (id === value || !source.bounds) this.set({ sourceId: id, area: null });
    else {
      const screen = areaScreen(source.bounds, source.scaleFactor);
      this.chooseArea(source, kept.area(id) ?? defaultRecorderArea(screen));
    }
  }

  private choosePreset(value: string) {
    const chosen = parseAreaPresetAction(value);
    if (!chosen) return;
    const { kind, area } = chosen;
    const label = areaPresetLabel(area);
    const others = kept.areaPresets().filter((preset) => preset.label !== label);
    if (kind === "delete") kept.keepAreaPresets(others);
    else if (kind === "save") {
      const all = [{ value: recorderAreaValue(area), label }, ...others];
      kept.keepAreaPresets(all.slice(0, RECORDER_AREA_PRESET_LIMIT));
    } else {
      const { sources, sourceId } = this.state;
      const screens = sources.filter(({ bounds }) => bounds);
      const screen = screens.find(({ id }) => id === sourceId) ?? screens[0];
      if (screen) this.chooseArea(screen, area);
    }
    this.set({});
  }

  private act({ action, value = "" }: RecorderActionEvent) {
    const { phase, barOpen, mode, sources, sourceId, area, microphones, cameras } = this.state;
    const isIdle = phase === "idle";
    const begin = () => (barOpen && mode === "image" ? this.captureImage() : this.record());
    switch (action) {
      case "stop":
        return void this.stop();
      case "pause":
        return this.pause();
      case "resume":
        return this.resume();
      case "discard":
        return void this.discard();
      case "toggle":
        if (phase === "recording") return void this.stop();
        // Without the bar a question is open, which comes first.
        if (isIdle) return barOpen ? void begin() : undefined;
        return void this.discard();
      case "bubble": {
        const corner = cornerOf(value);
        if (corner) kept.keepCameraCorner(corner);
        return;
      }
    }
    if (!barOpen || !isIdle) return;
    switch (action) {
      case "record":
        return void begin();
      case "close":
        return this.closeBar();
      case "source":
        return this.chooseSource(value);
      case "area": {
        const next = parseRecorderArea(value);
        const source = sources.find(({ id }) => id === sourceId);
        if (next && area && source) this.chooseArea(source, next);
        return;
      }
      case "preset":
        return this.choosePreset(value);
      case "microphone":
        if (!["off", "on"].includes(value) && !microphones.some(({ id }) => id === value)) return;
        kept.keepMicrophone(value);
        return this.set({ microphone: value });
      case "camera":
        if (value !== "off" && !cameras.some(({ id }) => id === value)) return;
        kept.keepCamera(value);
        return this.set({ camera: value });
      case "target":
        kept.keepStudioTarget(value);
        return this.set({ studioTarget: value });
      case "mode":
        if (value !== "video" && value !== "image") return;
        kept.keepCaptureMode(value);
        return this.set({ mode: value });
      case "picker":
        this.set({ picking: value === "open" });
        if (value === "open") void this.refreshSources();
    }
  }

  // ---- Recording

  private targetOfBar(): StudioTarget {
    const target = resolvedTarget(this.state);
    return { target, project: this.state.projects.find(({ id }) => id === target) ?? null };
  }

  /** Tells the desktop process what the next picture shows; answers the recorded part of the desktop. */
  private async selectSource(audio: boolean) {
    await this.refreshing;
    const { sourceId, area, sources } = this.state;
    if (!sourceId) throw new CaptureError("failed", "Choose a screen or window to record.");
    const source = sources.find(({ id }) => id === sourceId);
    const bounds = await selectCaptureSource(sourceId, audio);
    if (!area) return { bounds, crop: null, area };
    const crop = source?.bounds && normaliseCropArea(area, source.bounds);
    if (!crop || !bounds) {
      throw new CaptureError("failed", "That screen is no longer available. Choose the area again.");
    }
    return { bounds: { ...area, x: bounds.x + area.x, y: bounds.y + area.y }, crop, area };
  }

  async record(): Promise<void> {
    const { phase, ready, capturingImage, barOpen, microphone, systemAudio, desktop } = this.state;
    if (this.disposed || phase !== "idle" || !this.supported || !ready || capturingImage) return;
    this.fromBar = barOpen ? this.targetOfBar() : null;
    const preparing = new AbortController();
    this.preparing = preparing;
    const isCurrent = () => !this.disposed && this.preparing === preparing && !preparing.signal.aborted;
    this.set({ phase: "preparing", error: null, audio: null, picking: false });
    const camera = connectedCamera(this.state);
    try {
      const { bounds, crop, area } = await this.selectSource(systemAudio);
      const capture = await openScreenCapture(
        {
          systemAudio,
          microphone: microphone !== "off",
          ...(!["off", "on"].includes(microphone) && { microphoneDeviceId: microphone }),
          cameraDeviceId: camera?.id ?? null,
          crop,
        },
        preparing.signal,
        // Whoever follows the pointer can draw it afterwards.
        bounds && !systemAudio && desktop?.pointer === "granted"
          ? (signal) => openNativeScreenCapture(area, signal)
          : null,
      );
      if (!isCurrent()) return capture.cancel();
      this.capture = capture;
      this.cursor = bounds && createCursorRecorder(bounds);
      capture.onEnded((reason) => {
        if (this.disposed || this.capture !== capture) return;
        if (this.active) {
          this.set({ endedBecause: reason });
          void this.stop();
          return;
        }
        this.cancel();
        if (reason) this.fail(reason);
      });
      const { audio } = capture;
      this.set({ audio, cameraInUse: audio.camera?.status === "ready" ? camera : null });
      if (Object.values(audio).some(({ status }) => status === "missing")) {
        this.set({ phase: "audio-check" });
      } else await this.countDown(false);
    } catch (error) {
      if (!isCurrent()) return;
      this.cancel();
      if (error instanceof CaptureError && error.code === "denied") return;
      const message = messageOf(error, "The screen could not be captured.");
      this.host.track("failed", { error: message });
      this.fail(message);
    }
  }

  continueWithoutMissingAudio(): void {
    if (this.state.phase === "audio-check" && this.capture) void this.countDown(true);
  }

  private async countDown(allowMissingAudio: boolean) {
    const { capture } = this;
    const own = ++this.countdowns;
    const isCurrent = () => !this.disposed && this.countdowns === own && this.capture === capture;
    if (!capture) return;
    for (const count of [3, 2, 1]) {
      this.set({ phase: "countdown", countdown: count });
      await this.overlay.push(this.state);
      await later(COUNT_MS);
      if (!isCurrent()) return;
    }
    // Whoever sees the number go begins to speak: all that takes time comes before.
    const clear = () => {
      this.set({ countdown: 0 });
      return this.overlay.push(this.state);
    };
    try {
      const take = await capture.begin(this.cursor, { ownerId: this.ownerId, allowMissingAudio, clear });
      if (!isCurrent()) return void take.discard();
      this.active = take;
      this.clock = setInterval(() => this.set({ elapsedMs: take.recordedMs() }), CLOCK_MS);
      this.set({ phase: "recording", elapsedMs: 0, paused: false });
      this.host.track("started", { takeId: take.id });
      void take.ended.then(() => {
        if (this.active === take) void this.stop();
      });
    } catch (error) {
      if (!isCurrent()) return;
      const message = messageOf(error, "The recording could not start.");
      this.host.track("failed", { error: message });
      this.cancel();
      this.fail(message);
    }
  }

  pause(): void {
    if (this.active?.pause()) this.set({ paused: true, elapsedMs: this.active.recordedMs() });
  }

  resume(): void {
    if (this.active?.resume()) this.set({ paused: false });
  }

  private letGoOfCapture() {
    this.countdowns++;
    clearInterval(this.clock);
    this.preparing = null;
    this.capture = null;
    this.cursor = null;
    this.active = null;
  }

  private cancel() {
    const { capture, preparing } = this;
    this.letGoOfCapture();
    this.set({ phase: "idle", countdown: 0, audio: null, cameraInUse: null });
    preparing?.abort();
    capture?.cancel();
  }

  async discard(): Promise<void> {
    const { phase } = this.state;
    if (["preparing", "audio-check", "countdown"].includes(phase)) return this.cancel();
    const take = this.active;
    if (phase !== "recording" || !take) return;
    this.host.track("discarded", { takeId: take.id, durationMs: take.recordedMs() });
    this.letGoOfCapture();
    this.set({ phase: "idle", paused: false, audio: null, cameraInUse: null });
    await take.discard().catch(() => {});
    await this.refreshTakes();
  }

  stop(): Promise<void> {
    const take = this.active;
    if (this.state.phase !== "recording" || !take) return Promise.resolve();
    this.letGoOfCapture();
    this.set({ phase: "finishing", paused: false, audio: null, cameraInUse: null });
    this.finishing = this.finish(take).finally(() => {
      this.finishing = null;
    });
    return this.finishing;
  }

  private async finish(take: ActiveTake) {
    const target = this.fromBar;
    this.fromBar = null;
    this.set({ barOpen: false, picking: false });
    try {
      const { id, durationMs, width, height } = await take.stop();
      this.host.track("completed", { takeId: id, durationMs, width, height });
      await this.refreshTakes();
      await this.open(id);
      if (target && this.state.document?.source.id === id) this.set({ barTake: { id, ...target } });
    } catch (error) {
      const message = messageOf(error, "The recording could not be finished.");
      this.host.track("failed", { error: message });
      await this.refreshTakes();
      // Whoever is idle and has nothing to say is closed.
      this.fail(message, { phase: "idle", endedBecause: null });
    }
  }

  // ---- Screenshots

  async captureImage(): Promise<void> {
    const { desktop, barOpen, phase, capturingImage, area } = this.state;
    if (!desktop || !barOpen || phase !== "idle" || capturingImage) return;
    const target = this.targetOfBar();
    this.set({ capturingImage: true, error: null, picking: false });
    try {
      const { crop } = await this.selectSource(false);
      // The bar would be in the picture.
      await this.overlay.push(this.state);
      const now = new Date();
      const file = await takeScreenshot(now, area && crop);
      this.host.track("screenshot", { target: target.target });
      this.set({ barShot: { file, title: datedTitle("Screenshot", now.getTime()), ...target } });
      this.closeBar();
    } catch (error) {
      if (!(error instanceof CaptureError && error.code === "denied")) {
        this.fail(messageOf(error, "The screenshot could not be taken."));
      }
    } finally {
      this.set({ capturingImage: false });
    }
  }

  dropBarShot(): void {
    this.set({ barShot: null });
  }

  // ---- A finished take

  private async open(id: string) {
    const take = (await listTakes(this.ownerId)).find((known) => known.id === id);
    if (!take) throw new Error("The recording is no longer on this device.");
    await this.take.open(take);
    await this.dropFilm();
    this.set({ phase: "editing" });
  }

  /** Recovers it first where a crash has cut it off. */
  async openTake(id: string): Promise<boolean> {
    const { phase, busy, takes } = this.state;
    const take = takes.find((known) => known.id === id);
    if (this.disposed || busy || !take || (phase !== "idle" && phase !== "editing")) return false;
    this.set({ error: null, busy: true });
    try {
      if (!take.complete) await recoverTake(id, this.ownerId);
      await this.open(id);
      return true;
    } catch (error) {
      this.fail(messageOf(error, "The recording could not be opened."));
      return false;
    } finally {
      this.set({ busy: false });
      await this.refreshTakes();
    }
  }

  /** The person decides where it goes, which may take long: nothing is being saved meanwhile. */
  dropBarTake(): void {
    this.set({ barTake: null });
  }

  async closeDocument(): Promise<void> {
    if (this.state.phase !== "editing" || this.state.busy) return;
    await this.take.close();
    this.set({ phase: "idle", barTake: null });
  }

  async deleteTake(id: string): Promise<{ ok: boolean; message?: string }> {
    const { phase, busy, takes, document } = this.state;
    const refuse = (message: string) => ({ ok: false, message });
    if (this.disposed || busy || (phase !== "idle" && phase !== "editing")) {
      return refuse("Wait for the current recording or take action to finish, then try again.");
    }
    const take = takes.find((known) => known.id === id);
    if (!take)
      return refuse("This take is no longer available. Close this dialog and refresh the take list.");
    if (take.active) {
      return refuse("This take is recording or recovering in another tab. Try again after it finishes.");
    }
    const isOpen = document?.source.id === id;
    this.set({ busy: true });
    try {
      await this.take.remove(id);
      if (isOpen) {
        await this.dropFilm();
        this.set({ phase: "idle", barTake: null });
      }
      return { ok: true };
    } catch (error) {
      return refuse(`The take could not be fully deleted. Try again. ${messageOf(error, "")}`.trim());
    } finally {
      this.set({ busy: false });
      await this.refreshTakes();
    }
  }

  async renameTake(id: string, text: string): Promise<void> {
    const name = text.replace(/\s+/g, " ").trim().slice(0, LONGEST_NAME);
    const { document, takes } = this.state;
    const take = takes.find((known) => known.id === id);
    if (!take || !document || document.source.id !== id || !name || name === take.name) return;
    // Whoever sends it on at once sends it under the new name.
    this.set({ document: { ...unwrap(document), source: { ...unwrap(document).source, name } } });
    this.take.writer.schedule();
    try {
      await withTakeLock(id, () => writeTakeRecord({ ...unwrap(take), name }));
      await this.refreshTakes();
    } catch {
      this.fail("The name could not be saved on this device.");
    }
  }

  /** Prepares the open take and puts it into a project; answers whether it is there. */
  async renderAndOpenInStudio(project: ProjectChoice | null): Promise<boolean> {
    const edit = unwrap(this.state).document;
    const raw = this.take.raw();
    const { phase, busy, renderFraction } = this.state;
    if (!edit || !raw || phase !== "editing" || busy || renderFraction !== null) return false;
    const takeId = edit.source.id;
    const rendering = new AbortController();
    this.rendering = rendering;
    this.set({ busy: true, renderFraction: 0, error: null });
    let destination: Destination | null = null;
    try {
      destination = await this.host.openDestination(takeId, project);
      if (this.film?.edit !== edit) {
        await this.dropFilm();
        const content = await renderForStudio(edit, raw, await readTakeCamera(takeId), {
          signal: rendering.signal,
          corner: kept.cameraCorner(),
          onProgress: (fraction) => {
            this.set({ renderFraction: fraction });
            destination?.progress(fraction);
          },
        });
        this.film = { edit, content };
        this.set({ isRendered: true });
      }
      const { film, look, camera, lacksCamera } = this.film!.content;
      await this.noteProject(takeId, destination.projectId);
      const recording = { id: takeId, file: film.file, title: edit.source.name, look, camera };
      const { cameraLeftOut } = await destination.deliver(recording);
      this.host.track("studio", { takeId });
      await this.settleDelivered(takeId, cameraLeftOut || lacksCamera);
      return true;
    } catch (error) {
      destination?.withdraw();
      if (!rendering.signal.aborted) this.fail(messageOf(error, "Could not add the recording to Studio."));
      return false;
    } finally {
      this.rendering = null;
      this.set({ busy: false, renderFraction: null });
      if (this.disposed) await this.dropFilm();
    }
  }

  /** Saves the open take, as it is shown, where the person says; answers whether it is there. Throws what went wrong. */
  async exportToDevice(): Promise<boolean> {
    const { document, busy } = this.state;
    if (!document || busy) return false;
    // The browser shows its dialog only right after a press.
    const place = await askForRecordingFile(document.source.name);
    if (!place) return false;
    let isSaved = false;
    try {
      isSaved = await this.handOver(place.save);
    } finally {
      if (!isSaved) await place.discard().catch(() => {});
    }
    return isSaved;
  }

  /** As `exportToDevice`, to wherever the caller puts it. */
  saveToLibrary(upload: (film: File, signal: AbortSignal) => Promise<unknown>): Promise<boolean> {
    return this.handOver(upload);
  }

  private async handOver(take: (film: File, signal: AbortSignal) => Promise<unknown>): Promise<boolean> {
    const edit = unwrap(this.state).document;
    const raw = this.take.raw();
    const { phase, busy } = this.state;
    if (!edit || !raw || phase !== "editing" || busy) return false;
    const rendering = new AbortController();
    const { signal } = rendering;
    this.rendering = rendering;
    this.set({ busy: true, renderFraction: 0 });
    let film: RenderedFile | null = null;
    try {
      const onProgress = (renderFraction: number) => this.set({ renderFraction });
      film = await renderScreen(edit, raw, { signal, onProgress, cursor: edit.cursor });
      await take(film.file, signal);
      return true;
    } catch (error) {
      if (signal.aborted) return false;
      throw error;
    } finally {
      this.rendering = null;
      this.set({ busy: false, renderFraction: null });
      await film?.dispose();
    }
  }

  /** Ends the making of a file. */
  cancelRender(): void {
    this.rendering?.abort();
  }

  private async dropFilm() {
    const { film } = this;
    this.film = null;
    this.set({ isRendered: false });
    await film?.content.dispose();
  }

  /** Whoever starts the application again after a crash finds out there whether the take has arrived. */
  private async noteProject(takeId: string, projectId: string) {
    const take = this.state.takes.find(({ id }) => id === takeId);
    if (take)
      await withTakeLock(takeId, () => writeTakeRecord({ ...unwrap(take), projectId })).catch(() => {});
    await this.refreshTakes();
  }

  /** What reached the project whole needs no second place here. */
  private async settleDelivered(takeId: string, lacksCamera: boolean) {
    const take = this.state.takes.find(({ id }) => id === takeId);
    if (take) {
      const { awaitingStudio: _, ...record } = unwrap(take);
      const left = lacksCamera ? { lacksCamera: true as const } : { delivered: true as const };
      // Before anything goes: whatever ends the application now, nobody is offered what has arrived.
      await withTakeLock(takeId, () => writeTakeRecord({ ...record, ...left })).catch(() => {});
    }
    if (lacksCamera) await this.take.close();
    else await this.take.remove(takeId);
    await this.dropFilm();
    this.set({ phase: "idle", barTake: null });
    await this.refreshTakes();
  }

  // ---- The end

  /** Leaves everything on disk in such a state that the next start can go on with it. */
  async stopForShutdown(): Promise<void> {
    this.rendering?.abort();
    if (this.finishing) await this.finishing;
    else if (this.active) {
      const take = this.active;
      this.letGoOfCapture();
      this.set({ phase: "finishing" });
      await take.stop().catch(() => {});
      this.set({ phase: "idle" });
    } else if (this.state.phase !== "editing" && this.state.phase !== "idle") this.cancel();
    await this.take.writer.bestEffort();
  }

  flushEdits(): Promise<void> {
    return this.take.writer.flush();
  }

  dispose(): void {
    if (this.disposed) return;
    const { active, capture, preparing } = this;
    this.letGoOfCapture();
    this.projectList?.abort();
    this.rendering?.abort();
    for (const stop of this.stops) stop();
    void this.overlay.clear();
    void armRecorderShortcut(false);
    this.disposed = true;
    if (active) void active.stop().catch(() => {});
    else {
      preparing?.abort();
      capture?.cancel();
    }
    // A project may be reading it.
    if (!this.state.busy) void this.dropFilm();
    void this.take.close().catch(() => {});
  }
}
