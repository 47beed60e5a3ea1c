import * as ecs from "bitecs";
import type { Component } from "./components";

/**
 * The entities of one world: ids, which components each has, who is whose child, and queries over them.
 * Nothing here runs hooks or records undo steps.
 *
 * The library keeps the ids, the membership and the queries. The parent relation is ours: in the library
 * every parent would be a component of its own, with its own cached queries, for as long as the world lives.
 */
export interface EntityStore {
  readonly base: object;
  readonly ids: ReturnType<typeof ecs.createEntityIndex>;
  readonly parents: (number | undefined)[];
  /** Per parent, ascending. */
  readonly children: (number[] | undefined)[];
  /** Marks every entity that has a parent, so that cached queries can ask for it. */
  readonly parented: object;
  /** Components that an entity has, or once had. */
  readonly met: Set<Component>;
  readonly queries: QueryNode;
  /** Rises with every change of a parent. */
  parentEpoch: number;
}

/** The relation to a parent; "*" stands for any parent. */
class ParentTerm {
  constructor(readonly parent: number | "*") {}
}
class GroupTerm {
  /** Whether a member names one particular parent. Such a group is never remembered. */
  readonly particular: boolean;
  constructor(
    readonly kind: "any" | "none",
    readonly members: readonly MemberTerm[],
  ) {
    this.particular = members.some((member) => member instanceof ParentTerm && member.parent !== "*");
  }
}
export type MemberTerm = Component | ParentTerm;
export type QueryTerm = MemberTerm | GroupTerm;

/** One remembered list of terms; the next term leads on to the next node. */
interface QueryNode {
  readonly next: Map<QueryTerm, QueryNode>;
  readonly terms: readonly QueryTerm[];
  /** The answer, as long as no entity joined or left it. */
  result: readonly number[] | null;
  /** What the library is asked; null until the first question. */
  cached: ecs.QueryTerm[] | null;
  /** Terms that one library query cannot hold, tested one entity at a time. */
  rest: QueryTerm[];
}

const queryNode = (terms: readonly QueryTerm[]): QueryNode => ({
  next: new Map(),
  terms,
  result: null,
  cached: null,
  rest: [],
});

export function createEntityStore(): EntityStore {
  const ids = ecs.createEntityIndex();
  return {
    base: ecs.createWorld(ids),
    ids,
    parents: [],
    children: [],
    parented: {},
    met: new Set(),
    queries: queryNode([]),
    parentEpoch: 0,
  };
}

const baseOf = (store: EntityStore) => store.base as ecs.World;

// Ids

/**
 * A new entity: the most recently freed id, else the highest id ever used plus one. `want` asks for one free
 * id by number (an entity that comes back with a redo or from storage), or for an id that was never used.
 */
export function addStoreEntity(store: EntityStore, want?: number | "fresh"): number {
  if (want !== undefined) putNextInLine(store.ids, want === "fresh" ? appendId(store.ids) : want);
  return ecs.addEntity(baseOf(store));
}

// The library lists the living ids first and then the free ones, and hands out the first free one.

function appendId(ids: EntityStore["ids"]): number {
  const id = ++ids.maxId;
  ids.sparse[id] = ids.dense.length;
  ids.dense.push(id);
  return id;
}

function putNextInLine(ids: EntityStore["ids"], id: number): void {
  // Ids that are passed over stay taken for good: nothing lists them, so nothing hands them out.
  if (id > ids.maxId) {
    ids.maxId = id - 1;
    appendId(ids);
  }
  const at = ids.sparse[id];
  if (at === undefined || at < ids.aliveCount) throw new Error(`Entity id ${id} is not free`);
  const next = ids.dense[ids.aliveCount];
  ids.dense[at] = next;
  ids.sparse[next] = at;
  ids.dense[ids.aliveCount] = id;
  ids.sparse[id] = ids.aliveCount;
}

/** Removes an entity for good. Its children lose their parent. */
export function removeStoreEntity(store: EntityStore, eid: number): void {
  if (!storeEntityExists(store, eid)) return;
  setStoreParent(store, eid, undefined);
  for (const child of [...(store.children[eid] ?? [])]) setStoreParent(store, child, undefined);
  ecs.removeEntity(baseOf(store), eid);
}

export const storeEntityExists = (store: EntityStore, eid: number): boolean =>
  ecs.entityExists(baseOf(store), eid);

/** Every entity, ascending, deleted ones included. */
const listStoreEntities = ({ ids }: EntityStore): number[] =>
  ids.dense.slice(0, ids.aliveCount).sort(ascending);

const ascending = (a: number, b: number) => a - b;

// Components

export const hasStoreComponent = (store: EntityStore, eid: number, component: Component): boolean =>
  ecs.hasComponent(baseOf(store), eid, component);

/** Whether the entity did not have it before. */
export function addStoreComponent(store: EntityStore, eid: number, component: Component): boolean {
  store.met.add(component);
  // The library reads a record with a field "component" as a component with data: none of ours has one.
  return ecs.addComponent(baseOf(store), eid, component);
}

export const removeStoreComponent = (store: EntityStore, eid: number, component: Component): void =>
  ecs.removeComponent(baseOf(store), eid, component);

// Parents

export function setStoreParent(store: EntityStore, eid: number, parent: number | undefined): void {
  const before = store.parents[eid];
  if (before === parent) return;
  if (parent !== undefined && !storeEntityExists(store, parent)) {
    throw new Error(`Entity ${parent} does not exist`);
  }
  if (before !== undefined) {
    const siblings = store.children[before]!;
    siblings.splice(lowerBound(siblings, eid), 1);
  }
  store.parents[eid] = parent;
  if (parent === undefined) {
    ecs.removeComponent(baseOf(store), eid, store.parented);
  } else {
    const siblings = (store.children[parent] ??= []);
    siblings.splice(lowerBound(siblings, eid), 0, eid);
    ecs.addComponent(baseOf(store), eid, store.parented);
  }
  store.parentEpoch++;
}

