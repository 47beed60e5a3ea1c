declare module "three/examples/jsm/libs/zstddec.module.js" {
  export class ZSTDDecoder {
    init(): Promise<void>;
    /** Answers nothing of use when the data is damaged. */
    decode(data: Uint8Array, size?: number): Uint8Array<ArrayBuffer>;
  }
}
