import { CANVAS_COLOUR, isSameJson, type ProjectStore } from "@document/store";
import { type EditorWorld, isDurableEntityId } from "@document/world/core";
import type { CanvasColour } from "./canvas-colour";
import type { InFlight } from "./in-flight";
import type { WorldBridge } from "./world-bridge";

/** How far this copy has come in the room. */
export interface RoomPlace {
  room: number;
  /** All edits up to this number have arrived. */
  seq: number;
  /** All up to this one are in the project, as far as it can have them. */
  shownUpTo: number;
  /** Whether somebody else has, or has had, the same copy. */
  isShared: boolean;
  /** Whether this copy goes on without the room's. */
  isApart: boolean;
}

interface Around {
  readonly inFlight: InFlight;
  readonly bridge: WorldBridge;
  readonly colour: CanvasColour;
  readonly place: Readonly<RoomPlace>;
  isInStep(): boolean;
  /** Whether nobody else is in the room. */
  isAlone(): boolean;
  /** What others changed and the person doesn't see yet, by durable ids. */
  unseenIds(): readonly string[];
  /** Brings into the project what others did. */
  show(): void;
}

export type KnownToOthers = ReturnType<typeof createKnownToOthers>;

/** Keeps the device's journal of what nobody else knows to what really is on this device alone. */
export function createKnownToOthers(world: EditorWorld, around: Around) {
  const { inFlight, bridge, colour, place } = around;
  const { queue } = world.store as ProjectStore;
  const { journal } = queue;
  /** Somebody who has only just come has nothing yet. */
  const isAlone = () => around.isAlone() || !place.isShared;

  /** What others did and the page has shown only as it ended: it is theirs, also when nobody is there any more. */
  const shownLast = new Set<string>();
  /** What others deleted is theirs, too: whoever has left since may bring it back. */
  const isTheirs = (id: string) => shownLast.has(id) || inFlight.isDeletedByOthers(id);

  /** What the page deleted and brought back as it ended: only the deletion may have reached the others. */
  const madeAnew = new Set<string>();

  journal.askRoom = (id) => {
    if (madeAnew.has(id)) return null;
    if (!around.isInStep() || !place.isShared || (isAlone() && !isTheirs(id))) return undefined;
    if (id === CANVAS_COLOUR && colour.isOnItsWay(inFlight.ops)) return undefined;
    const entity = inFlight.confirmed(id);
    return entity ? bridge.entities.asReadHere(id, entity) : null;
  };
  journal.findSent = (id, own) => {
    const edit = inFlight.sentFor(id);
    if (!edit) return undefined;
    const entity = inFlight.document.records.get(id);
    return isSameJson(own(), entity ? bridge.entities.asReadHere(id, entity) : null) ? edit : undefined;
  };
  journal.findHeard = (id) => {
    const entity = inFlight.findHeard(id);
    return entity && bridge.entities.asReadHere(id, entity);
  };
  journal.findNewest = (id) => (id === undefined ? inFlight.newestSent : inFlight.heardBy(id));
  journal.findLost = (id) => {
    const isHeard = !isAlone() || inFlight.isDeletedByOthers(id);
    const entity = inFlight.findLost(id, around.isInStep() && isHeard);
    return entity && bridge.entities.asReadHere(id, entity);
  };
  journal.findUnconfirmed = () => {
    if (!around.isInStep()) return null;
    // What others did and the project lacks would count as undone here.
    for (const id of around.unseenIds()) shownLast.add(id);
    if (bridge.isBehind) around.show();
    // What became again as the others have it is in no need of an entry, which nobody could fill without them.
    for (const id of inFlight.madeAnew) madeAnew.add(id);
    const ids = [...inFlight.unconfirmed].filter((id) => !isAlone() || journal.lists(id) || madeAnew.has(id));
    return { world, eids: ids.flatMap((id) => bridge.entities.eidOf(id) ?? []) };
  };
  journal.findPlace = () => {
    if (place.isApart) return null;
    if (!place.isShared || !around.isInStep()) return undefined;
    const shown = bridge.isBehind ? place.shownUpTo : place.seq;
    return { room: place.room, all: bridge.hasGaps ? 0 : shown, last: place.seq };
  };

  journal.findPast = () => (around.isInStep() ? inFlight.describePast() : undefined);

  /** Others have heard what became of these. */
  const forget = (ids: readonly string[]) => void journal.forget(ids).catch(() => {});

  /** Writes entities once more, by which the journal learns what the others know of them. */
  function noteEntities(ids: Iterable<string>): void {
    const findGone = (among: readonly string[]) => {
      // What the person has only just made isn't known here yet.
      const { touchedIds } = bridge;
      return among.filter(
        (id) =>
          bridge.entities.eidOf(id) === undefined &&
          inFlight.confirmed(id) === undefined &&
          !touchedIds.has(id),
      );
    };
    const all = [...ids].filter(isDurableEntityId);
    for (const id of all) for (const last of [shownLast, madeAnew]) last.delete(id);
    bridge.quietly(() => {
      for (const id of all) {
        const eid = bridge.entities.eidOf(id);
        if (eid !== undefined) queue.scheduleWrite(world, eid);
      }
    });
    const gone = findGone(all);
    if (gone.length === 0) return;
    // The deletion may be on its way to the disk, with what the others had a moment ago.
    void queue.flush().then(() => {
      if (isAlone()) void journal.noteSent(findGone(gone), queue.isEmpty).catch(() => {});
      else forget(findGone(gone));
    });
  }

  function noteColour(): void {
    if (!colour.isOnItsWay(inFlight.ops) && !isAlone()) forget([CANVAS_COLOUR]);
  }

  return {
    forget,
    noteEntities,
    noteColour,
    /** Everything in the journal may have become known. */
    async noteAll(): Promise<void> {
      const listed = await journal.read().catch(() => null);
      if (!around.isInStep() || isAlone()) return;
      noteEntities(listed?.keys() ?? []);
      noteColour();
    },
    /** The page leaves: what is on its way may reach the others, and nobody tells this page any more. */
    noteUnconfirmed(): void {
      if (inFlight.hasEntities || !queue.isEmpty) queue.flushAtEnd();
    },
    stop(): void {
      journal.askRoom = null;
      journal.findSent = null;
      journal.findHeard = null;
      journal.findNewest = null;
      journal.findLost = null;
      journal.findUnconfirmed = null;
      journal.findPlace = null;
      journal.findPast = null;
    },
  };
}
