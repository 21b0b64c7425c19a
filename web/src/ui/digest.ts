import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";

/** A short text that stands for a long one. */
export const digestOf = (text: string) => bytesToHex(sha256(utf8ToBytes(text)));
