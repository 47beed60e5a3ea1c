/*
 * Builds the stored documents of two profile cards as flat rows. A frame is added first, then its
 * layers, then their fills and strokes, because each row names its parent by the id that add
 * returned. The documents are made once when the module loads and are shared by every placement,
 * so whoever places one works on copies of its rows.
 */
import { GeometryKind, PaintKind, ScaleMode } from "@document/world/core";
import { createRecords, type FrameDocument } from "./ready-frame";

/** Cards of an account: a picture in a ring, its name and a line about it. */

const LENGTH = 150;
const MIDDLE = { horizontal: 2, vertical: 2 };
const STRETCHED = { horizontal: 3, vertical: 3 };

/**
 * Each text adds its size and weight to this. Family and weight also decide which fonts are loaded
 * before placing: here Inter 600 and Inter 400.
 */
const TEXT = {
  ...{ fontFamily: "Inter", fontStyle: 0, letterSpacing: -0.01, letterSpacingUnit: 1, lineHeightUnit: 1 },
  ...{ leading: 0, textAlign: 0, textBaseline: 0, textCase: 0, textDecoration: 0, textPosition: 0 },
  ...{ paragraphSpacing: 0, paragraphIndent: 0, verticalTrim: 1 },
  ...{ listStyle: 0, listLevel: 1, listSpacing: 0, hangingList: 0 },
};
const RING = [
  [0, 0xfcaf45],
  [0.35, 0xf77737],
  [0.7, 0xe1306c],
  [1, 0xc13584],
];

interface Profile {
  name: string;
  width: number;
  height: number;
  ground: number;
  /** Where the card's top left corner is. */
  card: { x: number; y: number };
  /**
   * An id that the files of profile-frames.ts must hold too, since the picture is fetched from
   * there. Without one there is no background layer.
   */
  photo?: string;
}

function profile({ name, width, height, ground, card: { x, y }, photo }: Profile): FrameDocument {
  const { records, add } = createRecords();
  const trim = { Trim: { start: 0, end: LENGTH } };
  const frame = add(null, {
    ...{ Geometry: GeometryKind.RECT, Scene: {}, ClipsContent: true, Playback: { loop: 1 }, ...trim },
    ...{ Name: name, Position: { x: 0, y: 0 }, Size: { width, height } },
  });
  const addFill = (owner: number, Color: number) => add(owner, { Paint: PaintKind.SOLID, Color });
  addFill(frame, ground);
  let layers = 0;
  // ItemIndex follows the order of the calls, so moving a call changes the order of the layers.
  // The fields are spread last and can replace a default, as the background does with its
  // constraint.
  const addLayer = (Name: string, Geometry: number, left: number, top: number, fields: object) => {
    const place = { ItemIndex: layers++, Position: { x: left, y: top }, Constraint: MIDDLE, Delay: 0 };
    return add(frame, { Geometry, Name, ...place, ...trim, ...fields });
  };

  if (photo) {
    const size = { Size: { width, height }, Constraint: STRETCHED };
    const picture = addLayer("Background image", GeometryKind.RECT, 0, 0, size);
    // The picture is a row below its layer; if it can't be imported, placing drops the layer
    // together with this row.
    add(picture, { Paint: PaintKind.IMAGE, AssetId: photo, ScaleMode: ScaleMode.COVER });
  }
  const card = { Size: { width: 875, height: 356 }, CornerRadius: 48 };
  addFill(addLayer("Card", GeometryKind.RECT, x, y, card), 0xffffff);

  const ring = addLayer("Story ring", GeometryKind.ELLIPSE, x + 76, y + 102, {
    Size: { width: 160, height: 160 },
    StrokeStyle: { width: 6.4, join: 0, cap: 0, miterLimit: 3, align: 1 },
  });
  // The diagonal of a square is √2 times its side. Turned by 45 degrees, the gradient needs that
  // stretch to reach from corner to corner: about 226 for a ring of 160.
  const stroke = { Stroke: {}, Rotation: -45, Scale: { x: Math.SQRT2, y: 1 }, Color: 0xe1306c };
  const gradient = add(ring, { Paint: PaintKind.LINEAR_GRADIENT, ...stroke });
  for (const [offset, color] of RING) add(gradient, { ColorStop: { offset, color, opacity: 1 } });

  // Shares its centre with the ring to a tenth of a pixel: 90.4 + 65.5 = 155.9 against 76 + 80 =
  // 156.
  const avatar = { Size: { width: 131, height: 131 } };
  addFill(addLayer("Avatar", GeometryKind.ELLIPSE, x + 90.4, y + 116.4, avatar), 0xe0e0e0);
  const handle = { Chars: "yourname", TextStyle: { ...TEXT, fontSize: 50, fontWeight: "600" } };
  addFill(addLayer("Name", GeometryKind.TEXT, x + 279, y + 134.6, handle), 0x262626);
  const bio = {
    ...{ Chars: "Your bio goes here.", TextStyle: { ...TEXT, fontSize: 39, fontWeight: "400" } },
    ...{ Size: { width: 520, height: 38 }, AutoHeight: true },
  };
  addFill(addLayer("Line", GeometryKind.TEXT, x + 279, y + 205, bio), 0x8e8e8e);
  return { root: frame, width, height, records };
}

/**
 * The keys are the slugs by which profile-frames.ts looks documents up. Cards sit in the middle of
 * their frame: (1440 - 356) / 2 = 542, and (1080 - 875) / 2 = 102.5, taken as 102.
 */
export const PROFILES: Readonly<Record<string, FrameDocument>> = {
  "instagram-profile-01": profile({
    ...{ name: "Instagram Profile 01", width: 1080, height: 1440 },
    ...{ ground: 0xff4400, card: { x: 102, y: 542 } },
  }),
  "instagram-profile-02": profile({
    ...{ name: "Instagram Profile 02", width: 1440, height: 1080 },
    ...{ ground: 0x147446, card: { x: 282, y: 362 }, photo: "bundled:instagram-profile-02-photo" },
  }),
};
