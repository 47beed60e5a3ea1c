/*
 * Builds the numbered studio presets of five devices from compact tables of takes. Each table goes
 * through `series`, which lays general settings, device settings and the take's own settings over
 * one another and turns the take's motions into tracks for the duration that results. The key
 * timings shared by several motions are made once with `keysAt`, and each take then calls them
 * with one value per key time. A timing and its take's duration belong together: a take whose
 * timing ends at 8 has to say `duration: 8`, or it runs for the default 10.
 */
import type { TemplateParams } from "@document/world/templates";
import type { TemplatePreset } from "../../registry/family";
import {
  EASE_ARRIVE,
  EASE_EVEN,
  EASE_LEAVE,
  EASE_STANDARD,
  EASE_STRONG,
  keysAt,
  type Motion,
  move,
  tracksOf,
} from "./tracks";

/** Devices as a studio shows them, each with a motion of its own. */

type Take = TemplateParams & { duration?: number; motions: Record<string, Motion> };

/**
 * These come first in the merge, so a series or a take can replace any of them. `DARK` does so
 * with `fadeBg`: the MacBook series ends up with `#1c1c1e` instead of black.
 */
const SHARED = {
  easing: { h1x: 0.86, h1y: 0.14, h2x: 0.14, h2y: 0.86 },
  envMode: "studiorig",
  screenBright: 1,
  fadeBg: "#000000",
};

/** On black the edges of a dark device would vanish. */
export const DARK = { fadeBg: "#1c1c1e" };

/**
 * Turns one device's takes into presets, in the order given. `shared` holds what the whole device
 * has in common, and a take names only what differs. `motions` is split off from the rest first,
 * so it never lands in the params under that name but only as `tracks`.
 */
const series = (
  slug: string,
  name: string,
  shared: TemplateParams,
  takes: readonly Take[],
): TemplatePreset[] =>
  takes.map(({ motions, ...own }, index) => {
    // Numbers follow the position in the list, from 1 and with two digits: index 0 gives `01`,
    // index 11 gives `12`. Putting a take in the middle or removing one therefore renumbers the
    // slugs and names of all that come after it, so new takes go at the end if slugs are to stay.
    const number = String(index + 1).padStart(2, "0");
    // Later spreads win: general settings, then 10 seconds, then the device, then the take. The
    // seventh Pro Display take shows the whole chain: 10 gives way to the series' 10.1, and that
    // to the take's 241 / 30. Tracks are made from this merged duration, so the merge has to come
    // first.
    const params = { ...SHARED, duration: 10, ...shared, ...own };
    return {
      slug: `${slug}-${number}`,
      name: `${name} ${number}`,
      thumb: "",
      thumbDur: 0,
      params: { ...params, tracks: tracksOf(params.duration, motions) },
    };
  });

/**
 * Spread beside `motions`, not within it, because it is a plain setting and not something that
 * moves.
 */
const NO_BAR = { statusBar: "off" };
/**
 * Leaves `statusBar` itself unset and fixes only what lies behind it. The black is the same as the
 * `fadeBg` of the series that use it; a take with `DARK` would need another colour to match.
 */
const SOLID_BAR = { statusBarBg: "solid", statusBarBgColor: "#000000" };
/** In, round and out again. */
const flight = keysAt([0, 4.026695252256301, 8], EASE_ARRIVE, EASE_LEAVE);
/**
 * Four key times need three easings, one for each gap, and every call has to give four values. The
 * take that uses it ends on the values it began with, for example `posZ` from -0.9 over 1.5 and
 * 2.05 back to -0.9, so its last frame meets its first.
 */
const rise = keysAt([1 / 121, 3.0289256198347108, 6, 10], EASE_STRONG, EASE_STRONG, EASE_STRONG);
/**
 * The middle key, at about 3.34 seconds, parts the arrival from a slower turn. In its take `posY`
 * goes from -3 to 0 by then and stays there, while `tiltY` passes 16 on its way from 49 to -25.
 */
