/** Where a development build of the desktop application listens for its command-line client. */
export const cliSocketPath = (platform: string, tempFolder: string): string =>
  platform === "win32" ? "\\\\.\\pipe\\velk-studio" : `${tempFolder}/velk-studio.sock`;

/** What the client sends over the socket. The page of the active tab then connects to the port. */
export interface CliHandshake {
  port: number;
  /** Proves to the client that the page is meant. */
  token: string;
  /** Files that the command may create; it never replaces any. */
  creates?: string[];
  /** A folder in which it may create files under free names. */
  folder?: string;
}

export type CliHandshakeReply = { ok: true } | { ok: false; error: string };

export interface CliRequest {
  /** Such as "asset.list". */
  path: string;
  input?: unknown;
}

export type CliReply = { ok: true; data?: unknown } | { ok: false; error: string };
