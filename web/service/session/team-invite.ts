import { isDesktopApp } from "@ground/page";

// An invitation's link leads here, whoever is signed in. Its token waits until the person has signed in and answered.

const STORAGE_KEY = "velk.team-invite";
const VALID_MS = 7 * 24 * 60 * 60_000;
const TOKEN = /^[\w-]{43}$/;
const TEAM_PAGE = "/?dashboard=team";

interface InviteRecord {
  token: string;
  at: number;
  /** The team page has shown it. */
  opened: boolean;
}

/** Of this page's own address: it counts also where nothing can be stored. */
let launched: string | null = null;

function writeRecord(record: InviteRecord | null): void {
  try {
    if (record) localStorage.setItem(STORAGE_KEY, JSON.stringify(record));
    else localStorage.removeItem(STORAGE_KEY);
  } catch {
    // The page that is open knows the token.
  }
}

function readRecord(): InviteRecord | null {
  try {
    const stored = localStorage.getItem(STORAGE_KEY);
    if (!stored) return null;
    const { token, at, opened } = JSON.parse(stored) as Partial<InviteRecord>;
    const age = Date.now() - Number(at);
    if (typeof token === "string" && TOKEN.test(token) && age >= 0 && age <= VALID_MS) {
      return { token, at: Number(at), opened: opened === true };
    }
  } catch {
    // It is of no use either way.
  }
  writeRecord(null);
  return null;
}

/** Takes an invitation out of the page's address, where others could read it. */
export function captureTeamInviteFromUrl(): void {
  const token = new URLSearchParams(location.search).get("team_invite");
  if (isDesktopApp() || !token || !TOKEN.test(token)) return;
  launched = token;
  writeRecord({ token, at: Date.now(), opened: false });
  history.replaceState(history.state, "", TEAM_PAGE);
}

/** Leads whoever has just signed in to the invitation that waits for them, once. */
export function openPendingTeamInvite(isSignedIn: boolean): void {
  const isAtStart = ["/", "/auth/callback"].includes(location.pathname);
  if (isDesktopApp() || !isSignedIn || !isAtStart) return;
  if (new URLSearchParams(location.search).has("dashboard")) return;
  const record = readRecord();
  if (record && !record.opened) location.replace(TEAM_PAGE);
}

export const pendingTeamInviteToken = (): string | null => launched ?? readRecord()?.token ?? null;

export function markTeamInviteOpened(): void {
  const record = readRecord();
  if (record) writeRecord({ ...record, opened: true });
}

export function clearTeamInvite(): void {
  launched = null;
  writeRecord(null);
}
