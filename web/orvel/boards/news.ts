import { type Accessor, onCleanup } from "solid-js";

export const BOARD_NEWS = "velk-orvel-boards";

function tellOnce(name: string, personId: string | undefined): void {
  const channel = new BroadcastChannel(name);
  channel.postMessage(personId);
  channel.close();
}

/** For whoever changes outside of Orvel what it shows of the person. */
export const tellOrvel = (personId: string): void => tellOnce(BOARD_NEWS, personId);

/** Tells the person's other tabs that something has changed, and hears it from them: when the person looks next. */
export function createTabNews(name: string, viewerId: Accessor<string | undefined>, onNews: () => void) {
  const channel = new BroadcastChannel(name);
  let isWaiting = false;
  let isClosed = false;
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
    isClosed = true;
    document.removeEventListener("visibilitychange", look);
  });
  return {
    /** An answer may come when the page is gone. */
    tell: () => (isClosed ? tellOnce(name, viewerId()) : channel.postMessage(viewerId())),
  };
}
