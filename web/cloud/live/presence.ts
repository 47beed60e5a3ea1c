import type { PresencePeer, RoomMessage, ViewRect } from "@contracts/live-room";
import { avatarAddress } from "@service/session";
import { createStore, produce, reconcile } from "solid-js/store";

/** Who else has the open project before them. */
export interface PresenceStore {
  me: PresencePeer | null;
  /** All other pages in the room, the person's own ones included, by session. */
  peers: Record<string, PresencePeer>;
  /** Sessions that were in the room before this page. */
  earlier: string[];
  /** When somebody last moved their view. */
  viewedAt: Record<string, number>;
  followedUserId: string | null;
  /** What the followed person sees. */
  followedView: ViewRect | null;
}

const NOBODY: PresenceStore = {
  me: null,
  peers: {},
  earlier: [],
  viewedAt: {},
  followedUserId: null,
  followedView: null,
};

const [store, setStore] = createStore<PresenceStore>(structuredClone(NOBODY));
/** Reactive. */
export const presence: PresenceStore = store;

/** The room can't be reached. Whoever is followed is looked for again once it can. */
export const resetPresence = (): void =>
  setStore(reconcile({ ...structuredClone(NOBODY), followedUserId: store.followedUserId }));

/** Takes in what the room tells of the people in it. */
export function applyPresenceMessage(message: RoomMessage, now = performance.now()): void {
  if (message.t === "welcome") {
    const { you, peers } = message;
    const others = peers.filter(({ sid }) => sid !== you.sid);
    setStore("me", reconcile(you));
    setStore("peers", reconcile(Object.fromEntries(others.map((peer) => [peer.sid, peer]))));
    setStore({ earlier: others.map(({ sid }) => sid), viewedAt: {} });
    return;
  }
  if (message.t === "join") {
    setStore("peers", message.peer.sid, message.peer);
    return;
  }
  if (!("sid" in message) || !store.peers[message.sid]) return;
  const { sid } = message;
  if (message.t === "leave") {
    setStore(
      produce((state) => {
        delete state.peers[sid];
        delete state.viewedAt[sid];
        state.earlier = state.earlier.filter((one) => one !== sid);
      }),
    );
  } else if (message.t === "cursor") setStore("peers", sid, "cursor", message.cursor);
  else if (message.t === "select") setStore("peers", sid, "selection", message.ids);
  else if (message.t === "view") {
    setStore("peers", sid, "view", message.view);
    setStore("viewedAt", sid, now);
  }
}

/** All other pages in the room: the person may work on two devices. Reactive. */
export const allPeers = (): PresencePeer[] => Object.values(store.peers);

/** Pages of other people. Reactive. */
export const otherPeers = (): PresencePeer[] =>
  allPeers().filter(({ userId }) => userId !== store.me?.userId);

/** Whether the person had the project open elsewhere before, and still has. Reactive. */
export const isOpenEarlierElsewhere = (): boolean =>
  store.earlier.some((sid) => store.peers[sid]?.userId === store.me?.userId);

/** Dark enough for white letters, and apart from each other. */
const COLORS = ["#c2410c", "#0f766e", "#6d28d9", "#be185d", "#15803d", "#a21caf", "#b45309", "#475569"];

const placeOf = (userId: string) => {
  let sum = 0;
  for (const letter of userId) sum = (sum * 31 + letter.charCodeAt(0)) >>> 0;
  return sum % COLORS.length;
};

/** The same for one person on everybody's screen, and another one for each of a few people. Reactive. */
export function presenceColor(userId: string): string {
  const people = new Set(Object.values(store.peers).map((peer) => peer.userId));
  if (store.me) people.add(store.me.userId);
  const taken = new Set<number>();
  for (const id of [...people].sort()) {
    let place = placeOf(id);
    while (taken.size < COLORS.length && taken.has(place)) place = (place + 1) % COLORS.length;
    if (id === userId) return COLORS[place]!;
    taken.add(place);
  }
  return COLORS[placeOf(userId)]!;
}

export interface PresenceFace {
  userId: string;
  name: string;
  avatarUrl: string | null;
  color: string;
}

export const presenceName = ({ name }: PresencePeer): string => name.trim() || "Someone";

/** One for each of the others, however many pages they have open. Reactive. */
export function presenceFaces(): PresenceFace[] {
  const faces = new Map<string, PresenceFace>();
  for (const peer of otherPeers()) {
    const { userId, avatarUrl } = peer;
    if (faces.has(userId)) continue;
    faces.set(userId, {
      userId,
      name: presenceName(peer),
      avatarUrl: avatarAddress(avatarUrl),
      color: presenceColor(userId),
    });
  }
  return [...faces.values()];
}

export const followUser = (userId: string | null): void =>
  setStore({ followedUserId: userId, followedView: null });
export const setFollowedView = (view: ViewRect | null): void => setStore("followedView", view);
