import {
  appendChild,
  ChildOf,
  deleteEntity,
  detachComponent,
  type EditorWorld,
  entitySubtree,
  GeometryKind,
  hasComponent,
  isLive,
  noneOf,
  parentOf,
  queryEntities,
  removeChild,
  setComponent,
} from "@document/world/core";
import { placeScene } from "./place-scene";
import type { Props } from "./timing";

/** Where a program's elements end up: an entity, the place of its roots, or content of the page. */
export interface EntityNode {
  readonly eid: number;
}
const STAGE_NODE = { stage: true } as const;
export type HostNode = EntityNode | typeof STAGE_NODE | Element | Text;

const isPageNode = (node: HostNode): node is Element | Text => node instanceof Node;
export const isEntity = (node: HostNode): node is EntityNode => "eid" in node;
const isEmptyText = (node: HostNode) => node instanceof Text && !node.data.trim();

interface Surroundings {
  /** Where its roots go. Without it scenes are rendered onto the canvas. */
  stage: number | null;
  /** What was there before stays as it is until the program has run once. */
  kept: ReadonlySet<number>;
  /** What the program said of each element. */
  props: ReadonlyMap<number, Props>;
}

/** How a program's elements lie in each other, as its renderer sees them and as layers of the project. */
export class ElementTree {
  readonly stage = STAGE_NODE;
  readonly roots: HostNode[] = [];
  /** What scenes with the same keys took the place of. */
  readonly replaced: number[] = [];
  /** What the program took out. It may put it in again. */
  readonly removed = new Set<number>();
  private readonly nodes = new Map<number, EntityNode>();
  /** The words of text layers, and the page content of HTML ones. */
  private readonly boxes = new Map<number, ParentNode & Node>();
  private readonly owners = new WeakMap<Node, number>();

  constructor(
    private readonly world: EditorWorld,
    private readonly around: Surroundings,
  ) {}

  entity(eid: number): EntityNode {
    const node = this.nodes.get(eid) ?? { eid };
    this.nodes.set(eid, node);
    return node;
  }

  /** The entities that lie at the top of what was rendered. */
  get rootEntities(): number[] {
    return this.roots.filter(isEntity).map(({ eid }) => eid);
  }

  insertNode(parent: HostNode, node: HostNode, anchor?: HostNode | null): void {
    if (parent instanceof Text) throw new Error("text nodes cannot contain children");
    if (parent instanceof Element) {
      if (!isPageNode(node))
        throw new Error(
          "a composition element cannot be <html> content; an SVG fragment (<rect>/<text>/<image>) compiles as SVG only inside <svg> or <g>; wrap it",
        );
      parent.insertBefore(node, anchor && isPageNode(anchor) ? anchor : null);
    } else if (isPageNode(node)) {
      if (isEntity(parent)) this.insertContent(parent.eid, node, anchor);
      else if (isEmptyText(node)) this.putRoot(node, anchor);
      else throw new Error("the stage cannot contain content");
    } else if (isEntity(parent) && isEntity(node)) {
      if (this.boxes.get(parent.eid) instanceof Element)
        throw new Error("a composition element cannot be <html> content");
      this.attachEntity(node.eid, parent.eid);
    } else if (isEntity(node)) {
      this.putRoot(node, anchor);
      this.attachRoot(node.eid);
    }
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

  // ---- Entities

  /** Those of its own: what a layer brings along stays hidden from the renderer. */
  private childrenOf(eid: number): number[] {
    const { Deleted } = this.world.components;
    return queryEntities(this.world, [noneOf(Deleted), ChildOf(eid)]).filter((child) =>
      this.nodes.has(child),
    );
  }

  private attachEntity(child: number, parent: number): void {
    const { world } = this;
    const { Deleted, Scene } = world.components;
    if (this.around.kept.has(child)) return;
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

  private attachRoot(eid: number): void {
    const { stage, kept, props } = this.around;
    if (kept.has(eid) || !isLive(this.world, eid)) return;
    if (stage !== null) this.attachEntity(eid, stage);
    else this.replaced.push(...placeScene(this.world, eid, props.get(eid)));
  }

  private putRoot(node: HostNode, anchor?: HostNode | null): void {
    const before = this.roots.indexOf(node);
    if (before >= 0) this.roots.splice(before, 1);
    const at = anchor ? this.roots.indexOf(anchor) : -1;
    this.roots.splice(at < 0 ? this.roots.length : at, 0, node);
  }

  // ---- Words and page content

  /** What is put into the element goes into this part of the page. */
  openBox(eid: number, box: ParentNode & Node): void {
    this.boxes.set(eid, box);
    this.owners.set(box, eid);
  }

  replaceText(node: HostNode, text: string): void {
    if (!(node instanceof Text)) throw new Error("replaceText target is not a text node");
    node.data = text;
    this.syncChars(node.parentNode);
  }

  private insertContent(eid: number, node: Element | Text, anchor?: HostNode | null) {
    const isText = this.world.components.Geometry[eid] === GeometryKind.TEXT;
    if (isText && !(node instanceof Text)) throw new Error("a text element can only contain text");
    if (isText && !this.boxes.has(eid)) this.openBox(eid, document.createDocumentFragment());
    const box = this.boxes.get(eid);
    if (box) {
      box.insertBefore(node, anchor && isPageNode(anchor) && anchor.parentNode === box ? anchor : null);
      this.syncChars(box);
    }
    // Renderers leave empty texts as marks.
    else if (!isEmptyText(node)) throw new Error("this element cannot contain text or DOM content");
  }

  private syncChars(box: Node | null): void {
    const eid = box ? this.owners.get(box) : undefined;
    if (eid === undefined || !(box instanceof DocumentFragment) || this.around.kept.has(eid)) return;
    setComponent(this.world, eid, this.world.components.Chars, box.textContent ?? "");
  }
}
