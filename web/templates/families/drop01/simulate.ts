import type { Random } from "@ground/basics";
import { clamp } from "@ground/basics";
import Matter from "matter-js";
import { makeCCW, quickDecomp, removeCollinearPoints, removeDuplicatePoints } from "poly-decomp-es";
import { createMulberry32 } from "../../draw/random";
import type { OutlinePoint } from "../../draw/silhouette";

const { Bodies, Body, Composite, Engine, Sleeping, Vertices } = Matter;

/** All that a motion follows from: the same fall gives the same recording. Angles are radians, lengths pixels. */
export interface GravityInput {
  count: number;
  cardSize: number;
  gravity: number;
  /** Seconds from one card to the next. */
  stagger: number;
  bounce: number;
  friction: number;
  spin: number;
  tilt: number;
  seed: number;
  /** Seconds for which the pile rests. */
  hold: number;
  width: number;
  height: number;
  /** Height by width of each card. */
  aspects: number[];
  /** The outlines of cut-out pictures, in widths of their cards; null for a rectangle. */
  outlines: (OutlinePoint[][] | null)[];
  isSpace: boolean;
  gravityDirection: number;
  force: number;
  sizeVariance: number;
  /** Only in space does the motion take as long as its loop. */
  duration: number;
}

/** The motion of all cards, 60 times a second. */
export interface GravityRecording {
  count: number;
  length: number;
  /** x, y and angle of each card, frame by frame. */
  frames: Float32Array<ArrayBuffer>;
  sizes: { width: number; height: number }[];
  /** From where a card turns to the middle of its picture. */
  offsets: { x: number; y: number }[];
}

const GRAVITY_STEPS_PER_SECOND = 60;
const GRAVITY_STEP_MS = 1000 / GRAVITY_STEPS_PER_SECOND;

interface Flying {
  body: Matter.Body;
  width: number;
  height: number;
  offset: { x: number; y: number };
  /** No part of it is further from where it turns. */
  radius: number;
  isOutlined: boolean;
  /** Where it falls from. */
  spawn: { x: number; y: number };
  start: { x: number; y: number };
  launch: { x: number; y: number };
  /** The way that it takes when it has come to a halt in space. */
  heading: number;
  /** Radians a second by which its way bends in space. */
  turnRate: number;
  seed: number;
  releaseFrame: number;
  isReleased: boolean;
  /** Its last places, to find out when it rests. */
  trail: [x: number, y: number, angle: number][];
  wallFrames: number;
}

/** Simulates a whole loop. The order in which random numbers are drawn decides the motion: it must never change. */
export function simulateGravity(fall: GravityInput): GravityRecording {
  // The engine numbers its bodies on and on, and treats them in that order.
  (Matter.Common as unknown as { _nextId: number })._nextId = 0;
  const engine = Engine.create({ positionIterations: 12, velocityIterations: 10 });
  const cards = createCards(fall);
  const frames: number[] = [];
  const record = () => {
    for (const { body } of cards) frames.push(body.position.x, body.position.y, body.angle);
  };
  if (fall.isSpace) {
    drift(fall, engine, cards, record);
    closeLoop(frames, cards.length);
  } else pileUp(fall, engine, cards, record);
  return {
    count: cards.length,
    length: frames.length / (3 * cards.length),
    frames: Float32Array.from(frames),
    sizes: cards.map(({ width, height }) => ({ width, height })),
    offsets: cards.map(({ offset }) => offset),
  };
}

