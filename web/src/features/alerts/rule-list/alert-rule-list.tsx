import { type ReactNode, useState } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { isOutage } from "#core/page/recovery.ts";
import { Button } from "#ui/controls/button.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { steppedRows } from "#ui/keyboard/stepped-rows.ts";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState, PartMissing } from "#ui/status/states.tsx";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import { AlertRuleForm } from "../alert-rule-form.tsx";
import { useOfferWatch } from "../seller-activity/use-offer-watch.ts";
import { type PlaneAlertRule, useAlertRules } from "../use-alert-rules.ts";
import { AlertRuleEditorSheet } from "./alert-rule-editor-sheet.tsx";
import { AlertRuleRow, type RuleTask } from "./alert-rule-row.tsx";
import { RuleColumnHeads } from "./rule-row.tsx";

/** Rules are slow to render, so longer lists only render the rows in view. */
const MOST_DRAWN = 40;

interface AlertRuleListProps {
  onCreate: () => void;
  /** The first row. */
  leading: ReactNode;
  /** Whether `leading` shows a row. If so, the list is shown even if there are no rules. */
  hasLeading: boolean;
}

type Opened = { task: RuleTask; rule: PlaneAlertRule };

export function AlertRuleList(props: AlertRuleListProps) {
  const [opened, setOpened] = useState<Opened | null>(null);
  const Task = opened?.task === "delete" ? DeleteRuleDialog : RuleEditor;
  return (
    <>
      <MissingRules />
      <Rules {...props} onOpen={setOpened} />
      {opened && <Task {...opened} onClose={() => setOpened(null)} />}
    </>
  );
}

function MissingRules() {
  const rules = useAlertRules();
  const offerWatch = useOfferWatch();
  const failed = [rules, offerWatch].filter(({ error }) => error && isOutage(error));
  if (!rules.data || failed.length === 0) return null;
  return (
    <PartMissing className="mx-panel mb-3" onRetry={() => failed.map((read) => read.refetch())}>
      Some of your rules couldn't be loaded, so they may be missing below.
    </PartMissing>
  );
}

function Rules({
  onCreate,
  leading,
  hasLeading,
  onOpen,
}: AlertRuleListProps & { onOpen: (opened: Opened) => void }) {
  const { data: rules, isLoading, error, refetch } = useAlertRules();

  if (isLoading) return <TableSkeleton rows={3} />;
  if (!rules) return <ErrorState thing="your alert rules" error={error} onRetry={refetch} />;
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
  return (
    <ul ref={steppedRows} aria-label="Alert rules" className="@container/rules">
      <RuleColumnHeads />
      {leading}
      <RowsInView as="li" rows={rules} rowKey={({ plane, id }) => `${plane} ${id}`} most={MOST_DRAWN}>
        {(rule, marks) => (
          <AlertRuleRow rule={rule} marks={marks} onTask={(task) => onOpen({ task, rule })} />
        )}
      </RowsInView>
    </ul>
  );
}

type TaskProps = Opened & { onClose: () => void };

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
    {(wiring) => <AlertRuleForm inDrawer {...(task === "edit" ? { rule } : { copyOf: rule })} {...wiring} />}
  </AlertRuleEditorSheet>
);

function DeleteRuleDialog({ rule, onClose }: TaskProps) {
  const { id, plane, name } = rule;
  const removal = useWrite({
    send: () => endpoints.deleteAlertRule(id, plane),
    refreshes: [qk.alertRules],
    says: "Rule deleted",
  });
  return (
    <ConfirmDialog
      title={`Delete “${name}”?`}
      description="Past notifications stay in your inbox."
      onConfirm={() => removal.runAsync().catch(() => {})}
      onClose={onClose}
    />
  );
}
