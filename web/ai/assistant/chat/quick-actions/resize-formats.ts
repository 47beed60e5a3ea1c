/**
 * Reads the sizes out of a chat message and words the reply about the finished copies. Sizes in
 * digits are taken out first, then each remaining word has to name a format or be a known filler.
 * A single other word makes the whole result null, so a message that also wants something else is
 * never half done. The reply takes its wording from the copies' names, which end in the format's
 * name.
 */
export interface ResizeFormat {
  name: string;
  width: number;
  height: number;
}

/**
 * The words are split at spaces and compared with a lower-cased message, so they must be lower
 * case and hold no character that the parser splits at. A colon is fine, which is why "9:16"
 * arrives whole.
 */
const RESIZE_FORMATS: readonly (ResizeFormat & { words: string })[] = [
  {
    name: "Story",
    width: 1080,
    height: 1920,
    words: "story stories reel reels tiktok tik-tok shorts vertical 9:16 9x16",
  },
  { name: "Post", width: 1080, height: 1350, words: "post posts portrait feed 4:5 4x5" },
  { name: "Square", width: 1080, height: 1080, words: "square 1:1 1x1" },
  {
    name: "Landscape",
    width: 1920,
    height: 1080,
    words: "landscape horizontal youtube widescreen 16:9 16x9",
  },
];
const FORMAT_OF_WORD = new Map(
  RESIZE_FORMATS.flatMap((format) => format.words.split(" ").map((word) => [word, format] as const)),
);

/** Words that may stand around the formats without asking for anything else. */
const FILLERS = new Set(
  "a an the and or for in to at as of on one each both also too please pls make it me version versions format formats copy copies size sizes instagram insta ig facebook fb linkedin pinterest youtube's x × + & - — – ratio aspect".split(
    " ",
  ),
);
/**
 * At least three digits a side, so "9x16" stays in the text and is found as a word for Story,
 * while "1200 x 628" is a size.
 */
const EXPLICIT_SIZE = /(\d{3,5})\s*[x×]\s*(\d{3,5})/g;

/** The sizes that a message asks for; null when it asks for anything else, too. */
export function parseResizeFormats(text: string): ResizeFormat[] | null {
  const formats: ResizeFormat[] = [];
  const add = ({ name, width, height }: ResizeFormat) => {
    // Compared by size, not by name: "square 1080x1080" gives one format, named "1080×1080",
    // because sizes in digits are added first.
    const isKnown = formats.some((format) => format.width === width && format.height === height);
    if (!isKnown) formats.push({ name, width, height });
  };
  const rest = text.toLowerCase().replace(EXPLICIT_SIZE, (_, width: string, height: string) => {
    add({ name: `${Number(width)}×${Number(height)}`, width: Number(width), height: Number(height) });
    return " ";
  });
  // "Make it a story, 1200x628" gives 1200×628 and then Story; "make it blue and square" ends with
  // null at "blue".
  for (const word of rest.split(/[\s,;/.!?()]+/)) {
    const format = FORMAT_OF_WORD.get(word);
    if (format) add(format);
    else if (word && !FILLERS.has(word)) return null;
  }
  // A message of nothing but fillers, such as "make it", asks for no size.
  return formats.length ? formats : null;
}

export interface ResizedCopy {
  eid: number;
  name: string;
  width: number;
  height: number;
}

/** What the chat says of copies that it made by itself. */
export function resizeReplyText(copies: readonly ResizedCopy[]): string {
  const said = copies.map(({ name, width, height }) => {
    // Takes what follows the last separator: "Promo | Story" becomes "story", even if the frame's
    // own name holds a separator.
    const word = name.split(" | ").at(-1)!.split(" · ").at(-1)!.toLowerCase();
    return { word, size: `(${width}×${height})` };
  });
  const [first, ...others] = said;
  if (first && !others.length)
    return `Made a ${first.word} copy ${first.size} beside your original — same design, nothing cropped or stretched.`;
  const list = said.map(({ word, size }) => `${word} ${size}`).join(", ");
  return `Made ${copies.length} copies beside your original — ${list} — same design in each.`;
}
