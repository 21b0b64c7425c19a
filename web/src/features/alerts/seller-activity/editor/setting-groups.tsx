/** The form groups for events, notifications and the schedule. Only owners and admins can change them. */

import { formatInteger } from "#shared/format.ts";
import { Disclosure } from "#ui/controls/disclosure.tsx";
import { NativeSelect } from "#ui/controls/native-select.tsx";
import { Switch } from "#ui/controls/switch.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { ALERT_CHANNEL_LABELS, ALERT_CHANNELS } from "../../alert-conditions.ts";
import { DiscordMissingNote } from "../../rule-form/discord-missing-note.tsx";
import {
  clampWhole,
  DEFAULT_NOTIFICATIONS_PER_DAY,
  OFFER_WATCH_EVENTS,
  type OFFER_WATCH_SOURCES,
} from "../vocabulary.ts";
import { GroupError, OfferWatchCheckRow, OfferWatchFieldset, OfferWatchNumberField } from "./form-parts.tsx";
import { addItems, removeItems } from "./form-value.ts";
import type { OfferWatchForm } from "./use-offer-watch-form.ts";

/**
 * Describes one number field. The limits are passed on to the input and are also used to correct
 * typed whole numbers.
 */
interface NumberSetting {
  /**
   * Both the setting that is read and the key that is written when the user types.
   */
  name: keyof OfferWatchForm["settings"];
  /**
   * Has to be unique on the page, and also serves as the React key in the thresholds list.
   */
  id: string;
  label: string;
  hint?: string;
  min: number;
  max: number;
  /**
   * The step of a field that allows decimals. Without it, typed text is rounded to a whole number between `min` and
   * `max`.
   */
  step?: number;
  /** Shown if the service doesn't return a value. */
  defaultValue: number;
}

/**
 * The order matters: the grid has two columns, and a label that starts with an ellipsis continues
 * the label before it. Moving one entry alone would break up its pair.
 */
const THRESHOLDS: NumberSetting[] = [
  {
    name: "price_change_pct",
    id: "sa-price-pct",
    label: "Price change at least (%)",
    min: 0,
    max: 100,
    step: 0.5,
    defaultValue: 2,
  },
  {
    name: "price_change_min_usd",
    id: "sa-price-usd",
    label: "…and at least ($)",
    min: 0,
    max: 1000,
    step: 0.05,
    defaultValue: 0.25,
  },
  {
    name: "offer_count_min_delta",
    id: "sa-offers",
    label: "Competing offers change at least",
    min: 1,
    max: 100,
    defaultValue: 3,
  },
  {
    name: "offer_count_pct",
    id: "sa-offers-pct",
    label: "…and at least (%)",
    min: 0,
    max: 500,
    defaultValue: 30,
  },
  {
    name: "removal_confirmations",
    id: "sa-confirm",
    label: "Confirm “stops offering” over",
    hint: "Complete checks without the seller.",
    min: 1,
    max: 6,
    defaultValue: 2,
  },
  {
    name: "removal_min_hours",
    id: "sa-confirm-hours",
    label: "…spread over at least (hours)",
    min: 0,
    max: 168,
    defaultValue: 12,
  },
];
/**
 * Multiples of six, to fit the 6-hourly schedule that the field's hint mentions.
 */
const INTERVAL_HOURS = [6, 12, 24, 48];
/**
 * Used only to estimate the number of calls in the budget field's hint.
 */
const PRODUCTS_PER_CALL = 20;

interface GroupProps {
  form: OfferWatchForm;
}

/**
 * A stored zero is shown as 0, because ?? replaces only null and undefined. A default is only
 * displayed: it enters the form's settings when the user changes the field. Fields with a step
 * keep the text as typed, so an unfinished "2." on the way to 2.5 isn't rewritten. Others are
 * corrected at once: 200 in a field with a maximum of 168 becomes 168.
 */
const NumberSettingField = ({ form, name, defaultValue, ...inputProps }: GroupProps & NumberSetting) => (
  <OfferWatchNumberField
    {...inputProps}
    value={String(form.settings[name] ?? defaultValue)}
    disabled={!form.canConfigure}
    onChange={(text) =>
      form.changeSettings({
        [name]: inputProps.step ? text : clampWhole(text, inputProps.min, inputProps.max),
      })
    }
  />
);

/**
 * Taken from the two lists, so a new event or source is accepted here without another change.
 */
type CheckboxSetting = (typeof OFFER_WATCH_EVENTS | typeof OFFER_WATCH_SOURCES)[number]["key"];

/**
 * Serves both the events and the product sources. It depends on canConfigure, not canEdit, so
 * someone who may only edit members can add products in the same group but can't switch its
 * sources.
 */
