import { lackOf, missingRoles, need } from "./access.ts";
import { refuse } from "./refusal.ts";
import type { Workspace } from "./workspace.ts";

/** The positions set for each switch. Each read uses up one position, except for the last one, which stays. */
export type Switches = Map<string, string[]>;

const known = new Map<string, readonly string[]>();

/**
 * Lets a test or developer decide what would otherwise be left to chance. Switches apply to all workspaces and start in
 * their first position. `control.flip({ "settings.deletion": "stops" })` changes one.
 */
export function switchOf<const Position extends string>(
  name: string,
  positions: readonly [Position, ...Position[]],
) {
  if (known.has(name)) throw new Error(`Two switches are named "${name}".`);
  known.set(name, positions);
  return ({ switches }: Workspace): Position => {
    const coming = switches.get(name) ?? [];
    const now = coming.length > 1 ? coming.shift() : coming[0];
    return positions.find((position) => position === now) ?? positions[0];
  };
}

export function flip(switches: Switches, changes: Record<string, string | string[]>): void {
  for (const [name, wanted] of Object.entries(changes)) {
    const positions = known.get(name);
    if (!positions) throw new RangeError(`The switches are: ${[...known.keys()].join(", ")}`);
    const coming = [wanted].flat();
    if (!coming.every((it) => positions.includes(it)))
      throw new RangeError(`"${name}" takes: ${positions.join(", ")}`);
    switches.set(name, coming);
  }
}

/**
 * How Amazon responds to the next request. Read this only once per request, because each read can use up a position.
 */
export const amazonOutcome = switchOf("amazon", [
  "accepted",
  "refused",
  "unknown",
  "in_progress",
  "throttled",
  "permission_missing",
]);

/**
 * Simulates a request to Amazon that requires `role`. Refuses if Amazon is too busy or the connection lacks the role.
 */
export function sendToAmazon(workspace: Workspace, role: string) {
  need(workspace, "amazon");
  const outcome = missingRoles(workspace).has(role) ? "permission_missing" : amazonOutcome(workspace);
  if (outcome === "throttled") {
    refuse(429, { code: outcome, reason: "Amazon is busy. Try again in a moment." }, { "retry-after": "30" });
  }
  if (outcome === "permission_missing") {
    refuse(403, { code: outcome, role, reason: lackOf(role) });
  }
  return outcome;
}
