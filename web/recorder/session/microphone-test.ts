import { showMicrophoneLevel, testMicrophone } from "../capture";
import type { SessionCore } from "./core";

/** Lets people see how loud they are before they record. It listens only while the bar shows that it does. */
export class BarMicrophoneTest {
  private current: { microphone: string; ending: AbortController } | null = null;

  constructor(private readonly core: SessionCore) {}

  start(): void {
    const { core } = this;
    const { microphone } = core.state;
    this.stop();
    if (microphone === "off") return;
    const ending = new AbortController();
    const own = { microphone, ending };
    this.current = own;
    void testMicrophone(microphone === "on" ? undefined : microphone, ending.signal, async (test) => {
      if (test.status === "error") return core.set({ microphoneTest: test });
      const { status, label, level } = test;
      // The bar is told of the levels alone: all that it shows would be too much ten times a second.
      if (core.state.microphoneTest.status !== status) core.set({ microphoneTest: { status, label } });
      if (!(await showMicrophoneLevel(level)) && this.current === own) this.stop();
    });
  }

  stop(): void {
    const { current } = this;
    if (!current) return;
    this.current = null;
    current.ending.abort();
    this.core.set({ microphoneTest: { status: "idle" } });
  }

  /** After each change: whatever the person does next ends it, and takes away what went wrong with it. */
  review(): void {
    const { barOpen, phase, mode, busy, capturingImage, microphone } = this.core.state;
    const isShown = barOpen && phase === "idle" && mode === "video" && !busy && !capturingImage;
    if (!isShown || microphone !== this.current?.microphone) this.stop();
  }
}
