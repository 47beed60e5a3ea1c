import { loadEngineParts } from "@canvas/run";
import { runFrameSystem } from "@document/loop";
import { layerMotion } from "@document/loop/motion-pass";
import { refreshLocalTimes } from "@document/time";
import { refreshSubtreeTiming, settleFrame } from "@document/world/animation";
import {
  activateScene,
  appendChild,
  attachComponent,
  createEntity,
  deleteEntity,
  detachComponent,
  type EditorWorld,
  hasComponent,
  setComponent,
} from "@document/world/core";
import { type Affine, decomposeAffine } from "@document/world/geometry";
import { instantiateEntityRows } from "@document/world/rows";
import { templates } from "@document/world/templates";
import { createLayerCanvas } from "@ground/page";
import {
  awaitsManyPictures,
  captionWordsOf,
  type EntityAudioNode,
  finerPictures,
} from "@picture/media/shown";
import type { PaintHost } from "@picture/paint";
import { loadWorldTextFonts } from "@picture/text";
import { copyForFilm, createOfflineWorld, type FilmCopy, type SubtreeCopy } from "./copy";
import { assertMediaDrawn, mediaFills } from "./readiness";

interface PageContent extends PaintHost {
  /** Brings it to a time. */
  whenReady?(seconds: number): Promise<void> | undefined;
}

export interface OfflineSceneOptions {
  /** What is shown: an entity of the source, or one as it was when it was copied. */
  entity: number | SubtreeCopy | FilmCopy;
  mode: "offline-video" | "offline-audio";
  /** Frames per second of the film; the project's when absent. */
  frameRate?: number;
  audio: BaseAudioContext;
  canvas: OffscreenCanvas;
  /** Single pictures are wanted, not a film. */
  still?: boolean;
  /** Quick pictures are wanted, for the canvas. */
  isDraft?: boolean;
  /** Nothing of it is to be heard: its sound isn't even opened. */
  silent?: boolean;
  /** The canvas's pixels are read again and again. */
  readable?: boolean;
  /** Members of the subtree to leave out, with all that is in them. */
  omit?: ReadonlySet<number>;
}

/**
 * A copy of one entity and all below it, in a world of its own that is stepped by hand. The open project is only
 * read. Dispose of it, whatever happens.
 */
export class OfflineScene {
  /** The copy of the entity. */
  readonly root: number;
  readonly world: EditorWorld;
  /** What the frame is drawn on; with `turnCanvas` another one each time. */
  context: OffscreenCanvasRenderingContext2D;
  private readonly contextSettings: CanvasRenderingContext2DSettings;
  private readonly contexts: OffscreenCanvasRenderingContext2D[] = [];
  /** What each entity of the source is here. */
  readonly copies: ReadonlyMap<number, number>;
  /** All that was copied with the root. */
  readonly members: readonly number[];
  private readonly isUpright: boolean;
  private readonly adjustments: readonly { layer: number; place: Affine }[];
  private readonly media: readonly number[];
  private readonly clocks = new Set<number>();
  private readonly stepMs: number;
  private readonly startPrograms: () => Promise<unknown>;
  /** Whether the graphics card was reset: what was drawn aside for later frames went with it, and nothing is drawn any more. */
  hasLostPictures = false;
  private disposed = false;

  static async open(source: EditorWorld, options: OfflineSceneOptions): Promise<OfflineScene> {
    await loadEngineParts();
    const scene = new OfflineScene(source, options);
    try {
      await scene.start();
      return scene;
    } catch (error) {
      scene.dispose();
      throw error;
    }
  }

  private constructor(source: EditorWorld, options: OfflineSceneOptions) {
    const { entity, mode, canvas, omit } = options;
    // A clip's edges are whole frames of the project, at whatever rate its film is shown.
    const { frameRate } = typeof entity === "number" ? source : entity;
    const filmRate = options.frameRate ?? source.filmRate ?? frameRate;
    this.stepMs = 1000 / filmRate;
    this.contextSettings = { willReadFrequently: options.readable ?? false };
    this.context = this.openContext(canvas);
    const assets = typeof entity === "object" && isForFilm(entity) ? entity.assets : source.assets;
    const world = createOfflineWorld(source, options.audio, { mode, frameRate }, assets);
    world.velkStill = options.still;
    world.filmRate = filmRate;
    world.isDraft = options.isDraft;
    this.world = world;
    this.drawOn(this.context);

    const copy = typeof entity === "number" ? copyForFilm(source, entity, omit, world) : entity;
    const film = isForFilm(copy) ? copy : null;
    if (mode === "offline-video" && film?.memory !== world)
      templates.shareFrames(film?.memory ?? source, world, []);
    const lent = film?.adjustments ?? [];
    let copies = new Map<number, number>();
    world.history.untrack(() => {
      copies = instantiateEntityRows(world, [...copy.rows, ...lent.flatMap(({ rows }) => rows)]);
    });
    for (const [eid, id] of film?.ids ?? []) world.durableIds.set(copies.get(eid)!, id);
    world.velkFrame = film?.frame;
    world.velkEye = film?.eye;
    shareOnlyHosts(source, world, copies);
    this.startPrograms = () =>
      Promise.all([...source.running].map((program) => program.runIn(world, copies)));
    const root = copies.get(copy.rows[0].eid);
    const members = [...copies.values()];
    // A row that can't be read is deleted again.
    const { Deleted } = world.components;
    if (root === undefined || hasComponent(world, root, Deleted)) {
      throw new Error("Failed to clone scene subtree");
    }
    this.root = root;
    this.copies = copies;
    world.velkLoops = world.components.Playback.loop[root] === 1;
    this.members = members;
    this.adjustments = lent.map(({ rows, place }) => ({ layer: copies.get(rows[0].eid)!, place }));
    // A picture of a layer alone shows it as it stands: turned, scaled and skewed.
    this.isUpright = hasComponent(world, root, world.components.Scene);
    if (this.isUpright) {
      world.history.untrack(() => detachComponent(world, root, world.components.AnchorPosition));
      normalizeSceneTransform(world, root);
    }
    refreshSubtreeTiming(world, root);
    this.clocks.add(root);
    this.media = mediaFills(world, members);
    if (options.still || options.silent)
      for (const eid of members) attachComponent(world, eid, world.components.Muted, false);
    activateScene(world, root);
  }

