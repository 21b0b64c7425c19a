/*
 * Renders the whole set of storefront preferences as switches, number fields and an interval
 * select. The form is controlled: each edit goes out through one change callback with its key, and
 * comes back in the value. Errors from the last save are matched to number fields by name, and an
 * effect moves the focus to the first rejected field. Locks and warnings are worked out from the
 * current value at each render, so they follow edits at once.
 */
import { type ComponentProps, type ReactNode, useEffect, useId, useRef, useState } from "react";
import type { StorefrontPrefs } from "#core/api/records/seller-tracking.ts";
import { Input } from "#ui/controls/input.tsx";
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from "#ui/controls/select-menu.tsx";
import { Switch } from "#ui/controls/switch.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { GROUP_TITLE } from "#ui/display/text-styles.ts";
import { FieldNote, FormField } from "#ui/form/form-field.tsx";
import {
  CHECK_INTERVALS,
  type NumberPref,
  PREF_BOUNDS,
  storefrontTokensPerCheck,
} from "../storefront-prefs.ts";
import { getPrefErrors } from "./pref-errors.ts";
import { PREF_ALERT_ROWS, PREF_CHANNEL_ROWS, PREF_THRESHOLD_ROWS, PREF_TOKEN_ROWS } from "./pref-rows.ts";
import type { ChangePref } from "./use-changed-prefs.ts";

interface StorefrontPrefsFormProps {
  value: StorefrontPrefs;
  onChange: ChangePref;
  /** The preferences to mark as "Changed". */
  changedKeys?: ReadonlySet<string>;
  /** The error of the last save. If the service rejected a number, the message is shown at its field. */
  error?: unknown;
  disabled?: boolean;
  /**
   * Starts the id of each threshold and token field. Two forms on the same page need different
   * prefixes, or their labels would point to the wrong inputs.
   */
  idPrefix?: string;
}

/**
 * The hint is optional because channel rows have only a key and a label.
 */
type SwitchRow = readonly [(typeof PREF_ALERT_ROWS | typeof PREF_CHANNEL_ROWS)[number][0], string, string?];

const NOTE_STYLE = "border-rule border-t pt-2.5 text-ink-3 text-label";

/**
 * Locking doesn't change the stored choice: with in-app notifications off, a "desktop" that was on
 * stays on in the value and applies to the switch again after unlocking.
 */
const isLocked = (key: SwitchRow[0], prefs: StorefrontPrefs) => key === "desktop" && !prefs.in_app;

function getSwitchWarning(key: SwitchRow[0], prefs: StorefrontPrefs): string | undefined {
  if (isLocked(key, prefs)) return "Desktop pop-ups need in-app notifications. Turn those on first.";
  // A cleared limit field also counts as 0, so the warning appears while the user is still
  // retyping the number.
  if (key === "alert_price" && prefs.alert_price && !prefs.price_watch_limit)
    return "No alerts while “Products price-checked per check” is 0.";
}

