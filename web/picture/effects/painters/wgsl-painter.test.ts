/*
 * Tests the WGSL painter in a real Chromium, since it needs WebGPU and canvases. A Vite server
 * hands the page the module's source, and a script in the page puts its exports on a global, where
 * the draw helper picks them up. Server, page and global have to be ready in that order before a
 * test can draw.
 */
import { type Browser, chromium, type Page } from "playwright-core";
import { createServer, type ViteDevServer } from "vite";
import { afterAll, beforeAll, expect, test } from "vitest";
import { browserArguments, findChromium } from "../../../../scripts/chromium.mjs";
import { roomAliases } from "../../../../vite.shared.mjs";

// Only with these switches does a browser without a graphics card put WebGPU's pictures on a canvas.
const args = [
  ...browserArguments.filter((argument) => argument !== "--disable-gpu-compositing"),
  "--enable-features=Vulkan",
  "--use-vulkan=swiftshader",
];

let server: ViteDevServer;
let browser: Browser;
let page: Page;

beforeAll(async () => {
  server = await createServer({
    configFile: false,
    logLevel: "error",
    cacheDir: "node_modules/.cache/wgsl",
    resolve: { alias: roomAliases },
    optimizeDeps: { include: ["typegpu"] },
    server: { port: 0, host: "127.0.0.1", hmr: false, watch: null },
  });
  await server.listen();
  // Port 0 lets the system choose a free port, so the real one is known only after listening.
  const address = server.httpServer!.address() as { port: number };
  browser = await chromium.launch({ executablePath: findChromium(), args });
  page = await browser.newPage();
  await page.goto(`http://127.0.0.1:${address.port}/bench/page.html`);
  await page.addScriptTag({
    type: "module",
    content: `import * as module from "/web/picture/effects/painters/wgsl-painter.ts"; globalThis.wgsl = module;`,
  });
  await page.waitForFunction("globalThis.wgsl");
}, 120_000);

afterAll(async () => {
  // Either may be unset when the setup failed halfway.
  await browser?.close();
  await server?.close();
});

/** The colours of a 4 by 2 picture drawn by a program, over a red one in the right half. */
const draw = (code: string, uniforms: Record<string, unknown>) =>
  page.evaluate(
    async ([code, uniforms]) => {
      // This function runs inside the page and sees nothing of the test's scope, so code and
      // uniforms are passed in as arguments. Errors come back as text that the tests can match.
      const { WgslShaderPainter } = (globalThis as unknown as { wgsl: typeof import("./wgsl-painter") }).wgsl;
      try {
        const painter = await WgslShaderPainter.create(code);
        if (!painter) return "no WebGPU";
        const source = new OffscreenCanvas(8, 8);
        const red = source.getContext("2d")!;
        red.fillStyle = "red";
        red.fillRect(0, 0, 8, 8);
        const context = new OffscreenCanvas(4, 2).getContext("2d")!;
        // The source lies at x 2 with a width of 2, so columns 0 and 1 have nothing below them.
        painter.draw(context, 4, 2, source, 8, 8, [2, 0, 2, 2], 1.5, uniforms);
        const { data } = context.getImageData(0, 0, 4, 1);
        painter.dispose();
        return [...data].join();
      } catch (error) {
        return String(error);
      }
    },
    [code, uniforms] as const,
  );

test("a program reads its uniforms, the time and the picture below, where that lies", async () => {
  const code = `@group(1) @binding(0) var<uniform> tint: vec4f;
@binding(3) @group(1) var<uniform> amount: f32;
@fragment fn main(@location(0) uv: vec2f) -> @location(0) vec4f {
  let below = sampleSource(uv);
  return select(vec4f(tint.rgb * amount * globals.time / 1.5, 1.0), below, below.a > 0.0);
}`;
  // Time 1.5 divided by 1.5 and amount 1 leave the tint as it is: 0, 255, 128 twice, then two red
  // dots from the source.
  expect(await draw(code, { tint: "#00ff80", amount: 1 })).toBe(
    "0,255,128,255,0,255,128,255,255,0,0,255,255,0,0,255",
  );
});

test("errors tell the line of the program itself", async () => {
  expect(await draw("@fragment fn main() -> nonsense {}", {})).toMatch(/WGSL compile failed:\n1:\d+ /);
});
