/*
 * Shows the packing progress, the number of issues and the save status below the grid, and leads
 * back or on to the next step. Boxes, status and error come from the autosave store, while the
 * planned products come from the plan. When a save has failed or met a conflict, the bar offers
 * ways out, and Continue stays disabled while the status is stuck. Otherwise, Continue first tries
 * to save and moves on only if that worked.
 */
import { useMemo, useSyncExternalStore } from "react";
import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { formatCount, formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { floatingFootBarRef } from "#ui/page/window-foot.ts";
import { Spinner } from "#ui/status/spinner.tsx";
import type { BoxAutosave, BoxSaveStatus } from "../boxes/box-autosave.ts";
import { isStuck, trySaveBoxes } from "../boxes/use-box-autosave.ts";
import { createErrorFormatter } from "../parts/shipment-error.ts";
import { usePlanCache } from "../parts/use-plan-cache.ts";
import { summarizePacking } from "./packing-tally.ts";
import type { GridView } from "./use-grid-view.ts";

/**
 * The Record type makes the compiler demand a label for any status that is added.
 */
const STATUS_LABELS: Record<BoxSaveStatus, string> = {
  saved: "Saved",
  unsaved: "Not saved yet",
  saving: "Saving boxes",
  failed: "Not saved",
  conflict: "Not saved: the boxes changed elsewhere",
};

interface PackStatusBarProps {
  plan: ShipmentPlan;
  store: BoxAutosave;
  view: GridView;
  onBack(): void;
  onContinue(): void;
}

export function PackStatusBar({ plan, store, view, onBack, onContinue }: PackStatusBarProps) {
  // Both functions are passed without their object, so they must not depend on "this". React also
  // needs get to return the same snapshot until something changes, or it would keep rendering.
  const { boxes, status, error } = useSyncExternalStore(store.subscribe, store.get);
  // Recomputed only if the boxes or the products change. An issue count of 0 isn't enough for "No
  // issues": the bar also needs at least one box and no validation issue in the plan that lacks a
  // box.
  const { packedUnits, plannedUnits, isComplete, issueCount, firstInvalidBox } = useMemo(
    () => summarizePacking(boxes, plan.items),
    [boxes, plan.items],
  );
  const planCache = usePlanCache(plan.id);
  // Resolves a conflict in favor of the saved boxes. The local edits are dropped only after the
  // latest plan has arrived, so they survive a failed load.
  const loadSavedBoxes = useWrite({
    send: planCache.fetchLatest,
    onSuccess: (savedPlan) => store.discard(savedPlan),
    errorMessage: createErrorFormatter("Couldn't load the saved boxes"),
  });
  // Yields whether the boxes are saved. The Continue button checks this before it calls
  // onContinue.
  const saveBoxes = useWrite({ send: () => trySaveBoxes(store) });

  // Goes to the first invalid box. If the issues don't belong to a box, there is none to go to,
  // and the start of the grid's region is scrolled into view.
  function showFirstIssue() {
    if (firstInvalidBox) view.controls.goToBox(firstInvalidBox.key);
    else view.region.current?.scrollIntoView({ block: "start" });
  }
  // Returns at once to the boxes of the plan at hand, without waiting for the service. The refetch
  // then corrects them if needed.
  function discard() {
    store.discard(plan);
    // Refetch the plan, because the failed save may have reached the service anyway.
    planCache.refetch();
  }

  return (
    <div
      ref={floatingFootBarRef}
      className="sticky z-10 flex items-center gap-4 rounded-panel bg-raised px-panel py-2.5 text-copy shadow-pop inset-ring inset-ring-float-edge"
    >
      <div
        role="status"
        className="flex min-w-0 flex-1 flex-wrap items-baseline gap-x-4 gap-y-1.5 @max-3xl/main:gap-x-2.5 @max-3xl/main:text-label tabular-nums"
      >
        <StatusText tone={isComplete ? "pass" : "warn"}>
          {formatInteger(packedUnits)} of {formatInteger(plannedUnits)} units packed
        </StatusText>
        <span className="text-ink-2">
          {formatInteger(boxes.length)} {boxes.length === 1 ? "box" : "boxes"}
        </span>
        {issueCount > 0 ? (
          <Button variant="link" className="text-negative" onClick={showFirstIssue}>
            {formatCount(issueCount, "issue")}: show the first
          </Button>
        ) : (
          boxes.length > 0 &&
          plan.validation.issues.every(({ box }) => box != null) && (
            <StatusText tone="pass">No issues</StatusText>
          )
        )}
        <span
          className={`flex items-center gap-1.5 ${isStuck(status) ? "font-medium text-negative" : "text-ink-3"}`}
        >
          {status === "saving" && <Spinner />}
          {STATUS_LABELS[status]}
        </span>
        {status === "failed" && (
          <div className="flex basis-full flex-wrap items-center gap-2">
            <span className="text-ink-2">{error}</span>
            {plan.editable_boxes && (
              <Button size="sm" onClick={() => store.retry()}>
                Retry
              </Button>
            )}
            <Button size="sm" variant="ghost" onClick={discard}>
              Discard my changes
            </Button>
          </div>
        )}
        {status === "conflict" && (
          <div className="flex basis-full flex-wrap gap-2">
            <Button size="sm" loading={loadSavedBoxes.pending} onClick={() => loadSavedBoxes.run()}>
              Load the saved boxes
            </Button>
            {plan.editable_boxes && (
              <Button size="sm" disabled={loadSavedBoxes.pending} onClick={() => store.overwrite()}>
                Keep mine and save over them
              </Button>
            )}
          </div>
        )}
      </div>
      <div className="flex gap-2">
        <Button onClick={onBack}>Back to products</Button>
        <Button
          variant="primary"
          disabled={isStuck(status)}
          onClick={() => saveBoxes.run(undefined, { onSuccess: (isSaved) => isSaved && onContinue() })}
        >
          Continue to confirm
        </Button>
      </div>
    </div>
  );
}
