import { Trash2 } from "lucide-react";
import type { SheetsTarget } from "#core/api/records/integrations.ts";
import { isOutage } from "#core/session/recovery.ts";
import { useSheetsTargetActions, useSheetsTargets } from "#features/integrations/sheets-targets-data.ts";
import { Button } from "#ui/controls/button.tsx";
import { RenameInput } from "#ui/controls/rename-input.tsx";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { formatRelativeTime } from "#ui/format.ts";
import { ErrorState } from "#ui/status/states.tsx";
import { NewSheetsTarget, OpenSheetLink } from "./new-sheets-target.tsx";

export function SheetsTargetsList() {
  const { data: targets = [], isPending, error, refetch } = useSheetsTargets();
  const actions = useSheetsTargetActions();
  return (
    <div className="grid grid-cols-1 gap-3">
      <p className="text-ink-3 text-label">
        Sheets you can send leads to from Leads and the Chrome extension. Removing one here leaves the
        spreadsheet in your Google Drive.
      </p>
      {targets.length > 0 ? (
        <ul className="grid grid-cols-1 gap-3">
          {targets.map((target) => (
            <SheetsTargetRow key={target.id} target={target} actions={actions} />
          ))}
        </ul>
      ) : error && isOutage(error) ? (
        <ErrorState thing="your sheets" error={error} onRetry={refetch} />
      ) : (
        <p role="status" className="text-copy text-ink-2">
          {isPending ? "Loading…" : "No sheets configured yet."}
        </p>
      )}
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
  actions: ReturnType<typeof useSheetsTargetActions>;
}

function SheetsTargetRow({ target, actions: { rename, setScope, remove } }: SheetsTargetRowProps) {
  const { id, name, scope, mine } = target;
  const isOthers = !mine && scope === "personal";
  const sent = formatRelativeTime(target.last_synced_at);
  return (
    <li className="grid grid-cols-[minmax(0,1fr)_auto_auto_auto] items-center gap-x-2 gap-y-1">
      <RenameInput
        aria-label="Sheet name"
        name={name}
        disabled={isOthers}
        onRename={(name) => rename.run({ id, name })}
      />
      <fieldset disabled={!mine} className="disabled:pointer-events-none disabled:opacity-50">
        <SegmentedFilter
          label={`Who can use ${name}`}
          items={SCOPES}
          value={scope}
          onChange={(chosen) => chosen !== scope && setScope.run({ id, scope: chosen })}
        />
      </fieldset>
      <OpenSheetLink url={target.url} label={`Open ${name}`} />
      <Button
        type="button"
        variant="ghost"
        size="icon-sm"
        aria-label={`Remove ${name}`}
        disabled={isOthers || remove.pending}
        onClick={() => remove.run(id)}
      >
        <Trash2 aria-hidden="true" />
      </Button>
      <p className="col-span-full text-ink-3 text-label">
        Tab {target.sheet_name} · {sent ? `sent ${sent}` : "not sent yet"}
      </p>
    </li>
  );
}
