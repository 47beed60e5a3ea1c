import { findFreeSpot } from "@engine/canvas/tools";
import { rippleSequentialChildren } from "@engine/clips";
import { assetsRevision } from "@engine/media/source";
import {
  appendChild,
  attachComponent,
  ChildOf,
  createEntity,
  deleteEntity,
  detachComponent,
  type EditorWorld,
  entitySubtree,
  GeometryKind,
  hasComponent,
  isLive,
  noneOf,
  PaintKind,
  parentOf,
  queryEntities,
  removeChild,
  setComponent,
  suspend,
} from "@engine/world/core";
import { settleAppliedRows } from "@engine/world/rows";
import { untrack } from "solid-js";
import { CanvasPaintSource } from "./canvas-paint";
import { createProgramClock, type Tick } from "./clock";
import { DeferredWork } from "./deferred-work";
import { HtmlPaintSource } from "./html-paint";
import { addPaint, createEntityForTag, ELEMENT_TAGS } from "./kinds";
import { createPageElement, setHtmlContentProperty } from "./page-content";
import { applyEcsProperty, checkTransitions, partsOf } from "./properties";
import { type Content, shownFill } from "./shared-content";
import { reconcileTiming, TIME_PROPS, timePropsOf } from "./timing";

/** Where a program's elements end up: an entity, the place of its roots, or content of the page. */
export interface EntityNode {
  readonly eid: number;
}
const STAGE_NODE = { stage: true } as const;
export type HostNode = EntityNode | typeof STAGE_NODE | Element | Text;

/** A program's function that gets an element. */
export type Ref = (element: Element) => void;

const isPageNode = (node: HostNode): node is Element | Text => node instanceof Node;
const isEntity = (node: HostNode): node is EntityNode => "eid" in node;
const isEmptyText = (node: HostNode) => node instanceof Text && !node.data.trim();

