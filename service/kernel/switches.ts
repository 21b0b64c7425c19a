import { lackOf, missingRoles, need } from "./access.ts";
import { refuse } from "./refusal.ts";
import type { Workspace } from "./workspace.ts";

/** The positions that the switches were put to, by name; each reading takes one, and the last stays. */
export type Switches = Map<string, string[]>;

const known = new Map<string, readonly string[]>();

/**
 * Lets a test or a try-out choose what chance would: `control.flip({ "settings.deletion": "stops" })`. A switch stands
 * at its first position until then, for all workspaces alike.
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

/** What Amazon makes of the next thing sent to it. Read it once for each thing. */
export const amazonOutcome = switchOf("amazon", [
  "accepted",
  "refused",
  "unknown",
  "in_progress",
  "throttled",
  "permission_missing",
]);

/** Sends one thing to Amazon, for which the connection needs `role`. What Amazon doesn't even look at is refused. */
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
