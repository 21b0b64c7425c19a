import { assertRequirements, describeMissingRole, getMissingRoles } from "./access.ts";
import { rejectRequest } from "./refusal.ts";
import type { Workspace } from "./workspace.ts";

/** The positions set for each switch. Each read uses up one position, except for the last one, which stays. */
export type Switches = Map<string, string[]>;

const positionsBySwitch = new Map<string, readonly string[]>();

/**
 * Lets a test or developer decide what would otherwise be left to chance. Switches apply to all workspaces and start in
 * their first position. `control.flip({ "settings.deletion": "stops" })` changes one.
 */
export function defineSwitch<const Position extends string>(
  name: string,
  positions: readonly [Position, ...Position[]],
) {
  if (positionsBySwitch.has(name)) throw new Error(`Two switches are named "${name}".`);
  positionsBySwitch.set(name, positions);
  return ({ switches }: Workspace): Position => {
    const nextPositions = switches.get(name) ?? [];
    const current = nextPositions.length > 1 ? nextPositions.shift() : nextPositions[0];
    return positions.find((position) => position === current) ?? positions[0];
  };
}

export function setSwitches(switches: Switches, changes: Record<string, string | string[]>): void {
  for (const [name, newPositions] of Object.entries(changes)) {
    const positions = positionsBySwitch.get(name);
    if (!positions) throw new RangeError(`The switches are: ${[...positionsBySwitch.keys()].join(", ")}`);
    const nextPositions = [newPositions].flat();
    if (!nextPositions.every((it) => positions.includes(it)))
      throw new RangeError(`"${name}" takes: ${positions.join(", ")}`);
    switches.set(name, nextPositions);
  }
}

/**
 * How Amazon responds to the next request. Read this only once per request, because each read can use up a position.
 */
export const getAmazonOutcome = defineSwitch("amazon", [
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
  assertRequirements(workspace, "amazon");
  const outcome = getMissingRoles(workspace).has(role) ? "permission_missing" : getAmazonOutcome(workspace);
  if (outcome === "throttled") {
    rejectRequest(
      429,
      { code: outcome, reason: "Amazon is busy. Try again in a moment." },
      { "retry-after": "30" },
    );
  }
  if (outcome === "permission_missing") {
    rejectRequest(403, { code: outcome, role, reason: describeMissingRole(role) });
  }
  return outcome;
}
