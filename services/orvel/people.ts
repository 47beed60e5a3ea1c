import { describeKnown } from "../auth/people";

/** A row of `PEOPLE`. */
export interface PersonRow {
  person_id: string;
  handle: string | null;
  metadata: Record<string, unknown> | null;
}
/** People with their names, to select `PERSON_COLUMNS` from. */
export const PEOPLE = "people left join account_handles on user_id = people.id";
export const PERSON_COLUMNS = "people.id as person_id, handle, metadata";

const SHOWN_INITIALS = 2;
const characters = new Intl.Segmenter();

/** What Orvel's people learn of each other: never an email address. */
export function describeMember({ person_id, handle, metadata }: PersonRow) {
  const { name, avatarUrl } = describeKnown(person_id, "", metadata);
  const displayName = name || handle || "Velk member";
  const initials = displayName
    .split(" ")
    .slice(0, SHOWN_INITIALS)
    .map((word) => characters.segment(word).containing(0)?.segment ?? "")
    .join("")
    .toUpperCase();
  return { id: person_id, displayName, username: handle, initials, avatarUrl };
}
