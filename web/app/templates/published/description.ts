/**
 * Turns plain text into blocks for display, without any markup in the result. Line ends are
 * unified and blank lines split the text; readBlock then divides each part again where lines
 * change between bullets and prose. So "Steps:", "- Cut", "- Export" on three lines give a heading
 * and a list of two items.
 */
export type DescriptionBlock =
  { kind: "heading" | "paragraph"; text: string } | { kind: "list"; items: readonly string[] };

/**
 * The space after the mark is required, so "-5 degrees" stays prose.
 */
const BULLET = /^[-*•]\s+(.+)$/;
const LONGEST_HEADING = 60;

function readBlock(lines: readonly string[]): DescriptionBlock[] {
  const blocks: DescriptionBlock[] = [];
  let paragraph: string[] = [];
  let items: string[] = [];
  // Closes whatever is being gathered. A single line of at most 60 characters that ends in a colon
  // becomes a heading; several lines are joined with spaces into one paragraph.
  const end = () => {
    const [first = ""] = paragraph;
    const isHeading = paragraph.length === 1 && first.endsWith(":") && first.length <= LONGEST_HEADING;
    if (paragraph.length > 0) {
      blocks.push({ kind: isHeading ? "heading" : "paragraph", text: paragraph.join(" ") });
    }
    if (items.length > 0) blocks.push({ kind: "list", items });
    // New arrays, not emptied ones, because the pushed list block still holds the old items.
    [paragraph, items] = [[], []];
  };
  for (const line of lines) {
    const item = BULLET.exec(line)?.[1];
    // Only a change of sort ends a block, so paragraph and items are never both filled.
    if (item ? paragraph.length > 0 : items.length > 0) end();
    if (item) items.push(item.trim());
    else paragraph.push(line);
  }
  // The last block has no following line to end it.
  end();
  return blocks;
}

/** Headings, paragraphs and lists, as people write them in plain text. */
export const parseTemplateDescription = (text: string): DescriptionBlock[] =>
  text
    .replace(/\r\n?/g, "\n")
    .replace(/[^\S\n]+$/gm, "")
    .trim()
    .split(/\n{2,}/)
    .flatMap((block) =>
      readBlock(
        block
          .split("\n")
          .map((line) => line.trim())
          .filter(Boolean),
      ),
    );
