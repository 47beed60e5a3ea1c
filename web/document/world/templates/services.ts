import { createSlots } from "@ground/basics";
import type { EditorWorld } from "../core";
import type { EntityRow } from "../rows";
import type { BackgroundSpec } from "./background-spec";

export type TemplateParams = Readonly<Record<string, unknown>>;

/** A template's host is the frame that it fills, or the layer that it is. */
export type TemplateHostKind = "scene" | "layer";

/** The key of layers that stand among the cards of their frame's template. */
export const AMONG_CARDS_KEY = "velk-middle";

/** How one picture slot of a template plays its film. */
export interface SlotTrim {
  in?: number;
  out?: number;
  startAt?: number;
  /** Seconds of the film that are skipped. */
  from?: number;
  /** The stretches that play, by the seconds of the slot's own time at which each begins. */
  segments?: TrimSegment[];
  /** Once the last of them is over, all of them play again, as a film does that wasn't cut. */
  repeats?: true;
}

export interface TrimSegment {
  at: number;
  in: number;
  out: number;
  /** How many times as fast it plays as it was filmed. */
  rate?: number;
}

/** How long a stretch shows, in seconds. */
export const segmentSeconds = ({ in: from, out: to, rate = 1 }: TrimSegment): number => (to - from) / rate;

/**
 * All that the document, its drawing and the panels need of the templates' room, which provides it. The stand-ins
 * show layers as they are stored.
 */
export interface TemplateServices {
  /** The layer through which a template draws into its frame. */
  getTemplateDrawingSurface(world: EditorWorld, host: number): number | null;
  /** Whether an entity is the live host of a template, and of which kind. */
  hostKind(world: EditorWorld, eid: number): TemplateHostKind | null;
  /** Whether a template layer is all that its frame shows, so that both last equally long. */
  isOwnClip(world: EditorWorld, layer: number): boolean;
  /** How many templates inside a scene cannot be drawn. */
  missingIn(world: EditorWorld, scene: number): number;

  /** Makes a template last as long as its clip; one that lasts as long as its content sets the clip back. */
  setDuration(world: EditorWorld, host: number, seconds: number): void;
  /** Shows the parameters at once and saves them with the template. */
  persistTemplateHost(world: EditorWorld, host: number, params: TemplateParams): Promise<void>;
  /** Settles when what was changed of the templates is stored with them. */
  persistTemplateNow(world: EditorWorld): Promise<void>;
  /** What the parameters say of the template's background; null for none. */
  backgroundOf(params: TemplateParams): BackgroundSpec | null;
  /** Call it before the file of an asset is exchanged; the answer has templates follow the new one. */
  followFile(world: EditorWorld, assetId: string): () => void;
  /** Whether the template of a layer stands in front of a background. */
  takesBackgrounds(world: EditorWorld, layer: number): boolean;
  /** What is set for the screen recording that fills a frame; null for any other frame. */
  recordingParams(world: EditorWorld, host: number): TemplateParams | null;
  slotTrims(params: TemplateParams): readonly (SlotTrim | null)[];
  /** Seconds into the source of a video slot. */
  velkVideoSourceTime(params: TemplateParams, slot: number, time: number, clock: number): number;

  /** A template program's file is in use by the world. */
  scriptInUse(world: EditorWorld, scriptAssetId: string): void;
  /** An entity with a watched template key, or something inside it, changed. */
  keyChanged(world: EditorWorld, key: string): void;
  /**
   * The frames on the canvas that templates among some layers show, also through each other. `isOwn` are those that a
   * template brought itself: they are copied and deleted with it.
   */
  shownFrames(world: EditorWorld, layers: readonly number[]): { frame: number; isOwn: boolean }[];
  /** Whether a template among some layers, or their stored rows, would show itself if it lay in `parent`. */
  wouldShowItself(world: EditorWorld, of: number | readonly EntityRow[], parent: number): boolean;
  /** Templates were copied. `keys` tells for each copied frame and template the copy's key by its original's. */
  copied(world: EditorWorld, copies: readonly number[], keys: ReadonlyMap<string, string>): void;
  /** The program of a template that another project describes; null for one that this version can't show. */
  writeProgram(description: unknown, key: string): string | null;
  /** What describes the template of a copied row to other projects; rejects when it can't be read. */
  describe(world: EditorWorld, row: EntityRow): Promise<object>;
  /** Cuts a frame that a template fills, in the template's own way. */
  split(world: EditorWorld, scene: number): void;
  /** Whether the template of a frame shows a recorded screen that can be cut. */
  canSplitScreen(world: EditorWorld, scene: number): boolean;

  /** Shows the templates of a world. */
  realizeMounts(world: EditorWorld): Promise<unknown>;
  /** Takes along the frames that templates among the entities show, for a world into which those are copied. */
  shareFrames(source: EditorWorld, copy: EditorWorld, entities: readonly number[]): void;

  /** Picked but not drawn: its template paints it. */
  isDrawnByTemplate(world: EditorWorld, eid: number): boolean;
}

const nothing = () => {};

export const templates = createSlots<TemplateServices>("templates", {
  getTemplateDrawingSurface: () => null,
  hostKind: () => null,
  isOwnClip: () => false,
  missingIn: () => 0,
  setDuration: nothing,
  persistTemplateHost: async () => {},
  persistTemplateNow: async () => {},
  backgroundOf: () => null,
  followFile: () => nothing,
  takesBackgrounds: () => false,
  recordingParams: () => null,
  slotTrims: () => [],
  velkVideoSourceTime: (_params, _slot, time) => time,
  scriptInUse: nothing,
  keyChanged: nothing,
  shownFrames: () => [],
  wouldShowItself: () => false,
  copied: nothing,
  writeProgram: () => null,
  describe: async () => ({}),
  split: nothing,
  canSplitScreen: () => false,
  realizeMounts: async () => {},
  shareFrames: nothing,
  isDrawnByTemplate: () => false,
});

/** Whether a template is a layer of a frame, and not a frame itself. */
export const isTemplateLayer = (world: EditorWorld, eid: number): boolean =>
  templates.hostKind(world, eid) === "layer";