const entry = keysAt([0, 404 / 121, 10], EASE_ARRIVE, EASE_STANDARD);
/**
 * Two angled views, a long look from the front and the way back. The third and fourth values are
 * nearly all the same, so the device stays frontal from about 3.97 to 8.02 seconds; only `posZ`
 * still drifts, from 3.6 to 3.4. Fifth values repeat the first to close the loop.
 */
const tour = keysAt(
  [0, 2, 3.966666666666667, 8.024793388429751, 10],
  EASE_STRONG,
  EASE_STRONG,
  EASE_STANDARD,
  EASE_STRONG,
);
/**
 * Four gaps of about two seconds each, ending at 8, so the take has to set that duration. As in
 * `tour`, the fifth value of each motion equals its first; change one and the loop jumps.
 */
const closeUp = keysAt(
  [0, 2, 4.0297520661157025, 5.9900826446280995, 8],
  EASE_STRONG,
  EASE_STRONG,
  EASE_STRONG,
  EASE_STRONG,
);

/**
 * A plain number among the motions holds still, while a call gives a course. The `flight` takes
 * turn `tiltY` from -180 over about 1 to 180, one full turn that begins and ends with the same
 * side in view, while the position passes from one side through 0 to the other. The first take
 * darkens the series' light, with an exposure of 0.6 instead of 0.7.
 */
export const IPHONE_17_PRO_PRESETS = series(
  "iphone-17-pro",
  "iPhone 17 Pro",
  {
    device: "iphone17pro",
    bodyColor: "#d9dadc",
    exposure: 0.7,
    rigHdr: 0.1,
    envIntensity: 0.15,
    shadow: 0.5,
  },
  [
    {
      exposure: 0.6,
      envIntensity: 0.1,
      motions: {
        tiltY: move(36.5, 0, undefined, EASE_EVEN),
        posX: 0.015585616139703676,
        posY: -0.3,
        posZ: 1.55,
        envRotation: move(-35, 0, undefined, EASE_EVEN),
      },
    },
    {
      ...SOLID_BAR,
      motions: { tiltX: move(-32, -8.5), posZ: -0.9, envRotation: move(-78, 0), envTilt: move(-47, 0) },
    },
    {
      ...NO_BAR,
      motions: {
        tiltX: move(-31.5, -9),
        tiltY: move(-34.5, 29),
        tiltZ: move(-13, 10),
        posZ: -0.9,
        envRotation: move(114, -57),
        envTilt: move(-73, -45),
      },
    },
    {
      ...NO_BAR,
      motions: {
        tiltX: move(9, -16.5),
        tiltY: move(40.5, 2),
        tiltZ: move(-13, 0),
        posZ: -0.9,
        envRotation: move(-91, -25),
        envTilt: move(-49, 0),
      },
    },
    {
      ...NO_BAR,
      duration: 8,
      motions: {
        tiltX: flight(0, -9.20159284714016, 0),
        tiltY: flight(-180, 1.1153445875321406, 180),
        posY: flight(-3, 0, 2.75),
        posZ: -1,
        envRotation: 0,
        screenBright: 1,
      },
    },
    {
      ...NO_BAR,
      duration: 8,
      motions: {
        tiltX: flight(0, -9.20159284714016, 0),
        tiltY: flight(-180, 1.1153445875321406, 180),
        posX: flight(-2, 0, 2),
        posZ: -1,
        envRotation: 0,
        screenBright: 1,
      },
    },
    {
      ...NO_BAR,
      duration: 8,
      motions: {
        tiltX: flight(90, 0, -90),
        posY: flight(-3, 0, 2.75),
        posZ: -1,
        envRotation: 0,
        screenBright: 1,
      },
    },
    {
      ...NO_BAR,
      duration: 8,
      motions: {
        tiltX: flight(-90, -9.20159284714016, 90),
        tiltY: flight(0, 1.1153445875321406, 0),
        posX: flight(-2, 0, 2),
        posZ: -1,
        envRotation: 0,
        screenBright: 1,
      },
    },
    {
      motions: {
        posY: rise(0, -0.35, 0.35, 0),
        posZ: rise(-0.9, 1.5, 2.05, -0.9),
        envRotation: rise(0, 116, 101, 0),
        screenBright: 1,
      },
    },
    {
      ...NO_BAR,
      motions: {
        tiltX: entry(0, -27.701592847140162, -20),
        tiltY: entry(49, 16, -25),
        tiltZ: entry(0, 10, -6),
        posY: entry(-3, 0, 0),
        posZ: entry(-1, -1, -0.45),
        envRotation: entry(0, -20, 86),
        envTilt: entry(0, -64, -68),
        screenBright: 1,
      },
    },
    {
      motions: {
        tiltX: tour(-42, -43, 0, 0, -42),
        tiltY: tour(35.5, -38.5, 0, 0, 35.5),
        tiltZ: tour(0, -16, 0, 0, 0),
        posX: tour(0.08262260127931767, 0.08262260127931767, 0, 0, 0.08262260127931767),
        posY: tour(0.22803837953091682, 0.27684434968017063, 0, 0, 0.22803837953091682),
        posZ: tour(3.474, 3.6, 3.6, 3.4, 3.474),
        fov: 90,
        envRotation: -39,
        screenBright: 1,
      },
    },
    {
      duration: 8,
      motions: {
        tiltX: closeUp(-47, 0, -25, -34, -47),
        tiltY: closeUp(0, 0, 35, -27, 0),
        tiltZ: closeUp(0, 0, 0, -15, 0),
        posY: closeUp(0.2, 0, 0.15, 0.15, 0.2),
        posZ: closeUp(3, 2.85, 3, 3, 3),
        fov: 70,
        envRotation: closeUp(-180, -78, -180, -180, -180),
      },
    },
  ],
);

