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
import { PREF_ALERT_ROWS, PREF_CHANNEL_ROWS, PREF_THRESHOLD_ROWS, PREF_TOKEN_ROWS } from "./pref-rows.ts";
import { refusedPrefs } from "./refused-prefs.ts";
import type { ChangePref } from "./use-changed-prefs.ts";

interface StorefrontPrefsFormProps {
  value: StorefrontPrefs;
  onChange: ChangePref;
  /** The preferences to mark as "Changed". */
  changed?: ReadonlySet<string>;
  /** The error of the last save. If the service rejected a number, the message is shown at its field. */
  failure?: unknown;
  disabled?: boolean;
  idPrefix?: string;
}

type SwitchRow = readonly [(typeof PREF_ALERT_ROWS | typeof PREF_CHANNEL_ROWS)[number][0], string, string?];

const NEEDS_IN_APP = "Desktop pop-ups need in-app notifications. Turn those on first.";
const NEEDS_PRICE_CHECKS = "No alerts while “Products price-checked per check” is 0.";
const NOTE = "border-rule border-t pt-2.5 text-ink-3 text-label";

export function StorefrontPrefsForm({
  value,
  onChange,
  changed,
  failure,
  disabled,
  idPrefix = "prefs",
}: StorefrontPrefsFormProps) {
  const form = useRef<HTMLDivElement>(null);
  const refused = refusedPrefs(failure);
  const seen = useRef(failure);
  useEffect(() => {
    const isNew = failure !== seen.current;
    seen.current = failure;
    const first = form.current?.querySelector<HTMLElement>("[aria-invalid=true]");
    if (!isNew || !first) return;
    first.closest("details")?.setAttribute("open", "");
    first.focus();
  }, [failure]);
  const marked = (key: keyof StorefrontPrefs, label: string) => (
    <span>
      {label} {changed?.has(key) && <ChangedMark />}
    </span>
  );
  const numberOf = (name: NumberPref) => ({
    name,
    value: value[name],
    onChange,
    disabled,
    "aria-invalid": refused[name] ? true : undefined,
  });

  const switches = (rows: readonly SwitchRow[]) =>
    rows.map(([key, label, hint]) => {
      const isLocked = key === "desktop" && !value.in_app;
      const isIdle = key === "alert_price" && value.alert_price && !value.price_watch_limit;
      const obstacle = isLocked ? NEEDS_IN_APP : isIdle ? NEEDS_PRICE_CHECKS : undefined;
      return (
        <PrefRow key={key} label={marked(key, label)} hint={[hint, obstacle].filter(Boolean).join(" ")}>
          <Switch
            aria-label={label}
            aria-description={obstacle}
            checked={value[key]}
            disabled={disabled || isLocked}
            onCheckedChange={(on) => onChange(key, on)}
          />
        </PrefRow>
      );
    });

  const numbers = (rows: readonly (readonly [NumberPref, string])[]) => (
    <div className="grid items-end gap-x-4 gap-y-3 border-rule border-t py-3 @md:grid-cols-2">
      {rows.map(([key, label]) => (
        <FormField key={key} label={marked(key, label)} htmlFor={`${idPrefix}-${key}`} error={refused[key]}>
          <NumberInput id={`${idPrefix}-${key}`} {...numberOf(key)} />
        </FormField>
      ))}
    </div>
  );

  return (
    <div ref={form} className="@container grid gap-5">
      <PrefSection title="Checking">
        <PrefRow
          label={marked("interval_hours", "Check the storefront every")}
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
      <PrefSection title="Alerts">{switches(PREF_ALERT_ROWS)}</PrefSection>
      <PrefSection title="Thresholds">{numbers(PREF_THRESHOLD_ROWS)}</PrefSection>
      <PrefSection title="Keepa token controls">
        {numbers(PREF_TOKEN_ROWS)}
        <p className={NOTE}>
          Up to <strong className="font-semibold text-ink">{storefrontTokensPerCheck(value)}</strong> Keepa
          tokens per check (10 for the storefront list, plus the lookups above). Data Keepa returned in the
          last 6 hours is reused at no cost.
        </p>
      </PrefSection>
      <PrefSection title="Notifications">
        {switches(PREF_CHANNEL_ROWS)}
        <PrefRow
          label={marked("max_notifications_per_day", "Notifications per day (this seller)")}
          error={refused.max_notifications_per_day}
        >
          <NumberInput
            aria-label="Notifications per day"
            className="w-20"
            {...numberOf("max_notifications_per_day")}
          />
        </PrefRow>
        <p className={NOTE}>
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

interface NumberInputProps extends Omit<ComponentProps<"input">, "onChange"> {
  name: NumberPref;
  onChange: ChangePref;
}

/**
 * Shows the typed text until the field loses focus. A cleared field counts as 0, but showing the 0 would turn the next
 * digit into "07".
 */
function NumberInput({ name, value, onChange, ...attributes }: NumberInputProps) {
  const [typed, setTyped] = useState<string>();
  const [min, max] = PREF_BOUNDS[name];
  const isText = name === "price_change_pct" || name === "price_change_min_usd";
  return (
    <Input
      type="number"
      min={min}
      max={max}
      step={isText ? "any" : undefined}
      value={typed ?? value ?? ""}
      onChange={({ target }) => {
        setTyped(target.value);
        onChange(name, isText ? target.value : Number(target.value));
      }}
      onBlur={() => setTyped(undefined)}
      {...attributes}
    />
  );
}