function createCards(fall: GravityInput): Flying[] {
  const { count, cardSize, width: frameWidth, height: frameHeight, isSpace, bounce, friction } = fall;
  const random = createMulberry32(fall.seed);
  const more = createMulberry32(fall.seed ^ 1540483477);
  const factors = Array.from({ length: count }, () => 1 + (2 * more() - 1) * fall.sizeVariance * 0.5);
  return factors.map((factor, index) => {
    const side = Math.max(1, cardSize * factor);
    const aspect = fall.aspects[index] > 0 ? fall.aspects[index] : 1;
    const [width, height] = aspect >= 1 ? [side / aspect, side] : [side, side * aspect];
    const [u, v] = [more(), more()];
    const launchAngle = more() * 2 * Math.PI;
    const heading = more() * 2 * Math.PI;
    const bend = 0.25 + 0.65 * more();
    const margin = Math.max(width, height) / 2 + 4;
    const x = margin + random() * Math.max(1, frameWidth - 2 * margin);

    const options: Matter.IChamferableBodyDefinition = {
      restitution: isSpace ? Math.max(bounce, 0.5) : bounce,
      friction: isSpace ? Math.min(friction, 0.1) : friction,
      frictionAir: isSpace ? 0 : 0.01,
    };
    const outlined = outlinedBody(fall.outlines[index], width, options);
    const offset = outlined ? { x: -outlined.position.x, y: -outlined.position.y } : { x: 0, y: 0 };
    const reach = Math.hypot(width, height) / 2 + Math.hypot(offset.x, offset.y);
    const spawn = { x, y: -reach - 10 };
    const body = outlined ?? Bodies.rectangle(spawn.x, spawn.y, width, height, options);

    const [insetX, insetY] = [
      Math.min(frameWidth / 2, width / 2 + 2),
      Math.min(frameHeight / 2, height / 2 + 2),
    ];
    const speed = isSpace ? cruiseSpeed(fall) : 0;
    Body.setPosition(body, spawn);
    Body.setAngle(body, (2 * random() - 1) * fall.tilt);
    Body.setAngularVelocity(body, (2 * random() - 1) * fall.spin);
    return {
      body,
      width,
      height,
      offset,
      radius: reach,
      isOutlined: !!outlined,
      spawn,
      start: {
        x: insetX + u * Math.max(0, frameWidth - 2 * insetX),
        y: insetY + v * Math.max(0, frameHeight - 2 * insetY),
      },
      launch: { x: Math.cos(launchAngle) * speed, y: Math.sin(launchAngle) * speed },
      heading,
      turnRate: index % 2 ? -bend : bend,
      seed: Math.floor(u * 2 ** 32) ^ Math.floor(v * 2 ** 31),
      releaseFrame: Math.round(index * fall.stagger * GRAVITY_STEPS_PER_SECOND),
      isReleased: false,
      trail: [],
      wallFrames: 0,
    };
  });
}

/** A body in the shape of a cut-out picture, made of convex parts; it lies where its mass has its middle. */
function outlinedBody(
  islands: OutlinePoint[][] | null,
  width: number,
  options: Matter.IBodyDefinition,
): Matter.Body | null {
  const parts = (islands ?? []).flatMap((island) => {
    const outline = island.map(({ x, y }): [number, number] => [x * width, y * width]);
    makeCCW(outline);
    removeCollinearPoints(outline, 0.01);
    removeDuplicatePoints(outline, 0.01);
    return quickDecomp(outline)
      .map((part) => part.map(([x, y]) => ({ x, y })))
      .filter((part) => part.length >= 3 && Math.abs(Vertices.area(part, true)) > 1)
      .map((vertices) => Body.create({ ...options, position: Vertices.centre(vertices), vertices }));
  });
  return parts.length > 1 ? Body.create({ ...options, parts }) : (parts[0] ?? null);
}

const MAX_TURN = 0.12;
const cruiseSpeed = ({ force, height }: GravityInput) => force * height * 0.02;

/** Nothing may be too fast to be followed. */
function limitSpeeds(cards: readonly Flying[], height: number): void {
  const fastest = height * 0.02;
  for (const { body, isReleased } of cards) {
    if (!isReleased) continue;
    const speed = Body.getSpeed(body);
    if (speed > fastest) {
      const { x, y } = Body.getVelocity(body);
      Body.setVelocity(body, { x: (x * fastest) / speed, y: (y * fastest) / speed });
    }
    const turn = Body.getAngularVelocity(body);
    if (Math.abs(turn) > MAX_TURN) Body.setAngularVelocity(body, clamp(turn, -MAX_TURN, MAX_TURN));
  }
}

