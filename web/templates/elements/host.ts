import { rippleSequentialChildren } from "@document/clips";
import { assetsRevision } from "@document/sources";
import {
  createEntity,
  deleteEntity,
  type EditorWorld,
  hasComponent,
  isLive,
  type PaintKind,
  parentOf,
  setComponent,
  suspend,
} from "@document/world/core";
import { settleAppliedRows } from "@document/world/rows";
import { untrack } from "solid-js";
import { createProgramClock, type Tick } from "./clock";
import { DeferredWork } from "./deferred-work";
import { Drawings, type Ref } from "./drawings";
import { addPaint, createEntityForTag, ELEMENT_TAGS } from "./kinds";
import { createPageElement, setHtmlContentProperty } from "./page-content";
import { applyEcsProperty, checkTransitions, partsOf } from "./properties";
import { shownFill } from "./shared-content";
import { type Props, reconcileTiming, TIME_PROPS, timePropsOf } from "./timing";
import { ElementTree, type EntityNode, type HostNode, isEntity } from "./tree";

/**
 * What the elements of a program have made before, in their order: null for what was deleted since, undefined for what
 * is to be made anew.
 */
export type MadeBefore = readonly (number | null | undefined)[];

interface HostOptions {
  /** Where its roots go. Without it scenes are rendered onto the canvas. */
  stage?: number | null;
  /** Makes the later changes, for which something had to be waited for. */
  edit?: (work: () => void) => Promise<void>;
  /** A program that runs again takes these as they are, and changes them only when something new happens in it. */
  before?: MadeBefore;
  /** Of the project: a film may have another one. */
  frameRate?: number;
}

/** Turns what a program renders into layers of a project. Whether that is a step to undo is up to its caller. */
export class EntityRenderHost {
  readonly tree: ElementTree;
  readonly drawings: Drawings;
  private readonly work: DeferredWork;
  private readonly clock: ReturnType<typeof createProgramClock>;
  private readonly props = new Map<number, Props>();

  /** All that its elements have made, in this order, and how much of it in the first run. */
  readonly made: number[] = [];
  private firstCount = 0;
  private sequences: readonly number[] = [];

  private readonly before: MadeBefore;
  /** What was there before, until the program has run once. */
  private readonly kept = new Set<number>();
  private isWaking: boolean;
  /** From now on its changes are of the moment: whoever opens the project has it run again. */
  isRunning = false;

  constructor(
    readonly world: EditorWorld,
    { stage = null, edit, before = [], frameRate = world.frameRate }: HostOptions = {},
  ) {
    this.before = before;
    this.isWaking = before.length > 0;
    this.tree = new ElementTree(world, { stage, kept: this.kept, props: this.props });
    this.drawings = new Drawings(world);
    this.clock = createProgramClock(world, frameRate);
    const change = async (work: () => void) =>
      world.history.untrack(() => (this.isRunning ? suspend(world, ["layout", "storing"], work) : work()));
    this.work = new DeferredWork(world, edit ?? change);
  }

  // ---- Elements

  createElement(tag: string): HostNode {
    if (!/^[A-Z]/.test(tag)) return createPageElement(tag);
    if (!ELEMENT_TAGS.includes(tag)) throw new Error(`<${tag}> is not a composition element`);
    const eid = this.takeOver(tag) ?? this.make(tag);
    this.made.push(eid);
    return this.tree.entity(eid);
  }

  /** A node for an entity that is there already, with its times as a program would give them. */
  element(eid: number): EntityNode {
    this.props.set(eid, timePropsOf(this.world, eid));
    return this.tree.entity(eid);
  }

  setProperty(node: HostNode, name: string, value: unknown): void {
    if (name === "children" || name === "ref" || value === undefined || node instanceof Text) return;
    if (node instanceof HTMLImageElement && name === "src") this.work.setImageSource(node, value);
    else if (node instanceof Element) setHtmlContentProperty(node, name, value);
    if (!isEntity(node)) return;
    const { eid } = node;
    const props = this.props.get(eid) ?? {};
    this.props.set(eid, props);
    if (name === "end") delete props.sourceOut;
    if (name === "sourceOut") delete props.end;
    props[name] = value;
    if (this.kept.has(eid)) return;
    if (TIME_PROPS.includes(name)) reconcileTiming(this.world, eid, props);
    else if (name === "src") this.work.mount(eid, value, props);
    else if (name === "syncTo") this.work.sync(eid, value, props);
    else if (name === "seed") this.work.caption(eid, props);
    else {
      applyEcsProperty(this.world, eid, name, value);
      if (name === "wgsl") this.work.tryShader(value);
    }
  }

