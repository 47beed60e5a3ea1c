import { createHash } from "node:crypto";
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { HarnessId } from "@contracts/agent";

/** A script that puts an agent onto this machine, and by what it is known to be the right one. */
export interface Installer {
  address: string;
  /** SHA-256 in hexadecimal digits. */
  digest: string;
}

/** Settings with an installer's address, a space and its digest. */
const INSTALLERS: Record<HarnessId, string> = {
  claude: "VELK_CLAUDE_INSTALLER",
  codex: "VELK_CODEX_INSTALLER",
};
/** Settings with the address that tells of an agent's newest release: JSON with its `version`. */
const LATEST_URLS: Record<HarnessId, string> = {
  claude: "VELK_CLAUDE_LATEST_URL",
  codex: "VELK_CODEX_LATEST_URL",
};

const SCRIPT_LIMIT = 5_000_000;
const VERSION_LIMIT_MS = 8000;
const LOOPBACK = /^http:\/\/(127\.0\.0\.1|localhost)(:\d+)?\//;

export function installerOf(id: HarnessId): Installer | null {
  const [address = "", digest = ""] = process.env[INSTALLERS[id]]?.trim().split(/\s+/) ?? [];
  const isSafe = address.startsWith("https://") || LOOPBACK.test(address);
  return isSafe && /^[\da-f]{64}$/i.test(digest) ? { address, digest: digest.toLowerCase() } : null;
}

/** Fetches the script into a folder of its own; throws unless it is the expected one. */
export async function fetchInstaller({ address, digest }: Installer, signal: AbortSignal) {
  const response = await fetch(address, { signal });
  if (!response.ok) throw new Error(`The installer's address answers ${response.status}.`);
  const script = Buffer.from(await response.arrayBuffer());
  if (script.length > SCRIPT_LIMIT) throw new Error("The installer is too long.");
  const found = createHash("sha256").update(script).digest("hex");
  if (found !== digest)
    throw new Error(`The installer is another one than expected: its digest is ${found}.`);
  const folder = await mkdtemp(join(tmpdir(), "velk-install-"));
  const path = join(folder, "install.sh");
  await writeFile(path, script);
  return { path, remove: () => rm(folder, { recursive: true, force: true }).catch(() => {}) };
}

/** The newest release of an agent, where a setting says who knows it. */
export async function latestVersion(id: HarnessId): Promise<string | undefined> {
  const address = process.env[LATEST_URLS[id]];
  if (!address) return undefined;
  try {
    const headers = { accept: "application/json" };
    const response = await fetch(address, { headers, signal: AbortSignal.timeout(VERSION_LIMIT_MS) });
    const { version }: { version?: unknown } = response.ok ? await response.json() : {};
    return typeof version === "string" && /^\d+\.\d+\.\d+/.test(version) ? version : undefined;
  } catch {
    return undefined;
  }
}
