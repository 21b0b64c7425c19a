import { deserialize, serialize } from "node:v8";
import type { Due } from "./due.ts";
import { readStateTypes } from "./state-types.ts";
import type { Written } from "./store.ts";

const AGENDA = "kernel.due";
/** What all the rest stands on. */
const GROUND = ["kernel.directory", "kernel.world", AGENDA, "account"];

const nameOf = (key: string) => key.split(" ")[0]!;

/** An area's states and tasks name each other's records, so they stay or go together. The kernel's stand alone. */
const areaOf = (name: string) => (name.startsWith("kernel.") ? name : name.split(".")[0]!);

/** What of a state that other code has written can be used, and the areas that have to begin anew. */
export function whatFits(written: Written): { kept: Written | undefined; lost: string[] } {
  const { states, tasks } = readStateTypes();
  const lost = new Set<string>();
  const agendas = new Map<string, Due[]>();
  // A state that the code no longer names is dropped, and troubles no other.
  const named = [...written].filter(([key]) => states.has(nameOf(key)));
  for (const [key, bytes] of named) {
    const piece = deserialize(bytes);
    if (!states.get(nameOf(key))!(piece)) lost.add(areaOf(nameOf(key)));
    else if (nameOf(key) === AGENDA) agendas.set(key, piece);
  }
  for (const { task, data } of [...agendas.values()].flat()) {
    if (tasks.get(task)?.(data) === false) lost.add(areaOf(task));
  }
  if (GROUND.some((area) => lost.has(area))) return { kept: undefined, lost: [...lost] };

  const kept = new Map(named.filter(([key]) => !lost.has(areaOf(nameOf(key)))));
  for (const [key, agenda] of agendas) {
    // A job is no such task: it runs, and fails if its record is gone.
    kept.set(key, serialize(agenda.filter(({ task }) => !(tasks.has(task) && lost.has(areaOf(task))))));
  }
  return { kept, lost: [...lost] };
}
