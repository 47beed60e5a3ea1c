import type { EditLockAnswer } from "@contracts/projects";
import * as contract from "@contracts/projects";
import { readTeam, type Seat, type TeamView } from "@contracts/teams";
import { requestOf } from "@service/session/request";
import { serviceOrigin, studioAuthHeaders } from "@service/session/service";
import { currentSession } from "@service/session/session";
import { nanoid } from "nanoid";
import { ask } from "./ask";
import { StudioApiError } from "./studio-api";

export type { Invited, Joined, Seat, Team, TeamMember, TeamView } from "@contracts/teams";

export const memberSeat = ({ seat }: { seat?: string }): Seat => (seat === "viewer" ? "viewer" : "editor");

export async function fetchTeam(signal?: AbortSignal): Promise<TeamView> {
  try {
    return await ask(readTeam, { signal });
  } catch (error) {
    if (error instanceof StudioApiError && error.kind === "unavailable") return { team: null };
    throw error;
  }
}

/** Lets a project's team read files of one's own that it doesn't name yet. Answers those that it may read now. */
export const shareTeamMedia = async (
  id: string,
  keys: readonly string[],
  signal?: AbortSignal,
): Promise<string[]> => (await ask(contract.shareTeamMedia, { body: { id, keys }, signal })).shared;

export type { EditLockAnswer };

/** Tells this page from others of the same sign-in. */
const page = nanoid();

/** Asks for the right to edit a team's project, or gives it back. */
export const requestEditLock = (id: string, action: "acquire" | "release", signal?: AbortSignal) =>
  ask(contract.requestEditLock, { body: { id, action, page }, signal });

/** Gives it back while the page ends: nothing may be waited for, and no answer comes. */
export function releaseEditLockAtOnce(id: string): void {
  const token = currentSession()?.accessToken;
  if (!token) return;
  const { address, method, body } = requestOf(contract.requestEditLock, {
    body: { id, action: "release", page },
  });
  fetch(serviceOrigin() + address, {
    method,
    keepalive: true,
    credentials: "omit",
    headers: { ...studioAuthHeaders(token), "Content-Type": "application/json" },
    body,
  }).catch(() => {});
}
