import type { PerformancePanel } from "@document/loop";

export interface FrameMeter extends PerformancePanel {
  readonly element: HTMLElement;
}

const WIDTH = 80;
const HEIGHT = 44;
const LABEL_HEIGHT = 14;
/** The height of the graph. */
const MOST_FPS = 120;
const UPDATE_MS = 1000;

/** Counts the frames of each second and draws their curve. */
export function createFrameMeter(): FrameMeter {
  const canvas = document.createElement("canvas");
  const density = Math.ceil(devicePixelRatio);
  canvas.width = WIDTH * density;
  canvas.height = HEIGHT * density;
  canvas.style.cssText = `position:absolute;top:12px;right:12px;z-index:100;width:${WIDTH}px;height:${HEIGHT}px;border-radius:3px;pointer-events:none`;
  const context = canvas.getContext("2d");
  context?.scale(density, density);
  const counts: number[] = [];
  let frames = 0;
  let since = performance.now();

  function draw() {
    if (!context) return;
    context.clearRect(0, 0, WIDTH, HEIGHT);
    context.fillStyle = "rgba(0,0,0,0.65)";
    context.fillRect(0, 0, WIDTH, HEIGHT);
    context.fillStyle = "#8fd3ff";
    context.font = "10px ui-monospace, Menlo, monospace";
    context.fillText(`${counts.at(-1) ?? "–"} FPS`, 4, 10);
    const room = HEIGHT - LABEL_HEIGHT;
    counts.forEach((count, at) => {
      const height = (Math.min(count, MOST_FPS) / MOST_FPS) * room;
      context.fillRect(WIDTH - 2 * (counts.length - at), HEIGHT - height, 1, height);
    });
  }
  draw();

  return {
    element: canvas,
    begin() {},
    end() {
      frames++;
      const now = performance.now();
      if (now - since < UPDATE_MS) return;
      counts.push(Math.round((frames * 1000) / (now - since)));
      if (counts.length > WIDTH / 2) counts.shift();
      frames = 0;
      since = now;
      draw();
    },
  };
}
