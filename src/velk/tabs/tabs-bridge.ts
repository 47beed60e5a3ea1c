/*
 * Ties each tab channel to one call on the tab manager, which is looked up again for every
 * request, so registration can come before there is a window. Requests about the caller itself
 * take the tab from the sending view and not from the data, while activate, move and close name
 * their tab by id.
 */
import { MAIN_CHANNELS } from "@contracts/channels";
import { DESKTOP_HOME } from "@contracts/tabs";
import type { MainBridge } from "../../main/main-bridge";
import { numberOf, recordOf, textOf } from "../../main/request-data";
import type { DesktopTabs } from "./tabs";

/**
 * Opens the tab manager to its own pages. Nobody else gets an answer on the whole bridge: not a frame inside a
 * tab, not a page that has left the application.
 */
export function registerDesktopTabsBridge(bridge: MainBridge, getTabs: () => DesktopTabs | null): void {
  bridge.setAuthorization(({ view, mainFrame, address }) => {
    const tabs = getTabs();
    // The view's id stays the same when its main frame moves elsewhere, so owning the view is not
    // enough and its address is checked too.
    return mainFrame && !!tabs?.owns(view) && tabs.isAppUrl(address);
  });
  const present = () => {
    const tabs = getTabs();
    if (!tabs) throw new Error("No app window");
    return tabs;
  };
  const C = MAIN_CHANNELS;
  bridge.handle(C.TABS_STATE, (_, { view }) => present().ready(view));
  bridge.handle(C.TABS_DID_PAINT, (_, { view }) => present().didPaint(view));
  // Only a missing or null route means home; create judges all others.
  bridge.handle(C.TABS_CREATE, (data) =>
    present().create((data as { route?: unknown } | undefined)?.route ?? DESKTOP_HOME),
  );
  bridge.handle(C.RECORDER_OPEN, () => void present().openRecorder());
  // Asking also clears the request, so a second ask gets pending false.
  bridge.handle(C.RECORDER_OPEN_PENDING, (_, { view }) => ({ pending: present().takeRecorderRequest(view) }));
  bridge.handle(C.TABS_ACTIVATE, (data) => {
    const request = recordOf(data);
    present().activate(numberOf(request, "id"), request.focusTitlebar === true);
  });
  bridge.handle(C.TABS_MOVE, (data) => {
    const request = recordOf(data);
    present().move(numberOf(request, "id"), numberOf(request, "index"));
  });
  bridge.handle(C.TABS_CLOSE, (data) => present().close(numberOf(recordOf(data), "id")));
  bridge.handle(C.TABS_UPDATE, (data, { view }) => present().update(view, recordOf(data)));
  bridge.handle(C.TABS_NAVIGATE, (data, { view }) => present().navigate(view, recordOf(data).route));
  // The view goes along because an answer counts only from the tab that was asked.
  bridge.handle(C.TABS_LEAVE_RESULT, (data, { view }) => {
    const answer = recordOf(data);
    present().answerLeave(view, textOf(answer, "requestId"), answer.result);
  });
  bridge.handle(C.TABS_PREPARE_ALL, () => present().prepareAll());
}
