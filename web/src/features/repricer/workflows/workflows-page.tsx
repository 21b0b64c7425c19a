/*
 * Lists the repricer workflows in a table and lets the user run, edit, create and delete them.
 * Three pieces of state, each undefined while idle, decide which overlay is open: the editor, the
 * confirmation before a run, or the confirmation before a deletion. Row actions either fill one of
 * these states or start a run directly, and closing an overlay clears its state again. The role
 * decides whether the buttons that write are offered, while opening a workflow stays possible
 * without write access.
 */
import { Pencil, Play, Plus, Trash2 } from "lucide-react";
import { useState } from "react";
import { toast } from "sonner";
import { repricerApi } from "#core/api/operations/repricer.ts";
import type { Workflow } from "#core/api/records/repricer-workflows.ts";
import { Button } from "#ui/controls/button.tsx";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { RowActionSet } from "#ui/table/row-actions.tsx";
import { RepricerRoleNote, SendingNote } from "../parts/notices.tsx";
import { RepricerPageFrame } from "../parts/page-frame.tsx";
import { useRepricerWorkflows } from "../parts/queries.ts";
import { useRepricerRole, useRepricerWrite } from "../parts/requests.ts";
import { WorkflowRunLog } from "./run-log.tsx";
import { WORKFLOW_COLUMNS } from "./workflow-columns.tsx";
import { type InitialWorkflow, WorkflowEditor } from "./workflow-editor.tsx";
import { formatRunCounts, newWorkflowDraft, workflowBody } from "./workflow-model.ts";

