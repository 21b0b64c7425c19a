import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { prepareZXingModule, readBarcodes } from "zxing-wasm/reader";

// Provide this file, or the decoder would try to download it.
const wasm = readFileSync(createRequire(import.meta.url).resolve("zxing-wasm/reader/zxing_reader.wasm"));
prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(wasm).buffer } });

/** Reads the barcodes in an image. The decoder shares no code with the application's own encoders. */
export async function readBarcodeTexts(image: Uint8Array): Promise<string[]> {
  const barcodes = await readBarcodes(image, { formats: ["Code128", "PDF417"], textMode: "Plain" });
  return barcodes.map(({ text }) => text);
}
