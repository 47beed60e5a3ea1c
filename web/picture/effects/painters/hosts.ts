/*
 * Keeps at most one drawing host per shader fill, in the fill's slot of the ShaderHost component,
 * and makes it when it is first asked for. A changed code or paint kind, deletion or culling
 * disposes the host, and a later request builds a new one. Waiting for a layer's fills goes
 * through the same lookup, so it already starts the hosts that drawing will find.
 */
import {
  attachComponent,
  type EditorWorld,
  hasComponent,
  onComponent,
  PaintKind,
} from "@document/world/core";
import { finerPictures } from "@picture/media/shown";
import type { ShaderFills } from "@picture/paint";
import { shaderSourceOf } from "@picture/paint";
import { evaluateShaderUniforms } from "../document/shader-channels";
import type { StoredParams } from "../registry/codec";
import { getEffectForPaintId } from "../registry/registry";
import { prepareEffectImage } from "../webgl/image-preparation";
import { EffectShaderPainter, type ShaderHost } from "./effect-painter";
import { isAdmittedProgram, ShaderProgramHost } from "./program-host";

/**
 * A registered effect wins; any other text gets a host only if it was admitted on this device.
 */
function createShaderHost(code: string): ShaderHost | null {
  const definition = getEffectForPaintId(code);
  if (definition) return new EffectShaderPainter(code, definition);
  return isAdmittedProgram(code) ? new ShaderProgramHost(code) : null;
}

/** Who draws a shader fill. Null for one that names nothing we know. */
export function ensureShaderHost(world: EditorWorld, fill: number): ShaderHost | null {
  const { Shader, ShaderHost: hosts } = world.components;
  const code = hasComponent(world, fill, Shader) ? Shader.code[fill] : "";
  const held = hosts[fill] as ShaderHost | null | undefined;
  if (held && held.code === code) return held;
  held?.dispose();
  const host = code ? createShaderHost(code) : null;
  if (host) attachComponent(world, fill, hosts, false);
  // Null is stored as well. Otherwise the disposed host would stay in the slot and be handed out
  // again once the fill returned to its old code.
  hosts[fill] = host;
  return host;
}

function dropShaderHost(world: EditorWorld, fill: number): void {
  const { ShaderHost: hosts } = world.components;
  (hosts[fill] as ShaderHost | null | undefined)?.dispose();
  if (hosts[fill]) hosts[fill] = null;
}

const NO_PARAMS: StoredParams = {};

export const shaders: ShaderFills = {
  hostOf: ensureShaderHost,
  uniformsOf: (world, layer, fill) => evaluateShaderUniforms(world, layer, fill) ?? NO_PARAMS,
};

/** The kind of a fill was set. */
export function paintChanged(world: EditorWorld, fill: number): void {
  if (world.components.Paint[fill] !== PaintKind.SHADER) dropShaderHost(world, fill);
}

/** Out of sight, a fill lets go of the graphics card. */
export function dropUnusedHosts(world: EditorWorld): void {
  const { Cache, Culled, Deleted } = world.components;
  onComponent(world, "add", Deleted, (eid) => dropShaderHost(world, eid));
  onComponent(world, "add", Culled, (eid) => {
    // Culling marks the layer, while the hosts belong to its fills, so each of them is dropped by
    // itself.
    for (const fill of Cache.fills[eid] ?? []) dropShaderHost(world, fill);
  });
}

/** Fulfils once a layer's shader fills can be drawn; `media` is what the pictures beneath them wait for. */
export function shaderFillsReady(
  world: EditorWorld,
  layer: number,
  media: readonly Promise<unknown>[],
): Promise<unknown>[] {
  const { Cache, Hidden, Paint } = world.components;
  const fills = Cache.fills[layer] ?? [];
  return fills.flatMap((fill, index) => {
    if (Paint[fill] !== PaintKind.SHADER || hasComponent(world, fill, Hidden)) return [];
    const host = ensureShaderHost(world, fill);
    const ready = host?.whenReady();
    const kind = getEffectForPaintId(world.components.Shader.code[fill])?.image;
    // Preparing needs a picture beneath: the first fill has none, and a raw image is used as it
    // is. For a photo at index 0 and a shader at index 1, the shader waits for the photo.
    if (!host || !kind || kind === "raw" || index === 0 || !media.length) return ready ?? [];
    const prepare = async () => {
      await Promise.all(media);
      // Read anew on each call, because the picture may be another one after the wait for finer
      // ones.
      const read = () => shaderSourceOf(world, layer, fills[index - 1], host);
      // Among many photos it may be held smaller than it is read here.
      if (read()) await finerPictures(world);
      const picture = read();
      if (picture) await prepareEffectImage(kind, picture.source, true).promise;
    };
    return [prepare(), ...(ready ? [ready] : [])];
  });
}
