/*
 * Draws `OrvelDesktopEntry` into the element "root", which must exist.
 */
import { render } from "solid-js/web";
import "@ui/theme/theme.css";
import { OrvelDesktopEntry } from "@orvel/desktop/entry";

render(() => <OrvelDesktopEntry />, document.getElementById("root") as HTMLElement);
