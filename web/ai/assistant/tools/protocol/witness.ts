import { clipRate } from "@document/clips";
import { lastsToEnd } from "@document/world/animation";
import {
  ancestorsOf,
  type EditorWorld,
  entitySubtree,
  type HistoryCommand,
  hasComponent,
  isLayer,
  isLive,
  noneOf,
  parentOf,
  queryEntities,
} from "@document/world/core";
import { serializeEntityRow } from "@document/world/rows";

/** When a layer plays, in frames of what it lies in. */
interface Span {
  parent: number | null;
  start: number;
  /** Undefined where it lasts as long as what it lies in, or as what it holds. */
  length?: number;
}

const MOST_NAMED = 20;

function spanOf(world: EditorWorld, layer: number): Span {
  const { Computed, Delay, Trim } = world.components;
  const delay = hasComponent(world, layer, Delay) ? (Delay[layer] ?? 0) : 0;
  const isCut = hasComponent(world, layer, Trim);
  const start = Math.round(delay + (isCut ? (Trim.start[layer] ?? 0) / clipRate(world, layer) : 0));
  const parent = parentOf(world, layer);
  return { parent, start, length: isCut && !lastsToEnd(world, layer) ? Computed.duration[layer] : undefined };
}

function spansOf(world: EditorWorld): Map<number, Span> {
  const { Computed, Deleted } = world.components;
  const layers = queryEntities(world, [Computed, noneOf(Deleted)]).filter((eid) => isLayer(world, eid));
  return new Map(layers.map((layer) => [layer, spanOf(world, layer)]));
}

/** More than this isn't compared: it counts as changed. */
const MOST_COMPARED = 400;

/** All that is stored of some entities and what is in them, by their ids; of too many nothing. */
function rowsOf(world: EditorWorld, eids: Iterable<number>): Map<number, string> {
  const members = new Set<number>();
  for (const eid of eids) {
    if (isLive(world, eid)) for (const member of entitySubtree(world, eid)) members.add(member);
    if (members.size > MOST_COMPARED) return new Map();
  }
  const live = [...members].filter((member) => isLive(world, member));
  return new Map(live.map((member) => [member, JSON.stringify(serializeEntityRow(world, member))]));
}

/** Sees what edits do to layers, to the `named` ones and to those that nobody named. */
export function createWitness(world: EditorWorld, named: ReadonlySet<number>) {
  /** As they were when the first edit came to them. */
  const known = new Map<number, Span>();
  const made = new Set<number>();

  return {
    /**
     * To be called right before an edit. The answer is called right after it, with the commands that it made, and says
     * whether all is as it was.
     */
    look(): (commands?: readonly HistoryCommand[]) => boolean {
      const before = spansOf(world);
      const rows = rowsOf(world, named);
      for (const [layer, span] of before) if (!made.has(layer) && !known.has(layer)) known.set(layer, span);
      return (commands) => {
        for (const layer of spansOf(world).keys())
          if (!before.has(layer) && !known.has(layer)) made.add(layer);
        if (!commands?.every(({ eid }) => eid !== undefined && rows.has(eid))) return false;
        const touched = new Set(commands.map(({ eid }) => eid!));
        return [...touched].every(
          (eid) => isLive(world, eid) && rows.get(eid) === JSON.stringify(serializeEntityRow(world, eid)),
        );
      };
    },
    /** The layers that are new. */
    made: (): number[] => [...made].filter((layer) => isLive(world, layer)),
    /** What became of layers that were there before, apart from what was asked of the `named` ones. */
    tell(): Record<string, unknown> {
      const { Name } = world.components;
      const label = (layer: number) => ({ layer_id: layer, name: Name[layer] || undefined });
      const isGone = (layer: number) => known.has(layer) && !isLive(world, layer);
      const removed: object[] = [];
      const cut: object[] = [];
      const moved: object[] = [];
      for (const [layer, before] of known) {
        if (isGone(layer)) {
          if (!ancestorsOf(world, layer).some(isGone)) removed.push(label(layer));
          continue;
        }
        if (named.has(layer)) continue;
        const now = spanOf(world, layer);
        const isShorter = before.length !== undefined && (now.length ?? before.length) < before.length;
        if (isShorter)
          cut.push({ ...label(layer), start: now.start, duration: now.length, before: before.length });
        else if (now.parent === before.parent && now.start !== before.start)
          moved.push({ ...label(layer), start: now.start, before: before.start });
      }
      const lists = Object.entries({ removed, cut, moved }).filter(([, list]) => list.length);
      return Object.fromEntries(
        lists.map(([name, list]) => [
          name,
          list.length > MOST_NAMED
            ? [...list.slice(0, MOST_NAMED), `and ${list.length - MOST_NAMED} more`]
            : list,
        ]),
      );
    },
  };
}

export type Witness = ReturnType<typeof createWitness>;
