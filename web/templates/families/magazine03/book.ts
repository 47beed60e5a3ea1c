/*
 * Draws a book as one textured box with three. Each draw reads the parameters, places the camera
 * and turns and scales the box; inside renderInto it then picks materials, sets the light, assigns
 * textures and renders. That order matters, because light and show depend on the finish and the
 * materials that dress has put on. The view keeps its box and textures between frames, and on
 * release passes its materials to a pool shared by later views.
 */
import {
  BoxGeometry,
  DirectionalLight,
  HemisphereLight,
  MathUtils,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  PerspectiveCamera,
  Scene,
  SRGBColorSpace,
  type Texture,
  Vector3,
  type WebGLRenderer,
} from "three";
import type { PictureSize, TemplateFrame } from "../../draw/cards";
import { coverCropRect } from "../../draw/paint";
import { AXES, aimCamera, axisAngleQuaternion, focalDistance, tiltOf } from "../../scenes/cards/camera";
import { signOf, turnedDegrees } from "../../scenes/cards/motion";
import { MiddlePlane } from "../../scenes/middle";
import type { SceneView } from "../../scenes/painter";
import { rendererLife, renderInto } from "../../scenes/renderer";
import { SlotTextures } from "../../scenes/textures";
import { type Book, readBook } from "./family";
import { createPageEdges, createStudio } from "./studio";

/** The sides of the book, as a box has them. */
const Side = { FORE_EDGE: 0, SPINE: 1, TOP: 2, BOTTOM: 3, FRONT: 4, BACK: 5 } as const;
/**
 * The values come out as 0 to 5, the order of a BoxGeometry's material groups (+x, -x, +y, -y, +z,
 * -z), so a list mapped from this can be indexed by side.
 */
const SIDES = Object.values(Side);
const COVER = "#6a6a6a";
const SPINE = "#2a2730";
/** Width by height of a book without a picture on its front. */
const USUAL_ASPECT = 0.7;
/**
 * Only the direction of a directional light counts, so this distance does not change its
 * brightness.
 */
const LIGHT_DISTANCE = 1000;

/** Which slot each side shows; -1 for page edges. */
function slotsOf(book: Book, slots: TemplateFrame["slots"]): Record<number, number> {
  // Back and fore-edge borrow the front's picture when they have none. The spine does not, and
  // shows its plain colour instead.
  const orFront = (slot: number) => (slots[slot] ? slot : 0);
  return {
    [Side.FRONT]: 0,
    [Side.SPINE]: 1,
    [Side.BACK]: orFront(2),
    [Side.FORE_EDGE]: book.foredge === "image" ? orFront(3) : -1,
    [Side.TOP]: -1,
    [Side.BOTTOM]: -1,
  };
}

function sizeOf(book: Book, slots: TemplateFrame["slots"]): Vector3 {
  const height = Math.max(1, book.planeSize);
  const [front, spine] = slots;
  const isAsSpine = book.spineWidth !== "manual" && spine;
  // Thickness is a share of the height. A spine picture of 100 by 1000 gives 0.1, so a book 1300
  // high is 130 thick; without a spine picture the slider decides, and 20 gives 260.
  const thickness = isAsSpine
    ? Math.max(0.02, spine.width / spine.height)
    : Math.max(0, book.thickness) / 100;
  const aspect = front ? front.width / front.height : USUAL_ASPECT;
  // Width follows the front picture's shape, and the depth is kept at 1 or more so the box never
  // becomes flat.
  return new Vector3(height * aspect, height, Math.max(1, height * thickness));
}

/** Lays the middle of a picture over a side. Without one the side shows all of its texture. */
function coverSide(box: BoxGeometry, side: number, aspect: number, picture: PictureSize | null): void {
  const { uv } = box.attributes;
  const size = picture ?? { width: 1, height: 1 };
  const crop = picture ? coverCropRect(picture, aspect) : { x: 0, y: 0, ...size };
  // Pages lie side by side from cover to cover, also above and below.
  const isLying = side === Side.TOP || side === Side.BOTTOM;
  for (const [corner, place] of CORNERS.entries()) {
    const [right, down] = isLying ? [place[1], place[0]] : place;
    // Dividing by the picture's size turns the crop into shares from 0 to 1. Each side owns four
    // vertices in a row, so side 4 writes to 16 through 19.
    uv.setXY(
      4 * side + corner,
      (crop.x + right * crop.width) / size.width,
      (crop.y + down * crop.height) / size.height,
    );
  }
  // Without this flag three would go on drawing with the coordinates it uploaded before.
  uv.needsUpdate = true;
}
/**
 * Right and down for each vertex, in the order a BoxGeometry lists them: top left, top right,
 * bottom left, bottom right. Down is 0 at the top edge, the reverse of the box's own v.
 */
const CORNERS = [
  [0, 0],
  [1, 0],
  [0, 1],
  [1, 1],
] as const;

type ShaderUniforms = Record<string, { value: Texture } | undefined>;
type Material = MeshBasicMaterial | MeshStandardMaterial;

/**
 * A flat finish takes no light at all. Of the lit ones glossy is smooth enough to mirror the
 * studio, and any other finish gets the rough surface.
 */
function createMaterial(finish: string): Material {
  if (finish === "flat") return new MeshBasicMaterial();
  return new MeshStandardMaterial({ roughness: finish === "glossy" ? 0.14 : 0.82 });
}

/** Of books that are gone, by their finish. With them the programs stay, which take a second to make. */
const spare = new Map<string, Material[][]>();

