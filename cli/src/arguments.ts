import { existsSync, statSync } from "node:fs";
import { dirname, resolve } from "node:path";

/** Fields of an input that name files of this machine: those that are read, and the one that is written. */
const READ_FIELDS = ["path", "paths"];
const WRITTEN_FIELD = "output";

export interface Command {
  /** Such as "asset.list". */
  path: string;
  input: Record<string, unknown>;
  /** Where pictures of the answer are saved. */
  save: string | null;
  /** The only value of the answer that is wanted. */
  get: string | null;
}

/** A number, truth value, list or record as JSON has it; anything else is a text. */
function readValue(text: string): unknown {
  if (!/^(-?[\d.]+(e[+-]?\d+)?|true|false|null|[[{].*)$/is.test(text)) return text;
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

/** A whole input as one word. */
function readRecord(word: string): object {
  const record = readValue(word);
  if (typeof record === "object" && record !== null && !Array.isArray(record)) return record;
  throw new Error(
    /^[[{]/.test(word) ? `This is no JSON record: ${word}` : `“${word}” has no name: write --name ${word}`,
  );
}

const absolute = (value: unknown, folder: string): unknown => {
  if (Array.isArray(value)) return value.map((one) => absolute(one, folder));
  return typeof value === "string" ? resolve(folder, value) : value;
};

const isFolder = (path: string) => existsSync(path) && statSync(path).isDirectory();

/** Here a sentence can say what is wrong with a place on disk. */
function checkFiles(sent: Readonly<Record<string, unknown>>): void {
  for (const file of READ_FIELDS.flatMap((key) => sent[key] ?? []).map(String)) {
    if (!existsSync(file)) throw new Error(`There is no file ${file}.`);
    if (isFolder(file)) throw new Error(`${file} is a folder. Name the files in it, such as ${file}/*.`);
  }
  const output = sent[WRITTEN_FIELD];
  if (typeof output !== "string") return;
  const folder = sent.isDir === true ? output : dirname(output);
  if (!isFolder(folder)) throw new Error(`There is no folder ${folder}. Make it first.`);
  if (folder !== output && isFolder(output)) throw new Error(`${output} is a folder. Name a file in it.`);
}

/**
 * Reads `asset.add --paths a.mp4 b.mp4 --folderId x` or `asset.add '{"paths": ["a.mp4"]}'`. A name with several values
 * makes a list, one without any is true. Paths count from the folder.
 */
export function readCommand(words: readonly string[], folder: string): Command {
  const [path = "", ...others] = words;
  const isAboutOne = path === "help" && /^[a-z]/i.test(others[0] ?? "");
  const rest = isAboutOne ? ["--tool", ...others] : others;
  const input: Record<string, unknown> = {};
  let name: string | null = null;
  const values = new Map<string, unknown[]>();
  for (const word of rest) {
    if (/^--[a-z]/i.test(word)) {
      const [, key = "", value] = /^--([^=]+)(?:=(.*))?$/s.exec(word) ?? [];
      name = value === undefined ? key : null;
      values.set(key, values.get(key) ?? []);
      if (value !== undefined) values.get(key)!.push(readValue(value));
    } else if (name) values.get(name)!.push(readValue(word));
    else Object.assign(input, readRecord(word));
  }
  for (const [key, list] of values) input[key] = list.length > 1 ? list : list.length ? list[0] : true;
  const { save = null, get = null, ...sent } = input;
  for (const key of [...READ_FIELDS, WRITTEN_FIELD]) if (key in sent) sent[key] = absolute(sent[key], folder);
  checkFiles(sent);
  if (save !== null && typeof save !== "string") throw new Error("--save needs the name of a file.");
  if (get !== null && typeof get !== "string") throw new Error("--get needs the name of a value.");
  return { path, input: sent, save: save === null ? null : resolve(folder, save), get };
}
