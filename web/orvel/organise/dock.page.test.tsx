/*
 * Renders the chat's place in a real layout and follows the rectangles that it reports. The first
 * test listens to the posted messages while a dialog comes, moves away and the page goes; the
 * second calls trackDockRect directly and scrolls. Expectations poll where reports come through
 * messages or animation frames.
 */
import "@ui/theme/theme.css";
import type { DockRect } from "@contracts/orvel-organise";
import { show } from "@ui/kit/testing";
import { createSignal, Show } from "solid-js";
import { expect, it, vi } from "vitest";
import { OrganiseChatDock, trackDockRect } from "./dock";

it("keeps a place for the chat, but for dialogs that reach into it", async () => {
  vi.stubGlobal("velkOrvelDesktop", { organiseEnabled: true, organiseDock: true });
  const told: (DockRect | null)[] = [];
  const hear = ({ data }: MessageEvent) => data.message?.kind === "dock" && told.push(data.message.rect);
  addEventListener("message", hear);
  const [left, setLeft] = createSignal<number>();
  const page = show(() => (
    <>
      <div style={{ position: "fixed", left: "10px", top: "-20px", width: "200px", height: "100px" }}>
        <OrganiseChatDock />
      </div>
      <Show when={left()} keyed>
        {(at) => (
          <div
            role="dialog"
            style={{ position: "fixed", left: `${at}px`, top: "0", width: "50px", height: "50px" }}
          />
        )}
      </Show>
    </>
  ));
  // The box starts 20 pixels above the window, so of its 100 pixels in height 80 are seen, from y
  // 0.
  const place = { x: 10, y: 0, width: 200, height: 80 };
  await expect.poll(() => told.at(-1)).toEqual(place);
  // The place spans x from 10 to 210: a dialog at 205 reaches into it, one at 215 doesn't.
  setLeft(205);
  await expect.poll(() => told.at(-1)).toBeNull();
  setLeft(215);
  await expect.poll(() => told.at(-1)).toEqual(place);
  page.dispose();
  await expect.poll(() => told.at(-1)).toBeNull();
  removeEventListener("message", hear);
  vi.unstubAllGlobals();
});

it("tells where the chat's place is seen, once a change, until it has gone", async () => {
  const told: (DockRect | null)[] = [];
  const Place = () => {
    let place!: HTMLDivElement;
    trackDockRect(
      () => place,
      (rect) => told.push(rect),
    );
    return <div ref={place} style={{ position: "absolute", top: "40px", width: "90px", height: "200px" }} />;
  };
  const scroller = show(() => (
    <div style={{ position: "fixed", inset: "0", overflow: "auto" }}>
      <div style={{ height: "3000px" }}>
        <Place />
      </div>
    </div>
  ));
  await expect.poll(() => told).toMatchObject([{ y: 40, width: 90, height: 200 }]);
  // The top moves from 40 to -100 and the bottom from 240 to 100, which leaves 100 pixels in view.
  scroller.firstElementChild!.scrollTop = 140;
  await expect.poll(() => told.slice(1)).toMatchObject([{ y: 0, width: 90, height: 100 }]);
  scroller.dispose();
  // No polling here: the null is reported during disposal itself. The exact list also shows that
  // nothing was reported twice.
  expect(told.slice(2)).toEqual([null]);
});
