import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { deserialize, serialize } from "node:v8";
import { z } from "zod";
import { createWorld } from "../world/world.ts";
import { createClock, SECOND } from "./clock.ts";
import { hash } from "./random.ts";
import { SEED, type Service, type ServiceOptions, writeState } from "./service.ts";

/** Raise it when a state changes its shape or its meaning: files of other versions are set aside. */
const VERSION = 3;

const content = z.object({
  stamp: z.string(),
  /** The service's time when it was written. */
  at: z.number(),
  written: z.map(z.string(), z.instanceof(Uint8Array)),
});

/** State fits the version and the world it was made in; a world's first products stand for all of it. */
function stampOf({ seed = SEED, size = "small" }: ServiceOptions): string {
  const { products } = createWorld(seed, createClock(), 60);
  return [VERSION, size, hash(products.map(({ asin, title }) => asin + title).join())].join(" ");
}

/** The file that keeps a service's state from one run to the next. */
export function stateFile(path: string, options: ServiceOptions) {
  const stamp = stampOf(options);
  let timer: NodeJS.Timeout | undefined;
  let isBehind = false;

  function write(service: Service, which: "touched" | "all"): void {
    clearTimeout(timer);
    timer = undefined;
    try {
      isBehind = writeState(service, which) || isBehind;
      if (!isBehind) return;
      mkdirSync(dirname(path), { recursive: true });
      writeFileSync(
        `${path}.new`,
        serialize({ stamp, at: service.clock.now(), written: service.store.written }),
      );
      renameSync(`${path}.new`, path);
      isBehind = false;
    } catch (error) {
      isBehind = true;
      console.error(`The sample data couldn't be saved in ${path}.`, error);
    }
  }

  return {
    /** What the file holds; nothing when there is none, or when it doesn't fit and was set aside. */
    read(): z.output<typeof content> | undefined {
      if (!existsSync(path)) return undefined;
      const held = contentOf(readFileSync(path));
      if (held?.stamp === stamp) return held;
      const aside = `${path}.${Date.now()}.old`;
      renameSync(path, aside);
      console.log(`The saved sample data no longer fits and begins anew. The old file is ${aside}.`);
      return undefined;
    },
    /** Writes within a second, if anything that was asked for has changed. */
    writeSoon(current: () => Service): void {
      timer ??= setTimeout(() => write(current(), "touched"), SECOND).unref();
    },
    flush: (service: Service) => write(service, "all"),
  };
}

function contentOf(bytes: Buffer) {
  try {
    return content.parse(deserialize(bytes));
  } catch {
    return undefined;
  }
}