export function StorefrontPrefsForm({
  value,
  onChange,
  changedKeys,
  error,
  disabled,
  idPrefix = "prefs",
}: StorefrontPrefsFormProps) {
  const formRef = useRef<HTMLDivElement>(null);
  const fieldErrors = getPrefErrors(error);
  // Starts with the error present at mount, so a form that opens with an old error doesn't take
  // the focus.
  const lastError = useRef(error);
  // Has to be an effect, because it looks for aria-invalid in the DOM, which is there only after
  // the render that received the error.
  useEffect(() => {
    const isNewError = error !== lastError.current;
    lastError.current = error;
    const invalidField = formRef.current?.querySelector<HTMLElement>("[aria-invalid=true]");
    // An error that concerns none of the number fields marks nothing as invalid, so the focus
    // stays where it is.
    if (!isNewError || !invalidField) return;
    // A field inside a closed details element can't take the focus, so the element is opened
    // first.
    invalidField.closest("details")?.setAttribute("open", "");
    invalidField.focus();
  }, [error]);
  const renderLabel = (key: keyof StorefrontPrefs, label: string) => (
    <span>
      {label} {changedKeys?.has(key) && <ChangedMark />}
    </span>
  );
  // The attribute is left out for a valid field. For a rejected one it becomes "true", which is
  // what the effect above searches for.
  const getNumberProps = (name: NumberPref) => ({
    name,
    value: value[name],
    onChange,
    disabled,
    "aria-invalid": fieldErrors[name] ? true : undefined,
  });

  const renderSwitches = (rows: readonly SwitchRow[]) =>
    rows.map(([key, label, hint]) => {
      // Used twice: joined to the visible hint, and as the description of the switch for screen
      // readers. Without a hint or a warning, the joined text is empty.
      const warning = getSwitchWarning(key, value);
      return (
        <PrefRow key={key} label={renderLabel(key, label)} hint={[hint, warning].filter(Boolean).join(" ")}>
          <Switch
            aria-label={label}
            aria-description={warning}
            checked={value[key]}
            disabled={disabled || isLocked(key, value)}
            onCheckedChange={(on) => onChange(key, on)}
          />
        </PrefRow>
      );
    });

  // The label's target and the input's id are built from the same prefix and key, and must stay
  // equal for the label to work.
  const renderNumbers = (rows: readonly (readonly [NumberPref, string])[]) => (
    <div className="grid items-end gap-x-4 gap-y-3 border-rule border-t py-3 @md:grid-cols-2">
      {rows.map(([key, label]) => (
        <FormField
          key={key}
          label={renderLabel(key, label)}
          htmlFor={`${idPrefix}-${key}`}
          error={fieldErrors[key]}
        >
          <NumberInput id={`${idPrefix}-${key}`} {...getNumberProps(key)} />
        </FormField>
      ))}
    </div>
  );

  return (
    <div ref={formRef} className="@container grid gap-5">
      <PrefSection title="Checking">
        <PrefRow
          label={renderLabel("interval_hours", "Check the storefront every")}
          hint="Keepa rebuilds storefront lists once a day."
        >
          <Select
            value={String(value.interval_hours)}
            disabled={disabled}
            onValueChange={(hours) => onChange("interval_hours", Number(hours))}
          >
            <SelectTrigger aria-label="Check interval" className="w-28">
              <SelectValue />
            </SelectTrigger>
            <SelectContent>
              {Array.from(CHECK_INTERVALS, ([hours, label]) => (
                <SelectItem key={hours} value={String(hours)}>
                  {label}
                </SelectItem>
              ))}
            </SelectContent>
          </Select>
        </PrefRow>
      </PrefSection>
      <PrefSection title="Alerts">{renderSwitches(PREF_ALERT_ROWS)}</PrefSection>
      <PrefSection title="Thresholds">{renderNumbers(PREF_THRESHOLD_ROWS)}</PrefSection>
      <PrefSection title="Keepa token controls">
        {renderNumbers(PREF_TOKEN_ROWS)}
        <p className={NOTE_STYLE}>
          Up to <strong className="font-semibold text-ink">{storefrontTokensPerCheck(value)}</strong> Keepa
          tokens per check (10 for the storefront list, plus the lookups above). Data Keepa returned in the
          last 6 hours is reused at no cost.
        </p>
      </PrefSection>
      <PrefSection title="Notifications">
        {renderSwitches(PREF_CHANNEL_ROWS)}
        <PrefRow
          label={renderLabel("max_notifications_per_day", "Notifications per day (this seller)")}
          error={fieldErrors.max_notifications_per_day}
        >
          <NumberInput
            aria-label="Notifications per day"
            className="w-20"
            {...getNumberProps("max_notifications_per_day")}
          />
        </PrefRow>
        <p className={NOTE_STYLE}>
          Your own notification settings apply too: a channel you switched off for Seller Tracking changes
          stays off.
        </p>
      </PrefSection>
    </div>
  );
}

const ChangedMark = () => (
  <Badge variant="mark" className="-my-1">
    Changed
  </Badge>
);

/**
 * The generated id ties the group to its heading, and stays unique although several sections are
 * on the page.
 */
function PrefSection({ title, children }: { title: string; children: ReactNode }) {
  const id = useId();
  return (
    <div role="group" aria-labelledby={id}>
      <h3 id={id} className={`pb-2 ${GROUP_TITLE}`}>
        {title}
      </h3>
      {children}
    </div>
  );
}

interface PrefRowProps {
  label: ReactNode;
  hint?: string;
  error?: string;
  children: ReactNode;
}

const PrefRow = ({ label, hint, error, children }: PrefRowProps) => (
  <div className="flex min-h-11 items-center justify-between gap-6 border-rule border-t py-2">
    <div className="min-w-0 text-copy text-ink">
      {label}
      <FieldNote hint={hint} error={error} />
    </div>
    {children}
  </div>
);

/**
 * The native change handler is replaced by one that takes a key and a value, so the input needs to
 * know its preference name.
 */
interface NumberInputProps extends Omit<ComponentProps<"input">, "onChange"> {
  name: NumberPref;
  onChange: ChangePref;
}

/**
 * Shows the typed text until the field loses focus. A cleared field counts as 0, but showing the 0 would turn the next
 * digit into "07".
 */
function NumberInput({ name, value, onChange, ...attributes }: NumberInputProps) {
  // Undefined means that the user isn't typing, and the stored value is shown. Clearing a count of
  // 7 stores 0 but shows an empty field; typing 5 then shows "5", and leaving the field shows the
  // stored 5.
  const [typedText, setTypedText] = useState<string>();
  const [min, max] = PREF_BOUNDS[name];
  // These two are passed on as typed, so "2.50" stays "2.50", and they accept decimals. The other
  // fields are converted to numbers, so "07" becomes 7.
  const isStoredAsText = name === "price_change_pct" || name === "price_change_min_usd";
  return (
    <Input
      type="number"
      min={min}
      max={max}
      step={isStoredAsText ? "any" : undefined}
      value={typedText ?? value ?? ""}
      onChange={({ target }) => {
        setTypedText(target.value);
        onChange(name, isStoredAsText ? target.value : Number(target.value));
      }}
      onBlur={() => setTypedText(undefined)}
      {...attributes}
    />
  );
}
