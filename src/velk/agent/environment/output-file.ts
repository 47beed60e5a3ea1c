import { closeSync, mkdtempSync, openSync, readSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

const LOOK_MS = 100;

/**
 * Takes a program's output when that is to go on after the application's end: a pipe would close with it, and whoever
 * writes into that is ended half-way.
 */
export function openOutputFile(hear: (text: string) => void) {
  const folder = mkdtempSync(join(tmpdir(), "velk-step-"));
  const path = join(folder, "output");
  const written = openSync(path, "a", 0o600);
  const read = openSync(path, "r");
  const decoder = new TextDecoder();
  const piece = new Uint8Array(64 * 1024);
  const removeFolder = () => rmSync(folder, { recursive: true, force: true });
  // Open, it stays readable without a name; nobody would remove it later.
  if (process.platform !== "win32") removeFolder();
  const look = () => {
    for (let length = readSync(read, piece); length > 0; length = readSync(read, piece)) {
      hear(decoder.decode(piece.subarray(0, length), { stream: true }));
    }
  };
  const timer = setInterval(look, LOOK_MS);
  return {
    /** For the program. */
    file: written,
    started: () => closeSync(written),
    ended() {
      clearInterval(timer);
      look();
      closeSync(read);
      removeFolder();
    },
  };
}
