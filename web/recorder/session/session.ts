/*
 * Ties the parts of a recording session together around one reactive state. The bar, the
 * microphone test, the takes and the recording share a core object and change the state through
 * its `set`, which also pushes it to the overlay. Presses on the overlay come back as events, and
 * `act` sends them on according to the phase. The constructor starts `begin` without waiting for
 * it, so `start` refuses until `ready` is set. After `dispose`, `set` does nothing.
 */
import type { RecorderActionEvent } from "@contracts/recorder-overlay";
import { createStore } from "solid-js/store";
import { armRecorderShortcut, isCaptureSupported, onRecorderAction, recorderAvailability } from "../capture";
import { isRenderSupported } from "../render";
import { pruneTakeOutputs } from "../takes";
import type { SessionCore, SessionHost } from "./core";
import { BarMicrophoneTest } from "./microphone-test";
import { createOverlay } from "./overlay";
import { cornerOf, recorderPreferences as kept } from "./preferences";
import { Recording } from "./recording";
import { SetupBar } from "./setup-bar";
import { FIRST_STATE, type ProjectChoice, type RecorderState } from "./state";
import { SessionTakes } from "./takes";

/** Leads one person's recording from the set-up bar to the project that gets it. */
export class RecorderSession {
  readonly state: RecorderState;
  private readonly core: SessionCore;
  private readonly bar: SetupBar;
  private readonly microphoneTest: BarMicrophoneTest;
  private readonly recording: Recording;
  private readonly takes: SessionTakes;
  private readonly overlay = createOverlay();
  /**
   * What `begin` has attached, as functions that detach it again; `dispose` runs them.
   */
  private readonly stops: (() => void)[] = [];
  private disposed = false;

  constructor(
    readonly ownerId: string,
    host: SessionHost,
  ) {
    const [state, setState] = createStore<RecorderState>({
      ...FIRST_STATE,
      microphone: kept.microphone(),
      camera: kept.camera(),
      mode: kept.captureMode(),
      studioTarget: kept.studioTarget(),
    });
    this.state = state;
    // The test is reviewed after the store has changed, so it sees the new state. `microphoneTest`
    // is assigned further down, so nothing may call `set` before that, the constructor of
    // `SetupBar` included.
    const set = (patch: Partial<RecorderState>) => {
      if (this.disposed) return;
      setState(patch);
      this.microphoneTest.review();
      void this.overlay.push(state);
    };
    this.core = {
      ownerId,
      host,
      state,
      set,
      pushOverlay: () => this.overlay.push(state),
      // Goes past `set`, so an edit neither pushes the overlay nor reviews the microphone test. It
      // resets `isRendered`, because a film made from the former document no longer matches.
      setDocument: (document) => setState({ document, isRendered: false }),
      // A sentence on a hidden page helps nobody.
      fail: (error, more) => set({ ...more, error, barOpen: false, picking: false }),
      isOver: () => this.disposed,
    };
    this.bar = new SetupBar(this.core);
    this.microphoneTest = new BarMicrophoneTest(this.core);
    this.takes = new SessionTakes(this.core);
    // Comes last because it is handed the bar and the takes, which have to exist by then.
    this.recording = new Recording(this.core, this.bar, this.takes);
    void this.begin();
  }

  get edits() {
    return this.takes.opened.edits;
  }

  get supported(): boolean {
    return isCaptureSupported() && isRenderSupported();
  }

  /**
   * The fraction is compared with null and not tested for truth: a render that stands at 0 while
   * the phase is "editing" is active work too.
   */
  get hasActiveWork(): boolean {
    return !["idle", "editing"].includes(this.state.phase) || this.state.renderFraction !== null;
  }

  get hasWorkToKeep(): boolean {
    return this.hasActiveWork || this.state.busy || this.takes.opened.writer.hasUnsaved();
  }

  /**
   * Failing to prune is ignored, since the session can do without it. The takes are read before
   * the desktop process is asked, so they are listed even if it can't be reached.
   */
  private async begin() {
    const { core, bar } = this;
    await pruneTakeOutputs().catch(() => {});
    await this.refreshTakes();
    const desktop = await recorderAvailability();
    // The session may have ended during the waits above. From here to `ready` nothing is awaited,
    // so `dispose` finds either none of the listeners in `stops` or all of them.
    if (this.disposed) return;
    if (!desktop) {
      core.fail("Recorder could not connect to the desktop capture service. Reopen Recorder and try again.");
      // Else this session would stay, and take up the next press in vain.
      core.set({ ready: true });
      return;
    }
    this.stops.push(onRecorderAction((event) => this.act(event)));
    const refreshDevices = () => void bar.refreshDevices();
    navigator.mediaDevices.addEventListener("devicechange", refreshDevices);
    addEventListener("focus", refreshDevices);
    // Looks up the open take's writer when the page goes, not now, and can't wait for the result.
    const keep = () => void this.takes.opened.writer.bestEffort();
    addEventListener("pagehide", keep);
    this.stops.push(() => {
      navigator.mediaDevices.removeEventListener("devicechange", refreshDevices);
      removeEventListener("focus", refreshDevices);
      removeEventListener("pagehide", keep);
    });
    core.set({ desktop, ready: true });
    await bar.refreshSources();
    const shortcut = await armRecorderShortcut(true);
    // `dispose` may have run while the shortcut was being armed, and its own disarming may have
    // come too early to count. The `set` below does nothing in that case.
    if (this.disposed) void armRecorderShortcut(false);
    core.set({ shortcut });
  }

