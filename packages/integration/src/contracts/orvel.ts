/** Where Orvel's pages and its service stand. */
export const ORVEL_WEB_PATH_PREFIX = "/orvel";
export const ORVEL_API_BASE = "/orvel/api";
/** The same for programs that show a person's token in place of a cookie. */
export const ORVEL_API_PREFIX = "/api/orvel/v1";
export const ORVEL_PLATFORM_PREFIX = "/api/orvel/platform/v1";
/** Names the person whom an answer is for. */
export const ORVEL_VIEWER_HEADER = "x-orvel-viewer";

/** What people mean by other spellings, word by word and in this order. */
const PHRASE_FIXES: readonly (readonly [RegExp, string])[] = [
  [/\bwhitebackround\b/g, "white background"],
  [/\bbackround\b/g, "background"],
  [/\bbg\b/g, "background"],
  [/\bcolour\b/g, "color"],
  [/\bgrey\b/g, "gray"],
  [/\bmonochrome\b/g, "black white"],
];

/** Letters that don't come apart into a plain one and its accent. */
const PLAIN_LETTERS: Readonly<Record<string, string>> = {
  ...{ ß: "ss", æ: "ae", œ: "oe", þ: "th" },
  ...{ ø: "o", đ: "d", ð: "d", ł: "l", ı: "i" },
};

/**
 * A search as pages and service compare it: words of a to z and digits between single blanks. Pictures are found by the
 * words of `orvel_words`, which are written in the same way.
 */
export function normalizeSearchQuery(text: string): string {
  const plain = text
    .normalize("NFKD")
    .replace(/[\u0300-\u036f]/g, "")
    .toLowerCase()
    .replace(/[ßæœþøđðłı]/g, (letter) => PLAIN_LETTERS[letter]!)
    .replace(/['’]/g, "")
    .replace(/[^a-z0-9]+/g, " ")
    .trim();
  return PHRASE_FIXES.reduce((fixed, [wrong, right]) => fixed.replace(wrong, right), plain);
}

/** Letters of a search, as it is typed and as it is compared. */
export const ORVEL_LONGEST_QUERY = 256;

/** "#rrggbb" of three or six digits, with or without "#"; null for anything else. */
export function normalizeHexColor(text: string): string | null {
  const digits = /^#?([\da-f]{3}|[\da-f]{6})$/.exec(text.trim().toLowerCase())?.[1];
  if (!digits) return null;
  return `#${digits.length === 3 ? digits.replace(/./g, "$&$&") : digits}`;
}

/** A web address as people type it, in the one form that is stored; null when it is none. */
export function normalizeReferenceLink(text: string): string | null {
  const typed = text.trim();
  if (!typed) return null;
  // Behind a host stands a port, behind any other scheme something else.
  if (/^[a-z][a-z\d+.-]*:(?!\/\/|\d)/i.test(typed)) return null;
  const hasScheme = /^[a-z][a-z\d+.-]*:\/\//i.test(typed);
  const address = hasScheme ? typed : typed.startsWith("//") ? `https:${typed}` : `https://${typed}`;
  if (!URL.canParse(address)) return null;
  const url = new URL(address);
  if (!/^https?:$/.test(url.protocol) || !(url.hostname.includes(".") || url.hostname === "localhost")) {
    return null;
  }
  url.username = "";
  url.password = "";
  return url.href;
}

/** Letters of what somebody writes about a picture of their own. */
export const ORVEL_MEDIA_LIMITS = { title: 160, description: 500, sourceUrl: 2048 } as const;

/** The person's first board, which holds what they save without choosing another. It can't be changed or removed. */
export const ORVEL_INBOX = "inbox";
export const ORVEL_BOARD_LIMITS = {
  /** Letters of a board's name. */
  name: 72,
  /** Of one person. Lists tell no more, those of others included. */
  boards: 200,
  /** Whoever has more can't put them in another order. */
  ordered: 100,
  /** On one board, its owner included. */
  people: 50,
} as const;

export const normalizeOrvelBoardName = (name: string): string => name.replace(/\s+/g, " ").trim();

/** Of what people add to Orvel. */
export const ORVEL_UPLOAD_LIMITS = {
  pictureBytes: 50 * 2 ** 20,
  filmBytes: 500 * 2 ** 20,
  filmSeconds: 10 * 60,
  /** Letters. */
  title: 160,
  link: 2048,
} as const;

/** What a file is called where nobody has given it a title. */
export const titleOfFile = (name: string): string => name.replace(/\.[^.]+$/, "");

export const uploadTooLarge = (kind: "picture" | "film", bytes: number): string =>
  `A ${kind} may have at most ${bytes / 2 ** 20} MB.`;
