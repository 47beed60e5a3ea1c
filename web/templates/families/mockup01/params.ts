import type { Stored } from "../../registry/settings";
import type { DEVICE } from "./device-settings";
import type { PRINTS } from "./print-settings";
import type { SCREENS } from "./screen-settings";

type Named<Settings extends { readonly standard: unknown }> = keyof Settings["standard"] & string;

/** What is stored of a mockup: a setting that it doesn't have is an error of the compiler. */
export type MockupParams = Stored<Named<typeof DEVICE> | Named<typeof SCREENS> | Named<typeof PRINTS>>;