export function WorkflowsPage() {
  const { canWrite } = useRepricerRole();
  const workflows = useRepricerWorkflows();
  // Serves both new and existing workflows: a value without an id is a new draft, a value with an
  // id edits that workflow. Undefined means that the editor isn't rendered.
  const [editedWorkflow, setEditedWorkflow] = useState<InitialWorkflow>();
  const [workflowToDelete, setWorkflowToDelete] = useState<Workflow>();
  const [workflowToConfirm, setWorkflowToConfirm] = useState<Workflow>();
  // Takes the whole workflow as input although the request needs just the id. The success message
  // reads the name from it, and the row actions compare the ids of the pending inputs to find the
  // row that is running.
  const runWorkflow = useRepricerWrite({
    send: ({ id }: Workflow) => repricerApi.runWorkflow(id),
    onSuccess: (result, { name }) =>
      toast.success(`Ran “${name}”: ${formatRunCounts(result)}.`, {
        description: (
          <>
            Its run log has the details. <SendingNote />
          </>
        ),
      }),
    errorMessage: "Didn't run",
  });
  // Has the same input shape as the run above, so the message can still name the workflow after it
  // has been deleted.
  const remove = useRepricerWrite({
    send: ({ id }: Workflow) => repricerApi.deleteWorkflow(id),
    successMessage: (_, { name }) => `Deleted “${name}”.`,
    errorMessage: "Not deleted",
  });
  // Used by the row button and by opening a row, so both give the editor the same input. The
  // workflow is converted by workflowBody first, because the editor takes an id and a body rather
  // than the record.
  const openEditor = (workflow: Workflow) =>
    setEditedWorkflow({ id: workflow.id, body: workflowBody(workflow) });

  // While one run is pending, “Run now” is disabled in every row, but the loading state appears
  // just in the row whose id is among the pending inputs. Without write access, the two entries
  // that start with canWrite become false, which leaves the “View” button.
  const getRowActions = (workflow: Workflow): RowActionSet => ({
    buttons: [
      canWrite && {
        label: "Run now",
        icon: Play,
        variant: "ghost",
        disabled: runWorkflow.pending,
        loading: runWorkflow.pendingInputs.some(({ id }) => id === workflow.id),
        // A workflow triggered by new listings normally leaves existing listings alone, but a
        // manual run reaches them, so it has to be confirmed first. With another trigger type, the
        // run starts at once.
        onSelect: () =>
          workflow.trigger.type === "new_listing"
            ? setWorkflowToConfirm(workflow)
            : runWorkflow.run(workflow),
      },
      {
        label: canWrite ? "Edit" : "View",
        icon: Pencil,
        variant: "ghost",
        // The label changes with the role, but the action is the same: the editor also opens for a
        // user who can't write.
        onSelect: () => openEditor(workflow),
      },
      canWrite && (
        <Button
          key="delete"
          variant="ghost"
          size="icon-xs"
          aria-label={`Delete ${workflow.name}`}
          data-row-menu=""
          onClick={() => setWorkflowToDelete(workflow)}
        >
          <Trash2 aria-hidden="true" />
        </Button>
      ),
    ],
  });

  // The load error is passed on only while there is no data, so a failed refetch leaves the rows
  // on screen. The editor's key is the id or “new”, so switching to another workflow mounts a
  // fresh editor instead of keeping the previous one's state. Both dialogs hand the result of
  // runAsync back to the dialog, unlike the direct run in the row action.
  return (
    <RepricerPageFrame
      description="Scheduled or on-import rules that change repricer settings: strategies, limits, on/off. Schedules use your own time zone."
      primaryAction={
        canWrite && (
          <Button variant="primary" onClick={() => setEditedWorkflow({ body: newWorkflowDraft() })}>
            <Plus aria-hidden="true" />
            New workflow
          </Button>
        )
      }
    >
      <RepricerRoleNote />
      <DataTable
        id="repricer.workflows"
        caption="Repricer workflows"
        noun="workflow"
        columns={WORKFLOW_COLUMNS}
        rows={workflows.data ?? []}
        rowKey={({ id }) => id}
        rowLabel={({ name }) => name}
        rowActions={getRowActions}
        onRowOpen={openEditor}
        expandable={({ id }) => (
          <>
            <PanelSubhead as="h2">Run log</PanelSubhead>
            <WorkflowRunLog id={id} />
          </>
        )}
        naturalOrder
        loading={workflows.isLoading}
        refetching={workflows.isRefetching}
        error={workflows.data ? null : workflows.error}
        onRetry={workflows.refetch}
        note={
          Boolean(workflows.data?.length) && (
            <>
              Runs are checked every 5 minutes. Actions change settings only. <SendingNote />
            </>
          )
        }
        empty={{
          firstRun: (
            <EmptyState title="No workflows yet">
              For example: every Monday, move listings older than 90 days to Liquidation; or turn repricing on
              for every newly imported listing.
            </EmptyState>
          ),
        }}
      />
      {editedWorkflow && (
        <WorkflowEditor
          key={editedWorkflow.id ?? "new"}
          {...editedWorkflow}
          onDone={() => setEditedWorkflow(undefined)}
        />
      )}
      {workflowToConfirm && (
        <ConfirmDialog
          title={`Run “${workflowToConfirm.name}” on the listings you already have?`}
          description="Normally it changes only newly imported listings. This run changes every listing that matches its filters, and you can't undo that."
          cancelLabel="Don't run"
          confirmLabel="Run on all that match"
          onConfirm={() => runWorkflow.runAsync(workflowToConfirm)}
          onClose={() => setWorkflowToConfirm(undefined)}
        />
      )}
      {workflowToDelete && (
        <ConfirmDialog
          title={`Delete “${workflowToDelete.name}”?`}
          description={`Its schedule stops and its run log is deleted with it. Settings it already changed on your listings stay as they are. This can't be undone.`}
          cancelLabel="Keep it"
          confirmLabel={
            <>
              <Trash2 aria-hidden="true" />
              Delete workflow
            </>
          }
          onConfirm={() => remove.runAsync(workflowToDelete)}
          onClose={() => setWorkflowToDelete(undefined)}
        />
      )}
    </RepricerPageFrame>
  );
}
