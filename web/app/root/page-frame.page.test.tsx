/*
 * Mounts the page frame in a real hash router and checks where it stands after going forward, back
 * and forward again. The frame is 200 pixels high and its pages grow to 3000, so places up to 2800
 * can be reached.
 */
import "@ui/theme/theme.css";
import { HashRouter, Route, useNavigate } from "@solidjs/router";
import { show } from "@ui/kit/testing";
import { createSignal, onMount, type ParentProps } from "solid-js";
import { expect, onTestFinished, test } from "vitest";
import { PageFrame } from "./page-frame";

test("a new page begins at its top, and one come back to stands where it was left once its list has come", async () => {
  const address = location.href;
  // The browser counts no further.
  while (history.length < 50) history.pushState(null, "");
  // The hash router changes the address of the test page itself, so it is put back.
  onTestFinished(() => history.replaceState(history.state, "", address));
  let go!: (path: string) => void;
  const Shell = (props: ParentProps) => {
    go = useNavigate();
    return (
      <div style={{ height: "200px", display: "flex" }}>
        <PageFrame class="grow">{props.children}</PageFrame>
      </div>
    );
  };
  const List = () => {
    const [height, setHeight] = createSignal("50px");
    // At 50 pixels the list can't scroll at all. The way back to 1200 therefore has to be retried
    // until it has grown.
    onMount(() => setTimeout(() => setHeight("3000px"), 100));
    return <div style={{ height: height() }}>List</div>;
  };
  const shown = show(() => (
    <HashRouter root={Shell}>
      <Route path="/" component={List} />
      <Route path="/project" component={() => <div style={{ height: "3000px" }}>Project</div>} />
    </HashRouter>
  ));
  const frame = shown.querySelector<HTMLElement>(".overflow-y-auto")!;
  await expect.poll(() => frame.scrollHeight).toBe(3000);
  const scrollTo = async (top: number) => {
    // Listens before scrolling, so that the event can't be missed. The frame notes its place on
    // that event, and leaving earlier would lose it.
    const scrolled = new Promise((done) => frame.addEventListener("scroll", done, { once: true }));
    frame.scrollTo(0, top);
    await scrolled;
  };

  await scrollTo(1200);
  go("/project");
  await expect.poll(() => shown.textContent).toBe("Project");
  await expect.poll(() => frame.scrollTop).toBe(0);
  await scrollTo(700);
  history.back();
  await expect.poll(() => shown.textContent).toBe("List");
  await expect.poll(() => frame.scrollTop).toBe(1200);
  // This makes a new history entry, so the 700 left on the earlier visit must not come back.
  go("/project");
  await expect.poll(() => shown.textContent).toBe("Project");
  await expect.poll(() => frame.scrollTop).toBe(0);
  shown.dispose();
});
