/*
 * Translates the recorder's state into what the windows over the screen show. Each push builds a
 * whole overlay with overlayOf, which adds the choices of setupOf while the bar is open before a
 * recording, and sends it when it differs visibly from the last one. Apart from the area presets,
 * which come from the preferences, an overlay depends on the state alone. What was sent last is
 * remembered in createOverlay.
 */
import { areaPresetLabel, RECORDER_AREA_PREFIX } from "@contracts/recorder";
import type { RecorderOverlay, RecorderSetup, SetupOption } from "@contracts/recorder-overlay";
import { captureSourceLabel, orderCaptureSources, shortcutLabel, showRecorderOverlay } from "../capture";
import { recorderPreferences } from "./preferences";
import type { RecorderState } from "./state";

/** The stored choice where it can still be made. */
export const resolvedTarget = ({ studioTarget, projects }: RecorderState): string =>
  ["new", "ask"].includes(studioTarget) || projects.some(({ id }) => id === studioTarget)
    ? studioTarget
    : "ask";

/**
 * Null when no camera is chosen, and also when the chosen one is not among the connected ones.
 */
export const connectedCamera = ({ camera, cameras }: RecorderState) =>
  cameras.find(({ id }) => id === camera) ?? null;

function sourceOptions(state: RecorderState): SetupOption[] {
  const { sources, sourceId, area, picking } = state;
  const { screens, windows } = orderCaptureSources(sources);
  // All thumbnails go along while the person picks; otherwise just that of the chosen source, as
  // the whole overlay is turned into text at each push.
  const look = ({ id, thumbnail }: (typeof sources)[number]) =>
    thumbnail && (picking || id === sourceId) ? { thumbnail } : {};
  // Each screen with known bounds gets an area entry of its own. The name of the screen is added
  // when there are several, and the preset's label when an area of that screen is chosen.
  const areas = screens.flatMap((screen): SetupOption[] => {
    if (!screen.bounds) return [];
    const name = screens.length > 1 ? `Area on ${captureSourceLabel(screen)}` : "Area";
    const isChosen = area && screen.id === sourceId;
    return [
      {
        value: RECORDER_AREA_PREFIX + screen.id,
        label: isChosen ? `${name} | ${areaPresetLabel(area)}` : name,
        kind: "area",
        ...look(screen),
      },
    ];
  });
  return [
    ...screens.map(
      (screen): SetupOption => ({
        value: screen.id,
        label: captureSourceLabel(screen),
        kind: "screen",
        ...look(screen),
      }),
    ),
    ...areas,
    ...windows.map(
      (window): SetupOption => ({
        value: window.id,
        label: captureSourceLabel(window),
        kind: "window",
        ...look(window),
        ...(picking && window.appIcon && { icon: window.appIcon }),
      }),
    ),
  ];
}

/**
 * A chosen microphone that is not connected stays in the list under an entry of its own, so that
 * the selected value has an option. A camera that is not connected falls back to "off" instead.
 * Without cameras their list is empty, without even an entry for none.
 */
function setupOf(state: RecorderState): RecorderSetup {
  const { area, sourceId, microphone, microphones, microphoneTest, cameras, projects } = state;
  const isKnown = ["off", "on"].includes(microphone) || microphones.some(({ id }) => id === microphone);
  const option = ({ id, label }: { id: string; label: string }): SetupOption => ({ value: id, label });
  return {
    sources: sourceOptions(state),
    sourceId: sourceId ? (area ? RECORDER_AREA_PREFIX + sourceId : sourceId) : "",
    microphone: microphone !== "off",
    microphones: [
      { value: "off", label: "No microphone" },
      { value: "on", label: "Default microphone" },
      ...microphones.map(option),
      ...(isKnown ? [] : [{ value: microphone, label: "Microphone not connected" }]),
    ],
    microphoneInput: microphone,
    listeningTo: microphoneTest.status === "listening" ? microphoneTest.label : "",
    microphoneProblem: microphoneTest.status === "error" ? microphoneTest.message : "",
    cameras: cameras.length ? [{ value: "off", label: "No camera" }, ...cameras.map(option)] : [],
    cameraInput: connectedCamera(state)?.id ?? "off",
    targets: [
      { value: "new", label: "New project" },
      ...projects.map(({ id, name }) => ({ value: id, label: name })),
      { value: "ask", label: "Choose project later" },
    ],
    target: resolvedTarget(state),
    mode: state.mode,
    busy: state.phase === "preparing" || state.capturingImage,
    shortcut: state.shortcut && shortcutLabel(state.shortcut, state.desktop?.platform ?? ""),
    picking: state.picking,
    areaPresets: recorderPreferences.areaPresets(),
  };
}

/**
 * One kind is shown at a time. While the sound is checked, a recording is finished or a take is
 * edited, the kind is "none", and then no camera is passed on either.
 */
export function overlayOf(state: RecorderState): RecorderOverlay {
  const { phase, barOpen, barTake, area, sourceId, countdown, elapsedMs, paused, mode } = state;
  const isSetup = barOpen && (phase === "idle" || phase === "preparing");
  const kind =
    phase === "countdown" ? "countdown" : phase === "recording" ? "bar" : isSetup ? "setup" : "none";
  // During setup the camera is the chosen one, and in video mode alone. From the countdown on it
  // is the one that the capture really opened, which may be none.
  const ownCamera = isSetup ? mode === "video" && connectedCamera(state) : state.cameraInUse;
  const camera = kind !== "none" && ownCamera;
  // The windows do not learn of the editing phase: it is passed on as "finishing" while a take
  // from the bar is at hand, and as "idle" otherwise.
  return {
    kind,
    phase: phase === "editing" ? (barTake ? "finishing" : "idle") : phase,
    sourceId,
    count: countdown,
    elapsedMs,
    ...(kind === "bar" && paused && { paused: true as const }),
    ...(isSetup && { setup: setupOf(state) }),
    ...(area && { area }),
    ...(camera && { camera: camera.id, cameraLabel: camera.label }),
  };
}

/** Shows the state over the screen, as often as something changes there that can be seen. */
export function createOverlay() {
  let last = "";
  let shown: Promise<unknown> = Promise.resolve();
  return {
    /** Resolves once the windows have changed. */
    push(state: RecorderState): Promise<unknown> {
      const overlay = overlayOf(state);
      // Time is compared in whole seconds: 1250 and 1750 ms both count as 1, so the clock's ticks
      // in between send nothing. The overlay that is sent keeps the exact value.
      const text = JSON.stringify({ ...overlay, elapsedMs: Math.floor(overlay.elapsedMs / 1000) });
      // Without a visible change the promise of the last one is returned, so a caller still waits
      // until that is shown.
      if (text !== last) shown = showRecorderOverlay(overlay);
      last = text;
      return shown;
    },
    clear: () => showRecorderOverlay({ kind: "none", sourceId: null, count: 0, elapsedMs: 0 }),
  };
}
