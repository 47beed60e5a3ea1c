import { nanoid } from "nanoid";
import { serviceOrigin } from "../service";
import { currentSession } from "../session";
import type { CloudProject } from "./studio-api";
import { postStudioJson, readStudioJson, StudioApiError } from "./studio-api";

export type Seat = "editor" | "viewer";

export interface Team {
  name: string;
  isOwner: boolean;
  /** Of whoever is signed in; an editor's without it. */
  seat?: Seat;
  editorCount?: number;
  viewerCount?: number;
  /** False once its owner has gone: its projects can only be looked at and copied. */
  active?: boolean;
}

/** Somebody in a team, or only invited to it. */
export interface TeamMember {
  id: string;
  name?: string;
  email: string;
  avatarUrl?: string | null;
  role: string;
  seat: string;
  joined: boolean;
  joinedAt?: string;
  invitedAt?: string;
  invitedBy?: { name?: string; email?: string };
  /** Null: no mail has gone out yet. */
  inviteSentAt?: string | null;
  lastActive?: string;
  you: boolean;
  signIn?: string[];
  accountCreatedAt?: string;
}

export interface TeamView {
  team: Team | null;
  members?: TeamMember[];
}

export const memberSeat = ({ seat }: { seat?: string }): Seat => (seat === "viewer" ? "viewer" : "editor");

const PATH = "/v1/studio/team";

export async function fetchTeam(signal?: AbortSignal): Promise<TeamView> {
  try {
    return await readStudioJson<TeamView>(PATH, { signal });
  } catch (error) {
    if (error instanceof StudioApiError && error.kind === "unavailable") return { team: null };
    throw error;
  }
}

export interface Invited {
  /** False when no mail has left the service. */
  emailSent: boolean;
  /** Nobody at another machine can follow the link. */
  opensHereOnly?: boolean;
}
export const inviteTeamMember = (email: string, seat: Seat = "editor") =>
  postStudioJson<Invited>(`${PATH}/members`, { email, seat });
export const resendTeamInvite = (memberId: string) =>
  postStudioJson<Invited>(`${PATH}/members/resend`, { memberId });

export interface Joined {
  /** They were in this team before. */
  already: boolean;
  teamName: string;
  seat: Seat;
}
export const joinTeam = (token: string) => postStudioJson<Joined>(`${PATH}/join`, { token });

export const setMemberSeat = (memberId: string, seat: Seat) =>
  postStudioJson<void>(`${PATH}/members/seat`, { memberId, seat });
/** Also the way out for oneself. */
export const removeTeamMember = (memberId: string) =>
  postStudioJson<void>(`${PATH}/members/remove`, { memberId });
export const renameTeam = async (name: string): Promise<string> =>
  (await postStudioJson<{ name: string }>(`${PATH}/rename`, { name })).name;
export const createTeam = (name: string) => postStudioJson<TeamView>(`${PATH}/create`, { name });
/** Ends a team in which nobody else and no project is. */
export const discardTeam = () => postStudioJson<void>(`${PATH}/discard`, {});

export const moveProjectToTeam = async (id: string): Promise<CloudProject> =>
  (await postStudioJson<{ project: CloudProject }>("/v1/studio/move-to-team", { id })).project;

/** Lets a project's team read files of one's own that it doesn't name yet. Answers those that it may read now. */
export const shareTeamMedia = async (
  id: string,
  keys: readonly string[],
  signal?: AbortSignal,
): Promise<string[]> =>
  (await postStudioJson<{ shared: string[] }>(`${PATH}/media`, { id, keys }, { signal })).shared;

export interface EditLockAnswer {
  held: boolean;
  /** The project is the person's own. */
  personal?: boolean;
  readOnly?: boolean;
  reason?: string;
  editor?: { id: string; name?: string; email?: string } | null;
  until?: string;
}

const LOCK_PATH = "/v1/studio/edit-lock";
/** Tells this page from others of the same sign-in. */
const page = nanoid();

/** Asks for the right to edit a team's project, or gives it back. */
export const requestEditLock = (id: string, action: "acquire" | "release", signal?: AbortSignal) =>
  postStudioJson<EditLockAnswer>(LOCK_PATH, { id, action, page }, { signal });

/** Gives it back while the page ends: nothing may be waited for, and no answer comes. */
export function releaseEditLockAtOnce(id: string): void {
  const token = currentSession()?.accessToken;
  if (!token) return;
  fetch(serviceOrigin() + LOCK_PATH, {
    method: "POST",
    keepalive: true,
    credentials: "omit",
    headers: { Authorization: `Bearer ${token}`, "Content-Type": "application/json" },
    body: JSON.stringify({ id, action: "release", page }),
  }).catch(() => {});
}
