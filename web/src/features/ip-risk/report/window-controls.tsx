/*
 * Shows the choices of window and sensitivity with a line about whether they were saved. Each tab
 * change sends just the changed setting to `update`, and the selected tab follows `settings`, so
 * nothing is stored here. `SettingTabs` bridges between typed option values and tabs that work
 * with strings.
 */
import { type ComponentProps, useId } from "react";
import { Tabs, TabsList, TabsTrigger } from "#ui/controls/tabs.tsx";
import { getServiceMessage } from "#ui/status/failure-toasts.ts";
import type { IpRiskPrefs } from "../use-ip-risk-settings.ts";
import { IP_RISK_SENSITIVITY_OPTIONS, IP_RISK_WINDOW_OPTIONS } from "../vocabulary.ts";

export function IpRiskWindowControls({ prefs }: { prefs: IpRiskPrefs }) {
  // The status paragraph is rendered even before `isLoaded`, only empty, because screen readers
  // announce changes in a live region that already exists.
  const { settings, update, saveError, isLoaded } = prefs;
  return (
    <div className="flex flex-wrap gap-x-4 gap-y-2">
      <SettingTabs
        label="Window"
        value={settings.window_days}
        options={IP_RISK_WINDOW_OPTIONS.map(({ value, label, short }) => ({
          value,
          children: short,
          "aria-label": label,
        }))}
        onChange={(window_days) => update({ window_days })}
      />
      <SettingTabs
        label="Sensitivity"
        value={settings.sensitivity}
        options={IP_RISK_SENSITIVITY_OPTIONS.map(({ value, label, hint }) => ({
          value,
          children: label,
          title: hint,
        }))}
        onChange={(sensitivity) => update({ sensitivity })}
      />
      <p aria-live="polite" className={`w-full text-label ${saveError ? "text-negative" : "text-ink-3"}`}>
        {isLoaded && describeSaveStatus(prefs)}
      </p>
    </div>
  );
}

function describeSaveStatus({ isSaving, saveError }: IpRiskPrefs): string {
  // Checked before `isSaving`, so an error stays visible as long as it is set.
  if (saveError) return `Not saved to your settings. ${getServiceMessage(saveError)}`;
  return isSaving ? "Saving to your settings…" : "Saved to your settings; the check uses them everywhere.";
}

interface SettingTabsProps<Value> {
  label: string;
  value: Value;
  /**
   * Apart from `value`, these are button props that are spread onto the tab.
   */
  options: ({ value: Value } & Pick<ComponentProps<"button">, "children" | "title" | "aria-label">)[];
  onChange: (value: Value) => void;
}

function SettingTabs<Value extends string | number>({
  label,
  value,
  options,
  onChange,
}: SettingTabsProps<Value>) {
  const labelId = useId();
  // Tabs report strings, so the original value is looked up again: an option of 90 is offered as
  // "90", and choosing it calls `onChange` with the number 90. The lookup can't miss, as the
  // triggers come from the same options. In each trigger, the string `value` has to follow the
  // spread to replace the typed one.
  return (
    <Tabs
      mode="filter"
      value={`${value}`}
      onValueChange={(selectedValue) =>
        onChange(options.find((option) => `${option.value}` === selectedValue)!.value)
      }
      className="gap-1"
    >
      <span id={labelId} className="text-ink-3 text-label">
        {label}
      </span>
      <TabsList variant="segment" aria-labelledby={labelId}>
        {options.map((option) => (
          <TabsTrigger
            key={option.value}
            {...option}
            value={`${option.value}`}
            className="px-1.5 aura:px-1.5"
          />
        ))}
      </TabsList>
    </Tabs>
  );
}
