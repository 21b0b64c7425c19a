/*
 * Lays out the settings for competition, the Buy Box and price limits in three independent groups.
 * Most fields need just a path and read and write the shared config by themselves; the two list
 * settings have no field of that sort and call `set` directly. The strategy kind decides which
 * groups make sense, while the channel and neighbouring settings decide which fields are disabled.
 * Disabling a field doesn't clear its value, so the value is there again when the field is
 * enabled.
 */
import type { RepricerChannel } from "#core/api/records/repricer-strategies.ts";
import { CheckboxesControl, TypedControl } from "../parts/controls.tsx";
import { FieldGroup } from "../parts/field-groups.tsx";
import { ConfigNumberField, ConfigSelectField, ConfigSwitchField, useConfig } from "./config-fields.tsx";
import {
  ABOVE_MAX_MODES,
  AMAZON_RETAIL_MODES,
  BELOW_MIN_MODES,
  NO_COMPETITION_MODES,
  REDUCED_PROFIT_MODES,
  STRATEGY_TARGETS,
  SUPPRESSED_BUY_BOX_MODES,
  USED_SUB_CONDITIONS,
  useAdjustmentOptions,
} from "./options.ts";

/**
 * Both widths assume a six-column group: three fields in a row for a third, two for a half.
 */
const THIRD_WIDTH = "col-span-2";
const HALF_WIDTH = "col-span-3";

/**
 * The target group is left out for the Profit optimiser, but the competitor filters are shown for
 * every kind. The adjustment amount is disabled for "match", where `strategySummary` ignores it as
 * well.
 */
export function CompeteFields({ channel }: { channel: RepricerChannel }) {
  const {
    config: { kind, adjustment, competitors },
    set,
  } = useConfig();
  // Taken from the hook rather than from a constant, because the labels depend on the currency
  // formatter.
  const adjustments = useAdjustmentOptions();
  // On Walmart both Amazon retail fields are disabled whatever mode is stored, and the hint gives
  // the reason instead of the one for the mode.
  const isWalmart = channel === "walmart";
  // The percentage field can be edited just in this mode. The mode select writes only
  // "competitors.amazon.mode", so trying another mode and coming back keeps the percentage. The
  // hint reminds the user that the rule concerns Amazon's offer alone.
  const staysAboveAmazon = competitors.amazon.mode === "stay_above_pct";
  const amazonHint = staysAboveAmazon ? "Cheaper competitors still count" : undefined;
  // The list of seller ids accepts more than its hint says: whitespace, commas and semicolons all
  // separate ids, and runs of them count as one. `filter(Boolean)` drops the empty piece that a
  // leading or trailing separator leaves, so "A1, B2;" becomes ["A1", "B2"], shown again with one
  // id per line. Duplicates are kept.
  return (
    <>
      {kind !== "maven" && (
        <FieldGroup title="Target" help="What to price against (landed prices: price + shipping).">
          <ConfigSelectField
            label="Compete with"
            path="target"
            options={STRATEGY_TARGETS}
            className={THIRD_WIDTH}
          />
          <ConfigSelectField
            label="Adjustment"
            path="adjustment.mode"
            options={adjustments}
            className={THIRD_WIDTH}
          />
          <ConfigNumberField
            label="Amount or %"
            path="adjustment.value"
            disabled={adjustment.mode === "match"}
            className={THIRD_WIDTH}
          />
        </FieldGroup>
      )}
      <FieldGroup
        title="Competitors"
        help="Whom to compete with. Offers without feedback data are kept unless you exclude them."
      >
        <ConfigSwitchField
          label="Compete with FBA offers"
          path="competitors.fba.compete"
          className={HALF_WIDTH}
        />
        <ConfigSwitchField
          label="Compete with FBM offers"
          path="competitors.fbm.compete"
          className={HALF_WIDTH}
        />
        <ConfigNumberField
          label="When FBA: FBM only if cheaper by $"
          path="competitors.fbm.only_if_lower_by_amount"
          className={THIRD_WIDTH}
        />
        <ConfigNumberField
          label="…or by %"
          path="competitors.fbm.only_if_lower_by_pct"
          className={THIRD_WIDTH}
        />
        <ConfigNumberField
          label="Ignore FBM handling over (days)"
          path="competitors.fbm.max_handling_days"
          integer
          className={THIRD_WIDTH}
        />
        <ConfigSelectField
          label="Amazon retail"
          path="competitors.amazon.mode"
          options={AMAZON_RETAIL_MODES}
          hint={isWalmart ? "Not on Walmart: only the offers there count" : amazonHint}
          disabled={isWalmart}
        />
        <ConfigNumberField
          label="Stay above Amazon by %"
          path="competitors.amazon.pct"
          disabled={isWalmart || !staysAboveAmazon}
        />
        <ConfigNumberField label="Minimum feedback %" path="competitors.min_feedback_pct" integer />
        <ConfigNumberField label="Minimum feedback count" path="competitors.min_feedback_count" integer />
        <ConfigSwitchField
          label="Exclude offers without feedback data"
          path="competitors.exclude_unknown_feedback"
        />
        <ConfigSwitchField label="Prime offers only" path="competitors.prime_only" />
        <ConfigSwitchField label="Ignore my own offers" path="competitors.exclude_own" />
        <CheckboxesControl
          label="Used conditions to compete with (none: the same condition)"
          options={USED_SUB_CONDITIONS}
          value={competitors.sub_conditions ?? []}
          onChange={(values) => set("competitors.sub_conditions", values)}
        />
        <TypedControl<string[]>
          label="Ignore these seller ids"
          hint="One per line"
          rows={2}
          parse={(text) => text.split(/[\s,;]+/).filter(Boolean)}
          format={(ids) => ids.join("\n")}
          value={competitors.ignore_seller_ids ?? []}
          onChange={(ids) => set("competitors.ignore_seller_ids", ids)}
          className="col-span-full"
        />
      </FieldGroup>
    </>
  );
}

