// What the stand-in is told to do, in lines of the message:
//   /call add_text {"parent_id": 3, "text": "Hello"}   calls a tool
//   /say Done                                          answers; "a text in quotes" may hold \n
//   /look                                              says what pictures came with the message
//   /wait 2000                                         thinks for two seconds
//   /deny Bash                                         wants a tool that it may not use
//   /fail No more credit                               ends the turn in failure
/** @typedef {{ does: "call" | "say" | "look" | "wait" | "deny" | "fail", what: string }} Step */

const COMMAND = /^\/(call|say|look|wait|deny|fail)\b ?(.*)$/;

/** @type {Step[]} */
const INTRODUCTION = [
  { does: "call", what: "get_project {}" },
  {
    does: "say",
    what: "This is the local stand-in, not a real assistant. It can run tools: write a line such as /call get_project {}.",
  },
];

/** @param {string} prompt @returns {Step[]} */
export function stepsOf(prompt) {
  const steps = prompt.split("\n").flatMap((line) => {
    const match = COMMAND.exec(line);
    return match ? [/** @type {Step} */ ({ does: match[1], what: match[2] })] : [];
  });
  return steps.length ? steps : INTRODUCTION;
}

/** @param {string} what @returns {{ tool: string, input: object }} */
export function toolCall(what) {
  const [tool = "", ...json] = what.split(" ");
  return { tool, input: JSON.parse(json.join(" ") || "{}") };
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
