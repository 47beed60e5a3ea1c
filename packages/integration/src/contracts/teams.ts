import * as z from "zod/mini";
import { endpoint } from "./endpoint";
import { cloudProject, projectId } from "./projects";

const seat = z.enum(["editor", "viewer"]);
export type Seat = z.infer<typeof seat>;

const team = z.object({
  name: z.string(),
  isOwner: z.boolean(),
  /** Of whoever is signed in; an editor's without it. */
  seat: z.optional(seat),
  editorCount: z.optional(z.number()),
  viewerCount: z.optional(z.number()),
  /** False once its owner has gone: its projects can only be looked at and copied. */
  active: z.optional(z.boolean()),
});
export type Team = z.infer<typeof team>;

/** Somebody in a team, or only invited to it. */
const teamMember = z.object({
  id: z.string(),
  name: z.optional(z.string()),
  email: z.string(),
  avatarUrl: z.nullish(z.string()),
  role: z.string(),
  seat: z.string(),
  joined: z.boolean(),
  joinedAt: z.optional(z.string()),
  invitedAt: z.optional(z.string()),
  invitedBy: z.optional(z.object({ name: z.optional(z.string()), email: z.optional(z.string()) })),
  /** Null: no mail has gone out yet. */
  inviteSentAt: z.nullish(z.string()),
  lastActive: z.optional(z.string()),
  you: z.boolean(),
  signIn: z.optional(z.array(z.string())),
  accountCreatedAt: z.optional(z.string()),
});
export type TeamMember = z.infer<typeof teamMember>;

const teamView = z.object({ team: z.nullable(team), members: z.optional(z.array(teamMember)) });
export type TeamView = z.infer<typeof teamView>;

/** It stands in mails, where another line could be another address. */
const name = z.string().check(
  z.overwrite((text) => text.replace(/\s+/g, " ").trim()),
  z.minLength(1),
  z.maxLength(60),
);
const memberId = z.uuid();

export const readTeam = endpoint("GET /v1/studio/team", { answer: teamView });

export const createTeam = endpoint("POST /v1/studio/team/create", {
  body: z.object({ name }),
  answer: teamView,
});

export const renameTeam = endpoint("POST /v1/studio/team/rename", {
  body: z.object({ name }),
  answer: z.object({ name: z.string() }),
});

/** Ends a team in which nobody else and no project is. */
export const discardTeam = endpoint("POST /v1/studio/team/discard", {});

export const setMemberSeat = endpoint("POST /v1/studio/team/members/seat", {
  body: z.object({ memberId, seat }),
});

/** For the owner, who can't go, and for members who leave by themselves. */
export const removeTeamMember = endpoint("POST /v1/studio/team/members/remove", {
  body: z.object({ memberId }),
});

/** Gives one's own project to the team. */
export const moveProjectToTeam = endpoint("POST /v1/studio/move-to-team", {
  body: z.object({ id: projectId }),
  answer: z.object({ project: cloudProject }),
});

// Invitations

const invited = z.object({
  /** False when no mail has left the service. */
  emailSent: z.boolean(),
  /** Nobody at another machine can follow the link. */
  opensHereOnly: z.optional(z.boolean()),
});
export type Invited = z.infer<typeof invited>;

export const inviteTeamMember = endpoint("POST /v1/studio/team/members", {
  body: z.object({
    email: z.pipe(z.string().check(z.trim(), z.toLowerCase(), z.maxLength(254)), z.email()),
    seat: z._default(seat, "editor"),
  }),
  answer: invited,
});

export const resendTeamInvite = endpoint("POST /v1/studio/team/members/resend", {
  body: z.object({ memberId }),
  answer: invited,
});

const token = z.string().check(z.regex(/^[\w-]{43}$/));

/** What an invitation's link says, for whoever has it. */
const teamInvite = z.object({
  teamName: z.string(),
  invitedBy: z.optional(z.string()),
  seat,
  email: z.string(),
  expired: z.boolean(),
  joined: z.boolean(),
});
export type TeamInvite = z.infer<typeof teamInvite>;

export const readTeamInvite = endpoint("POST /v1/studio/team/invite", {
  isOpen: true,
  body: z.object({ token }),
  answer: teamInvite,
});

const joined = z.object({
  /** They were in this team before. */
  already: z.boolean(),
  teamName: z.string(),
  seat,
});
export type Joined = z.infer<typeof joined>;

export const joinTeam = endpoint("POST /v1/studio/team/join", {
  body: z.object({ token }),
  answer: joined,
});
