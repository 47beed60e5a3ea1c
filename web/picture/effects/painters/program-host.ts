import { notePictureChange } from "@document/world/core";
import type { DrawContext } from "@picture/paint";
import type { ShaderHost } from "./effect-painter";
import type { WgslShaderPainter } from "./wgsl-painter";

const KEPT_KEY = "velk.shader-programs";
const MOST_KEPT = 500;

function readKept(): string[] {
  try {
    const kept = JSON.parse(localStorage.getItem(KEPT_KEY) ?? "[]");
    return Array.isArray(kept) ? kept : [];
  } catch {
    return [];
  }
}

const admitted = new Set(readKept());

/**
 * Lets a text fill shapes on this device, now and later. Whoever runs programs here calls it for what these set; a text
 * that only a document brings never runs.
 */
export function admitShaderProgram(code: string): void {
  if (!code || admitted.has(code)) return;
  admitted.add(code);
  try {
    localStorage.setItem(KEPT_KEY, JSON.stringify([...admitted].slice(-MOST_KEPT)));
  } catch {
    // Without room it runs until the page is closed.
  }
}

/** Fails with the errors in a text that can't run here. Without WebGPU nobody knows. */
export async function checkShaderProgram(code: string): Promise<void> {
  const { WgslShaderPainter } = await import("./wgsl-painter");
  (await WgslShaderPainter.create(code))?.dispose();
}

export const isAdmittedProgram = (code: string): boolean => admitted.has(code);

/** Runs a program once WebGPU and its compiler are there. Until then, and when it fails, the fill below shows. */
export class ShaderProgramHost implements ShaderHost {
  private painter: WgslShaderPainter | null = null;
  private loading: Promise<void> | null = null;
  private isDisposed = false;

  constructor(readonly code: string) {
    this.load();
  }

  private load(): void {
    this.painter = null;
    const create = async () => {
      const { WgslShaderPainter } = await import("./wgsl-painter");
      const painter = await WgslShaderPainter.create(this.code);
      if (this.isDisposed) painter?.dispose();
      else this.painter = painter;
      notePictureChange();
    };
    this.loading = create()
      .catch((error) => console.error("[shader-paint]", error))
      .finally(() => {
        this.loading = null;
      });
  }

  whenReady = (): Promise<unknown> | null => this.loading;

  get ready(): boolean {
    if (this.painter?.isLost) this.load();
    return this.painter !== null;
  }

  draw(
    ctx: DrawContext,
    ...drawing: Parameters<ShaderHost["draw"]> extends [unknown, ...infer Rest] ? Rest : never
  ) {
    this.painter?.draw(ctx, ...drawing);
  }

  dispose(): void {
    this.isDisposed = true;
    this.painter?.dispose();
    this.painter = null;
  }
}
