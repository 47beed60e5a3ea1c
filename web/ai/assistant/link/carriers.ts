import type { AiLinkCall } from "@contracts/ai-link";
import type { EditorWorld } from "@document/world/core";
import { desktopTabsState } from "@ground/page";
import { createEffect, createMemo, on, onCleanup, untrack } from "solid-js";
import { handleLinkMethod } from "./answer";
import { setLinkState, setReconnectLink } from "./link-state";
import { type LinkOffer, offerToAssistants, replyFrom } from "./offers";

/** Another tab has taken the link. */
const TAKEN_CODE = 4000;
const RETRY_MS = 3000;

const answerFrom = (world: EditorWorld): Pick<LinkOffer, "answer"> => ({
  answer: (method, params) => handleLinkMethod(world, method, params),
});

/** Answers calls that come through the desktop process, for the life of the calling owner. */
export function linkByDesktop(world: EditorWorld, onlyChat: () => boolean): void {
  const { renew, withdraw } = offerToAssistants({
    projectId: world.projectId,
    onlyChat: () => untrack(onlyChat),
    ...answerFrom(world),
  });
  onCleanup(withdraw);
  createEffect(on(onlyChat, renew, { defer: true }));
  // An assistant that names no project gets the tab that offered its own last: that is to be the one in front.
  const isInFront = createMemo(() => desktopTabsState()?.activeId === desktopTabsState()?.ownId);
  createEffect(on(isInFront, (inFront) => inFront && renew(), { defer: true }));
}

/** Answers calls that come through the relay, for the life of the calling effect. */
export function linkByRelay(world: EditorWorld, relay: string, secret: string): void {
  const address = `${relay.replace(/^http/, "ws")}/app/${secret}`;
  let socket: WebSocket | null = null;
  let retry: ReturnType<typeof setTimeout> | undefined;
  let isOver = false;

  function connect() {
    clearTimeout(retry);
    if (socket) return;
    setLinkState("waiting");
    const own = new WebSocket(address);
    socket = own;
    const send = (message: object) =>
      socket?.readyState === WebSocket.OPEN && socket.send(JSON.stringify(message));
    own.onopen = () => {
      setLinkState("connected");
      send({ hello: { projectId: world.projectId } });
    };
    own.onmessage = async ({ data }) => {
      let call: AiLinkCall | null;
      try {
        call = JSON.parse(data);
      } catch {
        return;
      }
      if (call) send(await replyFrom(answerFrom(world), call));
    };
    own.onerror = () => own.close();
    own.onclose = ({ code }) => {
      socket = null;
      if (isOver) return;
      if (code === TAKEN_CODE) return void setLinkState("taken");
      setLinkState("waiting");
      retry = setTimeout(connect, RETRY_MS);
    };
  }

  connect();
  setReconnectLink(() => connect);
  onCleanup(() => {
    isOver = true;
    clearTimeout(retry);
    setReconnectLink(null);
    socket?.close();
  });
}
