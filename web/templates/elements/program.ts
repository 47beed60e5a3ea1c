import type { Component } from "solid-js";
import * as solid from "solid-js";
import { ENGINE_ELEMENT_MODULE } from "./module";

/** What a program may import, by the names after "velk-host:". */
const HOST_MODULES: Readonly<Record<string, object>> = {
  "@velk/jsx": ENGINE_ELEMENT_MODULE,
  "solid-js": solid,
};

const shared = globalThis as { __velkHostModules__?: Record<string, object> };
const addresses = new Map<string, string>();

const scriptAddress = (text: string) => URL.createObjectURL(new Blob([text], { type: "text/javascript" }));

/** A module that hands on what this page has loaded already: a second copy of it would know nothing of the first. */
function hostModuleUrl(name: string): string {
  const known = addresses.get(name);
  if (known) return known;
  const members = HOST_MODULES[name];
  if (!members) throw new Error(`There is no module "velk-host:${name}".`);
  shared.__velkHostModules__ ??= {};
  shared.__velkHostModules__[name] = members;
  const names = Object.keys(members).filter((key) => key !== "default");
  const address = scriptAddress(
    `const host = globalThis.__velkHostModules__[${JSON.stringify(name)}];\n` +
      names.map((key) => `export const ${key} = host.${key};`).join("\n"),
  );
  addresses.set(name, address);
  return address;
}

/** Runs a program's text and answers its component. Only for development: it can do whatever this page can. */
export async function compileProgram(code: string): Promise<Component> {
  const bound = code.replace(
    /(["'])velk-host:([^"']+)\1/g,
    (_, quote, name) => quote + hostModuleUrl(name) + quote,
  );
  const address = scriptAddress(bound);
  try {
    const module = (await import(/* @vite-ignore */ address)) as { default?: unknown };
    if (typeof module.default !== "function")
      throw new Error("The project module must default-export a Solid component");
    return module.default as Component;
  } finally {
    URL.revokeObjectURL(address);
  }
}
