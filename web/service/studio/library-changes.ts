/**
 * Spreads word of a library change to this page's listeners and to other pages. A BroadcastChannel
 * doesn't deliver a message to the object that posted it, so the announcing page calls its own
 * listeners itself.
 */
const listeners = new Set<() => void>();
let channel: BroadcastChannel | undefined;

function openChannel(): BroadcastChannel | undefined {
  if (channel || typeof BroadcastChannel === "undefined") return channel;
  channel = new BroadcastChannel("velk-library");
  channel.onmessage = () => {
    for (const listener of [...listeners]) listener();
  };
  return channel;
}

/** Tells all pages of this device that the account's library has changed. */
export function announceLibraryChange(): void {
  openChannel()?.postMessage(null);
  for (const listener of [...listeners]) listener();
}

export function onLibraryChange(listener: () => void): () => void {
  openChannel();
  listeners.add(listener);
  return () => listeners.delete(listener);
}
