import type { JSX } from "solid-js";
import { render } from "solid-js/web";
import { cdp } from "vitest/browser";

/** Shows something in the test page and answers its element and its removal. */
export function show(content: () => JSX.Element) {
  const root = document.createElement("div");
  root.style.padding = "24px";
  document.body.append(root);
  const dispose = render(content, root);
  return Object.assign(root, {
    dispose() {
      dispose();
      root.remove();
    },
  });
}

type Keys = { shift?: boolean; alt?: boolean };
type MouseSession = { send(method: string, params: object): Promise<unknown> };

/** A real mouse, whose presses move the focus and can be captured. Positions are those of the test page. */
export const mouse = {
  async send(type: string, x: number, y: number, buttons = 0, keys: Keys = {}, clickCount = 1) {
    const frame = window.frameElement?.getBoundingClientRect();
    const scale = frame ? frame.width / window.innerWidth : 1;
    await (cdp() as unknown as MouseSession).send("Input.dispatchMouseEvent", {
      type,
      x: (frame?.left ?? 0) + x * scale,
      y: (frame?.top ?? 0) + y * scale,
      button: type === "mouseMoved" && !buttons ? "none" : "left",
      buttons,
      clickCount: type === "mouseMoved" ? 0 : clickCount,
      modifiers: (keys.alt ? 1 : 0) + (keys.shift ? 8 : 0),
    });
  },
  async press(x: number, y: number, keys?: Keys, clickCount = 1) {
    await mouse.send("mouseMoved", x, y, 0, keys);
    await mouse.send("mousePressed", x, y, 1, keys, clickCount);
  },
  drag: (x: number, y: number, keys?: Keys) => mouse.send("mouseMoved", x, y, 1, keys),
  release: (x: number, y: number, keys?: Keys, clickCount = 1) =>
    mouse.send("mouseReleased", x, y, 0, keys, clickCount),
  async click(element: Element) {
    const { x, y } = middleOf(element);
    await mouse.press(x, y);
    await mouse.release(x, y);
  },
};

/** A double press at once: beside other tests a real mouse may be too slow for one. */
export function doublePress(element: Element, { x, y } = middleOf(element)) {
  for (const type of ["pointerdown", "pointerup", "pointerdown", "pointerup"]) {
    element.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX: x, clientY: y, pointerId: 7 }));
  }
}

export function middleOf(element: Element) {
  const box = element.getBoundingClientRect();
  return { x: box.left + box.width / 2, y: box.top + box.height / 2 };
}
