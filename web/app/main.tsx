import { render } from "solid-js/web";
import "@ui/theme/theme.css";
import { CliBridge } from "./automation/cli-bridge";
import { keepPrograms } from "./automation/programs";
import { beginOrvelTab } from "./orvel/begin-tab";
import { AppRoot } from "./root/app";
import { startPageServices } from "./start/start";

beginOrvelTab();
startPageServices();
if (import.meta.env.DEV) {
  new CliBridge(async () => (await import("./automation/router")).cliCallerFor);
  keepPrograms();
}
render(() => <AppRoot />, document.getElementById("root") as HTMLElement);
