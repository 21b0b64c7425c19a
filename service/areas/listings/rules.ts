import type { Workspace } from "#service/kernel/workspace.ts";
import { askAmazon } from "./submissions.ts";

/** Access rules for routes that read from Amazon without changing the account. */
export const READS_AMAZON = { right: "listings.prepare", needs: ["amazon"], audit: false } as const;
export const SENDS = { right: "listings.submit_batches", needs: ["real", "amazon"] } as const;

export function fromAmazon<Answer>(workspace: Workspace, read: () => Answer): Answer {
  askAmazon(workspace);
  return read();
}
