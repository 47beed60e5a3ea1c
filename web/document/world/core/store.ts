import * as ecs from "bitecs";
import type { Component } from "./components";

/**
 * The entities of one world: ids, which components each has, who is whose child, and queries over them.
 * Nothing here runs hooks or records undo steps.
 *
 * The library keeps the ids and who has which component. The parent relation is ours: in the library every parent would
 * be a component of its own, with its own cached queries, for as long as the world lives. The queries only read what the
 * library knows: its own would look at every entity when they are first asked, and at each component that is added.
 */
export interface EntityStore {
  readonly base: object;
  readonly ids: ReturnType<typeof ecs.createEntityIndex>;
  readonly parents: (number | undefined)[];
  /** Per parent, ascending. */
  readonly children: (number[] | undefined)[];
  /** Marks every entity that has a parent, so that cached queries can ask for it. */
  readonly parented: Component;
  readonly memberships: Map<Component, Membership>;
  readonly queries: QueryNode;
  /** Those that an entity without any component satisfies. */
  readonly openQueries: QueryNode[];
  /** Up to here, ids that have been used are given to nobody else. */
  keptUpTo: number;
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
  /** What an entity must have all of, what none of, and of each of these lists one. */
  readonly all: Bits[];
  readonly none: Bits[];
  readonly any: Bits[][];
  /** The last answer. */
  result: readonly number[];
  /** Entities that joined or left since, or may have; null when all have to be looked through. */
  changed: number[] | null;
}

/** Bits in a list of the library's, which holds a number for each entity. */
interface Bits {
  numbers: readonly number[];
  bits: number;
}

/**
 * What stands for a component in the library, which looks for fields of its own in whatever it is given: in our columns
 * and records that takes longer than all else. One bit tells who has it.
 */
interface Membership extends Bits {
  /** Those that ask for it. */
  readonly queries: QueryNode[];
}

const NO_ENTITIES: readonly number[] = [];

const queryNode = (terms: readonly QueryTerm[]): QueryNode => ({
  next: new Map(),
  terms,
  all: [],
  none: [],
  any: [],
  result: NO_ENTITIES,
  changed: null,
});

/** Nobody reads the library's own lists of who has what, which its bits tell as well: thousands of them take long. */
const unreadList = Object.assign(new Set<object>(), { add: () => unreadList });
const unreadLists = Object.assign(new Map<number, Set<object>>(), {
  get: () => unreadList,
  set: () => unreadLists,
});

export function createEntityStore(): EntityStore {
  const ids = ecs.createEntityIndex();
  const queries = queryNode([]);
  const base: object = ecs.createWorld(ids);
  (base as ecs.InternalWorld)[ecs.$internal].entityComponents = unreadLists;
  return {
    base,
    ids,
    parents: [],
    children: [],
    parented: { tag: true },
    queries,
    memberships: new Map(),
    openQueries: [queries],
    keptUpTo: 0,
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
  const { ids, keptUpTo } = store;
  const freed = ids.dense[ids.aliveCount];
  const isFresh = want === "fresh" || (want === undefined && freed !== undefined && freed <= keptUpTo);
  if (isFresh) putNextInLine(ids, appendId(ids));
  else if (want !== undefined) putNextInLine(ids, want as number);
  const eid = ecs.addEntity(baseOf(store));
  noteChange(store, store.openQueries, eid);
  return eid;
}

// The library lists the living ids first and then the free ones, and hands out the first free one.

function appendId(ids: EntityStore["ids"]): number {
  const id = ++ids.maxId;
  ids.sparse[id] = ids.dense.length;
  ids.dense.push(id);
  return id;
}

/** From now on no new entity gets one of these ids. Those that come back with an undo or redo still do. */
export function keepIdsUpTo(store: EntityStore, id: number): void {
  store.keptUpTo = Math.max(store.keptUpTo, id);
  store.ids.maxId = Math.max(store.ids.maxId, id);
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
  const memberships = [...store.memberships.values()].filter(({ numbers, bits }) => numbers[eid] & bits);
  ecs.removeEntity(baseOf(store), eid);
  for (const { queries } of memberships) noteChange(store, queries, eid);
  noteChange(store, store.openQueries, eid);
}

export const storeEntityExists = (store: EntityStore, eid: number): boolean =>
  ecs.entityExists(baseOf(store), eid);

const ascending = (a: number, b: number) => a - b;

// Components

function membershipOf({ base, memberships }: EntityStore, component: Component): Membership {
  let membership = memberships.get(component);
  if (!membership) {
    membership = { numbers: [], bits: 0, queries: [] };
    const { generationId, bitflag } = ecs.registerComponent(base as ecs.World, membership);
    membership.numbers = (base as ecs.InternalWorld)[ecs.$internal].entityMasks[generationId]!;
    membership.bits = bitflag;
    memberships.set(component, membership);
  }
  return membership;
}

export function hasStoreComponent({ memberships }: EntityStore, eid: number, component: Component): boolean {
  const membership = memberships.get(component);
  return membership !== undefined && (membership.numbers[eid] & membership.bits) !== 0;
}

/** Whether the entity did not have it before. */
export function addStoreComponent(store: EntityStore, eid: number, component: Component): boolean {
  const membership = membershipOf(store, component);
  const isNew = ecs.addComponent(baseOf(store), eid, membership);
  if (isNew) noteChange(store, membership.queries, eid);
  return isNew;
}

export function removeStoreComponent(store: EntityStore, eid: number, component: Component): void {
  const membership = membershipOf(store, component);
  ecs.removeComponent(baseOf(store), eid, membership);
  noteChange(store, membership.queries, eid);
}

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
    removeStoreComponent(store, eid, store.parented);
  } else {
    const siblings = (store.children[parent] ??= []);
    siblings.splice(lowerBound(siblings, eid), 0, eid);
    addStoreComponent(store, eid, store.parented);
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
      node = node.next.get(term) ?? addNode(store, node, term);
    }
  }

  const isFound = (eid: number) =>
    satisfies(store, node, eid) && (!particular || matchesTerms(store, eid, particular));
  if (parent !== undefined) return store.children[parent]?.filter(isFound) ?? NO_ENTITIES;
  const found = node.changed?.length === 0 ? node.result : readNode(store, node);
  return particular ? found.filter(isFound) : found;
}