function release(
  engine: Matter.Engine,
  card: Flying,
  at: { x: number; y: number },
  velocity: { x: number; y: number },
) {
  Body.setPosition(card.body, at);
  Body.setVelocity(card.body, velocity);
  Composite.add(engine.world, card.body);
  card.isReleased = true;
}

const GRAVITY_SUBSTEPS = 4;
const MAX_SETTLE_FRAMES = 14 * GRAVITY_STEPS_PER_SECOND;
const MAX_EXIT_FRAMES = 8 * GRAVITY_STEPS_PER_SECOND;
const CALM_SPEED = 0.35;
const CALM_FRAMES = 24;

/** The cards fall one by one, rest on the floor, and fall out through it. */
function pileUp(
  fall: GravityInput,
  engine: Matter.Engine,
  cards: readonly Flying[],
  record: () => void,
): void {
  const { width, height, friction } = fall;
  engine.gravity.y = Math.max(0.05, fall.gravity);
  const side = Math.max(width, height);
  const wall = (x: number, y: number, wide: number, high: number) =>
    Bodies.rectangle(x, y, wide, high, { isStatic: true, friction, restitution: 0 });
  const floor = wall(width / 2, height + side / 2, 4 * width, side);
  Composite.add(engine.world, [
    wall(-side / 2, height / 2, side, 4 * height),
    wall(width + side / 2, height / 2, side, 4 * height),
    floor,
  ]);

  const advance = (ms: number) => {
    Engine.update(engine, ms);
    limitSpeeds(cards, height);
  };
  const isOutlined = cards.some((card) => card.isOutlined);
  const move = () => {
    if (isOutlined) {
      for (let part = 0; part < GRAVITY_SUBSTEPS; part++) advance(GRAVITY_STEP_MS / GRAVITY_SUBSTEPS);
      putToRest(engine, cards, height);
    } else advance(GRAVITY_STEP_MS);
    record();
  };

  let calm = 0;
  for (let frame = 0; frame < MAX_SETTLE_FRAMES && calm <= CALM_FRAMES; frame++) {
    for (const card of cards) {
      if (card.isReleased || card.releaseFrame > frame) continue;
      release(engine, card, freePlaceAbove(card, cards), { x: 0, y: 0 });
    }
    move();
    const isCalm = cards.every(({ body, isReleased }) => isReleased && Body.getSpeed(body) < CALM_SPEED);
    calm = isCalm ? calm + 1 : 0;
  }

  // Cut-out cards would creep while they rest.
  if (isOutlined) for (const { body } of cards) Sleeping.set(body, true);
  for (let frame = Math.round(fall.hold * GRAVITY_STEPS_PER_SECOND); frame > 0; frame--) {
    if (!isOutlined) advance(GRAVITY_STEP_MS);
    record();
  }

  Composite.remove(engine.world, floor);
  if (isOutlined) for (const card of cards) wake(card);
  for (let frame = 0; frame < MAX_EXIT_FRAMES; frame++) {
    move();
    if (cards.every(({ body, radius }) => body.position.y - radius > height)) break;
  }
}

/** Lifts a card over those that are in its way. */
function freePlaceAbove(card: Flying, cards: readonly Flying[]): { x: number; y: number } {
  const margin = Math.max(card.width, card.height) * 0.15;
  const at = { ...card.spawn };
  for (let scan = 0; scan < cards.length + 2; scan++) {
    let isMoved = false;
    for (const other of cards) {
      if (!other.isReleased) continue;
      const { x, y } = other.body.position;
      const reachX = (card.width + other.width) / 2 + margin;
      const reachY = (card.height + other.height) / 2 + margin;
      if (Math.abs(at.x - x) >= reachX || Math.abs(at.y - y) >= reachY) continue;
      at.y = y - reachY;
      isMoved = true;
    }
    if (!isMoved) break;
  }
  return at;
}

const GRAVITY_REST_WINDOW = 30;
/** Who moved and turned less than this meanwhile rests; shares of the frame's height, radians. */
const GRAVITY_REST_MOVE = 0.001;
const GRAVITY_REST_TURN = 0.01;
const GRAVITY_WAKE_SPEED = 0.0007;

