import { existsSync, readFileSync, renameSync } from "node:fs";
import { deserialize, serialize } from "node:v8";
import { writeWhole } from "#shared/whole-file.ts";
import { SECOND } from "./clock.ts";
import { SEED, type Service, type ServiceOptions, writeState } from "./service.ts";
import type { Written } from "./store.ts";

/** Raise it with every change to the shape of stored data, or to the world's products, which that data names. */
const VERSION = 6;

interface Content {
  /** The version, and the world in which the state was made. */
  stamp: string;
  /** The service's time when it was written. */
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

/** The file that keeps a service's state from one run to the next. */
export function stateFile(path: string, options: ServiceOptions) {
  const stamp = stampOf(options);
  let timer: NodeJS.Timeout | undefined;
  /** False until the first save, which shows whether there is room for one. */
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
    /** Returns what was saved last. A file that can't be used is set aside. */
    read(): Content | undefined {
      const content = contentOf(path);
      if (content?.stamp === stamp) return content;
      if (existsSync(path)) {
        const aside = `${path}.${Date.now()}.old`;
        renameSync(path, aside);
        console.log(
          `This version can't use the saved sample data and starts over. The old file is ${aside}.`,
        );
      }
      return undefined;
    },
    /** Writes within a second, if anything that was asked for has changed, and goes on trying. */
    writeSoon(current: () => Service): void {
      timer ??= setTimeout(() => {
        write(current(), "touched");
        if (!isSaved) this.writeSoon(current);
      }, SECOND).unref();
    },
    flush: (service: Service) => write(service, "all"),
  };
}
