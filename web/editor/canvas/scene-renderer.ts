import { provide } from "@ground/basics";
import { sceneRenderer } from "./scene-thumbnail";

provide(sceneRenderer, {
  render: async (world, scene, height, frame) => {
    const { renderStill } = await import("@export/stills");
    const settings = { format: "png", scale: 1, transparent: false, quality: 100 } as const;
    return (await renderStill(world, scene, settings, { resolution: height, frame })).blob;
  },
});