function wake(card: Flying): void {
  Sleeping.set(card.body, false);
  card.trail = [];
}

/** Stops cards that have hardly moved for half a second, and wakes those that are hit. */
function putToRest(engine: Matter.Engine, cards: readonly Flying[], height: number): void {
  const cardOf = (part: Matter.Body) => cards.find(({ body }) => body === part.parent);
  for (const pair of engine.pairs.list as Matter.Pair[]) {
    if (!pair.isActive) continue;
    const [a, b] = [pair.bodyA.parent, pair.bodyB.parent];
    if (a.isSleeping === b.isSleeping) continue;
    const [asleep, awake] = a.isSleeping ? [a, b] : [b, a];
    if (awake.isStatic || Body.getSpeed(awake) <= height * GRAVITY_WAKE_SPEED) continue;
    const card = cardOf(asleep);
    if (card) wake(card);
  }
  for (const card of cards) {
    const { body, trail } = card;
    if (!card.isReleased || body.isSleeping) continue;
    trail.push([body.position.x, body.position.y, body.angle]);
    if (trail.length > GRAVITY_REST_WINDOW) trail.shift();
    if (trail.length < GRAVITY_REST_WINDOW) continue;
    const spread = (axis: 0 | 1 | 2) => {
      const values = trail.map((place) => place[axis]);
      return Math.max(...values) - Math.min(...values);
    };
    const isStill =
      Math.max(spread(0), spread(1)) < height * GRAVITY_REST_MOVE && spread(2) < GRAVITY_REST_TURN;
    if (isStill) Sleeping.set(body, true);
  }
}

const GRAVITY_SPACE_GRAVITY_SCALE = 0.3;

/** The cards fly about within the frame, off its edges and off each other. */
function drift(
  fall: GravityInput,
  engine: Matter.Engine,
  cards: readonly Flying[],
  record: () => void,
): void {
  const pull = fall.gravity * GRAVITY_SPACE_GRAVITY_SCALE;
  engine.gravity.x = pull * Math.cos(fall.gravityDirection);
  engine.gravity.y = pull * Math.sin(fall.gravityDirection);
  for (const [index, card] of cards.entries()) {
    release(engine, card, freestPlace(fall, card, cards.slice(0, index)), card.launch);
  }
  const frames = Math.max(2, Math.round(fall.duration * GRAVITY_STEPS_PER_SECOND));
  for (let frame = 0; frame < frames; frame++) {
    Engine.update(engine, GRAVITY_STEP_MS);
    for (const card of cards) keepWithin(fall, card);
    for (const card of cards) steer(fall, card);
    limitSpeeds(cards, fall.height);
    record();
  }
}

const MAX_PLACES = 80;

/** Of some places in the frame the one where a card covers least of those that are there already. */
function freestPlace({ width, height }: GravityInput, card: Flying, others: readonly Flying[]) {
  const random: Random = createMulberry32(card.seed);
  const margin = Math.max(card.width, card.height) * 0.08;
  const covered = (at: { x: number; y: number }) => {
    let area = 0;
    for (const other of others) {
      const { x, y } = other.body.position;
      const across = (card.width + other.width) / 2 + margin - Math.abs(at.x - x);
      const down = (card.height + other.height) / 2 + margin - Math.abs(at.y - y);
      if (across <= 0 || down <= 0) continue;
      area +=
        Math.min(across, other.width, card.width + 2 * margin) *
        Math.min(down, other.height, card.height + 2 * margin);
    }
    return area;
  };
  const [insetX, insetY] = [
    Math.min(width / 2, card.width / 2 + 2),
    Math.min(height / 2, card.height / 2 + 2),
  ];
  let best = card.start;
  let least = covered(best);
  for (let place = 0; place < MAX_PLACES && least > 0; place++) {
    const x = insetX + random() * Math.max(0, width - 2 * insetX);
    const at = { x, y: insetY + random() * Math.max(0, height - 2 * insetY) };
    const area = covered(at);
    if (area < least) [best, least] = [at, area];
  }
  return best;
}

