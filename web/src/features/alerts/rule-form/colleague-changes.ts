/** One person's changes to an alert, laid over what colleagues have saved since the form opened. */
import type { AlertChannel } from "#core/api/records/alerts.ts";
import { isSame, keepEdits, keepListEdits } from "#ui/form/values.ts";
import type { AlertRuleFormValues as Values } from "../alert-rule-values.ts";

export function keepChannelEdits(edited: AlertChannel[], before: AlertChannel[], held: AlertChannel[]) {
  const channels = keepListEdits(edited, before, held);
  // Two people may each have taken away the channel that the other kept.
  return channels.length > 0 ? channels : edited;
}

const conditionOf = ({ metric, operator, threshold }: Values) => ({ metric, operator, threshold });

/** What the threshold is a number of. */
const unitOf = ({ metric, operator }: Values) => `${metric} ${operator === "gt" ? "lt" : operator}`;

export function keepRuleEdits(edited: Values, before: Values, held: Values): Values {
  // One person's $18 must not become the other's 18% or rank 18.
  const isApart = unitOf(edited) !== unitOf(held) && !isSame(conditionOf(edited), conditionOf(before));
  return {
    ...keepEdits(edited, before, held),
    ...(isApart && conditionOf(edited)),
    channels: keepChannelEdits(edited.channels, before.channels, held.channels),
  };
}
