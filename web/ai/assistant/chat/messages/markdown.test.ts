/*
 * Checks both Markdown parsers, the one for blocks and the one for inline marks. Results are
 * folded into short strings, so that each table row sets a text beside what should be read from
 * it. A last test feeds both parsers long repeated openings and limits the processor time they may
 * take.
 */
import { expect, test } from "vitest";
import { type MarkdownNode, parseMarkdownBlocks, parseMarkdownInline } from "./markdown";

/** Nodes in short: code in backticks, bold as <b>, an id as #12. */
const short = (nodes: MarkdownNode[]): string =>
  nodes
    .map((node) => {
      if (node.type === "text") return node.text;
      if (node.type === "code") return `\`${node.text}\``;
      if (node.type === "id") return `#${node.id}`;
      if (node.type === "link") return `<${node.href}>${short(node.children)}</>`;
      // Bold and italic differ only in the first letter of their type, which gives <b> or <i>;
      // both close with the same </>.
      return "children" in node ? `<${node.type[0]}>${short(node.children)}</>` : "";
    })
    .join("");

// The rows also fix what stays text. In "**a * b**" bold cannot match, as its content may hold no
// asterisk, so italic takes "*a *" from the second asterisk on. After "ids" only the first number
// counts, and eight digits are too many for an id.
test.each([
  ["Call `add_text` for **one** word", "Call `add_text` for <b>one</> word"],
  ["**a * b** stays", "*<i>a </> b** stays"],
  ["__bold__ and _it_ but snake_case_name", "<b>bold</> and <i>it</> but snake_case_name"],
  ["**bold with `code` and _it_**", "<b>bold with `code` and <i>it</></>"],
  ["[a](https://a.b/c) [b](ftp://a) [c](./d)", "<https://a.b/c>a</> [b](ftp://a) [c](./d)"],
  [
    "[x](javascript:alert(1)) [mail **me**](mailto:a@b.c)",
    "[x](javascript:alert(1)) <mailto:a@b.c>mail <b>me</></>",
  ],
  ["*[a* [b](https://c)", "<i>[a</> <https://c>b</>"],
  ["the text layer id 12 and ids 3, 4", "the text layer #12 and #3, 4"],
  ["valid 3, ID 4, id 12345678, grid 5", "valid 3, ID 4, id 12345678, grid 5"],
  ["<img src=x onerror=alert(1)>", "<img src=x onerror=alert(1)>"],
  ["", ""],
])("reads the marks of %s", (text, expected) => {
  expect(short(parseMarkdownInline(text))).toBe(expected);
});

// A bar stands for a line break and a comma parts list items. "  more" has the two spaces that
// continue an item, while " more" has one and so starts a paragraph, keeping its space.
test.each([
  ["one\r\ntwo\n\nthree", ["paragraph one|two", "paragraph three"]],
  ["# A\n####### B\n#C", ["heading1 A", "paragraph ####### B|#C"]],
  ["- - -\n***\n--", ["rule", "rule", "paragraph --"]],
  ["> a\n>b\nc", ["quote a|b", "paragraph c"]],
  ["3. a\n7) b\n- c\n  more\n more", ["numbered a,b", "list c more", "paragraph  more"]],
  ["text\n```ts\n- a\n\n# b", ["paragraph text", "code - a||# b"]],
  ["```\na\n```\nb", ["code a", "paragraph b"]],
])("splits %j into blocks", (text, expected) => {
  const blocks = parseMarkdownBlocks(text).map((block) => {
    if (block.type === "rule") return "rule";
    if (block.type === "list") return `${block.isNumbered ? "numbered" : "list"} ${block.items.join()}`;
    const name = block.type === "heading" ? `heading${block.level}` : block.type;
    return `${name} ${block.text.replaceAll("\n", "|")}`;
  });
  expect(blocks).toEqual(expected);
});

test("reads endless lines in a moment, whatever they repeat", () => {
  const starts = [
    "[",
    "**",
    "_a",
    "`a",
    "](https://a)",
    "[a](https://a)",
    "*[a*",
    "- ",
    "> ",
    "id ",
    " ",
    "\ud83d",
    "__a_",
  ];
  for (const start of starts) {
    // About 200,000 characters each; repeat rounds a fractional count down.
    const text = start.repeat(200_000 / start.length);
    // Processor time, unlike the clock, leaves out waiting for other programs. It comes in
    // microseconds, so the division gives seconds, and the start is passed along to name the text
    // that failed.
    const began = process.cpuUsage();
    parseMarkdownBlocks(text);
    parseMarkdownInline(text);
    expect(process.cpuUsage(began).user / 1e6, start).toBeLessThan(20);
  }
});
