import { projectTabLock, whenLetGo } from "@document/store";
import { prepareTabLeave } from "@ground/page";
import { toast } from "@ui/kit";
import { createSignal, onCleanup } from "solid-js";

/** The other tab saves first. */
const TAKEOVER_CLAIM_TIMEOUT_MS = 15_000;
const NO_ANSWER = "tab-without-answer";

/** Between the tabs of this browser: one asks for a project, the one that has it may refuse. */
interface TabMessage {
  projectId: string;
  refusal?: string;
}

/**
 * Has a project in one tab at a time: the one that the person looks at. Another tab would keep an older state of it, and
 * write that over newer work as soon as somebody touched it.
 */
export function createProjectTabLock(projectId: string) {
  const [place, setPlace] = createSignal<"here" | "elsewhere" | "coming" | null>(null);
  const closing = new AbortController();
  const channel = new BroadcastChannel("velk-project-tab");
  const askerLock = `velk-project-asked-for:${projectId}`;
  let release: (() => void) | undefined;
  let withdrawAsking: (() => void) | undefined;
  let isHandingOver = false;
  let answerTimer: ReturnType<typeof setTimeout> | undefined;

  /** Marks this tab as the one where the person wants to go on; of several the last. */
  function ask() {
    if (withdrawAsking) return;
    const held = new Promise<void>((done) => {
      withdrawAsking = done;
    });
    navigator.locks
      .request(askerLock, { steal: true }, () => held)
      .catch(() => {})
      .finally(() => {
        withdrawAsking = undefined;
      });
  }

  const isWantedElsewhere = async () =>
    !withdrawAsking && !!(await navigator.locks.query()).held?.some(({ name }) => name === askerLock);

  function claim(options: LockOptions) {
    const granted = async (lock: Lock | null) => {
      if (closing.signal.aborted) return;
      // Tabs get it in the order in which they began to wait; the one that the person looks at goes first.
      if (!lock || (await isWantedElsewhere())) {
        setPlace("elsewhere");
        // This tab goes on by itself when the other one is closed.
        claim({ signal: closing.signal });
        if (!lock && document.visibilityState === "visible" && document.hasFocus()) requestHandover();
        return;
      }
      if (closing.signal.aborted) return;
      stopWaiting();
      withdrawAsking?.();
      // It only took its time.
      toast.dismiss(NO_ANSWER);
      setPlace("here");
      return new Promise<void>((done) => {
        release = done;
      });
    };
    navigator.locks.request(projectTabLock(projectId), options, granted).catch(() => {});
  }

  async function letGo() {
    // Whatever stood on the page first starts its last save.
    await Promise.resolve();
    await whenLetGo(projectId);
    release?.();
    release = undefined;
  }

  async function handOver() {
    if (isHandingOver) return;
    isHandingOver = true;
    const answer = await prepareTabLeave("navigate");
    isHandingOver = false;
    if (!answer.ok) {
      channel.postMessage({ projectId, refusal: answer.reason } satisfies TabMessage);
      return;
    }
    setPlace("elsewhere");
    await letGo();
    claim({ signal: closing.signal });
  }

  function answerHandovers({ data }: MessageEvent<TabMessage>) {
    if (data.projectId !== projectId) return;
    if (data.refusal === undefined) {
      if (place() === "here") void handOver();
    } else if (answerTimer !== undefined) {
      stopWaiting();
      setPlace("elsewhere");
      toast("The other tab is busy", { id: NO_ANSWER, description: data.refusal });
    }
  }
  channel.onmessage = answerHandovers;

  function stopWaiting() {
    clearTimeout(answerTimer);
    answerTimer = undefined;
  }

  function requestHandover() {
    if (place() !== "elsewhere") return;
    setPlace("coming");
    ask();
    stopWaiting();
    answerTimer = setTimeout(() => {
      answerTimer = undefined;
      setPlace("elsewhere");
      toast("The other tab doesn’t answer", { id: NO_ANSWER, description: "Close it to go on here." });
    }, TAKEOVER_CLAIM_TIMEOUT_MS);
    channel.postMessage({ projectId } satisfies TabMessage);
  }

  const onAttention = () => document.visibilityState === "visible" && requestHandover();
  addEventListener("focus", onAttention, { signal: closing.signal });
  document.addEventListener("visibilitychange", onAttention, { signal: closing.signal });
  if (navigator.locks) claim({ ifAvailable: true });
  else setPlace("here");
  onCleanup(() => {
    closing.abort();
    withdrawAsking?.();
    stopWaiting();
    channel.close();
    void letGo();
  });
  return {
    /** Where the project is; null until that is known. */
    place,
    requestHandover,
  };
}