  /** The person presses something over the screen, or the key. */
  private act(event: RecorderActionEvent) {
    // Actions in the switch don't depend on the bar, except that "toggle" asks whether it is open.
    // What the switch doesn't return from is a choice on the bar.
    const { phase, barOpen, mode } = this.state;
    const isIdle = phase === "idle";
    const begin = () => (barOpen && mode === "image" ? this.bar.captureImage() : this.start());
    switch (event.action) {
      case "stop":
        return void this.stop();
      case "pause":
        return this.pause();
      case "resume":
        return this.resume();
      case "discard":
        return void this.discard();
      // One key for three things: it stops a recording, begins one from the open bar when idle,
      // and discards in any other phase.
      case "toggle":
        if (phase === "recording") return void this.stop();
        // Without the bar a question is open, which comes first.
        if (isIdle) return barOpen ? void begin() : undefined;
        return void this.discard();
      case "bubble": {
        const corner = cornerOf(event.value ?? "");
        // An unknown corner is ignored. A known one is only kept as a preference; the state stays
        // as it is.
        if (corner) kept.keepCameraCorner(corner);
        return;
      }
    }
    // A press on the bar that arrives after it has closed or the phase has moved on is dropped
    // here.
    if (!barOpen || !isIdle) return;
    if (event.action === "record") void begin();
    else if (event.action === "close") this.closeBar();
    else if (event.action === "microphone-test") {
      if (event.value === "on") this.microphoneTest.start();
      else this.microphoneTest.stop();
    } else this.bar.choose(event);
  }

  dismissError(): void {
    this.core.set({ error: null });
  }

  dismissEnd(): void {
    this.core.set({ endedBecause: null });
  }

  openBar(): void {
    this.bar.open();
  }

  closeBar(): void {
    this.bar.close();
  }

  dropBarShot(): void {
    this.core.set({ barShot: null });
  }

  // ---- Recording

  async start(): Promise<void> {
    const { phase, ready, capturingImage } = this.state;
    // A screenshot under way has told the desktop process its own source, which a recording begun
    // now would replace.
    if (this.disposed || phase !== "idle" || !this.supported || !ready || capturingImage) return;
    await this.recording.start();
  }

  continueWithoutMissingAudio(): void {
    this.recording.continueWithoutMissingAudio();
  }

  pause(): void {
    this.recording.pause();
  }

  resume(): void {
    this.recording.resume();
  }

  discard(): Promise<void> {
    return this.recording.discard();
  }

  stop(): Promise<void> {
    return this.recording.stop();
  }

  // ---- A finished take

  refreshTakes(): Promise<void> {
    return this.takes.refresh();
  }

  openTake(id: string): Promise<boolean> {
    return this.takes.openTake(id);
  }

  /** The person decides where it goes, which may take long: nothing is being saved meanwhile. */
  dropBarTake(): void {
    this.core.set({ barTake: null });
  }

  closeDocument(): Promise<void> {
    return this.takes.closeDocument();
  }

  deleteTake(id: string): Promise<{ ok: boolean; message?: string }> {
    return this.takes.deleteTake(id);
  }

  renameTake(id: string, name: string): Promise<void> {
    return this.takes.renameTake(id, name);
  }

  renderAndOpenInStudio(project: ProjectChoice | null): Promise<boolean> {
    return this.takes.renderAndOpenInStudio(project);
  }

  exportToDevice(): Promise<boolean> {
    return this.takes.exportToDevice();
  }

  /** As `exportToDevice`, to wherever the caller puts it. */
  saveToLibrary(upload: (film: File, signal: AbortSignal) => Promise<unknown>): Promise<boolean> {
    return this.takes.handOver(upload);
  }

  cancelRender(): void {
    this.takes.cancelRender();
  }

  flushEdits(): Promise<void> {
    return this.takes.opened.writer.flush();
  }

  // ---- The end

  /** Leaves everything on disk in such a state that the next start can go on with it. */
  async stopForShutdown(): Promise<void> {
    // The recording ends before the edits are written, so the last step saves through whichever
    // writer is the open one by then.
    this.microphoneTest.stop();
    this.takes.cancelRender();
    await this.recording.stopForShutdown();
    await this.takes.opened.writer.bestEffort();
  }

  /**
   * The flag is set only after the microphone test and the render were told to stop, so what they
   * report at once through `set` still reaches the state. The recording and the takes are disposed
   * of with `isOver` already true. A second call does nothing.
   */
  dispose(): void {
    if (this.disposed) return;
    this.microphoneTest.stop();
    this.bar.forgetProjects();
    this.takes.cancelRender();
    for (const stop of this.stops) stop();
    void this.overlay.clear();
    void armRecorderShortcut(false);
    this.disposed = true;
    this.recording.dispose();
    this.takes.dispose();
  }
}
