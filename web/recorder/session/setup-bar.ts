/*
 * Handles what is chosen before a recording, and takes screenshots. Opening the bar loads screens,
 * devices and projects side by side, and each answer enters the shared state when it arrives.
 * Sources and devices are checked against those lists before they are accepted. An area belongs to
 * one screen, so a change of source clears or replaces it. `selectSource` finally turns source and
 * area into what the desktop process is told and what is cropped.
 */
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
import {
  CaptureError,
  datedTitle,
  defaultCaptureSource,
  listCameras,
  listCaptureSources,
  listMicrophones,
  messageOf,
  normaliseCropArea,
  selectCaptureSource,
  takeScreenshot,
} from "../capture";
import type { SessionCore } from "./core";
import { resolvedTarget } from "./overlay";
import { recorderPreferences as kept } from "./preferences";
import type { StudioTarget } from "./state";

/**
 * The pause between the end of one listing and the start of the next while the picker is open.
 */
const REFRESH_MS = 1500;
const MOST_PROJECTS = 12;

/** Before a recording: what is recorded, with which devices, and where it goes. Screenshots need no more than that. */
export class SetupBar {
  /**
   * The listing under way, shared by all who ask meanwhile; null between listings.
   */
  private refreshing: Promise<void> | null = null;
  private projectList: AbortController | null = null;

  constructor(private readonly core: SessionCore) {}

  open(): void {
    const { core } = this;
    const { desktop, phase, barOpen } = core.state;
    if (!desktop || phase !== "idle" || barOpen) return;
    core.set({ error: null, barOpen: true });
    void this.refreshSources();
    void this.refreshDevices();
    // Ends an earlier request, so that its late answer can't replace the newer one. The check of
    // `aborted` below holds even if the host goes on regardless. A failed request leaves the
    // former projects in place.
    this.forgetProjects();
    const request = new AbortController();
    this.projectList = request;
    core.host.projects(request.signal).then(
      (projects) => !request.signal.aborted && core.set({ projects: projects.slice(0, MOST_PROJECTS) }),
      () => {},
    );
  }

  /**
   * Clearing `picking` also ends the repeated listing: the timer looks at it before it lists
   * again.
   */
  close(): void {
    if (!this.core.state.barOpen) return;
    this.forgetProjects();
    this.core.set({ barOpen: false, picking: false });
  }

  /** Asks for them no longer. */
  forgetProjects(): void {
    this.projectList?.abort();
  }

  /** What the person has chosen there. */
  choose({ action, value = "" }: RecorderActionEvent) {
    const { core } = this;
    const { sources, sourceId, area, microphones, cameras } = core.state;
    switch (action) {
      case "source":
        return this.chooseSource(value);
      case "area": {
        const next = parseRecorderArea(value);
        const source = sources.find(({ id }) => id === sourceId);
        // Only moves or resizes an area that is already there; it can't turn a whole screen into
        // an area.
        if (next && area && source) this.chooseArea(source, next);
        return;
      }
      case "preset":
        return this.choosePreset(value);
      case "microphone":
        // A device that is no longer listed is refused before it is kept, so it can't become the
        // preference. The camera has no "on", only "off" or a device.
        if (!["off", "on"].includes(value) && !microphones.some(({ id }) => id === value)) return;
        kept.keepMicrophone(value);
        return core.set({ microphone: value });
      case "camera":
        if (value !== "off" && !cameras.some(({ id }) => id === value)) return;
        kept.keepCamera(value);
        return core.set({ camera: value });
      case "target":
        return this.setStudioTarget(value);
      case "mode":
        return this.setCaptureMode(value);
      case "picker":
        // Set before the listing starts, because `readSources` looks at it when done to decide
        // whether to list again.
        core.set({ picking: value === "open" });
        if (value === "open") void this.refreshSources();
    }
  }

  /** Where a recording goes that begins now. */
  target(): StudioTarget {
    const { state } = this.core;
    const target = resolvedTarget(state);
    // No project is found for a target such as "new", which gives null.
    return { target, project: state.projects.find(({ id }) => id === target) ?? null };
  }

  /** Tells the desktop process what the next picture shows; answers the recorded part of the desktop. */
  async selectSource(audio: boolean) {
    // A listing under way may change the source and clear the area, so both are read only after
    // it. It reports its own errors, so a failed listing doesn't end up here.
    await this.refreshing;
    const { sourceId, area, sources } = this.core.state;
    if (!sourceId) throw new CaptureError("failed", "Choose a screen or window to record.");
    const source = sources.find(({ id }) => id === sourceId);
    const bounds = await selectCaptureSource(sourceId, audio);
    if (!area) return { bounds, crop: null, area };
    const crop = source?.bounds && normaliseCropArea(area, source.bounds);
    if (!crop || !bounds) {
      throw new CaptureError("failed", "That screen is no longer available. Choose the area again.");
    }
    // The area counts from the corner of its screen, the answer from that of the desktop: an area
    // at x 100, y 50 on a screen that begins at x 1920, y 0 lies at x 2020, y 50. Its size stays.
    return { bounds: { ...area, x: bounds.x + area.x, y: bounds.y + area.y }, crop, area };
  }

