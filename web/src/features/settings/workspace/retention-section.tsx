/*
 * Lets a user change how many days of observation history the workspace keeps, and asks first when
 * a save could delete some of it. The schema sets the valid range, and canSend either lets a
 * submit through or stores the number of days in question. Storing it opens the dialog, whose
 * confirm button submits the same form again, and this time canSend finds a match.
 */
import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { z } from "zod";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { formatCount } from "#shared/format.ts";
import { Input } from "#ui/controls/input.tsx";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { FieldNote } from "#ui/form/form-field.tsx";
import { useField } from "#ui/form/use-field.ts";
import { useForm } from "#ui/form/use-form.ts";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";
import { SettingsRow, SettingsSection, SHEET_DIVIDER_STYLE } from "../settings-section.tsx";

/**
 * Number alone would let "12.5" and "1e3" through, hence the digits-only test. Trimming comes
 * first, so " 030 " passes as "030" and is sent as 30.
 */
const schema = z.object({
  days: z
    .string()
    .trim()
    .refine(
      (text) => /^\d+$/.test(text) && Number(text) >= 1 && Number(text) <= 3650,
      "Between 1 and 3650 days",
    )
    .transform(Number),
});

export function RetentionSection() {
  // Undefined while the period is loading or couldn't be loaded; canSend then treats every new
  // period as shorter and asks.
  const savedDays = useQuery({ queryKey: qk.retention, queryFn: endpoints.getRetention }).data
    ?.retention_days_observations;
  // The number of days the open dialog asks about, or null when it's closed. Keeping the number
  // and not a flag makes a confirmation count for that period only.
  const [daysToConfirm, setDaysToConfirm] = useState<number | null>(null);
  const form = useForm({
    unsavedName: "the workspace's history",
    recordId: savedDays === undefined ? undefined : "retention",
    schema,
    defaults: { days: String(savedDays ?? "") },
    send: ({ days }) => endpoints.putRetention({ retention_days_observations: days }),
    // With 365 days saved, entering 30 stores 30 and returns false; confirming submits again, 30
    // equals daysToConfirm, and the save goes out. Entering 400 goes straight through, because a
    // longer period deletes nothing.
    canSend() {
      const days = Number(form.getValues("days"));
      const isShorterPeriod = savedDays === undefined || days < savedDays;
      const isConfirmed = days === daysToConfirm;
      if (!isShorterPeriod || isConfirmed) return true;
      setDaysToConfirm(days);
      return false;
    },
    updatesQuery: qk.retention,
    // The field holds text, so the saved number is turned back into a string: " 030 " becomes "30"
    // after a save.
    toSavedValues: (data) => ({ days: String(data.retention_days_observations) }),
    successMessage: (_, { days }) => `Observation history will be kept for ${days} days`,
  });
  const { value, onChange, fieldProps, controlProps } = useField({
    form,
    name: "days",
    label: "Keep history for",
  });

  return (
    <Form form={form} aria-label="Data retention" data-settings-group="" className={SHEET_DIVIDER_STYLE}>
      <SettingsSection
        id="retention"
        title="Data retention"
        description="How long price and rank history is kept before it's deleted."
        footer={
          <SubmitButton form={form} variant="secondary" size="sm">
            {form.saving ? "Saving…" : "Save retention"}
          </SubmitButton>
        }
      >
        <SettingsRow
          label={fieldProps.label}
          htmlFor={controlProps.id}
          description={`${savedDays === undefined ? "" : `Set to ${savedDays} days. `}Zanquill deletes older history.`}
        >
          <div className="mb-1.5 flex items-center gap-2 text-ink-2">
            <Input
              {...controlProps}
              inputMode="numeric"
              autoComplete="off"
              placeholder="e.g. 365"
              className="w-28"
              value={value}
              onChange={onChange}
            />
            days
          </div>
          <FieldNote id={controlProps["aria-describedby"]} error={fieldProps.error} />
        </SettingsRow>
        {daysToConfirm !== null && (
          <ConfirmDialog
            title={`Delete all history older than ${formatCount(daysToConfirm, "day")}?`}
            description="This deletes it immediately for the whole workspace. Choosing a longer period later won't bring it back."
            confirmLabel="Delete older history"
            onConfirm={form.submit}
            onClose={() => setDaysToConfirm(null)}
          />
        )}
      </SettingsSection>
    </Form>
  );
}
