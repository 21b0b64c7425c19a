import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { z } from "zod";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { countOf } from "#shared/format.ts";
import { Input } from "#ui/controls/input.tsx";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { FieldNote } from "#ui/form/form-field.tsx";
import { useField } from "#ui/form/use-field.ts";
import { useForm } from "#ui/form/use-form.ts";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";
import { FOLLOWS_ON_SHEET, SettingsRow, SettingsSection } from "../settings-section.tsx";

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
  const stored = useQuery({ queryKey: qk.retention, queryFn: endpoints.getRetention }).data
    ?.retention_days_observations;
  const [asked, setAsked] = useState<number | null>(null);
  const form = useForm({
    unsaved: "the workspace's history",
    record: stored === undefined ? stored : "retention",
    schema,
    defaults: { days: String(stored ?? "") },
    send: ({ days }) => endpoints.putRetention({ retention_days_observations: days }),
    maySend() {
      const days = Number(form.getValues("days"));
      if (days === asked || days >= (stored ?? Number.POSITIVE_INFINITY)) return true;
      setAsked(days);
      return false;
    },
    stores: qk.retention,
    saved: (answer) => ({ days: String(answer.retention_days_observations) }),
    says: (_, { days }) => `Observation history will be kept for ${days} days`,
  });
  const { value, onChange, frame, control } = useField({ form, name: "days", label: "Keep history for" });

  return (
    <Form form={form} aria-label="Data retention" data-settings-group="" className={FOLLOWS_ON_SHEET}>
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
          label={frame.label}
          htmlFor={control.id}
          description={`${stored === undefined ? "" : `Set to ${stored} days. `}Zanquill deletes older history.`}
        >
          <div className="mb-1.5 flex items-center gap-2 text-ink-2">
            <Input
              {...control}
              inputMode="numeric"
              autoComplete="off"
              placeholder="e.g. 365"
              className="w-28"
              value={value}
              onChange={onChange}
            />
            days
          </div>
          <FieldNote id={control["aria-describedby"]} error={frame.error} />
        </SettingsRow>
        {asked !== null && (
          <ConfirmDialog
            title={`Delete all history older than ${countOf(asked, "day")}?`}
            description="This deletes it immediately for the whole workspace. Choosing a longer period later won't bring it back."
            confirmLabel="Delete older history"
            onConfirm={form.submit}
            onClose={() => setAsked(null)}
          />
        )}
      </SettingsSection>
    </Form>
  );
}
