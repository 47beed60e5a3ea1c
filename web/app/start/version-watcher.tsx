import { isOtherBuildThere, prepareTabLeave } from "@ground/page";
import { BUILD } from "@ground/settings";
import { toast } from "@ui/kit";
import { onCleanup, onMount } from "solid-js";
import { NoticeCard } from "../root/notice-card";

const CHECK_EVERY_MS = 300_000;
const REST_MS = 60_000;
const NOTICE = "velk-new-version";

let suppressor: (() => boolean) | null = null;
/** While the test holds, nothing interrupts the person with an update. */
export const setUpdateToastSuppressor = (test: () => boolean): void => void (suppressor = test);
export function clearUpdateToastSuppressor(test: () => boolean): void {
  if (suppressor === test) suppressor = null;
}

export interface DeployedBuild {
  sha?: string;
  time?: string;
}

/** Commits tell builds apart; times only count where one of them isn't known. */
export function isNewerBuild(deployed: DeployedBuild, own: { commit: string; time: string | null }): boolean {
  const known = (sha: string | undefined) => !!sha && sha !== "unknown";
  if (known(own.commit) && known(deployed.sha)) return deployed.sha !== own.commit;
  return !!deployed.time && own.time !== null && deployed.time !== own.time;
}

/** A build that doesn't know itself, as on a developer's machine, has nothing to compare. */
const isKnownBuild = BUILD.commit !== "unknown" || BUILD.time !== null;

/**
 * Offers to load the page again once a newer build is out. One that nobody looks at does so by itself, as soon as nothing in
 * it is unsaved.
 */
export function VersionWatcher(props: { reload?: () => void }) {
  const reload = props.reload ?? (() => location.reload());
  let isStopped = false;
  let isShown = false;
  let isNewer = false;
  let wantsLater = false;
  let checkedAt = 0;
  /** Templates ask again and again for what they lack: each time that the service is away is told once. */
  let isToldAway = false;

  function show(force = false) {
    if (isShown || isStopped || (wantsLater && !force) || suppressor?.()) return;
    isShown = true;
    toast.custom(
      () => (
        <NoticeCard
          icon="rerun"
          title="A new version is available"
          text="Parts of the editor may stop working until you refresh."
          action="Refresh"
          onAction={reload}
          onLater={() => {
            wantsLater = true;
            isShown = false;
            toast.dismiss(NOTICE);
          }}
        />
      ),
      { id: NOTICE, duration: Number.POSITIVE_INFINITY, closeButton: false },
    );
  }

  async function check() {
    if (isStopped) return;
    checkedAt = Date.now();
    if (!isNewer && isKnownBuild) {
      try {
        const answer = await fetch(`/version.json?t=${Date.now()}`, { cache: "no-store" });
        if (!answer.ok) return;
        isToldAway = false;
        isNewer = isNewerBuild(await answer.json(), BUILD);
      } catch {
        // Not reachable, or not a version file: the next check asks again.
      }
    }
    if (isNewer) show();
    if (isNewer) await reloadUnseen();
  }

  async function reloadUnseen() {
    // Whoever comes back to an open dialog goes on with it.
    const isInUse = () =>
      document.visibilityState === "visible" ||
      suppressor?.() ||
      document.querySelector("[role=dialog], [role=alertdialog]") !== null;
    if (isInUse() || !(await prepareTabLeave("close")).ok || isInUse() || isStopped) return;
    reload();
  }

  onMount(() => {
    const timer = setInterval(check, CHECK_EVERY_MS);
    const onReturn = () => {
      if (document.visibilityState === "visible" && Date.now() - checkedAt >= REST_MS) void check();
    };
    const onMissingModule = async () => {
      const id = "velk-missing-part";
      if (!navigator.onLine) {
        toast.info("You’re offline", {
          id,
          description: "This part of Velk needs a connection to open.",
        });
        return;
      }
      // Only another build lacks it for good. Else the service is away, as when it starts anew.
      const isOther = await isOtherBuildThere().catch(() => null);
      if (isOther) {
        isNewer = true;
        show(true);
      } else if (isOther === null && !isToldAway) {
        toast.info("Velk can’t be reached just now", {
          id,
          description: "What isn’t loaded yet opens once it’s back.",
        });
      }
      isToldAway = isOther === null;
    };
    document.addEventListener("visibilitychange", onReturn);
    addEventListener("focus", onReturn);
    addEventListener("vite:preloadError", onMissingModule);
    onCleanup(() => {
      isStopped = true;
      clearInterval(timer);
      document.removeEventListener("visibilitychange", onReturn);
      removeEventListener("focus", onReturn);
      removeEventListener("vite:preloadError", onMissingModule);
      toast.dismiss(NOTICE);
    });
  });
  return null;
}
