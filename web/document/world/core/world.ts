import { type Affine, type Bounds, identityAffine, type Point, type Quad } from "../geometry/matrix";
import type { AssetRecord } from "./asset";
import { changeTogether, type Unsettled } from "./change-together";
import type { EditorTool } from "./codes";
import { type ComponentStores, createComponentStores } from "./components";
import { documentSlots, runWorldSetups } from "./document-slots";
import { createHookTable, type HookTable } from "./entities";
import { createHistory, type EditHistory, HISTORY_LIMIT } from "./history";
import { registerWorldHooks } from "./hooks";
import { createOwnChanges } from "./picture-changes";
import { createEntityStore, type EntityStore } from "./store";
import { createTimelineIndex, type TimelineIndex } from "./timeline-index";

export interface MediaFolder {
  id: string;
  name: string;
  parentId: string | null;
  createdAt: string;
  velkOrder?: number;
}

export interface FontRecord {
  source: string;
  family: string;
  weight?: string;
  style?: number;
}

/** The part of a project's local store that the document writes to. */
export interface ProjectStore {
  /** The project's database, once it is open; null in worlds that store nothing. */
  readonly db: unknown;
  readonly queue: {
    scheduleWrite(world: EditorWorld, eid: number): void;
    scheduleDelete(world: EditorWorld, eid: number): void;
    /** A record that stands beside the layers joined the project, changed or left it. */
    scheduleMedia(world: EditorWorld, store: "assets" | "folders" | "fonts", key: string): void;
    flush(): Promise<void>;
    drain(): Promise<void>;
    /** The page has left the project: nothing more is written. */
    readonly isClosed: boolean;
  };
  readonly worldState: {
    schedule(world: EditorWorld): void;
    flush(): Promise<void>;
  };
}

export type HitTarget = { kind: "entity"; id: number } | { kind: "hud"; id: string; quad: Quad };

/** A pointer event of the canvas, in canvas pixels, on its way to the region that was hit. */
export interface GestureEvent {
  type: string;
  clientX: number;
  clientY: number;
  button: number;
  shiftKey: boolean;
  altKey: boolean;
  metaKey: boolean;
  ctrlKey: boolean;
  target: HitTarget;
}

/** Where on the canvas a pointer event goes. Later regions lie on top. */
export interface HitRegion {
  target: HitTarget;
  callback(world: EditorWorld, event: GestureEvent): void;
  /** Whether a layer can be hit beside its bounds, too. */
  reachesOut?: boolean;
}

/** One open project. */
export interface EditorWorld {
  readonly projectId: string;
  readonly components: ComponentStores;
  readonly history: EditHistory;
  /** `scene` is the active frame; set it with `activateScene`. */
  readonly selection: { scene: number | null; tool: EditorTool };
  /** The active frame as stored; the engine takes it once after the project is read in. */
  restoredActiveScene: number | null;
  /** The size of the view that was stored last, in CSS pixels. */
  restoredCanvasSize: { width: number; height: number } | null;
  mode: "realtime" | "offline-video" | "offline-audio";
  /** Of an offline world: whether its frame begins anew after its end where the person watches it. */
  velkLoops?: boolean;
  /** Of an offline world: single pictures are wanted, not a film. */
  velkStill?: boolean;
  /** Of an offline world: frames per second of its film. Its times count those of the project all the same. */
  filmRate?: number;
  /** Of an offline world: what it shows is looked at while somebody works, so that quick is better than fine. */
  isDraft?: boolean;
  /**
   * Of an offline world: the frame that is being drawn is only a trial, and comes again with finer pictures. Effects that
   * remember earlier frames must not see it.
   */
  isTrial?: boolean;
  /**
   * Of an offline world that shows a layer alone: what its frame shows around it, in the space of its parent. Null for
   * one beside all frames.
   */
  velkFrame?: Bounds | null;
  /** The eye that tilted layers around it share with it, in the same space. */
  velkEye?: (Point & { distance: number }) | null;
  /** World units to CSS pixels of the canvas. */
  camera: Affine;
  /** 0xRRGGBB */
  background: number;
  canvas: HTMLCanvasElement | null;
  /** Backing pixels per CSS pixel. */
  resolution: number;
  ctx: CanvasRenderingContext2D | null;
  readonly keys: Set<string>;
  hitRegions: HitRegion[];
  snapLines: { from: Point; to: Point }[];
  hudMode: "idle" | "moving" | "marquee";
  readonly pointer: {
    state: "lifted" | "pressed";
    button: number;
    clientX: number;
    clientY: number;
    dragStartX: number;
    dragStartY: number;
  };
  /** Milliseconds: of the current frame, and since the one before it. */
  readonly timestamp: { now: number; delta: number };
  frameRate: number;
  fonts: FontRecord[];
  readonly audio: AudioContext;
  assets: Map<string, AssetRecord>;
  folders: Map<string, MediaFolder>;
  readonly store: ProjectStore;
  /** Media that a frame still waits for. Offline renders await them; null while nobody collects. */
  promises: Promise<unknown>[] | null;
  /** The rows of the timeline. Reactive. */
  readonly timelineIndex: () => TimelineIndex;
  readonly rebuildTimelineIndex: () => void;
  readonly cursor: { update(name: string, angle?: number, colour?: string): void };

