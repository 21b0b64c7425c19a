/*
 * Drives the form that creates a rule, edits one, or creates a rule for a whole product list. The
 * target supplies the starting values, and the chosen condition type is kept in state beside the
 * form. When the type or metric changes, a layout effect brings the dependent fields into line
 * with it. Submitting goes through `saveRules`, which picks one of three requests and returns the
 * text for the toast. Dirty state is passed to the parent, so that a surrounding sheet can ask
 * before closing.
 */
import { useQuery } from "@tanstack/react-query";
import { useEffect, useLayoutEffect, useState } from "react";
import { useWatch } from "react-hook-form";
import { toast } from "sonner";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { integrationsQuery } from "#core/api/queries.ts";
import type { AlertRule } from "#core/api/records/alerts.ts";
import { formatCount } from "#shared/format.ts";
import { createRecordReader, type Edit, sendEdit } from "#ui/form/read-then-write.ts";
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
  adjustToType,
  getInitialValues,
  getMetricChoice,
  getRulePlane,
  type RuleFormTarget,
  selectProducts,
} from "./rule-choices.ts";

export interface AlertRuleFormOptions extends RuleFormTarget {
  /** Called after a save and on Cancel. */
  onDone?: () => void;
  /**
   * Also runs once after mounting, with the form's initial state.
   */
  onDirtyChange?: (isDirty: boolean) => void;
}

export type AlertRuleFormState = ReturnType<typeof useAlertRuleForm>;

/**
 * The fields that the layout effect may overwrite when the type changes. Other fields, such as the
 * name, keep what the user typed.
 */
const ADJUSTED_FIELDS = ["metric", "operator", "threshold", "channels"] as const;

export function useAlertRuleForm({ onDone, onDirtyChange, ...target }: AlertRuleFormOptions) {
  const { rule, productList } = target;
  const keepaAvailable = usePlaneStatus().keepa === "on";
  const { data: integrations } = useQuery({ ...integrationsQuery, retry: false });
  // Computed on each render, but the type state below takes its metric from the first render only.
  const defaults = getInitialValues(target, keepaAvailable);
  const [typeKey, setTypeKey] = useState(alertConditionTypeOf(defaults.metric));
  // The `!` holds as long as `typeKey` is a key from ALERT_CONDITION_TYPES. With an unknown key,
  // reading `type.isEvent` or `type.unit` would throw.
  const type = ALERT_CONDITION_TYPES.find(({ key }) => key === typeKey)!;
  // Also returned to the caller, which can use it to look up the choice for types that aren't
  // selected.
  const getChoice = (conditionType: AlertConditionType) =>
    getMetricChoice(conditionType, target, keepaAvailable);
  const choice = getChoice(type);

  // A rule in the target means editing, so the form continues from the saved values. After a
  // create, it keeps the sent values but clears the name, and the threshold too unless the type is
  // an event: a threshold of "20" becomes "".
  const form = useForm({
    unsavedName: "your alert",
    recordId: rule?.id,
    schema: productList ? alertRuleBatchFormSchema : alertRuleFormSchema,
    defaults,
    send: (edited, original) => saveRules({ edited, original }, target),
    invalidates: [qk.alertRules],
    closeView: onDone,
    toSavedValues: rule && (({ values }): AlertRuleFormValues => values),
    getNextValues: rule
      ? undefined
      : (sentValues) => ({ ...sentValues, name: "", threshold: type.isEvent ? sentValues.threshold : "" }),
    // Focus moves to the name only after a single create, where the user may enter another rule.
    // The timeout lets the current work finish first.
    onSuccess({ title, description }) {
      toast.success(title, { description });
      if (!rule && !productList) setTimeout(focusNameField);
    },
  });
  const [metric, operator, channels] = useWatch({
    control: form.control,
    name: ["metric", "operator", "channels"],
  });

  // Focus on the body means that no control has it. If the user has already moved to another
  // control, it stays there.
  function focusNameField(): void {
    if (document.activeElement === document.body) form.fieldElements.focusFirst(["name"]);
  }

  const { getValues, setValue, isDirty } = form;
  // A layout effect runs before the browser paints, so a mismatched metric, operator or threshold
  // isn't shown. Setting the metric triggers another run, and the `isSame` check ends the cycle
  // once nothing differs.
  useLayoutEffect(() => {
    const values = { ...getValues(), metric };
    const adjusted = adjustToType(values, type, choice.metric);
    for (const name of ADJUSTED_FIELDS)
      if (!isSame(values[name], adjusted[name])) setValue(name, adjusted[name], { shouldDirty: true });
  }, [type, choice.metric, metric, getValues, setValue]);

  const reportDirty = useLatestCallback((dirty: boolean) => onDirtyChange?.(dirty));
  useEffect(() => reportDirty(isDirty), [reportDirty, isDirty]);
  useUnsavedChanges(isDirty, rule ? "Alert rule changes" : "Alert rule");

  // Stays undefined while the integrations are loading or if the request failed. The strict
  // comparison with false below then shows no warning. A loaded list without a connected Discord
  // gives false, and the warning appears if that channel is chosen.
  const hasDiscord = integrations?.some(({ key, status }) => key === "discord" && status === "connected");
  return {
    form,
    type,
    setTypeKey,
    getChoice,
    keepaAvailable,
    metric,
    operator,
    /** The products that get a rule, if the form is for a list. */
    selection: productList && selectProducts(productList, { metric, operator }),
    unavailableReason: choice.reason,
    hasValue: type.unit !== "flag",
    isDiscordMissing: channels.includes("discord") && hasDiscord === false,
  };
}

/** Saves the rule or rules, and returns the title and description of the toast. */
async function saveRules(
  edit: Edit<AlertRuleFormValues>,
  { rule, productList }: RuleFormTarget,
): Promise<{ values: AlertRuleFormValues; title: string; description?: string }> {
  const values = edit.edited;
  if (rule) {
    // The form continues from the rule that the service returned, not from what was typed.
    const savedValues = alertRuleToForm(await updateRule(rule, edit));
    return { values: savedValues, title: `Rule “${savedValues.name}” saved` };
  }
  if (productList) {
    // The ASIN is taken out because a batch sends its products separately, in `asins`.
    const { asin: _, ...ruleWithoutAsin } = alertRuleFromForm(values);
    const createdRules = await endpoints.createAlertRules({
      rule: ruleWithoutAsin,
      asins: selectProducts(productList, values).asins,
    });
    // Counts the rules that the service returned, which needn't equal the number of products
    // selected.
    return {
      values,
      title: `${formatCount(createdRules.length, "rule")} created for ${productList.label}`,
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

/**
 * The read and the update both use the rule's own plane, so the edit is compared with and written
 * to the same record.
 */
function updateRule(rule: AlertRule, edit: Edit<AlertRuleFormValues>): Promise<AlertRule> {
  const plane = getRulePlane(rule);
  return sendEdit(
    rule.id,
    edit,
    createRecordReader(() => endpoints.alertRules(plane), rule.id, alertRuleToForm),
    (values) => endpoints.updateAlertRule(rule.id, alertRulePatchFromForm(values), plane),
  );
}