  private async start(): Promise<void> {
    if (this.world.mode === "offline-video")
      await loadWorldTextFonts(this.world, await captionWordsOf(this.world, this.members));
    // Templates and programs are heard, too.
    await templates.realizeMounts(this.world);
    await this.startPrograms();
  }

  /**
   * Lays a group around the root and drives that, so that the root shows in its own time alone. Answers the frame
   * in which it begins.
   */
  startInGroup(): number {
    const { world, root } = this;
    world.history.untrack(() => {
      const group = createEntity(world);
      attachComponent(world, group, world.components.Group);
      appendChild(world, root, group);
      for (const { layer, place } of this.adjustments)
        appendChild(world, layer, standIn(world, group, place));
      refreshSubtreeTiming(world, group);
      this.clocks.add(group);
    });
    return world.components.Computed.start[root] ?? 0;
  }

  /** Puts a point of the root's space into the canvas's corner, at so many pixels per unit. */
  frame(x: number, y: number, scale: number): void {
    this.world.camera = { a: 1, b: 0, c: 0, d: 1, e: -x, f: -y };
    this.world.resolution = scale;
  }

  private seek(seconds: number): void {
    const { Computed, Playback } = this.world.components;
    const frame = settleFrame(seconds * this.world.frameRate);
    for (const clock of this.clocks) {
      Computed.localTimeInSeconds[clock] = seconds;
      Computed.localTime[clock] = frame;
      Playback.playing[clock] = 1;
      Playback.loop[clock] = 0;
      Playback.speed[clock] = 1;
    }
  }

  /** Puts time 0 of the world's sound at a time of the scene. */
  startSoundAt(seconds: number): void {
    const { AudioPlayback } = this.world.components;
    AudioPlayback.contextOffsetInSeconds[this.root] = 0;
    AudioPlayback.timelineOffsetInSeconds[this.root] = seconds;
  }

  /** Sizes and places everything for a time, without the media. */
  lay(seconds: number): void {
    this.seek(seconds);
    refreshLocalTimes(this.world);
    this.layOut();
  }

  private layOut(): void {
    const { isUpright, root, world } = this;
    runFrameSystem(world, "motion");
    if (isUpright) {
      // Where it goes by animations is a matter of what it lies in.
      normalizeSceneTransform(world, root);
      layerMotion.evaluation?.clearLayerTilts(world, root);
    }
    runFrameSystem(world, "velkTextMeasure");
    runFrameSystem(world, "transform");
  }

  /** Waits until all media show the present time. */
  private async prepareMediaForFrame(): Promise<void> {
    const { world } = this;
    runFrameSystem(world, "playback");
    if (world.mode === "offline-video" && awaitsManyPictures(world)) {
      // They are held only as large as they are shown, and drawing tells how large that is.
      this.layOut();
      this.draw(false, true);
    }
    await resolverSystem(world);
    if (world.running.size) {
      // What a program shows only now has media of its own.
      runFrameSystem(world, "playback");
      await resolverSystem(world);
    }
  }

  /** Brings everything to a time, and waits for the media that show it. */
  async step(seconds: number): Promise<void> {
    const { world } = this;
    this.seek(seconds);
    world.timestamp.delta = this.stepMs;
    world.timestamp.now += world.timestamp.delta;
    await this.prepareMediaForFrame();
    if (world.mode === "offline-video") this.layOut();
    else runFrameSystem(world, "motion");
    // Volumes were set before the frame's own values were known.
    for (const bus of world.components.AudioBus) (bus as EntityAudioNode | undefined)?.sync();
  }

  /** Draws the time last stepped to. With `strict` it fails when a shown picture or film could not be drawn. */
  draw(strict = true, isTrial = false): void {
    this.world.hitRegions = [];
    this.world.isTrial = isTrial;
    runFrameSystem(this.world, "render");
    if (this.hasLostPictures) throw new Error("The graphics card was reset. Export again.");
    if (strict) assertMediaDrawn(this.world, this.media);
  }

