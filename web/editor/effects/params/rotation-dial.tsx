/*
 * Draws a box on a 2D canvas, turned by the given angles, and makes new angles from pointer drags.
 * The component doesn't change its angles itself: a drag reports through onRotate, and the box is
 * drawn again when the `angles` prop comes back changed. drawBox turns six faces about the three
 * axes, drops those that look away from the camera and paints the rest from back to front.
 */
import { usePointerDrag } from "@ui/controls";
import { TooltipIconButton } from "@ui/kit";
import { createEffect, createSignal, onCleanup, onMount } from "solid-js";

/**
 * A drag of 100 px turns the box by 60 degrees.
 */
const DEGREES_PER_PX = 0.6;
const COARSE_DEGREES = 15;
const MAX_PIXEL_RATIO = 2;
/**
 * How far the camera is from the middle of the box, in the units of HALF. It must stay above the
 * half diagonal, about 1.43, or a corner could reach the camera and the division in `place` would
 * fail.
 */
const CAMERA = 5.2;
const HALF = [1, 0.82, 0.62] as const;

type Angles = readonly [x: number, y: number, z: number];
type Vector = [x: number, y: number, z: number];

/**
 * Brings an angle into the turn that starts at -180, then rounds to two decimals: 190 becomes
 * -170, and 180 becomes -180. The second remainder is there because % keeps the sign of a negative
 * number.
 */
const wrapped = (angle: number) => {
  const within = ((((angle + 180) % 360) + 360) % 360) - 180;
  return Math.round(within * 100) / 100;
};

/** A box that stands as the layer stands, and turns with the pointer. */
export function RotationDial(props: {
  /** About each axis, in degrees. */
  angles: Angles;
  onDragStart: () => void;
  onRotate: (x: number, y: number) => void;
  onDragEnd: () => void;
  onReset: () => void;
}) {
  let canvas!: HTMLCanvasElement;
  const [size, setSize] = createSignal(0);
  onMount(() => {
    const sizes = new ResizeObserver(() => setSize((count) => count + 1));
    sizes.observe(canvas);
    onCleanup(() => sizes.disconnect());
  });
  createEffect(() => {
    // Read only so that the effect runs again after a resize; drawBox measures the canvas itself.
    size();
    drawBox(canvas, props.angles);
  });

  // Moves are counted from the start of the drag and not from the last move, so rounding and
  // snapping don't add up.
  let start = { x: 0, y: 0, angles: props.angles };
  const drag = usePointerDrag({
    onDragStart(point) {
      start = { ...point, angles: props.angles };
      props.onDragStart();
    },
    onDragMove({ x, y }, { shiftKey }) {
      const grain = shiftKey ? COARSE_DEGREES : 1;
      // With shift, 50 px from 10 degrees make 40, which snaps to 45.
      const turned = (angle: number, px: number) =>
        wrapped(Math.round((angle + px * DEGREES_PER_PX) / grain) * grain);
      const [fromX, fromY] = start.angles;
      props.onRotate(turned(fromX, start.y - y), turned(fromY, x - start.x));
    },
    onDragEnd: () => props.onDragEnd(),
  });
  return (
    <div class="relative h-36 shrink-0 rounded-lg bg-canvas">
      <canvas
        ref={canvas}
        role="img"
        aria-label="Drag to rotate the layer"
        class="size-full touch-none"
        classList={{ "cursor-grab": !drag.isDragging(), "cursor-grabbing": drag.isDragging() }}
        onPointerDown={drag.onPointerDown}
      />
      <TooltipIconButton
        icon="undo-3"
        label="Reset rotation"
        class="absolute right-1 bottom-1"
        onClick={() => props.onReset()}
      />
    </div>
  );
}

/**
 * Turns about z first, then y, then x. The order matters, as the same angles in another order give
 * another pose.
 */
