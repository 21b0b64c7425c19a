import { useMemo, useSyncExternalStore } from "react";
import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { countOf, formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { floatingFootBar } from "#ui/page/window-foot.ts";
import { Spinner } from "#ui/status/spinner.tsx";
import type { BoxAutosave, BoxSaveStatus } from "../boxes/box-autosave.ts";
import { isStuck, saveBoxesFirst } from "../boxes/use-box-autosave.ts";
import { failsWith } from "../parts/shipment-error.ts";
import { usePlanEntry } from "../parts/use-plan-entry.ts";
import { packingTally } from "./packing-tally.ts";
import type { GridView } from "./use-grid-view.ts";

const SAVE_TEXTS: Record<BoxSaveStatus, string> = {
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
  const { boxes, status, error } = useSyncExternalStore(store.subscribe, store.get);
  const { packed, total, isComplete, issues, firstFaulty } = useMemo(
    () => packingTally(boxes, plan.items),
    [boxes, plan.items],
  );
  const entry = usePlanEntry(plan.id);
  const loadSaved = useWrite({
    send: entry.fetchLatest,
    onSuccess: (saved) => store.discard(saved),
    fails: failsWith("Couldn't load the saved boxes"),
  });
  const saveAll = useWrite({ send: () => saveBoxesFirst(store) });

  function showFirstIssue() {
    if (firstFaulty) view.controls.goToBox(firstFaulty.key);
    else view.region.current?.scrollIntoView({ block: "start" });
  }
  function discard() {
    store.discard(plan);
    // Refetch the plan, because the failed save may have reached the service anyway.
    entry.refetch();
  }

  return (
    <div
      ref={floatingFootBar}
      className="sticky z-10 flex items-center gap-4 rounded-panel bg-raised px-panel py-2.5 text-copy shadow-pop inset-ring inset-ring-float-edge"
    >
      <div
        role="status"
        className="flex min-w-0 flex-1 flex-wrap items-baseline gap-x-4 gap-y-1.5 @max-3xl/main:gap-x-2.5 @max-3xl/main:text-label tabular-nums"
      >
        <StatusText tone={isComplete ? "pass" : "warn"}>
          {formatInteger(packed)} of {formatInteger(total)} units packed
        </StatusText>
        <span className="text-ink-2">
          {formatInteger(boxes.length)} {boxes.length === 1 ? "box" : "boxes"}
        </span>
        {issues > 0 ? (
          <Button variant="link" className="text-negative" onClick={showFirstIssue}>
            {countOf(issues, "issue")}: show the first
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
          {SAVE_TEXTS[status]}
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
            <Button size="sm" loading={loadSaved.pending} onClick={() => loadSaved.run()}>
              Load the saved boxes
            </Button>
            {plan.editable_boxes && (
              <Button size="sm" disabled={loadSaved.pending} onClick={() => store.overwrite()}>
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
          onClick={() => saveAll.run(undefined, { onSuccess: (isSaved) => isSaved && onContinue() })}
        >
          Continue to confirm
        </Button>
      </div>
    </div>
  );
}