export function createBookView(): SceneView {
  const scene = new Scene();
  const camera = new PerspectiveCamera();
  // A unit cube that is never rebuilt: the mesh's scale gives it the book's size, and only its
  // texture coordinates are rewritten.
  const box = new BoxGeometry();
  const book = new Mesh<BoxGeometry, Material[]>(box, []);
  const sky = new HemisphereLight("#ffffff", "#8a8f9c");
  const lamp = new DirectionalLight("#ffffff");
  const middle = new MiddlePlane();
  scene.add(book, sky, lamp, middle.mesh);
  const textures = new SlotTextures(SRGBColorSpace);
  const edges = createPageEdges();
  let studio: Texture | null = null;
  /** A table that three makes for lit materials and would keep for good. It comes back when one needs it. */
  let lightTable: Texture | undefined;
  let [finish, life] = ["", rendererLife()];

  // Takes the maps off before the materials enter the pool, so that a spare set does not hold on
  // to this view's textures. An empty finish means nothing has been put on yet, and then nothing
  // is stored.
  const undress = () => {
    for (const material of book.material) material.map = null;
    if (finish) spare.set(finish, [...(spare.get(finish) ?? []), book.material]);
    finish = "";
  };
  const dress = (wanted: string) => {
    if (wanted === finish) return;
    undress();
    // A set from the pool belongs to this view alone until undress returns it; pop removes it from
    // the list.
    book.material = spare.get(wanted)?.pop() ?? SIDES.map(() => createMaterial(wanted));
    finish = wanted;
  };

  const light = (book: Book, renderer: WebGLRenderer) => {
    const strength = Math.max(0, book.lightIntensity / 100);
    sky.intensity = 1.5 * strength;
    lamp.intensity = 1.6 * strength;
    const [angle, height] = [book.lightAngle, book.lightHeight].map(MathUtils.degToRad);
    // Spherical coordinates measure down from straight up, so a height of 40 degrees becomes 50
    // from the top. At angle 0 the lamp stands on the camera's side of the book.
    lamp.position.setFromSphericalCoords(LIGHT_DISTANCE, Math.PI / 2 - height, angle);
    // The studio is made at the first lit finish and then kept, so a book that stays flat never
    // pays for it.
    if (finish !== "flat") studio ??= createStudio(renderer);
    scene.environment = finish === "flat" ? null : studio;
    scene.environmentIntensity = finish === "glossy" ? 1 : 0.2;
    // The mirrored room turns with the lamp, so reflections and shading move together.
    scene.environmentRotation.set(0, angle, 0);
  };

  const show = (read: Book, { slots }: TemplateFrame, held: readonly (Texture | null)[]) => {
    const { x: width, y: height, z: thickness } = book.scale;
    const slotOf = slotsOf(read, slots);
    for (const side of SIDES) {
      const slot = slotOf[side];
      const isEdge = slot < 0;
      const map = isEdge ? edges : (held[slot] ?? null);
      const material = book.material[side];
      // three compiles different programs with and without a map, so gaining or losing one calls
      // for an update. Swapping one texture for another does not.
      if (!material.map !== !map) material.needsUpdate = true;
      material.map = map;
      // The colour multiplies the map, and white leaves the picture as it is.
      material.color.set(map ? "#ffffff" : side === Side.SPINE ? SPINE : COVER);
      const across = side === Side.FRONT || side === Side.BACK ? width : thickness;
      coverSide(box, side, across / height, isEdge ? null : slots[slot]);
    }
  };

  return {
    draw(context, frame, pictures, scale, picture) {
      const read = readBook(frame.params);
      const distance = read.distance;
      aimCamera(camera, frame, read, focalDistance(read), { position: new Vector3(0, 0, distance) });
      const turned = MathUtils.degToRad(turnedDegrees(read, frame.time)) * signOf(read);
      // The spin is applied first and the tilt after it, so the book turns about its own upright
      // axis even when it leans.
      book.quaternion.copy(tiltOf(read).multiply(axisAngleQuaternion(AXES.Y, turned)));
      book.scale.copy(sizeOf(read, frame.slots));
      book.visible = frame.slots.some(Boolean);
      // Half the diagonal reaches every corner however the book is turned. At 910 by 1300 by 260
      // it is about 804, so from 2200 away near is about 1395 and far 3005.
      const reach = book.scale.length() / 2;
      camera.far = distance + reach + 1;
      // With the camera closer than the reach the difference turns negative; the small share of
      // far keeps near above zero.
      camera.near = Math.max(camera.far / 10_000, distance - reach - 1);
      camera.updateProjectionMatrix();
      renderInto(context, frame, scale, (renderer, pixels) => {
        // When the renderer's life has changed, textures and middle plane start over before this
        // frame uses them.
        if (life !== rendererLife()) {
          textures.release();
          middle.forget();
          life = rendererLife();
        }
        dress(read.finish);
        light(read, renderer);
        show(read, frame, textures.sync(pictures, renderer, pixels));
        middle.show(picture, camera, renderer, pixels);
        renderer.render(scene, camera);
        // Read after rendering, since three fills in a material's uniforms only when it first
        // draws with it.
        const shaded = renderer.properties.get(book.material[0]) as { uniforms?: ShaderUniforms };
        lightTable = shaded.uniforms?.dfgLUT?.value;
      });
      return [];
    },

    release() {
      // Undressing comes first, so no pooled material still points at a texture that is disposed
      // below.
      undress();
      for (const held of [box, edges, sky, lamp]) held.dispose();
      textures.release();
      middle.release();
      studio?.dispose();
      lightTable?.dispose();
    },
  };
}
