import type { ToolItem, ToolPicture } from "@contracts/agent";

type Fields = Record<string, unknown>;

/** What agents print is read field by field; a field that isn't there is empty. */
export const fieldsOf = (value: unknown): Fields =>
  typeof value === "object" && value !== null && !Array.isArray(value) ? (value as Fields) : {};
export const listOf = (value: unknown): Fields[] => (Array.isArray(value) ? value.map(fieldsOf) : []);
export const textOr = (value: unknown, other = ""): string => (typeof value === "string" ? value : other);

let made = 0;

/** Unique as long as the process lives, and nearly so after it. */
export const newItemId = (prefix: string): string => prefix + Date.now().toString(36) + (made++).toString(36);

/** Longer lines are left out, in characters: pictures make them long, and no text may be longer than half a billion. */
const LONGEST_LINE = 200_000_000;

/** Takes pieces of output and gives on each whole line that isn't empty. */
export function lines(hear: (line: string) => void, longest: number = LONGEST_LINE): (piece: string) => void {
  let unfinished: string[] = [];
  let length = 0;
  const add = (piece: string) => {
    length += piece.length;
    if (length <= longest) unfinished.push(piece);
    else unfinished = [];
  };
  return (piece) => {
    // A line with pictures comes in hundreds of pieces: only the new one is searched.
    const [first = "", ...more] = piece.split("\n");
    add(first);
    for (const next of more) {
      const line = unfinished.join("").trim();
      unfinished = [];
      length = 0;
      add(next);
      if (line) hear(line);
    }
  };
}

/** The same for lines of JSON; others are left out. */
export const jsonLines = (hear: (message: unknown) => void): ((piece: string) => void) =>
  lines((line) => {
    let message: unknown;
    try {
      message = JSON.parse(line);
    } catch {
      return;
    }
    hear(message);
  });

const OUTPUT_LIMIT = 600;
const INPUT_LIMIT = 8192;
const PICTURE_LIMIT = 6;
const SUMMARY_FIELDS = 4;
const SUMMARY_LENGTH = 40;
const TITLE_LENGTH = 60;

/** The beginning of a text, without half a character at its end. */
const cut = (text: string, length: number) => text.slice(0, length).replace(/[\uD800-\uDBFF]$/, "");

export const truncate = (text: string, most: number = OUTPUT_LIMIT): string =>
  text.length <= most ? text : `${cut(text, most - 1)}…`;

export function inputJson(input: unknown, most: number = INPUT_LIMIT): string | undefined {
  if (input === undefined || input === null) return undefined;
  try {
    const text: string | undefined = JSON.stringify(input);
    return text === undefined ? undefined : truncate(text, most);
  } catch {
    return undefined;
  }
}

const QUOTE_LENGTH = 1000;

/**
 * A text of the project in what the agent takes for the person's message. Names come from anywhere: nothing in one may
 * end its quotes, its line or the brackets around them, and go on as if the person spoke.
 */
export const quoted = (text: string): string =>
  JSON.stringify(truncate(text, QUOTE_LENGTH)).replace(
    /[[\]\u2028\u2029]/g,
    (sign) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, "0")}`,
  );

/** An id or a property's name, quoted unless it is plain. */
export const idText = (id: unknown): string =>
  /^[\w.:-]{1,128}$/.test(String(id)) ? String(id) : quoted(String(id));

/** The first plain values of a tool's input: "text Hello | size 40". */
export function summarizeInput(input: unknown): string | undefined {
  const plain = Object.entries(fieldsOf(input)).filter(
    ([, value]) => value !== undefined && value !== null && typeof value !== "object",
  );
  const words = plain
    .slice(0, SUMMARY_FIELDS)
    .map(([key, value]) => `${key} ${cut(String(value), SUMMARY_LENGTH)}`);
  return words.join(" | ") || undefined;
}

/** Texts and pictures of a tool's answer, as far as a transcript shows them. */
export function collectResult(content: unknown): Pick<ToolItem, "output" | "images"> {
  const blocks = listOf(content);
  const output = blocks
    .flatMap(({ type, text }) => (type === "text" && typeof text === "string" ? text : []))
    .join("\n");
  const images = blocks
    .filter(({ type }) => type === "image")
    .map((block): ToolPicture => {
      const source = fieldsOf(block.source);
      return {
        mediaType: textOr(source.media_type, textOr(block.mimeType, "image/png")),
        data: textOr(source.data, textOr(block.data)),
      };
    })
    .filter(({ data }) => data)
    .slice(0, PICTURE_LIMIT);
  return { ...(output && { output: truncate(output) }), ...(images.length && { images }) };
}

/** "Add text" for "mcp__velk__add_text". */
export function toolTitle(name: string): string {
  const words = name.replace(/^mcp__[^_]+__/, "").replaceAll("_", " ");
  return words.charAt(0).toUpperCase() + words.slice(1);
}

/** Names a chat by its first message. */
export function titleFor(text: string): string {
  const words = text.replace(/\s+/g, " ").trim();
  if (!words) return "New chat";
  return words.length <= TITLE_LENGTH ? words : `${cut(words, TITLE_LENGTH - 1).trimEnd()}…`;
}