  /** Ids, membership and parents. Read and change them through this folder's operations. */
  readonly entities: EntityStore;
  readonly hooks: HookTable;
  /** Entities that changed without touching others, until the frame loop has seen to them. */
  readonly ownChanges: ReturnType<typeof createOwnChanges>;
  /** The ids by which entities are known outside this device. */
  readonly durableIds: Map<number, string>;
  /** Counts of who wants something left undone for now; see `suspend`. */
  readonly suspended: Record<Upkeep, number>;
  /** What `changeTogether` has yet to work out; null while each change is followed at once. */
  unsettled: Unsettled | null;
  /** Template keys whose owners want to hear of changes. */
  readonly watchedKeys: Map<string, number>;
  /** What goes on changing layers while time passes. */
  readonly running: Set<RunningProgram>;
}

export interface RunningProgram {
  /** Brings it to the world's time: once a frame, before anything else looks at the layers. */
  advance(): void;
  /** Has the same run in a copy of the world. `copies` names each copied entity by its original. */
  runIn(copy: EditorWorld, copies: ReadonlyMap<number, number>): Promise<void>;
  stop(): void;
}

/**
 * Work that follows from changes: keyframes at the playhead, layout constraints, writing rows with the lists, timing and
 * timeline that are derived from children, and storing alone, for what is made anew whenever the project is opened.
 */
export type Upkeep = "autoKeyframes" | "layout" | "rows" | "storing";

/** Runs `work` without the named upkeep. */
export function suspend<T>(world: EditorWorld, upkeep: Upkeep[], work: () => T): T {
  for (const kind of upkeep) world.suspended[kind]++;
  try {
    return work();
  } finally {
    for (const kind of upkeep) world.suspended[kind]--;
  }
}

const DEFAULT_CANVAS_COLOUR = 0x1e1e1e;

export function createEditorWorld(
  projectId: string,
  audio: AudioContext,
  store: ProjectStore = documentSlots.createProjectStore(projectId),
): EditorWorld {
  let lastCursor = "";
  const components = createComponentStores();
  const entities = createEntityStore();
  const timeline = createTimelineIndex(() => world);
  const world: EditorWorld = {
    projectId,
    components,
    history: createHistory(HISTORY_LIMIT, (work) => changeTogether(world, work)),
    selection: { scene: null, tool: 0 },
    restoredActiveScene: null,
    restoredCanvasSize: null,
    mode: "realtime",
    camera: identityAffine(),
    background: DEFAULT_CANVAS_COLOUR,
    canvas: null,
    resolution: globalThis.devicePixelRatio || 1,
    ctx: null,
    keys: new Set(),
    hitRegions: [],
    snapLines: [],
    hudMode: "idle",
    pointer: { state: "lifted", button: 0, clientX: 0, clientY: 0, dragStartX: 0, dragStartY: 0 },
    timestamp: { now: 0, delta: 0 },
    frameRate: 30,
    fonts: [],
    audio,
    assets: new Map(),
    folders: new Map(),
    store,
    promises: null,
    timelineIndex: timeline.read,
    rebuildTimelineIndex: timeline.rebuild,
    cursor: {
      update(name, angle = 0, colour = "black") {
        const cursor = `${name} ${angle} ${colour}`;
        if (cursor === lastCursor) return;
        documentSlots.setCanvasCursor(name, angle, colour);
        lastCursor = cursor;
      },
    },
    entities,
    hooks: createHookTable(),
    ownChanges: createOwnChanges(components, entities),
    durableIds: new Map(),
    suspended: { autoKeyframes: 0, layout: 0, rows: 0, storing: 0 },
    unsettled: null,
    watchedKeys: new Map(),
    running: new Set(),
  };
  runWorldSetups(world, "first");
  registerWorldHooks(world);
  runWorldSetups(world, "later");
  return world;
}
