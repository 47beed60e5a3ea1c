import { HARNESS_LABELS, type HarnessId, type ToolItem } from "@contracts/agent";
import { resolveBinary } from "../environment/environment";
import { type ProgramEnd, startProgram } from "../environment/program";
import type { HarnessOutcome, HarnessRunOptions } from "./harness";
import { jsonLines, newItemId, truncate } from "./texts";

const ERRORS_KEPT = 8000;
const FAILURE_LENGTH = 400;
const LOST_SESSION = /\b(session|conversation|thread)\b/i;

/** Turns what an agent prints into events of its turn. */
export interface TurnReader {
  read(message: unknown): void;
  /** Null until the agent has said how the turn went. */
  readonly result: { ok: boolean; failure?: string } | null;
  /** The session that the agent has begun or gone on with; null before. */
  readonly session: string | null;
  /** Tools that haven't answered. */
  readonly unfinished: readonly ToolItem[];
}

export interface AgentStart {
  args: readonly string[];
  env?: Record<string, string>;
  /** The whole standard input. */
  input: string;
  /** Runs when the agent has ended. */
  cleanUp?(): Promise<void>;
}

/** What sets one agent apart from others while it does a turn. */
export interface TurnAgent {
  id: HarnessId;
  /** What to do about being signed out, without a full stop. */
  signIn: string;
  isAuthFailure(failure: string): boolean;
  prepare(path: string, options: HarnessRunOptions): Promise<AgentStart>;
  reader(emit: HarnessRunOptions["emit"]): TurnReader;
}

/** Has an agent do one turn; never rejects. */
export async function runTurn(agent: TurnAgent, options: HarnessRunOptions): Promise<HarnessOutcome> {
  const { env, resume, emit, signal } = options;
  const label = HARNESS_LABELS[agent.id];
  const reader = agent.reader(emit);
  const session = () => reader.session ?? resume;
  const interrupted = (): HarnessOutcome => ({ status: "interrupted", session: session() });
  const fail = (error: string): HarnessOutcome => {
    emit({
      type: "item.completed",
      item: { id: newItemId("n"), kind: "notice", level: "error", text: error },
    });
    return { status: "failed", error, session: session() };
  };

  const path = resolveBinary(agent.id, env);
  if (!path) return fail(`${label} is not installed`);
  let start: AgentStart | null = null;
  let end: ProgramEnd;
  let errors = "";
  try {
    start = await agent.prepare(path, options);
    // Whoever stops the turn before there is an agent wants none.
    if (signal.aborted) return interrupted();
    const hear = (message: unknown) => {
      const before = reader.session;
      reader.read(message);
      if (reader.session && reader.session !== before) options.keepSession(reader.session);
    };
    const program = startProgram(path, start.args, {
      env: { ...env.env, ...start.env },
      cwd: options.cwd,
      hear: jsonLines(hear),
      hearError: (text) => void (errors = (errors + text).slice(-ERRORS_KEPT)),
    });
    signal.addEventListener("abort", program.stop, { once: true });
    program.tell(start.input);
    end = await program.ended.finally(() => signal.removeEventListener("abort", program.stop));
  } catch (error) {
    return signal.aborted ? interrupted() : fail((error as Error).message);
  } finally {
    await start?.cleanUp?.().catch(() => {});
  }

  const { result } = reader;
  const isDone = !signal.aborted && result?.ok === true;
  for (const tool of reader.unfinished) {
    emit({ type: "item.completed", item: { ...tool, status: isDone ? "done" : "failed" } });
  }
  if (signal.aborted) return interrupted();
  if (isDone) return { status: "completed", session: session() };
  const failure = result?.failure || errors.trim() || `${label} exited (${end.code ?? end.signal})`;
  if (agent.isAuthFailure(failure)) return fail(`${label} is signed out. ${agent.signIn}.`);
  const outcome = fail(truncate(failure, FAILURE_LENGTH));
  // Agents clear their old sessions away: the next message begins a new one, or the chat would be dead.
  return !reader.session && LOST_SESSION.test(failure) ? { ...outcome, session: null } : outcome;
}
