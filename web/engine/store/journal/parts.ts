import { isRecord } from "@contracts/values";
import { STORED_COMPONENTS } from "@engine/world/rows";
import type { Properties } from "./canonical";

// Some components hold settings by their names. Between devices each of them is a property of its own, so that of two
// people who change different ones at the same moment both keep their change. Properties are named in letters and digits.

const NAME_MAX = 64;
/** Ends the component's name, and begins a character that names can't hold. */
const MARK = "0";

const encode = (key: string) =>
  key.replace(/[^A-Za-z1-9]/g, (letter) => MARK + letter.charCodeAt(0).toString(16).padStart(4, "0"));
const decode = (text: string) =>
  text.replace(/0([\da-f]{4})/g, (_, code) => String.fromCharCode(Number.parseInt(code, 16)));

const fieldsApart = new Map<string, string>(
  STORED_COMPONENTS.flatMap(({ name, apart }) => (apart ? [[name, apart] as const] : [])),
);

/** The component to which what travels under a name belongs. */
export const componentNamed = (property: string): string => property.split(MARK, 1)[0]!;

/** Stored components as they travel. */
export function takeApart<Row extends Properties>(row: Row): Row {
  const apart: Record<string, unknown> = { ...row };
  for (const [name, field] of fieldsApart) {
    const component = row[name];
    const settings = isRecord(component) ? component[field] : undefined;
    if (!isRecord(settings)) continue;
    const rest: Record<string, unknown> = {};
    for (const [key, value] of Object.entries(settings)) {
      const property = name + MARK + encode(key);
      if (property.length > NAME_MAX) rest[key] = value;
      else apart[property] = value;
    }
    apart[name] = { ...(component as object), [field]: rest };
  }
  return apart as Row;
}

/** What travelled as stored components. */
export function putTogether(properties: Properties): Properties {
  const whole: Record<string, unknown> = { ...properties };
  for (const property of Object.keys(properties)) {
    const name = componentNamed(property);
    const field = name === property ? undefined : fieldsApart.get(name);
    if (field === undefined) continue;
    delete whole[property];
    const component = whole[name];
    // Somebody took the component away while another person changed this.
    if (!isRecord(component)) continue;
    const key = decode(property.slice(name.length + MARK.length));
    whole[name] = { ...component, [field]: { ...(component[field] as object), [key]: properties[property] } };
  }
  return whole;
}
