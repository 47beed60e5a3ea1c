/** What is said of a picture that no browser shows. */
export const UNREADABLE_PICTURE = "This picture is damaged, or of a kind that can’t be shown here.";

async function parseDrawing(file: Blob): Promise<Element> {
  const root = new DOMParser().parseFromString(await file.text(), "image/svg+xml").documentElement;
  if (root.localName !== "svg" || root.querySelector("parsererror")) throw new Error(UNREADABLE_PICTURE);
  return root;
}

function sizeOf(root: Element): { width: number; height: number } {
  const side = (name: string) => Number.parseFloat(root.getAttribute(name) ?? "") || 0;
  const box = (root.getAttribute("viewBox") ?? "")
    .split(/[\s,]+/)
    .filter(Boolean)
    .map(Number);
  const [, , boxWidth = 0, boxHeight = 0] = box.length === 4 && box.every(Number.isFinite) ? box : [];
  return { width: side("width") || boxWidth || 300, height: side("height") || boxHeight || 150 };
}

/** The size a drawing asks for, else that of its view box, else the usual 300 × 150. */
export const readSvgSize = async (file: Blob) => sizeOf(await parseDrawing(file));

/** Browsers don't scale a drawing that names neither its size nor a view box; it gets one. */
export async function normalizeSvgFile(file: File): Promise<File> {
  const root = await parseDrawing(file);
  const hasSize = ["width", "height"].every((name) => /^[\d.]+(px)?$/.test(root.getAttribute(name) ?? ""));
  if (root.hasAttribute("viewBox") || hasSize) return file;
  const { width, height } = sizeOf(root);
  root.setAttribute("viewBox", `0 0 ${width} ${height}`);
  const { name, lastModified } = file;
  return new File([new XMLSerializer().serializeToString(root)], name, {
    type: "image/svg+xml",
    lastModified,
  });
}
