import { isProjectId } from "./project-ids";

type Listener = (projectId: string) => void;

const listeners = new Set<Listener>();
let channel: BroadcastChannel | undefined;

function openChannel(): BroadcastChannel | undefined {
  if (channel || typeof BroadcastChannel === "undefined") return channel;
  channel = new BroadcastChannel("velk-project-thumbnails");
  channel.onmessage = ({ data }) => isProjectId(data) && tell(data);
  return channel;
}

function closeIdleChannel() {
  if (listeners.size > 0) return;
  channel?.close();
  channel = undefined;
}

function tell(projectId: string) {
  for (const listener of listeners) {
    try {
      listener(projectId);
    } catch {
      // One view that fails must not keep the others from their new picture.
    }
  }
}

/** Told of new project pictures, also of those taken in other tabs. */
export function onThumbnailChange(listener: Listener): () => void {
  listeners.add(listener);
  openChannel();
  return () => {
    listeners.delete(listener);
    closeIdleChannel();
  };
}

export function announceThumbnailChange(projectId: string): void {
  if (!isProjectId(projectId)) return;
  tell(projectId);
  openChannel()?.postMessage(projectId);
  closeIdleChannel();
}
