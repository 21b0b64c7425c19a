import { existsSync, readFileSync, renameSync } from "node:fs";
import { deserialize, serialize } from "node:v8";
import { writeWhole } from "#shared/whole-file.ts";
import { SECOND } from "./clock.ts";
import { SEED, type Service, type ServiceOptions, writeState } from "./service.ts";
import type { Written } from "./store.ts";

/**
 * Increase this when the shape of stored data changes, or when the world's products change, since stored data refers to
 * them.
 */
const VERSION = 6;

interface Content {
  /** Identifies the version, and the world that the state belongs to. */
  stamp: string;
  /** The service's time when the state was saved. */
  at: number;
  written: Written;
}

const stampOf = ({ seed = SEED, size = "small" }: ServiceOptions) => `${VERSION} ${size} ${seed}`;

function contentOf(path: string): Content | undefined {
  try {
    return deserialize(readFileSync(path));
  } catch {
    return undefined;
  }
}

/** Keeps a service's state in a file between runs. */
export function stateFile(path: string, options: ServiceOptions) {
  const stamp = stampOf(options);
  let timer: NodeJS.Timeout | undefined;
  /** Starts as false, so the first write always happens and shows whether the disk is writable. */
  let isSaved = false;

  function write(service: Service, which: "touched" | "all"): void {
    clearTimeout(timer);
    timer = undefined;
    if (!writeState(service, which) && isSaved) return;
    const content: Content = { stamp, at: service.clock.now(), written: service.store.written };
    try {
      writeWhole(path, serialize(content));
      isSaved = true;
    } catch (error) {
      isSaved = false;
      if (service.canSave) console.error(`The sample data can't be saved in ${path}. ${error}`);
    }
    service.canSave = isSaved;
  }

  return {
    /** Returns the last saved state. Renames the file if this version can't read it. */
    read(): Content | undefined {
      const content = contentOf(path);
      if (content?.stamp === stamp) return content;
      if (existsSync(path)) {
        const aside = `${path}.${Date.now()}.old`;
        renameSync(path, aside);
        console.log(
          `This version can't read the saved sample data, so it starts over. The old file is now ${aside}.`,
        );
      }
      return undefined;
    },
    /** Saves any changes within a second. If that fails, it keeps trying. */
    writeSoon(current: () => Service): void {
      timer ??= setTimeout(() => {
        write(current(), "touched");
        if (!isSaved) this.writeSoon(current);
      }, SECOND).unref();
    },
    flush: (service: Service) => write(service, "all"),
  };
}
