import { type Notices, notices } from "@ground/page";

/** What is said of a picture that no browser shows. */
export const UNREADABLE_PICTURE = "This picture is damaged, or of a kind that can’t be shown here.";

/** Browsers draw a shape after another, and the page waits. */
const MOST_ELEMENTS = 50_000;

function parseDrawing(text: string): Element {
  const root = new DOMParser().parseFromString(text, "image/svg+xml").documentElement;
  const isDrawing = root.localName === "svg" && root.namespaceURI === NAMESPACE;
  if (!isDrawing || root.querySelector("parsererror")) throw new Error(UNREADABLE_PICTURE);
  return root;
}

/** The outermost element without its content, which can take seconds to read. */
function parseOutermost(text: string): Element {
  const [tag, prefix = ""] = /<([\w.-]+:)?svg\b(?:[^>"']|"[^"]*"|'[^']*')*>/.exec(text) ?? [];
  if (!tag) throw new Error(UNREADABLE_PICTURE);
  // What stands before it may declare names that its attributes use.
  const opened = text.slice(0, text.indexOf(tag) + tag.length);
  return parseDrawing(tag.endsWith("/>") ? opened : `${opened}</${prefix}svg>`);
}

/** Pixels to a unit. Others depend on where a drawing stands: an icon of "1em" isn't one pixel wide. */
const UNITS: Readonly<Record<string, number>> = {
  "": 1,
  px: 1,
  pt: 96 / 72,
  pc: 16,
  mm: 96 / 25.4,
  cm: 96 / 2.54,
  in: 96,
};

function pixelsOf(length: string | null): number {
  const [, number = "", unit = ""] = /^\s*([\d.+-]+(?:e[+-]?\d+)?)\s*([a-z%]*)\s*$/i.exec(length ?? "") ?? [];
  return Math.max(0, Number.parseFloat(number) * (UNITS[unit.toLowerCase()] ?? 0) || 0);
}

function sizeOf(root: Element): { width: number; height: number } {
  const side = (name: string) => pixelsOf(root.getAttribute(name));
  const box = (root.getAttribute("viewBox") ?? "")
    .split(/[\s,]+/)
    .filter(Boolean)
    .map(Number);
  const [, , boxWidth = 0, boxHeight = 0] = box.length === 4 && box.every(Number.isFinite) ? box : [];
  return { width: side("width") || boxWidth || 300, height: side("height") || boxHeight || 150 };
}

const NAMESPACE = "http://www.w3.org/2000/svg";
const LINK_NAMESPACE = "http://www.w3.org/1999/xlink";
/** Pictures that a drawing doesn't hold itself. */
const LINKED_PICTURE = /<(?:[\w.-]+:)?image\b[^>]*\bhref\s*=\s*["'](?!\s*(?:data:|#))/i;

/** A drawing's text, by the encoding that its first line names. */
async function readDrawing(file: Blob): Promise<string> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  const beginning = new TextDecoder("latin1").decode(bytes.subarray(0, 200));
  const declared = /^<\?xml[^>]*\bencoding\s*=\s*["']([\w.-]+)["']/.exec(beginning)?.[1] ?? "utf-8";
  const marked = bytes[0] === 0xff ? "utf-16le" : bytes[0] === 0xfe ? "utf-16be" : declared;
  let decoder = new TextDecoder();
  try {
    decoder = new TextDecoder(marked);
  } catch {
    // No encoding is called so.
  }
  return decoder.decode(bytes).replace(/^(<\?xml[^>]*\bencoding\s*=\s*)["'][\w.-]+["']/, '$1"UTF-8"');
}

/** Icons that are copied out of a page's source lack what a file has to declare. */
const withNamespaces = (text: string): string =>
  text.replace(/<svg\b(?:[^>"']|"[^"]*"|'[^']*')*>/, (tag) => {
    const own = /\sxmlns\s*=/.test(tag) ? "" : ` xmlns="${NAMESPACE}"`;
    const isLinked = text.includes("xlink:") && !text.includes("xmlns:xlink");
    return `<svg${own}${isLinked ? ` xmlns:xlink="${LINK_NAMESPACE}"` : ""}${tag.slice(4)}`;
  });

/** The size a drawing asks for, else that of its view box, else the usual 300 × 150. */
export async function readSvgSize(file: Blob): Promise<{ width: number; height: number }> {
  const text = await file.text();
  let elements = 0;
  for (const _ of text.matchAll(/<\w/g))
    if (++elements > MOST_ELEMENTS) {
      throw new Error("This drawing has more than 50,000 shapes. Simplify it, or save it as a PNG.");
    }
  return sizeOf(parseDrawing(text));
}

/**
 * The drawing as every page shows it: in UTF-8, with the names that it uses, and without pictures that lie elsewhere.
 * Browsers don't scale one that names neither its size nor a view box; it gets one. The very same file when nothing is
 * missing.
 */
export async function normalizeSvgFile(file: File, tell: Pick<Notices, "warning"> = notices): Promise<File> {
  const { name, lastModified } = file;
  const save = (text: string) => new File([text], name, { type: "image/svg+xml", lastModified });
  const given = await file.text();
  let text = withNamespaces(await readDrawing(file));
  if (LINKED_PICTURE.test(text)) {
    const root = parseDrawing(text);
    for (const picture of root.querySelectorAll("image")) {
      const address = picture.getAttribute("href") ?? picture.getAttributeNS(LINK_NAMESPACE, "href") ?? "";
      if (!/^\s*(data:|#)/.test(address)) picture.remove();
    }
    text = new XMLSerializer().serializeToString(root);
    tell.warning(`${name} links to pictures that aren’t in it`, "Embed them and import it again.");
  }
  const outermost = parseOutermost(text);
  const hasSize = ["width", "height"].every((name) =>
    /^[\d.]+(px)?$/.test(outermost.getAttribute(name) ?? ""),
  );
  if (outermost.hasAttribute("viewBox") || hasSize) return text === given ? file : save(text);
  const root = parseDrawing(text);
  const { width, height } = sizeOf(root);
  root.setAttribute("viewBox", `0 0 ${width} ${height}`);
  return save(new XMLSerializer().serializeToString(root));
}
