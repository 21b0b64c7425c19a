import type { Workspace } from "#service/kernel/workspace.ts";
import { contactAmazon } from "./submissions.ts";

/** Access rules for routes that read from Amazon without changing the account. */
export const READ_RULES = { permission: "listings.prepare", requirements: ["amazon"], audit: false } as const;
export const SEND_RULES = {
  permission: "listings.submit_batches",
  requirements: ["real", "amazon"],
} as const;

export function readFromAmazon<Result>(workspace: Workspace, read: () => Result): Result {
  contactAmazon(workspace);
  return read();
}
