import { render } from "solid-js/web";
import "@ui/theme/theme.css";
import { AppRoot } from "./root/app";
import { startPageServices } from "./start/start";

startPageServices();
render(() => <AppRoot />, document.getElementById("root") as HTMLElement);