/**
 * Two kinds have no settings here and get an explanation in place of the fields, so the user
 * doesn't take an empty section for an error. Their stored Buy Box settings are left alone.
 */
export function BuyBoxFields() {
  // Any kind other than the two handled below gets the fields, so a new kind needs its own branch
  // if they don't apply to it.
  const { kind } = useConfig().config;
  if (kind === "maven")
    return (
      <p className="text-ink-2">
        The Profit optimiser decides how to win and keep the Buy Box from your history: there is nothing to
        set here.
      </p>
    );
  if (kind === "liquidation")
    return (
      <p className="text-ink-2">Liquidation follows its schedule toward min: there is nothing to set here.</p>
    );
  // `describeBuyBoxSteps` reads the two switches and the two dollar steps of this group, so a
  // changed path here must be changed there too. An empty pursue step is a valid setting, meaning
  // a jump straight to the target, and is stored as null rather than 0.
  return (
    <FieldGroup
      title="Buy Box"
      help="Pursue it in steps when you don't have it; raise toward max while you keep it; recover when suppressed."
    >
      <ConfigSwitchField label="Pursue in steps" path="buy_box.pursue.enabled" />
      <ConfigNumberField label="Step $" hint="Empty: jump to the target" path="buy_box.pursue.step_amount" />
      <ConfigNumberField label="Step %" path="buy_box.pursue.step_pct" />
      <ConfigSwitchField label="Raise while winning" path="buy_box.maintain.enabled" />
      <ConfigNumberField label="Raise step $" path="buy_box.maintain.raise_step_amount" />
      <ConfigNumberField label="Raise step %" path="buy_box.maintain.raise_step_pct" />
      <ConfigNumberField label="Raise every (minutes)" path="buy_box.maintain.interval_minutes" integer />
      <ConfigNumberField
        label="Stay below the next competitor by $"
        path="buy_box.maintain.stay_below_next_competitor_by"
      />
      <ConfigSelectField
        label="When suppressed"
        path="buy_box.suppressed.mode"
        options={SUPPRESSED_BUY_BOX_MODES}
        className={THIRD_WIDTH}
      />
      <ConfigNumberField label="Suppressed step $" path="buy_box.suppressed.step" className={THIRD_WIDTH} />
      <ConfigNumberField
        label="Try again every (minutes)"
        path="buy_box.suppressed.attempt_interval_minutes"
        integer
        className={THIRD_WIDTH}
      />
    </FieldGroup>
  );
}

/**
 * These limits are shown for every kind, as no branch depends on it.
 */
export function SafetyFields() {
  // The config is needed here for one decision: the fixed price can be edited just while the
  // no-competition mode is "custom". With that mode and no price, `strategyWarnings` asks for one.
  // It also compares the minimum change with the dollar maximum, so those two fields have to be
  // understood together.
  const { config } = useConfig();
  // The percentage and the dollar maximum can both be set; `describeMaxChange` then lists both.
  // The cooldown is in seconds, while the age limit for competitor data is in minutes. Both use
  // `integer`, which selects the numeric keyboard and the number parser instead of the decimal
  // text that the money fields keep.
  return (
    <FieldGroup title="Limits and safety rails">
      <ConfigSelectField label="No competition" path="no_competition.mode" options={NO_COMPETITION_MODES} />
      <ConfigNumberField
        label="Fixed price when alone"
        path="no_competition.custom_price"
        disabled={config.no_competition.mode !== "custom"}
      />
      <ConfigSelectField
        label="Target below min"
        path="below_min"
        options={BELOW_MIN_MODES}
        className={THIRD_WIDTH}
      />
      <ConfigSelectField
        label="Target above max"
        path="above_max"
        options={ABOVE_MAX_MODES}
        className={THIRD_WIDTH}
      />
      <ConfigSelectField
        label="Reduced profit range"
        path="reduced_profit_range"
        options={REDUCED_PROFIT_MODES}
        className={THIRD_WIDTH}
      />
      <ConfigNumberField label="Minimum change $" path="min_change" className={THIRD_WIDTH} />
      <ConfigNumberField label="Max change per step %" path="max_change_pct" className={THIRD_WIDTH} />
      <ConfigNumberField label="Max change per step $" path="max_change_amount" className={THIRD_WIDTH} />
      <ConfigNumberField label="Cooldown (seconds)" path="cooldown_seconds" integer />
      <ConfigNumberField label="Competitor data stale after (minutes)" path="stale_after_minutes" integer />
    </FieldGroup>
  );
}