/**
 * The lid does its opening in the first gap, from 20 to 90 by 6.9628 seconds, as tilt and position
 * come to 0. After that only `posZ` changes, from -1.45 to -1.25, so the open laptop draws a
 * little nearer to its final place.
 */
const opening = keysAt([0, 6.9628, 10], EASE_STANDARD, EASE_STANDARD);
/**
 * The longest gap, 3.0083 to 6.5091 seconds, belongs to the frontal view: `tiltY` stays 0 while
 * the lid goes on from 91 to 97. First and last values agree in each motion, and the last key
 * falls on the take's 8 seconds.
 */
const laptopTour = keysAt(
  [0, 1.5207, 3.0083, 6.5091, 8],
  EASE_STRONG,
  EASE_STRONG,
  EASE_STANDARD,
  EASE_STRONG,
);
/**
 * Positions are motions here, so this is spread inside `motions`, unlike the status bar settings.
 * Two takes use it; the second laptop take and the seventh iPad take write the same three numbers
 * out themselves and don't follow a change made here.
 */
const ON_DESK = { posX: 0.0305, posY: 0.1143, posZ: -2.212 };

/**
 * Each take gives a `lidAngle`, since the pose of a laptop depends on it; the values run from 20,
 * nearly shut, to 116. `ao` is set take by take here, whereas the iPad and display series switch
 * it on for all.
 */
