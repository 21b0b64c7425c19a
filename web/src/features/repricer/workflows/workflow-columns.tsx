/*
 * Defines the columns of the workflow table, including a switch that turns a workflow on or off
 * directly in its row. The switch doesn't send the row as displayed: it reads the latest stored
 * workflow, changes the enabled flag and writes the result back. The name cell also spells out the
 * trigger and the actions as one sentence. A workflow without an enabled flag counts as on
 * throughout.
 */
import { Fragment } from "react";
import { repricerApi } from "#core/api/operations/repricer.ts";
import type { Workflow } from "#core/api/records/repricer-workflows.ts";
import { formatDateTime } from "#shared/format.ts";
import { Switch } from "#ui/controls/switch.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { createPartialUpdate, createRecordReader } from "#ui/form/read-then-write.ts";
import { useCurrency } from "#ui/money/money-currency.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { RowButtons } from "#ui/table/row-actions.tsx";
import { useRepricerStrategies } from "../parts/queries.ts";
import { useRepricerRole, useRepricerWrite } from "../parts/requests.ts";
import { actionSummary, triggerSummary, workflowBody } from "./workflow-model.ts";

function WorkflowEnabledSwitch({ workflow }: { workflow: Workflow }) {
  const { id, name, enabled = true } = workflow;
  const { canWrite } = useRepricerRole();
  // This state belongs to one row, so a pending change disables that row's switch and leaves the
  // others usable.
  const toggle = useRepricerWrite({
    send(enabled: boolean) {
      // The row may be out of date. Reading the stored body first means that a colleague's rename,
      // for example, survives the switch. The trigger is also written back as stored, without
      // being migrated to the newer schedule form.
      const fetchLatestBody = createRecordReader(repricerApi.workflows, id, workflowBody);
      const updateWorkflow = createPartialUpdate(
        id,
        // If the workflow has been deleted, send the version shown here. The service then responds that the workflow is
        // gone.
        async () => (await fetchLatestBody()) ?? workflowBody(workflow),
        (body) => repricerApi.updateWorkflow(id, body),
      );
      return updateWorkflow({ enabled });
    },
    successMessage: (_, isOn) => (isOn ? `“${name}” is on.` : `“${name}” is off: its schedule stops.`),
    errorMessage: "Not changed",
  });
  return (
    <Switch
      size="sm"
      aria-label={`${name} on`}
      checked={enabled}
      disabled={!canWrite || toggle.pending}
      onCheckedChange={(isOn) => toggle.run(isOn)}
    />
  );
}

function WorkflowName({ workflow: { name, enabled = true, trigger, actions } }: { workflow: Workflow }) {
  const strategies = useRepricerStrategies().data;
  const currency = useCurrency();
  // Falls back to "a strategy" while the strategies are loading, and for an id that isn't among
  // them.
  const getStrategyName = (id: string) => strategies?.find((it) => it.id === id)?.name ?? "a strategy";
  return (
    <div className="py-1 wrap-anywhere">
      <div className={`font-medium ${enabled ? "text-ink" : "text-ink-3"}`}>{name}</div>
      <p className="text-ink-2 text-label">
        {trigger.type !== "new_listing" && <MutedText>When </MutedText>}
        {triggerSummary(trigger)}
        {[...actions.entries()].map(([index, action]) => (
          <Fragment key={index}>
            <MutedText>, then </MutedText>
            {actionSummary(action, getStrategyName, currency)}
          </Fragment>
        ))}
      </p>
    </div>
  );
}

export const WORKFLOW_COLUMNS: DataTableColumn<Workflow>[] = [
  {
    id: "state",
    header: "On",
    width: 64,
    hideable: false,
    cell: (workflow) => <WorkflowEnabledSwitch workflow={workflow} />,
  },
  {
    id: "name",
    header: "Workflow",
    hideable: false,
    sortable: true,
    // Lower case keeps "apple" and "Banana" in alphabetical order, where a plain comparison would
    // put capitals first.
    sortValue: ({ name }) => name.toLowerCase(),
    className: "whitespace-normal",
    cell: (workflow) => <WorkflowName workflow={workflow} />,
  },
  {
    id: "last_run",
    header: "Last run",
    width: 112,
    sortable: true,
    // Sorts by the raw timestamp, because the cell shows a relative time that has no sortable
    // order.
    sortValue: (it) => it.last_run_at,
    cell: (it) => <RelativeTime timestamp={it.last_run_at} fallback={<MutedText>Never</MutedText>} />,
  },
  {
    id: "next_run",
    header: "Next run",
    width: 180,
    priority: "medium",
    sortable: true,
    sortValue: (it) => it.next_run_at,
    // Without a next run, the cell has to tell two cases apart: a workflow that is off, and one
    // that is on but has no planned time, such as one that waits for imports.
    cell: ({ next_run_at, enabled = true }) =>
      formatDateTime(next_run_at) ?? (
        <span
          title={enabled ? "Runs when a listing is imported, or isn't scheduled" : "Off"}
          className="text-ink-3"
        >
          {enabled ? "Not scheduled" : "Off"}
        </span>
      ),
  },
  { id: "actions", header: "Actions", actions: true, align: "end", width: 220, cell: () => <RowButtons /> },
];
