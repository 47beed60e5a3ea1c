import { type Accessor, onCleanup } from "solid-js";

export const BOARD_NEWS = "velk-orvel-boards";

/** For whoever changes outside of Orvel what it shows of the person. */
export function tellOrvel(personId: string): void {
  const channel = new BroadcastChannel(BOARD_NEWS);
  channel.postMessage(personId);
  channel.close();
}

/** Tells the person's other tabs that something has changed, and hears it from them: when the person looks next. */
export function createTabNews(name: string, viewerId: Accessor<string | undefined>, onNews: () => void) {
  const channel = new BroadcastChannel(name);
  let isWaiting = false;
  const look = () => {
    if (!isWaiting || document.visibilityState !== "visible") return;
    isWaiting = false;
    onNews();
  };
  channel.onmessage = ({ data }) => {
    if (data !== viewerId()) return;
    isWaiting = true;
    look();
  };
  document.addEventListener("visibilitychange", look);
  onCleanup(() => {
    channel.close();
    document.removeEventListener("visibilitychange", look);
  });
  return { tell: () => channel.postMessage(viewerId()) };
}
