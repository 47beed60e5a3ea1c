import { createSlots, NEEDED } from "@ground/basics";
import type { EditorWorld, ProjectStore } from "./world";

/**
 * What the document needs of folders above it. Until the engine is put together, the stand-ins below keep a world
 * usable where nothing is drawn, as when two versions of a project are merged.
 */
export interface DocumentSlots {
  /** Lays a text out again and writes its `Computed` size. */
  layoutText(world: EditorWorld, eid: number): void;
  /** Runs a change of a text's words or of how they look. The text stays where it begins. */
  keepTextInPlace(world: EditorWorld, eid: number, change: () => void): void;
  /** Closes the media decoders of an entity; they open again when it is shown. */
  releaseDecoders(world: EditorWorld, eid: number): void;
  /** Gives a clip that was made from another, as by a split, what is known of the first one's sound. */
  copyClipPeaks(fromEid: number, toEid: number): void;
  /** The media of an entity's fill was exchanged. */
  refreshMediaBinding(world: EditorWorld, eid: number): void;
  /** The kind of a fill was set. */
  paintChanged(world: EditorWorld, eid: number): void;
  /** Adds a line to the trail of recent user actions. */
  recordUserAction(text: string): void;
  /** Whether the children of a layer can be picked on the canvas besides the layer itself. */
  passesPointerThrough(world: EditorWorld, eid: number): boolean;
  /** Sets the pointer shape of the main canvas. */
  setCanvasCursor(name: string, angle: number, colour: string): void;
  /** The keyframe buttons of a text and of a path, which hold no numbers. */
  toggleTextKeyframe(world: EditorWorld, eid: number): void;
  toggleKeyframeAtPlayhead(world: EditorWorld, eid: number): void;
  /**
   * A track of texts, of paths or of a parameter is about to go: what it shows at a frame is to hold without it.
   * Answers what is to be done once it is gone.
   */
  keepKeyedValue(world: EditorWorld, holder: number, track: number, frame: number): () => void;
  /** Reads the points of the first path effect into its present form, later and unrecorded. */
  migratePathPoints(world: EditorWorld, eid: number, points: unknown): void;
  createProjectStore(projectId: string): ProjectStore;
}

const nothing = () => {};

export const documentSlots = createSlots<DocumentSlots>("document", {
  layoutText: nothing,
  keepTextInPlace: (_world, _eid, change) => change(),
  releaseDecoders: nothing,
  copyClipPeaks: nothing,
  refreshMediaBinding: nothing,
  paintChanged: nothing,
  recordUserAction: nothing,
  passesPointerThrough: () => false,
  setCanvasCursor: nothing,
  toggleTextKeyframe: NEEDED,
  toggleKeyframeAtPlayhead: NEEDED,
  keepKeyedValue: () => nothing,
  migratePathPoints: nothing,
  createProjectStore: NEEDED,
});

/** A store that writes nothing: for offline worlds. */
export function createInertStore(): ProjectStore {
  return {
    db: null,
    queue: {
      scheduleWrite: nothing,
      scheduleDelete: nothing,
      scheduleMedia: nothing,
      flush: async () => {},
      drain: async () => {},
      isClosed: false,
    },
    worldState: { schedule: nothing, flush: async () => {} },
  };
}

type WorldSetup = (world: EditorWorld, projectId: string) => void;
const setups: { first: WorldSetup[]; later: WorldSetup[] } = { first: [], later: [] };

/**
 * Runs `setup` for every world made from now on, before anything happens in it: the place to register hooks.
 * "first" comes before the document's own hooks.
 */
export function onWorldCreated(setup: WorldSetup, order: "first" | "later" = "later"): void {
  setups[order].push(setup);
}

export function runWorldSetups(world: EditorWorld, order: "first" | "later"): void {
  for (const setup of setups[order]) setup(world, world.projectId);
}
