/*
 * Holds the state of the window's single recording and calls back whenever it is set or cleared. A
 * tab takes it by a claim or a first update, and loses it by a release, an idle update or its page
 * leaving. While one tab owns it, another's claim throws and another's release does nothing.
 */
import type { RecorderOverlay } from "@contracts/recorder-overlay";
import type { DesktopRecordingState } from "@contracts/tabs";
import { whenPageLeaves } from "../pages";
import type { TabView } from "./tab";

/** What the recorder shows over the recorded screen, and how far it is. */
export type OverlayState = Pick<RecorderOverlay, "kind" | "count" | "elapsedMs" | "paused" | "phase">;

/** The window has one recording at a time, and one tab owns it. */
export class RecordingOwner {
  private recording: DesktopRecordingState | undefined;

  constructor(
    private readonly isTab: (id: number) => boolean,
    private readonly changed: () => void,
  ) {}

  get state(): DesktopRecordingState | undefined {
    // A copy, so a caller can't change the kept state without the callback.
    return this.recording && { ...this.recording };
  }

  /** A recording ends with the document that records. */
  follow(view: Pick<TabView, "id" | "onNewDocument" | "onMoved" | "onProcessGone" | "onGone">): void {
    whenPageLeaves(view, () => this.release(view.id));
  }

  claim(tabId: number): void {
    if (!this.isTab(tabId)) throw new Error("Unknown recorder tab");
    if (this.recording && this.recording.tabId !== tabId) {
      throw new Error("A recording is already in progress. Stop it from the recording bar first.");
    }
    if (!this.recording) this.set({ tabId, phase: "preparing", count: 0, elapsedMs: 0 });
  }

  update(tabId: number, { kind, count, elapsedMs, paused, phase }: OverlayState): void {
    // A given phase wins; without one, "bar" means "recording" and "setup" falls through to
    // "idle".
    const now = phase ?? (kind === "bar" ? "recording" : kind === "countdown" ? "countdown" : "idle");
    if (now === "idle") {
      this.release(tabId);
      return;
    }
    // Throws before another tab's state is overwritten; with no recording yet, "preparing" is set
    // first.
    this.claim(tabId);
    this.set({ tabId, phase: now, count, elapsedMs, ...(paused === true && { paused }) });
  }

  release(tabId: number): void {
    if (this.recording?.tabId === tabId) this.set(undefined);
  }

  private set(recording: DesktopRecordingState | undefined) {
    this.recording = recording;
    this.changed();
  }
}
