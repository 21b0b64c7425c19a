/*
 * Shows the options of the chosen report type and the button that generates the report. The form
 * and its values belong to the state passed in, so this code only decides which fields are
 * visible. Under the form, a note explains the period that came from a link, for as long as the
 * form still has that period.
 */
import { SelectField } from "#ui/form/choice-fields.tsx";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { DateField, TextareaField, TextField } from "#ui/form/text-fields.tsx";
import { Panel } from "#ui/page/panel.tsx";
import {
  hasReportOption,
  REPORT_PERIODS,
  REPORT_TYPE_FIELDS,
  type ReportPrefill,
} from "../report-definition.ts";
import { REPORT_CATALOGUE } from "./report-catalogue.ts";
import { reportFormDefaults, restoredPeriodText } from "./report-form-values.ts";
import type { ReportState } from "./use-report.ts";

/**
 * Returns null once the user has moved away from the link's period. With a link for 7d, choosing
 * 30d hides the note and choosing 7d again brings it back.
 */
function describeRestoredPeriod({ type, values }: ReportState, prefill: ReportPrefill): string | null {
  // The link goes through the same defaults as the form, so an absent date equals an empty field
  // instead of counting as a change.
  const prefilledValues = reportFormDefaults(prefill);
  // The dates only matter for a custom period. Under another period their fields are hidden but
  // may still hold text.
  const fields = values.period === "custom" ? (["period", "start", "end"] as const) : (["period"] as const);
  // A type without a period gets no note, even if the link names a period.
  const isUnchanged =
    hasReportOption(type, "period") && fields.every((field) => values[field] === prefilledValues[field]);
  return isUnchanged ? restoredPeriodText(prefill) : null;
}

export function ReportOptionsForm({ state, prefill }: { state: ReportState; prefill: ReportPrefill }) {
  // The type comes from the state, not from the link, so the fields follow the user's latest
  // choice.
  const { type, form, values, isBuilding } = state;
  const { label, description } = REPORT_CATALOGUE[type];
  const restoredPeriod = describeRestoredPeriod(state, prefill);
  // Any edit clears all errors, including those from the service, which can't be checked again
  // until the next request. The submit button is disabled during a build, so it can't start a
  // second one.
  return (
    <Panel title={label} description={description}>
      <Form
        form={form}
        aria-label={`${label} options`}
        onChange={() => form.clearErrors()}
        className="grid justify-items-start gap-4"
      >
        <div className="flex w-full flex-wrap items-start gap-3">
          {hasReportOption(type, "period") && (
            <>
              <SelectField
                form={form}
                name="period"
                label="Period"
                options={REPORT_PERIODS}
                className="w-44"
              />
              {values.period === "custom" && (
                <>
                  <DateField form={form} name="start" label="From" className="w-40" />
                  <DateField form={form} name="end" label="To" className="w-40" />
                </>
              )}
            </>
          )}
          {hasReportOption(type, "brand") && (
            <TextField form={form} name="brand" label="Brand" placeholder="e.g. Dremel" className="w-80" />
          )}
          {hasReportOption(type, "category") && (
            <>
              <TextField
                form={form}
                name="category"
                label="Category (optional)"
                placeholder="Home & Kitchen"
                className="w-56"
              />
              <TextField form={form} name="subcategory" label="Subcategory (optional)" className="w-56" />
            </>
          )}
          {hasReportOption(type, "asins") && (
            <TextareaField
              form={form}
              name="asins"
              label="ASINs (one per line, up to 50)"
              rows={3}
              spellCheck={false}
              className="w-80"
            />
          )}
          {REPORT_TYPE_FIELDS[type].length === 0 && (
            <p className="text-copy text-ink-2">No options needed for this report.</p>
          )}
        </div>
        <SubmitButton form={form} loading={isBuilding} disabled={isBuilding}>
          Generate report
        </SubmitButton>
      </Form>
      {restoredPeriod && (
        <p data-testid="restored-period" className="mt-3 text-ink-3 text-label">
          {restoredPeriod}
        </p>
      )}
    </Panel>
  );
}
