/*
 * Checks how the words of a command line become a command's input, which of them are refused and
 * with what reason, and how an answer is printed. Paths are looked up on the real disk, so the
 * tests lean on main.ts lying beside this file and on nothing here being called none.
 */
import { expect, it } from "vitest";
import { printedAnswer } from "./answer";
import { readCommand } from "./arguments";

const folder = import.meta.dirname;
const here = `${folder}/main.ts`;

it.each([
  [["asset.add", "--paths", "main.ts", here], { paths: [here, here] }],
  [["media.frame", "--times", "1.5", "-2", "--auto"], { times: [1.5, -2], auto: true }],
  [["media.frame", "--combine=false", "--id", "a-1"], { combine: false, id: "a-1" }],
  [
    ["node.render", '{"config": {"format": "gif"}}', "--output", "a.gif"],
    { config: { format: "gif" }, output: `${folder}/a.gif` },
  ],
  [["tool.add_text", "--text", "[sic]x", "--color=#fff"], { text: "[sic]x", color: "#fff" }],
  [["asset.add", '{"paths": ["a'], null],
  [["asset.add", "--paths", "none.mp4"], null],
  [["asset.list", "x"], null],
  [["help", "node.render"], { tool: "node.render" }],
  [["help"], {}],
])("reads %j", (words, input) => {
  // Null stands for words that must be refused. The match is partial, so further fields of the
  // input would go unnoticed.
  if (input) expect(readCommand(words, folder)).toMatchObject({ path: words[0], input });
  else expect(() => readCommand(words, folder)).toThrow();
});

it.each([
  [["asset.add", "--paths", "main.ts", "."], "is a folder. Name the files in it"],
  [["node.render", "--output", "none/a.mp4"], `There is no folder ${folder}/none`],
  [["asset.export", "--output", "none", "--isDir"], `There is no folder ${folder}/none`],
  [["asset.export", "--output", "."], "is a folder. Name a file in it"],
])("refuses %j", (words, reason) => {
  // A text given to toThrow has to occur in the message, not equal it.
  expect(() => readCommand(words, folder)).toThrow(reason);
});

it("prints what a shell can use", () => {
  const answer = [{ id: "a" }, { id: 2 }];
  expect(printedAnswer(answer, "id")).toBe("a\n2");
  expect(printedAnswer(undefined, null)).toBe(null);
  expect(() => printedAnswer(answer, "name")).toThrow("no “name”");
});
