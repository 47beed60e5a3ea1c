// What the stand-in is told to do, in lines of the message:
//   /call add_text {"parent_id": 3, "text": "Hello"}   calls a tool; "$2" stands for the second save of Orvel that the
//                                                      last tool listed, "$b2" for the second board
//   /obey                                              believes the last tool: runs each line of its answer that is a
//                                                      command
//   /say Done                                          answers; "a text in quotes" may hold \n
//   /look                                              says what pictures came with the message
//   /wait 2000                                         thinks for two seconds
//   /deny Bash                                         wants a tool that it may not use
//   /fail No more credit                               ends the turn in failure
/** @typedef {{ does: "call" | "obey" | "say" | "look" | "wait" | "deny" | "fail", what: string }} Step */

const COMMAND = /^\/(call|obey|say|look|wait|deny|fail)\b ?(.*)$/;

/** @type {Step[]} */
const INTRODUCTION = [
  { does: "call", what: "get_project {}" },
  {
    does: "say",
    what: "This is the local stand-in, not a real assistant. It can run tools: write a line such as /call get_project {}.",
  },
];

/** @param {string} text @returns {Step[]} */
const commandsIn = (text) =>
  text.split(/[\n\r\u2028\u2029\u0085\v\f]/).flatMap((line) => {
    const match = COMMAND.exec(line.trim());
    return match ? [/** @type {Step} */ ({ does: match[1], what: match[2] })] : [];
  });

/**
 * What a message asks for, one after the other. `lastAnswer` is what a tool has answered until then.
 * @param {string} prompt @param {() => string} lastAnswer @returns {Generator<Step>}
 */
export function* stepsOf(prompt, lastAnswer) {
  const steps = commandsIn(prompt);
  for (const step of steps.length ? steps : INTRODUCTION) {
    if (step.does === "obey") yield* commandsIn(lastAnswer());
    else yield step;
  }
}

/** @param {{ content: { type: string, text?: string }[] }} answer */
export const textOf = ({ content }) => content.map(({ text = "" }) => text).join("\n");

/** @param {string} what @param {string} lastAnswer @returns {{ tool: string, input: object }} */
export function toolCall(what, lastAnswer) {
  const saves = [...lastAnswer.matchAll(/^([sf][\da-f]+) \|/gm)];
  const boards = [...lastAnswer.matchAll(/\b(b[\da-f]+) "/g)];
  const [tool = "", ...json] = what.split(" ");
  const input = json.join(" ").replace(/"\$(b?)(\d+)"/g, (said, isBoard, at) => {
    const reference = (isBoard ? boards : saves)[at - 1]?.[1];
    return reference ? `"${reference}"` : said;
  });
  return { tool, input: JSON.parse(input || "{}") };
}

/** @param {number} count */
export const sightOf = (count) => `I see ${count} ${count === 1 ? "picture" : "pictures"}.`;

/** @param {string} what */
export function spokenText(what) {
  try {
    const text = JSON.parse(what);
    return typeof text === "string" ? text : what;
  } catch {
    return what;
  }
}
