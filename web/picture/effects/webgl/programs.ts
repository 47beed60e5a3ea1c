import { notePictureChange } from "@document/world/core";
import type { EffectDefinition } from "../registry/definition";
import { loadProgramText } from "./program-text";

/** A program for one effect on one context. */
export interface EffectProgram {
  handle: WebGLProgram;
  /** Null where the program has no such uniform. */
  locations: Map<string, WebGLUniformLocation | null>;
}

type State = { program: EffectProgram } | "pending" | "broken";

const POLL_MS = 16;

/** Links programs without holding up the page, each once for a context. */
export class EffectPrograms {
  private readonly states = new Map<string, { state: State; ready: Promise<void> }>();
  private readonly parallel: { COMPLETION_STATUS_KHR: number } | null;
  private linking = Promise.resolve();
  private isDropped = false;

  constructor(private readonly gl: WebGL2RenderingContext) {
    this.parallel = gl.getExtension("KHR_parallel_shader_compile");
  }

  /** Fulfils once it is known whether the effect can be drawn. */
  prepare(definition: EffectDefinition): Promise<void> {
    const known = this.states.get(definition.key);
    if (known) return known.ready;
    const entry = { state: "pending" as State, ready: Promise.resolve() };
    this.states.set(definition.key, entry);
    entry.ready = this.build(definition).then(
      (program) => {
        entry.state = { program };
        notePictureChange();
      },
      (error) => {
        entry.state = "broken";
        if (!this.isDropped) console.error("[velk-shaders]", definition.key, error);
      },
    );
    return entry.ready;
  }

  get({ key }: EffectDefinition): EffectProgram | null {
    const state = this.states.get(key)?.state;
    return typeof state === "object" ? state.program : null;
  }

  isBroken = ({ key }: EffectDefinition): boolean => this.states.get(key)?.state === "broken";

  /** For a context that was lost, whose programs went with it. */
  drop(): void {
    this.isDropped = true;
  }

  private async build(definition: EffectDefinition): Promise<EffectProgram> {
    const { gl } = this;
    const text = await loadProgramText(definition);
    const handle = gl.createProgram();
    const shaders = (["vertex", "fragment"] as const).map((stage) => {
      const shader = gl.createShader(stage === "vertex" ? gl.VERTEX_SHADER : gl.FRAGMENT_SHADER);
      if (!shader || !handle) throw new Error("The program can't be created");
      gl.shaderSource(shader, text[stage]);
      gl.compileShader(shader);
      gl.attachShader(handle, shader);
      return shader;
    });
    gl.linkProgram(handle);
    await this.linked(handle);
    if (!gl.getProgramParameter(handle, gl.LINK_STATUS)) {
      const reasons = [gl.getProgramInfoLog(handle), ...shaders.map((shader) => gl.getShaderInfoLog(shader))];
      gl.deleteProgram(handle);
      throw new Error(`The program failed to link: ${reasons.filter(Boolean).join("\n")}`);
    }
    for (const shader of shaders) gl.deleteShader(shader);
    return { handle, locations: new Map() };
  }

  /** Asking too early waits for the link, so drivers that can't tell are asked for one program at a time. */
  private async linked(handle: WebGLProgram): Promise<void> {
    const pause = () => new Promise<void>((resolve) => setTimeout(resolve, POLL_MS));
    if (!this.parallel) {
      this.linking = this.linking.then(pause);
      return this.linking;
    }
    const { COMPLETION_STATUS_KHR: isComplete } = this.parallel;
    while (!this.isDropped && this.gl.getProgramParameter(handle, isComplete) === false) await pause();
  }
}
