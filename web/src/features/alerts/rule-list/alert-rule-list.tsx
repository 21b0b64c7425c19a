/*
 * Shows the alert rules and opens the dialog for the task chosen on a row. A row reports its task
 * to `AlertRuleList`, which stores it with the rule and renders either the editor or the delete
 * confirmation. The notice and the list both read the rules through `useAlertRules`. An outage
 * that leaves some rules readable therefore adds a notice above the list instead of replacing it.
 */
import { type ReactNode, useState } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { isOutage } from "#core/page/recovery.ts";
import { Button } from "#ui/controls/button.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { enableRowNavigation } from "#ui/keyboard/row-navigation.ts";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState, PartialDataNotice } from "#ui/status/states.tsx";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import { AlertRuleForm } from "../alert-rule-form.tsx";
import { useOfferWatch } from "../seller-activity/use-offer-watch.ts";
import { type PlaneAlertRule, useAlertRules } from "../use-alert-rules.ts";
import { AlertRuleEditorSheet } from "./alert-rule-editor-sheet.tsx";
import { AlertRuleRow, type RuleTask } from "./alert-rule-row.tsx";
import { RuleColumnHeaders } from "./rule-row.tsx";

/** Rules are slow to render, so longer lists only render the rows in view. */
const MAX_RENDERED_RULES = 40;

interface AlertRuleListProps {
  onCreate: () => void;
  /** The first row. */
  leading: ReactNode;
  /** Whether `leading` shows a row. If so, the list is shown even if there are no rules. */
  hasLeading: boolean;
}

/**
 * Task and rule are kept in one value, so a dialog can't open for a task without its rule.
 */
type ActiveTask = { task: RuleTask; rule: PlaneAlertRule };

export function AlertRuleList(props: AlertRuleListProps) {
  const [activeTask, setActiveTask] = useState<ActiveTask | null>(null);
  // "edit" and "copy" share the editor. Without a task this also picks the editor, but nothing is
  // rendered then.
  const TaskDialog = activeTask?.task === "delete" ? DeleteRuleDialog : RuleEditor;
  return (
    <>
      <MissingRulesNotice />
      <RuleListContent {...props} onOpen={setActiveTask} />
      {activeTask && <TaskDialog {...activeTask} onClose={() => setActiveTask(null)} />}
    </>
  );
}

function MissingRulesNotice() {
  const rules = useAlertRules();
  const offerWatch = useOfferWatch();
  // Errors that `isOutage` doesn't recognize are left out, and retrying refetches only the queries
  // that failed.
  const failedQueries = [rules, offerWatch].filter(({ error }) => error && isOutage(error));
  // Without rule data there is no list to call incomplete, and `RuleListContent` shows its own
  // error state instead.
  if (!rules.data || failedQueries.length === 0) return null;
  return (
    <PartialDataNotice
      className="mx-panel mb-3"
      onRetry={() => failedQueries.map((query) => query.refetch())}
    >
      Some of your rules couldn't be loaded, so they may be missing below.
    </PartialDataNotice>
  );
}

function RuleListContent({
  onCreate,
  leading,
  hasLeading,
  onOpen,
}: AlertRuleListProps & { onOpen: (task: ActiveTask) => void }) {
  // The checks below depend on their order: loading comes before the missing-data check, since
  // data is missing then too. If a refetch fails but earlier rules are still there, they stay
  // visible, because `error` is read only when there are no rules.
  const { data: rules, isLoading, error, refetch } = useAlertRules();

  if (isLoading) return <TableSkeleton rows={3} />;
  if (!rules) return <ErrorState dataName="your alert rules" error={error} onRetry={refetch} />;
  // An empty list still renders when there is a leading row, which the empty state would otherwise
  // hide.
  if (rules.length === 0 && !hasLeading) {
    return (
      <EmptyState
        title="No rules yet"
        actions={
          <Button size="sm" type="button" variant="primary" onClick={onCreate}>
            Create your first rule
          </Button>
        }
      >
        A rule is a condition like “Buy Box price drops below $20”. When it becomes true, you get a
        notification. Zanquill checks rules every few hours.
      </EmptyState>
    );
  }
  // The class names the container `rules`, which the `/rules` size variants in the rows and
  // headers refer to; renaming it would break their layout. Row keys join plane and id, so rules
  // with the same id on two planes remain separate rows.
  return (
    <ul ref={enableRowNavigation} aria-label="Alert rules" className="@container/rules">
      <RuleColumnHeaders />
      {leading}
      <RowsInView
        as="li"
        rows={rules}
        rowKey={({ plane, id }) => `${plane} ${id}`}
        maxRows={MAX_RENDERED_RULES}
      >
        {(rule, rowProps) => (
          <AlertRuleRow rule={rule} rowProps={rowProps} onTask={(task) => onOpen({ task, rule })} />
        )}
      </RowsInView>
    </ul>
  );
}

type TaskProps = ActiveTask & { onClose: () => void };

/**
 * Whether the form gets `rule` or `copyOf` decides between updating the original and creating a
 * new rule. The callbacks from the sheet are passed on, so that the form can close it and report
 * unsaved changes.
 */
const RuleEditor = ({ task, rule, onClose }: TaskProps) => (
  <AlertRuleEditorSheet
    title={task === "edit" ? `Edit “${rule.name}”` : "Duplicate rule"}
    description={
      task === "edit"
        ? "Changing what it watches or the condition starts the rule afresh; its history is kept."
        : "Saved as a new rule; the original stays as it is."
    }
    onClose={onClose}
  >
    {(callbacks) => (
      <AlertRuleForm inDrawer {...(task === "edit" ? { rule } : { copyOf: rule })} {...callbacks} />
    )}
  </AlertRuleEditorSheet>
);

function DeleteRuleDialog({ rule, onClose }: TaskProps) {
  const { id, plane, name } = rule;
  const removal = useWrite({
    // The plane goes with the id, as it does in the row key, because the id is looked up within a
    // plane.
    send: () => endpoints.deleteAlertRule(id, plane),
    invalidates: [qk.alertRules],
    successMessage: "Rule deleted",
  });
  // The catch keeps a failed delete from becoming an unhandled rejection; the dialog receives a
  // promise that resolves either way.
  return (
    <ConfirmDialog
      title={`Delete “${name}”?`}
      description="Past notifications stay in your inbox."
      onConfirm={() => removal.runAsync().catch(() => {})}
      onClose={onClose}
    />
  );
}