function addNode(store: EntityStore, before: QueryNode, term: QueryTerm): QueryNode {
  const node = queryNode([...before.terms, term]);
  before.next.set(term, node);
  for (const term of node.terms) {
    if (!(term instanceof GroupTerm)) ask(store, node, term, node.all);
    else if (term.members.length) {
      const list: Bits[] = term.kind === "none" ? node.none : [];
      for (const member of term.members) ask(store, node, member, list);
      if (term.kind === "any") node.any.push(list);
    }
  }
  if (!node.all.length && !node.any.length) store.openQueries.push(node);
  return node;
}

/** Has a query look at a component, in one of its lists. */
function ask(store: EntityStore, node: QueryNode, member: MemberTerm, list: Bits[]): void {
  const { numbers, bits, queries } = membershipOf(
    store,
    member instanceof ParentTerm ? store.parented : member,
  );
  if (!queries.includes(node)) queries.push(node);
  const known = list.find((other) => other.numbers === numbers);
  if (known) known.bits |= bits;
  else list.push({ numbers, bits });
}

const satisfies = (store: EntityStore, node: QueryNode, eid: number): boolean =>
  fits(node, eid) && storeEntityExists(store, eid);

function fits({ all, none, any }: QueryNode, eid: number): boolean {
  for (const { numbers, bits } of all) if ((numbers[eid] & bits) !== bits) return false;
  for (const { numbers, bits } of none) if (numbers[eid] & bits) return false;
  for (const list of any) if (!list.some(({ numbers, bits }) => numbers[eid] & bits)) return false;
  return true;
}

/** With more changes it is faster to look through all entities. */
const MOST_CHANGES = 500;

/** Tells queries that an entity may have joined or left them. */
function noteChange(store: EntityStore, queries: readonly QueryNode[], eid: number): void {
  for (const node of queries) {
    const { changed, result } = node;
    if (!changed) continue;
    const wasFound = () => result[lowerBound(result, eid)] === eid;
    if (changed.length === 0 && wasFound() === satisfies(store, node, eid)) continue;
    if (changed.length < MOST_CHANGES) changed.push(eid);
    else node.changed = null;
  }
}

function readNode(store: EntityStore, node: QueryNode): readonly number[] {
  const { ids, queries } = store;
  const isFound = (eid: number) => satisfies(store, node, eid);
  if (node.changed) {
    const moved = new Set(node.changed);
    const others = node.result.filter((eid) => !moved.has(eid));
    node.result = [...others, ...[...moved].filter(isFound)].sort(ascending);
  } else if (node === queries) node.result = ids.dense.slice(0, ids.aliveCount).sort(ascending);
  else node.result = queryStore(store, []).filter((eid) => fits(node, eid));
  node.changed = [];
  return node.result;
}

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
  return hasStoreComponent(store, eid, term);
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
