import { createHash } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import type { DisplayServer } from "./display-server";

/** The take's names for shapes, and the files that pointer themes have for them. */
const FILES: Record<string, string[]> = {
  arrow: ["default", "left_ptr"],
  text: ["text", "xterm"],
  pointer: ["pointer", "hand2"],
  crosshair: ["crosshair", "cross"],
  "open-hand": ["grab", "openhand"],
  "closed-hand": ["grabbing", "closedhand"],
  "resize-ew": ["ew-resize", "sb_h_double_arrow", "col-resize"],
  "resize-ns": ["ns-resize", "sb_v_double_arrow", "row-resize"],
  "resize-nesw": ["nesw-resize", "fd_double_arrow"],
  "resize-nwse": ["nwse-resize", "bd_double_arrow"],
  move: ["move", "all-scroll", "fleur"],
  "not-allowed": ["not-allowed", "crossed_circle"],
  wait: ["wait", "watch"],
  "app-starting": ["progress", "left_ptr_watch"],
};
const FOLDERS = [join(homedir(), ".local/share/icons"), join(homedir(), ".icons"), "/usr/share/icons"];
const IMAGE = 0xfffd0002;

interface PointerImage {
  width: number;
  height: number;
  cursorImage: Buffer;
}

const keyOf = ({ width, height, cursorImage }: PointerImage) =>
  `${width}x${height} ${createHash("sha1").update(cursorImage).digest("base64")}`;

/** The pictures of a pointer file, every size and every step of its motion. */
function* imagesOf(file: Buffer) {
  for (let entry = 0; entry < file.readUInt32LE(12); entry++) {
    const at = 16 + entry * 12;
    if (file.readUInt32LE(at) !== IMAGE) continue;
    const image = file.readUInt32LE(at + 8);
    const width = file.readUInt32LE(image + 16);
    const height = file.readUInt32LE(image + 20);
    yield keyOf({ width, height, cursorImage: file.subarray(image + 36, image + 36 + width * height * 4) });
  }
}

/** A theme and those that it stands on. */
function themes(name: string, known = new Set<string>()) {
  if (known.has(name) || name.includes("/")) return known;
  known.add(name);
  for (const folder of FOLDERS) {
    const index = join(folder, name, "index.theme");
    const parents = existsSync(index) && /^Inherits\s*=\s*(.*)$/m.exec(readFileSync(index, "utf8"))?.[1];
    for (const parent of parents ? parents.split(/[,;]/) : []) themes(parent.trim(), known);
  }
  return known;
}

/**
 * Most programs, Chromium among them, give the X server a picture without a name. The picture's own theme file tells
 * which shape it is.
 */
export async function readPointerShapes(server: DisplayServer) {
  const chosen = process.env.XCURSOR_THEME ?? (await server.resource("Xcursor.theme")) ?? "default";
  const names = new Map<string, string>();
  for (const theme of themes(chosen)) {
    for (const [name, files] of Object.entries(FILES)) {
      for (const path of FOLDERS.flatMap((folder) =>
        files.map((file) => join(folder, theme, "cursors", file)),
      )) {
        try {
          if (existsSync(path))
            for (const key of imagesOf(readFileSync(path))) if (!names.has(key)) names.set(key, name);
        } catch {
          // A damaged file names no shape.
        }
      }
    }
  }
  return (image: PointerImage) => names.get(keyOf(image));
}