  async captureImage(): Promise<void> {
    const { core } = this;
    const { desktop, barOpen, phase, capturingImage, area } = core.state;
    if (!desktop || !barOpen || phase !== "idle" || capturingImage) return;
    // Read before anything is awaited, so the screenshot goes where the bar pointed when it was
    // pressed.
    const target = this.target();
    // Keeps a second press and `RecorderSession.start` out until the end. `set` pushes the overlay
    // without waiting for it, hence the awaited push further down.
    core.set({ capturingImage: true, error: null, picking: false });
    try {
      const { crop } = await this.selectSource(false);
      // The bar would be in the picture.
      await core.pushOverlay();
      const now = new Date();
      const file = await takeScreenshot(now, area && crop);
      core.host.trackRecorderEvent("screenshot", { target: target.target });
      core.set({ barShot: { file, title: datedTitle("Screenshot", now.getTime()), ...target } });
      this.close();
    } catch (error) {
      // A denied capture shows no error and leaves the bar open for another try; any other failure
      // closes it through `fail`.
      if (!(error instanceof CaptureError && error.code === "denied")) {
        core.fail(messageOf(error, "The screenshot could not be taken."));
      }
    } finally {
      core.set({ capturingImage: false });
    }
  }

  refreshSources(): Promise<void> {
    // Callers during a listing get the same promise. It is cleared on failure too, or no later
    // call would list again.
    this.refreshing ??= this.readSources().finally(() => {
      this.refreshing = null;
    });
    return this.refreshing;
  }

  async refreshDevices(): Promise<void> {
    const [microphones, cameras] = await Promise.all([listMicrophones(), listCameras()]);
    this.core.set({ microphones, cameras });
  }

  private async readSources() {
    const { core } = this;
    const { state } = core;
    try {
      const sources = await listCaptureSources();
      const sourceId = defaultCaptureSource(sources, state.sourceId);
      // The present source is offered as the first choice. If another one comes back, the area
      // goes, since it was measured on the former screen.
      core.set({ sources, sourceId, ...(sourceId !== state.sourceId && { area: null }) });
    } catch (error) {
      core.fail(messageOf(error, "Could not list screens."));
    }
    if (state.picking && !core.isOver()) {
      // The next listing is timed from the end of this one, so slow listings don't pile up.
      // `picking` is asked again after the pause, as the picker may have closed.
      setTimeout(() => state.picking && void this.refreshSources(), REFRESH_MS);
    }
  }

  private setStudioTarget(studioTarget: string) {
    kept.keepStudioTarget(studioTarget);
    this.core.set({ studioTarget });
  }

  private setCaptureMode(mode: string) {
    if (mode !== "video" && mode !== "image") return;
    kept.keepCaptureMode(mode);
    this.core.set({ mode });
  }

  private chooseSource(value: string) {
    // The prefix before an id asks for an area on that screen instead of the whole of it. A source
    // without bounds is taken whole either way.
    const id = value.startsWith(RECORDER_AREA_PREFIX) ? value.slice(RECORDER_AREA_PREFIX.length) : value;
    const source = this.core.state.sources.find((known) => known.id === id);
    if (!source) return;
    if (id === value || !source.bounds) this.core.set({ sourceId: id, area: null });
    else {
      const screen = areaScreen(source.bounds, source.scaleFactor);
      this.chooseArea(source, kept.area(id) ?? defaultRecorderArea(screen));
    }
  }

  private chooseArea({ id, bounds, scaleFactor }: RecorderSource, wanted: RecorderArea) {
    if (!bounds) return;
    // Clamped before it is kept, so the remembered area is the one that is shown.
    const area = clampRecorderArea(wanted, areaScreen(bounds, scaleFactor));
    kept.keepArea(id, area);
    this.core.set({ sourceId: id, area });
  }

  private choosePreset(value: string) {
    const chosen = parseAreaPresetAction(value);
    if (!chosen) return;
    const { kind, area } = chosen;
    const label = areaPresetLabel(area);
    // The label identifies a preset. Saving one again therefore moves it to the front instead of
    // doubling it, and beyond the limit the last ones fall off. Presets live in the preferences
    // and not in the state, so the empty `set` at the end is what pushes them to the bar.
    const others = kept.areaPresets().filter((preset) => preset.label !== label);
    if (kind === "delete") kept.keepAreaPresets(others);
    else if (kind === "save") {
      const all = [{ value: recorderAreaValue(area), label }, ...others];
      kept.keepAreaPresets(all.slice(0, RECORDER_AREA_PRESET_LIMIT));
    } else {
      const { sources, sourceId } = this.core.state;
      const screens = sources.filter(({ bounds }) => bounds);
      // If the chosen source has no bounds, the first one that has them takes the area and becomes
      // the source.
      const screen = screens.find(({ id }) => id === sourceId) ?? screens[0];
      if (screen) this.chooseArea(screen, area);
    }
    // The bar shows them.
    this.core.set({});
  }
}