const DEFLECTION = Math.PI / 12;
const MAX_WALL_FRAMES = 45;
const STANDING = 1e-6;

const turned = ({ x, y }: { x: number; y: number }, angle: number) => ({
  x: x * Math.cos(angle) - y * Math.sin(angle),
  y: x * Math.sin(angle) + y * Math.cos(angle),
});

/** Throws a card back that has flown over an edge, a little towards the middle. */
function keepWithin(fall: GravityInput, card: Flying): void {
  const { body } = card;
  const { min, max } = body.bounds;
  const bounce = Math.max(fall.bounce, 0.5);
  const at = { ...body.position };
  let velocity = { ...Body.getVelocity(body) };
  let isHit = false;
  for (const [axis, length] of [
    ["x", fall.width],
    ["y", fall.height],
  ] as const) {
    const over = min[axis] < 0 ? min[axis] : Math.max(0, max[axis] - length);
    if (!over) continue;
    isHit = true;
    at[axis] -= over;
    if (velocity[axis] * over > 0) velocity[axis] *= -bounce;
  }
  card.wallFrames = isHit ? card.wallFrames + 1 : 0;
  if (!isHit) return;
  const toMiddle = { x: fall.width / 2 - at.x, y: fall.height / 2 - at.y };
  const speed = Math.hypot(velocity.x, velocity.y);
  if (speed > STANDING) {
    const isLeft = velocity.x * toMiddle.y - velocity.y * toMiddle.x >= 0;
    velocity = turned(velocity, isLeft ? DEFLECTION : -DEFLECTION);
  }
  if (card.wallFrames >= MAX_WALL_FRAMES) {
    const away = Math.max(speed, cruiseSpeed(fall) / 2, fall.height * 0.004);
    const distance = Math.hypot(toMiddle.x, toMiddle.y) || 1;
    velocity = { x: (toMiddle.x / distance) * away, y: (toMiddle.y / distance) * away };
    card.wallFrames = 0;
  }
  Body.setPosition(body, at);
  Body.setVelocity(body, velocity);
}

/** Bends the way of a card and brings it back to its speed. */
function steer(fall: GravityInput, { body, heading, turnRate }: Flying): void {
  const cruise = cruiseSpeed(fall);
  if (cruise <= 0) return;
  const speed = Body.getSpeed(body);
  const { x, y } = Body.getVelocity(body);
  const direction =
    speed < STANDING ? { x: Math.cos(heading), y: Math.sin(heading) } : { x: x / speed, y: y / speed };
  const next = speed + (cruise - speed) * 0.1;
  const way = turned(direction, (turnRate * 0.9) / GRAVITY_STEPS_PER_SECOND);
  Body.setVelocity(body, { x: way.x * next, y: way.y * next });
}

const HOMING_FRAMES = 90;
const FULL_TURN = 2 * Math.PI;

/** Leads the cards back to where they began, so that nothing jumps when the loop starts again. */
function closeLoop(frames: number[], count: number): void {
  const last = frames.length / (3 * count) - 1;
  const way = Math.min(HOMING_FRAMES, Math.floor(last / 3));
  if (way < 2) return;
  const from = last - way;
  for (let value = 0; value < 3 * count; value++) {
    const at = (frame: number) => frames[3 * count * frame + value];
    const isAngle = value % 3 === 2;
    const turns = isAngle ? Math.round((at(from) - at(0)) / FULL_TURN) * FULL_TURN : 0;
    const [start, end] = [at(from), at(0) + turns];
    const [leaving, arriving] = [(at(from) - at(from - 1)) * way, (at(1) - at(0)) * way];
    for (let frame = from + 1; frame <= last; frame++) {
      const t = (frame - from) / way;
      const [t2, t3] = [t * t, t * t * t];
      frames[3 * count * frame + value] =
        (2 * t3 - 3 * t2 + 1) * start +
        (t3 - 2 * t2 + t) * leaving +
        (3 * t2 - 2 * t3) * end +
        (t3 - t2) * arriving;
    }
  }
}
