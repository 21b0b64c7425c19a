import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";

/** Returns a short hash that identifies a long text. */
export const hashText = (text: string) => bytesToHex(sha256(utf8ToBytes(text)));
