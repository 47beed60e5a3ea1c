/*
 * Leads a recording from opening the capture to the finished take. The phases are preparing, an
 * audio check if something is missing, countdown, recording and finishing, and the field now holds
 * the present one with what is open in it. Starting and counting down check after their waits that
 * they are still current, as a cancel or a lost device may have come in between. The shared state
 * gets the phase to show, and a finished take is opened through the session's takes.
 */
import { pause } from "@ground/basics";
import {
  type RecordingSession as ActiveTake,
  CaptureError,
  type CursorRecorder,
  createCursorRecorder,
  messageOf,
  type OpenedCapture,
  openNativeScreenCapture,
  openScreenCapture,
} from "../capture";
import type { SessionCore } from "./core";
import { connectedCamera } from "./overlay";
import type { SetupBar } from "./setup-bar";
import type { RecorderState, StudioTarget } from "./state";
import type { SessionTakes } from "./takes";

/**
 * How often the shown time is taken from the running take.
 */
const CLOCK_MS = 250;
const COUNT_MS = 1000;

/** What is open before the first picture is kept. */
interface Opened {
  /**
   * Aborting it tells a start that still waits that it is no longer wanted.
   */
  opening: AbortController;
  capture: OpenedCapture;
  cursor: CursorRecorder | null;
}

/**
 * Each phase carries what has to be closed or awaited when it ends. The undefined capture in two
 * of them lets captureEnded compare the capture without asking for the phase first.
 */
type Phase =
  | { phase: "preparing"; opening: AbortController; capture?: undefined }
  | ({ phase: "audio-check" | "countdown" } & Opened)
  | { phase: "recording"; capture: OpenedCapture; take: ActiveTake; clock: ReturnType<typeof setInterval> }
  | { phase: "finishing"; finished: Promise<void>; capture?: undefined };

const NOTHING_OPEN: Partial<RecorderState> = { paused: false, audio: null, cameraInUse: null };

/** From the press that begins a recording to its take. */
export class Recording {
  /** Whoever has waited in a phase goes on only while it is still the present one. */
  private now: Phase | null = null;
  /** Where it goes when it was begun from the bar. */
  private fromBar: StudioTarget | null = null;

  constructor(
    private readonly core: SessionCore,
    private readonly bar: SetupBar,
    private readonly takes: SessionTakes,
  ) {}

  async start(): Promise<void> {
    const { core, bar } = this;
    const { barOpen, microphone, systemAudio, desktop } = core.state;
    // Kept from the moment of the press, as finish needs it when the recording is over.
    this.fromBar = barOpen ? bar.target() : null;
    const opening = new AbortController();
    // The signal counts here and not the phase, since closeOpened aborts it whenever a start is
    // given up before the recording.
    const isCurrent = () => !opening.signal.aborted && !core.isOver();
    this.enter({ phase: "preparing", opening }, { error: null, audio: null, picking: false });
    const camera = connectedCamera(core.state);
    try {
      const { bounds, crop, area } = await bar.selectSource(systemAudio);
      // The microphone "on" passes no device, which leaves the default one. The native capture is
      // offered just when the bounds are known, no system audio is wanted and the pointer may be
      // followed.
      const capture = await openScreenCapture(
        {
          systemAudio,
          microphone: microphone !== "off",
          ...(!["off", "on"].includes(microphone) && { microphoneDeviceId: microphone }),
          cameraDeviceId: camera?.id ?? null,
          crop,
        },
        opening.signal,
        // Whoever follows the pointer can draw it afterwards.
        bounds && !systemAudio && desktop?.pointer === "granted"
          ? (signal) => openNativeScreenCapture(area, signal)
          : null,
      );
      // When the start was cancelled during the wait, the phase had no capture yet that could be
      // closed, so it is closed here.
      if (!isCurrent()) return capture.cancel();
      const { audio } = capture;
      const opened = { opening, capture, cursor: bounds && createCursorRecorder(bounds) };
      core.set({ audio, cameraInUse: audio.camera?.status === "ready" ? camera : null });
      // The camera is among these values too, so a missing one also waits for the person.
      if (Object.values(audio).some(({ status }) => status === "missing")) {
        this.enter({ phase: "audio-check", ...opened });
      } else void this.countDown(opened, false);
      // Maybe at once.
      capture.onEnded((reason) => this.captureEnded(capture, reason));
    } catch (error) {
      if (!isCurrent()) return;
      this.cancel();
      if (error instanceof CaptureError && error.code === "denied") return;
      this.failed(error, "The screen could not be captured.");
    }
  }

  continueWithoutMissingAudio(): void {
    // The countdown is entered at once, so a second press finds another phase and does nothing.
    if (this.now?.phase === "audio-check") void this.countDown(this.now, true);
  }

  pause(): void {
    const { now, core } = this;
    if (now?.phase === "recording" && now.take.pause())
      core.set({ paused: true, elapsedMs: now.take.recordedMs() });
  }

  resume(): void {
    const { now, core } = this;
    if (now?.phase === "recording" && now.take.resume()) core.set({ paused: false });
  }

  /**
   * A second call does nothing, because the first leaves the recording phase before it waits for
   * anything.
   */
  stop(): Promise<void> {
    const { now, core } = this;
    if (now?.phase !== "recording") return Promise.resolve();
    this.leave();
    core.set({ phase: "finishing", ...NOTHING_OPEN });
    const finished = this.finish(now.take).finally(() => {
      // Another recording may have begun by now, and its phase must stay.
      if (this.now?.phase === "finishing") this.now = null;
    });
    // The finally above runs after this line even if finish ends quickly, as promise callbacks
    // wait for the running code.
    this.now = { phase: "finishing", finished };
    return finished;
  }