  /**
   * Many photos are held only as large as they were drawn so far. Where that was too small for what was drawn last, it
   * waits for larger ones and answers true: then it is to be drawn again.
   */
  async sharpen(): Promise<boolean> {
    const finer = finerPictures(this.world);
    await finer;
    return finer !== null;
  }

  /** Draws until every photo is as fine as it is shown. */
  async drawSharp(strict: boolean): Promise<void> {
    do this.draw(strict);
    while (await this.sharpen());
  }

  get canvas(): OffscreenCanvas {
    return this.context.canvas;
  }

  private openContext(canvas: OffscreenCanvas): OffscreenCanvasRenderingContext2D {
    const context = canvas.getContext("2d", this.contextSettings)!;
    canvas.addEventListener("contextlost", () => {
      this.hasLostPictures = true;
    });
    this.contexts.push(context);
    return context;
  }

  private drawOn(context: OffscreenCanvasRenderingContext2D): void {
    this.context = context;
    this.world.canvas = context.canvas as unknown as HTMLCanvasElement;
    this.world.ctx = context as unknown as CanvasRenderingContext2D;
  }

  /**
   * Goes on to the next of several canvases. While an encoder still holds the picture of one, drawing on that one
   * would make the browser take fresh memory for every frame, which costs more than the drawing.
   */
  turnCanvas(count: number): void {
    const next = (this.contexts.indexOf(this.context) + 1) % count;
    if (!this.contexts[next]) {
      const { width, height } = this.canvas;
      this.openContext(createLayerCanvas(width, height));
    }
    this.drawOn(this.contexts[next]);
  }

  dispose(): void {
    if (this.disposed) return;
    this.disposed = true;
    const { world } = this;
    for (const program of world.running) program.stop();
    const { HtmlHost, ShaderHost, SurfaceHost } = world.components;
    for (const hosts of [HtmlHost, ShaderHost, SurfaceHost]) {
      for (const host of hosts) (host as { dispose?(): void } | null | undefined)?.dispose?.();
    }
    // Deleted layers close their decoders.
    world.history.untrack(() => {
      for (const clock of this.clocks) deleteEntity(world, clock);
    });
    for (const { canvas } of this.contexts) canvas.width = canvas.height = 0;
  }
}

const isForFilm = (copy: SubtreeCopy | FilmCopy): copy is FilmCopy => "memory" in copy;

/** Copies of layers leave what they share alone when they go. */
function shareOnlyHosts(source: EditorWorld, world: EditorWorld, copies: ReadonlyMap<number, number>): void {
  for (const name of ["HtmlHost", "SurfaceHost"] as const) {
    const [hosts, copied] = [source.components[name], world.components[name]];
    for (const [eid, copy] of copies) {
      const host = hasComponent(source, eid, hosts) ? (hosts[eid] as PageContent | undefined) : undefined;
      if (!host?.isOnlyOne) continue;
      attachComponent(world, copy, copied, false);
      copied[copy] = {
        isOnlyOne: true,
        draw: (...args) => host.draw(...args),
        whenReady: (seconds) => host.whenReady?.(seconds),
      } satisfies PageContent;
    }
  }
}

/** A group that stands as the container of a layer stood beside another one's parent. */
function standIn(world: EditorWorld, parent: number, place: Affine): number {
  const { Group, Pivot, Position, Rotation, Scale, Skew } = world.components;
  const { rotation, scaleX, scaleY, skewX, skewY } = decomposeAffine(place);
  const group = createEntity(world);
  attachComponent(world, group, Group);
  setComponent(world, group, Pivot, { x: 0, y: 0 });
  setComponent(world, group, Position, { x: place.e, y: place.f });
  setComponent(world, group, Rotation, rotation);
  setComponent(world, group, Skew, { x: skewX, y: skewY });
  setComponent(world, group, Scale, { x: scaleX, y: scaleY });
  appendChild(world, group, parent);
  return group;
}

/** Puts a frame's own corner at the origin, upright and at its own size. Written past the hooks, which key. */
function normalizeSceneTransform(world: EditorWorld, root: number): void {
  const { Computed, Offset, Position, Rotation, Scale, Skew } = world.components;
  for (const { x, y } of [Position, Offset, Skew]) x[root] = y[root] = 0;
  Rotation[root] = 0;
  Scale.x[root] = Scale.y[root] = 1;
  for (const name of [
    "positionX",
    "positionY",
    "offsetX",
    "offsetY",
    "rotation",
    "skewX",
    "skewY",
  ] as const) {
    Computed[name][root] = 0;
  }
  Computed.scaleX[root] = Computed.scaleY[root] = 1;
}

/** Waits for the media that the frame asked for. */
async function resolverSystem(world: EditorWorld): Promise<void> {
  const pending = world.promises;
  if (!pending?.length) return;
  world.promises = [];
  await Promise.all(pending);
}
