import "../theme/theme.css";
import { createSignal } from "solid-js";
import { afterEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { mouse, show } from "../kit/testing";
import { ColorField } from "./color-field";
import { ColorPicker } from "./color-picker";

let shown: ReturnType<typeof show> | undefined;
afterEach(() => shown?.dispose());

function picker(start: number) {
  const [color, setColor] = createSignal(start);
  const [opacity, setOpacity] = createSignal(1);
  const steps: string[] = [];
  shown = show(() => (
    <div style={{ width: "240px" }}>
      <ColorPicker
        color={color()}
        opacity={opacity()}
        documentColors={[]}
        onColorChange={setColor}
        onOpacityChange={setOpacity}
        onBeginChange={(label) => steps.push(label)}
        onEndChange={() => steps.push("end")}
      />
    </div>
  ));
  const [area, hue, alpha] = shown.querySelectorAll<HTMLElement>('[role="slider"]');
  const drag = async (element: HTMLElement, from: [number, number], to: [number, number]) => {
    const { left, top, width, height } = element.getBoundingClientRect();
    const at = ([x, y]: [number, number]) => [left + x * width, top + y * height] as const;
    await mouse.press(...at(from));
    await mouse.drag(...at(to));
    await mouse.release(...at(to));
  };
  return { area, hue, alpha, drag, color, setColor, opacity, steps };
}

test("dragging keeps the hue where the colour has none", async () => {
  const { area, hue, drag, color, steps } = picker(0x0000ff);
  expect(hue.getAttribute("aria-valuetext")).toBe("240°");
  await drag(area, [0.9, 0.1], [0, 0.5]);
  expect(color() & 0xff).toBe(color() >> 16);
  await drag(area, [0.1, 0.9], [0.5, 1]);
  expect(color()).toBe(0);
  await drag(area, [0.5, 0.5], [1, 0]);
  expect(color()).toBe(0x0000ff);
  expect(steps).toEqual(Array(3).fill(["Update saturation", "end"]).flat());
});

test("a grey from outside keeps the hue, another colour brings its own", async () => {
  const { hue, setColor } = picker(0x0000ff);
  setColor(0xffffff);
  expect(hue.getAttribute("aria-valuetext")).toBe("240°");
  setColor(0x00ff00);
  expect(hue.getAttribute("aria-valuetext")).toBe("120°");
});

test("the strips set hue and opacity, by mouse and by keyboard", async () => {
  const { hue, alpha, drag, color, opacity, steps } = picker(0xff0000);
  await drag(hue, [0.1, 0.5], [1 / 3, 0.5]);
  expect(color()).toBe(0x00ff00);
  await drag(alpha, [0.9, 0.5], [0.25, 0.5]);
  expect(opacity()).toBe(0.25);
  alpha.focus();
  await userEvent.keyboard("{ArrowRight}{Shift>}{ArrowRight}{/Shift}");
  expect(opacity()).toBe(0.36);
  expect(steps.slice(0, 4)).toEqual(["Update hue", "end", "Update opacity", "end"]);
});

test("typed values count with Enter, in each notation", async () => {
  const { color } = picker(0x112233);
  const input = (name: string) => shown!.querySelector<HTMLInputElement>(`input[aria-label="${name}"]`)!;
  const type = async (name: string, keys: string) => {
    input(name).focus();
    await userEvent.keyboard(keys);
  };
  const notation = async (name: string) => {
    shown!.querySelector<HTMLElement>('button[aria-label="Notation"]')!.focus();
    await userEvent.keyboard("{Enter}");
    const option = await vi.waitFor(() => {
      const found = [...document.querySelectorAll('[role="option"]')].find((one) => one.textContent === name);
      expect(found).toBeTruthy();
      return found!;
    });
    await mouse.click(option);
    await vi.waitFor(() => expect(document.querySelector('[role="option"]')).toBeNull());
  };
  await type("Hex", "red{Enter}");
  expect(color()).toBe(0xff0000);
  await type("Hex", "fff{Escape}");
  expect([color(), input("Hex").value]).toEqual([0xff0000, "FF0000"]);
  await notation("RGB");
  await type("Green", "300");
  expect(color()).toBe(0xff0000);
  await userEvent.keyboard("{Enter}");
  expect(color()).toBe(0xffff00);
  await notation("HSL");
  await type("Hue", "240{Enter}");
  expect(color()).toBe(0x0000ff);
});

test("a colour field opens one picker at a time, and ends no drag that has not begun", async () => {
  const calls: unknown[] = [];
  shown = show(() => (
    <div style={{ width: "260px", "margin-left": "600px" }}>
      {["Fill", "Stroke"].map((label) => (
        <ColorField
          label={label}
          value="none"
          onChange={(color) => calls.push(color)}
          onDragStart={() => calls.push("start")}
          onDragEnd={() => calls.push("end")}
        />
      ))}
    </div>
  ));
  const panels = () =>
    [...document.querySelectorAll('[data-slot="floating-inspector-title"]')].map(
      (title) => title.textContent,
    );
  const [fill, stroke] = shown.querySelectorAll<HTMLElement>('button[aria-label="Edit color"]');
  await mouse.click(fill);
  expect(panels()).toEqual(["Fill"]);
  await mouse.click(stroke);
  await vi.waitFor(() => expect(panels()).toEqual(["Stroke"]));
  expect(calls).toEqual([]);
  const panel = document.querySelector<HTMLElement>('[data-slot="floating-inspector"]')!;
  const anchor = stroke.closest("div")!.parentElement!.parentElement!.getBoundingClientRect();
  expect(panel.getBoundingClientRect().right).toBeCloseTo(anchor.left - 8);

  const header = panel.querySelector('[data-slot="floating-inspector-header"]')!.getBoundingClientRect();
  await mouse.press(header.left + 20, header.top + 20);
  await mouse.drag(-500, header.top + 60);
  await mouse.release(-500, header.top + 60);
  expect(panel.getBoundingClientRect().left).toBe(8);

  panel.querySelector<HTMLInputElement>('input[aria-label="Hex"]')!.focus();
  await userEvent.keyboard("{Escape}");
  expect(panels()).toEqual(["Stroke"]);
  await userEvent.keyboard("{Escape}");
  expect(panels()).toEqual([]);
  await vi.waitFor(() => expect(document.activeElement).toBe(stroke));
});
