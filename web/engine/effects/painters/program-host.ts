import type { DrawContext } from "@engine/render/paint";
import { notePictureChange } from "@engine/world/core";
import type { ShaderHost } from "./effect-painter";
import type { WgslShaderPainter } from "./wgsl-painter";

const admitted = new Set<string>();

/**
 * Lets a program fill shapes in this page. Templates of the application call it for their own; a text that only a
 * document brings never runs.
 */
export const admitShaderProgram = (code: string): void => void admitted.add(code);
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
