/** When this device last showed each shared project, by its local copy. */
const KEY = "velk:shared-views";

export function sharedViewVisits(): Record<string, number> {
  try {
    const stored = JSON.parse(localStorage.getItem(KEY) ?? "{}");
    return Object.fromEntries(Object.entries(stored).filter(([, at]) => Number.isFinite(at))) as never;
  } catch {
    return {};
  }
}

function change(edit: (visits: Record<string, number>) => void): void {
  const visits = sharedViewVisits();
  edit(visits);
  localStorage.setItem(KEY, JSON.stringify(visits));
}

/** Notes a visit, from which on the copy is kept for a while. */
export const noteSharedView = (localId: string, at = Date.now()): void =>
  change((visits) => {
    visits[localId] = at;
  });

export const forgetSharedView = (localId: string): void => change((visits) => delete visits[localId]);

/** Its link is off: the copy has no use any more. */
export function noteSharedViewEnded(localId: string): void {
  if (localId in sharedViewVisits()) noteSharedView(localId, 0);
}
