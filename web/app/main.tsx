import { render } from "solid-js/web";
import "./page.css";
import { App } from "./root/app";

render(() => <App />, document.getElementById("root") as HTMLElement);
