import { prepareTabLeave } from "@engine/page";
import { projectTabLock, whenLetGo } from "@engine/store";
import { Button, EmptyState, Spinner, toast } from "@ui/kit";
import { createSignal, Match, onCleanup, type ParentProps, Switch } from "solid-js";
import { ProblemPage } from "../root/problem-page";

/** The other tab saves first. */
const TAKEOVER_CLAIM_TIMEOUT_MS = 15_000;
const NO_ANSWER = "tab-without-answer";

/** Between the tabs of this browser: one asks for a project, the one that has it may refuse. */
interface TabMessage {
  projectId: string;
  refusal?: string;
}

/**
 * Shows a project in one tab at a time: the one that the person looks at. Another tab would keep an older state of it, and write that over newer
 * work as soon as somebody touched it.
 */
export function InOneTab(props: ParentProps<{ projectId: string }>) {
  // Another project means another page.
  const projectId = props.projectId;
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
        if (!lock && document.visibilityState === "visible" && document.hasFocus()) continueHere();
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

  channel.onmessage = ({ data }: MessageEvent<TabMessage>) => {
    if (data.projectId !== projectId) return;
    if (data.refusal === undefined) {
      if (place() === "here") void handOver();
    } else if (answerTimer !== undefined) {
      stopWaiting();
      setPlace("elsewhere");
      toast("The other tab is busy", { id: NO_ANSWER, description: data.refusal });
    }
  };

  function stopWaiting() {
    clearTimeout(answerTimer);
    answerTimer = undefined;
  }

  function continueHere() {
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

  const onAttention = () => document.visibilityState === "visible" && continueHere();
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
  return (
    <Switch>
      <Match when={place() === "here"}>{props.children}</Match>
      <Match when={place() === "coming"}>
        <EmptyState
          page
          // Mostly the other tab has nothing to save, and nobody needs to read this.
          class="absolute inset-0 animate-appear bg-background [animation-delay:300ms] [animation-fill-mode:backwards]"
          title="Getting your project ready"
        >
          <span class="flex items-center gap-1">
            <Spinner />
            Picking up where the other tab left off.
          </span>
        </EmptyState>
      </Match>
      <Match when={place() === "elsewhere"}>
        <ProblemPage
          title="Open in another tab"
          back="projects"
          action={<Button onClick={continueHere}>Continue here</Button>}
        >
          You are editing this project in another tab. Continue here and this tab picks up where that one left
          off; the other tab pauses.
        </ProblemPage>
      </Match>
    </Switch>
  );
}
