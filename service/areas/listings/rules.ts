import type { Workspace } from "#service/kernel/workspace.ts";
import { askAmazon } from "./submissions.ts";

/** A read at Amazon that leaves the workspace's own data as it was. */
export const READS_AMAZON = { right: "listings.prepare", needs: ["amazon"], audit: false } as const;
export const SENDS = { right: "listings.submit_batches", needs: ["real", "amazon"] } as const;

export function fromAmazon<Answer>(workspace: Workspace, read: () => Answer): Answer {
  askAmazon(workspace);
  return read();
}
