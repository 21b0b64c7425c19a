/*
 * Offers two Amazon report requests side by side: search terms, which needs no input, and Search
 * Query Performance, which needs a list of ASINs. The typed text is the only local state; the ASIN
 * list and limit error are derived from it on each render. Both buttons run the same write, so a
 * pending request disables both. The write invalidates the shared report list query, which is how
 * a new report reaches the list.
 */
import { useId, useState } from "react";
import { toast } from "sonner";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { SearchTermReportKind } from "#core/api/records/market.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { pasteAsList } from "#ui/controls/paste-as-list.ts";
import { FormField, fieldA11yProps } from "#ui/form/form-field.tsx";
import { PlainForm } from "#ui/form/plain-form.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { Panel, PanelGrid } from "#ui/page/panel.tsx";
import { splitAsins } from "../parts/typed-text.ts";
import { MAX_ASINS } from "../search-term-reports.ts";

/**
 * Keeps the button, as the last child, at the bottom and stops it from stretching across the
 * column. In the second panel the form carries this style, so it also needs `grow` to fill the
 * height.
 */
const BODY_STYLE = "flex flex-col justify-between gap-3 *:last:self-start";

export function ReportRequests() {
  const id = useId();
  const [text, setText] = useState("");
  const asins = splitAsins(text);
  // Either false or the message, so it serves both as the field's error and as a reason to disable
  // the button. With a limit of 18, 18 ASINs give false and 19 give "At most 18 ASINs."
  const limitError = asins.length > MAX_ASINS && `At most ${MAX_ASINS} ASINs.`;
  const request = useWrite({
    send: (input: { kind: SearchTermReportKind; asins?: string[] }) =>
      endpoints.requestSearchTermReport(input.kind, input.asins),
    invalidates: [qk.searchTermReports],
    errorMessage: "Couldn't request the report",
    // Amazon's refusal arrives as a successful response with the status `not_eligible`, so it's
    // handled here and doesn't reach `errorMessage`.
    onSuccess: ({ status, error }) =>
      status === "not_eligible"
        ? toast.warning("Amazon refused the report", { description: error || undefined })
        : toast.success("Report requested. Amazon usually takes a few minutes."),
  });

  return (
    <section aria-label="Request a report">
      <PanelGrid cols={2} align="rows">
        <Panel
          title="Brand Analytics search terms"
          description="Last complete week: search frequency rank and the top clicked ASINs in your categories."
          bodyClassName={BODY_STYLE}
        >
          <p className="text-copy text-ink-2">
            Each request asks Amazon for one report. Amazon usually takes a few minutes.
          </p>
          <Button
            type="button"
            variant="amazon"
            loading={request.pending}
            disabled={request.pending}
            onClick={() => request.run({ kind: "search_terms" })}
          >
            Request search terms
          </Button>
        </Panel>
        <Panel
          title="Search Query Performance"
          description={`How shoppers found, clicked and bought up to ${MAX_ASINS} of your own ASINs.`}
          bodyClassName="flex flex-col"
        >
          <PlainForm className={`grow ${BODY_STYLE}`}>
            <FormField label={`Your ASINs (up to ${MAX_ASINS})`} htmlFor={id} error={limitError}>
              <Input
                {...fieldA11yProps(id, limitError)}
                placeholder="B0…, B0…"
                onPaste={pasteAsList}
                autoComplete="off"
                spellCheck={false}
                className="font-mono"
                value={text}
                onChange={({ target }) => setText(target.value)}
              />
            </FormField>
            <Button
              type="submit"
              variant="amazon"
              disabled={request.pending || asins.length === 0 || Boolean(limitError)}
              onClick={() => request.run({ kind: "search_query_performance", asins })}
            >
              Request Search Query Performance
            </Button>
          </PlainForm>
        </Panel>
      </PanelGrid>
    </section>
  );
}
