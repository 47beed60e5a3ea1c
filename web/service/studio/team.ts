import type { EditLockAnswer } from "@contracts/projects";
import * as contract from "@contracts/projects";
import type { Seat, TeamView } from "@contracts/teams";
import * as teams from "@contracts/teams";
import { requestOf } from "@service/session/request";
import { serviceOrigin, studioAuthHeaders } from "@service/session/service";
import { currentSession } from "@service/session/session";
import { nanoid } from "nanoid";
import { ask } from "./ask";
import type { CloudProject } from "./studio-api";
import { StudioApiError } from "./studio-api";

export type { Invited, Joined, Seat, Team, TeamMember, TeamView } from "@contracts/teams";

export const memberSeat = ({ seat }: { seat?: string }): Seat => (seat === "viewer" ? "viewer" : "editor");

export async function fetchTeam(signal?: AbortSignal): Promise<TeamView> {
  try {
    return await ask(teams.readTeam, { signal });
  } catch (error) {
    if (error instanceof StudioApiError && error.kind === "unavailable") return { team: null };
    throw error;
  }
}

export const inviteTeamMember = (email: string, seat: Seat = "editor") =>
  ask(teams.inviteTeamMember, { body: { email, seat } });
export const resendTeamInvite = (memberId: string) => ask(teams.resendTeamInvite, { body: { memberId } });

export const joinTeam = (token: string) => ask(teams.joinTeam, { body: { token } });

export const setMemberSeat = (memberId: string, seat: Seat) =>
  ask(teams.setMemberSeat, { body: { memberId, seat } });
/** Also the way out for oneself. */
export const removeTeamMember = (memberId: string) => ask(teams.removeTeamMember, { body: { memberId } });
export const renameTeam = async (name: string): Promise<string> =>
  (await ask(teams.renameTeam, { body: { name } })).name;
export const createTeam = (name: string) => ask(teams.createTeam, { body: { name } });
/** Ends a team in which nobody else and no project is. */
export const discardTeam = () => ask(teams.discardTeam);

export const moveProjectToTeam = async (id: string): Promise<CloudProject> =>
  (await ask(teams.moveProjectToTeam, { body: { id } })).project;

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
