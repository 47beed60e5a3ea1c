/** What is said of a picture that no browser shows. */
export const UNREADABLE_PICTURE = "This picture is damaged, or of a kind that can’t be shown here.";

/** Browsers draw a shape after another, and the page waits. */
const MOST_ELEMENTS = 50_000;

function parseDrawing(text: string): Element {
  const root = new DOMParser().parseFromString(text, "image/svg+xml").documentElement;
  if (root.localName !== "svg" || root.querySelector("parsererror")) throw new Error(UNREADABLE_PICTURE);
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

/** Browsers don't scale a drawing that names neither its size nor a view box; it gets one. */
export async function normalizeSvgFile(file: File): Promise<File> {
  const text = await file.text();
  const outermost = parseOutermost(text);
  const hasSize = ["width", "height"].every((name) =>
    /^[\d.]+(px)?$/.test(outermost.getAttribute(name) ?? ""),
  );
  if (outermost.hasAttribute("viewBox") || hasSize) return file;
  const root = parseDrawing(text);
  const { width, height } = sizeOf(root);
  root.setAttribute("viewBox", `0 0 ${width} ${height}`);
  const { name, lastModified } = file;
  return new File([new XMLSerializer().serializeToString(root)], name, {
    type: "image/svg+xml",
    lastModified,
  });
}
