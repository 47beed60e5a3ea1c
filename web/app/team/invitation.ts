import { readTeamInvite, type TeamInvite } from "@contracts/teams";
import { userFacingErrorMessage } from "@ui/kit";

export type { TeamInvite };
export type InviteState = TeamInvite | { error: string };

/** After these the invitation is of no further use. */
const GONE: Record<string, string> = {
  invalid_invite: "This invite was canceled, or a newer one has taken its place. Look for the newest mail.",
  invite_used: "Somebody has used this invite already. Ask for one of your own.",
  invite_expired: "This invite has expired. Ask for a new one.",
};
export const INVITE_GONE_CODES: readonly string[] = Object.keys(GONE);

type Told = { detail?: Record<string, unknown>; message?: string; kind?: string };
const isStudioError = (error: unknown): error is Error & Told => (error as Error)?.name === "StudioApiError";

/** The service's own word for what went wrong, or an empty text. */
export function inviteErrorCode(error: unknown): string {
  return isStudioError(error) ? String(error.detail?.error ?? error.message) : "";
}

/** What a person is told of a request about their team that failed. */
export function teamErrorText(error: unknown): string {
  const known = GONE[inviteErrorCode(error)];
  if (known) return known;
  if (isStudioError(error)) {
    if (typeof error.detail?.message === "string") return error.detail.message;
    if (error.kind === "offline") return "Check your connection and try again.";
    if (error.kind === "locked") return `${error.message}.`;
  }
  return userFacingErrorMessage(error, "Something went wrong. Please try again.");
}

/** Works before anybody has signed in: the token is the right to it. */
export async function fetchTeamInvite(token: string, signal?: AbortSignal): Promise<TeamInvite> {
  const { ask } = await import("@service/studio/ask");
  return ask(readTeamInvite, { body: { token }, signal });
}

export const loadInvitation = (token: string): Promise<InviteState> =>
  fetchTeamInvite(token).catch((error) => ({ error: inviteErrorCode(error) || "offline" }));

export const inviterOf = ({ invitedBy }: TeamInvite): string => invitedBy || "The team owner";