function lowerBound(sorted: readonly number[], value: number): number {
  let low = 0;
  let high = sorted.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (sorted[middle] < value) low = middle + 1;
    else high = middle;
  }
  return low;
}

// Queries

const NO_ENTITIES: readonly number[] = [];

/**
 * The entities that satisfy every term, ascending. The list is never changed afterwards: a caller may add
 * and remove components while walking it, and gets the same list again while nothing joined or left it.
 */
export function queryStore(store: EntityStore, terms: readonly QueryTerm[]): readonly number[] {
  let node = store.queries;
  let parent: number | undefined;
  let particular: QueryTerm[] | undefined;
  for (const term of terms) {
    if (term instanceof ParentTerm && term.parent !== "*") {
      if (parent !== undefined && parent !== term.parent) return NO_ENTITIES;
      parent = term.parent;
    } else if (term instanceof GroupTerm && term.particular) {
      (particular ??= []).push(term);
    } else {
      node = node.next.get(term) ?? addNode(node, term);
    }
  }

  if (parent !== undefined) {
    const children = store.children[parent];
    if (!children?.length) return NO_ENTITIES;
    const found: number[] = [];
    for (const eid of children) {
      if (matchesTerms(store, eid, node.terms) && (!particular || matchesTerms(store, eid, particular))) {
        found.push(eid);
      }
    }
    return found;
  }
  const found = node.result ?? readNode(store, node);
  return particular ? found.filter((eid) => matchesTerms(store, eid, particular)) : found;
}

function addNode(node: QueryNode, term: QueryTerm): QueryNode {
  const next = queryNode([...node.terms, term]);
  node.next.set(term, next);
  return next;
}

function readNode(store: EntityStore, node: QueryNode): readonly number[] {
  const base = baseOf(store);
  if (!node.cached) {
    // The library would look through all entities for it, and again at each change.
    const isUnmet = (term: QueryTerm) =>
      !(term instanceof GroupTerm || term instanceof ParentTerm || store.met.has(term));
    if (node.terms.some(isUnmet)) return NO_ENTITIES;
    const cached: ecs.QueryTerm[] = [];
    let hasChoice = false;
    for (const term of node.terms) {
      if (!(term instanceof GroupTerm)) {
        cached.push(libraryTerm(store, term));
        continue;
      }
      if (!term.members.length) continue;
      const members = term.members.map((member) => libraryTerm(store, member));
      if (term.kind === "none") cached.push(ecs.Not(...members));
      // The library melts two choices of one query into one.
      else if (hasChoice) node.rest.push(term);
      else {
        hasChoice = true;
        cached.push(ecs.Or(...members));
      }
    }
    node.cached = cached;
    if (cached.length) {
      const forget = () => {
        node.result = null;
      };
      ecs.observe(base, ecs.onAdd(...cached), forget);
      ecs.observe(base, ecs.onRemove(...cached), forget);
    }
  }
  // Every entity: the library has no query for that.
  if (!node.cached.length) return listStoreEntities(store);
  const found = Array.from(ecs.query(base, node.cached)).sort(ascending);
  if (node.rest.length) return found.filter((eid) => matchesTerms(store, eid, node.rest));
  return (node.result = found);
}

const libraryTerm = (store: EntityStore, term: MemberTerm) =>
  term instanceof ParentTerm ? store.parented : term;

/** Whether an entity satisfies every term. */
export function matchesTerms(store: EntityStore, eid: number, terms: readonly QueryTerm[]): boolean {
  for (const term of terms) if (!matches(store, eid, term)) return false;
  return true;
}

function matches(store: EntityStore, eid: number, term: QueryTerm): boolean {
  if (term instanceof GroupTerm) {
    const { kind, members } = term;
    if (kind === "any" && !members.length) return true;
    const wanted = kind === "any";
    for (const member of members) if (matches(store, eid, member)) return wanted;
    return !wanted;
  }
  if (term instanceof ParentTerm) {
    const parent = store.parents[eid];
    return term.parent === "*" ? parent !== undefined : parent === term.parent;
  }
  return ecs.hasComponent(baseOf(store), eid, term);
}

// Terms. Equal groups are the same object, so that a list of terms leads to its answer without any text key.

interface GroupNode {
  readonly next: WeakMap<object, GroupNode>;
  term: GroupTerm | null;
}
const groupNode = (): GroupNode => ({ next: new WeakMap(), term: null });
const groups = { any: groupNode(), none: groupNode() };

function groupTerm(kind: GroupTerm["kind"], members: readonly MemberTerm[]): GroupTerm {
  let node = groups[kind];
  for (const member of members) {
    if (member instanceof ParentTerm && member.parent !== "*") return new GroupTerm(kind, members);
    let next = node.next.get(member);
    if (!next) node.next.set(member, (next = groupNode()));
    node = next;
  }
  return (node.term ??= new GroupTerm(kind, members));
}

export const noneOf = (...members: MemberTerm[]): GroupTerm => groupTerm("none", members);
export const anyOf = (...members: MemberTerm[]): GroupTerm => groupTerm("any", members);

const ANY_PARENT = new ParentTerm("*");
/** The children of `parent`, or with "*" every entity that has a parent. */
export const ChildOf = (parent: number | "*"): ParentTerm =>
  parent === "*" ? ANY_PARENT : new ParentTerm(parent);
