/*
 * Starts the application in the browser: what the tab and the page need is set going first, then
 * the interface is rendered into the `root` element.
 */
import { render } from "solid-js/web";
import "@ui/theme/theme.css";
import { AppRoot } from "./app";
import { CliBridge } from "./automation/cli-bridge";
import { keepPrograms } from "./automation/programs";
import { beginOrvelTab } from "./orvel/begin-tab";
import { startPageServices } from "./start-up";

beginOrvelTab();
startPageServices();
if (import.meta.env.DEV) {
  new CliBridge(async () => (await import("./automation/router")).cliCallerFor);
  keepPrograms();
}
render(() => <AppRoot />, document.getElementById("root") as HTMLElement);
