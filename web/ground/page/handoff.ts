/**
 * Hands media to a project that another tab has open. Pages of one application share broadcast channels, and a file
 * travels inside a message. Each kind of media has a channel of its own at the tab that receives it.
 */

/** The address of a project that a tab of the desktop application has open. */
export interface HandoffKey {
  /** Who is signed in; empty for nobody. */
  ownerId: string;
  tabId: string;
  projectId: string;
}

export interface HandoffMessage extends HandoffKey {
  /** Names the hand-off that the message belongs to. */
  id: string;
  kind: string;
  [field: string]: unknown;
}

export const stockHandoffChannelName = ({ ownerId, tabId }: HandoffKey): string =>
  `velk-desktop-stock:${ownerId}:${tabId}`;

const OFFER_INTERVAL_MS = 500;
const TIMEOUT_MS = 120_000;
const LONGEST_TITLE = 500;
const LARGEST_IMAGE_BYTES = 100 * 2 ** 20;
const REMEMBERED_IMAGES = 32;
const LONGEST_IMAGE_ID = 80;

export const DESTINATION_CHANGED = "The destination project changed. Please try again.";

/** Takes the messages of one key; whatever else is on the channel is left without an answer. */
export function openHandoffChannel(
  name: string,
  key: HandoffKey,
  longestId: number,
  hear: (message: HandoffMessage) => void,
) {
  const { ownerId, tabId, projectId } = key;
  const channel = new BroadcastChannel(name);
  channel.onmessage = ({ data }: MessageEvent<Partial<HandoffMessage> | null>) => {
    const isOurs =
      data?.ownerId === ownerId &&
      data.tabId === tabId &&
      data.projectId === projectId &&
      typeof data.id === "string" &&
      data.id.length > 0 &&
      data.id.length <= longestId;
    if (isOurs) hear(data as HandoffMessage);
  };
  return {
    post: (id: string, kind: string, fields: Record<string, unknown> = {}) =>
      channel.postMessage({ ...fields, ownerId, tabId, projectId, id, kind }),
    close: () => channel.close(),
  };
}

/**
 * Offers something until the project's tab is ready for it, then sends it once. Resolves with the tab's last word, and
 * rejects with the reason that it gives.
 */
export function handOver(
  channelName: string,
  key: HandoffKey,
  id: string,
  content: Record<string, unknown>,
): Promise<HandoffMessage> {
  return new Promise((resolve, reject) => {
    let isSent = false;
    const finish = (settle: () => void) => {
      clearInterval(offers);
      clearTimeout(patience);
      channel.close();
      settle();
    };
    const post = (kind: string, fields?: Record<string, unknown>) => {
      try {
        channel.post(id, kind, fields);
      } catch (error) {
        finish(() => reject(error));
      }
    };
    const channel = openHandoffChannel(channelName, key, id.length, (message) => {
      if (message.id !== id) return;
      if (message.kind === "ready" && !isSent) {
        isSent = true;
        clearInterval(offers);
        post("file", content);
      } else if (message.kind === "done" && isSent) {
        const { error } = message;
        finish(() => (error ? reject(new Error(String(error))) : resolve(message)));
      }
    });
    const offers = setInterval(() => post("offer"), OFFER_INTERVAL_MS);
    const patience = setTimeout(() => {
      const reason = "The project did not confirm the import. Check its tab before trying again.";
      finish(() => reject(new Error(reason)));
    }, TIMEOUT_MS);
    post("offer");
  });
}

/** Resolves once the picture stands in the project; rejects with a sentence for the person. */
export async function sendImageToProjectTab(key: HandoffKey, file: File, title: string): Promise<void> {
  await handOver(stockHandoffChannelName(key), key, crypto.randomUUID(), { file, title });
}

/** What a receiver keeps of a title. */
export const handedOffTitle = (title: string): string => title.slice(0, LONGEST_TITLE);

/**
 * Takes pictures for the project of this tab, one after another. `accepts` tells whether the tab still takes any; `place`
 * rejects with the sentence that the sender gets. Answers the function that ends it.
 */
export function receiveHandedOffImages(
  key: HandoffKey,
  accepts: () => boolean,
  place: (file: File, title: string) => Promise<void>,
): () => void {
  let isStopped = false;
  /** By hand-off: why the picture could not be added, or null. A message that comes again adds nothing. */
  const outcomes = new Map<string, Promise<string | null>>();
  let last: Promise<unknown> = Promise.resolve();

  async function outcomeOf(file: File, title: string): Promise<string | null> {
    if (isStopped || !accepts()) return DESTINATION_CHANGED;
    try {
      await place(file, handedOffTitle(title));
      return null;
    } catch (error) {
      return (error instanceof Error && error.message) || "Could not add the image to the project";
    }
  }

  const channel = openHandoffChannel(
    stockHandoffChannelName(key),
    key,
    LONGEST_IMAGE_ID,
    async ({ id, kind, file, title }) => {
      if (!accepts()) return;
      if (kind === "offer") channel.post(id, "ready");
      if (kind !== "file") return;
      if (!(file instanceof File) || file.size > LARGEST_IMAGE_BYTES || typeof title !== "string") {
        channel.post(id, "done", { error: "This image could not be transferred." });
        return;
      }
      let outcome = outcomes.get(id);
      if (!outcome) {
        outcome = last.then(() => outcomeOf(file, title));
        last = outcome;
        outcomes.set(id, outcome);
      }
      const error = await outcome;
      if (isStopped) return;
      channel.post(id, "done", error === null ? {} : { error });
      for (const known of [...outcomes.keys()].slice(0, -REMEMBERED_IMAGES)) outcomes.delete(known);
    },
  );
  return () => {
    isStopped = true;
    channel.close();
  };
}
