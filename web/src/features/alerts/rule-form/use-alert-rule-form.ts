import { useQuery } from "@tanstack/react-query";
import { useEffect, useLayoutEffect, useState } from "react";
import { useWatch } from "react-hook-form";
import { toast } from "sonner";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { integrationsQuery } from "#core/api/queries.ts";
import type { AlertRule } from "#core/api/records/alerts.ts";
import { countOf } from "#shared/format.ts";
import { type Edit, readListed, sendEdit } from "#ui/form/read-then-write.ts";
import { useForm } from "#ui/form/use-form.ts";
import { isSame } from "#ui/form/values.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { useUnsavedChanges } from "#ui/layout/unsaved-changes.ts";
import { usePlaneStatus } from "#ui/product/data-plane.tsx";
import { ALERT_CONDITION_TYPES, type AlertConditionType, alertConditionTypeOf } from "../alert-conditions.ts";
import {
  type AlertRuleFormValues,
  alertRuleBatchFormSchema,
  alertRuleFormSchema,
  alertRuleFromForm,
  alertRulePatchFromForm,
  alertRuleToForm,
} from "../alert-rule-values.ts";
import {
  coverageOf,
  firstValues,
  fitToType,
  metricChoice,
  type RuleSubject,
  rulePlane,
} from "./rule-choices.ts";

export interface AlertRuleFormOptions extends RuleSubject {
  /** Called after a save and on Cancel. */
  onDone?: () => void;
  onDirtyChange?: (isDirty: boolean) => void;
}

export type AlertRuleFormState = ReturnType<typeof useAlertRuleForm>;

const FITTED = ["metric", "operator", "threshold", "channels"] as const;

export function useAlertRuleForm({ onDone, onDirtyChange, ...subject }: AlertRuleFormOptions) {
  const { rule, bulk } = subject;
  const keepaAvailable = usePlaneStatus().keepa === "on";
  const { data: integrations } = useQuery({ ...integrationsQuery, retry: false });
  const defaults = firstValues(subject, keepaAvailable);
  const [typeKey, setTypeKey] = useState(alertConditionTypeOf(defaults.metric));
  const type = ALERT_CONDITION_TYPES.find(({ key }) => key === typeKey)!;
  const choiceOf = (one: AlertConditionType) => metricChoice(one, subject, keepaAvailable);
  const choice = choiceOf(type);

  const form = useForm({
    unsaved: "your alert",
    record: rule?.id,
    schema: bulk ? alertRuleBatchFormSchema : alertRuleFormSchema,
    defaults,
    send: (edited, before) => save({ edited, before }, subject),
    refreshes: [qk.alertRules],
    closes: onDone,
    saved: rule && (({ values }): AlertRuleFormValues => values),
    empties: rule ? undefined : (sent) => ({ ...sent, name: "", threshold: type.flag ? sent.threshold : "" }),
    onSuccess({ title, description }) {
      toast.success(title, { description });
      if (!rule && !bulk) setTimeout(offerNextRule);
    },
  });
  const [metric, operator, channels] = useWatch({
    control: form.control,
    name: ["metric", "operator", "channels"],
  });

  function offerNextRule(): void {
    if (document.activeElement === document.body) form.places.focusFirst(["name"]);
  }

  const { getValues, setValue, isDirty } = form;
  useLayoutEffect(() => {
    const values = { ...getValues(), metric };
    const fitted = fitToType(values, type, choice.metric);
    for (const name of FITTED)
      if (!isSame(values[name], fitted[name])) setValue(name, fitted[name], { shouldDirty: true });
  }, [type, choice.metric, metric, getValues, setValue]);

  const tellDirty = useLatestCallback((dirty: boolean) => onDirtyChange?.(dirty));
  useEffect(() => tellDirty(isDirty), [tellDirty, isDirty]);
  useUnsavedChanges(isDirty, rule ? "Alert rule changes" : "Alert rule");

  const hasDiscord = integrations?.some(({ key, status }) => key === "discord" && status === "connected");
  return {
    form,
    type,
    setTypeKey,
    choiceOf,
    keepaAvailable,
    metric,
    operator,
    /** The products that get a rule, if the form is for a list. */
    coverage: bulk && coverageOf(bulk, { metric, operator }),
    unavailable: choice.reason,
    yesNo: type.unit === "flag",
    discordMissing: channels.includes("discord") && hasDiscord === false,
  };
}

/** Saves the rule or rules, and returns the title and description of the toast. */
async function save(
  edit: Edit<AlertRuleFormValues>,
  { rule, bulk }: RuleSubject,
): Promise<{ values: AlertRuleFormValues; title: string; description?: string }> {
  const values = edit.edited;
  if (rule) {
    const saved = alertRuleToForm(await update(rule, edit));
    return { values: saved, title: `Rule “${saved.name}” saved` };
  }
  if (bulk) {
    const { asin: _, ...shared } = alertRuleFromForm(values);
    const made = await endpoints.createAlertRules({ rule: shared, asins: coverageOf(bulk, values).asins });
    return {
      values,
      title: `${countOf(made.length, "rule")} created for ${bulk.label}`,
      description: "This rule skips products you add to the list later.",
    };
  }
  await endpoints.createAlertRule(alertRuleFromForm(values));
  return {
    values,
    title: `Rule “${values.name}” created`,
    description: "Manage it on the Alert rules page.",
  };
}

function update(rule: AlertRule, edit: Edit<AlertRuleFormValues>): Promise<AlertRule> {
  const plane = rulePlane(rule);
  return sendEdit(
    rule.id,
    edit,
    readListed(() => endpoints.alertRules(plane), rule.id, alertRuleToForm),
    (values) => endpoints.updateAlertRule(rule.id, alertRulePatchFromForm(values), plane),
  );
}
