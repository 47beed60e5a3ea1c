import { type EditorWorld, queryEntities } from "@document/world/core";
import { createLayerCanvas } from "@ground/page";
import { canvasScaleOf, type PaintHost } from "@picture/paint";

/**
 * Keeps what templates and devices draw: a scene in 3D may take half a second, and is the same however often the layers
 * around it are looked at. To be called before each drawing; `moment` tells which one is drawn.
 */
export function createStills(world: EditorWorld, moment: () => number | null) {
  const kept = new WeakSet<PaintHost>();
  let version = 0;

  function keep(host: PaintHost): void {
    kept.add(host);
    const draw = host.draw.bind(host);
    let known: { key: string; canvas: OffscreenCanvas } | undefined;
    host.draw = (ctx, width, height) => {
      const scale = canvasScaleOf(ctx);
      const key = [version, moment(), width, height, scale].join(" ");
      if (known?.key !== key) {
        const canvas = createLayerCanvas(Math.ceil(width * scale), Math.ceil(height * scale));
        const context = canvas.getContext("2d")!;
        context.scale(scale, scale);
        draw(context, width, height);
        known = { key, canvas };
      }
      ctx.drawImage(known.canvas, 0, 0, known.canvas.width / scale, known.canvas.height / scale);
    };
  }

  return {
    /** What they draw may have changed. */
    forget(): void {
      version++;
    },
    watch(): void {
      const { SurfaceHost } = world.components;
      for (const fill of queryEntities(world, [SurfaceHost])) {
        const host = SurfaceHost[fill] as PaintHost | undefined;
        // One that reaches beyond its layer has no size to be kept in.
        if (host && !host.isOverlay && !host.isOnlyOne && !kept.has(host)) keep(host);
      }
    },
  };
}
