/*
 * Turns requests from pages into calls on the strip of tabs. Each handler fetches the strip anew
 * through one helper, so a request that comes without an app window fails with an error. Where the
 * sender matters its view is passed along, while tab ids and positions are read from the request's
 * data.
 */
import { MAIN_CHANNELS as C } from "@contracts/channels";
import { DESKTOP_HOME } from "@contracts/tabs";
import { numberOf, recordOf, textOf } from "../../request-data";
import type { DesktopApp, DesktopArea } from "../area";

/** What pages ask of the strip of tabs. */
export function tabsArea({ tabs }: DesktopApp): DesktopArea {
  const present = () => {
    const present = tabs();
    if (!present) throw new Error("No app window");
    return present;
  };
  return {
    handlers: {
      [C.TABS_STATE]: (_, { view }) => present().ready(view),
      [C.TABS_DID_PAINT]: (_, { view }) => present().didPaint(view),
      // The data may be missing altogether; a null or undefined route becomes the home view.
      [C.TABS_CREATE]: (data) =>
        present().create((data as { route?: unknown } | undefined)?.route ?? DESKTOP_HOME),
      // The promise is dropped, so the page gets its answer without waiting for the recorder.
      [C.RECORDER_OPEN]: () => void present().openRecorder(),
      [C.RECORDER_OPEN_PENDING]: (_, { view }) => ({ pending: present().takeRecorderRequest(view) }),
      [C.TABS_ACTIVATE](data) {
        const request = recordOf(data);
        present().activate(numberOf(request, "id"), request.focusTitlebar === true);
      },
      [C.TABS_MOVE](data) {
        const request = recordOf(data);
        present().move(numberOf(request, "id"), numberOf(request, "index"));
      },
      [C.TABS_CLOSE]: (data) => present().close(numberOf(recordOf(data), "id")),
      [C.TABS_UPDATE]: (data, { view }) => present().update(view, recordOf(data)),
      [C.TABS_NAVIGATE]: (data, { view }) => present().navigate(view, recordOf(data).route),
      [C.TABS_LEAVE_RESULT](data, { view }) {
        const answer = recordOf(data);
        present().answerLeave(view, textOf(answer, "requestId"), answer.result);
      },
      [C.TABS_PREPARE_ALL]: () => present().prepareAll(),
    },
  };
}