export const SettingCheckboxes = ({
  form,
  entries,
}: GroupProps & { entries: readonly { key: CheckboxSetting; label: string; hint?: string }[] }) =>
  entries.map(({ key, label, hint }) => (
    <OfferWatchCheckRow
      key={key}
      id={`sa-${key}`}
      label={label}
      hint={hint}
      checked={form.settings[key]}
      disabled={!form.canConfigure}
      onChange={(checked) => form.changeSettings({ [key]: checked })}
    />
  ));

/**
 * The checkboxes share a single error for the group, and the thresholds are tucked into a
 * disclosure.
 */
export const EventsGroup = ({ form }: GroupProps) => (
  <OfferWatchFieldset title="Alert me when a seller">
    <SettingCheckboxes form={form} entries={OFFER_WATCH_EVENTS} />
    {form.errors?.events && <GroupError>{form.errors.events}</GroupError>}
    <Disclosure summary="Thresholds">
      <div className="grid grid-cols-2 items-start gap-3">
        {THRESHOLDS.map((setting) => (
          <NumberSettingField key={setting.id} form={form} {...setting} />
        ))}
      </div>
    </Disclosure>
  </OfferWatchFieldset>
);

/**
 * The Discord note doesn't wait for a submit attempt as the error above it does. It shows as soon
 * as Discord is chosen and the loaded integrations have no connected Discord.
 */
export function ChannelsGroup({ form }: GroupProps) {
  // Each toggle builds a new list from this one and replaces the whole channels setting, because
  // changeSettings merges only at the top level.
  const { channels } = form.settings;
  return (
    <OfferWatchFieldset
      title="Notify me by"
      hint="Changes found in one check are grouped into one notification."
    >
      <div className="flex flex-wrap gap-x-6 gap-y-2">
        {ALERT_CHANNELS.map((channel) => (
          <OfferWatchCheckRow
            key={channel}
            id={`sa-${channel}`}
            label={ALERT_CHANNEL_LABELS[channel]}
            checked={channels.includes(channel)}
            disabled={!form.canConfigure}
            onChange={(checked) =>
              form.changeSettings({
                channels: checked ? addItems(channels, [channel]) : removeItems(channels, [channel]),
              })
            }
          />
        ))}
      </div>
      {form.errors?.channels && <GroupError>{form.errors.channels}</GroupError>}
      {form.isDiscordMissing && <DiscordMissingNote role="alert" />}
      <NumberSettingField
        form={form}
        name="max_notifications_per_day"
        id="sa-max"
        label="Most notifications per day"
        hint="Anything over the limit waits for the next notification."
        min={0}
        max={24}
        defaultValue={DEFAULT_NOTIFICATIONS_PER_DAY}
      />
    </OfferWatchFieldset>
  );
}

/**
 * A stored interval outside the list, such as 8, gets a blank option of its own. Without it the
 * select would have no option matching its value and could seem to show one of the listed
 * intervals. The blank option goes away once a listed interval is chosen. A missing interval is
 * treated the same way.
 */
export function ScheduleGroup({ form, maxBudget }: GroupProps & { maxBudget: number }) {
  // These are the form's values, so the estimate below follows the budget while the user types.
  const { interval_hours, daily_asin_budget, enabled } = form.settings;
  // A partly filled call still counts as a call: 50 products make 2.5, rounded up to 3. A missing
  // budget gives 0.
  const dailyCalls = Math.ceil((daily_asin_budget ?? 0) / PRODUCTS_PER_CALL);
  return (
    <OfferWatchFieldset title="Schedule">
      <div className="grid grid-cols-2 items-start gap-3">
        <FormField
          label="Check each product every"
          htmlFor="sa-interval"
          hint="Checks run with the 6-hourly alerts schedule."
        >
          <NativeSelect
            id="sa-interval"
            value={interval_hours ?? ""}
            disabled={!form.canConfigure}
            onChange={({ target }) => form.changeSettings({ interval_hours: Number(target.value) })}
          >
            {!INTERVAL_HOURS.includes(Number(interval_hours)) && <option value={interval_hours ?? ""} />}
            {INTERVAL_HOURS.map((hours) => (
              <option key={hours} value={hours}>
                {hours} hours
              </option>
            ))}
          </NativeSelect>
        </FormField>
        <NumberSettingField
          form={form}
          name="daily_asin_budget"
          id="sa-budget"
          label="Products checked per day"
          hint={`At most ${formatInteger(maxBudget)}. About ${formatInteger(dailyCalls)} Amazon calls a day.`}
          min={0}
          max={maxBudget}
          defaultValue={0}
        />
      </div>
      <div className="grid grid-cols-[auto_minmax(0,1fr)] items-center gap-x-2.5">
        <Switch
          id="sa-enabled"
          checked={enabled === true}
          disabled={!form.canConfigure}
          onCheckedChange={(checked) => form.changeSettings({ enabled: checked })}
        />
        <label htmlFor="sa-enabled" className="w-fit text-copy text-ink">
          Run checks
        </label>
        <p className="col-start-2 text-ink-3 text-label">
          Switch off to pause the alert without changing it.
        </p>
      </div>
    </OfferWatchFieldset>
  );
}
