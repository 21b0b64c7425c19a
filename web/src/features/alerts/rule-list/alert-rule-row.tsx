import { Copy, Pencil, Trash2 } from "lucide-react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { researchLink } from "#frame/navigation/page-links.ts";
import { Button } from "#ui/controls/button.tsx";
import { TextLink } from "#ui/controls/text-link.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { TEXT_LINK } from "#ui/display/text-styles.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { useChoices } from "#ui/hooks/use-choices.ts";
import { Muted } from "#ui/status/quiet-line.tsx";
import type { RowMarks } from "#ui/table/rows-in-view.tsx";
import {
  alertChannelsText,
  alertCooldownSummary,
  alertRuleProblem,
  alertRuleSummary,
  formatAlertValue,
} from "../alert-rule-texts.ts";
import type { PlaneAlertRule } from "../use-alert-rules.ts";
import { RuleRow } from "./rule-row.tsx";

export type RuleTask = "edit" | "copy" | "delete";

interface AlertRuleRowProps {
  rule: PlaneAlertRule;
  marks: RowMarks;
  onTask: (task: RuleTask) => void;
}

export function AlertRuleRow({ rule, marks, onTask }: AlertRuleRowProps) {
  const { id, name, asin, plane } = rule;
  const [{ enabled = true }, choices] = useChoices(rule, {
    key: [...qk.alertRulesOf(plane), id],
    send: ({ enabled }: { enabled: boolean }) => endpoints.toggleAlertRule(id, enabled, plane),
    refreshes: [qk.alertRules],
    says: ({ name, enabled }) => `“${name}” ${enabled === false ? "paused" : "enabled"}`,
  });
  const turn = (enabled: boolean) => choices.run({ enabled });
  const { confirmNeeded, problem, tone, fix, product } = alertRuleProblem(rule);
  const productPage = asin && researchLink(asin, plane === "keepa" ? "keepa" : undefined);
  const edit = { label: "Edit rule", onSelect: () => onTask("edit") };
  const copy = { label: "Duplicate", onSelect: () => onTask("copy") };
  return (
    <RuleRow
      marks={marks}
      name={name}
      enabled={enabled}
      toggle={{ onCheckedChange: turn }}
      editTitle="Edit this rule"
      onEdit={edit.onSelect}
      status={confirmNeeded && <StatusText tone="warn">Amazon checks paused</StatusText>}
      result={<LastResult rule={rule} />}
      actions={{
        menu: [
          edit,
          copy,
          { label: enabled ? "Pause rule" : "Enable rule", onSelect: () => turn(!enabled) },
          productPage && { label: `Open ${asin}`, href: productPage },
        ],
        buttons: [
          { ...edit, name: `Edit rule ${name}`, icon: Pencil, iconOnly: true },
          { ...copy, name: `Duplicate rule ${name}`, icon: Copy, iconOnly: true },
          {
            label: "Delete",
            name: `Delete rule ${name}`,
            icon: Trash2,
            iconOnly: true,
            onSelect: () => onTask("delete"),
          },
        ],
      }}
    >
      {enabled && confirmNeeded && (
        <p className="flex flex-wrap items-center gap-x-2.5 gap-y-1">
          Saved before Amazon checks needed your confirmation.
          <Button
            type="button"
            variant="amazon"
            size="xs"
            disabled={choices.pending}
            onClick={() => turn(true)}
          >
            Resume Amazon checks
          </Button>
        </p>
      )}
      <p>
        <span className={enabled ? "font-medium text-ink" : "font-medium"}>{alertRuleSummary(rule)}</span>
        {" · "}
        {(!asin || rule.product_title) && `${product} `}
        {productPage && <TextLink href={productPage}>{asin}</TextLink>}
        {` · ${alertChannelsText(rule.channels)} · ${alertCooldownSummary(rule)}`}
      </p>
      {problem && (
        <p role="status" className={tone === "error" ? "text-negative" : "text-warning"}>
          {problem}{" "}
          {fix === "edit" && (
            <button type="button" className={TEXT_LINK} onClick={edit.onSelect}>
              Edit rule
            </button>
          )}
          {fix === "integrations" && <TextLink href="/integrations">Check Discord</TextLink>}
        </p>
      )}
    </RuleRow>
  );
}

function LastResult({
  rule: { metric, last_triggered_at, last_value, last_checked_at },
}: {
  rule: PlaneAlertRule;
}) {
  if (last_triggered_at) {
    return (
      <>
        Fired <RelativeTime at={last_triggered_at} />
        {last_value != null && (
          <span className="text-ink-3 @xl/rules:block"> at {formatAlertValue(metric, last_value)}</span>
        )}
      </>
    );
  }
  if (!last_checked_at) return <Muted>Not checked yet</Muted>;
  return (
    <Muted>
      Checked <RelativeTime at={last_checked_at} />, not triggered
    </Muted>
  );
}
