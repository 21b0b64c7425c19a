import { type ComponentProps, useId } from "react";
import { Tabs, TabsList, TabsTrigger } from "#ui/controls/tabs.tsx";
import { failureText } from "#ui/status/failure-toasts.ts";
import type { IpRiskPrefs } from "../use-ip-risk-settings.ts";
import { IP_RISK_SENSITIVITY_OPTIONS, IP_RISK_WINDOW_OPTIONS } from "../vocabulary.ts";

export function IpRiskWindowControls({ prefs }: { prefs: IpRiskPrefs }) {
  const { settings, update, saveError, loaded } = prefs;
  return (
    <div className="flex flex-wrap gap-x-4 gap-y-2">
      <Choice
        label="Window"
        value={settings.window_days}
        options={IP_RISK_WINDOW_OPTIONS.map(({ value, label, short }) => ({
          value,
          children: short,
          "aria-label": label,
        }))}
        onChange={(window_days) => update({ window_days })}
      />
      <Choice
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
        {loaded && statusOf(prefs)}
      </p>
    </div>
  );
}

function statusOf({ saving, saveError }: IpRiskPrefs): string {
  if (saveError) return `Not saved to your settings. ${failureText(saveError)}`;
  return saving ? "Saving to your settings…" : "Saved to your settings; the check uses them everywhere.";
}

interface ChoiceProps<Value> {
  label: string;
  value: Value;
  options: ({ value: Value } & Pick<ComponentProps<"button">, "children" | "title" | "aria-label">)[];
  onChange: (value: Value) => void;
}

function Choice<Value extends string | number>({ label, value, options, onChange }: ChoiceProps<Value>) {
  const labelId = useId();
  return (
    <Tabs
      mode="filter"
      value={`${value}`}
      onValueChange={(chosen) => onChange(options.find((option) => `${option.value}` === chosen)!.value)}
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
