/*
 * Lists the desktop's displays with name, scale and bounds in points. The RANDR version is settled
 * first, then monitors and scale are asked for together, and last each monitor's name is fetched
 * by its atom. The monitor request and its reply are handled byte by byte, so they depend on the
 * wire layout.
 */
import { type Rect, type ScreenFacts, scaled } from "../screens";
import { asked, type DisplayServer } from "./display-server";

const GET_MONITORS = 42;

interface Monitor {
  name: number;
  primary: boolean;
  bounds: Rect;
}

/** The X client's RANDR module ends before version 1.5, which brought monitors. */
function monitors({ X, root, randr }: DisplayServer): Promise<Monitor[]> {
  const request = Buffer.alloc(12);
  request.writeUInt8(randr.majorOpcode, 0);
  request.writeUInt8(GET_MONITORS, 1);
  request.writeUInt16LE(3, 2);
  request.writeUInt32LE(root, 4);
  request.writeUInt8(1, 8);
  return asked((answer) => {
    // Replies are matched by request number, so the counter must go up before the reader is filed
    // under it.
    X.seq_num++;
    X.pack_stream.put(request);
    X.replies[X.seq_num] = [readMonitors, answer as never];
    X.pack_stream.submit(true);
  });
}

function readMonitors(reply: Buffer): Monitor[] {
  const list: Monitor[] = [];
  const count = reply.readUInt32LE(4);
  // An entry has 24 fixed bytes and four more for each output: with one output in the first, the
  // second begins at 24 + 28 = 52.
  for (let at = 24; list.length < count; at += 24 + reply.readUInt16LE(at + 6) * 4) {
    list.push({
      name: reply.readUInt32LE(at),
      primary: reply.readUInt8(at + 4) === 1,
      bounds: {
        x: reply.readInt16LE(at + 8),
        y: reply.readInt16LE(at + 10),
        width: reply.readUInt16LE(at + 12),
        height: reply.readUInt16LE(at + 14),
      },
    });
  }
  return list;
}

/** X knows one scale for all displays: the text resolution that the desktop has set, 96 being 1. */
export async function readScale(server: DisplayServer): Promise<number> {
  // A missing setting becomes NaN, which fails the comparison and gives 1; 144 gives 1.5.
  const dotsPerInch = Number(await server.resource("Xft.dpi"));
  return dotsPerInch > 0 ? dotsPerInch / 96 : 1;
}

/** The displays in points of the whole desktop. */
export async function listDisplays(server: DisplayServer): Promise<ScreenFacts[]> {
  await asked((answer) => server.randr.QueryVersion(1, 5, answer));
  const [list, scale] = await Promise.all([monitors(server), readScale(server)]);
  return Promise.all(
    list.map(async ({ name, primary, bounds }) => ({
      id: String(name),
      name: await asked<string>((answer) => server.X.GetAtomName(name, answer)),
      primary: primary || list.length === 1,
      bounds: scaled(bounds, 1 / scale),
      scale,
    })),
  );
}
