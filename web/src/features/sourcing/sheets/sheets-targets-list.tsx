/*
 * Lists the configured sheets as editable rows, with a control below them for adding another. The
 * list component owns the one removal write and hands it to every row, so while a removal is
 * pending the remove buttons of all rows are disabled. Each row saves its own name and scope
 * through an autosave hook and takes the scope it shows from that hook.
 */
import { Trash2 } from "lucide-react";
import type { SheetsTarget } from "#core/api/records/integrations.ts";
import { isOutage } from "#core/page/recovery.ts";
import {
  useRemoveSheetsTarget,
  useSheetsTargetAutosave,
  useSheetsTargets,
} from "#features/integrations/sheets-targets-data.ts";
import { Button } from "#ui/controls/button.tsx";
import { isNewName } from "#ui/controls/typed-text.ts";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { CommitInput } from "#ui/form/commit-input.tsx";
import { useAge } from "#ui/hooks/use-age.ts";
import { ErrorState } from "#ui/status/states.tsx";
import { NewSheetsTarget, OpenSheetLink } from "./new-sheets-target.tsx";

export function SheetsTargetsList() {
  const { data: targets = [], isPending, error, refetch } = useSheetsTargets();
  const removal = useRemoveSheetsTarget();

  // Loaded rows are checked first, so if there are both rows and an error, the rows stay on
  // screen. Only an error that `isOutage` accepts gets the view with a retry; anything else ends
  // in the status text.
  function renderTargets() {
    if (targets.length > 0)
      return (
        <ul className="grid grid-cols-1 gap-3">
          {targets.map((target) => (
            <SheetsTargetRow key={target.id} target={target} removal={removal} />
          ))}
        </ul>
      );
    if (error && isOutage(error))
      return <ErrorState dataName="your sheets" error={error} onRetry={refetch} />;
    return (
      <p role="status" className="text-copy text-ink-2">
        {isPending ? "Loading…" : "No sheets configured yet."}
      </p>
    );
  }

  return (
    <div className="grid grid-cols-1 gap-3">
      <p className="text-ink-3 text-label">
        Sheets you can send leads to from Leads and the Chrome extension. Removing one here leaves the
        spreadsheet in your Google Drive.
      </p>
      {renderTargets()}
      <NewSheetsTarget className="justify-self-start" />
    </div>
  );
}

const SCOPES = [
  { value: "workspace", label: "Workspace" },
  { value: "personal", label: "Only me" },
] as const;

interface SheetsTargetRowProps {
  target: SheetsTarget;
  removal: ReturnType<typeof useRemoveSheetsTarget>;
}

/**
 * A name is sent only if `isNewName` accepts it against the stored one, and it is trimmed first.
 * Choosing the scope that is already selected sends nothing.
 */
function SheetsTargetRow({ target, removal }: SheetsTargetRowProps) {
  const { id, name, mine } = target;
  const [{ scope }, update] = useSheetsTargetAutosave(target);
  // Locks the name and the remove button of somebody else's personal sheet. With `mine` false and
  // the scope "workspace" this is false, so the sheet can be renamed and removed, but its scope
  // can't be changed, because the fieldset depends on `mine` alone.
  const isReadOnly = !mine && scope === "personal";
  const sentAge = useAge(target.last_synced_at);
  return (
    <li className="grid grid-cols-[minmax(0,1fr)_auto_auto_auto] items-center gap-x-2 gap-y-1">
      <div>
        <CommitInput
          aria-label="Sheet name"
          value={name}
          disabled={isReadOnly}
          onCommit={(text) => isNewName(text, name) && update.runAsync({ name: text.trim() })}
        />
      </div>
      <fieldset disabled={!mine} className="disabled:pointer-events-none disabled:opacity-50">
        <SegmentedFilter
          label={`Who can use ${name}`}
          items={SCOPES}
          value={scope}
          onChange={(newScope) => newScope !== scope && update.run({ scope: newScope })}
        />
      </fieldset>
      <OpenSheetLink url={target.url} label={`Open ${name}`} />
      <Button
        type="button"
        variant="ghost"
        size="icon-sm"
        aria-label={`Remove ${name}`}
        disabled={isReadOnly || removal.pending}
        onClick={() => removal.run(id)}
      >
        <Trash2 aria-hidden="true" />
      </Button>
      <p className="col-span-full text-ink-3 text-label">
        Tab {target.sheet_name} · {sentAge ? `sent ${sentAge}` : "not sent yet"}
      </p>
    </li>
  );
}
