import { type EditorWorld, perWorld } from "@document/world/core";

/**
 * Choosing a font writes only once the font has loaded. Whoever chooses takes a ticket for the texts; of
 * several choices only the last still holds it when its font arrives.
 */
export type EditTicketKind = "family" | "style";

const ticketsOf = perWorld(() => new Map<string, object>());

/** Answers a function that tells for which of the entities nobody has taken a newer ticket. */
export function claimEditTicket(
  world: EditorWorld,
  kind: EditTicketKind,
  eids: readonly number[],
): () => number[] {
  const held = ticketsOf(world);
  const ticket = {};
  for (const eid of eids) held.set(`${kind}:${eid}`, ticket);
  return () => eids.filter((eid) => held.get(`${kind}:${eid}`) === ticket);
}

/** Answers a test for the entities whose font style was chosen anew since this call. */
export function watchStyleChoice(world: EditorWorld, eids: readonly number[]): (eid: number) => boolean {
  const held = ticketsOf(world);
  const before = new Map(eids.map((eid) => [eid, held.get(`style:${eid}`)]));
  return (eid) => held.get(`style:${eid}`) !== before.get(eid);
}
