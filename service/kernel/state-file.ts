import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { dirname } from "node:path";
import { deserialize, serialize } from "node:v8";
import { crc32, deflateSync, inflateSync } from "node:zlib";
import { replaceFile } from "#shared/whole-file.ts";
import { SECOND } from "./clock.ts";
import { SEED, type Service, type ServiceOptions, writeState } from "./service.ts";
import type { Written } from "./store.ts";

/** Raise it with every change to the shape of stored data, or to the world's products, which that data names. */
const VERSION = 4;

interface Content {
  /** The version, and the world in which the state was made. */
  stamp: string;
  /** The service's time when it was written. */
  at: number;
  written: Written;
}

const stampOf = ({ seed = SEED, size = "small" }: ServiceOptions) => `${VERSION} ${size} ${seed}`;

/** Only a piece that has changed is packed anew. */
const packed = new WeakMap<Uint8Array, Uint8Array>();

const withPieces = (content: Content, turn: (bytes: Uint8Array) => Uint8Array): Content => ({
  ...content,
  written: new Map(Array.from(content.written, ([key, bytes]) => [key, turn(bytes)])),
});

function pack(bytes: Uint8Array): Uint8Array {
  if (!packed.has(bytes)) packed.set(bytes, deflateSync(bytes, { level: 1 }));
  return packed.get(bytes)!;
}

function unpack(small: Uint8Array): Uint8Array {
  const bytes = inflateSync(small);
  packed.set(bytes, small);
  return bytes;
}

const CHECKSUM_BYTES = 4;
const checksumOf = (body: Uint8Array) => Buffer.from(Uint32Array.of(crc32(body)).buffer);

function encode(content: Content): Buffer {
  const body = serialize(withPieces(content, pack));
  return Buffer.concat([checksumOf(body), body]);
}

/** Nothing of a file that is missing, cut or damaged. */
function contentOf(path: string): Content | undefined {
  try {
    const bytes = readFileSync(path);
    const body = bytes.subarray(CHECKSUM_BYTES);
    const isWhole = checksumOf(body).equals(bytes.subarray(0, CHECKSUM_BYTES));
    return isWhole ? withPieces(deserialize(body), unpack) : undefined;
  } catch {
    return undefined;
  }
}

/** One alone may be a virus scanner's, which looks at a new file for a moment. */
const MOST_FAILURES = 2;

/** The file that keeps a service's state from one run to the next, and beside it the one that it last replaced. */
export function stateFile(path: string, options: ServiceOptions) {
  const stamp = stampOf(options);
  const previous = `${path}.previous`;
  let timer: NodeJS.Timeout | undefined;
  /** How often the file couldn't be written, one time after the other. Before the first save it counts as once. */
  let failures = 1;

  function save({ at, written }: Pick<Content, "at" | "written">): void {
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(`${path}.new`, encode({ stamp, at, written }), { flush: true });
    if (existsSync(path)) copyFileSync(path, previous);
    replaceFile(`${path}.new`, path);
  }

  function attempt(saving: () => void): void {
    try {
      saving();
      failures = 0;
    } catch (error) {
      if (++failures === MOST_FAILURES) console.error(`The sample data can't be saved in ${path}. ${error}`);
    }
  }

  function write(service: Service, which: "touched" | "all"): void {
    clearTimeout(timer);
    timer = undefined;
    attempt(() => {
      if (writeState(service, which) || failures > 0)
        save({ at: service.clock.now(), written: service.store.written });
    });
    service.canSave = failures < MOST_FAILURES;
  }

  function setAside(why: string): undefined {
    const aside = `${path}.${Date.now()}.old`;
    renameSync(path, aside);
    rmSync(previous, { force: true });
    console.log(`The saved sample data ${why}. The old file is ${aside}.`);
  }

  return {
    /** Returns what was saved last. A file that can't be used is set aside as it is. */
    read(): Pick<Content, "at" | "written"> | undefined {
      if (!existsSync(path)) return undefined;
      const whole = contentOf(path);
      if (whole?.stamp === stamp) return whole;
      const held = whole ?? contentOf(previous);
      if (!held) return setAside("can't be read and starts over");
      if (held.stamp !== stamp) return setAside("was made by another version and starts over");
      setAside("is damaged and goes on from the save before");
      attempt(() => save(held));
      return held;
    },
    /** Writes what has changed now; anything, if the file hasn't been written yet. */
    write: (service: Service) => write(service, "touched"),
    /** Writes within a second, if anything that was asked for has changed, and goes on trying. */
    writeSoon(current: () => Service): void {
      timer ??= setTimeout(() => {
        write(current(), "touched");
        if (failures > 0) this.writeSoon(current);
      }, SECOND).unref();
    },
    flush(service: Service): void {
      write(service, "all");
      if (failures > 0) write(service, "all");
    },
  };
}
