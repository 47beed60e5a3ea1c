import type { IncomingMessage } from "node:http";
import { normalizeReferenceLink } from "@contracts/orvel";
import { refuse } from "../../server";
import { fetchOutside } from "./outside";

/** What names a page's picture or film stands at its beginning. */
const READ_OF_PAGE = 512 * 1024;
/** The first one that a page has. */
const NAMES = ["og:image:secure_url", "og:image", "og:image:url", "twitter:image", "twitter:image:src"];

async function readStart(answer: IncomingMessage): Promise<string> {
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of answer) {
    pieces.push(piece);
    if ((size += piece.length) >= READ_OF_PAGE) break;
  }
  return Buffer.concat(pieces).toString("utf8");
}

const ENTITIES = new Map(Object.entries({ amp: "&", quot: '"', apos: "'", lt: "<", gt: ">" }));
const plain = (text: string): string =>
  text
    .replace(/&#(x?)([\da-f]+);/gi, (all, isHex: string, digits: string) => {
      const code = Number.parseInt(digits, isHex ? 16 : 10);
      return code <= 0x10ffff ? String.fromCodePoint(code) : all;
    })
    .replace(/&(\w+);/g, (all, name: string) => ENTITIES.get(name) ?? all)
    .trim();

/** The tags of a name. A page can hold thousands that never end, so no letter is looked at twice. */
function* tagsIn(html: string, name: string): Generator<{ tag: string; end: number }> {
  const beginning = new RegExp(`<${name}[\\s>]`, "gi");
  for (let found = beginning.exec(html); found; found = beginning.exec(html)) {
    const end = html.indexOf(">", found.index) + 1;
    if (end === 0) return;
    yield { tag: html.slice(found.index, end), end };
    beginning.lastIndex = end;
  }
}

function readTitle(html: string): string {
  for (const { end } of tagsIn(html, "title")) return plain(html.slice(end).split("<", 1)[0]!);
  return "";
}

/** What a page tells others to show of it. */
function readPage(html: string): { picture: string | undefined; title: string | undefined } {
  const told = new Map<string, string>();
  for (const { tag } of tagsIn(html, "meta")) {
    const value = (name: RegExp) => {
      const [, , quoted, bare] = name.exec(tag) ?? [];
      return quoted ?? bare;
    };
    const name = value(/\s(property|name)\s*=\s*(?:["']([^"']*)["']|([^\s"'>]+))/i)?.toLowerCase();
    const [, double, single] = /\scontent\s*=\s*(?:"([^"]*)"|'([^']*)')/i.exec(tag) ?? [];
    const content = double ?? single;
    if (name && content && !told.has(name)) told.set(name, plain(content));
  }
  const title = told.get("og:title") ?? readTitle(html);
  return {
    picture: NAMES.map((name) => told.get(name)).find(Boolean),
    title: title.replace(/\s+/g, " ") || undefined,
  };
}

export interface Fetched {
  bytes: IncomingMessage;
  size: number | null;
  /** As its address or page names it. */
  title: string;
  /** Where it was found, if not at the link itself. */
  sourcePageUrl?: string;
}

const isPage = ({ headers }: IncomingMessage) =>
  /^(text\/html|application\/xhtml)/i.test(headers["content-type"] ?? "");

function describe({ url, answer }: Awaited<ReturnType<typeof fetchOutside>>): Fetched {
  const length = answer.headers["content-length"];
  let name = url.pathname.split("/").at(-1) ?? "";
  try {
    name = decodeURIComponent(name);
  } catch {
    // It stays as it is written.
  }
  return { bytes: answer, size: length ? Number(length) : null, title: name.replace(/\.[^.]+$/, "") };
}

/** Fetches the picture or film that a link leads to, or that stands for the page there. */
export async function fetchMedia(link: string, signal: AbortSignal): Promise<Fetched> {
  const first = await fetchOutside(link, signal);
  if (!isPage(first.answer)) return describe(first);
  const { picture, title } = readPage(await readStart(first.answer));
  first.answer.destroy();
  const none = () =>
    refuse(415, "no_picture", {
      message: "No picture was found at this link. Use the address of the picture itself.",
    });
  if (!picture || !URL.canParse(picture, first.url)) return none();
  const second = await fetchOutside(new URL(picture, first.url).href, signal);
  if (isPage(second.answer)) {
    second.answer.destroy();
    return none();
  }
  const found = describe(second);
  const sourcePageUrl = normalizeReferenceLink(first.url.href);
  return { ...found, title: title ?? found.title, ...(sourcePageUrl && { sourcePageUrl }) };
}
