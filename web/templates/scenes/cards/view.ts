import { fadeColorAt } from "@document/world/templates";
import {
  type BufferGeometry,
  LinearSRGBColorSpace,
  Mesh,
  PerspectiveCamera,
  PlaneGeometry,
  Scene,
  type Texture,
} from "three";
import type { TemplateFrame } from "../../draw/cards";
import { MiddlePlane } from "../middle";
import type { SceneView } from "../painter";
import { rendererLife, renderInto } from "../renderer";
import { SlotTextures } from "../textures";
import { bentCard } from "./bend";
import { fitDepths } from "./camera";
import { type CardMaterial, returnCardMaterial, takeCardMaterial } from "./material";
import { project, sampleCardScreenRects } from "./placements";
import type { ArrangeCards, SpaceCard } from "./space";

type CardMesh = Mesh<BufferGeometry, CardMaterial>;

/** The shares of a picture's sides that are seen where it fills a card. */
function coveringPart({ slots }: TemplateFrame, slot: number, aspect: number): [number, number] {
  const { width, height } = slots[slot]!;
  const share = width / height / aspect;
  return share > 1 ? [1 / share, 1] : [1, share];
}

/** A scene of cards. */
export function createCardView(arrange: ArrangeCards): SceneView {
  const scene = new Scene();
  const camera = new PerspectiveCamera();
  const plane = new PlaneGeometry();
  const bent = new Map<string, BufferGeometry>();
  const meshes: CardMesh[] = [];
  const textures = new SlotTextures();
  const middle = new MiddlePlane();
  scene.add(middle.mesh);
  let life = rendererLife();

  const shapeOf = ({ bend, width, height }: SpaceCard): BufferGeometry => {
    if (!bend) return plane;
    const key = [bend.axis, bend.radius, width, height].join();
    let shape = bent.get(key);
    if (!shape) bent.set(key, (shape = bentCard(bend, width, height)));
    return shape;
  };

  const meshAt = (at: number): CardMesh => {
    if (!meshes[at]) {
      meshes[at] = new Mesh<BufferGeometry, CardMaterial>(plane, takeCardMaterial());
      scene.add(meshes[at]);
    }
    return meshes[at];
  };

  const show = (card: SpaceCard, mesh: CardMesh, frame: TemplateFrame, held: readonly (Texture | null)[]) => {
    const { slot, width, height, fade = 0, order } = card;
    mesh.visible = true;
    mesh.geometry = shapeOf(card);
    mesh.position.copy(card.position);
    mesh.quaternion.copy(card.turn);
    mesh.scale.set(width, height, 1);
    mesh.renderOrder = order ?? 0;
    mesh.material.depthTest = mesh.material.depthWrite = order === undefined;
    const { back } = card;
    const { uniforms } = mesh.material;
    uniforms.front.value = held[slot];
    uniforms.back.value = held[back?.slot ?? slot];
    uniforms.hasBack.value = back ? 1 : 0;
    uniforms.turnedOver.value = back?.over === "top" ? [0, 1] : [1, 0];
    uniforms.mirror.value = [card.isMirrored ? 1 : 0, card.isUpsideDown ? 1 : 0];
    uniforms.cornerRadius.value = card.cornerRadius ?? 0;
    uniforms.aspect.value = height / width;
    uniforms.part.value = card.isFilled ? coveringPart(frame, slot, width / height) : [1, 1];
    uniforms.fade.value = fade;
    uniforms.opacity.value = card.opacity ?? 1;
    if (fade > 0) {
      const { fadeGradient, fadeBg } = frame.params;
      const { x, y } = project(camera, card.position, frame);
      const plain = typeof fadeBg === "string" ? fadeBg : "#000000";
      const color = fadeColorAt(fadeGradient, plain, x, y, frame.width, frame.height);
      // Kept as it is written: the material mixes colours as they are stored.
      uniforms.fadeColor.value.setStyle(color, LinearSRGBColorSpace);
    }
  };

  return {
    draw(context, frame, pictures, scale, picture) {
      const cards = arrange(frame, camera);
      // Cards that are equally far away keep their order, whatever rounding has made of their places.
      for (const { position } of cards) position.fromArray(position.toArray().map(Math.fround));
      fitDepths(camera, cards);
      renderInto(context, frame, scale, (renderer, pixels) => {
        if (life !== rendererLife()) {
          textures.release();
          middle.forget();
        }
        life = rendererLife();
        const held = textures.sync(pictures, renderer, pixels);
        for (const mesh of meshes) mesh.visible = false;
        for (const [at, card] of cards.entries()) show(card, meshAt(at), frame, held);
        middle.show(picture, camera, renderer, pixels);
        renderer.render(scene, camera);
      });
      // Settings that change from frame to frame would else leave a shape behind with each.
      const shown = new Set(meshes.flatMap((mesh) => (mesh.visible ? mesh.geometry : [])));
      for (const [key, shape] of bent) {
        if (shown.has(shape)) continue;
        shape.dispose();
        bent.delete(key);
      }
      return sampleCardScreenRects(cards, camera, frame);
    },

    release() {
      for (const { material } of meshes) returnCardMaterial(material);
      for (const shape of [plane, ...bent.values()]) shape.dispose();
      textures.release();
      middle.release();
    },
  };
}
