import type { JournalCheckpoint, JournalRow, ProjectStore } from "@document/store";
import { HEAD, isSameJson, readText, setRecord } from "@document/store";
import type { EditorWorld } from "@document/world/core";
import type { InFlight, PlacedEdit } from "./in-flight";
import type { WorldBridge } from "./world-bridge";

interface Around {
  readonly inFlight: InFlight;
  readonly bridge: WorldBridge;
  /** All edits up to this number are in the document. */
  seq(): number | undefined;
  /** Takes in what the person has done until now. */
  takeIn(): void;
}

export type DeviceCopy = ReturnType<typeof createDeviceCopy>;

/**
 * Lets the next page begin with all that this one knows: the project as the room has it, up to which edit, and the person's
 * own edits that have no place there yet.
 */
export function createDeviceCopy(world: EditorWorld, { inFlight, bridge, seq, takeIn }: Around) {
  const { journal } = (world.store as ProjectStore).queue;
  const changed = new Set<string>();
  return {
    /** These may have become others, here or for all. */
    noteChanged(ids: Iterable<string>): void {
      for (const id of ids) changed.add(id);
    },
    /**
     * Makes of what the project holds what all have of it. Answers up to which edit that goes, own ones to be put on top, and
     * entities that the project has in an older form.
     */
    readInto(document: JournalCheckpoint, listed: ReadonlyMap<string, JournalRow>) {
      const edits: (PlacedEdit & { at: number; place: number })[] = [];
      const older: string[] = [];
      for (const { id, eid, known, isInEdits, ops, place = 0, changedAt: at = 0, text } of listed.values()) {
        if (ops) edits.push({ id, ops, at, place });
        if (text) document.texts.set(text.id, readText(text.text, text.l, text.w));
        if (eid === undefined) continue;
        setRecord(document, id, known ?? undefined);
        if (isInEdits) older.push(id);
        else bridge.compareIds([id]);
      }
      return {
        seq: listed.get(HEAD.id)?.seq,
        edits: edits.sort((a, b) => a.place - b.place),
        older,
      };
    },
    /** From now on the journal learns from here what all have. */
    start(): void {
      journal.room = {
        seq,
        takeIn,
        changed,
        untold: inFlight.untold,
        edits: () => inFlight.edits,
        find: (id) => inFlight.confirmed(id) ?? null,
        findText: inFlight.confirmedText,
        isShown(id) {
          const entity = inFlight.confirmed(id) ?? null;
          // The disk forgets at what an adjustment aims that is gone.
          return !entity?.properties.AdjustTargets && isSameJson(bridge.entities.readHere(id), entity);
        },
        eidOf: bridge.entities.eidBefore,
        idOf: bridge.entities.idBefore,
      };
    },
    get isBehind(): boolean {
      return journal.isBehind;
    },
    stop(): void {
      journal.room = null;
    },
  };
}
