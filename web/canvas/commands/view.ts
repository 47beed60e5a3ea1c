/*
 * Gathers the commands for selecting, playing and zooming, and joins them with the tool commands
 * into one list. Most playback commands need a current scene in `world.selection.scene`, whereas
 * those for all scenes query the world and work without one. Zoom commands look up the camera of
 * the world at each call and do nothing if there is none. Conditions are functions of the world,
 * so they hold no state of their own.
 */
import { deselectAll } from "@canvas/gestures";
import { shuttleForward, shuttleReverse, togglePlayback } from "@document/clips";
import { selectedForEdit } from "@document/commands/delete";
import type { Command } from "@document/commands/table";
import { toolCommands } from "@document/commands/tools";
import { ChildOf, EditorTool, type EditorWorld, noneOf, queryEntities } from "@document/world/core";
import { selectChildLayers } from "@picture/media/import";
import { cameraOf } from "./keyboard";
import { movePlayheadBy, movePlayheadToEdge, movePlayheadToSelection } from "./playhead";
import { selectAllLayers, selectParentLayer } from "./selecting";

const hasSelection = (world: EditorWorld): boolean => selectedForEdit(world).length > 0;

/**
 * Drops the selection and goes back to the move tool, except from the hand tool: whoever pans the
 * canvas keeps panning after Escape.
 */
const clearSelection = (world: EditorWorld): void => {
  const { MOVE, HAND } = EditorTool;
  deselectAll(world);
  if (world.selection.tool !== HAND) world.selection.tool = MOVE;
};

const selectCommands: readonly Command[] = [
  { name: "select-all", label: "Select all", keys: ["Mod+A"], perform: selectAllLayers },
  {
    name: "select-parent",
    label: "Select parent",
    keys: ["\\"],
    enabled: hasSelection,
    perform: selectParentLayer,
  },
  {
    name: "select-children",
    label: "Select children",
    keys: ["Enter"],
    enabled: hasSelection,
    perform: selectChildLayers,
  },
  { name: "deselect", label: "Deselect", keys: ["Escape"], perform: clearSelection },
];

/**
 * Finds the scenes that play, or those that don't, depending on `playing`. Only scenes without any
 * parent count, so one nested in something else is left out. A scene with no stored playback value
 * compares as not playing.
 */
const scenesPlaying = (world: EditorWorld, playing: boolean): number[] => {
  const { Scene, Playback, Deleted } = world.components;
  return queryEntities(world, [Scene, noneOf(Deleted, ChildOf("*"))]).filter(
    (scene) => (Playback.playing[scene] === 1) === playing,
  );
};
/**
 * Playback can only be toggled here, so just the scenes in the opposite state are asked for;
 * toggling all of them would swap the states of a mixed set. With three scenes of which one plays,
 * turning on touches the other two. The list is complete before the first toggle, so changes made
 * in the loop don't alter it.
 */
const turnAllScenes = (world: EditorWorld, on: boolean): void => {
  for (const scene of scenesPlaying(world, !on)) togglePlayback(world, scene);
};

const hasScene = (world: EditorWorld): boolean => world.selection.scene !== null;
const SECOND = 0;
/** Frames by which each key moves the playhead; 0 stands for a second. */
const STEPS: Record<string, [direction: number, frames: number]> = {
  "mod+arrowleft": [-1, 1],
  "mod+arrowright": [1, 1],
  "shift+mod+arrowleft": [-1, 10],
  "shift+mod+arrowright": [1, 10],
  a: [-1, 1],
  d: [1, 1],
  s: [-1, SECOND],
  w: [1, SECOND],
  // Layers that are selected take these first, and move.
  arrowleft: [-1, 1],
  arrowright: [1, 1],
  "shift+arrowleft": [-1, 10],
  "shift+arrowright": [1, 10],
};

