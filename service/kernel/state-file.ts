import { existsSync, readFileSync, renameSync } from "node:fs";
import { deserialize, serialize } from "node:v8";
import { writeFileAtomically } from "#shared/atomic-file.ts";
import { SECOND } from "./clock.ts";
import { DEFAULT_SEED, type Service, type ServiceOptions, serializeState } from "./service.ts";
import type { SerializedState } from "./store.ts";

/**
 * Increase this when the shape of stored data changes, or when the world's products change, since stored data refers to
 * them.
 */
const VERSION = 8;

interface StateFileContent {
  /** Identifies the version, and the world that the state belongs to. */
  stamp: string;
  /** The service's time when the state was saved. */
  at: number;
  written: SerializedState;
}

const createStamp = ({ seed = DEFAULT_SEED, size = "small" }: ServiceOptions) => `${VERSION} ${size} ${seed}`;

function readContent(path: string): StateFileContent | undefined {
  try {
    return deserialize(readFileSync(path));
  } catch {
    return undefined;
  }
}

/** Keeps a service's state in a file between runs. */
export function openStateFile(path: string, options: ServiceOptions) {
  const stamp = createStamp(options);
  let timer: NodeJS.Timeout | undefined;
  /** Starts as false, so the first write always happens and shows whether the disk is writable. */
  let isSaved = false;

  function write(service: Service, scope: "touched" | "all"): void {
    clearTimeout(timer);
    timer = undefined;
    if (!serializeState(service, scope) && isSaved) return;
    const content: StateFileContent = { stamp, at: service.clock.now(), written: service.store.serialized };
    try {
      writeFileAtomically(path, serialize(content));
      isSaved = true;
    } catch (error) {
      isSaved = false;
      if (service.canSave) console.error(`The sample data can't be saved in ${path}. ${error}`);
    }
    service.canSave = isSaved;
  }

  return {
    /** Returns the last saved state. Renames the file if this version can't read it. */
    read(): { savedAt: number; state: SerializedState } | undefined {
      const content = readContent(path);
      if (content?.stamp === stamp) return { savedAt: content.at, state: content.written };
      if (existsSync(path)) {
        const backupPath = `${path}.${Date.now()}.old`;
        renameSync(path, backupPath);
        console.log(
          `This version can't read the saved sample data, so it starts over. The old file is now ${backupPath}.`,
        );
      }
      return undefined;
    },
    /** Saves any changes within a second. If that fails, it keeps trying. */
    writeSoon(getService: () => Service): void {
      timer ??= setTimeout(() => {
        write(getService(), "touched");
        if (!isSaved) this.writeSoon(getService);
      }, SECOND).unref();
    },
    flush: (service: Service) => write(service, "all"),
  };
}
