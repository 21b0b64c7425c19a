/*
 * Turns the plan's last operation and the outcome of the latest step into a single message. Work
 * in progress comes first, then a failure with its problems, and otherwise a leftover last_error
 * as a plain note.
 */
import type { AmazonStepOutcome, ShipmentPlan } from "#core/api/records/shipments.ts";
import { operationLabel } from "#features/listings/amazon-names.ts";
import { BulletList } from "#ui/display/bullet-list.tsx";
import { Callout, CalloutDescription, CalloutTitle } from "#ui/status/callout.tsx";
import { PlanNote } from "../parts/plan-parts.tsx";

/** Shows what Amazon is doing with the plan, or why a step failed. */
export function OperationBanner({ plan, outcome }: { plan: ShipmentPlan; outcome?: AmazonStepOutcome }) {
  const { operation, last_error } = plan;
  const label = operationLabel(operation.name);
  if (operation.status === "IN_PROGRESS") {
    return (
      <Callout role="status" variant="amazon">
        <CalloutTitle>Amazon is still working on the {label}.</CalloutTitle>
        <CalloutDescription>
          Use Refresh status in a moment; nothing is sent again on its own.
        </CalloutDescription>
      </Callout>
    );
  }
  // Either source is enough to count as a failure, so a failed outcome shows even if the plan's
  // operation has another status.
  if (operation.status !== "FAILED" && outcome?.status !== "failed")
    return last_error && <PlanNote variant="caution">{last_error}</PlanNote>;

  // An empty problem list in the outcome also falls back to the operation's list.
  const problems = outcome?.problems?.length ? outcome.problems : (operation.problems ?? []);
  const lines = problems.map(({ code, message }) => (code ? `${code}: ${message}` : message));
  // The general error is used only if no problem was listed. Pushing is fine, because map returned
  // a new array.
  if (lines.length === 0 && last_error) lines.push(last_error);
  return (
    <Callout variant="down">
      <CalloutTitle>Amazon couldn't complete the {label}.</CalloutTitle>
      <BulletList items={lines} />
      <CalloutDescription>
        Zanquill didn't retry. Fix what Amazon reports, then try the step again.
      </CalloutDescription>
    </Callout>
  );
}