  async discard(): Promise<void> {
    const { now, core, takes } = this;
    // A take that is being finished can no longer be discarded.
    if (!now || now.phase === "finishing") return;
    if (now.phase !== "recording") return this.cancel();
    const { take } = now;
    core.host.trackRecorderEvent("discarded", { takeId: take.id, durationMs: take.recordedMs() });
    // Left before the take is discarded, so that its end does not count as one that calls for
    // stop.
    this.leave();
    core.set({ phase: "idle", ...NOTHING_OPEN });
    await take.discard().catch(() => {});
    await takes.refresh();
  }

  /** The application ends: the next start can go on with what is on the disk. */
  async stopForShutdown(): Promise<void> {
    const { now, core } = this;
    // Joins the finishing that is under way instead of stopping the take twice.
    if (now?.phase === "finishing") return now.finished;
    if (now?.phase !== "recording") return now ? this.cancel() : undefined;
    this.leave();
    core.set({ phase: "finishing" });
    // Unlike stop, this neither opens the take nor reports an error.
    await now.take.stop().catch(() => {});
    core.set({ phase: "idle" });
  }

  /** Nobody is left to show it to. */
  dispose(): void {
    const { now } = this;
    this.leave();
    if (now?.phase === "recording") void now.take.stop().catch(() => {});
    else this.closeOpened(now);
  }

  private enter(next: Phase, more: Partial<RecorderState> = {}) {
    this.now = next;
    this.core.set({ phase: next.phase, ...more });
  }

  private leave() {
    // The interval would otherwise go on setting the elapsed time after the recording.
    if (this.now?.phase === "recording") clearInterval(this.now.clock);
    this.now = null;
  }

  private closeOpened(phase: Phase | null) {
    // Phases with an opening are those before the recording; a running take has to be stopped or
    // discarded itself.
    if (!phase || !("opening" in phase)) return;
    phase.opening.abort();
    phase.capture?.cancel();
  }

  private cancel() {
    const { now, core } = this;
    // The phase is left before the capture is closed, so if closing makes the capture report its
    // end, captureEnded ignores it.
    this.leave();
    core.set({ phase: "idle", countdown: 0, audio: null, cameraInUse: null });
    this.closeOpened(now);
  }

  private failed(error: unknown, otherwise: string, more?: Partial<RecorderState>) {
    const message = messageOf(error, otherwise);
    this.core.host.trackRecorderEvent("failed", { error: message });
    this.core.fail(message, more);
  }

  private async countDown({ opening, capture, cursor }: Opened, allowMissingAudio: boolean) {
    const { core } = this;
    // A new object for each countdown, so that comparing by identity tells this one from a later
    // one.
    const own: Phase = { phase: "countdown", opening, capture, cursor };
    const isCurrent = () => this.now === own && !core.isOver();
    this.enter(own, { countdown: 3 });
    for (const countdown of [3, 2, 1]) {
      core.set({ countdown });
      // The second begins once the number is on the screen, or a slow window would shorten it.
      await core.pushOverlay();
      await pause(COUNT_MS);
      if (!isCurrent()) return;
    }
    // Whoever sees the number go begins to speak: all that takes time comes before.
    const clear = () => {
      core.set({ countdown: 0 });
      return core.pushOverlay();
    };
    try {
      const take = await capture.begin(cursor, { ownerId: core.ownerId, allowMissingAudio, clear });
      // Given up while the take began: no phase holds it, so nobody else would discard it.
      if (!isCurrent()) return void take.discard();
      const clock = setInterval(() => core.set({ elapsedMs: take.recordedMs() }), CLOCK_MS);
      this.enter({ phase: "recording", capture, take, clock }, { elapsedMs: 0, paused: false });
      core.host.trackRecorderEvent("started", { takeId: take.id });
      // A take can end without stop being called. The check ignores the end of one that was
      // already stopped or discarded, or that a later take has replaced.
      void take.ended.then(() => {
        if (this.now?.phase === "recording" && this.now.take === take) void this.stop();
      });
    } catch (error) {
      if (!isCurrent()) return;
      this.cancel();
      this.failed(error, "The recording could not start.");
    }
  }

  /** The screen or a device has gone. */
  private captureEnded(capture: OpenedCapture, reason: string | null) {
    const { now, core } = this;
    // Reports from an earlier capture are ignored, as are those that come while the take is being
    // finished.
    if (core.isOver() || now?.capture !== capture) return;
    if (now.phase === "recording") {
      // What was recorded until then is kept: the take is finished as usual, with the reason
      // beside it. Before the recording there is nothing to keep, so that case cancels.
      core.set({ endedBecause: reason });
      void this.stop();
      return;
    }
    this.cancel();
    if (reason) core.fail(reason);
  }

  private async finish(take: ActiveTake) {
    const { core, takes, fromBar } = this;
    // Cleared at once, so the target counts for this take alone.
    this.fromBar = null;
    core.set({ barOpen: false, picking: false });
    try {
      const { id, durationMs, width, height } = await take.stop();
      core.host.trackRecorderEvent("completed", { takeId: id, durationMs, width, height });
      await takes.refresh();
      await takes.open(id);
      // Another take, or none, may be open after the waits, and the bar's target must not be tied
      // to that.
      if (fromBar && core.state.document?.source.id === id) core.set({ barTake: { id, ...fromBar } });
    } catch (error) {
      await takes.refresh();
      // Whoever is idle and has nothing to say is closed.
      this.failed(error, "The recording could not be finished.", { phase: "idle", endedBecause: null });
    }
  }
}
