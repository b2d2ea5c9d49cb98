/** Pictures as the shell hands them out; only PNG bytes are kept, and nothing is decoded. */
export class NativeImage {
  constructor(private readonly png: Buffer) {}
  isEmpty = (): boolean => this.png.length === 0;
  toPNG = (): Buffer => this.png;
  toDataURL = (): string => `data:image/png;base64,${this.png.toString("base64")}`;
  getSize = () => ({
    width: this.isEmpty() ? 0 : this.png.readUInt32BE(16),
    height: this.isEmpty() ? 0 : this.png.readUInt32BE(20),
  });
}

export const nativeImage = {
  createEmpty: () => new NativeImage(Buffer.alloc(0)),
  createFromBuffer: (bytes: Buffer) => new NativeImage(bytes),
};
