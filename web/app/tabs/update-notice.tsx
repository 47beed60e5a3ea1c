/*
 * Keeps one lasting toast on screen while the desktop process reports an update that has a version
 * and hasn't been dismissed. State comes in two ways, from a subscription to changes and from a
 * single question at mount, and both end in show, which puts the toast up or takes it down. The
 * banner's buttons only send requests back over the bridge, and their failures are ignored.
 */
import { type AppUpdateState, updateVersionLabel } from "@contracts/app-update";
import { MAIN_CHANNELS } from "@contracts/channels";
import { mainBridgeClient } from "@ground/desktop";
import { APP_IDENTITY } from "@ground/settings";
import { toast } from "@ui/kit";
import { onCleanup, onMount } from "solid-js";
import { NoticeCard } from "../root/notice-card";

const NOTICE = "velk-app-update";
const ask = (channel: typeof MAIN_CHANNELS.APP_UPDATE_LATER | typeof MAIN_CHANNELS.APP_UPDATE_RESTART) =>
  void mainBridgeClient.call(channel).catch(() => {});

/** Offers a restart once an update of the desktop application has been downloaded. */
export function UpdateNotice() {
  let isShown = false;
  const hide = () => {
    // Several paths lead here, so the flag makes a repeated call harmless.
    if (isShown) toast.dismiss(NOTICE);
    isShown = false;
  };
  function show(state: AppUpdateState | undefined) {
    const version = state?.version ? updateVersionLabel(state.version) : "";
    if (!version || state?.dismissed) return hide();
    // A further report leaves the open toast as it is, including the version it was opened with.
    if (isShown) return;
    isShown = true;
    toast.custom(
      () => (
        <UpdateBanner
          version={version}
          onLater={() => {
            hide();
            ask(MAIN_CHANNELS.APP_UPDATE_LATER);
          }}
          onRestart={() => ask(MAIN_CHANNELS.APP_UPDATE_RESTART)}
        />
      ),
      { id: NOTICE, duration: Number.POSITIVE_INFINITY, closeButton: false },
    );
  }
  onMount(() => {
    // Subscribing before asking keeps a change from slipping by while the question is under way.
    onCleanup(mainBridgeClient.handle(MAIN_CHANNELS.APP_UPDATE_CHANGED, show));
    mainBridgeClient.call(MAIN_CHANNELS.APP_UPDATE_STATE).then(show, () => {});
  });
  // The component itself renders nothing, so unmounting wouldn't remove the toast.
  onCleanup(hide);
  return null;
}

export function UpdateBanner(props: { version: string; onLater: () => void; onRestart: () => void }) {
  const { name } = APP_IDENTITY;
  return (
    <NoticeCard
      icon="download"
      title={`${name} ${props.version} is ready`}
      text={`Restart ${name} to use the new version.`}
      onLater={props.onLater}
      action="Restart"
      onAction={props.onRestart}
    />
  );
}
