/**
 * The few marks that assistants write with, read from text that may be anything: it is never HTML, only web and mail
 * addresses become links, and reading takes time in proportion to its length.
 */

export type MarkdownBlock =
  | { type: "paragraph" | "quote" | "code"; text: string }
  | { type: "heading"; level: number; text: string }
  | { type: "list"; isNumbered: boolean; first?: number; items: string[] }
  | { type: "rule" };

export type MarkdownNode =
  | { type: "text" | "code"; text: string }
  | { type: "bold" | "italic"; children: MarkdownNode[] }
  | { type: "link"; href: string; children: MarkdownNode[] }
  /** An id by which the assistant names a layer, as in "id 12". */
  | { type: "id"; id: number; text: string };

const FENCE = /^\s*```/;
const QUOTE = /^\s*>\s?/;
const HEADING = /^(#{1,6})\s+(.*)$/;
const LIST_ITEM = /^\s*([-*•]|\d+[.)])\s+(.*)$/;
const CONTINUATION = /^\s{2,}\S/;

/** "---", "* * *": three or more of one mark and nothing else. */
const isRule = (line: string): boolean =>
  /^\s*[-*_]/.test(line) && /^([-*_])\1{2,}$/.test(line.replace(/\s+/g, ""));

function listItemOf(line: string): { isNumbered: boolean; number: number; text: string } | null {
  const [, mark, text] = LIST_ITEM.exec(line) ?? [];
  return mark === undefined || isRule(line)
    ? null
    : { isNumbered: /\d/.test(mark), number: Number.parseInt(mark, 10), text: text! };
}

export function parseMarkdownBlocks(text: string): MarkdownBlock[] {
  const lines = text.replace(/\r\n?/g, "\n").split("\n");
  const blocks: MarkdownBlock[] = [];
  let paragraph: string[] = [];
  let at = 0;

  function add(block?: MarkdownBlock) {
    if (paragraph.length) blocks.push({ type: "paragraph", text: paragraph.join("\n") });
    paragraph = [];
    if (block) blocks.push(block);
  }
  /** The lines from here on that the test holds for. */
  function takeWhile(test: (line: string) => boolean): string[] {
    const start = at;
    while (at < lines.length && test(lines[at]!)) at++;
    return lines.slice(start, at);
  }

  while (at < lines.length) {
    const line = lines[at]!;
    const heading = HEADING.exec(line);
    const item = listItemOf(line);
    if (FENCE.test(line)) {
      at++;
      add({ type: "code", text: takeWhile((next) => !FENCE.test(next)).join("\n") });
      at++;
    } else if (!line.trim()) {
      add();
      at++;
    } else if (heading) {
      add({ type: "heading", level: heading[1]!.length, text: heading[2]! });
      at++;
    } else if (isRule(line)) {
      add({ type: "rule" });
      at++;
    } else if (QUOTE.test(line)) {
      const quoted = takeWhile((next) => QUOTE.test(next)).map((next) => next.replace(QUOTE, ""));
      add({ type: "quote", text: quoted.join("\n") });
    } else if (item) {
      const items: string[] = [];
      for (; at < lines.length; at++) {
        const next = listItemOf(lines[at]!);
        if (next?.isNumbered === item.isNumbered) items.push(next.text);
        else if (!next && CONTINUATION.test(lines[at]!)) items.push(`${items.pop()} ${lines[at]!.trim()}`);
        else break;
      }
      add({
        type: "list",
        isNumbered: item.isNumbered,
        items,
        ...(item.number > 1 && { first: item.number }),
      });
    } else {
      paragraph.push(line);
      at++;
    }
  }
  add();
  return blocks;
}

/** Code, bold, italic and ids. At one place the first that fits wins. */
const MARKS =
  /`([^`\n]+)`|\*\*([^*\n]+)\*\*|__([^_\n]+)__|\*([^*\s][^*\n]*)\*|(?<![\p{L}\p{N}_])_([^_\s][^_\n]*)_(?![\p{L}\p{N}_])|(?<![\p{L}\p{N}_])ids?\s+(\d{1,7})(?![\p{L}\p{N}_])/gu;
const LINK_END = /\]\(((?:https?:\/\/|mailto:)[^)\s]+)\)/g;

/**
 * Links, found from their ends: looking from each bracket to the end of the line would take forever on a text full of
 * brackets. The answer gives the first that begins at this place or later.
 */
function linkFinder(text: string) {
  const ends = text.matchAll(LINK_END);
  let end: RegExpExecArray | undefined;
  /** Where the label of this end can begin: behind the last bracket that closed, or line break. */
  let labelFrom = 0;
  function goOn() {
    end = ends.next().value;
    if (!end) return;
    const before = text.slice(labelFrom, end.index);
    labelFrom += Math.max(before.lastIndexOf("]"), before.lastIndexOf("\n")) + 1;
  }
  goOn();
  return (from: number) => {
    for (; end; goOn()) {
      const start = Math.max(from, labelFrom);
      const bracket = text.slice(start, end.index).indexOf("[");
      const label = text.slice(start + bracket + 1, end.index);
      if (bracket >= 0 && label)
        return { index: start + bracket, end: end.index + end[0].length, label, href: end[1]! };
    }
    return null;
  };
}

function nodeOf([whole, code, stars, lines, star, line, id]: RegExpExecArray): MarkdownNode {
  if (code !== undefined) return { type: "code", text: code };
  const bold = stars ?? lines;
  if (bold !== undefined) return { type: "bold", children: parseMarkdownInline(bold) };
  const italic = star ?? line;
  if (italic !== undefined) return { type: "italic", children: parseMarkdownInline(italic) };
  return { type: "id", id: Number(id), text: whole };
}

export function parseMarkdownInline(text: string): MarkdownNode[] {
  const nodes: MarkdownNode[] = [];
  const marks = new RegExp(MARKS);
  const linkFrom = linkFinder(text);
  let at = 0;
  let mark = marks.exec(text);
  let link = linkFrom(0);
  while (mark || link) {
    const isLink = !mark || (link !== null && link.index < mark.index);
    const start = isLink ? link!.index : mark!.index;
    if (start > at) nodes.push({ type: "text", text: text.slice(at, start) });
    if (isLink) {
      const { href, label, end } = link!;
      nodes.push({ type: "link", href, children: parseMarkdownInline(label) });
      at = end;
    } else {
      nodes.push(nodeOf(mark!));
      at = start + mark![0].length;
    }
    if (mark && mark.index < at) {
      marks.lastIndex = at;
      mark = marks.exec(text);
    }
    if (link && link.index < at) link = linkFrom(at);
  }
  if (at < text.length) nodes.push({ type: "text", text: text.slice(at) });
  return nodes;
}
