/** Pictures as the shell hands them out: PNG bytes. */
import { spawnSync } from "node:child_process";

export class NativeImage {
  constructor(private readonly png: Buffer) {}
  isEmpty = (): boolean => this.png.length === 0;
  toPNG = (): Buffer => this.png;
  toDataURL = (): string => `data:image/png;base64,${this.png.toString("base64")}`;

  /**
   * Width and height follow the 8-byte signature and the 8 bytes of length and type of the first
   * chunk, hence offsets 16 and 20.
   */
  getSize() {
    // The header of a PNG has them at fixed places.
    return this.isEmpty()
      ? { width: 0, height: 0 }
      : { width: this.png.readUInt32BE(16), height: this.png.readUInt32BE(20) };
  }

  resize({ width = -1, height = -1 }: { width?: number; height?: number }): NativeImage {
    // ffmpeg works out a side given as -1 from the other: { width: 32 } turns 64×48 into 32×24.
    const scale = ["-i", "pipe:0", "-vf", `scale=${width}:${height}`, "-f", "image2pipe", "-c:v", "png", "pipe:1"];
    const { stdout, status } = spawnSync("ffmpeg", ["-loglevel", "error", ...scale], {
      input: this.png,
      maxBuffer: 2 ** 28,
    });
    // The status is null, not 0, when ffmpeg is missing or its output passes maxBuffer, so both
    // end here too.
    if (status !== 0) throw new Error("The picture can't be resized without ffmpeg.");
    return new NativeImage(stdout);
  }
}

export const nativeImage = {
  createEmpty: () => new NativeImage(Buffer.alloc(0)),
  createFromBuffer: (bytes: Buffer) => new NativeImage(bytes),
};
