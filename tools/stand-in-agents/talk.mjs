import { existsSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";

export { pause };

/** @param {object} message */
export const writeLine = (message) => process.stdout.write(`${JSON.stringify(message)}\n`);

/** Ends once everything has been read. @param {number} code */
export const end = (code) => process.stdout.write("", () => process.exit(code));

export async function readInput() {
  let text = "";
  process.stdin.setEncoding("utf8");
  for await (const piece of process.stdin) text += piece;
  return text;
}

/** Answers lines of JSON until nobody asks any more. @param {(message: any) => object | null} answer */
export function answerLines(answer) {
  let unfinished = "";
  process.stdin.setEncoding("utf8").on("data", (/** @type {string} */ piece) => {
    const lines = (unfinished + piece).split("\n");
    unfinished = lines.pop() ?? "";
    for (const line of lines) {
      const reply = answer(JSON.parse(line));
      if (reply) writeLine(reply);
    }
  });
  process.stdin.on("end", () => process.exit(0));
}

/** What the stand-in remembers from one start to the next. */
const folder = process.env.VELK_STAND_IN_FOLDER || join(homedir(), ".velk", "stand-in");

/** @param {string} fact */
export const remembers = (fact) => existsSync(join(folder, fact));

/** @param {string} fact @param {boolean} isTrue */
export function remember(fact, isTrue) {
  mkdirSync(folder, { recursive: true });
  if (isTrue) writeFileSync(join(folder, fact), "");
  else rmSync(join(folder, fact), { force: true });
}

/** Prints where the person signs in, as the agents do. @param {string} agent */
export const writeSignInPage = (agent) =>
  process.stdout.write(`Open https://localhost/stand-in/oauth/authorize?agent=${agent} in a browser.\n`);