const playCommands: readonly Command[] = [
  {
    name: "play",
    label: "Play or pause",
    keys: [" "],
    enabled: hasScene,
    // Wrapped so that only the world is passed on: a command's action can get the pressed keys as
    // its second argument, and `togglePlayback` takes a scene in that place.
    perform: (world) => togglePlayback(world),
  },
  {
    name: "play-all-scenes",
    label: "Play all scenes",
    // One scene at rest is enough, so with a mixed set both this command and its counterpart for
    // pausing are enabled.
    enabled: (world) => scenesPlaying(world, false).length > 0,
    perform: (world) => turnAllScenes(world, true),
  },
  {
    name: "pause-all-scenes",
    label: "Pause all scenes",
    keys: ["K"],
    first: true,
    enabled: (world) => scenesPlaying(world, true).length > 0,
    perform: (world) => turnAllScenes(world, false),
  },
  {
    name: "play-forward",
    label: "Play forward",
    keys: ["Shift+J"],
    enabled: hasScene,
    perform: shuttleForward,
  },
  { name: "play-backward", label: "Play backward", keys: ["J"], enabled: hasScene, perform: shuttleReverse },
  {
    name: "move-playhead",
    label: "Move the playhead",
    keys: Object.keys(STEPS),
    repeats: "in steps",
    enabled: hasScene,
    // Without a key, as when it is not started from the keyboard, it goes one frame forward like
    // "d". Any key passed in must be spelled exactly as in `STEPS`, in lower case, or the
    // destructuring below throws.
    perform(world, keys = "d") {
      const [direction, frames] = STEPS[keys];
      // The second is resolved here because its length depends on the world: at 30 frames a
      // second, "s" gives -1 * 30 = -30, while "shift+arrowleft" gives -10 at any rate.
      movePlayheadBy(world, direction * (frames === SECOND ? world.frameRate : frames));
    },
  },
  {
    name: "playhead-to-selection-start",
    label: "Go to the selection’s start",
    keys: [";"],
    enabled: hasScene,
    perform: (world) => movePlayheadToSelection(world, "start"),
  },
  {
    name: "playhead-to-selection-end",
    label: "Go to the selection’s end",
    keys: ["'"],
    enabled: hasScene,
    perform: (world) => movePlayheadToSelection(world, "end"),
  },
  {
    name: "playhead-to-start",
    label: "Go to the start",
    keys: ["Home"],
    enabled: hasScene,
    perform: (world) => movePlayheadToEdge(world, "start"),
  },
  {
    name: "playhead-to-end",
    label: "Go to the end",
    keys: ["End"],
    enabled: hasScene,
    perform: (world) => movePlayheadToEdge(world, "end"),
  },
];

const zoomCommands: readonly Command[] = [
  {
    name: "zoom-in",
    label: "Zoom in",
    keys: ["Mod++", "Mod+="],
    repeats: "in steps",
    whileTyping: true,
    perform: (world) => cameraOf(world)?.zoomBy(1.25),
  },
  {
    name: "zoom-out",
    label: "Zoom out",
    keys: ["Mod+-"],
    repeats: "in steps",
    whileTyping: true,
    // This factor is the reciprocal of the one for zooming in (1.25 * 0.8 = 1), so a step in and a
    // step out cancel each other. Change them together.
    perform: (world) => cameraOf(world)?.zoomBy(0.8),
  },
  {
    name: "zoom-reset",
    label: "Zoom to 100%",
    keys: ["Mod+0"],
    whileTyping: true,
    perform: (world) => cameraOf(world)?.resetZoom(),
  },
  {
    name: "zoom-to-fit",
    label: "Zoom to fit",
    keys: ["Mod+1"],
    whileTyping: true,
    perform: (world) => cameraOf(world)?.fitToActiveScene(),
  },
  {
    name: "zoom-to-selection",
    label: "Zoom to selection",
    keys: ["Mod+2"],
    whileTyping: true,
    enabled: hasSelection,
    // The condition covers only the selection, so the camera can still be absent here and the
    // optional call is needed.
    perform: (world) => cameraOf(world)?.fitToSelection(),
  },
];

export const viewCommands: readonly Command[] = [
  ...selectCommands,
  ...playCommands,
  ...zoomCommands,
  ...toolCommands,
];