function turn([x, y, z]: Vector, [aboutX, aboutY, aboutZ]: Angles): Vector {
  const spin = (a: number, b: number, degrees: number) => {
    const [sin, cos] = [Math.sin((degrees * Math.PI) / 180), Math.cos((degrees * Math.PI) / 180)];
    return [a * cos - b * sin, a * sin + b * cos] as const;
  };
  [x, y] = spin(x, y, aboutZ);
  [z, x] = spin(z, x, aboutY);
  [y, z] = spin(y, z, aboutX);
  return [x, y, z];
}

/**
 * The front must come first, because drawBox knows it by index 0.
 */
const NORMALS: readonly Vector[] = [
  [0, 0, 1],
  [0, 0, -1],
  [1, 0, 0],
  [-1, 0, 0],
  [0, -1, 0],
  [0, 1, 0],
];
/**
 * In order around the edge, so the outline doesn't cross itself; 0 and 2 are opposite, which gives
 * the middle of a face.
 */
const CORNERS = [
  [-1, -1],
  [1, -1],
  [1, 1],
  [-1, 1],
] as const;

/** The corners of the face that looks towards `normal`. */
function faceOf(normal: Vector): Vector[] {
  const axis = normal.findIndex(Boolean);
  return CORNERS.map((corner) => {
    // A copy, since `shift` uses it up. For the front, [-1, -1] becomes [-1, -0.82, 0.62].
    const across = [...corner];
    return normal.map((side, at) => (at === axis ? side : across.shift()!) * HALF[at]) as Vector;
  });
}

function drawBox(canvas: HTMLCanvasElement, angles: Angles): void {
  const { clientWidth: width, clientHeight: height } = canvas;
  const ctx = width && height ? canvas.getContext("2d") : null;
  if (!ctx) return;
  const ratio = Math.min(MAX_PIXEL_RATIO, window.devicePixelRatio || 1);
  // Setting the size also clears the canvas and its transform, so the scale below doesn't pile up
  // from one drawing to the next.
  canvas.width = Math.round(width * ratio);
  canvas.height = Math.round(height * ratio);
  ctx.scale(ratio, ratio);
  const place = ([x, y, z]: Vector) => {
    // Nearer points spread wider: the factor is 1 at z = 0 and about 1.24 at z = 1.
    const near = (CAMERA / (CAMERA - z)) * 0.26 * Math.min(width, height);
    return [width / 2 + x * near, height / 2 + y * near] as const;
  };
  const faces = NORMALS.map((normal, at) => {
    const corners = faceOf(normal).map((corner) => turn(corner, angles));
    const middle = corners[0].map((value, axis) => (value + corners[2][axis]) / 2) as Vector;
    return { isFront: at === 0, normal: turn(normal, angles), corners, middle };
  });
  // Compares the normal with the direction from the face to the camera. The sign of z alone would
  // be wrong for faces near the edge of view.
  const isSeen = ({ normal: [x, y, z], middle }: (typeof faces)[number]) =>
    z * (CAMERA - middle[2]) - x * middle[0] - y * middle[1] > 0;
  ctx.lineJoin = "round";
  for (const { corners, isFront, middle, normal } of faces
    .filter(isSeen)
    .sort((a, b) => a.middle[2] - b.middle[2])) {
    const grey = isFront ? 255 : Math.round(176 + 60 * Math.max(0, normal[2]));
    ctx.beginPath();
    for (const corner of corners) ctx.lineTo(...place(corner));
    ctx.closePath();
    ctx.fillStyle = ctx.strokeStyle = `rgb(${grey}, ${grey}, ${grey})`;
    // Closes the seams between faces.
    ctx.lineWidth = 5;
    ctx.fill();
    ctx.stroke();
    ctx.strokeStyle = "rgba(0, 0, 0, 0.14)";
    ctx.lineWidth = 1;
    ctx.stroke();
    if (!isFront) continue;
    ctx.beginPath();
    ctx.arc(...place(middle), 3.5, 0, 2 * Math.PI);
    ctx.fillStyle = "#008CFF";
    ctx.fill();
  }
}
