import type { PerspectiveCamera, Quaternion, Vector3 } from "three";
import type { TemplateFrame } from "../../draw/cards";

/** A picture that stands in space. */
export interface SpaceCard {
  slot: number;
  /** What its back shows to whom turns it over that way; else its picture is seen through it. */
  back?: { slot: number; over: "side" | "top" };
  /** Its middle. Lengths are pixels of the frame at the camera's focal distance. */
  position: Vector3;
  turn: Quaternion;
  width: number;
  height: number;
  /** A share of its width. */
  cornerRadius?: number;
  isMirrored?: boolean;
  isUpsideDown?: boolean;
  /** How far it has faded into the colour behind the scene, 0 to 1. */
  fade?: number;
  opacity?: number;
  /** It shows as much of its picture as fills it, instead of stretching it. */
  isFilled?: boolean;
  /** The card is bent around an axis beside it or above it, as far away as given. */
  bend?: { radius: number; axis: "horizontal" | "vertical" };
  /** Cards lie over each other by these numbers, not by their distance. */
  order?: number;
}

/** Aims the camera at a frame and says where its cards stand then. The same frame always gives the same cards. */
export type ArrangeCards = (frame: TemplateFrame, camera: PerspectiveCamera) => SpaceCard[];
