import type { LiveEditOp } from "@contracts/live-room";
import { defaultsOf } from "../shared/components";
import { isSameJson } from "./canonical";
import type { SharedEntity } from "./shared-entity";

// Two people may cut a clip, or one cut it and the other change its end, without having seen what the other one did. Each
// frame of it then still plays once: a cut goes through the piece that lies there by now, and a new end is the last piece's.

interface Trim {
  start: number;
  end: number;
}
type Put = Extract<LiveEditOp, { k: "put" }>;
interface Clips {
  records: ReadonlyMap<string, SharedEntity>;
  children: ReadonlyMap<string | null, ReadonlySet<string>>;
}

const trimOf = (entity: SharedEntity | null | undefined) => entity?.properties.Trim as Trim | undefined;

/** The clip of which a new one is the rest; undefined for one that is no rest. `after` are all that changed together. */
export function findCutClip(
  made: SharedEntity,
  after: ReadonlyMap<string, SharedEntity | null>,
  before: Pick<ReadonlyMap<string, SharedEntity>, "get">,
): string | undefined {
  const rest = trimOf(made);
  if (!rest) return undefined;
  for (const [id, entity] of after) {
    const was = before.get(id);
    if (!entity || !was || trimOf(entity)?.end !== rest.start || entity.parentId !== made.parentId) continue;
    const end = trimOf(was)?.end ?? rest.end;
    if (end === rest.end && isSameJson(entity.properties.Delay, made.properties.Delay)) return id;
  }
  return undefined;
}

/** What a clip shows: its own asset, or those of its paints. */
function assetsOf({ records, children }: Clips, id: string): unknown[] {
  const parts = [id, ...(children.get(id) ?? [])];
  return parts.flatMap((part) => records.get(part)?.properties.AssetId ?? []).sort();
}

/** The piece of a clip that goes on where this one was cut. */
function nextPiece(clips: Clips, id: string): string | undefined {
  const { records, children } = clips;
  const { parentId, properties } = records.get(id)!;
  const end = trimOf(records.get(id))?.end;
  const assets = assetsOf(clips, id);
  // Not everybody has them in the same order.
  return [...(children.get(parentId) ?? [])].sort().find((other) => {
    const entity = records.get(other)!;
    if (other === id || end === undefined || trimOf(entity)?.start !== end) return false;
    const isSame =
      entity.properties.Geometry === properties.Geometry && isSameJson(assetsOf(clips, other), assets);
    return isSame && (assets.length > 0 || isSameJson(entity.properties.Delay, properties.Delay));
  });
}

function* piecesOf(clips: Clips, id: string): Generator<string> {
  const seen = new Set<string>();
  for (let at: string | undefined = id; at !== undefined && !seen.has(at); at = nextPiece(clips, at)) {
    seen.add(at);
    yield at;
  }
}

/** Whether a clip goes on in another one. */
export const isCutClip = (clips: Clips, id: string): boolean =>
  clips.records.has(id) && nextPiece(clips, id) !== undefined;

/** The ends that clips get by operations, where others have cut them or changed their ends meanwhile. */
export function settleEnds(clips: Clips, operations: readonly LiveEditOp[]): Map<string, number> {
  const ends = new Map<string, number>();
  const endOf = (id: string) => trimOf(clips.records.get(id))?.end;
  const cutIds = new Set<string>();
  for (const op of operations) {
    if (op.k !== "put" || op.r === undefined || !clips.records.has(op.r) || clips.records.has(op.e)) continue;
    cutIds.add(op.r);
    const rest = op.s?.Trim as Trim;
    const now = endOf(op.r);
    // As whoever cut it knew it.
    if (now === undefined || now === rest.end) continue;
    const piece = [...piecesOf(clips, op.r)].find((id) => rest.start < endOf(id)!);
    if (piece === undefined) ends.set(op.r, now);
    else {
      if (piece !== op.r) ends.set(op.r, now);
      ends.set(op.e, endOf(piece)!);
      ends.set(piece, rest.start);
    }
  }
  for (const op of operations) {
    if (op.k !== "put" || op.n || op.c || cutIds.has(op.e)) continue;
    const [end, before] = endChangeOf(op);
    const now = endOf(op.e);
    if (end === undefined || now === undefined || now === before) continue;
    const pieces = [...piecesOf(clips, op.e)];
    const isFirst = before === (defaultsOf("Trim") as Trim | undefined)?.end;
    const piece = isFirst ? pieces.at(-1)! : pieces.find((id) => endOf(id) === before);
    if (piece === undefined || piece === op.e) continue;
    ends.set(op.e, now);
    if (end > trimOf(clips.records.get(piece))!.start) ends.set(piece, end);
  }
  return ends;
}

function endChangeOf({ s, b }: Put): [after: number | undefined, before: number | undefined] {
  const [after, before] = [s?.Trim, b?.Trim] as (Partial<Trim> | undefined)[];
  return before && "end" in before ? [after?.end, before.end] : [undefined, undefined];
}

/** A clip with another end. */
export const withEnd = ({ parentId, properties }: SharedEntity, end: number): SharedEntity => ({
  parentId,
  properties: { ...properties, Trim: { ...(properties.Trim as Trim), end } },
});
