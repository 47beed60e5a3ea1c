import { fieldsOf, jsonLines, listOf } from "../protocol/texts";
import { startProgram } from "./program";

export interface ProgramQuestion {
  env: Record<string, string>;
  cwd?: string;
  /** Written as lines of JSON. */
  questions: readonly object[];
  limitMs: number;
  /** What a message of the program answers; undefined while it is about something else. */
  answerIn(message: Record<string, unknown>): unknown;
}

/** Starts a program that talks in lines of JSON, for one list; undefined when that doesn't come. */
export function askProgram(
  path: string,
  args: readonly string[],
  { env, cwd, questions, limitMs, answerIn }: ProgramQuestion,
): Promise<Record<string, unknown>[] | undefined> {
  return new Promise((done) => {
    const program = startProgram(path, args, {
      env,
      cwd,
      hear: jsonLines((message) => {
        const answer = answerIn(fieldsOf(message));
        if (answer !== undefined) end(answer);
      }),
    });
    const end = (answer?: unknown) => {
      clearTimeout(limit);
      program.stop();
      // Whoever removes its folder wants it gone.
      const list = Array.isArray(answer) ? listOf(answer) : undefined;
      program.ended.catch(() => {}).then(() => done(list));
    };
    const limit = setTimeout(end, limitMs);
    program.ended.then(
      () => end(),
      () => end(),
    );
    program.tell(questions.map((question) => `${JSON.stringify(question)}\n`).join(""), true);
  });
}
