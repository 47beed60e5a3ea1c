import type { AiLinkAttach, AiLinkCall, AiLinkReply } from "@contracts/ai-link";
import { MAIN_CHANNELS } from "@contracts/channels";
import { mainBridgeClient } from "@engine/desktop";
import { desktopTabsState } from "@engine/page";
import type { EditorWorld } from "@engine/world/core";
import { createEffect, createMemo, on, onCleanup, untrack } from "solid-js";
import { handleLinkMethod } from "./answer";
import { setLinkState, setReconnectLink } from "./link-state";

/** Another tab has taken the link. */
const TAKEN_CODE = 4000;
const RETRY_MS = 3000;

async function replyTo(world: EditorWorld, { id, method, params }: AiLinkCall): Promise<AiLinkReply> {
  try {
    return { id, result: await handleLinkMethod(world, method, params ?? {}) };
  } catch (error) {
    return { id, error: (error as Error).message };
  }
}

/** Answers calls that come through the desktop process, for the life of the calling owner. */
export function linkByDesktop(world: EditorWorld, onlyChat: () => boolean): void {
  const { projectId } = world;
  const attach = (on: boolean) =>
    void mainBridgeClient.call(MAIN_CHANNELS.AI_LINK_ATTACH, {
      on,
      projectId,
      onlyChat: untrack(onlyChat),
    } satisfies AiLinkAttach);
  onCleanup(
    mainBridgeClient.handle<AiLinkCall>(MAIN_CHANNELS.AI_LINK_CALL, async (call) => {
      void mainBridgeClient.call(MAIN_CHANNELS.AI_LINK_REPLY, await replyTo(world, call));
    }),
  );
  onCleanup(() => attach(false));
  createEffect(on(onlyChat, () => attach(true)));
  // An assistant that names no project gets the tab that offered its own last: that is to be the one in front.
  const isInFront = createMemo(() => desktopTabsState()?.activeId === desktopTabsState()?.ownId);
  createEffect(on(isInFront, (inFront) => inFront && attach(true), { defer: true }));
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
      if (call) send(await replyTo(world, call));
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
