import type { AttachmentPicture, HarnessId, HarnessRecord, ItemEvent } from "@contracts/agent";
import type { McpCommand } from "@contracts/ai-link";
import type { AgentEnv } from "../environment/environment";

/** Pictures that the agent sees, and the text that introduces them. */
export interface ReferenceImages {
  label: string;
  images: readonly AttachmentPicture[];
}

/** One turn of a chat. */
export interface HarnessRunOptions {
  env: AgentEnv;
  /** The agent's session to go on with. */
  resume: string | null;
  /** For agents that take a name for a new session. */
  newSessionId: string;
  /** "default" or "" leaves the choice to the agent. */
  model: string;
  prompt: string;
  references: readonly ReferenceImages[];
  /** Starts the program that gives the agent its tools. */
  mcp: McpCommand;
  /** Added to the agent's own. */
  instructions: string;
  cwd: string;
  emit(event: ItemEvent): void;
  /** Told as soon as the agent has a session: whoever ends the application in between goes on with it. */
  keepSession(session: string): void;
  signal: AbortSignal;
}

export interface HarnessOutcome {
  status: "completed" | "interrupted" | "failed";
  error?: string;
  /** What the next turn goes on with. */
  session: string | null;
}

/** Knows how to find one coding agent on this machine and how to have it do a turn. */
export interface Harness {
  readonly id: HarnessId;
  /** Takes seconds: it runs the agent. */
  probe(env: AgentEnv): Promise<HarnessRecord>;
  /** Resolves once the agent has ended; never rejects. */
  run(options: HarnessRunOptions): Promise<HarnessOutcome>;
}
