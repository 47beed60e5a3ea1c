/*
 * Turns a signed-in user into the viewer object for pages, leaving out a name or initials that
 * come out empty.
 */
import { splitGraphemes } from "@ground/basics";
import { resolveAvatarUrl, type SignedInUser } from "@service/session";
import type { OrvelViewer } from "../root/context";

const textOf = (value: unknown) => (typeof value === "string" ? value.trim() : "");

/** Whoever is signed in, as Orvel's pages know them. */
export function viewerOf({ id, email, user_metadata: known }: SignedInUser): OrvelViewer {
  const whole = `${textOf(known.first_name)} ${textOf(known.last_name)}`.trim();
  const displayName = whole || textOf(known.full_name) || textOf(known.name);
  // Takes the first two parts of the name, or of the email without one: "north-west wind" gives
  // "NW", and nothing but separators gives no initials.
  const initials = (displayName || email || "")
    .split(/[\s@._-]+/)
    .filter(Boolean)
    .slice(0, 2)
    .map((part) => splitGraphemes(part)[0].toUpperCase())
    .join("");
  return {
    id,
    ...(displayName && { displayName }),
    ...(initials && { initials }),
    email: email ?? null,
    avatarUrl: resolveAvatarUrl() ?? undefined,
  };
}
