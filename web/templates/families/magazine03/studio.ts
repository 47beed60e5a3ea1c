/*
 * Makes the two textures a book needs beside its pictures: a blurred room for reflections and
 * striped page edges. The room is rendered and filtered once, read back into an array, and wrapped
 * in a new texture for each caller. Callers own the textures they get and dispose them; the array
 * stays.
 */
import {
  BackSide,
  BoxGeometry,
  CanvasTexture,
  Color,
  CubeUVReflectionMapping,
  DataTexture,
  HalfFloatType,
  LinearFilter,
  Mesh,
  MeshBasicMaterial,
  PlaneGeometry,
  PMREMGenerator,
  RGBAFormat,
  Scene,
  SRGBColorSpace,
  type Texture,
  type WebGLRenderer,
} from "three";
import { createMulberry32 } from "../../draw/random";

const PANELS: readonly [
  width: number,
  height: number,
  position: [number, number, number],
  brightness: number,
][] = [
  [3, 9, [7, 5, 10], 6],
  [3, 9, [-11, 3, 6], 5],
  [16, 3, [0, 14, 5], 5],
];
const BLUR = 0.18;
/** So blurred, it needs no more pixels. */
const SIDE = 32;

/**
 * Held as plain numbers in main memory, so disposing a texture made from it loses nothing.
 */
let baked: { data: Uint16Array<ArrayBuffer>; width: number; height: number } | null = null;

/** What a glossy cover mirrors: a dark room with three bright panels. Working it out takes long and is done once. */
export function createStudio(renderer: WebGLRenderer): Texture {
  baked ??= bakeStudio(renderer);
  const { data, width, height } = baked;
  const studio = new DataTexture(data, width, height, RGBAFormat, HalfFloatType);
  // Marks the data as already laid out and blurred for reflections, so three does not filter it
  // again.
  studio.mapping = CubeUVReflectionMapping;
  studio.minFilter = studio.magFilter = LinearFilter;
  studio.needsUpdate = true;
  return studio;
}

function bakeStudio(renderer: WebGLRenderer): NonNullable<typeof baked> {
  const room = new Scene();
  const walls = new MeshBasicMaterial({
    color: new Color().setRGB(7 / 255, 8 / 255, 9 / 255),
    side: BackSide,
  });
  // The camera sits inside this box, so its walls are drawn from their back faces. They stand 60
  // from the centre, within the far limit of 100.
  room.add(new Mesh(new BoxGeometry(120, 120, 120), walls));
  for (const [width, height, position, brightness] of PANELS) {
    const light = new MeshBasicMaterial({ color: new Color().setScalar(brightness) });
    const panel = new Mesh(new PlaneGeometry(width, height), light);
    panel.position.set(...position);
    // A plane is visible only from its front, which this turns towards the centre where the room
    // is captured.
    panel.lookAt(0, 0, 0);
    room.add(panel);
  }
  const generator = new PMREMGenerator(renderer);
  const target = generator.fromScene(room, BLUR, 0.1, 100, { size: SIDE });
  const { width, height } = target;
  // Four channels for each pixel, as half floats in 16-bit integers. These can hold the panels'
  // brightness above 1.
  const data = new Uint16Array(4 * width * height);
  // The pixels have to be copied out before the target is disposed.
  renderer.readRenderTargetPixels(target, 0, 0, width, height, data);
  target.dispose();
  generator.dispose();
  for (const { geometry, material } of room.children as Mesh<BoxGeometry, MeshBasicMaterial>[]) {
    geometry.dispose();
    material.dispose();
  }
  return { data, width, height };
}

const PAGES = 128;

/** The edges of many pages, one beside the other. */
export function createPageEdges(): Texture {
  const canvas = new OffscreenCanvas(PAGES, 4);
  const context = canvas.getContext("2d")!;
  // The fixed seed gives the same stripes every time.
  const random = createMulberry32(3);
  for (let x = 0; x < PAGES; x++) {
    // The root favours light pages: lightness runs from 68 to 92, and a random 0.25 already gives
    // 80.
    const light = 68 + 24 * Math.sqrt(random());
    context.fillStyle = `hsl(41 27% ${light}%)`;
    context.fillRect(x, 0, 1, canvas.height);
  }
  const texture = new CanvasTexture(canvas as unknown as HTMLCanvasElement);
  texture.colorSpace = SRGBColorSpace;
  // Keeps the fine stripes sharper when an edge is seen at a slant.
  texture.anisotropy = 8;
  return texture;
}
