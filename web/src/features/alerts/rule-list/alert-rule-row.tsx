/*
 * Renders one product rule as a row: its switch, condition, product, problems and last result.
 * Turning the rule on or off is saved right here through `useAutosave`, whereas editing,
 * duplicating and deleting are handed to the list through `onTask`. The stored rule supplies the
 * texts, and the autosaved `enabled` value controls how the row looks. Layout is left to
 * `RuleRow`.
 */
import { Copy, Pencil, Trash2 } from "lucide-react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { researchLink } from "#frame/navigation/page-links.ts";
import { Button } from "#ui/controls/button.tsx";
import { TextLink } from "#ui/controls/text-link.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { TEXT_LINK } from "#ui/display/text-styles.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { useAutosave } from "#ui/hooks/use-autosave.ts";
import { MutedText } from "#ui/status/muted-text.tsx";
import type { RowElementProps } from "#ui/table/rows-in-view.tsx";
import {
  alertCooldownSummary,
  alertRuleProblem,
  alertRuleSummary,
  formatAlertChannels,
  formatAlertValue,
} from "../alert-rule-texts.ts";
import type { PlaneAlertRule } from "../use-alert-rules.ts";
import { RuleRow } from "./rule-row.tsx";

/**
 * "copy" is the task behind the Duplicate action.
 */
export type RuleTask = "edit" | "copy" | "delete";

interface AlertRuleRowProps {
  rule: PlaneAlertRule;
  rowProps: RowElementProps;
  onTask: (task: RuleTask) => void;
}

export function AlertRuleRow({ rule, rowProps, onTask }: AlertRuleRowProps) {
  const { id, name, asin, plane } = rule;
  // A rule without an `enabled` value counts as on. The key includes the plane and the id, so that
  // saves of different rules aren't mixed up.
  const [{ enabled = true }, autosave] = useAutosave(rule, {
    key: [...qk.alertRulesOf(plane), id],
    send: ({ enabled }: { enabled: boolean }) => endpoints.toggleAlertRule(id, enabled, plane),
    invalidates: [qk.alertRules],
    // Compares with false instead of testing for truth, which matches the default above: a missing
    // value reads as enabled.
    successMessage: ({ name, enabled }) => `“${name}” ${enabled === false ? "paused" : "enabled"}`,
  });
  // Shared by the switch, the menu entry and the Resume button, so they all save in the same way.
  // Resume sends `enabled: true` for a rule that is already on; that request is what the button
  // relies on.
  const setEnabled = (enabled: boolean) => autosave.run({ enabled });
  const { confirmNeeded, problem, tone, fix, product } = alertRuleProblem(rule);
  // Without an ASIN this is falsy, which drops both the menu entry and the link in the text. The
  // plane is passed on only for "keepa".
  const productLink = asin && researchLink(asin, plane === "keepa" ? "keepa" : undefined);
  // One action serves the rule's name, the menu, the pencil button and the link beside a problem,
  // so they open the same editor.
  const editAction = { label: "Edit rule", onSelect: () => onTask("edit") };
  const copyAction = { label: "Duplicate", onSelect: () => onTask("copy") };
  // The product text appears if the rule has no ASIN or has a stored title. With an ASIN but no
  // title, the linked ASIN stands alone, so that it isn't shown twice. The Resume paragraph needs
  // the rule to be on, because a paused rule isn't waiting for checks.
  return (
    <RuleRow
      rowProps={rowProps}
      name={name}
      enabled={enabled}
      toggle={{ onCheckedChange: setEnabled }}
      editTitle="Edit this rule"
      onEdit={editAction.onSelect}
      status={confirmNeeded && <StatusText tone="warn">Amazon checks paused</StatusText>}
      result={<LastResult rule={rule} />}
      actions={{
        menu: [
          editAction,
          copyAction,
          { label: enabled ? "Pause rule" : "Enable rule", onSelect: () => setEnabled(!enabled) },
          productLink && { label: `Open ${asin}`, href: productLink },
        ],
        buttons: [
          { ...editAction, name: `Edit rule ${name}`, icon: Pencil, iconOnly: true },
          { ...copyAction, name: `Duplicate rule ${name}`, icon: Copy, iconOnly: true },
          {
            label: "Delete",
            name: `Delete rule ${name}`,
            icon: Trash2,
            iconOnly: true,
            // Nothing is deleted here; the list opens its confirmation dialog.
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
            disabled={autosave.pending}
            onClick={() => setEnabled(true)}
          >
            Resume Amazon checks
          </Button>
        </p>
      )}
      <p>
        <span className={enabled ? "font-medium text-ink" : "font-medium"}>{alertRuleSummary(rule)}</span>
        {" · "}
        {(!asin || rule.product_title) && `${product} `}
        {productLink && <TextLink href={productLink}>{asin}</TextLink>}
        {` · ${formatAlertChannels(rule.channels)} · ${alertCooldownSummary(rule)}`}
      </p>
      {problem && (
        <p role="status" className={tone === "error" ? "text-negative" : "text-warning"}>
          {problem}{" "}
          {fix === "edit" && (
            <button type="button" className={TEXT_LINK} onClick={editAction.onSelect}>
              Edit rule
            </button>
          )}
          {fix === "integrations" && <TextLink href="/integrations">Check Discord</TextLink>}
        </p>
      )}
    </RuleRow>
  );
}

/**
 * Picks one of three texts. A past trigger takes precedence over a later check, so a rule that
 * fired last week and was checked today still reads "Fired".
 */
function LastResult({
  rule: { metric, last_triggered_at, last_value, last_checked_at },
}: {
  rule: PlaneAlertRule;
}) {
  // The value is compared with null, not tested for truth, so that a last value of 0 is still
  // shown.
  if (last_triggered_at) {
    return (
      <>
        Fired <RelativeTime timestamp={last_triggered_at} />
        {last_value != null && (
          <span className="text-ink-3 @xl/rules:block"> at {formatAlertValue(metric, last_value)}</span>
        )}
      </>
    );
  }
  // Reached only if the rule has never fired. Without a check time, it can't say "not triggered"
  // yet.
  if (!last_checked_at) return <MutedText>Not checked yet</MutedText>;
  return (
    <MutedText>
      Checked <RelativeTime timestamp={last_checked_at} />, not triggered
    </MutedText>
  );
}