export const MACBOOK_PRO_14_PRESETS = series(
  "macbook-pro-14",
  'MacBook Pro 14"',
  {
    ...DARK,
    device: "macbook14",
    bodyColor: "#565457",
    exposure: 0.7,
    rigHdr: 0.22,
    envIntensity: 0.15,
    envRotation: 0,
    statusBar: "auto",
  },
  [
    {
      motions: {
        tiltX: opening(-10, 0, 0),
        posX: opening(0.0305, 0, 0),
        posY: opening(0.1143, 0, 0),
        posZ: opening(-1.45, -1.45, -1.25),
        lidAngle: opening(20, 90, 90),
        envRotation: -78,
        screenBright: 1,
      },
    },
    {
      motions: {
        tiltX: move(5.5, 22),
        tiltY: move(30.5, 3),
        posX: 0.0305,
        posY: 0.1143,
        posZ: -2.212,
        lidAngle: move(100, 110),
        envRotation: -78,
      },
    },
    {
      ao: true,
      motions: { tiltX: move(-13.5, 4.5), tiltY: -23, ...ON_DESK, lidAngle: 90, envRotation: -78 },
    },
    {
      ao: true,
      motions: { tiltX: move(22, 13), tiltY: move(-24.5, 25.5), ...ON_DESK, lidAngle: 100, envRotation: -78 },
    },
    {
      ao: true,
      motions: {
        tiltX: move(-5, -4.5),
        tiltY: move(51, 0),
        posX: move(0.0305, 0),
        posY: 0.1,
        posZ: -1.354,
        lidAngle: 91,
        envRotation: -78,
      },
    },
    {
      ao: true,
      motions: {
        tiltX: move(-15, 6),
        tiltY: move(35, 28.5),
        posX: move(0.6241, 0.6128),
        posY: move(-0.1031, -0.1073),
        posZ: -2.572,
        fov: 10,
        lidAngle: move(92, 89),
        envRotation: move(-44, -47),
      },
    },
    {
      ao: true,
      duration: 8,
      motions: {
        tiltX: laptopTour(-9.5, -4, -8.5, 3.5, -9.5),
        tiltY: laptopTour(25.5, -25, 0, 0, 25.5),
        posX: laptopTour(0.3342, -0.2286, 0, 0, 0.3342),
        posY: laptopTour(0.216, 0.2159, 0.1503, 0.1035, 0.216),
        posZ: laptopTour(3.842, 3.8, 4.01, 4.076, 3.842),
        lidAngle: laptopTour(91, 91, 91, 97, 91),
        fov: 90,
        envRotation: -78,
      },
    },
    {
      duration: 8,
      motions: {
        tiltX: move(28, 35),
        tiltY: move(28, 24),
        tiltZ: move(-4, -8),
        posX: move(0.5755, 0.5405),
        posY: move(0.0522, -0.0553),
        posZ: move(1.904, 2.05),
        fov: 40,
        lidAngle: move(89, 116),
        envRotation: -56,
      },
    },
  ],
);

/**
 * Shaped like `entry`, with the middle key slightly earlier and values of its own: the tablet
 * moves back from -1 to -2.44 in `posZ` while it comes in.
 */
const tabletEntry = keysAt([0, 3.3017, 10], EASE_ARRIVE, EASE_STANDARD);

/**
 * The third take replaces body colour and `fadeBg` together, because a dark body needs the lighter
 * background to keep its edges visible. The others show the light body on black.
 */
