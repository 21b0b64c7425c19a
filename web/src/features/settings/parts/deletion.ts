/*
 * Turns the service's records about deleting a workspace or an account into sentences for the
 * user. One function words a workspace deletion that stopped partway, the other lists what
 * deleting an account would take along. Both only build text and delete nothing themselves.
 */
import type { DeletionPreview, WorkspaceDeletionProgress } from "#core/api/records/account.ts";
import { formatCount } from "#shared/format.ts";

const WORKSPACE_DELETION_STEPS = new Map([
  ["subscription_canceled", "the subscription was canceled"],
  ["documents_deleted", "uploaded documents were deleted"],
  ["integrations_revoked", "connected Google access was revoked"],
  ["data_deleted", "the workspace's data was deleted"],
]);

export function workspaceDeletionIncompleteText({ completed }: WorkspaceDeletionProgress): string {
  // A code that the map doesn't know still reads as words: "cache_cleared" would become "cache
  // cleared".
  const steps = completed.map((code) => WORKSPACE_DELETION_STEPS.get(code) ?? code.replaceAll("_", " "));
  const completedText =
    steps.length > 0 ? `Already done, and not undone: ${steps.join("; ")}.` : "Nothing was deleted yet.";
  return `Deleting this workspace didn't finish. ${completedText} Delete it again to finish.`;
}

export function accountDeletionSummary(preview?: DeletionPreview): string[] {
  if (!preview) return [];
  const lines = preview.sole_owned.map(({ name, is_demo, other_members }) => {
    const deletionText = `${name}${is_demo ? " (sample data)" : ""} is deleted with your account`;
    return other_members > 0
      ? `${deletionText}, and ${formatCount(other_members, "other member")} lose access. To keep it, make one of them an owner first.`
      : `${deletionText}.`;
  });
  // Zero adds no line. One has its own sentence because the noun, the verb and the pronoun all
  // differ from the plural.
  const otherCount = preview.other_workspaces;
  if (otherCount === 1) lines.push("You leave 1 other workspace; it stays with its other owners.");
  if (otherCount > 1)
    lines.push(`You leave ${otherCount} other workspaces; they stay with their other owners.`);
  return lines;
}
