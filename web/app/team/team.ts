/*
 * Keeps the team view of the signed-in person in one reactive signal and turns its parts into text
 * for display. `loadTeam` shares a request that is still open, and `read` stores the answer only
 * if neither the person nor the generation has changed meanwhile. A sign-in event for somebody
 * else empties what is kept.
 */
import { formatDay, relativeTimeText } from "@ground/basics";
import { currentUser, onAuthEvent } from "@service/session";
import { fetchTeam, type Seat, type Team, type TeamMember, type TeamView } from "@service/studio/team";
import { createSignal } from "solid-js";

const [view, setView] = createSignal<TeamView | null>(null);
/** The last view of the person's team; null while none is known. Reactive. */
export const currentTeamView = view;
export const currentTeam = (): Team | null => view()?.team ?? null;
/**
 * Leaves `loadedFor` alone, so a view set before the first load doesn't count as loaded and
 * `loadTeam` still asks.
 */
export const setTeamView = (next: TeamView): void => void setView(next);

let loadedFor: string | null = null;
let loading: Promise<TeamView | null> | null = null;
/** Rises with each reset: what was asked for before it belongs to somebody else. */
let generation = 0;
/**
 * Numbers the loads, so that an older one finishing late can't clear `loading` while a forced
 * newer one is open.
 */
let requests = 0;

export function resetTeamCache(): void {
  generation++;
  loadedFor = null;
  loading = null;
  setView(null);
}

onAuthEvent((_, session) => {
  const userId = session?.user.id ?? null;
  // With nothing loaded or set there is nothing to clear, and a first load under way keeps its
  // generation.
  if (userId !== loadedFor && (loadedFor || view())) resetTeamCache();
});

/** The signed-in person's team. Null when it can't be had now: then what is known stays. */
export function loadTeam({ force = false } = {}): Promise<TeamView | null> {
  if (loading && !force) return loading;
  const request = ++requests;
  const load = read(force, generation).finally(() => {
    if (request === requests) loading = null;
  });
  loading = load;
  return load;
}

async function read(force: boolean, startedIn: number): Promise<TeamView | null> {
  // A reset made by this very call raises the generation; without taking the new number, its own
  // answer would be thrown away.
  let own = startedIn;
  const userId = currentUser()?.id ?? null;
  if (!userId) {
    resetTeamCache();
    return null;
  }
  if (loadedFor && loadedFor !== userId) {
    resetTeamCache();
    own = generation;
  }
  const known = view();
  if (!force && loadedFor === userId && known) return known;
  try {
    const answer = await fetchTeam();
    // The generation catches a reset even if the same person is back; the id catches a change of
    // person that caused no reset.
    if (own !== generation || currentUser()?.id !== userId) return null;
    loadedFor = userId;
    setView(answer);
    return answer;
  } catch {
    return null;
  }
}

export const canCreateTeamProjects = (): boolean => {
  const team = currentTeam();
  // Only an explicit `false` makes a team inactive; a missing `active` counts as active.
  return !!team && team.active !== false && team.seat !== "viewer";
};

export const SEAT_LABELS: Record<Seat, string> = { editor: "Editor", viewer: "Viewer" };
export const SEAT_DESCRIPTIONS: Record<Seat, string> = {
  editor: "Uses a seat. Opens and edits team projects.",
  viewer: "Opens team projects to look, never edits them.",
};
export const seatPhrase = (seat: string | undefined): string =>
  seat === "viewer" ? "a Viewer" : "an Editor";

export const memberDisplayName = ({ name, email }: Pick<TeamMember, "name" | "email">): string =>
  name?.trim() || email;

export const formatTeamDate = formatDay;

export function lastActiveText({ joined, lastActive }: TeamMember): string {
  if (!joined) return "Not joined yet";
  if (!lastActive) return "No activity yet";
  const ago = relativeTimeText(lastActive);
  return ago.charAt(0).toUpperCase() + ago.slice(1);
}

const METHODS: Record<string, string> = { google: "Google", apple: "Apple", email: "Email and password" };
export const signInMethodsText = ({ signIn = [] }: TeamMember): string =>
  signIn.map((method) => METHODS[method] ?? method).join(" | ");

export function seatUsageText(team: Team | null, members: readonly TeamMember[]): string {
  // Whatever isn't a viewer counts as an editor, as in `seatPhrase`.
  const count = (seat: Seat) =>
    members.filter((member) => (member.seat === "viewer") === (seat === "viewer")).length;
  // The team's own count wins, even when it is 0; the list is counted only where that number is
  // missing.
  const editors = team?.editorCount ?? count("editor");
  const viewers = team?.viewerCount ?? count("viewer");
  const named = (number: number, name: string) => `${number} ${name}${number === 1 ? "" : "s"}`;
  return `${named(editors, "Editor")} | no seat limit | ${named(viewers, "Viewer")}`;
}