export const IPAD_PRO_PRESETS = series(
  "ipad-pro",
  "iPad Pro",
  {
    device: "ipadpro",
    bodyColor: "#c6c7c8",
    exposure: 0.7,
    rigHdr: 0.22,
    envIntensity: 0.15,
    ao: true,
    aoIntensity: 1,
    envRotation: 0,
    statusBar: "auto",
  },
  [
    {
      motions: {
        tiltX: move(-26, -8.5),
        tiltY: move(24.5, -19),
        posZ: move(-1.44, -1.404),
        envRotation: move(-39, 91),
        envTilt: move(52, 58),
        screenBright: 1,
      },
    },
    {
      motions: {
        tiltX: move(-32, 0),
        posZ: move(-1.584, -1.58),
        envRotation: move(-72, -1),
        envTilt: move(-61, -20),
      },
    },
    {
      ...DARK,
      bodyColor: "#565457",
      motions: {
        tiltX: move(-31.5, -9),
        tiltY: move(-34.5, 29),
        tiltZ: move(-13, 10),
        posZ: move(-2.124, -2.12),
        envRotation: move(121, 55),
        envTilt: move(-54, -67),
      },
    },
    {
      motions: {
        tiltX: move(9, 0),
        tiltY: move(40.5, 0),
        tiltZ: move(-13, 0),
        posX: move(0.0719, 0),
        posY: move(0.024, 0),
        posZ: move(-1.992, -1.56),
        envRotation: move(-102, 43),
        envTilt: move(1, -12),
      },
    },
    {
      motions: {
        tiltX: tabletEntry(0, -27.7016, -20),
        tiltY: tabletEntry(49, 16, -25),
        tiltZ: tabletEntry(0, 10, -6),
        posY: tabletEntry(-2.74, 0, 0),
        posZ: tabletEntry(-1, -2.44, -2.44),
        envRotation: tabletEntry(0, -81, -65),
        envTilt: tabletEntry(0, -45, -67),
        screenBright: 1,
      },
    },
    {
      motions: {
        tiltY: move(36.5, 0),
        posX: move(0.4581, 0.6303),
        posY: move(-0.2075, -0.1937),
        posZ: move(1.7, 2.132),
        envRotation: move(-59, -129),
        envTilt: move(60, 53),
      },
    },
    {
      motions: {
        tiltX: move(-13.5, 4.5, 9.9876),
        tiltY: -23,
        posX: 0.0305,
        posY: 0.1143,
        posZ: -2.212,
        envRotation: 62,
        envTilt: move(-79, -30, 9.9876),
      },
    },
    {
      orientation: "landscape",
      motions: {
        tiltX: move(-49.5, 0, 9.9876),
        tiltY: move(-31, 0, 9.9876),
        posY: move(0.07, 0, 9.9876),
        posZ: -1.724,
        envRotation: move(104, 90, 9.9876),
        envTilt: move(-90, -53, 9.9876),
      },
    },
    {
      motions: {
        tiltX: move(-15, 0, 9.9876),
        tiltY: move(35, 28.5, 9.9876),
        posX: move(0.5464, 0.5874, 9.9876),
        posY: move(-0.3884, -0.2881, 9.9876),
        posZ: -2.572,
        fov: 10,
        envRotation: move(-85, -76, 9.9876),
        envTilt: move(54, 45, 9.9876),
      },
    },
  ],
);

/**
 * Its last key, 8.0333, lies just within the 241 / 30 seconds of the take that uses it; change the
 * two together.
 */
const displayTour = keysAt(
  [0, 1.4838, 2.9976, 6.5661, 8.0333],
  EASE_STRONG,
  EASE_STRONG,
  EASE_STANDARD,
  EASE_STRONG,
);

/**
 * `lidAngle` means the tilt of the display here, with 0 standing upright, not how far a lid is
 * open. Values can't be copied to or from the laptop takes: a laptop at 0 would be shut.
 */