const SCENE_GAP = 100;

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
  readonly stage = STAGE_NODE;
  readonly roots: HostNode[] = [];
  private readonly nodes = new Map<number, EntityNode>();
  private readonly props = new Map<number, Record<string, unknown>>();
  private readonly removed = new Set<number>();
  /** The words of text layers, and the page content of HTML ones. */
  private readonly boxes = new Map<number, ParentNode & Node>();
  private readonly owners = new WeakMap<Node, number>();
  private readonly work: DeferredWork;

  /** What shows page content or drawings. */
  readonly hosted: Content[] = [];
  /** Who draws on which surface, once everything has its size. */
  private readonly drawings: { eid: number; source: CanvasPaintSource; draw?: Ref }[] = [];

  /** All that its elements have made, in this order, and how much of it in the first run. */
  readonly made: number[] = [];
  private firstCount = 0;
  private sequences: readonly number[] = [];
  /** What scenes with the same keys took the place of. */
  readonly replaced: number[] = [];

  private readonly stageEid: number | null;
  private readonly before: MadeBefore;
  /** What was there before, until the program has run once. */
  private readonly kept = new Set<number>();
  private readonly clock: ReturnType<typeof createProgramClock>;
  private isWaking: boolean;
  /** From now on its changes are of the moment: whoever opens the project has it run again. */
  isRunning = false;

  constructor(
    readonly world: EditorWorld,
    { stage = null, edit, before = [], frameRate = world.frameRate }: HostOptions = {},
  ) {
    this.stageEid = stage;
    this.before = before;
    this.isWaking = before.length > 0;
    this.clock = createProgramClock(world, frameRate);
    const change = async (work: () => void) =>
      world.history.untrack(() => (this.isRunning ? suspend(world, ["layout", "storing"], work) : work()));
    this.work = new DeferredWork(world, edit ?? change);
  }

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
      this.hosted.map(({ paint }) => parentOf(world, shownFill(world, paint))).find(isThere);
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

  /** How its elements find again in a copy of the world what they have made here. */
  madeIn(copies: ReadonlyMap<number, number>): MadeBefore {
    return this.made
      .slice(0, this.firstCount)
      .map((eid) => copies.get(eid) ?? (this.removed.has(eid) ? undefined : null));
  }

  /** What it has made since it began to run, which a new run makes by itself. */
  get madeLater(): readonly number[] {
    return this.made.slice(this.firstCount);
  }

  /** The entities that lie at the top of what was rendered. */
  get rootEntities(): number[] {
    return this.roots.filter(isEntity).map(({ eid }) => eid);
  }

  entity(eid: number): EntityNode {
    const node = this.nodes.get(eid) ?? { eid };
    this.nodes.set(eid, node);
    return node;
  }

  /** A node for an entity that is there already, with its times as a program would give them. */
  element(eid: number): EntityNode {
    this.props.set(eid, timePropsOf(this.world, eid));
    return this.entity(eid);
  }

  // ---- What a renderer asks for

  createElement(tag: string): HostNode {
    if (!/^[A-Z]/.test(tag)) return createPageElement(tag);
    if (!ELEMENT_TAGS.includes(tag)) throw new Error(`<${tag}> is not a composition element`);
    const eid = this.takeOver(tag) ?? this.make(tag);
    this.made.push(eid);
    return this.entity(eid);
  }

  createTextNode(text: string): Text {
    return document.createTextNode(text);
  }

  isTextNode(node: HostNode): boolean {
    return node instanceof Text;
  }

  replaceText(node: HostNode, text: string): void {
    if (!(node instanceof Text)) throw new Error("replaceText target is not a text node");
    node.data = text;
    this.syncChars(node.parentNode);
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

  insertNode(parent: HostNode, node: HostNode, anchor?: HostNode | null): void {
    if (parent instanceof Text) throw new Error("text nodes cannot contain children");
    if (parent instanceof Element) {
      if (!isPageNode(node))
        throw new Error(
          "a composition element cannot be <html> content; an SVG fragment (<rect>/<text>/<image>) compiles as SVG only inside <svg> or <g>; wrap it",
        );
      parent.insertBefore(node, anchor && isPageNode(anchor) ? anchor : null);
    } else if (isPageNode(node)) this.insertContent(parent, node, anchor);
    else if (isEntity(parent) && isEntity(node)) {
      if (this.boxes.get(parent.eid) instanceof Element)
        throw new Error("a composition element cannot be <html> content");
      this.attachEntity(node.eid, parent.eid);
    } else if (isEntity(node)) this.insertRoot(node, anchor);
  }

  removeNode(parent: HostNode, node: HostNode): void {
    const at = this.roots.indexOf(node);
    if (at >= 0) this.roots.splice(at, 1);
    if (isPageNode(node)) {
      const box = node.parentNode;
      box?.removeChild(node);
      this.syncChars(box);
      return;
    }
    if (!isEntity(parent) || !isEntity(node) || !isLive(this.world, node.eid)) return;
    removeChild(this.world, node.eid, parent.eid);
    deleteEntity(this.world, node.eid);
    this.removed.add(node.eid);
  }

  getParentNode(node: HostNode): HostNode | undefined {
    if (this.roots.includes(node)) return this.stage;
    if (isPageNode(node)) {
      const owner = node.parentNode && this.owners.get(node.parentNode);
      return owner === undefined || owner === null
        ? ((node.parentNode as Element | null) ?? undefined)
        : this.entity(owner);
    }
    const parent = isEntity(node) ? parentOf(this.world, node.eid) : null;
    return parent === null ? undefined : this.entity(parent);
  }

  getFirstChild(node: HostNode): HostNode | undefined {
    if (node instanceof Text) return undefined;
    if (node instanceof Element) return (node.firstChild as Element | Text | null) ?? undefined;
    if (!isEntity(node)) return this.roots[0];
    const box = this.boxes.get(node.eid);
    if (box) return (box.firstChild as Element | Text | null) ?? undefined;
    const [first] = this.childrenOf(node.eid);
    return first === undefined ? undefined : this.entity(first);
  }

  getNextSibling(node: HostNode): HostNode | undefined {
    if (this.roots.includes(node)) return this.roots[this.roots.indexOf(node) + 1];
    if (isPageNode(node)) return (node.nextSibling as Element | Text | null) ?? undefined;
    const parent = isEntity(node) ? parentOf(this.world, node.eid) : null;
    if (parent === null || !isEntity(node)) return undefined;
    const siblings = this.childrenOf(parent);
    const next = siblings[siblings.indexOf(node.eid) + 1];
    return next === undefined ? undefined : this.entity(next);
  }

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

  // ---- Entities

  /** Those of its own: what a layer brings along stays hidden from the renderer. */
  private childrenOf(eid: number): number[] {
    const { Deleted } = this.world.components;
    return queryEntities(this.world, [noneOf(Deleted), ChildOf(eid)]).filter((child) =>
      this.nodes.has(child),
    );
  }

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

  private make(tag: string): number {
    const eid = createEntityForTag(this.world, tag);
    if (tag === "Captions") this.work.caption(eid, {});
    this.host(tag, eid, (kind) => addPaint(this.world, eid, kind));
    return eid;
  }

  /** Lets the page show or draw in an element; `paintOf` answers the fill that shows it. */
  private host(tag: string, eid: number, paintOf: (kind: PaintKind) => number): void {
    if (tag === "Surface") this.hostCanvas(eid, paintOf(PaintKind.SURFACE));
    if (tag === "SurfacePaint") this.hostCanvas(eid, eid);
    if (tag === "HtmlPaint") this.hostHtml(eid, eid);
    if (tag === "Html") this.hostHtml(eid, paintOf(PaintKind.HTML));
  }

  private unseenPaint(kind: PaintKind): number {
    const paint = createEntity(this.world);
    setComponent(this.world, paint, this.world.components.Paint, kind);
    deleteEntity(this.world, paint);
    return paint;
  }

  private hostCanvas(eid: number, paint: number): void {
    const source = new CanvasPaintSource();
    const { SurfaceHost } = this.world.components;
    attachComponent(this.world, paint, SurfaceHost, false);
    SurfaceHost[paint] = source;
    this.hosted.push({ paint, source });
    this.drawings.push({ eid, source });
  }

  /** Hands a program what it asked for by `ref`: elements of the page at once, canvases when they have their size. */
  applyRef(node: HostNode, draw: Ref): void {
    if (node instanceof Element) return void untrack(() => draw(node));
    const drawing = isEntity(node) && this.drawings.find(({ eid }) => eid === node.eid);
    if (!drawing) throw new Error("`ref` is only supported on surface elements");
    drawing.draw = draw;
  }

  /** Lets the program draw on its surfaces. Everything lies in its place by now. */
  drawSurfaces(): void {
    const { width, height } = this.world.components.Computed;
    for (const { paint, source } of this.hosted) {
      const layer = parentOf(this.world, shownFill(this.world, paint));
      if (layer !== null) source.setSize(width[layer] ?? 0, height[layer] ?? 0);
    }
    for (const { source, draw } of this.drawings) untrack(() => draw?.(source.canvas));
  }

  /** Gives back what its drawings and page content hold. */
  release(): void {
    for (const { source } of this.hosted) source.dispose();
  }

  private hostHtml(eid: number, paint: number): void {
    const source = new HtmlPaintSource();
    this.hosted.push({ paint, source });
    const { HtmlHost } = this.world.components;
    attachComponent(this.world, paint, HtmlHost, false);
    HtmlHost[paint] = source;
    this.boxes.set(eid, source.element);
    this.owners.set(source.element, eid);
  }

  private attachEntity(child: number, parent: number): void {
    const { world } = this;
    const { Deleted, Scene } = world.components;
    if (this.kept.has(child)) return;
    if (hasComponent(world, child, Scene))
      throw new Error("a scene cannot be nested: the `scene` property is valid only at the document root");
    if (!isLive(world, child)) {
      // A keyed list moves its members by taking them out and in again.
      if (!this.removed.delete(child)) return;
      for (const eid of entitySubtree(world, child)) detachComponent(world, eid, Deleted);
    }
    const before = parentOf(world, child);
    if (before === parent) return;
    if (before !== null) removeChild(world, child, before);
    appendChild(world, child, parent);
  }

  private insertRoot(node: EntityNode, anchor?: HostNode | null): void {
    const { world, stageEid } = this;
    this.putRoot(node, anchor);
    if (this.kept.has(node.eid) || !isLive(world, node.eid)) return;
    if (stageEid !== null) {
      this.attachEntity(node.eid, stageEid);
      return;
    }
    const { Key, Position, Scene, Size } = world.components;
    const { eid } = node;
    if (!hasComponent(world, eid, Scene))
      throw new Error(
        'only a scene can be a mount root: promote a rectangle geometry with `scene`, e.g. <rect scene="main" width={1920} height={1080}>',
      );
    const former = queryEntities(world, [Scene, noneOf(world.components.Deleted)]).find(
      (scene) => scene !== eid && Key[eid] && Key[scene] === Key[eid],
    );
    const { components, x, y } = this.props.get(eid) ?? {};
    const [width, height] = [Size.width[eid], Size.height[eid]];
    const isPlaced = (typeof x === "number" && typeof y === "number") || Object(components).Position;
    if (former !== undefined) {
      setComponent(world, eid, Position, { x: Position.x[former] ?? 0, y: Position.y[former] ?? 0 });
      this.replaced.push(...entitySubtree(world, former).filter((one) => isLive(world, one)));
      deleteEntity(world, former);
    } else if (width === undefined || height === undefined)
      throw new Error("a scene requires numeric `width` and `height`");
    else if (!isPlaced) {
      const spot = findFreeSpot(world, width, height, SCENE_GAP);
      setComponent(world, eid, Position, {
        x: Math.round(spot.x - width / 2),
        y: Math.round(spot.y - height / 2),
      });
    }
  }

  private putRoot(node: HostNode, anchor?: HostNode | null): void {
    const before = this.roots.indexOf(node);
    if (before >= 0) this.roots.splice(before, 1);
    const at = anchor ? this.roots.indexOf(anchor) : -1;
    this.roots.splice(at < 0 ? this.roots.length : at, 0, node);
  }

  // ---- Content

  private insertContent(
    parent: EntityNode | typeof STAGE_NODE,
    node: Element | Text,
    anchor?: HostNode | null,
  ) {
    if (!isEntity(parent)) {
      if (!isEmptyText(node)) throw new Error("the stage cannot contain content");
      this.putRoot(node, anchor);
      return;
    }
    const { eid } = parent;
    const isText = this.world.components.Geometry[eid] === GeometryKind.TEXT;
    let box = this.boxes.get(eid);
    if (!box && !isText) {
      // Renderers leave empty texts as marks.
      if (isEmptyText(node)) return;
      throw new Error("this element cannot contain text or DOM content");
    }
    if (isText && !(node instanceof Text)) throw new Error("a text element can only contain text");
    if (!box) {
      box = document.createDocumentFragment();
      this.boxes.set(eid, box);
      this.owners.set(box, eid);
    }
    box.insertBefore(node, anchor && isPageNode(anchor) && anchor.parentNode === box ? anchor : null);
    this.syncChars(box);
  }

  private syncChars(box: Node | null): void {
    const eid = box ? this.owners.get(box) : undefined;
    if (eid === undefined || !(box instanceof DocumentFragment) || this.kept.has(eid)) return;
    setComponent(this.world, eid, this.world.components.Chars, box.textContent ?? "");
  }
}
