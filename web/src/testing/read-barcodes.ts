import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { prepareZXingModule, readBarcodes } from "zxing-wasm/reader";

// Without its own file the decoder would ask the network for one.
const wasm = readFileSync(createRequire(import.meta.url).resolve("zxing-wasm/reader/zxing_reader.wasm"));
prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(wasm).buffer } });

/** The texts of the barcodes in a picture file, read by a decoder that shares no table with the encoders. */
export async function barcodesIn(picture: Uint8Array): Promise<string[]> {
  const found = await readBarcodes(picture, { formats: ["Code128", "PDF417"], textMode: "Plain" });
  return found.map(({ text }) => text);
}