  /** Hands a program what it asked for by `ref`: elements of the page at once, canvases when they have their size. */
  applyRef(node: HostNode, draw: Ref): void {
    if (node instanceof Element) untrack(() => draw(node));
    else this.drawings.drawWith(isEntity(node) ? node.eid : undefined, draw);
  }

  private make(tag: string): number {
    const eid = createEntityForTag(this.world, tag);
    if (tag === "Captions") this.work.caption(eid, {});
    this.host(tag, eid, (kind) => addPaint(this.world, eid, kind));
    return eid;
  }

  private host(tag: string, eid: number, paintOf: (kind: PaintKind) => number): void {
    const box = this.drawings.host(tag, eid, paintOf);
    if (box) this.tree.openBox(eid, box);
  }

  // ---- What the program has made before

  /** What the element made when the program ran before; null for one that makes something new. */
  private takeOver(tag: string): number | null {
    const eid = this.isRunning ? undefined : this.before[this.made.length];
    if (eid === undefined) return null;
    if (eid === null) {
      // The program goes on with it, but nobody sees it.
      const unseen = this.make(tag);
      deleteEntity(this.world, unseen);
      return unseen;
    }
    this.kept.add(eid);
    const { Paint } = this.world.components;
    const paintOf = (kind: PaintKind) =>
      partsOf(this.world, eid, Paint).find((paint) => Paint[paint] === kind) ?? this.unseenPaint(kind);
    this.host(tag, eid, paintOf);
    return eid;
  }

  private unseenPaint(kind: PaintKind): number {
    const paint = createEntity(this.world);
    setComponent(this.world, paint, this.world.components.Paint, kind);
    deleteEntity(this.world, paint);
    return paint;
  }

  /** How its elements find again in a copy of the world what they have made here. */
  madeIn(copies: ReadonlyMap<number, number>): MadeBefore {
    return this.made
      .slice(0, this.firstCount)
      .map((eid) => copies.get(eid) ?? (this.tree.removed.has(eid) ? undefined : null));
  }

  /** What it has made since it began to run, which a new run makes by itself. */
  get madeLater(): readonly number[] {
    return this.made.slice(this.firstCount);
  }

  // ---- After the first run

  /** Works out what follows from all that was rendered, and whom copied layers mean by the ids of their originals. */
  settle(): void {
    const { Sequential } = this.world.components;
    // What was there before may stand elsewhere by now: in a picture of it alone, without its sequence.
    const fresh = this.made.filter((eid) => !this.kept.has(eid));
    this.kept.clear();
    // Those within others first.
    this.sequences = fresh.filter((eid) => hasComponent(this.world, eid, Sequential)).reverse();
    checkTransitions(
      this.world,
      fresh.filter((eid) => this.props.get(eid)?.transition),
    );
    this.firstCount = this.made.length;
    const { AdjustTargets } = this.world.components;
    const copies = new Map(
      this.made.map((eid) => [Object(this.props.get(eid)?.components).eid as unknown, eid] as const),
    );
    for (const eid of this.made) {
      if (!hasComponent(this.world, eid, AdjustTargets)) continue;
      const eids = (AdjustTargets.eids[eid] ?? []).map((target) => copies.get(target) ?? target);
      setComponent(this.world, eid, AdjustTargets, { eids });
    }
    settleAppliedRows(this.world, this.made);
    this.playInTurn();
  }

  /** Clips of a sequence play one after another. */
  private playInTurn(): void {
    for (const eid of this.sequences) if (isLive(this.world, eid)) rippleSequentialChildren(this.world, eid);
  }

  /** Carries out what takes its time: media, alignments and captions. */
  async commit(): Promise<void> {
    await this.work.commit();
    // Films have their lengths only now.
    if (this.sequences.length) this.world.history.untrack(() => this.playInTurn());
  }

  /** Gives back what its drawings and page content hold. */
  release(): void {
    this.drawings.release();
    this.work.release();
  }

  // ---- While it runs

  /** What time it is for the program. Reactive. */
  tick(): Tick {
    return this.clock.tick();
  }

  /** Tells the program what time it is, while anything of it is there. */
  advanceTicker(): void {
    const { world } = this;
    const isThere = (one: number | null) => one !== null && isLive(world, one);
    const eid =
      this.made.find(isThere) ??
      this.drawings.hosted.map(({ paint }) => parentOf(world, shownFill(world, paint))).find(isThere);
    if (eid === undefined || eid === null) return;
    this.clock.advance(eid, this.isWaking);
    this.isWaking = false;
  }

  /** Changes when files of the project do. Reactive. */
  fileVersion(): number {
    return assetsRevision(this.world);
  }

  /** The file of whatever may stand as a source. Pictures of the layers wait for it. */
  loadFile(source: unknown): Promise<File> {
    return this.work.loadFile(source);
  }
}