export const PRO_DISPLAY_XDR_PRESETS = series(
  "pro-display-xdr",
  "Pro Display XDR",
  {
    device: "displayxdr",
    bodyColor: "#c6c7c8",
    duration: 10.1,
    exposure: 0.75,
    rigHdr: 0.22,
    envIntensity: 0.3,
    ao: true,
    aoIntensity: 1.3,
    envRotation: 0,
    statusBar: "auto",
  },
  [
    {
      motions: {
        tiltY: move(35.5, 0),
        posZ: move(-0.39, -0.39),
        lidAngle: move(17, null),
        envRotation: move(-79, -64),
        envTilt: move(21, 14),
      },
    },
    {
      motions: {
        tiltX: move(-8, 0, 10.0958),
        posZ: move(-0.756, -0.024, 10.0958),
        lidAngle: move(25, 12, 10.0958),
        envRotation: -64,
        envTilt: 14,
        camElevation: 0,
      },
    },
    {
      motions: {
        tiltY: move(0, -30, 10.0917),
        posZ: -0.756,
        lidAngle: 0,
        envRotation: move(139, 78, 10.0917),
        envTilt: move(37, 1, 10.0917),
        camElevation: 0,
      },
    },
    {
      motions: {
        tiltY: move(49, 26),
        posZ: move(0.774, 0.318),
        lidAngle: 0,
        envRotation: move(-45, -42),
        envTilt: move(2, 1),
        camElevation: 0,
      },
    },
    {
      motions: {
        tiltX: move(-9.5, -8),
        tiltY: move(-47.5, -1),
        posZ: move(0.408, -0.252),
        lidAngle: 8,
        envRotation: move(86, 113),
        envTilt: move(-3, 3),
        camElevation: 0,
      },
    },
    {
      motions: {
        tiltX: move(46, -9),
        posZ: -0.39,
        lidAngle: move(0, 25),
        envRotation: move(-89, 86),
        envTilt: move(-58, -3),
        camElevation: 0,
      },
    },
    {
      duration: 241 / 30,
      motions: {
        tiltX: displayTour(-20.5, -24.5, -26, -7.5, -20.5),
        tiltY: displayTour(38, -51, 0, 0, 38),
        posX: displayTour(0.3537, -0.2388, -0.0059, 0, 0.3537),
        posY: displayTour(-0.1531, -0.219, 0.0316, 0, -0.1531),
        posZ: displayTour(3.806, 3.8, 3.44, 3.482, 3.806),
        fov: 90,
        lidAngle: 0,
        envRotation: -78,
      },
    },
    {
      motions: {
        tiltX: move(-2.5, -3),
        tiltY: move(52, 17),
        posX: move(0.2088, 0.521),
        posY: move(-0.3545, -0.3112),
        posZ: 2.55,
        lidAngle: 0,
        envRotation: move(-136, -152),
        envTilt: move(45, 36),
        camElevation: 0,
      },
    },
    {
      motions: {
        tiltX: move(-28, -8, 10.0875),
        posY: move(-0.14, -0.0731, 10.0875),
        posZ: move(2.376, 0.132, 10.0875),
        lidAngle: move(25, 0, 10.0875),
        envRotation: move(-97, -86, 10.0875),
        envTilt: move(20, 59, 10.0875),
        camElevation: 0,
      },
    },
  ],
);

/**
 * The light is that of the iPhone series, number for number; only device and body colour differ.
 */
const UNIVERSAL = {
  device: "universal",
  bodyColor: "#c6c7c8",
  exposure: 0.7,
  rigHdr: 0.1,
  envIntensity: 0.15,
  shadow: 0.5,
};

/**
 * Takes two to four repeat the moves of the iPhone takes with the same numbers, so a change to one
 * series has to be made in the other if they are to stay alike. None sets a duration, so all run
 * for 10 seconds.
 */
export const UNIVERSAL_PRESETS = series("universal", "Universal", UNIVERSAL, [
  {
    motions: {
      posZ: -0.9,
      tiltX: move(-26, -8.5),
      tiltY: move(24.5, -19),
      tiltZ: 0,
      screenBright: 1,
      envRotation: move(-39, 0),
    },
  },
  {
    ...SOLID_BAR,
    motions: {
      posZ: -0.9,
      tiltX: move(-32, -8.5),
      tiltY: 0,
      tiltZ: 0,
      envRotation: move(-78, 0),
      envTilt: move(-47, 0),
    },
  },
  {
    ...NO_BAR,
    motions: {
      posZ: -0.9,
      tiltX: move(-31.5, -9),
      tiltY: move(-34.5, 29),
      tiltZ: move(-13, 10),
      envRotation: move(114, -57),
      envTilt: move(-73, -45),
    },
  },
  {
    ...NO_BAR,
    motions: {
      posZ: -0.9,
      tiltX: move(9, -16.5),
      tiltY: move(40.5, 2),
      tiltZ: move(-13, 0),
      envRotation: move(-91, -25),
      envTilt: move(-49, 0),
    },
  },
]);
